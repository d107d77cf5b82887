/*
 * Reads names, dates, numbers and texts out of one DICOM JSON object without relying on its shape.
 * Values are fetched through getValues, which turns whatever isn't an array into an empty list,
 * and plain ones pass toText, which lets only strings and numbers through. Dates come out in two
 * forms: a timestamp, undefined for a moment that doesn't exist, and a text, which then falls back
 * to the digits as they were sent.
 */
import { readDate } from 'src/core/time/date-text'
import { isUserId, isVerhoeffValid } from 'src/core/accounts/user-id'
import { formatShortDate, formatShortDateTime } from '../dates'

/** One object of an archive's answer: attributes by their tags. Nothing about it is certain. */
export type DicomJson = Record<string, { vr?: string; Value?: unknown } | undefined>

const STUDY_DATE = '00080020'
const STUDY_TIME = '00080030'
const BIRTH_DATE = '00100030'

const getValues = (object: DicomJson, tag: string): unknown[] => {
  const values = object[tag]?.Value
  return Array.isArray(values) ? values : []
}

const toText = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '')

export const getValue = (object: DicomJson, tag: string): unknown => getValues(object, tag)[0] ?? null

export const getString = (object: DicomJson, tag: string) => toText(getValue(object, tag) || '')

/**
 * Missing, unreadable and zero all give 0, so a caller can't tell them apart.
 */
export const getNumber = (object: DicomJson, tag: string) => Number(toText(getValue(object, tag))) || 0

export const getModalities = (object: DicomJson, tag = '00080061') =>
  getValues(object, tag).map(toText).filter(Boolean).join(', ')

export type PersonName = { name: string; userId?: string }

/** "Dr Doe, John Q Jr". A suffix that is a valid account number says who it is, and is no part of the name. */
export function formatName(object: DicomJson, tag: string): PersonName {
  const { Alphabetic, Ideographic, Phonetic } = (getValue(object, tag) ?? {}) as Record<string, unknown>
  // Takes the first script with a character other than blanks and carets: "^^" counts as empty and
  // the next one is tried.
  const letters = [Alphabetic, Ideographic, Phonetic].find(text => typeof text === 'string' && /[^\s^]/.test(text))
  if (typeof letters !== 'string') return { name: '' }
  const [family = '', given = '', middle = '', prefix = '', suffix = ''] = letters.split('^').map(part => part.trim())
  // A suffix that fails either check stays in the name as ordinary text.
  const userId = isUserId(suffix) && isVerhoeffValid(suffix) ? suffix : undefined
  const surname = [prefix, family].filter(Boolean).join(' ')
  // Each part brings its own separator, so an absent one leaves no stray comma or blank.
  // "Doe^John^Q^Dr^Jr" gives "Dr Doe", ", John", " Q" and " Jr".
  const rest = [given && `, ${given}`, middle && ` ${middle}`, suffix && !userId && ` ${suffix}`]
  const name = [surname, ...rest.filter(Boolean)].join('').trim()
  return userId ? { name, userId } : { name }
}

/** The local midnight of "20240131". */
export const parseDicomDate = (text: string): number | undefined => readDate(text, 'yyyyMMdd')?.getTime()

/** Of a time that lacks minutes or seconds these are 0. */
export function parseDicomDateTime(date: string, time: string): number | undefined {
  const day = parseDicomDate(date)
  // "1015" is padded to "101500" and an empty time to midnight; "251500" doesn't match, as hours
  // end at 23.
  const clock = /^([01]\d|2[0-3])([0-5]\d)([0-5]\d)$/.exec(time.split('.')[0].padEnd(6, '0'))
  // Compared with undefined because 0 is a valid timestamp, that of midnight on 1 January 1970 in
  // UTC.
  if (day === undefined || !clock) return undefined
  const [hours, minutes, seconds] = clock.slice(1).map(Number)
  // Setting the clock, not adding milliseconds, keeps the hour right on days when daylight saving
  // changes.
  return new Date(day).setHours(hours, minutes, seconds)
}

const getStudyTime = (study: DicomJson) => getString(study, STUDY_TIME).split('.')[0]

/** Blocks of eight, or of six where fewer are left, as a date and a time are written. */
const groupDigits = (text: string) => text.match(/.{8}|.{6}/g)?.join(' ') ?? text

export function getStudyDateTime(study: DicomJson): string {
  const [date, time] = [getString(study, STUDY_DATE), getStudyTime(study)]
  if (!date || !time) return date || time
  // A shorter time would be padded with zeros and shown as if the archive had sent them, so it
  // stays out of the formatted text.
  const moment = time.length === 6 ? parseDicomDateTime(date, time) : undefined
  return moment === undefined ? groupDigits(date + time) : formatShortDateTime(new Date(moment))
}

export const getStudyDateTimestamp = (study: DicomJson) =>
  parseDicomDateTime(getString(study, STUDY_DATE), getStudyTime(study))

export const getDateOfBirthTimestamp = (study: DicomJson) => parseDicomDate(getString(study, BIRTH_DATE))

export function getDateOfBirth(study: DicomJson): string {
  const day = getDateOfBirthTimestamp(study)
  return day === undefined ? getString(study, BIRTH_DATE) : formatShortDate(new Date(day))
}

export function extractSeriesDate(series: DicomJson): number | undefined {
  const date = getString(series, '00080021')
  // A series date settles the result, even one that can't be read; the start date and time count
  // only when it is empty.
  if (date) return parseDicomDate(date)
  return parseDicomDateTime(getString(series, '00400244'), getString(series, '00400245'))
}
