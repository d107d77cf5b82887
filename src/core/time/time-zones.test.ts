/*
 * Checks which fixed offset is found for a device's zone on a given day: summer time counts, and
 * Kolkata's 5.5 hours give UTC.
 */
import { afterEach, expect, it } from 'vitest'
import { getLocalTimezone } from './time-zones'

const { TZ } = process.env
afterEach(() => {
  // Assigning undefined would store it as text.
  if (TZ === undefined) delete process.env.TZ
  else process.env.TZ = TZ
})

it.each([
  ['Europe/Berlin', '2024-07-01', 'P2'],
  ['Europe/Berlin', '2024-01-01', 'P1'],
  ['Asia/Kolkata', '2024-01-01', 'UTC'],
  ['Pacific/Kiritimati', '2024-01-01', 'P14'],
  ['Etc/GMT+12', '2024-01-01', 'M12'],
  ['UTC', '2024-01-01', 'UTC'],
])('zone of a device in %s on %s', (zone, day, expected) => {
  process.env.TZ = zone
  expect(getLocalTimezone(new Date(day))).toBe(expected)
})
