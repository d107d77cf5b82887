import { expect, it } from 'vitest'
import type { SessionStore } from 'src/stores/session/session-store'
import { sendMessage } from './send-message'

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
  return { session: session as unknown as SessionStore, sent }
}

it('while the viewer asks about marks, the message still belongs to whom it was sent to', async () => {
  const moved = write(state => void (state.chosen = 'clara'))
  await sendMessage(moved.session)
  const stayed = write(() => {})
  await sendMessage(stayed.session)
  expect([moved.sent, stayed.sent]).toEqual([[], ['ben']])
})
