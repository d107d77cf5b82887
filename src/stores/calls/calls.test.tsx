/*
 * Plays calls between simulated users, Anna, Ben and sometimes Clara, and checks what is left on
 * both sides: the statuses of the people in their calls, the calls noted as over, the warnings
 * told and the ratings asked for. Actions go in through a manager or one of its calls, or as a
 * socket message that one user is made to hear. A wait then lets messages and delays run their
 * course before the outcome is read. Spies are set just before the step they measure, because the
 * emit methods they watch belong to BaseStore, which all simulated users share.
 */
import { describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base/base-store'
import { FeedbackScore, StreamType } from 'src/core/records/call-enums'
import { RAM } from 'src/core/base/debug'
import { ANNA, anna, BEN, ben, callOf, CLARA, exchange, people, SOON, startBeforeEach, TALKING } from './test-calls'
import { TestPeerConnection } from './test-peers'

startBeforeEach()

// The durations hit a call while its devices and its link are still being set up; at 0 the caller
// hangs up with no wait at all after the answer. What was requested by then may arrive after the
// end and has to be stopped all the same. The pattern for store names wants a capital or a hyphen
// after "Call", so it matches CallStore but not CallsManager, which outlives its calls.
it.each([0, 1, 2, 3, 5])('ended %i ms after it was taken, a call leaves no device on and no link open', async ms => {
  await exchange.call(anna, BEN)
  callOf(ben).acceptCall(true)
  if (ms) await exchange.wait(ms)
  callOf(anna).closeCall()
  await exchange.wait(SOON)
  expect([people(), TestPeerConnection.all.size]).toEqual([[], 0])
  expect([...RAM.STORES.keys()].filter(name => /^Call[A-Z-]/.test(name))).toEqual([])
  expect(exchange.tracks.map(({ readyState }) => readyState)).toEqual(['ended', 'ended', 'ended'])
})

describe('a request', () => {
  it('that comes twice changes nothing; a busy line refuses others', async () => {
    await exchange.connect(anna, ben)
    const [{ id, oParticipants }] = ben.manager.cCallsList
    const participants = [{ quorlId: ANNA, status: 'Speaking' }]
    // A known callId leads straight to actualizeParticipants, whatever the requestId. The check
    // with toBe asks for the very same array, so an equal copy put in its place would fail.
    ben.hear('cl:ri', { callId: id, owner: ANNA, requestId: 'again', participants })
    await exchange.wait()
    expect(people()).toEqual(TALKING)
    expect(callOf(ben).oParticipants).toBe(oParticipants)

    // With this setting the active call with Anna makes the line busy for Clara. Ben's side
    // refuses without creating a call, while Clara keeps hers until the tone is over, hence one
    // call on both sides at first.
    Object.assign(ben.settings, { oBusyToneOnActiveCall: true })
    const clara = exchange.add(CLARA)
    await exchange.call(clara, BEN)
    expect([ben.manager.cCallsList.length, clara.manager.cCallsList.length]).toEqual([1, 1])
    await exchange.wait(3000) // the tone that says so
    expect(clara.people).toEqual([])
  })

  it('that nobody answers is missed, not declined, and noted once on each side; its caller reads so', async () => {
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.call(anna, BEN)
    // 119,980 ms and the next 20 make two minutes: just before that it still rings, and then it is
    // gone for Ben.
    await exchange.wait(119_980)
    expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
    await exchange.wait(20)
    expect(ben.people).toEqual([])
    await exchange.wait(3000) // the tone that says so
    expect(people()).toEqual([])
    expect([anna.noted, ben.noted].map(list => list.map(({ isDeclined }) => isDeclined))).toEqual([[false], [false]])
    expect(tell.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.participant_declined'])
  })

  it.each(['oRejectCalls', 'oBusyToneOnActiveCall'])('that a setting refuses (%s) is missed, once', async setting => {
    const phone = exchange.add(BEN, 'phone')
    // The call with Clara gives the busy tone its reason; oRejectCalls would refuse Anna without
    // it. The settings are changed for this one device of Ben, not for his phone.
    await exchange.connect(exchange.add(CLARA), ben)
    Object.assign(ben.settings, { [setting]: true })
    await exchange.call(anna, BEN)
    await exchange.wait(3000) // the tone that says so
    const { callId } = anna.noted[0]
    const missed = { callId, by: ANNA, to: BEN, isDeclined: false, id: expect.any(String) }
    expect(anna.noted).toMatchObject([{ to: BEN, isDeclined: false }])
    expect(ben.noted).toEqual([missed])
    expect(phone.noted).toEqual([ben.noted[0]]) // the same message
  })

  it('to somebody whose device falls asleep while it rings ends after a minute, and all others read why', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(anna, BEN, CLARA)
    callOf(clara).acceptCall(false)
    await exchange.wait()
    // Set after Clara has answered, so that it counts what the loss of Ben causes. Two warnings
    // are expected because Anna and Clara are both told.
    const tell = vi.spyOn(BaseStore, 'emitWarning')
    exchange.sleep(ben)
    await exchange.pass(61_000)
    const told = tell.mock.calls.map(([{ message }]) => message)
    expect([anna.people, told]).toEqual([['Speaking'], Array(2).fill('flash.warnings.participant_not_reached')])
  })

  it('waits while its devices are chosen, and takes that question along when it ends', async () => {
    Object.assign(ben.settings, { areDevicesReadyForCom: () => false })
    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(true)
    expect(ben.root.sessionsCallsStore!.cPreparing).toBe(ben.manager)
    expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
    // The open question carries the id of this call, so removing the call cancels it. Otherwise
    // Ben would be asked about devices for a call that is gone.
    callOf(anna).closeCall()
    await exchange.wait()
    expect(ben.root.sessionsCallsStore!.cPreparing).toBeNull()

    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(true)
    // The devices still count as not ready here. The answer passes on that they were looked at, so
    // accepting goes through instead of asking again.
    await ben.manager.resolvePreparedCall()
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
  })

  it('rings and is missed once, however often somebody calls at the same time', async () => {
    const clara = exchange.add(CLARA)
    await exchange.call(clara, BEN)
    const participants = [ANNA, BEN].map(quorlId => ({ quorlId, status: 'Requesting' }))
    // Each newer request from Anna replaces her older one that still rings, while Clara's is left
    // alone because it has another owner. After call0 to call999 two calls remain, and the end of
    // call999 is the one thing noted.
    for (let i = 0; i < 1000; i++)
      ben.hear('cl:ri', { callId: `call${i}`, owner: ANNA, requestId: `request${i}`, participants })
    expect(ben.manager.cCallsList.map(({ caller }) => caller)).toEqual([CLARA, ANNA])
    ben.hear('cl:ei', { callId: 'call999' })
    expect(ben.noted.map(({ callId }) => callId)).toEqual(['call999'])
  })

  it('without anybody else in it is no call', () => {
    ben.hear('cl:ri', {
      callId: 'x',
      owner: ANNA,
      requestId: '1',
      participants: [{ quorlId: BEN, status: 'Requesting' }],
    })
    expect(ben.people).toEqual([])
  })
})

describe('two people who call one another', () => {
  // At 0 both requests are under way before either arrives: the comparison of user ids lets one
  // side refuse and the other give up its own call for the one coming in. At 10 Ben's manager
  // already knows Anna's call, so his press accepts it and sends no second request.
  it.each([
    ['before they have heard of it', 0],
    ['while the other call rings', 10],
  ])('%s talk in one call, which is noted once', async (_, ms) => {
    for (const [from, to] of [
      [anna, BEN],
      [ben, ANNA],
    ] as const) {
      Object.assign(from.session.selectionStore, { cContacts: [{ id: to }] })
      void from.manager.makeCall(true)
      if (ms) await exchange.wait(ms)
    }
    await exchange.wait(SOON)
    expect(people()).toEqual(TALKING)
    callOf(anna).closeCall()
    await exchange.wait()
    expect([anna.noted.length, ben.noted.length]).toEqual([1, 1])
  })

  it('hear nothing of whoever was silent before', async () => {
    await exchange.call(anna, BEN)
    // Anna mutes herself while her own call still rings. When the crossing call takes its place,
    // that choice has to be carried over, as accepting alone would not keep it.
    void callOf(anna).toggleMainLocalTrack('audio', false)
    const participants = [{ quorlId: BEN, status: 'Speaking' }]
    anna.hear('cl:ri', { callId: 'crossing', owner: BEN, requestId: 'request', participants })
    await exchange.wait()
    expect(callOf(anna)).toMatchObject({ id: 'crossing', cIsIncoming: false })
    expect(callOf(anna).localStreams[StreamType.Main].oAudio).toBeNull()
  })
})

it('whoever is called, or invited to a call, may call back', async () => {
  exchange.add(CLARA)
  await exchange.call(anna, BEN)
  callOf(ben).acceptCall(false)
  await exchange.wait(SOON)
  await callOf(anna).inviteParticipants([CLARA])
  const { admit } = anna.session.communicationStore
  expect(vi.mocked(admit).mock.calls).toEqual([[[BEN]], [[CLARA]]])
})

it('whoever calls on a slow line rings within three seconds, and can take another call then', async () => {
  const clara = exchange.add(CLARA)
  await exchange.call(clara, ANNA)
  // This lookup never settles, so the call can go out only if the wait for it is given up. Until
  // then the shared processing mark blocks other calls, which is why Clara's is answered
  // afterwards.
  anna.session.contactsStore.getRemoteDeletedContactsIds = () => new Promise(() => undefined)
  void exchange.call(anna, BEN)
  await exchange.wait(3000)
  expect([ben.people, anna.manager.oMakingCall]).toEqual([['LocalAccepting'], false])
  callOf(anna).acceptCall(false)
  await exchange.wait(SOON)
  expect(clara.people).toEqual(['Speaking'])
})

it('pressed twice, the button makes one call, and takes up one that is held', async () => {
  // The first press creates the call; the next two find one with the same people and just show its
  // panel. Once it is held, the same press resumes it.
  for (let press = 0; press < 3; press++) await exchange.call(anna, BEN)
  expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
  callOf(ben).acceptCall(false)
  await exchange.wait()
  callOf(anna).holdCall()
  await exchange.call(anna, BEN)
  await exchange.wait(SOON)
  expect(people()).toEqual(TALKING)
})

it('the board opens for each call that comes, and not again for one that still rings', async () => {
  Object.assign(ben.session.panelsStore, { isInSight: () => false })
  await exchange.call(anna, BEN)
  await exchange.call(exchange.add(CLARA), BEN)
  callOf(ben).acceptCall(false)
  await exchange.wait()
  expect([ben.manager.oShowCallerBoardModal, ben.people]).toEqual([false, ['Speaking', 'LocalAccepting']])
  await exchange.call(exchange.add('4'.repeat(16)), BEN)
  expect(ben.manager.oShowCallerBoardModal).toBe(true)
  // The first entry is the accepted call with Anna, as the map keeps the order of arrival; the
  // others are the ones still ringing.
  for (const call of ben.manager.cCallsList.slice(1)) call.declineCall()
  expect(ben.manager.oShowCallerBoardModal).toBe(false)
})

describe('a rating', () => {
  // The limit itself counts: 10,000 ms is enough, 9,900 is not.
  it.each([
    [9900, 0],
    [10_000, 1],
  ])('is asked for after %i ms: %i times', async (duration, count) => {
    await exchange.connect(anna, ben)
    await exchange.wait(duration)
    callOf(ben).closeCall()
    expect(ben.manager.oCallsFeedbacks).toHaveLength(count)
  })

  it('stays to be sent again where it did not arrive, which is said', async () => {
    await exchange.connect(anna, ben)
    await exchange.wait(10_000)
    callOf(ben).closeCall()
    const tell = vi.spyOn(BaseStore, 'emitError')
    const send = vi.spyOn(RestApi, 'sendFeedbackForm').mockResolvedValueOnce({ success: false, errors: [] })
    send.mockResolvedValue({ success: true, code: 200, data: null, errors: [] } as never)
    const rating = { comment: 'No sound', score: FeedbackScore.Awful }
    // Not awaited, so that the second press meets a rating still on its way and returns without
    // sending. The failure then leaves the rating in the list, and the later attempt removes it.
    const sending = ben.manager.resolveFeedback(rating)
    await ben.manager.resolveFeedback(rating) // pressed twice
    await sending
    expect([ben.manager.oCallsFeedbacks.length, tell.mock.calls.length, send.mock.calls.length]).toEqual([1, 1, 1])
    await ben.manager.resolveFeedback(rating)
    expect([ben.manager.oCallsFeedbacks.length, tell.mock.calls.length]).toEqual([0, 1])
  })

  it('is not asked for when nobody has answered', async () => {
    await exchange.call(anna, BEN)
    // Longer than the ten seconds a rating requires, so its absence is not down to a short wait.
    await exchange.wait(12_000)
    callOf(anna).closeCall()
    expect(anna.manager.oCallsFeedbacks).toEqual([])
  })
})

it('a call to people whose accounts are gone is none, and a failure leaves the next one possible', async () => {
  const { contactsStore } = anna.session
  contactsStore.getRemoteDeletedContactsIds = async ids => [...ids]
  await exchange.call(anna, BEN)
  // The error reaches whoever called, but the marks for a call in the making are cleared on the
  // way out; left set, they would block the next attempt.
  contactsStore.getRemoteDeletedContactsIds = () => Promise.reject(new Error('no answer'))
  await expect(exchange.call(anna, BEN)).rejects.toThrow('no answer')
  expect([exchange.sent, anna.manager.oMakingCall]).toEqual([[], false])
  contactsStore.getRemoteDeletedContactsIds = async () => []
  await exchange.call(anna, BEN)
  expect(people()).toEqual(['RemoteAccepting', 'LocalAccepting'])
})
