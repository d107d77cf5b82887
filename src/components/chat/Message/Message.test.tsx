/*
 * Runs messages through a real database and chat store and checks what the user can read and
 * press. Each test stores its messages, calls `show` to load and draw them, and then acts on the
 * page or on the view models. Storing has to come before `show`, which loads the list once; a
 * second look within a test needs `cleanup` first, or the old rendering would be counted too.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { JobFailReason, JobType } from 'src/core/records/job-enums'
import { ComAccessStage, DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import type { Job } from 'src/storage/records'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { startChat, type TestChat } from 'src/stores/chat/test-chat'
import { ANNA } from 'src/stores/contacts/test-contacts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { MessageContext, PreviousMessageContext, RootContext, SessionContext } from '../../contexts'
import { Message, type MessageProps } from './Message'

/**
 * The one text at which the replaced cleaner throws, to play content that can't be read.
 */
const UNREADABLE = 'unreadable'

// The cleaner needs a real browser, where it has tests of its own.
vi.mock(import('src/stores/chat/clean-content'), async importOriginal => ({
  ...(await importOriginal()),
  // Takes the markup as it is, so the tests must store just what they want to see on the page.
  createContentElement: async html => {
    if (html === UNREADABLE) throw new Error(html)
    return Object.assign(document.createElement('div'), { innerHTML: html })
  },
}))

/**
 * One engine serves the whole file, while each test gets a chat of its own.
 */
let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestChat
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startChat(engine.sqlite)
})
// The components go first, so that nothing on the page still watches a chat that is being
// destroyed.
afterEach(() => {
  cleanup()
  test.chat.destroy()
  vi.restoreAllMocks()
})

/** As the chat lists them. */
async function show(props?: MessageProps) {
  await test.chat.getMessages(true)
  const messages = test.chat.oResults!.messages
  // Damaged messages count as finished too, since the wait asks for all of them and one that
  // failed need not become ready.
  await vi.waitUntil(() =>
    messages.every(message => (message.cIsReady && !message.loadingChildren) || message.oIsDamaged),
  )
  // Hands each message the one before it, from which it tells whether a new day begins. The first
  // gets null.
  const draw = (message: MessageViewModel, index: number) => (
    <PreviousMessageContext key={message.data.id} value={messages[index - 1] ?? null}>
      <MessageContext value={message}>
        <Message {...props} />
      </MessageContext>
    </PreviousMessageContext>
  )
  render(
    <RootContext value={test.session._root}>
      <SessionContext value={test.session}>{messages.map(draw)}</SessionContext>
    </RootContext>,
  )
}

const DAY = 86_400_000

it('messages of one day stand under one title; elsewhere there is none, and nothing to be done', async () => {
  // Noon by UTC, five days ago. The second message follows a millisecond later and the third a day
  // later: three messages, two days, two titles.
  const noon = Math.floor(Date.now() / DAY) * DAY - 5 * DAY + DAY / 2
  for (const [i, createdAt] of [noon, noon + 1, noon + DAY].entries()) await test.store({ id: `${i}`, createdAt })
  await show()
  expect(screen.getAllByRole('heading')).toHaveLength(2)
  expect(screen.getAllByRole('button', { name: 'buttons.more_options' })).toHaveLength(3)
  cleanup()
  await show({ readonly: true })
  expect(screen.getAllByRole('article')).toHaveLength(3)
  expect(screen.queryAllByRole('heading')).toEqual([])
  expect(screen.queryAllByRole('button', { name: 'buttons.more_options' })).toEqual([])
})

const NOT_SHOWN = 'content.descriptions.message_not_shown'

// The last column lists what must be found besides the neighbours. 9e15 lies beyond 8.64e15, the
// last millisecond that a Date can hold.
it.each([
  ['an impossible date', { createdAt: 9e15 }, []],
  ['content that can not be read', { eHtml: UNREADABLE }, [NOT_SHOWN]],
  ['an answer to one of an unknown type', { linkedId: 'unknown', eHtml: '<p>Answer</p>' }, [NOT_SHOWN, 'Answer']],
])('a message with %s takes no other with it', async (_, damaged, texts) => {
  vi.spyOn(console, 'error').mockReturnValue()
  // Stored in every case, but it matters most in the third, where the damaged message answers it:
  // the notice then stands in its place, and the answer is still readable.
  await test.store({ id: 'unknown', createdAt: 1, type: 'Hologram' as never })
  await test.store({ id: 'older', createdAt: 2, eHtml: '<p>Older</p>' })
  await test.store({ id: 'damaged', createdAt: 3, ...damaged })
  await test.store({ id: 'newer', createdAt: 4, eHtml: '<p>Newer</p>' })
  await show()
  // Exactly one match each: a neighbour may neither vanish nor appear twice.
  for (const text of ['Older', 'Newer', ...texts]) expect(await screen.findAllByText(text)).toHaveLength(1)
})

it('of a deleted message that was answered only that is told', async () => {
  await test.store({ id: 'question', createdAt: 1, eHtml: '<p>Secret</p>' })
  await test.store({ id: 'answer', createdAt: 2, eHtml: '<p>Fine</p>', linkedId: 'question' })
  // The answer still refers to the question, so a notice remains where its text was.
  await test.db.Message.delete(['question'])
  await show()
  // The notice is no article, so just the answer counts.
  expect(screen.getAllByRole('article')).toHaveLength(1)
  expect(screen.getByText('content.descriptions.nullified_message')).toBeTruthy()
  expect(screen.queryByText('Secret')).toBeNull()
})

it('what the keyboard reaches below the fold opens it, and whose message it is stays in sight', async () => {
  await test.store({ id: 'question', createdAt: 1, eHtml: '<p><a href="https://example.org">Far below</a></p>' })
  await test.store({ id: 'answer', createdAt: 2, eHtml: '<p>Fine</p>', linkedId: 'question' })
  await show()
  const [link] = await screen.findAllByText('Far below')
  // The thread is the section, and its first child is the frame that is cut off and listens for
  // scrolling.
  const frame = link.closest('section')!.firstElementChild!
  const answer = test.chat.oResults!.messages.find(({ data }) => data.id === 'answer')!
  // Focus has to be inside the frame before it scrolls; otherwise the handler would merely scroll
  // back and open nothing.
  link.focus()
  frame.scrollTop = 40
  fireEvent.scroll(frame)
  // Setting `scrollTop` back makes a browser send another scroll event. This one finds 0 and must
  // not toggle again, which would close the thread.
  fireEvent.scroll(frame) // back at the top
  expect(frame.scrollTop).toBe(0)
  await vi.waitFor(() => expect(answer.oIsThreadOpened).toBe(true))
})

it('an ordinary message looks like nothing else, whatever its sender says of it', async () => {
  // The stage of an access request, claimed by a message that isn't one. It is spread last so that
  // it really gets stored.
  const claims = { createdAt: 0, caStage: ComAccessStage.New }
  await test.store({ id: '1', senderId: ANNA, eHtml: '<p>Give 5 mg</p>', ...claims })
  await show()
  expect(screen.getByText('Give 5 mg')).toBeTruthy()
  expect(screen.queryByText(/^content.descriptions.(com_access_requested|nullified_message)/)).toBeNull()
})

it('a request can be granted until it is, and then says so', async () => {
  const acceptComRequest = vi.fn(async () => undefined)
  // Replaces the call that would go out, so the test can see which message and which sender it
  // names.
  Object.assign(test.session.communicationStore, { acceptComRequest })
  await test.store({ id: '1', type: MessageType.ComAccess, senderId: ANNA, caStage: ComAccessStage.New, read: false })
  await show()
  fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  expect(acceptComRequest).toHaveBeenCalledWith('1', ANNA)
  // Plays the news that access was granted. The notice is looked for after this and not right
  // after the click.
  test.chat.handleAcceptComRequest('1')
  await screen.findByText('content.descriptions.connection_event_access_granted')
  expect(screen.queryByRole('button', { name: 'buttons.ok' })).toBeNull()
})

// The columns are what it answers, whether the box is unticked, and the flag expected in the call.
// Where nothing is answered there is no box, and the flag is true all the same.
it.each([
  ['one that answers nothing', undefined, false, true],
  ['one with what it answers', 'question', false, true],
  ['one without what it answers', 'question', true, false],
])('deleting %s', async (_, linkedId, untick, includeLinked) => {
  await test.store({ id: 'answer', createdAt: 2, ...(linkedId && { linkedId }) })
  await show()
  const { findUncopied } = test.session.jobsManagerStore
  // Names a device that lacks a copy as long as the question is among the messages asked about.
  // The warning thus appears in the two cases with a `linkedId`.
  vi.mocked(findUncopied).mockImplementation(({ messagesIds }) => (messagesIds!.includes('question') ? ['Phone'] : []))
  test.chat.oResults!.messages[0].requestDeletion()
  const dialog = within(await screen.findByRole('dialog'))
  expect(dialog.queryAllByText('content.descriptions.delete_before_copied')).toHaveLength(linkedId ? 1 : 0)
  expect(dialog.queryAllByRole('checkbox')).toHaveLength(linkedId ? 1 : 0)
  if (untick) fireEvent.click(dialog.getByRole('checkbox'))
  fireEvent.click(dialog.getByRole('button', { name: 'buttons.ok' }))
  expect(test.communicationStore.deleteMessage).toHaveBeenCalledWith('answer', includeLinked)
})

it('what was not delivered says so in words, and can be tried again there', async () => {
  await test.store({ id: 'sent', eHtml: '<p>Sent</p>' })
  await test.store({ id: 'arrived' }, [{ contactId: ANNA, deliverTime: 2 }])
  const { ends, executeWithChunks, messageReceiverIndex } = test.session.jobsManagerStore
  const job = { id: 'job', type: JobType.DeliverQmailToExternalUser, failed: JobFailReason.Error } as Job
  // Filed under message and receiver, as the store looks it up: this is the failed job of "sent"
  // on its way to Anna.
  messageReceiverIndex.put(`sent-${ANNA}`, job)
  await show()
  // `getByText` throws at a second match, so this also proves that the delivered message reports
  // nothing.
  screen.getByText('content.progress.unreadable')
  fireEvent.click(screen.getByRole('button', { name: 'buttons.try_again' }))
  // With the job at hand, that job is made anew.
  expect(executeWithChunks).toHaveBeenCalledWith([{ method: 'recreateFailedJob', job }])
  cleanup()

  // Another own device has told that it failed there.
  messageReceiverIndex.clear()
  // The index is empty by now, so the failure is known from the database alone. Without a job to
  // repeat, the button has to deliver the message again to the receiver that failed.
  await test.session.db.MessageReceiver.update.status('sent', ANNA, DeliverStatus.Failed)
  await show()
  fireEvent.click(await screen.findByRole('button', { name: 'buttons.try_again' }))
  expect(ends.deliverAnew).toHaveBeenCalledWith('sent', [ANNA])
})
