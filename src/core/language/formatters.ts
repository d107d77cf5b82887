import { format } from 'date-fns/format'
import { isPossibleTime } from '../time/possible-time'
import { getLocalTimezone, TIME_ZONES, type TimeZone } from '../time/time-zones'

type DateTimeOptions = {
  timestamp: number
  timezone?: TimeZone
  use24Hours?: boolean
  date?: boolean
  time?: boolean
  seconds?: boolean
  monthInNumber?: boolean
  dateSeparator?: string
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE

function pad(value: number): string {
  return String(value).padStart(2, '0')
}

/**
 * Whether it names where the device is now. The app may run through a change of clocks, or travel, and the setting that
 * follows the device learns of it a minute later.
 */
function isOwnZone(timezone: TimeZone): boolean {
  const now = Date.now()
  return [now, now - MINUTE].some(time => getLocalTimezone(new Date(time)) === timezone)
}

/**
 * A date whose UTC fields are what a clock in the zone shows. Without a zone, or in the device's own, each moment has the
 * offset that the device's clock had then, with its daylight saving and half hours.
 */
export function toWallClock(timestamp: number, timezone?: TimeZone): Date {
  const offset =
    !timezone || isOwnZone(timezone)
      ? -new Date(timestamp).getTimezoneOffset() * MINUTE
      : TIME_ZONES[timezone].hoursOffset * HOUR
  return new Date(timestamp + offset)
}

/** In the language that `setDateLocale` has chosen. */
function monthName(month: number): string {
  return format(new Date(2000, month, 15), 'MMM')
}

/** Nothing for a time that no calendar has: it may come from a damaged file or record. */
export function formatDateTime(options: DateTimeOptions): string {
  const { timestamp, timezone, use24Hours, date, time, seconds, monthInNumber, dateSeparator = '.' } = options
  if (!isPossibleTime(timestamp)) return ''
  const clock = toWallClock(timestamp, timezone)
  const parts: string[] = []
  if (date) {
    const month = clock.getUTCMonth()
    const separator = monthInNumber ? dateSeparator : ' '
    const year = String(clock.getUTCFullYear()).padStart(4, '0')
    parts.push([pad(clock.getUTCDate()), monthInNumber ? pad(month + 1) : monthName(month), year].join(separator))
  }
  if (time) {
    const hours = clock.getUTCHours()
    const rest = `${pad(clock.getUTCMinutes())}${seconds ? `:${pad(clock.getUTCSeconds())}` : ''}`
    parts.push(use24Hours ? `${pad(hours)}:${rest}` : `${hours % 12 || 12}:${rest} ${hours < 12 ? 'AM' : 'PM'}`)
  }
  return parts.join(', ')
}

/** mm:ss, from one hour on hh:mm:ss. */
export function formatDuration(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000)
  const hours = Math.floor(seconds / 3600)
  return `${hours ? `${pad(hours)}:` : ''}${pad(Math.floor(seconds / 60) % 60)}:${pad(seconds % 60)}`
}

/** In blocks of four characters. */
export function formatUserId(id: string): string {
  return id.replaceAll(' ', '').replace(/.{4}(?=.)/g, '$& ')
}
