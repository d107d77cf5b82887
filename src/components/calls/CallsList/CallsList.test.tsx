/*
 * Draws the call list, then its modal form, over hand-made stores and checks that input which
 * comes too early has no effect. Both tests run on fake timers, so the wait of 500 ms passes at
 * once: the same button or key is tried before it and again after it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, expect, it, vi } from 'vitest'
import { RootContext } from 'src/components/contexts'
import type { RootStore } from 'src/stores/root-store'
import { CallsList } from './CallsList'
import { CallsListModal } from './CallsListModal'

afterEach(cleanup)

it('whoever declines a call with two presses, or clicks where it comes up, does not take the next one', () => {
  vi.useFakeTimers()
  // A call with just the fields that its row reads. Declining takes the first call off the list,
  // whichever one was asked, which is enough here because only the first is declined.
  const ring = (id: string) => ({
    id,
    oRemoteOwner: id,
    oHoldStartTime: null,
    oParticipants: [{ userId: id, cContact: { id, name: id } }],
    _session: { userSettingsStore: {} },
    declineCall: () => runInAction(() => calls.cIncomingCalls.shift()),
  })
  const calls = observable(
    {
      cIncomingCalls: [] as ReturnType<typeof ring>[],
      cHeldCalls: [],
      // Becomes a computed value, so once the first call has left, the next one is selected
      // without another step.
      get oSelectedIncomingCallId() {
        return this.cIncomingCalls[0]?.id
      },
    },
    {},
    { deep: false },
  )
  calls.cIncomingCalls = observable.array([ring('Ben'), ring('Clara')], { deep: false })
  render(
    <RootContext value={{ sessionsCallsStore: calls } as unknown as RootStore}>
      <CallsList />
    </RootContext>,
  )
  const decline = () => screen.getByRole('button', { name: 'buttons.call_decline' })
  const isShut = () => decline().closest('fieldset')!.disabled
  expect(isShut()).toBe(true)
  act(() => void vi.advanceTimersByTime(500))
  expect(isShut()).toBe(false)
  fireEvent.click(decline())
  // One of two calls is left and its controls are shut again, so the second press of a double
  // click meets a disabled button.
  expect([isShut(), calls.cIncomingCalls.length]).toEqual([true, 1])
  vi.useRealTimers()
})

it('the board that a call brings up is not closed by a key that was meant for something else', () => {
  vi.useFakeTimers()
  const calls = { cIncomingCalls: [], cHeldCalls: [] }
  fireEvent.click(document.body.appendChild(document.createElement('button'))) // it has sent a message
  const close = vi.fn()
  render(
    <RootContext value={{ sessionsCallsStore: calls } as unknown as RootStore}>
      <CallsListModal onClose={close} />
    </RootContext>,
  )
  // Looks the dialog up afresh for each press.
  const press = () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  press()
  expect(close).not.toHaveBeenCalled()
  act(() => void vi.advanceTimersByTime(500))
  press()
  expect(close).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
