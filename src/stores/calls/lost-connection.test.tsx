/*
 * Simulated phones lose their connection during or around a call, and the tests compare what the
 * people in it are shown once it is back, or while it stays away. A test sets up a call through
 * the shared `exchange`, cuts a phone off, presses something or lets time pass, and then brings it
 * back with `exchange.comeBack` or with a list of calls given to `phone.register`. That list comes
 * from the exchange or is written by hand where the answer itself matters. What users are told is
 * read from spies on `BaseStore`, set before the step that should speak.
 */
import { describe, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import {
  ANNA,
  anna,
  BEN,
  ben,
  callOf,
  CLARA,
  exchange,
  people,
  SOON,
  startBeforeEach,
  TALKING,
  type TestPhone,
} from './test-calls'

startBeforeEach()

describe('after a lost connection', () => {
  /** As the back end takes a device that is back. */
  const register = async (phone: TestPhone) => {
    // The list is asked for at the moment of the return, not of the break, so it holds whatever
    // the exchange has learned in between.
    phone.register(exchange.rules.listFor(phone.device))
    await exchange.wait(SOON)
  }

  it('what was pressed meanwhile holds: taken, held, taken up again', async () => {
    await exchange.call(anna, BEN)
    // Three rounds on one call: each starts from the state in which the last one left both phones,
    // so they can't be reordered.
    ben.disconnect()
    callOf(ben).acceptCall(false)
    await register(ben)
    expect(people()).toEqual(TALKING)
    ben.disconnect()
    callOf(ben).holdCall()
    await register(ben)
    expect(people()).toEqual(['RemoteHolding', 'LocalHolding'])
    ben.disconnect()
    callOf(ben).resumeCall(false)
    await register(ben)
    expect(people()).toEqual(TALKING)
  })

  it('whoever is in a call tries every few seconds to be back in time', async () => {
    await exchange.connect(anna, ben)
    const { connect } = ben.root.socketApi
    exchange.leave(ben)
    await exchange.wait(50_000)
    // Ten attempts in 50 seconds means one every 5 seconds on average, or more often.
    expect(vi.mocked(connect).mock.calls.length).toBeGreaterThanOrEqual(10)
    await exchange.comeBack(ben)
    // Clearing the count drops the attempts made during the outage, so that the next 50 seconds
    // show whether the retries have stopped.
    vi.mocked(connect).mockClear()
    await exchange.wait(50_000)
    expect(connect).not.toHaveBeenCalled()
  })

  it('a call that was held and taken up again meanwhile goes on, though the others were told of the first only', async () => {
    await exchange.connect(anna, ben)
    exchange.leave(ben)
    callOf(ben).holdCall()
    callOf(ben).resumeCall(false)
    await exchange.wait()
    // Anna reads the hold before Ben is back, so she knows of the first press and not of the
    // second. His return has to put that right.
    expect(anna.people).toEqual(['RemoteHolding'])
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('a call that has rung nowhere is over, and its caller reads why', async () => {
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    exchange.hang(anna)
    await exchange.call(anna, BEN)
    expect(anna.people).toEqual(['RemoteAccepting'])
    await exchange.comeBack(anna)
    expect([people(), warn.mock.calls.map(([{ message }]) => message)]).toEqual([[], ['flash.warnings.call_lost']])
  })

  it('a call that has rung nowhere ends also where the connection stays away', async () => {
    exchange.hang(anna)
    await exchange.call(anna, BEN)
    exchange.leave(anna)
    // The two waits enclose the limit: after 59 seconds the call is still shown, after 60 it is
    // gone, although the phone has not come back.
    await exchange.wait(59_000)
    expect(anna.people).toEqual(['RemoteAccepting'])
    await exchange.wait(1000)
    expect(anna.people).toEqual([])
  })

  it('a call is not made when the connection breaks right after the press, which is said', async () => {
    const tell = vi.spyOn(BaseStore, 'emitError')
    // Leaving inside this lookup puts the break between the press and the making of the call.
    // Leaving before `exchange.call` would only test a phone that was offline from the start.
    anna.session.contactsStore.getRemoteDeletedContactsIds = async () => {
      exchange.leave(anna)
      return []
    }
    await exchange.call(anna, BEN)
    expect([anna.people, tell.mock.calls]).toEqual([[], [[{ message: 'flash.errors.no_connection' }]]])
  })

  it('what its owner orders meanwhile does not happen, which is said', async () => {
    await exchange.connect(anna, ben)
    exchange.leave(anna)
    const tell = vi.spyOn(BaseStore, 'emitError')
    const call = callOf(anna)
    call.requestRemoveParticipantTrack(BEN, StreamType.Main, 'audio')
    call.requestRemoveParticipantStream(BEN, StreamType.Sharing)
    call.requestSwitchOwner(BEN)
    // One identical message for each of the three orders; `flat` turns the list of argument lists
    // into a list of messages.
    expect(tell.mock.calls.flat()).toEqual(Array(3).fill({ message: 'flash.errors.no_connection' }))
    // The change of owner must not happen on this phone alone either: it still leads the call.
    expect(call.members.cIsLedHere).toBe(true)
  })

  it('the dead call keeps the line free for the next one', async () => {
    // With this setting a call that still counted as active would make Ben's phone refuse the next
    // one.
    Object.assign(ben.settings, { oBusyToneOnActiveCall: true })
    await exchange.connect(anna, ben)
    exchange.leave(ben)
    callOf(anna).closeCall()
    await exchange.call(anna, BEN) // reaches his other devices
    const participants = [ANNA, BEN].map((quorlId, i) => ({ quorlId, status: ['Speaking', 'Requesting'][i] }))
    // The list names only the new call, with Anna at Speaking and Ben at Requesting. The old call
    // has to go and the new one has to ring.
    ben.register([{ callId: 'next', owner: ANNA, requestId: 'next', users: participants }] as never)
    expect([ben.people, callOf(ben).id]).toEqual([['LocalAccepting'], 'next'])
  })

  it('who was away for too long and is invited again has not accepted that', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    exchange.pockets.add(BEN)
    // Ben had accepted the first invitation. He sleeps for 70 seconds before the second, and his
    // old consent must not answer it.
    exchange.sleep(ben)
    await exchange.pass(70_000)
    await callOf(anna).inviteParticipants([BEN])
    await exchange.pass(1000)
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(ben.people).toEqual(['LocalAccepting,LocalAccepting'])
    // Three phones, but two live tracks: Anna and Clara are talking, and Ben's microphone stays
    // closed until he accepts.
    expect(exchange.tracks.filter(({ readyState }) => readyState === 'live')).toHaveLength(2)
  })

  it('whoever was removed meanwhile stays out, until they are invited again', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    anna.disconnect()
    // Removing somebody works without a connection and is made good on the return, whereas
    // inviting is turned down at once with an error.
    callOf(anna).kickParticipant(CLARA)
    const tell = vi.spyOn(BaseStore, 'emitError')
    await callOf(anna).inviteParticipants([CLARA])
    expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.no_connection' })
    await register(anna)
    expect([...people(), ...clara.people]).toEqual(TALKING)
    await callOf(anna).inviteParticipants([CLARA])
    await exchange.wait()
    // A second return after the new invitation shows that the earlier removal is not carried out
    // again: Clara goes on ringing.
    await register(anna)
    expect(clara.people).toEqual(['LocalAccepting,LocalAccepting'])
  })

  // The second column runs after Anna's connection is gone. Removing Clara by hand calls for no
  // warning; waiting 60 seconds for her answer ends in one.
  it.each([
    ['knows why others are gone who removes them', () => callOf(anna).kickParticipant(CLARA), []],
    ['reads why they are gone who waits in vain', () => exchange.wait(60_000), ['flash.warnings.call_lost']],
  ])('somebody %s', async (_name, lose, expected) => {
    exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    callOf(ben).acceptCall(false)
    await exchange.wait(SOON)
    anna.disconnect()
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await lose()
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(expected)
  })

  it('whose laptop has died calls back on the phone, also where a busy line refuses calls', async () => {
    Object.assign(ben.settings, { oBusyToneOnActiveCall: true })
    await exchange.connect(anna, ben)
    await exchange.wait(SOON)
    exchange.sleep(anna)
    const phone = exchange.add(ANNA, 'phone')
    await exchange.call(phone, BEN)
    // Entry 0 is still the call with the dead laptop, entry 1 the one from the phone. Accepting
    // the second puts the first on hold, as the last line expects.
    ben.manager.cCallsList[1].acceptCall(false)
    await exchange.wait(SOON)
    expect([phone.people, ben.people]).toEqual([['Speaking'], ['LocalHolding', 'Speaking']])
  })

  // The rows enclose the limit: a call that ends after 9 seconds of silence has simply ended,
  // after 11 seconds its participant counts as lost.
  it.each([
    [9, []],
    [11, ['flash.warnings.participant_lost']],
  ])(
    'of %i seconds, a call that ends is lost also where the other one has a second device: %j',
    async (seconds, told) => {
      exchange.pockets.add(ANNA)
      await exchange.connect(anna, ben)
      await exchange.wait(SOON)
      const warn = vi.spyOn(BaseStore, 'emitWarning')
      exchange.sleep(anna)
      await exchange.pass(seconds * 1000)
      exchange.signOut(anna, true)
      await exchange.wait()
      expect([ben.people, warn.mock.calls.map(([{ message }]) => message)]).toEqual([[], told])
    },
  )

  // The last column lists `isDeclined` of each noted call: empty for no entry, `[false]` for one
  // that was missed and not declined. The rows of 3 and 12 minutes must agree, however long the
  // laptop was closed.
  it.each([
    ['has missed no call that was taken on the phone', 'cl:ao', 3, []],
    ['has missed no call that was taken on the phone', 'cl:ao', 12, []],
    ['has missed one that the phone has missed', 'cl:do', 3, [false]],
  ])('a laptop that was closed while it rang %s (%s, %i minutes)', async (_, type, minutes, noted) => {
    exchange.pockets.add(BEN)
    await exchange.call(anna, BEN)
    const news = { callId: callOf(ben).id, notAvailable: true }
    exchange.sleep(ben)
    // The phone acts while the laptop sleeps, so the laptop can learn of it only after it has come
    // back.
    exchange.rules.apply({ userId: BEN, deviceId: 'phone' }, type as never, news as never)
    await exchange.pass(minutes * 60_000)
    await exchange.comeBack(ben)
    await exchange.wait(SOON)
    expect(ben.people).toEqual([])
    expect(ben.noted.map(({ isDeclined }) => isDeclined)).toEqual(noted)
  })

  it('a laptop that is opened hours after a call does not ring on', async () => {
    await exchange.call(anna, BEN)
    exchange.sleep(ben)
    await exchange.pass(12 * 60_000)
    // Only the waking is played here, without a return to the exchange: the call is still listed
    // after 12 minutes, but it is silent and nothing is noted yet.
    ben.processor.wake()
    expect([ben.people, ben.sounds.has('Ring'), ben.noted]).toEqual([['LocalAccepting'], false, []])
  })

  it('a call that was declined or ended meanwhile neither rings again nor goes on', async () => {
    const accept = () => callOf(ben).acceptCall(false)
    // The place of `ben.disconnect` makes the difference: in the second row he has accepted while
    // still connected, in the third both the accepting and the ending happen offline.
    const ends: Record<string, (() => void)[]> = {
      declined: [ben.disconnect, () => callOf(ben).declineCall()],
      ended: [accept, ben.disconnect, () => callOf(ben).closeCall()],
      'taken and ended': [ben.disconnect, accept, () => callOf(ben).closeCall()],
    }
    for (const [name, steps] of Object.entries(ends)) {
      await exchange.call(anna, BEN)
      for (const step of steps) {
        step()
        await exchange.wait()
      }
      await register(ben)
      // The name stands in the comparison so that a failure tells which row it was. An empty rest
      // also means that the next round starts without a leftover call.
      expect([name, ...people()]).toEqual([name])
    }
  })

  it.each([
    [5, TALKING],
    [30, TALKING],
    [90, []],
  ])('of %i seconds the two of them are %j', async (seconds, expected) => {
    await exchange.connect(anna, ben)
    await exchange.cutOff(ben, seconds * 1000)
    expect(people()).toEqual(expected)
    // A call that goes on leaves no entry in the history yet; one that was given up leaves exactly
    // one on either side.
    for (const { noted } of [anna, ben]) expect(noted).toHaveLength(expected.length ? 0 : 1)
  })

  it('two calls ring on that somebody has come to lead both of', () => {
    const users = [ANNA, BEN].map((quorlId, i) => ({ quorlId, status: ['Holding', 'Requesting'][i] }))
    // Both calls have the same owner and the same people, and differ only in their ids. Neither
    // may push out the other.
    ben.register(['one', 'two'].map(callId => ({ callId, owner: ANNA, requestId: callId, users })) as never)
    expect(ben.manager.cCallsList.map(({ id }) => id)).toEqual(['one', 'two'])
  })

  it('a call that the back end no longer knows is over, and one of another device none of ours', async () => {
    await exchange.connect(anna, ben)
    ben.disconnect()
    ben.register([])
    expect(ben.people).toEqual([])
    // Ben's phone drops the call for itself alone. Anna's side must not end through it.
    expect(anna.people).toEqual(['Speaking'])
  })
})

it('a laptop that was closed during a call has not talked all night', async () => {
  await exchange.connect(anna, ben)
  // Taken now, because the call is no longer among Ben's calls when the figures are checked.
  const { historyData } = callOf(ben)
  await exchange.wait(60_000)
  // Setting the clock fires no timers, which is how a closed laptop experiences the night: eight
  // hours are gone, and nothing has run in them.
  vi.setSystemTime(Date.now() + 8 * 3_600_000)
  await exchange.wait(10_000)
  ben.disconnect()
  ben.register([])
  expect(ben.people).toEqual([])
  for (const events of Object.values(historyData)) {
    expect(events).toHaveLength(2)
    // Rounded to tens of seconds: a span from 55 to just under 65 seconds gives 6. The minute
    // before the jump counts, the eight hours do not.
    expect(Math.round((events[1].time - events[0].time) / 10_000)).toBe(6)
  }
})
