/*
 * Stores what the user's other devices tell: read and delivery statuses, contact books, and
 * changed access to a contact. `storeOwnDeviceNews` picks the handler by the message's type and
 * runs it in the session's queue, so its promise settles with the stored result.
 */
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import type { SessionStore } from '../session/session-store'
import { type PeerMessageOf, PeerMessageType } from './peer-messages'

type NewsType = PeerMessageType.MessageStatus | PeerMessageType.ContactBooks | PeerMessageType.ComAccess
export type OwnDeviceNews = { [T in NewsType]: PeerMessageOf<T> }[NewsType]

const STORE: { [T in NewsType]: (news: PeerMessageOf<T>, session: SessionStore, deviceId: string) => Promise<void> } = {
  [PeerMessageType.MessageStatus]: async (news, { communicationStore }, deviceId) => {
    const { messageId, senderId, readStatus, deliverStatuses, alsoRead } = news
    await communicationStore.awaitReceived() // the message itself may have come just before
    // The message's own id joins the others of its author: m1 from B with `alsoRead` {B: [m2]}
    // becomes {B: [m1, m2]}.
    if (senderId && alsoRead)
      return communicationStore.takeReadMarks(
        { ...alsoRead, [senderId]: [messageId, ...(alsoRead[senderId] ?? [])] },
        deviceId,
      )
    // An id that comes with its author is first looked up among the messages here; without an
    // author it is used as it is.
    const id = senderId ? await communicationStore.messageIds.findMessage(messageId, senderId) : messageId
    await communicationStore.updateReceivedMessageStatuses(id, readStatus, deliverStatuses, deviceId)
  },
  [PeerMessageType.ContactBooks]: ({ contactBooks }, { contactBooksManagerStore }) =>
    contactBooksManagerStore.replaceAll(contactBooks),
  [PeerMessageType.ComAccess]: ({ contactId }, { communicationStore }) =>
    communicationStore.updateComRequest(contactId),
}

/** Several devices may send at once, and one that waited too long sends again: what they say is stored in turn. */
const queues = new WeakMap<SessionStore, KeyedQueue>()

export function storeOwnDeviceNews(news: OwnDeviceNews, session: SessionStore, deviceId: string): Promise<void> {
  // One queue per session, held weakly, so that it doesn't keep an ended session in memory.
  const queue = queues.get(session) ?? new KeyedQueue()
  queues.set(session, queue)
  const store = STORE[news.type] as (news: OwnDeviceNews, session: SessionStore, deviceId: string) => Promise<void>
  // The key is the same for all kinds of news, so they share one line.
  return queue.run('', () => store(news, session, deviceId))
}
