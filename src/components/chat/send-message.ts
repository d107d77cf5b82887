import type { SessionStore } from 'src/stores/session/session-store'

/** Sends what is written; the caret is back in the field, ready for the next message. */
export async function sendMessage(session: SessionStore): Promise<void> {
  const { chatStore, communicationStore, draftAddressees, editorStore, viewerStore } = session
  editorStore.updateContent()
  // Before the viewer asks about marks: somebody else may be chosen when it is answered, or another message begun.
  if (chatStore.cCanSendMessage && draftAddressees?.askWhetherMeant()) return
  const goneCount = draftAddressees?.goneCount
  const canLeave = viewerStore.leaveDraft(true)
  if (canLeave !== true && (!(await canLeave) || draftAddressees?.goneCount !== goneCount)) return
  const isTaken = await communicationStore.queueOutgoingQmailCreation()
  if (isTaken) setTimeout(() => editorStore.oEditor?.focus()) // the question that was open has left the page by then
}
