import { MessageType } from 'src/core/message-enums'
import { CallHistoryEventType } from 'src/core/record-enums'
import type { CallHistory, MessageRecord } from 'src/storage/records'

type EndedCall = {
  callId: string
  /** Who called; absent for the user's own call. */
  remoteSenderId?: string
  receiverId: string
  historyData: CallHistory
  declined: boolean
  /** It went on as a part of a conference. */
  merged: boolean
  messageId?: string
}

/** The user's own entries stand under this name, or under the user's id. */
export const LOCAL_PARTICIPANT = 'local'

const { Start, Stop } = CallHistoryEventType

/** Everybody has left when a call is over. */
const closeHistory = (history: CallHistory, now: number): CallHistory =>
  Object.fromEntries(
    Object.entries(history).map(([id, events]) => {
      const closing = events.length && events.at(-1)?.type !== Stop ? [{ type: Stop, time: now }] : []
      return [id, [...events.map(event => ({ ...event })), ...closing]]
    }),
  )

/** How long the two sides spoke: on a received call the user's own time counts, on an own call that of the others. */
function getDuration(history: CallHistory, isReceived: boolean, ownId: string): number {
  const isOwn = (id: string) => id === LOCAL_PARTICIPANT || id === ownId
  const events = Object.entries(history).flatMap(([id, list]) => (isOwn(id) === isReceived ? list : []))
  const start = events.find(({ type }) => type === Start)
  const stop = events.findLast(({ type }) => type === Stop)
  return start && stop ? stop.time - start.time : 0
}

export function makeCallMessage(call: EndedCall, ownId: string, now: number): MessageRecord {
  const { callId, remoteSenderId, historyData, declined, merged, messageId = crypto.randomUUID() } = call
  const cHistory = closeHistory(historyData, now)
  const duration = getDuration(cHistory, !!remoteSenderId, ownId)
  return {
    id: messageId,
    type: MessageType.Call,
    ...(remoteSenderId && { senderId: remoteSenderId }),
    createdAt: now,
    savedAt: now,
    draft: false,
    read: !remoteSenderId || duration > 0 || declined || merged,
    cCallId: callId,
    cDuration: merged ? duration || 1 : duration,
    cDeclined: declined,
    cHistory,
  }
}
