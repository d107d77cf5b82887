import { vi } from 'vitest'
import { RemoteParticipantStatus } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { ParticipantStatus } from 'src/core/records/call-enums'
import type { CallStore } from './call-store'
import type { Exchange, TestPhone } from './test-calls'
import { Processor } from './test-processor'

const { Requesting } = RemoteParticipantStatus

/** From the press on "call" until that call is over. */
type Wish = { phone: TestPhone; ids: string[]; noticesBefore: number; call?: CallStore }

/**
 * Notes what must never happen, whatever people do: somebody takes or refuses a call without having wanted to, or calls
 * others, and it neither rings anywhere nor says why not; a call is refused by itself and not missed, or lost without a
 * word.
 */
export function createWitness({ phones, rules, witnesses }: Exchange) {
  const faults = new Set<string>()
  /** The invitations that somebody has seen and decided about. */
  const answered = new Set<string>()
  const wishes = new Set<Wish>()
  const rung = new Set<string>()
  const notices = new Map<Processor | undefined, number>()
  for (const method of ['emitWarning', 'emitError'] as const) {
    vi.spyOn(BaseStore, method).mockImplementation(({ message }) => {
      const { current } = Processor
      if (message?.startsWith('flash.')) notices.set(current, (notices.get(current) ?? 0) + 1)
    })
  }
  const countNotices = ({ processor }: TestPhone) => notices.get(processor) ?? 0
  const note = ({ session }: TestPhone, fault: string) => void faults.add(`${session.userId[0]} ${fault}`)

  /** What a device has refused by itself. */
  const unseen = new Map<string, TestPhone>()
  /** The calls that somebody has left, or removed others from. */
  const left = new Set<string>()
  /** Who talked at the last look. */
  let talks: { phone: TestPhone; call: CallStore; noticesBefore: number }[] = []

  witnesses.push((phone, type, { callId, targetCallId, notAvailable }) => {
    if (type === 'cl:eo' || type === 'cl:rpo') left.add(callId)
    // Who is in a call goes along where it becomes a part of another one, also of one that still rings there.
    if (type === 'cl:cmo') {
      const lists = [...phones.values()].map(other => rules.listFor(other.device))
      const both = lists.filter(list => list.some(call => call.callId === callId)).flat()
      for (const call of both) if (call.callId === targetCallId) answered.add(call.requestId)
    }
    const isListed = () => rules.listFor(phone.device).some(call => call.callId === callId)
    if (type === 'cl:ro') queueMicrotask(() => isListed() && rung.add(callId))
    if (type !== 'cl:ao' && type !== 'cl:do') return
    const calls = rules.listFor(phone.device).map(({ users, ...call }) => {
      const isOwn = ({ quorlId }: (typeof users)[0]) => quorlId === phone.session.userId
      const others = users.filter(user => !isOwn(user)).map(({ quorlId }) => quorlId)
      return { ...call, others, isRinging: users.find(isOwn)?.status === Requesting }
    })
    const call = calls.find(listed => listed.callId === callId)
    if (!call?.isRinging || answered.has(call.requestId)) return
    if (notAvailable) unseen.set(call.requestId, phone)
    const isWanted = [...wishes].some(wish => wish.phone === phone && wish.ids.some(id => call.others.includes(id)))
    // Who calls again from another device has lost the one in which nobody else was.
    const isWithOthers = ({ others }: (typeof calls)[0]) => !notAvailable || others.join() !== call.owner
    const isBusy = calls.some(other => (!other.isRinging || answered.has(other.requestId)) && isWithOthers(other))
    if (type === 'cl:ao' && !isWanted) note(phone, 'takes a call without having seen it')
    if (type === 'cl:do' && !isBusy) note(phone, 'refuses a call, and is in none with anybody else')
  })

  return {
    faults,
    /** A person does something with a call. */
    press(phone: TestPhone, call: CallStore, action: () => unknown) {
      if (call.cIsIncoming) answered.add(call.requestId)
      phone.processor.run(() => void action())
      if (call.destroyed) for (const wish of wishes) if (wish.call === call) wishes.delete(wish)
    },
    call(phone: TestPhone, ids: string[]) {
      const { manager, session, root, processor } = phone
      if (root.sessionsCallsStore!.oProcessingCall || !ids.length) return
      const wish: Wish = { phone, ids, noticesBefore: countNotices(phone) }
      wishes.add(wish)
      processor.run(() => {
        Object.assign(session.selectionStore, { cContacts: ids.map(id => ({ id })) })
        void manager.makeCall(false).then(() => {
          const isMeant = ({ oParticipants }: CallStore) => oParticipants.every(({ userId }) => ids.includes(userId))
          wish.call = manager.cCallsList.findLast(isMeant)
          if (wish.call) return
          wishes.delete(wish)
          if (!manager.destroyed && countNotices(phone) === wish.noticesBefore)
            note(phone, 'calls, and nothing happens')
        })
      })
    },
    /** What has come of the calls that somebody has made, refused or talked in. */
    look() {
      // Without the back end alone, people still hear one another: who is taken out then seems to have hung up.
      const isClear =
        talks.every(({ phone }) => phones.get(phone.device.deviceId) === phone) &&
        [...phones.values()].every(({ isReached, processor }) => isReached || processor.isAsleep)
      for (const { phone, call, noticesBefore } of isClear ? talks : []) {
        const isOver = call.merged || call.resolvedOnAnotherDevices || left.has(call.id)
        if (call.destroyed && !isOver && countNotices(phone) === noticesBefore)
          note(phone, 'loses a talk, and reads nothing of it')
      }
      talks = [...phones.values()].flatMap(phone => {
        const isTalk = ({ cIsActive, oParticipants }: CallStore) =>
          cIsActive && oParticipants.some(({ cStatus }) => cStatus === ParticipantStatus.Speaking)
        return phone.manager.cCallsList
          .filter(isTalk)
          .map(call => ({ phone, call, noticesBefore: countNotices(phone) }))
      })
      for (const [requestId, phone] of unseen)
        if (!phone.noted.some(({ id }) => id === requestId))
          note(phone, 'refuses a call by itself, and has not missed it')
      unseen.clear()
      for (const wish of wishes) {
        const { phone, call, noticesBefore } = wish
        if (!call?.destroyed) continue
        wishes.delete(wish)
        const isExplained =
          call.caller ?? (rung.has(call.id) || call.isEndedHere || countNotices(phone) > noticesBefore)
        if (!isExplained) note(phone, 'has called, and reads nothing of why it did not ring')
      }
    },
  }
}
