/*
 * Runs the worker's script in a context of its own with a hand-set clock and calls its tick
 * directly.
 */
import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { expect, it } from 'vitest'

it('reports a tick that comes more than two periods after the last one, and only that one', () => {
  let time = 1_000_000
  const posted: string[] = []
  const ticks: (() => void)[] = []
  const periods: number[] = []
  runInNewContext(readFileSync('public/sleep-worker.js', 'utf8'), {
    Date: { now: () => time },
    postMessage: (message: string) => posted.push(message),
    setInterval: (tick: () => void, period: number) => {
      ticks.push(tick)
      periods.push(period)
    },
  })
  expect(periods).toEqual([5000])
  // Exactly two periods still pass; one millisecond more is a wake-up. A clock set back isn't one.
  for (const gap of [5000, 10_000, 10_001, 5000, 3_600_000, 5000, -60_000]) {
    time += gap
    ticks[0]()
  }
  expect(posted).toEqual(['ok', 'ok', 'wakeup', 'ok', 'wakeup', 'ok', 'ok'])
})
