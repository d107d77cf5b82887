import { format } from 'date-fns/format'
import { getLocalTimezone, TIME_ZONES, type TimeZone } from './time-zones'

type FileSize = { value: number; key: string }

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

/** The device's own zone; times in it follow the device's clock, with its daylight saving and half hours. */
const LOCAL_TIME_ZONE = getLocalTimezone()

const HOUR = 3600_000
const FILE_SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

function pad(value: number): string {
  return String(value).padStart(2, '0')
}

/** A date whose UTC fields are what a clock in the zone shows. */
export function toWallClock(timestamp: number, timezone?: TimeZone): Date {
  const isLocal = !timezone || timezone === LOCAL_TIME_ZONE
  const offset = isLocal ? new Date(timestamp).getTimezoneOffset() * -60_000 : TIME_ZONES[timezone].hoursOffset * HOUR
  return new Date(timestamp + offset)
}

/** In the language that `setDateLocale` has chosen. */
function monthName(month: number): string {
  return format(new Date(2000, month, 15), 'MMM')
}

export function formatDateTime(options: DateTimeOptions): string {
  const { timestamp, timezone, use24Hours, date, time, seconds, monthInNumber, dateSeparator = '.' } = options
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

function round(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals
}

/** `decimals` only steers when the next unit is taken; the value keeps two. */
export function formatFileSize(bytes: number, decimals = 1): FileSize {
  if (Math.abs(bytes) < 1024) return { value: bytes, key: 'B' }
  let value = bytes / 1024
  let unit = 1
  while (round(Math.abs(value), decimals) >= 1024 && unit < FILE_SIZE_UNITS.length - 1) {
    value /= 1024
    unit++
  }
  return { value: round(value, 2), key: FILE_SIZE_UNITS[unit] }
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
