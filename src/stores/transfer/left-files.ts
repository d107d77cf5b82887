import type { SessionStore } from '../session/session-store'
import { getReceivingWatchers } from './receiving-watchers'

/** What the last run could not check is here from now on: whoever has sent it may never ask for it again. */
export async function checkLeftFiles(session: SessionStore): Promise<void> {
  const files = await session.communicationStore.incomingFiles.checkLeft()
  for (const { hash, messageId } of files) {
    session.chatStore.handleFileReceivingStopped(hash)
    getReceivingWatchers(session).bridge?.addOutboxFileToQueue?.(hash, messageId)
  }
  // The user's other devices may have got the messages without them.
  if (files.length) await session.jobsManagerStore.copyLater(files.map(({ messageId }) => messageId))
}
