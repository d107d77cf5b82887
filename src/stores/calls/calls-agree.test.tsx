/*
 * Plays random but repeatable call histories among four people and checks that their devices and
 * the back end end up with the same calls. A seed feeds the dice, which choose the devices, the
 * kinds of actions and events, and the pauses between them. Presses go through a witness, which
 * looks for faults after each step. At the end everybody is brought back and given time to settle
 * before the two sides are compared; then one remaining call is held and resumed in quick
 * succession and compared again, and the live microphone tracks are counted.
 */
import { expect, it, onTestFinished } from 'vitest'
import { RemoteParticipantStatus } from 'src/api/socket-messages'
import { ParticipantStatus, StreamType } from 'src/core/records/call-enums'
import { createDice } from 'src/core/test-dice'
import type { CallStore } from './call-store'
import { createExchange, type Exchange, type TestPhone } from './test-calls'
import { createWitness } from './test-witness'

/**
 * Many of them: `HISTORIES=1000 npx vitest run src/stores/calls/calls-agree.test.tsx`; some again: `SEEDS=7,42` before it.
 */
const { HISTORIES, SEEDS } = process.env
const first = Array.from({ length: Number(HISTORIES ?? 30) }, (_, seed) => seed)
/**
 * SEEDS wins over HISTORIES; with neither set, seeds 0 to 29 run and the two extra ones after
 * them.
 */
const seeds = SEEDS?.split(',').map(Number) ?? (HISTORIES ? first : [...first, 85, 222]) // these two go far astray

const IDS = ['1', '2', '3', '4'].map(digit => digit.repeat(16))
const { Requesting, Speaking, Holding } = RemoteParticipantStatus

/**
 * All choices of a history come from this one sequence. A draw added, dropped or moved shifts
 * those after it, so a known seed then tells another story.
 */
function createChance(seed: number) {
  const dice = createDice(seed)
  return {
    isLucky: (part: number) => dice(1000) < part * 1000,
    // An empty list gives undefined, which callers rely on when a phone has no call or no kind of
    // action was chosen.
    pick: <T,>(list: readonly T[]): T | undefined => list[dice(list.length)],
  }
}
type Dice = ReturnType<typeof createChance>
type Action = (call: CallStore, dice: Dice, phone: TestPhone, exchange: Exchange) => unknown

const isOpen = (call: CallStore) => !call.cIsIncoming

/**
 * Also used for a second device and for signing in again, where the old device id is passed on. By
 * default the device bears the id of its user.
 */
function start(exchange: Exchange, id: string, dice: Dice, deviceId = id) {
  const phone = exchange.add(id, deviceId)
  phone.settings.oBusyToneOnActiveCall = dice.isLucky(0.5)
  phone.settings.oTerminateIncomingCallAfter = 3_600_000 // nobody refuses a call but by a press
  // Whether accounts are gone, the back end says sooner or later.
  phone.session.contactsStore.getRemoteDeletedContactsIds = () =>
    new Promise(resolve => setTimeout(() => resolve([]), dice.pick([0, 0, 5000])))
  return phone
}

/** What people do with a call. */
const ACTIONS: readonly Action[] = [
  (call, dice) => call.acceptCall(false, dice.isLucky(0.2)),
  call => call.cIsIncoming && call.declineCall(),
  call => isOpen(call) && call.closeCall(),
  call => isOpen(call) && call.holdCall(),
  call => call.resumeCall(false),
  call => {
    if (call.cIsActive) call.holdCall() // a slip
    call.resumeCall(false)
  },
  call => isOpen(call) && call.inviteParticipants(IDS), // whoever is missing
  (call, dice) => isOpen(call) && call.inviteParticipants([dice.pick(IDS)!]),
  (call, dice) => isOpen(call) && call.kickParticipant(dice.pick(call.oParticipants)!.userId),
  (call, dice) => !call.oRemoteOwner && call.requestSwitchOwner(dice.pick(call.oParticipants)!.userId),
  (call, _dice, { manager }) => {
    // A merge needs another active call that this user owns; without one the press does nothing.
    const target = manager.cCallsList.find(other => other !== call && other.cIsActive && !other.oRemoteOwner)
    if (target) call.requestMergeCall(target.id)
  },
  call => {
    const request = call.oParticipants.find(({ oMergeRequestedCall }) => oMergeRequestedCall)?.oMergeRequestedCall
    if (request) call.confirmMerge(request.callId)
  },
  ({ localStreams }) => {
    const track = localStreams[StreamType.Main].oAudio?.track
    track?.stop()
    // In a browser, stop() fires no ended event, so the event is sent by hand to let the call
    // notice the loss.
    track?.dispatchEvent(new Event('ended')) // the battery of a headset is empty
  },
]

/** What happens to devices. */
const EVENTS: readonly ((phone: TestPhone, exchange: Exchange, dice: Dice) => unknown)[] = [
  (phone, exchange) => exchange.leave(phone),
  (phone, exchange) => exchange.hang(phone),
  async (phone, exchange) => {
    exchange.sleep(phone)
    await exchange.pass(70_000) // longer than others wait; then they miss somebody
    for (const { manager, processor } of exchange.phones.values())
      for (const call of manager.cCallsList)
        if (call.cIsActive && !processor.isAsleep) processor.run(() => void call.inviteParticipants(IDS))
  },
  (phone, exchange, dice) => {
    if (!phone.isReached) return
    exchange.signOut(phone, dice.isLucky(0.5))
    // The promise is handed back so that the step waits until the new phone is connected.
    return exchange.comeBack(start(exchange, phone.device.userId, dice, phone.device.deviceId))
  },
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
  // Links count only while this device speaks itself: on hold it expects none, even if two others
  // are still talking to each other.
  const talking = own === Speaking ? others.filter(({ status }) => status === Speaking) : []
  const [people, linked] = [others, talking].map(list => list.map(({ quorlId }) => quorlId).toSorted())
  return { id: callId, owner, own, people, linked }
}

const sortById = <T extends { id: string }>(calls: T[]) => calls.toSorted((a, b) => a.id.localeCompare(b.id))

/** What devices believe, beside what the back end does. */
function compare(exchange: Exchange) {
  for (const { manager, device } of exchange.phones.values()) {
    const { userId } = device
    const listed = exchange.rules.listFor(device)
    const [here, there] = [
      manager.cCallsList.map(call => describeCall(call, userId)),
      listed.map(call => describeListed(call, userId)),
    ]
    // Both sides are sorted by id, since the order of calls is not part of the agreement.
    expect(sortById(here)).toEqual(sortById(there))
  }
}

it.each(seeds)(
  'whatever four people do, their devices and the back end agree in the end, and no microphone stays on: %i',
  async seed => {
    const exchange = createExchange()
    // Registered before anything can fail, so the exchange is ended after a failed history too.
    onTestFinished(exchange.end)
    const { faults, press, call: makeCall, look } = createWitness(exchange)
    const dice = createChance(seed)
    const { phones } = exchange
    for (const id of IDS) {
      start(exchange, id, dice)
      if (dice.isLucky(0.5)) exchange.pockets.add(id)
    }
    // In every third history, some people use two devices.
    const seconds = seed % 3 === 2 ? IDS.filter(() => dice.isLucky(0.5)) : []
    for (const id of seconds) start(exchange, id, dice, `second of ${id}`)
    const devices = [...phones.keys()]
    // Some kinds of things, done often, lead further than a little of everything.
    const actions = ACTIONS.filter(() => dice.isLucky(0.3))
    const events = EVENTS.filter(() => dice.isLucky(0.5))
    let id = IDS[0]
    // The slice ends at 2, 3 or 4, so the first person calls one, two or three others.
    makeCall(phones.get(id)!, IDS.slice(1, dice.pick([2, 3, 4])))
    await exchange.pass(6000)
    for (const phone of phones.values())
      for (const call of phone.manager.cCallsList) press(phone, call, () => call.acceptCall(false))
    await exchange.pass(1000)
    for (let step = dice.pick([5, 10, 20])!; step > 0; step--) {
      // In half of the steps the same device stays in hand, so that several actions in a row can
      // build on each other.
      if (dice.isLucky(0.5)) id = dice.pick(devices)!
      const phone = phones.get(id)!
      const call = dice.pick(phone.manager.cCallsList)
      // The order of the branches sets the odds. For a reached, waking phone with an incoming
      // call: 0.2 for an event, 0.8 * 0.5 = 0.4 for accepting, 0.4 * 0.8 = 0.32 for a chosen
      // action and 0.08 for a new call. A sleeping phone uses up the step without letting time
      // pass.
      if (!phone.isReached && dice.isLucky(0.3)) await exchange.comeBack(phone)
      else if (dice.isLucky(0.2)) await dice.pick(events)?.(phone, exchange, dice)
      else if (phone.processor.isAsleep) continue
      else if (call?.cIsIncoming && dice.isLucky(0.5)) press(phone, call, () => call.acceptCall(false))
      else if (call && dice.isLucky(0.8)) press(phone, call, () => dice.pick(actions)?.(call, dice, phone, exchange))
      else
        makeCall(
          phone,
          IDS.filter(other => other !== phone.device.userId && dice.isLucky(0.5)),
        )
      // Pauses from none to 70 seconds let a step fall into the middle of the one before, or long
      // after it has settled.
      await exchange.pass(dice.pick([0, 1, 10, 500, 3000, 9000, 70_000])!)
      look()
    }
    for (const phone of phones.values()) if (!phone.isReached) await exchange.comeBack(phone)
    await exchange.pass(25_000) // an offer that nobody has heard is repeated
    look()
    // A soft check lets the comparison below run as well, so one failure shows both the faults and
    // the differing calls.
    expect.soft([...faults].join(', ')).toBe('')
    compare(exchange)

    const { id: callId } = [...phones.values()].flatMap(({ manager }) => manager.cCallsList).at(0) ?? {}
    // With no call left, callId is undefined, the list stays empty and the loops below do nothing.
    const together = [...phones.values()].flatMap(({ manager }) => manager.oCalls.get(callId!) ?? [])
    for (const call of together) call.acceptCall(false)
    // The list is gone through twice, so each device also holds and resumes while the others are
    // already linking again.
    for (const call of [...together, ...together]) {
      call.resumeCall(false)
      await exchange.wait(dice.pick([1, 2, 3, 4, 5])) // a link is being agreed on
      call.holdCall()
      call.resumeCall(false)
    }
    await exchange.pass(25_000)
    compare(exchange)
    const calls = [...phones.values()].flatMap(({ manager }) => manager.cCallsList)
    const speaking = calls.filter(({ localStreams }) => localStreams[StreamType.Main].oAudio)
    // One live track is expected for each call with sound of its own. Three live tracks against
    // two such calls would mean that a microphone was let go of without being stopped.
    expect(exchange.tracks.filter(({ readyState }) => readyState === 'live')).toHaveLength(speaking.length)
  },
)
