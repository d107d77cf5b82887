import { MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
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

/** How long somebody was in the call. */
function getDuration(events: CallHistory[string] = []): number {
  const start = events.find(({ type }) => type === Start)
  const stop = events.findLast(({ type }) => type === Stop)
  return start && stop ? stop.time - start.time : 0
}

/** How long ago the last one left: a device that has slept learns late that the call is over. */
function getAge(history: CallHistory, now: number): number {
  const times = Object.values(history).flatMap(events => events.map(({ time }) => time))
  return times.length ? Math.max(0, now - Math.max(...times)) : 0
}

/** Another own device may have more to tell of it. */
export const isWithoutTalk = ({ type, cDuration }: MessageRecord) => type === MessageType.Call && !cDuration

/** `savedAt` is now by the server's clock, `now` by the one of this device, as in the history. */
export function makeCallMessage(call: EndedCall, ownId: string, savedAt: number, now: number): MessageRecord {
  const { callId, remoteSenderId, receiverId, historyData, declined, merged, messageId = crypto.randomUUID() } = call
  const cHistory = closeHistory(historyData, now)
  // Of several people, each one's chat tells how long that one was there.
  const duration = getDuration(remoteSenderId ? (cHistory[ownId] ?? cHistory[LOCAL_PARTICIPANT]) : cHistory[receiverId])
  return {
    id: messageId,
    type: MessageType.Call,
    ...(remoteSenderId && { senderId: remoteSenderId }),
    createdAt: savedAt - getAge(cHistory, now),
    savedAt,
    draft: false,
    read: !remoteSenderId || duration > 0 || declined || merged,
    cCallId: callId,
    cDuration: merged ? duration || 1 : duration,
    cDeclined: declined,
    cHistory,
  }
}
