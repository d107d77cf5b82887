import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MessageContext, SessionContext } from 'src/components/contexts'
import type { useTranslation } from 'src/components/UI/use-translation'
import { JobType } from 'src/core/job-enums'
import { BaseStore } from 'src/core/base-store'
import type { Job } from 'src/storage/records'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { JobGroups } from 'src/stores/jobs/job-rules'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { MessageDeletionModal } from './MessageDeletionModal'

vi.mock(import('src/components/UI/use-translation'), () => {
  const t = (key: string) => key.split('.').at(-1)
  return { useTranslation: (() => Object.assign(t, { text: t })) as unknown as typeof useTranslation }
})
afterEach(cleanup)

const DELIVERY = { type: JobType.DeliverQmailToExternalUser }

it.each([
  ['everybody has', [], [], false],
  ['somebody waits for', [DELIVERY], [], true],
  ['another own device then delivers by itself', [{ ...DELIVERY, deviceId: 'phone' }], [], false],
  ['a device that is gone has left to this one', [{ ...DELIVERY, deviceId: 'gone' }], [], true],
  ['an own device waits for the news of', [{ type: JobType.SyncQmailStatusesToInternalDevice }], [], false],
  ['is still to be mailed', [], [{ id: 'm' }], true],
])('who deletes a message that %s reads whether it still arrives', (_, jobs, cUnsentQmails, isLost) => {
  const messageIndex = new JobGroups()
  for (const job of jobs) messageIndex.put('m', { ...job, id: job.type, messageId: 'm' } as Job)
  const session = {
    jobsManagerStore: { messageIndex, findUncopied: () => [] },
    communicationStore: { cUnsentQmails },
    devicesStore: { oDevices: new Map([['phone', {}]]) },
  }
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <MessageContext value={{ data: { id: 'm' } } as MessageViewModel}>
        <MessageDeletionModal />
      </MessageContext>
    </SessionContext>,
  )
  expect(screen.queryAllByText('delete_all_pending_jobs_content')).toHaveLength(isLost ? 1 : 0)
})

it('who deletes a message on a full disk is told that it stays', async () => {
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
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.disk_full' }))
})
