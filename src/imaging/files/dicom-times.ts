export type DicomTimeFields = { hours: number; minutes: number; seconds: number; milliseconds: number }
/** A moment of the device's local time, and whether its time of day means anything. */
export type SrTemporalValue = { timestamp: number; showTime: boolean }

const MIDNIGHT: DicomTimeFields = { hours: 0, minutes: 0, seconds: 0, milliseconds: 0 }

const withoutBlanks = (text: string) => text.replace(/\s/g, '')

export function toLocalTimestamp(date: Date, { hours, minutes, seconds, milliseconds }: DicomTimeFields): number {
  return new Date(date).setHours(hours, minutes, seconds, milliseconds)
}

function readDay(text: string): Date | null {
  const parts = /^(\d{4})(\d{2})(\d{2})$/.exec(withoutBlanks(text))
  if (!parts) return null
  const [year, month, day] = parts.slice(1).map(Number)
  if (year < 100) return null // the calendar takes it for one of the last century
  const date = new Date(year, month - 1, day)
  const isReal = date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day
  return isReal ? date : null
}

/** "YYYYMMDD" to the local midnight of that day. */
export const getDateTimestampByValue = (text: string): number | null => readDay(text)?.getTime() ?? null

/** "HHMMSS.FFFFFF", of which all but the hours may be missing. */
export function getTimeFieldsByValue(text: string): DicomTimeFields | null {
  const [, digits, fraction = ''] = /^(\d{2,})[^.]*(?:\.([^.]*))?/.exec(withoutBlanks(text)) ?? []
  if (!digits) return null
  const [hours, minutes, seconds] = [0, 2, 4].map(start =>
    digits.length < start + 2 ? 0 : Number(digits.slice(start, start + 2)),
  )
  const milliseconds = Number(fraction.slice(0, 3).padEnd(3, '0'))
  const isReal = hours < 24 && minutes < 60 && seconds < 60 && milliseconds >= 0
  return isReal ? { hours, minutes, seconds, milliseconds } : null
}

/** Where only the time of day is shown: on the first day of the year 2000. */
export function getTimeTimestampByValue(text: string): number | null {
  const fields = getTimeFieldsByValue(text)
  return fields && toLocalTimestamp(new Date(2000, 0, 1), fields)
}

export function getDateAndTimeTimestampByValue(date: string, time: string): number | null {
  const day = readDay(date)
  const fields = time ? getTimeFieldsByValue(time) : MIDNIGHT
  return day && fields && toLocalTimestamp(day, fields)
}

export function getDateAndTimeTemporalValue(date: string, time: string): SrTemporalValue | null {
  const timestamp = getDateAndTimeTimestampByValue(date, time)
  return timestamp === null ? null : { timestamp, showTime: !!time }
}

/** Of a day that nobody knows, a file may tell the month or the year alone; what is no date at all stays as it stands. */
export function writeCoarseDate(text: string): string {
  const [, year, month] = /^(\d{4})(0[1-9]|1[0-2])?(?:[+-]\d{4})?$/.exec(withoutBlanks(text)) ?? []
  return year ? [month, year].filter(Boolean).join('.') : text
}

/** "YYYYMMDDHHMMSS.FFFFFF&ZZXX"; the distance from universal time is left out. */
export function getDateTimeTemporalValue(text: string): SrTemporalValue | null {
  const local = withoutBlanks(text).replace(/[+-]\d{4}$/, '')
  return getDateAndTimeTemporalValue(local.slice(0, 8), local.slice(8))
}
