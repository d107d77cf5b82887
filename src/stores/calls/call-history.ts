import type { CallHistoryEventType } from 'src/core/record-enums'
import type { CallHistory } from 'src/storage/records'

/** Notes when somebody begins or stops to talk; a second beginning in a row says nothing new. */
export function addHistorySegment(history: CallHistory, userId: string, type: CallHistoryEventType) {
  const segments = (history[userId] ??= [])
  if (segments.at(-1)?.type !== type) segments.push({ type, time: Date.now() })
}
