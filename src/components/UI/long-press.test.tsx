/*
 * Runs `followPress` on a simulated clock and compares the callbacks it made, in their order, with
 * those expected for a press of each length.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { followPress } from './long-press'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// A press is long from 600 ms on. Steps follow every 2000 ms, so the fifth and last comes at 600 +
// 5 × 2000 = 10600.
it.each<[string, number, string[]]>([
  ['short', 599, ['press']],
  ['long', 600, ['long', 'end']],
  [
    'very long',
    11_000,
    ['long', 'step 1 at 2600', 'step 2 at 4600', 'step 3 at 6600', 'step 4 at 8600', 'step 5 at 10600', 'end'],
  ],
  [
    'endless',
    20_000,
    ['long', 'step 1 at 2600', 'step 2 at 4600', 'step 3 at 6600', 'step 4 at 8600', 'step 5 at 10600', 'end'],
  ],
])('a %s press of %i ms, released outside', (_, duration, expected) => {
  const told: string[] = []
  const startedAt = Date.now()
  followPress(() => ({
    onPress: () => told.push('press'),
    onLongPress: () => told.push('long'),
    onLongPressEnd: () => told.push('end'),
    onLongPressIncrease: step => told.push(`step ${step} at ${Date.now() - startedAt}`),
    steps: true,
  }))
  vi.advanceTimersByTime(duration)
  document.dispatchEvent(new Event('pointerup'))
  document.dispatchEvent(new Event('pointerup'))
  // Time goes on after the release: a timer still running would add to the list.
  vi.advanceTimersByTime(20_000)
  expect(told).toEqual(expected)
})
