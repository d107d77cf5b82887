/*
 * Checks how dates, file sizes, durations and ids are written. The date tests set the zone of the
 * process and a fake clock, then load the formatter afresh, so that it starts as on a device in
 * that place at that moment. Some move the clock or the zone afterwards, without loading it again,
 * as when an app keeps running. The tables at the end call plain functions that need no such
 * preparation.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { prepareDates, setDateLocale } from '../time/date-locale'
import { writeDate } from '../time/date-text'
import { formatFileSize } from '../media/file-size'
import { formatDuration, formatUserId } from './formatters'
import { Language } from './languages'
import { writeIsoTime } from '../time/possible-time'
import { getLocalTimezone, TimeZone } from '../time/time-zones'

/**
 * Months count from 0, so this is 5 July, and the next one 5 January.
 */
const SUMMER = Date.UTC(2024, 6, 5, 12, 7, 9)
const WINTER = Date.UTC(2024, 0, 5, 12, 7, 9)

describe('dates', () => {
  const { TZ } = process.env
  // Only the date is faked; real timers go on, so that nothing waiting for them hangs.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
  afterEach(() => {
    vi.useRealTimers()
    // Assigning undefined to an environment variable would store the word "undefined", so it is
    // deleted instead.
    if (TZ === undefined) delete process.env.TZ
    else process.env.TZ = TZ
  })

  /** The formatter as it is on a device in a zone, started at a moment. */
  const startIn = async (zone: string, now: number) => {
    // Zone and clock come first: what the modules work out while they load must already see them.
    // Without the reset, the import would return the modules of an earlier test.
    process.env.TZ = zone
    vi.setSystemTime(now)
    vi.resetModules()
    return (await import('./formatters')).formatDateTime
  }

  // A zone that is not the device's own is a fixed shift: 12:07 UTC is 15:07 in P3 in both
  // seasons, and 07:07 in M5. P2 is Berlin's own in summer, so there the winter date follows
  // Berlin's clock and shows 13:07, not 14:07.
  it.each([
    // Berlin in summer has UTC+02 for its own zone; a winter date keeps the winter's clock.
    ['Europe/Berlin', SUMMER, SUMMER, undefined, '14:07'],
    ['Europe/Berlin', SUMMER, WINTER, undefined, '13:07'],
    ['Europe/Berlin', SUMMER, SUMMER, 'P2', '14:07'],
    ['Europe/Berlin', SUMMER, WINTER, 'P2', '13:07'],
    ['Europe/Berlin', SUMMER, WINTER, 'P3', '15:07'],
    ['Europe/Berlin', SUMMER, SUMMER, 'P3', '15:07'],
    ['Europe/Berlin', WINTER, SUMMER, 'P1', '14:07'],
    ['Europe/Berlin', WINTER, SUMMER, 'M5', '07:07'],
    // The half hour of India has no entry, so that UTC stands for the device's own zone.
    ['Asia/Kolkata', SUMMER, SUMMER, undefined, '17:37'],
    ['Asia/Kolkata', SUMMER, SUMMER, 'UTC', '17:37'],
    ['Asia/Kolkata', SUMMER, SUMMER, 'P1', '13:07'],
    ['Asia/Kolkata', SUMMER, SUMMER, 'P5', '17:07'],
    // A time that the device's clock skips when daylight saving begins.
    ['Europe/Berlin', WINTER, Date.UTC(2024, 2, 31, 5, 30), 'M3', '02:30'],
  ])('device in %s started at %d: %d in %s is %s', async (device, now, timestamp, zone, expected) => {
    const formatDateTime = await startIn(device, now)
    const timezone = zone as TimeZone | undefined
    expect(formatDateTime({ timestamp, timezone, time: true, use24Hours: true })).toBe(expected)
  })

  // Lord Howe moves its clock by only half an hour, and has its summer in January: UTC+10:30 in
  // July, UTC+11 in January.
  it.each([
    ['Europe/Berlin', '14:07', '13:07'],
    ['America/New_York', '08:07', '07:07'],
    ['Australia/Lord_Howe', '22:37', '23:07'],
  ])(
    'in %s the clocks change while the app runs: each time keeps the clock of its day',
    async (device, july, january) => {
      const formatDateTime = await startIn(device, SUMMER)
      const show = (timezone?: TimeZone) =>
        [SUMMER, WINTER].map(timestamp => formatDateTime({ timestamp, timezone, time: true, use24Hours: true }))
      // The start, the winter after it and the next summer: the clocks have changed once, then
      // twice.
      for (const now of [SUMMER, Date.UTC(2024, 11, 5), Date.UTC(2025, 6, 5)]) {
        vi.setSystemTime(now)
        // Naming no zone and naming the device's current one must give the same, in each round.
        expect([show(), show(getLocalTimezone())]).toEqual([
          [july, january],
          [july, january],
        ])
      }
    },
  )

  it("a zone that was just the device's own is so until the settings know the new one", async () => {
    // At 01:00 UTC on this day Berlin goes back from UTC+2 to UTC+1. The zone is read a
    // millisecond before.
    const change = Date.UTC(2024, 9, 27, 1)
    const formatDateTime = await startIn('Europe/Berlin', change - 1)
    const before = getLocalTimezone()
    vi.setSystemTime(change + 30_000)
    // Half a minute after the change it is 02:00 in Berlin; the old zone taken as a fixed shift
    // would give 03:00.
    expect(formatDateTime({ timestamp: Date.now(), timezone: before, time: true, use24Hours: true })).toBe('02:00')
  })

  it('a traveller sees the time of the place, or of the zone that was chosen', async () => {
    const formatDateTime = await startIn('Europe/Berlin', SUMMER)
    const show = (timezone?: TimeZone) => formatDateTime({ timestamp: WINTER, timezone, time: true, use24Hours: true })
    // The zone changes under a formatter that is already loaded. P2 is not New York's own, so it
    // stays two hours ahead of UTC.
    process.env.TZ = 'America/New_York'
    expect([show(), show(getLocalTimezone()), show(TimeZone.P2)]).toEqual(['07:07', '07:07', '14:07'])
  })

  it.each([
    [{ date: true, monthInNumber: true, dateSeparator: '-' }, '05-03-2024'],
    [{ date: true }, '05 Mar 2024'],
    [{ time: true, seconds: true, use24Hours: true }, '14:07:09'],
    [{ time: true, seconds: true }, '2:07:09 PM'],
    [{ time: true }, '2:07 PM'],
    [{ date: true, monthInNumber: true, time: true, use24Hours: true }, '05.03.2024, 14:07'],
    [{}, ''],
  ])('%j', async (options, expected) => {
    const formatDateTime = await startIn('Europe/Berlin', WINTER)
    // The moment is built from local parts after the zone is set, so it is 14:07:09 in Berlin.
    expect(formatDateTime({ timestamp: new Date(2024, 2, 5, 14, 7, 9).getTime(), ...options })).toBe(expected)
  })

  // Dates reach 8.64e15 milliseconds to either side of 1970; 1e16 lies beyond.
  it.each([1e16, -1e300, Number.NaN, Number.POSITIVE_INFINITY])('nothing is written of %d', async timestamp => {
    const formatDateTime = await startIn('Europe/Berlin', WINTER)
    expect(formatDateTime({ timestamp, date: true, time: true })).toBe('')
    expect([writeDate(new Date(timestamp)), writeIsoTime(timestamp)]).toEqual(['', undefined])
  })

  it('midnight and noon in twelve hours', async () => {
    const formatDateTime = await startIn('UTC', WINTER)
    const at = (hour: number) => formatDateTime({ timestamp: Date.UTC(2024, 0, 1, hour), time: true })
    expect([at(0), at(12)]).toEqual(['12:00 AM', '12:00 PM'])
  })

  it('months follow the language chosen last', async () => {
    const formatDateTime = await startIn('UTC', WINTER)
    await prepareDates()
    // Both start at once, and German must win even if French is loaded last.
    await Promise.all([setDateLocale(Language.Fr), setDateLocale(Language.De)])
    expect(formatDateTime({ timestamp: Date.UTC(2024, 4, 5), date: true })).toBe('05 Mai 2024')
    await setDateLocale(Language.En)
    expect(formatDateTime({ timestamp: Date.UTC(2024, 4, 5), date: true })).toBe('05 May 2024')
  })
})

// 1152 / 1024 is 1.125, rounded to 1.13. One byte less than a megabyte would round to 1024 KB and
// so becomes 1 MB. Nothing follows YB, so its value may pass 1023.
it.each([
  [0, 0, 'B'],
  [1023, 1023, 'B'],
  [1024, 1, 'KB'],
  [1152, 1.13, 'KB'],
  [1536, 1.5, 'KB'],
  [1048575, 1, 'MB'],
  [5 * 1024 ** 3, 5, 'GB'],
  [2048 * 1024 ** 8, 2048, 'YB'],
])('%d bytes', (bytes, value, key) => {
  expect(formatFileSize(bytes)).toEqual({ value, key })
})

// Parts of a second are cut off, not rounded. Hours appear only when there are some, and run on
// past 24.
it.each([
  [0, '00:00'],
  [999, '00:00'],
  [65_000, '01:05'],
  [3_600_000, '01:00:00'],
  [90_061_000, '25:01:01'],
])('%d ms', (milliseconds, expected) => {
  expect(formatDuration(milliseconds)).toBe(expected)
})

// An id that is already in groups stays as it is, and no blank follows a full last group.
it.each([
  ['1234567890123456', '1234 5678 9012 3456'],
  ['1234 5678 9012 3456', '1234 5678 9012 3456'],
  ['123456', '1234 56'],
  ['1234', '1234'],
])('id %s', (id, expected) => {
  expect(formatUserId(id)).toBe(expected)
})
