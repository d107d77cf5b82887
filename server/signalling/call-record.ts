import type { CallParticipantEntry, RemoteParticipantStatus, ServerCall } from 'src/api/socket-messages'
import type { Device } from './outgoing'

/** `deviceId` is the one device on which the member is in the call; null while all devices ring. */
export type Member = {
  userId: string
  status: RemoteParticipantStatus
  deviceId: string | null
  /** Who has had them rung; the owner may be another one by now. */
  calledBy: string
  requestId: string
  /** When the ringing or the reconnecting began. */
  since: number
  /** While it rings: the last time that any device of theirs was there. */
  seenAt: number
  /** What to go back to after reconnecting. */
  resumeTo?: RemoteParticipantStatus
  /** What has become a part of this call. Whose line was dead then, also unnoticed, still believes to be in those calls. */
  mergedFrom: string[]
}

/** Members in the order in which they joined. */
export type Call = {
  callId: string
  owner: string
  members: Map<string, Member>
  merge: { asker: Device; targetCallId: string; isDeclined: boolean; since: number } | null
}

export const entryOf = ({ userId, status }: Member): CallParticipantEntry => ({ quorlId: userId, status })
export const entriesOf = (call: Call) => [...call.members.values()].map(entryOf)
export const isInside = (member: Member) => member.deviceId !== null

export const listedFor = (call: Call, { requestId }: Member): ServerCall => ({
  callId: call.callId,
  owner: call.owner,
  users: entriesOf(call),
  requestId,
})
