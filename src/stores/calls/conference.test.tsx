/*
 * Plays whole conferences between test phones that share one `exchange`, from the first ringing
 * through handing over and merging to hanging up. A test acts on the call store of one phone, lets
 * time pass with `exchange.wait` so that the others can react, and then compares what the phones
 * show, who leads, or what was noted and warned. The order of steps matters: two actions without a
 * wait between them stand for things that happen in the same moment. `BaseStore.emitWarning` is
 * static, so a spy on it hears the warnings of all phones together.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { StatusesStore } from '../statuses-store'
import { ANNA, anna, BEN, ben, callOf, CLARA, exchange, SOON, startBeforeEach, type TestPhone } from './test-calls'

startBeforeEach()

/** A full disk takes nobody new. */
const refuseContacts = ({ session }: TestPhone) =>
  (session.contactsStore.getShortContact = () => Promise.reject(new Error('disk full')))

describe('a conference', () => {
  let clara: TestPhone
  // Clara is added for the tests of this block; those after it start without her.
  beforeEach(() => {
    clara = exchange.add(CLARA)
  })
  // One string for each phone, in the order Anna, Ben, Clara. Calls are separated by "; " and the
  // people of one call by a comma: 'LocalHolding; Speaking' is two calls with one person each, ''
  // is no call.
  const all = () => [anna, ben, clara].map(phone => phone.people.join('; '))
  // Each of the three has a single call, in which both others speak.
  const TOGETHER = Array(3).fill('Speaking,Speaking')

  it('begins with several people at once, whoever takes the call first', async () => {
    await exchange.call(anna, BEN, CLARA)
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    // Clara has answered and Ben has not: Anna and Clara see each other as Speaking and Ben as
    // RemoteAccepting, while Ben still has both of them ringing.
    expect(all()).toEqual(['RemoteAccepting,Speaking', 'LocalAccepting,LocalAccepting', 'Speaking,RemoteAccepting'])
    callOf(ben).acceptCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
    callOf(ben).closeCall()
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
  })

  it('grows by whom its owner invites, and by whom others propose to the owner', async () => {
    // Anna can't look up Clara's contact, so the proposal has to get by with the bare id, which is
    // all that is compared below.
    refuseContacts(anna)
    await exchange.connect(anna, ben)
    await callOf(ben).inviteParticipants([CLARA])
    await exchange.wait()
    // Ben isn't the owner: his invitation must not ring at Clara's, and ends up in Anna's list of
    // proposals until she decides.
    expect([exchange.sent.includes('cl:ipo'), clara.people]).toEqual([false, []])
    expect(callOf(anna).oProposeList).toMatchObject([{ id: CLARA }])
    await callOf(anna).resolveParticipantsProposals(null, true)
    await exchange.wait()
    expect(callOf(anna).oSearchStore).toBeNull()
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
  })

  it('rings anew for whoever has not taken it the first time', async () => {
    await exchange.connect(anna, ben)
    // Clara declines in the first round and accepts in the second. Both rounds must ring alike, so
    // nothing of the refusal may stick to her id.
    for (const answer of ['declineCall', 'acceptCall'] as const) {
      await callOf(anna).inviteParticipants([CLARA])
      await exchange.wait()
      expect(clara.people).toEqual(['LocalAccepting,LocalAccepting'])
      callOf(clara)[answer](false)
      await exchange.wait(SOON)
    }
    expect(all()).toEqual(TOGETHER)
  })

  it.each<[string, () => unknown]>([
    ['called together with others', () => exchange.call(anna, BEN, CLARA)],
    ['invited to another call', () => callOf(anna).inviteParticipants([CLARA])],
  ])('whoever still rings and is %s, is not said to be out of reach', async (_, callAnew) => {
    await exchange.connect(anna, ben)
    await exchange.call(anna, CLARA)
    // Anna goes back to the call with Ben while Clara still rings in the other one. That is the
    // state in which Clara is called a second time.
    callOf(anna).resumeCall(false)
    await exchange.wait(SOON)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await callAnew()
    await exchange.wait()
    // One entry means that Clara's phone doesn't show a second call beside the ringing one; the
    // empty list means that no phone has warned of anything.
    expect([clara.people.length, warn.mock.calls]).toEqual([1, []])
  })

  it('asks its owner about a hundred people at most, and looks up nobody else', async () => {
    await exchange.connect(anna, ben)
    const lookUp = vi.spyOn(anna.session.contactsStore, 'getShortContact')
    for (const digit of ['5', '6']) {
      // Ids of 16 digits, such as 5000000000000007 for i = 7. The first digit keeps the two
      // batches apart, so that 200 different people are proposed.
      const strangers = Array.from({ length: 100 }, (_, i) => digit + String(i).padStart(15, '0'))
      await callOf(anna).proposeNewParticipants(strangers)
    }
    // The second batch adds nothing to the list and causes no lookup either: the limit counts over
    // all proposals, not for each batch.
    expect([callOf(anna).oProposeList.length, lookUp.mock.calls.length]).toEqual([100, 100])
  })

  it('looks up a hundred people at most at once, however many are proposed meanwhile', async () => {
    await exchange.connect(anna, ben)
    // These lookups stay pending for good. A limit that counted only finished ones would let all
    // 600 ids through.
    const lookUp = vi.spyOn(anna.session.contactsStore, 'getShortContact').mockReturnValue(new Promise(() => {}))
    for (let i = 0; i < 10; i++) {
      // Ten batches of 60 without overlap: i = 3 and j = 5 give 185, thus the id 5000000000000185.
      const strangers = Array.from({ length: 60 }, (_, j) => `5${String(i * 60 + j).padStart(15, '0')}`)
      // Not awaited, since a lookup that doesn't settle could keep the test waiting here.
      void callOf(anna).proposeNewParticipants(strangers)
    }
    expect(lookUp).toHaveBeenCalledTimes(100)
  })

  it('says so when its owner cannot hear a proposal', async () => {
    await exchange.connect(anna, ben)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(anna).holdCall()
    await exchange.wait()
    // Ben proposes twice: first while Anna holds the call, then after she has resumed it. The two
    // warnings below come in that order, and only the second says that the proposal was sent.
    for (const isHeld of [true, false]) {
      if (!isHeld) callOf(anna).resumeCall(false)
      await exchange.wait(SOON)
      await callOf(ben).inviteParticipants([CLARA])
    }
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual([
      'flash.warnings.participant_not_reached',
      'content.descriptions.sent_proposal',
    ])
  })

  it('goes on under somebody else when its owner leaves', async () => {
    await exchange.connect(anna, ben)
    await callOf(anna).inviteParticipants([CLARA])
    await exchange.wait()
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).closeCall()
    await exchange.wait(SOON)
    expect(all()).toEqual(['', 'Speaking', 'Speaking'])
    // Null means that the call is led on this very phone; Clara's phone names Ben as the new
    // owner.
    expect([callOf(ben).oRemoteOwner, callOf(clara).oRemoteOwner]).toEqual([null, BEN])
    // Proves that Ben has really taken over, as he can remove Clara. She was the last one with
    // him, so his own call ends too.
    callOf(ben).kickParticipant(CLARA)
    await exchange.wait()
    expect(all()).toEqual(['', '', ''])
    // Each has one note with each of the others whom they called, or who called them.
    const readNotes = ({ noted }: TestPhone) => noted.map(({ by, to, id }) => [by, to, Boolean(id)])
    // Anna made the call, so her notes have neither `by` nor an id. Ben led it later and removed
    // Clara, yet there is no note between these two.
    expect([anna, ben, clara].map(readNotes)).toEqual([
      [
        [undefined, BEN, false],
        [undefined, CLARA, false],
      ],
      [[ANNA, BEN, true]],
      [[ANNA, CLARA, true]],
    ])
  })

  it('that was handed over stays the call of whoever has made it', async () => {
    await exchange.connect(anna, ben)
    callOf(anna).requestSwitchOwner(BEN)
    await exchange.wait()
    expect([callOf(anna).oRemoteOwner, callOf(ben).oRemoteOwner]).toEqual([BEN, null])
    callOf(ben).closeCall()
    await exchange.wait()
    // Ben leads at the end and hangs up, but both notes still name the call as one from Anna to
    // Ben.
    expect(anna.noted).toMatchObject([{ by: undefined, to: BEN, id: undefined }])
    expect(ben.noted).toMatchObject([{ by: ANNA, to: BEN, id: expect.any(String) }])
  })

  it('is led on by its owner when whoever was to lead it has hung up in the same moment', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    // Ben hangs up and Anna hands over to him without a wait between, so neither phone has heard
    // of the other's step yet.
    callOf(ben).closeCall()
    callOf(anna).requestSwitchOwner(BEN)
    await exchange.wait()
    // Inviting is up to the owner. That Ben rings again shows that the lead has come back to Anna,
    // and not just that the flag says so.
    await callOf(anna).inviteParticipants([BEN])
    await exchange.wait()
    expect([ben.people.length, callOf(anna).members.cIsLedHere]).toEqual([1, true])
  })

  it('is decided about no more by whoever has handed it over, unless that came too late', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    callOf(ben).closeCall()
    callOf(anna).requestSwitchOwner(BEN)
    // The lead is given away at once, before any answer. It returns after the wait, when it has
    // turned out that Ben was gone already.
    expect(callOf(anna).members.cIsLedHere).toBe(false)
    await exchange.wait()
    expect(callOf(anna).members.cIsLedHere).toBe(true)

    callOf(anna).requestSwitchOwner(CLARA)
    // Clara is still there to take over, so this removal comes from somebody who leads no more and
    // must do nothing: Anna and Clara keep talking.
    callOf(anna).kickParticipant(CLARA)
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
  })

  it('tells whom its owner has removed why the others are gone', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(anna).kickParticipant(BEN)
    await exchange.wait()
    expect(all()).toEqual(['Speaking', '', 'Speaking'])
    // One warning from all three phones together: nobody else is told of the removal as if it were
    // their own.
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.removed_from_call'])
  })

  it('is led by whom the others have been told, also by somebody who was away then', async () => {
    await exchange.call(anna, BEN, CLARA)
    callOf(ben).acceptCall(false)
    callOf(clara).acceptCall(false)
    await exchange.wait(SOON)
    // Ben loses his connection before Anna leaves, so he can't hear live that he is to lead.
    ben.disconnect()
    callOf(anna).closeCall()
    await exchange.wait()
    // Ben returns with what the exchange lists for his device. Both phones must then agree on him
    // as the owner, just as if he had been there.
    ben.register(exchange.rules.listFor({ userId: BEN, deviceId: BEN }))
    await exchange.wait(SOON)
    expect(all()).toEqual(['', 'Speaking', 'Speaking'])
    expect([callOf(ben).oRemoteOwner, callOf(clara).oRemoteOwner]).toEqual([null, BEN])
  })

  /** Ben waits in a call of his own with Anna, who talks with Clara. */
  const prepareMerge = async (isTaken: boolean) => {
    // The order counts: the call with Clara comes first, so that Ben's is at index 1 below.
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    // The second argument takes the call straight into hold. Otherwise it is still ringing when
    // the merge is asked for.
    if (isTaken) waiting.acceptCall(false, true)
    await exchange.wait()
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.wait()
    return waiting
  }
  // The question hangs on the participant who asks, here Anna, the first in Ben's call. It is null
  // again once it is settled.
  const readRequest = () => callOf(ben).oParticipants[0].oMergeRequestedCall

  it.each([false, true])('is made of two calls when the other side agrees; taken before: %s', async isTaken => {
    // Clara's contact can't be looked up at Ben's, so the question has to name her by her id
    // alone.
    refuseContacts(ben)
    await prepareMerge(isTaken)
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
    // The calls that the merge replaces must not count as ended ones that ask for feedback, on
    // none of the three phones.
    expect([anna, ben, clara].map(({ manager }) => manager.oCallsFeedbacks.length)).toEqual([0, 0, 0])
  })

  it('takes in a guest who was invited for one call only, and who leaves the app with it', async () => {
    const removeItself = vi.fn()
    Object.assign(ben.session, { isGuest: true, removeItself })
    Object.assign(ben.root.oUrlParserManagerStore, { oUrlComParserStore: { oValues: {}, cHasQmail: false } })
    await exchange.connect(anna, clara)
    Object.assign(ben.session.selectionStore, { cContacts: [{ id: ANNA }] })
    await ben.manager.makeCall(false, ANNA)
    await exchange.wait()
    anna.manager.cCallsList[1].requestMergeCall(callOf(anna).id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    // Ben's own call is gone by now, having become part of the other one. A guest is removed with
    // the end of a call, and the merge must not pass for that.
    expect([...all(), removeItself.mock.calls.length]).toEqual([...TOGETHER, 0])
    callOf(anna).closeCall()
    callOf(clara).closeCall()
    await exchange.wait()
    // When both others have left, the joint call is over for Ben, and now the guest goes, exactly
    // once.
    expect(removeItself).toHaveBeenCalledOnce()
  })

  it('is joined also by whoever was without a connection when it was made', async () => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    await exchange.call(anna, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    // The promise is kept and awaited further down, so that asking and agreeing both happen while
    // Clara is cut off.
    const merging = exchange.cutOff(clara, 20_000)
    await exchange.wait()
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    await merging
    // Four phones, each with one call and three others in it. Clara must get there without having
    // heard the merge as it happened.
    const everybody = Array(4).fill('Speaking,Speaking,Speaking')
    expect([...all(), dora.people.join()]).toEqual(everybody)
  })

  it.each([
    ['was away', false, false],
    ['was away and talked with them', true, false],
    ['had a line that hung', false, true],
  ])('is no lost call for whoever has asked and %s when the others agreed', async (_name, isThere, hangs) => {
    const waiting = await prepareMerge(true)
    if (isThere) waiting.resumeCall(false)
    await exchange.wait(SOON)
    // A hanging line and a missing one differ in when Anna's absence shows: in the first case she
    // leaves only after Ben has agreed. From there on all three cases come back the same way.
    if (hangs) anna.hang()
    else exchange.leave(anna)
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    if (hangs) exchange.leave(anna)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    await exchange.comeBack(anna)
    await exchange.wait(SOON)
    // Anna has to find herself in the joint call, without a warning that one of her two calls was
    // lost.
    expect([all(), warn.mock.calls]).toEqual([TOGETHER, []])
  })

  it.each([
    ['has taken both', true, false],
    ['has taken both and is away when it is made', true, true],
    ['is still asked into the other one', false, false],
  ])('goes on for whoever %s', async (_name, isTaken, isAway) => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    // Clara is now in both of Anna's calls, the first with Ben and the second with Dora.
    await exchange.call(anna, CLARA, dora.session.userId)
    // If she doesn't take it, the second call still rings at Clara's when the two are merged.
    if (isTaken) clara.manager.cCallsList[1].acceptCall(false, true)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    if (isAway) exchange.leave(clara)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    if (isAway) await exchange.comeBack(clara)
    await exchange.wait(SOON)
    // Clara counts once although she came from two calls: each phone lists three people, not four,
    // in a single call.
    expect([...all(), dora.people.join()]).toEqual(Array(4).fill('Speaking,Speaking,Speaking'))
    expect(warn.mock.calls).toEqual([])
  })

  it('leaves nobody alone in a call who declines the other one just when it is made', async () => {
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    await exchange.wait(SOON)
    await exchange.call(anna, CLARA, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    callOf(ben).confirmMerge(readRequest()!.callId)
    // Sent right after Ben's consent, with no wait between, so that refusal and merge cross each
    // other.
    clara.manager.cCallsList[1].declineCall()
    await exchange.wait(SOON)
    // Clara is put last here because she ends with no call at all, while the other three share
    // one. She must not be left with an empty remainder.
    expect([anna, ben, dora, clara].map(({ people }) => people)).toEqual([...Array(3).fill(['Speaking,Speaking']), []])
  })

  it('that somebody else has declined already is not agreed to in silence', async () => {
    await exchange.call(anna, BEN, CLARA)
    for (const phone of [ben, clara]) callOf(phone).acceptCall(false)
    const dora = exchange.add('4'.repeat(16))
    await exchange.call(anna, dora.session.userId)
    callOf(dora).acceptCall(false)
    await exchange.wait(SOON)
    callOf(anna).requestMergeCall(anna.manager.cCallsList[1].id)
    await exchange.wait()
    // The id is kept before Ben declines, since the question disappears with his answer and Clara
    // needs the id afterwards.
    const { callId } = readRequest()!
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    // Set up after Ben's refusal has gone round, so that just the warning caused by Clara's late
    // consent is counted.
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    callOf(clara).confirmMerge(callId)
    await exchange.wait()
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.merge_declined'])
  })

  it('puts nobody back into the own call whom a broken line kept from hanging up', async () => {
    const waiting = await prepareMerge(true)
    await exchange.wait(SOON)
    exchange.leave(anna)
    // Anna hangs up while she is away, so the others can't know of it when Ben agrees to the
    // merge.
    callOf(anna).closeCall()
    waiting.resumeCall(false)
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait()
    await exchange.comeBack(anna)
    await exchange.wait(SOON)
    // On her return the hang-up must win over the merge: she is put neither into the joint call
    // nor back into one of the old ones.
    expect(anna.manager.cCallsList).toEqual([])
  })

  it('is asked for when whoever has to agree is back, and an answer is heard by who was away then', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    waiting.acceptCall(false, true)
    await exchange.wait()
    // Ben is away when the question is put, so it can reach him only by his coming back.
    exchange.leave(ben)
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.pass(3000)
    await exchange.comeBack(ben)
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])

    exchange.leave(anna)
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    // Anna hasn't heard the refusal yet and still counts as waiting for an answer.
    expect(waiting.oMergeRequested).toBe(true)
    const warn = vi.spyOn(BaseStore, 'emitWarning')
    // Coming back twice brings the same state both times, but the refusal may be told just once,
    // as the single warning below shows.
    for (let times = 0; times < 2; times++) {
      await exchange.comeBack(anna)
      expect([waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([false, true])
    }
    expect(warn.mock.calls.map(([{ message }]) => message)).toEqual(['flash.warnings.merge_declined'])
  })

  it('is asked for once more when the line has lost the question', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const waiting = anna.manager.cCallsList[1]
    // The line hangs before the question goes out. Anna has to repeat it by herself when she is
    // back, as the test asks only once.
    exchange.hang(anna)
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.comeBack(anna)
    await exchange.wait()
    expect(readRequest()?.participants.map(({ id }) => id)).toEqual([ANNA, CLARA])
  })

  it('is not asked for without a connection, which is said', async () => {
    await exchange.connect(anna, clara)
    await exchange.call(ben, ANNA)
    const tell = vi.spyOn(BaseStore, 'emitError')
    anna.disconnect()
    const waiting = anna.manager.cCallsList[1]
    waiting.requestMergeCall(callOf(anna).id)
    // Checked without a wait: the refusal comes at once, and the call must not be marked as
    // asking, or it would wait for an answer to a question that wasn't sent.
    expect([waiting.oMergeRequested, tell.mock.calls]).toEqual([false, [[{ message: 'flash.errors.no_connection' }]]])
  })

  it('is not made when the other side declines, or when the call that it was to join has ended', async () => {
    const waiting = await prepareMerge(true)
    callOf(ben).oParticipants[0].declineMerge()
    await exchange.wait()
    expect([readRequest(), waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([null, false, true])

    // A refusal doesn't bar a second try. This one starts afresh, so `oMergeDeclined` is false
    // again at the end.
    waiting.requestMergeCall(callOf(anna).id)
    await exchange.wait()
    const { callId } = readRequest()!
    expect(waiting.oMergeRequested).toBe(true)
    // The call that Ben's was to join ends with Clara's leaving, which withdraws the question at
    // Anna's.
    callOf(clara).closeCall()
    await exchange.wait()
    expect(waiting.oMergeRequested).toBe(false)
    // A consent that comes after that has no effect: Anna and Ben stay in their held call.
    callOf(ben).confirmMerge(callId)
    await exchange.wait()
    expect([readRequest(), waiting.oMergeRequested, waiting.oMergeDeclined]).toEqual([null, false, false])
    expect(all()).toEqual(['LocalHolding', 'RemoteHolding', ''])
  })

  it('is declined by whoever is asked and says nothing for a minute', async () => {
    const waiting = await prepareMerge(true)
    // 59 seconds leave the question open; one more makes the minute full, and Anna reads a refusal
    // although Ben did nothing.
    await exchange.wait(59_000)
    expect([Boolean(readRequest()), waiting.oMergeDeclined]).toEqual([true, false])
    await exchange.wait(1000) // the back end doesn't look meanwhile
    expect([readRequest(), waiting.oMergeDeclined]).toEqual([null, true])
  })

  it('is made also while whoever has asked for it talks with those who have to agree', async () => {
    const waiting = await prepareMerge(true)
    waiting.resumeCall(false)
    await exchange.wait(SOON)
    // Resuming the call with Ben has put the one with Clara on hold, so now the call that is to be
    // merged is the one being spoken in.
    expect(all()).toEqual(['LocalHolding; Speaking', 'Speaking', 'RemoteHolding'])
    callOf(ben).confirmMerge(readRequest()!.callId)
    await exchange.wait(SOON)
    expect(all()).toEqual(TOGETHER)
  })
})

function haveToAskClara({ session }: TestPhone) {
  const statuses: StatusesStore = new StatusesStore(
    'ComStatuses',
    id => queueMicrotask(() => statuses.updateStatus(id, id !== CLARA)),
    () => undefined,
  )
  Object.assign(session, { comStatusesStore: statuses })
}

it('of whoever lets a conference ring, all others read just that, also who would have to ask them first', async () => {
  exchange.add(CLARA)
  haveToAskClara(ben)
  await exchange.call(anna, BEN, CLARA)
  callOf(ben).acceptCall(false)
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await exchange.wait(120_000)
  // Clara lets it ring for two minutes. Two equal warnings, one each for Anna and Ben: that Ben
  // would need her permission must not turn his into another text.
  expect(tell.mock.calls.map(([{ message }]) => message)).toEqual(Array(2).fill('flash.warnings.participant_declined'))
})

it.each([
  ['is called', () => exchange.call(anna, CLARA)],
  ['is invited to a call', () => callOf(anna).inviteParticipants([CLARA])],
])('of whoever wants to be asked first, and %s, that is told', async (_, ring) => {
  haveToAskClara(anna)
  await exchange.connect(anna, ben)
  const tell = vi.spyOn(BaseStore, 'emitWarning')
  await ring()
  await exchange.wait()
  const told = tell.mock.calls.map(([{ message }]) => message)
  // Other warnings may come along and are left out. Among those about a participant there must be
  // exactly this one, and none that says she wasn't reached.
  expect(told.filter(message => message.startsWith('flash.warnings.participant'))).toEqual([
    'flash.warnings.participant_not_permitted',
  ])
})
