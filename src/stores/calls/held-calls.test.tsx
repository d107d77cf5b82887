/*
 * Checks how held calls start, come into sight, give way to others and end. Test phones talk over
 * a shared `exchange`, and `wait` moves time on between a step and its effect. Some tests look at
 * a single phone with several calls, others at the stores that reach across its sessions.
 */
import { runInAction } from 'mobx'
import { describe, expect, it, vi } from 'vitest'
import type { ShortContact } from 'src/storage/records'
import { ANNA, anna, BEN, ben, callOf, CLARA, exchange, people, SOON, startBeforeEach } from './test-calls'

startBeforeEach()

describe('a held call', () => {
  it('taken straight into hold says so first, and ends after its limit on both sides', async () => {
    await exchange.call(anna, BEN)
    callOf(ben).acceptCall(false, true)
    await exchange.wait()
    expect(exchange.sent.slice(-2)).toEqual(['cl:ho', 'cl:ao'])
    expect(exchange.getUserMedia).toHaveBeenCalledTimes(1) // the caller's
    expect(people()).toEqual(['RemoteHolding', 'LocalHolding'])
    // Both waits make 900,000 ms, fifteen minutes. Twenty milliseconds earlier both sides must
    // still be there.
    await exchange.wait(899_980)
    expect(people()).toHaveLength(2)
    await exchange.wait(20)
    expect(people()).toEqual([])
  })

  it('is in sight also while the window shows another session, and leads to its own chat', async () => {
    let tellName = (_contact: ShortContact) => {}
    // The name stays unknown until `tellName` is called, so the chat has to open with the id
    // alone.
    ben.session.contactsStore.getShortContact = () => new Promise(resolve => (tellName = resolve))
    await exchange.connect(anna, ben)
    const { sessionsStore } = ben.root
    const showPanel = vi.fn()
    const other = { panelsStore: { showPanel }, callManagerStore: { cCallsList: [], oCallsFeedbacks: [] } }
    // A second session, with just the members that are needed here, to catch where the panel is
    // shown.
    runInAction(() => (sessionsStore.oSessions as Map<string, unknown>).set(CLARA, other))
    callOf(ben).holdCall()
    expect(showPanel.mock.calls).toEqual([['CallerBoard']])
    callOf(ben).openChatWithParticipants()
    expect(sessionsStore.setActiveSessionId).toHaveBeenCalledWith(BEN)
    const { setupContacts, updateContact } = ben.session.selectionStore
    expect(setupContacts).toHaveBeenCalledWith([expect.objectContaining({ id: ANNA })])
    callOf(ben).closeCall()
    const named = { id: ANNA, name: 'Anna' } as ShortContact
    // The name arrives after the call has ended and must still reach the open chat.
    tellName(named)
    await exchange.wait()
    expect(updateContact).toHaveBeenCalledWith(named)
  })

  it('comes into sight when the other one is over', async () => {
    const clara = exchange.add(CLARA)
    await exchange.connect(anna, ben)
    await exchange.call(clara, BEN)
    ben.manager.cCallsList[1].acceptCall(false)
    await exchange.wait(SOON)
    // Cleared, so that what was shown while the calls were set up doesn't count.
    const showPanel = vi.spyOn(ben.session.panelsStore, 'showPanel').mockClear()
    callOf(clara).closeCall()
    await exchange.wait()
    expect(showPanel.mock.calls).toEqual([['CallerBoard']])
    callOf(anna).closeCall()
    await exchange.wait()
    // Still one: when the last call ends, there is no held one to bring into sight.
    expect([ben.people, showPanel.mock.calls.length]).toEqual([[], 1])
  })

  it('makes room for another one, of any session', async () => {
    const clara = exchange.add(CLARA)
    await exchange.connect(anna, ben)
    await exchange.call(clara, BEN)
    ben.manager.cCallsList[1].acceptCall(false)
    await exchange.wait()
    expect(ben.people).toEqual(['LocalHolding', 'Speaking'])
    // Resuming the first call holds the second, which Clara sees as RemoteHolding.
    ben.manager.cCallsList[0].resumeCall(false)
    await exchange.wait()
    expect([ben.people, clara.people]).toEqual([['Speaking', 'LocalHolding'], ['RemoteHolding']])
  })
})

it('of several calls that ring or wait, one can be answered at once, also when the chosen one has ended', async () => {
  const clara = exchange.add(CLARA)
  const calls = ben.root.sessionsCallsStore!
  await exchange.call(anna, BEN)
  await exchange.call(clara, BEN)
  expect(calls.oSelectedIncomingCallId).toBe(callOf(anna).id)
  callOf(anna).closeCall()
  await exchange.wait()
  expect(calls.oSelectedIncomingCallId).toBe(callOf(clara).id)
  await exchange.call(anna, BEN)
  for (const call of ben.manager.cCallsList) call.acceptCall(false, true)
  // Nothing rings any more. Anna's new call came after Clara's, so it was taken last and is the
  // chosen held one.
  expect([calls.oSelectedIncomingCallId, calls.oSelectedHeldCallId]).toEqual([null, callOf(anna).id])
  callOf(anna).closeCall()
  await exchange.wait()
  expect(calls.oSelectedHeldCallId).toBe(callOf(clara).id)
})
