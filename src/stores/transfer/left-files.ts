import type { SessionStore } from '../session/session-store'
import { getReceivingWatchers } from './receiving-watchers'

/** What the last run could not check is here from now on: whoever has sent it may never ask for it again. */
export async function checkLeftFiles(session: SessionStore): Promise<void> {
  const { read } = session.db.Message
  for await (const files of session.communicationStore.incomingFiles.checkLeft()) {
    for (const { hash, messageId } of files) {
      session.chatStore.handleFileReceivingStopped(hash)
      getReceivingWatchers(session).bridge?.addOutboxFileToQueue?.(hash, messageId)
    }
    // The user's other devices may have got the messages without them, or those that have brought them along.
    const ids = files.map(({ messageId }) => messageId)
    const copy = async () => session.jobsManagerStore.copyLater([...ids, ...(await read.carriersIds(ids))])
    await copy().catch(error => console.error('Own devices get no copy', error))
  }
}
