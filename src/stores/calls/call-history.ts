import { CallHistoryEventType } from 'src/core/record-enums'
import type { CallHistory } from 'src/storage/records'

/** Notes when somebody begins or stops to talk; a second beginning in a row says nothing new. */
export function addHistorySegment(history: CallHistory, userId: string, type: CallHistoryEventType) {
  const segments = (history[userId] ??= [])
  if (segments.at(-1)?.type !== type) segments.push({ type, time: Date.now() })
}

/** Somebody else was in the call, too. */
export const hasCompany = (history: CallHistory, ownId: string): boolean =>
  Object.entries(history).some(
    ([userId, events]) => userId !== ownId && events.some(({ type }) => type === CallHistoryEventType.Start),
  )
