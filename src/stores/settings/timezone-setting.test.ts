/*
 * Checks which time zone the settings hold while clock and zone of the process are moved under a
 * running store.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { TimeZone } from 'src/core/time/time-zones'
import { createTestRoot, createTestSession, runOn } from './test-settings'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

it('follows the device through a change of clocks and a journey while the app runs, unless told otherwise', async () => {
  runOn('browser')
  // Promises and timeouts stay real, so loading can still be awaited.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: Date.UTC(2024, 6, 5) })
  vi.stubEnv('TZ', 'Europe/Berlin')
  const { userSettingsStore: store } = createTestSession(createTestRoot().root)
  await store.initSettingsFromStorage()
  const moveTo = (zone: string, now = Date.now()) => {
    vi.stubEnv('TZ', zone)
    vi.setSystemTime(now)
    vi.advanceTimersByTime(60_000)
    return store.oTimezone
  }
  const zones = [store.oTimezone, moveTo('Europe/Berlin', Date.UTC(2024, 11, 5)), moveTo('America/New_York')]
  store.setAutoSetTimezone(false)
  zones.push(moveTo('Europe/Berlin'))
  store.destroy()
  // Berlin is at +2 in July and +1 in December, New York at -5. With the automatic choice off, the
  // return to Berlin leaves -5.
  expect(zones).toEqual([TimeZone.P2, TimeZone.P1, TimeZone.M5, TimeZone.M5])
})
