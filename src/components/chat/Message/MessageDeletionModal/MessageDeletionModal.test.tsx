/*
 * Renders the deletion modal with bare objects as stores and checks which warning it shows. The
 * first table goes through the reasons why a message may still be on its way, the second covers
 * the linked message and its checkbox, and the last test a deletion that fails. Only the job index
 * is a real one, so that its lookup by message and the choice of delivery jobs are tested along.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MessageContext, SessionContext } from 'src/components/contexts'
import type { useTranslation } from 'src/components/UI/use-translation'
import { JobType } from 'src/core/records/job-enums'
import { BaseStore } from 'src/core/base/base-store'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { JobGroups } from 'src/stores/jobs/job-rules'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { MessageDeletionModal } from './MessageDeletionModal'

// Texts become the last part of their key, "content.descriptions.delete_message_title" for example
// "delete_message_title", so the tests need no language. Vitest lifts this call above the imports,
// so the modal gets the mock.
vi.mock(import('src/components/UI/use-translation'), () => {
  const t = (key: string) => key.split('.').at(-1)
  return { useTranslation: (() => Object.assign(t, { text: t })) as unknown as typeof useTranslation }
})
// Otherwise the modal of one case would still be in the document and be counted in the next.
afterEach(cleanup)

// The columns are the jobs of the message, the mails not sent yet, the status of its one receiver,
// whether the warning is due, and the type. An empty status counts as waiting for a written
// message but not for a call; a status job is no delivery and gives no warning.
it.each([
  ['everybody has', [], [], { deliverTime: 1 }, false],
  ['somebody waits for', [JobType.DeliverQmailToExternalUser], [], {}, true],
  ['another own device delivers', [], [], {}, true],
  ['is a call', [], [], {}, false, MessageType.Call],
  ['has failed on another own device', [], [], { deliverStatus: DeliverStatus.Failed }, false],
  ['an own device waits for the news of', [JobType.SyncQmailStatusesToInternalDevice], [], { deliverTime: 1 }, false],
  ['is still to be mailed', [], [{ id: 'm' }], { deliverTime: 1 }, true],
])(
  'who deletes a message that %s reads whether it still arrives',
  (_, types, cUnsentQmails, status, isLost, type = MessageType.Editor) => {
    const messageIndex = new JobGroups()
    for (const job of types) messageIndex.put('m', { id: job, type: job, messageId: 'm' } as Job)
    // With no uncopied devices the other paragraph stays away.
    const jobsManagerStore = { messageIndex, findUncopied: () => [] }
    // The session has no userId, so "ben" counts as somebody else and not as the user.
    const message = { data: { id: 'm', type }, isOutgoing: true, oDeliverStatuses: new Map([['ben', status]]) }
    render(
      <SessionContext value={{ jobsManagerStore, communicationStore: { cUnsentQmails } } as unknown as SessionStore}>
        <MessageContext value={message as unknown as MessageViewModel}>
          <MessageDeletionModal />
        </MessageContext>
      </SessionContext>,
    )
    // Counting also catches a warning that is drawn twice.
    expect(screen.queryAllByText('delete_all_pending_jobs_content')).toHaveLength(isLost ? 1 : 0)
  },
)

// The first lookup answers true only for "m", which proves that the modal asks with the id of the
// answer and not with that of the message before it. The second fails, and the warning must come
// all the same.
it.each([
  ['still arrives', async (id: string) => id === 'm'],
  ['may still arrive where nobody can look that up', () => Promise.reject(new Error('The disk has failed'))],
])('who deletes an answer reads that the message before it %s, unless that one stays', async (_, isLinkedAwaited) => {
  // There are no jobs and no unsent mails, and the message isn't outgoing, so the warning can come
  // from the lookup alone.
  const jobsManagerStore = { messageIndex: new JobGroups(), findUncopied: () => [] }
  const communicationStore = { cUnsentQmails: [], deletion: { isLinkedAwaited } }
  render(
    <SessionContext value={{ jobsManagerStore, communicationStore } as unknown as SessionStore}>
      <MessageContext value={{ data: { id: 'm', linkedId: 'before' } } as unknown as MessageViewModel}>
        <MessageDeletionModal />
      </MessageContext>
    </SessionContext>,
  )
  // The lookup ends after the first render, so the text has to be waited for. The checkbox starts
  // checked, and the click leaves the linked message out.
  await screen.findByText('delete_all_pending_jobs_content')
  fireEvent.click(screen.getByRole('checkbox'))
  expect(screen.queryByText('delete_all_pending_jobs_content')).toBeNull()
})

it('who deletes a message on a full disk is told that it stays', async () => {
  // Stands in for the real function, to record what the user would be told.
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const confirmDeletion = () => Promise.reject(new Error('database or disk is full'))
  const jobsManagerStore = { messageIndex: new JobGroups(), findUncopied: () => [] }
  render(
    <SessionContext value={{ jobsManagerStore, communicationStore: { cUnsentQmails: [] } } as unknown as SessionStore}>
      <MessageContext value={{ data: { id: 'm' }, confirmDeletion } as unknown as MessageViewModel}>
        <MessageDeletionModal />
      </MessageContext>
    </SessionContext>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'ok' }))
  // The rejection is handled after the click has returned, hence the waiting.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.disk_full' }))
})
