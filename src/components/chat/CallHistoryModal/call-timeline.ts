import { CallHistoryEventType } from 'src/core/records/record-enums'
import type { CallHistory } from 'src/storage/records'

type Events = CallHistory[string]

type CallFrame = { start: number; range: number }

/** A stretch in or out of the call; its place is in per cent of the frame, which it may exceed. */
export type CallSegment = { left: number; width: number; inCall: boolean; from: number; to: number }

/** The time that the caller was there. */
export function getFrame(events: Events = []): CallFrame {
  const start = events[0]?.time ?? 0
  return { start, range: (events.at(-1)?.time ?? 0) - start }
}

export function getSegments(events: Events, { start, range }: CallFrame): CallSegment[] {
  // Without a length there is no scale to draw on.
  if (range <= 0) return []
  const toPercent = (time: number) => (time / range) * 100
  return events.slice(0, -1).map(({ type, time }, i) => {
    const to = events[i + 1].time
    const place = { left: toPercent(time - start), width: toPercent(to - time) }
    return { ...place, inCall: type === CallHistoryEventType.Start, from: time, to }
  })
}

/** The caller first, then the user. */
export function sortParticipants<T>(participants: ReadonlyMap<string, T>, ownerId: string, localId: string) {
  const getRank = (id: string) => (id === ownerId ? 0 : id === localId ? 1 : 2)
  return [...participants].sort(([a], [b]) => getRank(a) - getRank(b))
}
