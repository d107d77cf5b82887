import { formatDateTime } from '../formatters'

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
