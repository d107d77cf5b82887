/*
 * Runs the stop watch on fake time, which must move performance.now along with the time-outs,
 * since durations are measured by it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { StopWatch } from './stop-watch'

const MINUTE = 60_000
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('counts without the pauses, and ends once, when it shows its limit', () => {
  const onEnd = vi.fn()
  const watch = new StopWatch({ maxTime: 5 * MINUTE, onEnd })
  // On a fresh watch the first toggle starts counting from zero.
  watch.togglePause()
  vi.advanceTimersByTime(2 * MINUTE)
  watch.togglePause()
  vi.advanceTimersByTime(10 * MINUTE)
  expect([watch.getText(), watch.getDuration()]).toEqual(['02:00', 2 * MINUTE])
  watch.togglePause()
  // With the two minutes from before the pause, this ends one millisecond short of the limit.
  vi.advanceTimersByTime(3 * MINUTE - 1)
  expect([watch.getText(), onEnd.mock.calls.length]).toEqual(['04:59', 0])
  // Only the first millisecond of this minute counts, as the watch pauses itself at the limit.
  vi.advanceTimersByTime(MINUTE)
  expect([watch.getText(), watch.getDuration(), onEnd.mock.calls.length]).toEqual(['05:00', 5 * MINUTE, 1])
})

it('goes on from what began before, and tells each second once, until it is stopped', () => {
  const watch = new StopWatch()
  const told: string[] = []
  watch.subscribe(() => told.push(watch.getText()))
  // Starting tells 59:58 at once; 500 ms complete that second and 1000 ms the next, hence the 1500
  // below. Stopping tells 00:00 itself.
  watch.start(Date.now() - 59 * MINUTE - 58_500)
  vi.advanceTimersByTime(1500)
  watch.stop()
  vi.advanceTimersByTime(MINUTE)
  expect(told).toEqual(['59:58', '59:59', '01:00:00', '00:00'])
})
