/*
 * Runs the chat store on a test engine and compares what is shown with what was stored. The engine
 * is shared by the tests, while startChat makes a new chat for each. Writing a record with store
 * is apart from telling the chat about it, so a test can choose the moment of the news. Reads are
 * held back or made to fail through spies on the page query. A change of selection or filter
 * starts its read in the background, so its result is waited for and not expected at once.
 */
import { BaseStore } from 'src/core/base/base-store'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { createDice } from 'src/core/test-dice'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import type { MessageRecord } from 'src/storage/records'
import { observable, runInAction } from 'mobx'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { ANNA, BEN } from '../contacts/test-contacts'
import type { SessionStore } from '../session/session-store'
import { ALL_FILTERS } from './chat-filters'
import { ChatStore } from './chat-store'
import { startChat, type TestChat } from './test-chat'

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestChat
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startChat(engine.sqlite)
})
afterEach(() => {
  test.chat.destroy()
  vi.restoreAllMocks()
})

/** What is read arrives late: by then it is no longer the newest state. */
function makeReadsSlow() {
  // Taken before the spy is set, for the mock has to call the real query and not itself.
  const { page } = test.db.Message.read
  let held: Promise<void> | undefined
  vi.spyOn(test.db.Message.read, 'page').mockImplementation(async (...request) => {
    // The rows are fetched first and held back afterwards, so they show the state before whatever
    // happens during the wait. Without a hold there is nothing to wait for and they pass straight
    // on.
    const rows = await page(...request)
    await held
    return rows
  })
  return {
    hold() {
      let arrive!: () => void
      held = new Promise(resolve => (arrive = resolve))
      return arrive
    },
  }
}

it.each([1, 2, 3])(
  'each message is shown once and none is missing, whatever happens while paging (run %i)',
  async seed => {
    const { chat, db, store, shownIds, communicationStore } = test
    const random = createDice(seed)
    const messages = new Map<string, MessageRecord>()
    let count = 0
    /** Many at the same time. */
    const add = async (createdAt: number) => {
      const id = `${++count}`
      const senderId = random(2) ? ANNA : undefined
      const message = await store({ id, createdAt, ...(senderId && { senderId }), read: !senderId || random(3) > 0 })
      messages.set(id, message)
      return message
    }
    // These share the 8 moments from 1000 to 1007, about 37 on each, so a page of 30 has to end
    // among messages of the same time.
    for (let i = 0; i < 300; i++) await add(1000 + random(8))

    const pick = () => [...messages.keys()][random(messages.size)]
    const events = [
      async () => chat.handleNewMessage(await add(1000 + random(12)), [ANNA]),
      async () => {
        const id = pick()
        // Map, database and chat are changed in step, as the map is what the shown ids are
        // compared with in the end.
        messages.get(id)!.read = true
        await communicationStore.updateMessageRead(id, true)
      },
      async () => {
        const id = pick()
        messages.delete(id)
        await db.Message.delete([id])
        chat.handleDeleteMessages([id])
      },
    ]
    const slow = makeReadsSlow()
    const pageThrough = async () => {
      // A changed filter starts a read of its own; paging begins only after that.
      await vi.waitUntil(() => !chat.oResults?.loading)
      while (!chat.oResults?.end) {
        // The hold comes before the read, and up to 11 events happen before its rows arrive. These
        // rows may then contain deleted messages, miss new ones or carry an old read mark.
        const arrive = slow.hold()
        const reading = chat.getMessages()
        for (let i = random(12); i > 0; i--) await events[random(events.length)]()
        arrive()
        await reading
      }
    }
    const expected = (isShown: (message: MessageRecord) => boolean) =>
      [...messages.values()].filter(isShown).map(({ id }) => id)

    await chat.getMessages(true)
    await pageThrough()
    expect(shownIds()!.toSorted()).toEqual(expected(() => true).toSorted())
    const times = chat.oResults!.messages.map(({ data }) => data.createdAt)
    expect(times).toEqual(times.toSorted((a, b) => b - a))

    chat.toggleFilter('read')
    await events[0]()
    await pageThrough()
    expect(shownIds()!.toSorted()).toEqual(expected(({ read }) => !read).toSorted())
  },
)

it('a chat that was left while it was read shows nothing in the next one', async () => {
  await test.store({ id: 'from anna', senderId: ANNA })
  await test.store({ id: 'to ben' }, [{ contactId: BEN }])
  const first = test.chat.getMessages(true)
  // The choice changes while the first read runs. Its rows belong to the former chat and must not
  // get into Ben's list, though its promise still has to settle.
  test.select(BEN)
  await first
  await vi.waitFor(() => expect(test.shownIds()).toEqual(['to ben']))
  test.select()
  await vi.waitFor(() => expect(test.shownIds()?.toSorted()).toEqual(['from anna', 'to ben']))
})

it('a read that fails can be repeated, and loses nothing that came meanwhile', async () => {
  const { chat, db, store, shownIds } = test
  await store({ id: 'old', createdAt: 1 })
  const message = await store({ id: 'new', createdAt: 2 })
  const page = vi.spyOn(db.Message.read, 'page').mockRejectedValueOnce(new Error('disk full'))
  const reading = chat.getMessages(true)
  // The page is still loading, so the message is kept until the read has ended, and the failure
  // must not throw it away.
  chat.handleNewMessage(message, [ANNA])
  await expect(reading).rejects.toThrow('disk full')
  expect(chat.oResults).toMatchObject({ loading: false, end: false })
  expect(shownIds()).toEqual(['new'])
  // The mock fails only once. This read brings the message that is already shown again, together
  // with the old one, and it must not stand there twice.
  await chat.getMessages()
  expect(shownIds()).toEqual(['new', 'old'])
  expect(page).toHaveBeenCalledTimes(2)
})

it('a chat that could not be read is not passed off as an empty one', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const report = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  vi.spyOn(test.db.Message.read, 'page').mockRejectedValueOnce(new Error('disk full'))
  // Choosing a chat reads it by a reaction, where no caller could catch the error; it is reported
  // through emitError instead.
  test.select(BEN)
  await vi.waitFor(() => expect(report).toHaveBeenCalledWith({ message: 'flash.errors.chat_not_read' }))

  const page = vi.spyOn(test.db.Message.read, 'page').mockRejectedValueOnce(new Error('closed'))
  Object.assign(test.session, { destroyed: true }) // its user has signed out meanwhile
  test.select(ANNA)
  // Both the failed read and those who wait for it have to be finished, or the missing second
  // report would prove nothing.
  await Promise.allSettled(page.mock.results.map(({ value }) => value))
  await new Promise(resolve => setTimeout(resolve)) // whoever asked for it has heard
  expect(report).toHaveBeenCalledTimes(1)
})

it('late messages, older than all that is shown, appear in a chat that was read to its end', async () => {
  const { chat, store, shownIds } = test
  await store({ id: 'newest', createdAt: 9 })
  await chat.getMessages(true) // nobody can scroll for more
  for (const createdAt of [5, 3, 4]) chat.handleNewMessage(await store({ id: `${createdAt}`, createdAt }), [ANNA])
  await vi.waitFor(() => expect(shownIds()).toEqual(['newest', '5', '4', '3']))
})

it('a call is shown by its newest record; others take the place of the older ones', async () => {
  const { chat, store, shownIds } = test
  for (let i = 1; i <= 50; i++) await store({ id: `${i}`, createdAt: i })
  // Six records of one call, newer than the 50 messages. The page of 30 then holds call 6 and the
  // messages 50 down to 22; the five older records take no places.
  for (let i = 1; i <= 6; i++) {
    await store({ id: `call ${i}`, createdAt: 100 + i, type: MessageType.Call, cCallId: 'c', cDuration: 1 })
  }
  await chat.getMessages(true)
  expect(shownIds()).toHaveLength(30)
  expect(shownIds()!.filter(id => id.startsWith('call'))).toEqual(['call 6'])
  chat.handleNewMessage(
    await store({ id: 'call 7', createdAt: 200, type: MessageType.Call, cCallId: 'c', cDuration: 1 }),
    [ANNA],
  )
  expect(shownIds()![0]).toBe('call 7')
  chat.handleDeleteMessages(['call 7'])
  expect(shownIds()![0]).toBe('call 6')
})

it('a call that was missed here, and taken on another own device, is shown as the talk that it was, and is unread no more', async () => {
  const { chat, store } = test
  const call = { id: 'call', senderId: ANNA, type: MessageType.Call, cCallId: 'c' }
  await store({ ...call, read: false })
  await Promise.all([chat.getMessages(true), chat.updateUnreadMessages()])
  expect(chat.oUnreadMessages).toEqual(['call'])
  // The id is the same, now with a duration. The missed call is removed before this record is
  // added, so one entry with 5 is left and its unread mark is gone.
  chat.handleNewMessage(await store({ ...call, cDuration: 5 }), [ANNA])
  expect([chat.oResults!.messages.map(({ data }) => data.cDuration), chat.oUnreadMessages]).toEqual([[5], []])
})

it('files of a deleted message are no longer looked at', () => {
  const { chat, session } = test
  const close = vi.fn()
  Object.assign(session, { viewerStore: { close } })
  chat.setMessageIdInViewer('seen')
  chat.handleDeleteMessages(['other'])
  expect(close).not.toHaveBeenCalled()
  chat.handleDeleteMessages(['seen'])
  expect(close).toHaveBeenCalledOnce()
})

it.each([
  ['stays', false],
  ['closes again if its message was deleted meanwhile', true],
])('a file that opens once the viewer has asked about another one %s', async (_, isDeleted) => {
  const { chat, communicationStore, session, store } = test
  const scan = {
    id: 'file',
    hash: 'hash',
    type: 'image/png',
    thumb: ThumbKind.None,
    attachmentType: AttachmentType.Image,
  }
  await store({ id: 'scan' }, undefined, [scan])
  await chat.getMessages(true)
  const [message] = chat.oResults!.messages
  await vi.waitUntil(() => message.cIsReady)
  let isShown = false
  // Stands for the question that the viewer asks before it shows a file. The deletion takes place
  // while openInViewer waits for the answer, and only then does the file count as shown.
  const ask = async () => {
    if (isDeleted) await communicationStore.deleteMessage('scan')
    return (isShown = true)
  }
  const close = vi.fn()
  Object.assign(session, { viewerStore: { close, isSrcExist: () => isShown, view: ask } })
  await message.openInViewer('file')
  expect(close).toHaveBeenCalledTimes(isDeleted ? 1 : 0)
})

it('whoever looks at something else by now keeps it when a message is deleted', () => {
  const close = vi.fn()
  // The chat forgets the viewed message when cChatFiles becomes empty, and it hears of that only
  // from an observable store. So a second chat is built after this store was put into the session.
  const viewerStore = observable({ close, oSrcList: ['scan'], cChatFiles: ['scan'] }, {}, { deep: false })
  const chat = new ChatStore(
    test.session._root,
    Object.assign(test.session, { viewerStore }) as unknown as SessionStore,
  )
  // The shared afterEach ends only test.chat.
  onTestFinished(chat.destroy)
  chat.setMessageIdInViewer('seen')
  // The viewer now shows something else and no file of the chat, so the deletion that follows is
  // no reason to close it.
  runInAction(() => Object.assign(viewerStore, { oSrcList: ['study'], cChatFiles: [] }))
  chat.handleDeleteMessages(['seen'])
  expect(close).not.toHaveBeenCalled()
})

it('calls are read once, however many pages follow', async () => {
  const { chat, session, store } = test
  for (let i = 1; i <= 70; i++) {
    await store({ id: `${i}`, createdAt: i, type: MessageType.Call, cCallId: `call ${i}`, cDuration: 1 })
  }
  const read = vi.spyOn(session.contactsStore, 'getShortContact')
  // Three pages of 30, 30 and 10. With one contact lookup for a call, 70 in all show that later
  // pages do not prepare the earlier messages again.
  for (const fromStart of [true, false, false]) await chat.getMessages(fromStart)
  expect(chat.oResults!.messages).toHaveLength(70)
  await vi.waitFor(() => expect(chat.oResults!.messages.every(({ cIsReady }) => cIsReady)).toBe(true))
  expect(read).toHaveBeenCalledTimes(70)
})

it('news that come while a message is being read are not undone by what was read', async () => {
  const { chat, db, store } = test
  await store({ id: 'sent', createdAt: 2 })
  await store({ id: 'request', createdAt: 1, type: MessageType.ComAccess, senderId: ANNA, caStage: ComAccessStage.New })
  const { byMessageId } = db.MessageReceiver.read
  let arrive!: () => void
  const held = new Promise<void>(resolve => (arrive = resolve))
  vi.spyOn(db.MessageReceiver.read, 'byMessageId').mockImplementation(async id => {
    const rows = await byMessageId(id)
    await held
    return rows
  })
  const slow = makeReadsSlow()
  const arrivePage = slow.hold()
  const reading = chat.getMessages(true)
  await byMessageId('sent') // the page was read by now
  // The held rows still carry the stage New. The news comes before their view models are there and
  // has to be applied once they are.
  await db.Message.update.caStageAccepted('request')
  chat.handleAcceptComRequest('request')
  arrivePage()
  await reading
  const [sent, request] = chat.oResults!.messages
  expect([request.oRead, request.oCaStage]).toEqual([true, ComAccessStage.Accepted])

  // Now the same for the receivers: their rows are fetched without a delivery time and held back,
  // then the news sets 5. When the old rows arrive they must not replace it.
  await byMessageId('sent')
  await db.MessageReceiver.update.deliverTime('sent', ANNA, 5)
  chat.handleUpdateMessageReceiverStatuses('sent', ANNA, { deliverTime: 5, deliverStatus: null })
  arrive()
  await vi.waitFor(() => expect(sent.cIsReady).toBe(true))
  expect(sent.oDeliverStatuses.get(ANNA)).toMatchObject({ deliverTime: 5 })
})

it.each<[string, Partial<MessageRecord>, Partial<typeof ALL_FILTERS>, boolean]>([
  ['a message of the chat', {}, {}, true],
  ['an own one while only received ones are shown', {}, { outgoing: false }, false],
  ['a received one while only own ones are shown', { senderId: ANNA }, { incoming: false }, false],
  ['a read one while only unread ones are shown', {}, { read: false }, false],
  ['a qmail while only those with files are shown', {}, { allQmails: false }, false],
  ['a received one while only unfinished ones are shown', { senderId: ANNA }, { completed: false }, true],
  ['a call without calls', { type: MessageType.Call }, { calls: false }, false],
  ['a request without requests', { type: MessageType.ComAccess, senderId: ANNA }, { system: false }, false],
  ['what is only quoted', { child: true }, {}, false],
])('%s arrives', async (_, message, filters, isShown) => {
  const { chat, store, shownIds } = test
  // The filters start switched on, so one toggle leads to the false of the table; only the keys
  // are used.
  for (const key of Object.keys(filters) as (keyof typeof filters)[]) chat.toggleFilter(key)
  await chat.getMessages(true)
  chat.handleNewMessage(await store({ id: 'new', ...message }), [ANNA])
  expect(shownIds()).toEqual(isShown ? ['new'] : [])
})

it('a message that is deleted is no longer answered', async () => {
  const { chat, store, communicationStore } = test
  chat.linkMessage(await store({ id: 'answered' }))
  await store({ id: 'other' })
  await communicationStore.deleteMessage('other')
  expect(chat.oLinkedMessage?.data.id).toBe('answered')
  await communicationStore.deleteMessage('answered')
  expect(chat.oLinkedMessage).toBeNull()
})

it('an answer stays with those whom it was begun for; what is passed on goes to anybody', async () => {
  const { chat, store, select } = test
  const message = await store({ id: 'private', senderId: ANNA })
  const isLinkedAfter = (...chats: string[][]) => {
    // The chats are selected in turn but asked about only after the last, so those before it are
    // merely passed through. An empty list selects nobody.
    for (const ids of chats) select(...ids)
    return Boolean(chat.oLinkedMessage)
  }
  chat.linkMessage(message)
  expect(isLinkedAfter([ANNA, BEN], [ANNA], [])).toBe(true)
  expect(isLinkedAfter([BEN])).toBe(false)
  expect(isLinkedAfter([ANNA])).toBe(true)
  // Linked while nobody is selected, the message is bound to no one, and so it stays for Ben and
  // for Anna.
  select()
  chat.linkMessage(message)
  expect(isLinkedAfter([BEN], [ANNA])).toBe(true)
})

it('each chat keeps the answer that was begun in it, and sending one leaves the others', async () => {
  const { chat, store, select } = test
  const linkedIn = (...ids: string[]) => {
    select(...ids)
    return chat.oLinkedMessage?.data.id
  }
  select(ANNA)
  chat.linkMessage(await store({ id: 'to Anna', senderId: ANNA }))
  select(BEN)
  chat.linkMessage(await store({ id: 'to Ben', senderId: BEN }))
  // The values are computed from left to right, which leaves Ben selected; unlinking then takes
  // his answer and not Anna's.
  expect([linkedIn(ANNA), linkedIn(BEN)]).toEqual(['to Anna', 'to Ben'])
  chat.unlinkMessage()
  expect([linkedIn(BEN), linkedIn(ANNA)]).toEqual([undefined, 'to Anna'])
  // A second answer in the same chat replaces the first, so after unlinking nothing comes back.
  chat.linkMessage(await store({ id: 'another', senderId: ANNA }))
  chat.unlinkMessage()
  expect(linkedIn(ANNA)).toBeUndefined()
})

it('whose account is told to be gone is marked, so that nobody writes to them or calls them again', async () => {
  const { chat, db, session } = test
  const updateContact = vi.fn()
  Object.assign(session.selectionStore, { updateContact })
  await chat.openDeletedUsersModal([ANNA, BEN])
  const gone = [ANNA, BEN].map(id => expect.objectContaining({ id, deleted: true }))
  expect([chat.oDeletedUsersModal, updateContact.mock.calls]).toEqual([gone, gone.map(contact => [contact])])
  expect(await db.Contact.read.short(BEN)).toMatchObject({ deleted: true })
})

it('what is unread is counted by notes and others, wherever it stands', async () => {
  const { chat, store } = test
  // Stored for no receivers, this one is expected among the notes. No page is asked for, as the
  // lists are loaded from the database.
  await store({ id: 'SI-1', read: false }, [])
  await store({ id: 'a', read: false, senderId: BEN })
  await chat.updateUnreadMessages()
  expect([chat.oSelfUnreadMessages, chat.oUnreadMessages]).toEqual([['SI-1'], ['a']])
})
