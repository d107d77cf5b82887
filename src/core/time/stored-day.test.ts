import { expect, it } from 'vitest'
import { formatDateTime } from 'src/core/formatters'
import { toLocalNoon } from './stored-day'

it.each([
  ['Honolulu', -10],
  ['New York', -5],
  ['London', 0],
  ['Berlin', 1],
  ['Kolkata', 5.5],
  ['Tokyo', 9],
  ['Auckland in summer', 13],
])('a date of birth read in %s is the same day here', (_, offset) => {
  for (const [year, month, day, written] of [
    [1970, 0, 2, '02.01.1970'],
    [2000, 1, 29, '29.02.2000'],
    [1931, 11, 31, '31.12.1931'],
  ] as const) {
    const midnight = Date.UTC(year, month, day) - offset * 3_600_000
    expect(formatDateTime({ timestamp: toLocalNoon(midnight), date: true, monthInNumber: true })).toBe(written)
  }
})
