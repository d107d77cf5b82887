/*
 * Keeps the running calls in a map and turns messages, lost connections and elapsed time into
 * lists of what others are to be told. A message is matched to its call and to the sender's place
 * in it, the sender's role is checked, and the rule for its type then changes the call in place.
 * Since receivers are read from the members at that moment, building a message before or after a
 * change decides who gets it. The caller has to deliver the lists in order and call `expire`
 * regularly, because no timer runs here. A call in the map has at least two members, those who
 * ring included.
 */
import type { CallNews } from 'src/api/call-payloads'
import { CallSocketMessage as M, RemoteParticipantStatus, type ServerCall } from 'src/api/socket-messages'
import { Pace } from 'src/core/concurrency/pace'
import { MERGE_ANSWER_MS } from 'src/core/records/call-enums'
import { createAnswers } from './call-answers'
import { type Call, entriesOf, entryOf, isInside, listedFor, type Member } from './call-record'
import type { Incoming, IncomingType } from './incoming'
import type { Device, Outgoing } from './outgoing'

export type CallType = Extract<IncomingType, M>

type World = {
  reaches(fromId: string, toId: string): boolean
  isOnline(userId: string): boolean
  newId(): string
  now(): number
}

type Step<T extends CallType> = { call: Call; member: Member; from: Device; payload: Incoming<T> }

/** Who may send a message: someone rung, someone in the call on this very device, or its owner there. */
type Role = 'ringing' | 'inside' | 'owner' | 'member'

/**
 * The request is left out because it has neither a call nor a member yet; `request` handles it.
 * For the others a missing rule is a type error.
 */
type Rules = {
  [T in Exclude<CallType, M.RequestOut>]: { by: Role; apply(step: Step<T>): Outgoing[] | null }
}

/**
 * Used twice: for a member whose connection is lost, and for somebody who rings while none of
 * their devices is online.
 */
export const RECONNECTION_MS = 60_000
/** More than anybody talks to or keeps waiting; who floods others with calls is stopped here. */
const MAX_CALLS = 20
/**
 * Those who still ring and the owner count, too. At 101 members a further invitation is refused.
 */
const MAX_MEMBERS = 101
/**
 * Ten calls at once, then one each five seconds: no hand rings the same person faster, however often it redials, also
 * where a line that was stuck brings some of them together.
 */
const RINGS_AT_ONCE = 10
const RINGS_PAUSE_MS = 5000
/** Longer than any device rings by itself. */
export const RINGING_MS = 11 * 60_000
/** A laptop that was closed while it rang hears after the weekend that the call was taken on the phone. */
export const ANSWERS_MS = 7 * 24 * 3_600_000

const { Requesting, Speaking, Holding, Reconnecting } = RemoteParticipantStatus

type NewsType = keyof CallNews

/**
 * The receiver is taken from the member: the one device in the call, or null for all devices while
 * it rings.
 */
const tell = <T extends NewsType>(
  { userId, deviceId }: Pick<Member, 'userId' | 'deviceId'>,
  type: T,
  payload: CallNews[T],
): Outgoing => ({ userId, deviceId, type, payload })

/** `fields`: all but the call's id, which each message has. */
const tellAll = <T extends NewsType>(call: Call, type: T, fields: Omit<CallNews[T], 'callId'>, exceptId?: string) =>
  [...call.members.values()]
    .filter(member => member.userId !== exceptId)
    .map(member => tell(member, type, { callId: call.callId, ...fields } as CallNews[T]))

/**
 * The participants are read when this is called, so the member has to be in the call already to be
 * listed.
 */
const ring = (call: Call, member: Member) =>
  tell(member, M.RequestIn, {
    callId: call.callId,
    owner: call.owner,
    requestId: member.requestId,
    participants: entriesOf(call),
  })

/**
 * Whoever rings may answer from any device, whoever is in the call acts from that device only. For
 * A on A1, a message from A2 fails 'inside' and 'owner', and 'ringing' fails on both.
 */
function hasRole(role: Role, call: Call, member: Member, { deviceId }: Device) {
  if (role === 'ringing') return !isInside(member)
  if (role === 'member') return !isInside(member) || member.deviceId === deviceId
  return member.deviceId === deviceId && (role === 'inside' || call.owner === member.userId)
}

/**
 * A question stands for another user than the asker, and only for the target it was asked about.
 * An answer to an earlier question with another target doesn't count.
 */
const isAsked = ({ merge }: Call, { userId }: Device, targetCallId: string) =>
  merge?.targetCallId === targetCallId && !merge.isDeclined && merge.asker.userId !== userId

/**
 * The device matters here: the refusal is repeated to the one that has asked, not to others of the
 * same user.
 */
const isDeclinedTo = ({ merge }: Call, { userId, deviceId }: Device) =>
  merge?.isDeclined && merge.asker.userId === userId && merge.asker.deviceId === deviceId

/**
 * The rules of all running calls: each message changes their state and answers with what others are to be told, or
 * with null when the sender may not do that. Nothing here sends or waits.
 */
export function createCalls(world: World) {
  const calls = new Map<string, Call>()
  const { tellOtherDevices, tellReturned, forgetOld } = createAnswers(world.now, ANSWERS_MS)
  const rings = new Pace(RINGS_AT_ONCE, RINGS_PAUSE_MS, world.now)

  // With a device the member is in the call at once, as an owner is. Without one all their devices
  // ring, and both time limits start now.
  const newMember = (userId: string, deviceId: string | null, calledBy: string): Member => ({
    userId,
    calledBy,
    status: deviceId ? Speaking : Requesting,
    deviceId,
    requestId: world.newId(),
    since: world.now(),
    seenAt: world.now(),
    mergedFrom: [],
  })

  /** The app closes a call by itself once its last other participant has finished. */
  const closeIfAlone = (call: Call) => {
    if (call.members.size < 2) calls.delete(call.callId)
  }

  const leave = (call: Call, userId: string): Outgoing[] => {
    // Removed first, so the leaver gets none of the messages below. The call object stays usable
    // after it has left the map.
    call.members.delete(userId)
    // Somebody who is reconnecting still has a device and counts as inside. If only ringing
    // members are left, nobody could lead the call, so it ends.
    const next = [...call.members.values()].find(isInside)
    if (call.members.size < 2 || !next) {
      calls.delete(call.callId)
      return tellAll(call, M.EndIn, {})
    }
    const left = tellAll(call, M.RemoveParticipantIn, { participantId: userId })
    if (call.owner !== userId) return left
    call.owner = next.userId
    // The new owner comes before the departure, so nobody sees a call whose owner isn't in it.
    return [...tellAll(call, M.SwitchOwnerIn, { newOwner: next.userId }), ...left]
  }

  const notReached = (call: Call, member: Member): Outgoing[] => {
    // The member is no longer in the call when the others are told, so the end of the ringing is
    // addressed separately.
    call.members.delete(member.userId)
    closeIfAlone(call)
    return [
      tell(member, M.EndIn, { callId: call.callId }),
      ...tellAll(call, M.NotReachedIn, { participantId: member.userId }),
    ]
  }

  // Reachability is asked first, so a try that can't arrive uses up no ring. The allowance is kept
  // for each pair in this direction: A ringing B takes nothing from B ringing A.
  const canRing = (fromId: string, toId: string) => world.reaches(fromId, toId) && rings.take(`${fromId} ${toId}`) === 0

  /**
   * A newer call takes the place of one that still rings there, and that the same person has made or leads by now. That one
   * has not been missed: nothing is noted.
   */
  const makeRoom = (call: Call, { userId, calledBy }: Member): Outgoing[] => {
    // A place that has been accepted is left alone, and so is one for which somebody else had them
    // rung in a call that the new caller doesn't lead.
    const replaced = [...calls.values()].filter(other => {
      const rung = other !== call && other.members.get(userId)
      return rung && !isInside(rung) && [rung.calledBy, other.owner].includes(calledBy)
    })
    return replaced.flatMap(other => {
      // Removed before the others are told, so this user gets just the one message that stops the
      // ringing.
      other.members.delete(userId)
      closeIfAlone(other)
      return [
        tell({ userId, deviceId: null }, M.DeclinedElsewhereIn, { callId: other.callId }),
        ...tellAll(other, M.NotReachedIn, { participantId: userId }),
      ]
    })
  }

  const request = (from: Device, { callId, participants }: Incoming<M.RequestOut>) => {
    // Doubles and the caller are dropped: B, C, B, A from A leaves B and C.
    const others = [...new Set(participants)].filter(userId => userId !== from.userId)
    // The calls on this device are counted, held ones included. With 20 of them the next request
    // is refused.
    if (calls.has(callId) || !others.length || callsOn(from).length >= MAX_CALLS) return null
    const owner = newMember(from.userId, from.deviceId, from.userId)
    const reached = others
      .filter(userId => canRing(from.userId, userId))
      .map(userId => newMember(userId, null, from.userId))
    const members = new Map([owner, ...reached].map(member => [member.userId, member]))
    const call: Call = { callId, owner: from.userId, members, merge: null }
    // A call that reaches nobody is not kept; the caller just gets a message for each one who
    // wasn't reached.
    if (reached.length) calls.set(callId, call)
    return [
      // Whose other call ends by that is not busy any more.
      ...reached.flatMap(member => makeRoom(call, member)),
      ...reached.map(member => ring(call, member)),
      ...others
        .filter(userId => !members.has(userId))
        .map(participantId => tell(owner, M.NotReachedIn, { callId, participantId })),
    ]
  }

  /** To another member who is in the call; who is not there yet is sent the same again later. */
  const forward = <T extends M.DescriptionIn | M.IceIn>(
    call: Call,
    from: Device,
    toId: string,
    type: T,
    content: Omit<CallNews[T], 'callId' | 'participantId'>,
  ) => {
    // Null means that the sender may not do this, such as writing to a stranger or to themselves.
    // An empty list means that the target still rings.
    const target = call.members.get(toId)
    if (!target || toId === from.userId) return null
    const payload = { callId: call.callId, participantId: from.userId, ...content } as CallNews[T]
    return isInside(target) ? [tell(target, type, payload)] : []
  }

  /** The owner tells one participant to switch something off. */
  const order = (call: Call, toId: string, type: M.RequestRemoveTrackIn | M.RequestRemoveStreamIn) => {
    const target = call.members.get(toId)
    // A target that still rings has nothing to switch off, so the order is refused like one for a
    // stranger.
    return target && isInside(target) ? [tell(target, type, { callId: call.callId })] : null
  }

  const changeStatus = (call: Call, member: Member, status: RemoteParticipantStatus, type: M.HoldIn | M.ResumeIn) => {
    member.status = status
    // The one who has changed knows it already and is left out.
    return tellAll(call, type, { participantId: member.userId }, member.userId)
  }

  /** Another member has to agree. */
  const askForMerge = ({ callId, merge, members }: Call, member: Member): Outgoing[] => {
    // Gives the target call only while a question by somebody else is open and its target still
    // runs. The result also tells other rules whether this member has a question to answer.
    const target = merge && !merge.isDeclined && merge.asker.userId !== member.userId && calls.get(merge.targetCallId)
    if (!target || !members.has(merge.asker.userId)) return []
    const { userId: participantId } = merge.asker
    // The asker is in both calls and left out, so the list names the people who would be new.
    const targetCallParticipants = [...target.members.keys()].filter(userId => userId !== participantId)
    const request = { callId, participantId, targetCallId: target.callId, targetCallParticipants }
    return [tell(member, M.RequestMergeIn, request)]
  }

  const declineMerge = ({ callId, merge }: Call): Outgoing[] => {
    if (!merge) return []
    merge.isDeclined = true // who has asked may be away now
    return [tell(merge.asker, M.DeclineMergeIn, { callId })]
  }

  const comeBack = (call: Call, member: Member): Outgoing[] => {
    // Taken out before the next line empties them. The state is set first so that `newCall`
    // already shows this member as back.
    const { mergedFrom, resumeTo = Speaking } = member
    Object.assign(member, { status: resumeTo, mergedFrom: [] })
    return [
      ...mergedFrom.map(callId => tell(member, M.MergedIn, { callId, newCall: listedFor(call, member) })),
      ...(resumeTo === Holding ? changeStatus(call, member, Holding, M.HoldIn) : []),
      ...askForMerge(call, member),
    ]
  }

  // Moves the members of `call` into `target` and ends `call`. The caller has checked that the
  // asker is in both and leads `target` on that device.
  const merge = (call: Call, target: Call, asker: Device): Outgoing[] => {
    const { callId } = call
    const own = target.members.get(asker.userId)
    // Noted also for those who are told at once: if their line is dead unnoticed, the message is
    // lost, and `comeBack` repeats it.
    own?.mergedFrom.push(callId)
    // Copied before anybody moves. Newcomers learn of each other from the list in `newCall`, so
    // they need no message for each one.
    const before = [...target.members.values()]
    const moving: Member[] = []
    const messages: Outgoing[] = [tell(asker, M.MergedIn, { callId })]
    // Has to be read before the asker is removed below. If the asker was only being rung in this
    // call, their other devices have to stop.
    const wasRinging = call.members.get(asker.userId)?.deviceId === null
    if (wasRinging) messages.push(tellOtherDevices(asker, M.AcceptedElsewhereIn, callId))
    calls.delete(callId)
    call.members.delete(asker.userId)
    for (const member of call.members.values()) {
      const known = target.members.get(member.userId)
      if (isInside(member) && !known) {
        // The rest is kept, so somebody on hold or reconnecting stays so in the new call. The
        // request id is new because it is another place.
        const moved = { ...member, mergedFrom: [...member.mergedFrom, callId], requestId: world.newId() }
        target.members.set(member.userId, moved)
        moving.push(moved)
      } else if (known && isInside(member) && known.deviceId === member.deviceId) {
        // The same device was in both calls, so only the old one ends for it and the place in the
        // target stays as it was.
        known.mergedFrom.push(callId)
        messages.push(tell(known, M.MergedIn, { callId, newCall: listedFor(target, known) }))
      } else if (known && isInside(member) && !isInside(known)) {
        // Their device takes the call that still rings there, to talk on.
        messages.push(tell(member, M.MergedIn, { callId, newCall: listedFor(target, known) }))
      } else messages.push(tell(member, M.EndIn, { callId }))
    }
    // Runs after all have been moved, so each newcomer is sent the complete list. With A and D
    // there before and B and C moving, both see A, D, B, C.
    for (const moved of moving) {
      messages.push(tell(moved, M.MergedIn, { callId, newCall: listedFor(target, moved) }))
      for (const member of before)
        messages.push(tell(member, M.ParticipantMergedIn, { callId: target.callId, participant: entryOf(moved) }))
    }
    return messages
  }

  const rules: Rules = {
    [M.AcceptOut]: {
      by: 'ringing',
      apply({ call, member, from, payload: { hold } }) {
        member.deviceId = from.deviceId
        member.status = hold ? Holding : Speaking
        // Deleting and setting again moves the member to the end of the map, which keeps it in the
        // order of joining. If B accepts in A, B, C, it becomes A, C, B, and C would take over
        // before B later on, if he has joined.
        call.members.delete(member.userId)
        call.members.set(member.userId, member)
        const participantId = member.userId
        return [
          ...tellAll(call, M.AcceptIn, { participantId }, participantId),
          ...(hold ? tellAll(call, M.HoldIn, { participantId }, participantId) : []),
          tellOtherDevices(from, M.AcceptedElsewhereIn, call.callId),
        ]
      },
    },
    [M.DeclineOut]: {
      by: 'ringing',
      apply({ call, member, from, payload: { notAvailable } }) {
        call.members.delete(member.userId)
        closeIfAlone(call)
        // Only a call of two is over by this. The caller then gets its end with the reason; in a
        // larger call the others hear that this one wasn't reached.
        const isOver = notAvailable && call.members.size < 2
        return [
          // What nobody has seen is missed on all of them.
          tellOtherDevices(from, notAvailable ? M.EndIn : M.DeclinedElsewhereIn, call.callId),
          ...(isOver
            ? tellAll(call, M.EndIn, { notAvailable })
            : tellAll(call, notAvailable ? M.NotReachedIn : M.DeclineIn, { participantId: member.userId })),
        ]
      },
    },
    [M.DescriptionOut]: {
      by: 'inside',
      // Whoever rings can't send this, and a target that rings gets nothing yet.
      apply: ({ call, from, payload: { participantId, description } }) =>
        forward(call, from, participantId, M.DescriptionIn, { description }),
    },
    [M.IceOut]: {
      by: 'inside',
      apply: ({ call, from, payload: { participantId, candidate } }) =>
        forward(call, from, participantId, M.IceIn, { candidate }),
    },
    [M.InviteParticipantOut]: {
      by: 'owner',
      apply({ call, from, member, payload: { newParticipant } }) {
        if (call.members.has(newParticipant) || call.members.size >= MAX_MEMBERS) return null
        // The invitation is allowed but doesn't arrive, so the owner is told the reason and the
        // call stays unchanged.
        if (!canRing(from.userId, newParticipant))
          return [tell(member, M.NotReachedIn, { callId: call.callId, participantId: newParticipant })]
        const invited = newMember(newParticipant, null, from.userId)
        // Built before the new member is added; otherwise the invited devices would get this as
        // well as the ring.
        const told = tellAll(call, M.InviteParticipantIn, { newParticipant }, from.userId)
        call.members.set(newParticipant, invited)
        return [...told, ...makeRoom(call, invited), ring(call, invited)]
      },
    },
    [M.RemoveParticipantOut]: {
      by: 'owner',
      apply({ call, from, payload: { participantId } }) {
        if (!call.members.has(participantId) || participantId === from.userId) return null
        // Built before the removal, so the one removed hears of it, too. Owners can't remove
        // themselves, as the lead would have to be passed on, which `leave` does.
        const told = tellAll(call, M.RemoveParticipantIn, { participantId }, from.userId)
        call.members.delete(participantId)
        closeIfAlone(call)
        return told
      },
    },
    [M.RequestRemoveTrackOut]: {
      by: 'owner',
      apply: ({ call, payload }) => order(call, payload.participantId, M.RequestRemoveTrackIn),
    },
    [M.RequestRemoveStreamOut]: {
      by: 'owner',
      apply: ({ call, payload }) => order(call, payload.participantId, M.RequestRemoveStreamIn),
    },
    [M.EndOut]: { by: 'inside', apply: ({ call, from }) => leave(call, from.userId) },
    // Who accepts straight into hold says so before accepting; the acceptance carries it along.
    [M.HoldOut]: {
      by: 'member',
      // While it still rings the message is accepted without effect, so the sender isn't refused.
      apply: ({ call, member }) => (isInside(member) ? changeStatus(call, member, Holding, M.HoldIn) : []),
    },
    [M.ResumeOut]: {
      by: 'inside',
      apply: ({ call, member }) => changeStatus(call, member, Speaking, M.ResumeIn),
    },
    [M.SwitchOwnerOut]: {
      by: 'owner',
      apply({ call, payload: { newOwner } }) {
        const next = call.members.get(newOwner)
        // Somebody who only rings can't lead, since no device of theirs is in the call to act as
        // its owner.
        if (!next || !isInside(next)) return null
        call.owner = newOwner
        return tellAll(call, M.SwitchOwnerIn, { newOwner })
      },
    },
    [M.RequestMergeOut]: {
      by: 'member',
      apply({ call, from, member: asker, payload: { targetCallId } }) {
        const target = calls.get(targetCallId)
        const own = target?.members.get(from.userId)
        // The asker needs to lead the target from this very device. In the call to be merged any
        // place will do, even one that still rings.
        if (!target || target === call || !own || !hasRole('owner', target, own, from)) return null
        // Somebody else was faster. In place of theirs, this question would leave them waiting for ever.
        if (askForMerge(call, asker).length) return [tell(from, M.DeclineMergeIn, { callId: call.callId })]
        // This replaces a question that was declined, and also an open one by the same user.
        call.merge = { asker: from, targetCallId, isDeclined: false, since: world.now() }
        // Those who are ringing are not asked. Those who are reconnecting get the question again
        // when they are back.
        return [...call.members.values()].filter(isInside).flatMap(member => askForMerge(call, member))
      },
    },
    [M.DeclineMergeOut]: {
      by: 'inside',
      apply({ call, from, payload: { targetCallId } }) {
        return isAsked(call, from, targetCallId) ? declineMerge(call) : null
      },
    },
    [M.ConfirmMergeOut]: {
      by: 'inside',
      apply({ call, from, payload: { targetCallId } }) {
        if (!call.merge) return null
        const { asker } = call.merge
        const refusal = tell(from, M.DeclineMergeIn, { callId: call.callId, targetCallId })
        if (!isAsked(call, from, targetCallId)) {
          const isOwnQuestion = asker.userId === from.userId && call.merge.targetCallId === targetCallId
          // The asker's own consent is not permitted, so it is null. Others who agree too late are
          // told that the merge is off.
          return isOwnQuestion ? null : [refusal] // somebody else has said no before
        }
        const target = calls.get(targetCallId)
        const own = target?.members.get(asker.userId)
        // Things may have changed since the question: the target may have ended, its lead may have
        // passed on, or the asker may have left. Then both sides get a refusal.
        const isPossible = target && own && hasRole('owner', target, own, asker) && call.members.has(asker.userId)
        return isPossible ? merge(call, target, asker) : [...declineMerge(call), refusal]
      },
    },
  }

  const callsOn = ({ userId, deviceId }: Device) =>
    [...calls.values()].flatMap(call => {
      const member = call.members.get(userId)
      // Without a place there is undefined, and while it rings null; neither equals a device id,
      // so such calls are left out.
      return member?.deviceId === deviceId ? [{ call, member }] : []
    })

  return {
    get size() {
      return calls.size
    },
    apply(from: Device, type: CallType, payload: Incoming<CallType>): Outgoing[] | null {
      if (type === M.RequestOut) return request(from, payload as Incoming<M.RequestOut>)
      const { by, apply } = rules[type as keyof Rules] as {
        by: Role
        apply(step: { call: Call; member: Member; from: Device; payload: unknown }): Outgoing[] | null
      }
      const call = calls.get(payload.callId)
      const member = call?.members.get(from.userId)
      // An unknown call, a stranger and a wrong role all give null, before any rule runs.
      return call && member && hasRole(by, call, member, from) ? apply({ call, member, from, payload }) : null
    },
    /** What a newly registered device is told: the calls that it is in, and those that still ring. */
    listFor: ({ userId, deviceId }: Device): ServerCall[] =>
      [...calls.values()].flatMap(call => {
        const member = call.members.get(userId)
        // Calls that the user has taken on another device are left out, so this one doesn't show
        // them.
        return member && (!isInside(member) || member.deviceId === deviceId) ? [listedFor(call, member)] : []
      }),
    suspend(device: Device) {
      for (const { member } of callsOn(device)) {
        // A second loss would otherwise store `Reconnecting` as the state to return to. The limit
        // starts anew each time.
        if (member.status !== Reconnecting) member.resumeTo = member.status
        member.status = Reconnecting
        member.since = world.now()
      }
    },
    /** What a device that is back has missed. Who was away at the same time has heard of it as reconnecting only. */
    resume: (device: Device): Outgoing[] => [
      ...tellReturned(device, callId => {
        const place = calls.get(callId)?.members.get(device.userId)?.deviceId
        // Null means that the call rings for this user again, so the old answer must not stop it.
        // If this device itself is in the call now, an earlier answer by another one no longer
        // matters either. A call that is gone gives undefined and counts as over.
        return place !== null && place !== device.deviceId
      }),
      ...callsOn(device).flatMap(({ call, member }) => (member.status === Reconnecting ? comeBack(call, member) : [])),
      ...[...calls.values()].flatMap(call => (isDeclinedTo(call, device) ? declineMerge(call) : [])),
    ],
    leaveAll: (device: Device): Outgoing[] => callsOn(device).flatMap(({ call }) => leave(call, device.userId)),
    /** Ends what went on for too long. */
    expire(): Outgoing[] {
      // One time for the whole pass, so all limits are measured against the same moment.
      const now = world.now()
      forgetOld()
      const unanswered = [...calls.values()].filter(
        ({ merge: asked }) => asked && !asked.isDeclined && now - asked.since > MERGE_ANSWER_MS,
      )
      // The question is marked as declined, so the next pass doesn't answer it again.
      const declined = unanswered.flatMap(declineMerge)
      const ended = [...calls.values()].flatMap(call =>
        [...call.members.values()].flatMap(member => {
          // Both lists are copies, so removals don't disturb the loop, but the call may have ended
          // on the way: if both of two are lost for too long, the first one's leaving ends it and
          // the second is skipped.
          if (!calls.has(call.callId)) return []
          if (member.status === Reconnecting && now - member.since > RECONNECTION_MS) return leave(call, member.userId)
          if (member.status !== Requesting) return []
          // Being online now moves the mark forward, so absence is counted from the last pass that
          // found a device. With passes far apart it is noticed later.
          if (world.isOnline(member.userId)) member.seenAt = now
          // The others give up who is away, too.
          const isGone = now - member.since > RINGING_MS || now - member.seenAt > RECONNECTION_MS
          return isGone ? notReached(call, member) : []
        }),
      )
      return [...declined, ...ended]
    },
  }
}
