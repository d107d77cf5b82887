import type { SessionStore } from '../session/session-store'
import { getReceivingWatchers } from './receiving-watchers'

/** What the last run could not check is here from now on: whoever has sent it may never ask for it again. */
export async function checkLeftFiles(session: SessionStore): Promise<void> {
  for (const { hash, messageId } of await session.communicationStore.incomingFiles.checkLeft()) {
    session.chatStore.handleFileReceivingStopped(hash)
    getReceivingWatchers(session).bridge?.addOutboxFileToQueue?.(hash, messageId)
  }
}
