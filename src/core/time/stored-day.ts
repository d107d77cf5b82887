import { formatDateTime, toWallClock } from '../language/formatters'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** No inhabited place is further behind universal time, and hardly one further ahead than the rest of the day. */
const FURTHEST_WEST = 10.5 * HOUR

/**
 * Dates of birth are stored as the midnight of wherever somebody was who read them from a file: elsewhere that can be the
 * day before. This is the noon of the same day here, which every formatter writes right.
 */
export function toLocalNoon(midnight: number): number {
  const here = new Date(midnight)
  const isOwnMidnight = here.getHours() + here.getMinutes() === 0
  if (isOwnMidnight) return here.setHours(12)
  const sinceUniversal = ((midnight % DAY) + DAY) % DAY
  const day = new Date(midnight - sinceUniversal + (sinceUniversal > FURTHEST_WEST ? DAY : 0))
  return new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate(), 12).getTime()
}

/** What a clock shows here, as if this were universal time: unlike the moment itself, it is the same wherever it is read. */
export function toClock(moment: number): number {
  const shown = toWallClock(moment)
  // Where clocks skip midnight, the day begins an hour later.
  return hasTimeOfDay(moment) ? shown.getTime() : shown.setUTCHours(0, 0, 0, 0)
}

/** The moment at which a clock here shows it. */
export function fromClock(clock: number): number {
  const shown = new Date(clock)
  const here = new Date(2000, 0)
  here.setFullYear(shown.getUTCFullYear(), shown.getUTCMonth(), shown.getUTCDate())
  return here.setHours(shown.getUTCHours(), shown.getUTCMinutes(), shown.getUTCSeconds(), shown.getUTCMilliseconds())
}

type Dated = Partial<Record<'studyDate' | 'seriesDate' | 'studyClock' | 'seriesClock', number>>

/** Examinations took place when the clock beside them said so, wherever their images were sent and are seen. */
export function readClocks<Series extends Dated>(series: Series): Series {
  const { studyClock, seriesClock } = series
  return {
    ...series,
    ...(studyClock !== undefined && { studyDate: fromClock(studyClock) }),
    ...(seriesClock !== undefined && { seriesDate: fromClock(seriesClock) }),
  }
}

/**
 * Many files tell the day alone, which is stored as its midnight: as a time, that would be made up. What was really taken in
 * that very second loses its time, and no more.
 */
export function hasTimeOfDay(timestamp: number): boolean {
  return new Date(timestamp).setHours(0, 0, 0, 0) !== timestamp
}

/** Day and time of what a file tells of. */
export const writeStoredTime = (timestamp: number, use24Hours: boolean): string =>
  formatDateTime({
    timestamp,
    date: true,
    monthInNumber: true,
    time: hasTimeOfDay(timestamp),
    seconds: true,
    use24Hours,
  })
