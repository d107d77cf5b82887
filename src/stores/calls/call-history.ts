import type { CallNews } from 'src/api/call-payloads'
import type { CallSocketMessage } from 'src/api/socket-messages'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import type { CallHistory } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { CallStore } from './call-store'

/** Notes when somebody begins or stops to talk; a second beginning in a row says nothing new. */
export function addHistorySegment(history: CallHistory, userId: string, type: CallHistoryEventType, time = Date.now()) {
  const segments = (history[userId] ??= [])
  if (segments.at(-1)?.type !== type) segments.push({ type, time })
}

const LOOK_MS = 5000
/** Browsers look after a hidden window once a minute only. */
const SLEEP_MS = 150_000

/** A device that sleeps learns late that its call is over: nobody has talked since it fell asleep. */
export function watchSleep(history: CallHistory): () => void {
  let awakeAt = Date.now()
  const timer = setInterval(() => {
    const hasSlept = Date.now() - awakeAt > SLEEP_MS
    if (hasSlept) for (const userId in history) addHistorySegment(history, userId, CallHistoryEventType.Stop, awakeAt)
    awakeAt = Date.now()
  }, LOOK_MS)
  return () => clearInterval(timer)
}

/** Somebody else was in the call, too. */
export const hasCompany = (history: CallHistory, ownId: string): boolean =>
  Object.entries(history).some(
    ([userId, events]) => userId !== ownId && events.some(({ type }) => type === CallHistoryEventType.Start),
  )

const reportUnnoted = (error: unknown) => console.error('A call could not be noted in its chat:', error)

type Noted =
  | ('_session' | 'id' | 'caller' | 'requestId' | 'historyData')
  | ('localDeclined' | 'isMissed' | 'merged' | 'resolvedOnAnotherDevices')

/**
 * Who has called has a note in the chat with each of those people, and they have one with the caller: whoever leads the
 * call in the end. `called` is absent for a call that has come in.
 */
export function noteCall(call: Pick<CallStore, Noted>, called?: { userId: string; hasDeclined: boolean }) {
  const { _session: session, id, caller, requestId, historyData, merged } = call
  if (call.resolvedOnAnotherDevices || (!called && !caller)) return
  const { createCallMessage } = session.communicationStore
  const hasDeclined = call.localDeclined && !call.isMissed
  const noting = called
    ? createCallMessage(id, undefined, called.userId, historyData, called.hasDeclined, merged)
    : createCallMessage(id, caller!, session.userId, historyData, hasDeclined, merged, requestId)
  noting.catch(reportUnnoted)
}

/** One that nobody has seen here. All devices of the user note the same message. */
export function noteMissed({ userId, communicationStore }: SessionStore, call: CallNews[CallSocketMessage.RequestIn]) {
  const { callId, owner, requestId } = call
  communicationStore.createCallMessage(callId, owner, userId, {}, false, false, requestId).catch(reportUnnoted)
}
