/*
 * Turns what is known of one participant into a status, and the statuses of all participants into
 * that of the call. The table is tried from the top and the first row that holds wins, so its
 * order is the rule: who has ended is finished even while held, and reconnecting stands before
 * negotiating, whose wider condition would hide it.
 */
import { CallResponse, CallStatus, ParticipantStatus as Status } from 'src/core/records/call-enums'

export type ParticipantFacts = {
  response: CallResponse | null
  hasEnded: boolean
  isHeldHere: boolean
  isHeldThere: boolean
  isConnected: boolean
  isAcceptedHere: boolean
  /** Somebody is away: the participant, or this device. */
  isAway: boolean
}

/** The first that holds. */
const STATUSES: readonly [Status, (facts: ParticipantFacts) => boolean][] = [
  [
    Status.Finished,
    ({ response, hasEnded }) => hasEnded || response === CallResponse.Declined || response === CallResponse.NotReached,
  ],
  [Status.LocalHolding, ({ isHeldHere }) => isHeldHere],
  [Status.RemoteHolding, ({ isHeldThere }) => isHeldThere],
  [Status.Speaking, ({ isConnected }) => isConnected],
  [
    Status.Reconnecting,
    ({ isAcceptedHere, response, isAway }) => isAcceptedHere && response === CallResponse.Accepted && isAway,
  ],
  [Status.Negotiating, ({ isAcceptedHere, response }) => isAcceptedHere && response === CallResponse.Accepted],
  [Status.RemoteAccepting, ({ isAcceptedHere }) => isAcceptedHere],
  [Status.LocalAccepting, () => true],
]

export const getParticipantStatus = (facts: ParticipantFacts): Status => STATUSES.find(([, isSo]) => isSo(facts))![0]

export function getCallStatus(participants: readonly Status[]): CallStatus {
  // `every` is true of an empty list: without this line a call with nobody in it would count as
  // held here.
  if (!participants.length) return CallStatus.Finished
  if (participants.includes(Status.Reconnecting)) return CallStatus.Reconnecting
  // One who is held among others who speak leaves the call active: [LocalHolding, Speaking] passes
  // both checks by.
  if (participants.every(status => status === Status.LocalHolding)) return CallStatus.LocalHolding
  return participants.every(status => status === Status.RemoteHolding) ? CallStatus.RemoteHolding : CallStatus.Active
}
