/*
 * Drives the shared ticker with fake time and checks when callbacks run, and that entries replaced
 * or removed stay silent. The registry is static, so each test has to leave it empty for the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TimerRegistry } from './timer-registry'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  // While time is still fake, so that the ticker is cleared by the same fake clock that made it.
  for (const name of TimerRegistry.subscriptions.keys()) TimerRegistry.remove(name)
  vi.useRealTimers()
})

it('a time-out fires once, no earlier than due, and the last entry stops the ticker', () => {
  const callback = vi.fn()
  TimerRegistry.timeout('a', callback, 120_000)
  // The last tick so far was at 119 seconds, so the entry isn't due yet.
  vi.advanceTimersByTime(119_999)
  expect(callback).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1001)
  expect(callback).toHaveBeenCalledTimes(1)
  expect(TimerRegistry.timer).toBeNull()
  vi.advanceTimersByTime(600_000)
  expect(callback).toHaveBeenCalledTimes(1)

  // The ticker was stopped with the last entry, so this must start a new one.
  TimerRegistry.timeout('a', callback, 1000)
  vi.advanceTimersByTime(2000)
  expect(callback).toHaveBeenCalledTimes(2)
})

it('a second registration replaces the first and restarts the delay', () => {
  const first = vi.fn()
  const second = vi.fn()
  TimerRegistry.timeout('a', first, 5000)
  vi.advanceTimersByTime(4000)
  TimerRegistry.timeout('a', second, 5000)
  // Now at 8 seconds: the first would have fired at 5, the second is due at 9.
  vi.advanceTimersByTime(4000)
  expect(second).not.toHaveBeenCalled()
  vi.advanceTimersByTime(2000)
  expect(first).not.toHaveBeenCalled()
  expect(second).toHaveBeenCalledTimes(1)
})

it('a timer set anew inside its own callback stays', () => {
  const calls: string[] = []
  TimerRegistry.timeout(
    'a',
    () => {
      calls.push('first')
      TimerRegistry.timeout('a', () => calls.push('second'), 3000)
    },
    1000,
  )
  // Both first fire at 1 second. The time-out that replaces this interval is then due at 3 seconds
  // and the second one of "a" at 4, which gives the order below.
  TimerRegistry.interval('b', () => TimerRegistry.timeout('b', () => calls.push('once'), 2000), 1000)
  vi.advanceTimersByTime(20_000)
  expect(calls).toEqual(['first', 'once', 'second'])
  expect(TimerRegistry.subscriptions.size).toBe(0)
})

it('an interval removed inside its callback, or by an earlier one of the same tick, is gone', () => {
  const removedByOther = vi.fn()
  // Runs first, as entries are called in the order of registration. The tick goes through a copy
  // of the names but looks each up again, so the other is skipped though it was due.
  const removesItself = vi.fn(() => {
    TimerRegistry.remove('self')
    TimerRegistry.remove('other')
  })
  TimerRegistry.interval('self', removesItself, 1000)
  TimerRegistry.interval('other', removedByOther, 1000)
  vi.advanceTimersByTime(10_000)
  expect(removesItself).toHaveBeenCalledTimes(1)
  expect(removedByOther).not.toHaveBeenCalled()
  expect(TimerRegistry.timer).toBeNull()
})

it('a failing callback is reported and keeps neither its own period nor the others from running', async () => {
  // Keeps the expected errors out of the output and records them.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const other = vi.fn()
  TimerRegistry.timeout('once', () => Promise.reject(new Error('late')), 1000)
  TimerRegistry.interval(
    'failing',
    () => {
      throw new Error('now')
    },
    5000,
  )
  TimerRegistry.interval('other', other, 5000)
  // The async variant also lets promise callbacks run, without which the rejection would not be
  // logged in time.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(logged.mock.calls.map(([message]) => message)).toEqual([
    'Timer once failed',
    'Timer failing failed',
    'Timer failing failed',
  ])
  // It comes after the failing one in the same ticks, at 5 and 10 seconds.
  expect(other).toHaveBeenCalledTimes(2)
  logged.mockRestore()
})
