/*
 * Runs a guest's session on fake timers under three clock offsets and expects it to end at the
 * server's time, whatever the device's clock says.
 */
import { expect, it, vi } from 'vitest'
import { GuestTime } from './guest-time'

const HOUR = 3_600_000

it.each([
  ['right', 0],
  ['a day ahead', -24 * HOUR],
  ['a day behind', 24 * HOUR],
])('a guest whose clock is %s has the time that the server gives', (_, serverTimeDelta) => {
  vi.useFakeTimers()
  const removeItself = vi.fn()
  const guestData = { uuid: '', name: 'Max', expiration: Date.now() + serverTimeDelta + 2 * HOUR }
  const session = { _root: { socketApi: { serverTimeDelta } }, userId: 'max', guestData, removeItself }
  const time = new GuestTime(session as never)
  time.setupGuestSessionListener()
  vi.advanceTimersByTime(HOUR)
  expect(removeItself).not.toHaveBeenCalled()
  // The twelfth ten-minute check falls exactly on two hours: zero time left already ends the
  // session.
  vi.advanceTimersByTime(HOUR)
  expect(removeItself).toHaveBeenCalled()
  time.close()
  vi.useRealTimers()
})
