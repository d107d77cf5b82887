/*
 * Checks with fake timers when a lock ends, and that a start which can't be read as a date begins
 * none.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ChangeLock } from './change-lock'

const MINUTE = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The second lock ended five minutes ago, yet holds until the first tick after 1000 ms, since only
// a tick releases it.
it.each([
  ['a minute ago', MINUTE, 4 * MINUTE],
  ['ten minutes ago', 10 * MINUTE, 1000],
])('a lock of five minutes that began %s', (_, ago, left) => {
  const lock = new ChangeLock(() => 5 * MINUTE)
  lock.lockSince(new Date(Date.now() - ago).toISOString())
  vi.advanceTimersByTime(left - 1)
  expect(lock.isLocked).toBe(true)
  vi.advanceTimersByTime(1000)
  expect(lock.isLocked).toBe(false)
})

it.each([null, undefined, '', 'soon'])('a record that says %j locks nothing', start => {
  const lock = new ChangeLock(() => 5 * MINUTE)
  lock.lockSince(start)
  expect(lock.isLocked).toBe(false)
})
