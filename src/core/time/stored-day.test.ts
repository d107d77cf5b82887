/*
 * Checks that stored days and clock times read the same in other time zones: birth dates from the
 * midnights of several offsets, and examination times carried from one zone to another as clock
 * readings.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatDateTime } from 'src/core/language/formatters'
import { readClocks, toClock, toLocalNoon, writeStoredTime } from './stored-day'

afterEach(() => vi.unstubAllEnvs())

it.each([
  ['Honolulu', -10],
  ['New York', -5],
  ['London', 0],
  ['Berlin', 1],
  ['Kolkata', 5.5],
  ['Tokyo', 9],
  ['Auckland in summer', 13],
])('a date of birth read in %s is the same day here', (_, offset) => {
  // A day right after the epoch, a leap day, and a day before 1970, whose negative timestamp
  // leaves a negative remainder.
  for (const [year, month, day, written] of [
    [1970, 0, 2, '02.01.1970'],
    [2000, 1, 29, '29.02.2000'],
    [1931, 11, 31, '31.12.1931'],
  ] as const) {
    // Honolulu's midnight is 10:00 UTC of the same day, Auckland's 11:00 UTC of the day before;
    // the limit of 10.5 hours tells them apart.
    const midnight = Date.UTC(year, month, day) - offset * 3_600_000
    expect(formatDateTime({ timestamp: toLocalNoon(midnight), date: true, monthInNumber: true })).toBe(written)
  }
})

it.each([
  ['a day alone', [2024, 0, 5], '05.01.2024'],
  ['a time in summer', [2023, 6, 31, 23, 59, 58], '31.07.2023, 23:59:58'],
  // In Santiago, clocks skip the first hour of this day.
  ['a day without a midnight', [2024, 8, 8], '08.09.2024'],
] as const)('%s of an examination is the same wherever it is read', (_, [year, month, ...rest], written) => {
  const zones = ['Europe/Istanbul', 'America/Santiago', 'Pacific/Auckland']
  for (const [from, to] of zones.flatMap(from => zones.map(to => [from, to]))) {
    vi.stubEnv('TZ', from)
    // Built only after the zone is set, because the local parts are read in it.
    const seriesDate = new Date(year, month, ...rest).getTime()
    const sent = { seriesDate, seriesClock: toClock(seriesDate) }
    vi.stubEnv('TZ', to)
    expect(writeStoredTime(readClocks(sent).seriesDate, true), `${from} ${to}`).toBe(written)
  }
})
