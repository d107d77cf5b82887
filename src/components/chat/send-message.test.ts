import { expect, it, vi } from 'vitest'
import type { SessionStore } from 'src/stores/session/session-store'
import { clearMessage, sendMessage } from './send-message'

/** A message for Ben, and marks about which the viewer asks; whatever happens before its answer is done by `meanwhile`. */
function write(meanwhile: (state: { chosen: string; text: string }) => void) {
  const state = { chosen: 'ben', text: 'For Ben', begunFor: '' }
  const sent: string[] = []
  const session = {
    chatStore: { cCanSendMessage: true },
    editorStore: {
      updateContent: () => {},
      get oContent() {
        return state.text
      },
      reset: vi.fn(),
    },
    draftAddressees: { askWhetherMeant: () => (state.begunFor ||= state.chosen) !== state.chosen },
    viewerStore: { leaveDraft: async () => (meanwhile(state), true) },
    communicationStore: {
      async queueOutgoingQmailCreation() {
        if (session.draftAddressees.askWhetherMeant()) return false
        sent.push(state.chosen)
        return false
      },
    },
  }
  return { session: session as unknown as SessionStore, sent, reset: session.editorStore.reset }
}

it('while the viewer asks about marks, the message still belongs to whom it was sent to', async () => {
  const moved = write(state => void (state.chosen = 'clara'))
  await sendMessage(moved.session)
  const stayed = write(() => {})
  await sendMessage(stayed.session)
  expect([moved.sent, stayed.sent]).toEqual([[], ['ben']])
})

it('what is written while the viewer asks is not cleared', async () => {
  const changed = write(state => void (state.text += ' and more'))
  await clearMessage(changed.session)
  const same = write(() => {})
  await clearMessage(same.session)
  expect([changed.reset.mock.calls.length, same.reset.mock.calls.length]).toEqual([0, 1])
})
