import { expect, it, onTestFinished } from 'vitest'
import { RemoteParticipantStatus } from 'src/api/socket-messages'
import { ParticipantStatus, StreamType } from 'src/core/call-enums'
import type { CallStore } from './call-store'
import { createExchange, type TestPhone } from './test-calls'

const IDS = ['1', '2', '3', '4'].map(digit => digit.repeat(16))
const { Requesting, Speaking, Holding } = RemoteParticipantStatus

/** The same numbers for the same seed: a failure can be looked at again. */
function createDice(seed: number) {
  let state = seed
  const throwIt = () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) | 0
    return (state >>> 0) / 2 ** 32
  }
  return {
    isLucky: (part: number) => throwIt() < part,
    pick: <T,>(list: readonly T[]): T | undefined => list[Math.floor(throwIt() * list.length)],
  }
}
type Dice = ReturnType<typeof createDice>
type Exchange = ReturnType<typeof createExchange>
type Action = (call: CallStore, dice: Dice, phone: TestPhone, exchange: Exchange) => unknown

const isOpen = (call: CallStore) => !call.cIsIncoming

/** What people do with a call, each thing as often as it stands here. */
const ACTIONS: readonly Action[] = [
  ...Array<Action>(4).fill((call, dice) => call.acceptCall(false, dice.isLucky(0.2))),
  call => call.cIsIncoming && call.declineCall(),
  call => isOpen(call) && call.closeCall(),
  call => isOpen(call) && call.holdCall(),
  call => call.resumeCall(false),
  (call, dice) => isOpen(call) && call.inviteParticipants([dice.pick(IDS)!]),
  (call, dice) => isOpen(call) && call.kickParticipant(dice.pick(call.oParticipants)!.userId),
  (call, dice) => !call.oRemoteOwner && call.requestSwitchOwner(dice.pick(call.oParticipants)!.userId),
  (call, _dice, { manager }) => {
    const target = manager.cCallsList.find(other => other !== call && other.cIsActive && !other.oRemoteOwner)
    if (target) call.requestMergeCall(target.id)
  },
  call => {
    const request = call.oParticipants.find(({ oMergeRequestedCall }) => oMergeRequestedCall)?.oMergeRequestedCall
    if (request) call.confirmMerge(request.callId)
  },
  (_call, _dice, phone, exchange) => exchange.leave(phone),
  (_call, _dice, phone, exchange) => exchange.comeBack(phone),
]

/** A call as a device has it, and as the back end does. */
const describeCall = ({ id, oRemoteOwner, oParticipants, cIsIncoming, cIsHolded }: CallStore, ownId: string) => ({
  id,
  owner: oRemoteOwner ?? ownId,
  own: cIsIncoming ? Requesting : cIsHolded ? Holding : Speaking,
  people: oParticipants.map(({ userId }) => userId).toSorted(),
  linked: oParticipants
    .filter(({ cStatus }) => cStatus === ParticipantStatus.Speaking)
    .map(({ userId }) => userId)
    .toSorted(),
})

function describeListed({ callId, owner, users }: ReturnType<Exchange['rules']['listFor']>[number], ownId: string) {
  const others = users.filter(({ quorlId }) => quorlId !== ownId)
  const own = users.find(({ quorlId }) => quorlId === ownId)!.status
  const talking = own === Speaking ? others.filter(({ status }) => status === Speaking) : []
  const [people, linked] = [others, talking].map(list => list.map(({ quorlId }) => quorlId).toSorted())
  return { id: callId, owner, own, people, linked }
}

const sortById = <T extends { id: string }>(calls: T[]) => calls.toSorted((a, b) => a.id.localeCompare(b.id))

it.each(Array.from({ length: 20 }, (_, seed) => seed))(
  'whatever four people do, their devices and the back end agree in the end, and no microphone stays on: %i',
  async seed => {
    const exchange = createExchange()
    onTestFinished(exchange.end)
    const dice = createDice(seed)
    const phones = IDS.map(exchange.add)
    for (let step = 0; step < 40; step++) {
      const phone = dice.pick(phones)!
      const call = dice.pick(phone.manager.cCallsList)
      if (call && dice.isLucky(0.8)) void dice.pick(ACTIONS)!(call, dice, phone, exchange)
      else await exchange.call(phone, ...IDS.filter(() => dice.isLucky(0.5)))
      await exchange.pass(dice.pick([0, 1, 10, 500, 3000, 9000])!)
    }
    for (const phone of phones) await exchange.comeBack(phone)
    const { id } = phones.flatMap(({ manager }) => manager.cCallsList).at(0) ?? {}
    const together = phones.flatMap(({ manager }) => manager.oCalls.get(id!) ?? [])
    for (const call of together) call.acceptCall(false)
    for (const call of [...together, ...together]) {
      call.resumeCall(false)
      await exchange.wait(dice.pick([1, 2, 3, 4, 5])) // a link is being agreed on
      call.holdCall()
      call.resumeCall(false)
    }
    await exchange.pass(25_000) // an offer that nobody has heard is repeated

    for (const { manager, session } of phones) {
      const { userId } = session
      const listed = exchange.rules.listFor({ userId, deviceId: userId })
      const [here, there] = [
        manager.cCallsList.map(call => describeCall(call, userId)),
        listed.map(call => describeListed(call, userId)),
      ]
      expect(sortById(here)).toEqual(sortById(there))
    }
    const calls = phones.flatMap(({ manager }) => manager.cCallsList)
    const speaking = calls.filter(({ localStreams }) => localStreams[StreamType.Main].oAudio)
    expect(exchange.tracks.filter(({ readyState }) => readyState === 'live')).toHaveLength(speaking.length)
  },
)
