/*
 * Mounts the notes with a hand-made session and checks the mail warning and the notes on messages
 * that came back unsent. The session's `returned` object is observable, so changing it while the
 * notes are mounted must change what is on screen.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { SessionContext } from 'src/components/contexts'
import { useTranslation } from 'src/components/UI/use-translation'
import { ListType } from 'src/core/records/record-enums'
import { ParticipantType } from 'src/stores/selection/participants'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { ChatNotes } from './ChatNotes'

// Key and option values are joined, so the key returned_message with the names "Ben Weber" reads
// "returned_message: Ben Weber", which the patterns below look for.
vi.mock(import('src/components/UI/use-translation'), () => ({
  useTranslation: (() => (key: string, options?: object) =>
    [key, ...Object.values(options ?? {})].join(': ')) as unknown as typeof useTranslation,
}))
afterEach(cleanup)

it('mails are said to be unencrypted; a message that was not sent is named with its addressees until the composer has it back', async () => {
  const [forBen, forMyself] = [{ id: '1', selectionData: 'ben' }, { id: '2' }]
  const ben = { type: ParticipantType.Contact, contact: { id: 'ben', firstName: 'Ben', name: 'Weber' } }
  const mail = { type: ParticipantType.Email, email: 'doctor@example.org' }
  // With `deep: false` forBen stays the very same object in oQmails and in cReturnable, and the
  // notes compare the two by identity.
  const returned = observable(
    {
      oQmails: [forBen, forMyself],
      cReturnable: null as object | null,
      open: vi.fn(),
      // forMyself has no selectionData, so it gets no lists at all and its note falls back to the
      // text for oneself.
      getParticipants: async (data?: string) => (data ? { [ListType.To]: [ben], [ListType.Cc]: [mail] } : {}),
    },
    {},
    { deep: false },
  )
  const session = {
    activeDeviceStatusesStore: { subscribe: vi.fn(), unsubscribe: vi.fn() },
    communicationStore: { returned },
    selectionStore: { cContacts: [], cEmailsCount: 1 },
    userSettingsStore: {},
  }
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <ChatNotes />
    </SessionContext>,
  )
  screen.getByText(/mail_unencrypted/)
  await screen.findByText(/returned_message: Ben Weber; doctor@example\.org/)
  await screen.findByText(/returned_message: buttons\.message_to_myself/)
  fireEvent.click(screen.getAllByRole('button', { name: 'buttons.show' })[0])
  expect(returned.open).toHaveBeenCalledWith(forBen)
  runInAction(() => (returned.cReturnable = forBen))
  // Of the two show buttons only the one for forMyself is left.
  await vi.waitUntil(() => screen.getAllByRole('button').length === 1)
})
