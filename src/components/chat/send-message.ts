import type { SessionStore } from 'src/stores/session/session-store'

/** Sends what is written; the caret is back in the field, ready for the next message. */
export async function sendMessage({ communicationStore, editorStore, viewerStore }: SessionStore): Promise<void> {
  const canLeave = viewerStore.leaveDraft(true)
  if (canLeave !== true && !(await canLeave)) return
  const isTaken = await communicationStore.queueOutgoingQmailCreation()
  if (isTaken) setTimeout(() => editorStore.oEditor?.focus()) // the question that was open has left the page by then
}
