/*
 * Feeds hand-made DICOM JSON objects to the reader and compares the texts and timestamps that come
 * out. The tables mix complete values with missing, impossible and wrongly typed ones, since the
 * reader has to give a plain result for each. Expected moments are built with the local Date
 * constructor, as the reader does, so the tests don't depend on the time zone they run in.
 */
import { appendCheckDigit } from 'src/core/accounts/user-id'
import { expect, it } from 'vitest'
import {
  type DicomJson,
  extractSeriesDate,
  formatName,
  getDateOfBirth,
  getDateOfBirthTimestamp,
  getModalities,
  getString,
  getStudyDateTime,
  getStudyDateTimestamp,
} from './dicom-json-reader'

const USER_ID = appendCheckDigit('100000000000123')
/**
 * The last digit goes up by one, with 9 turning into 0, so the length stays right and only the
 * check digit is wrong.
 */
const WRONG_ID = `${USER_ID.slice(0, -1)}${(Number(USER_ID.at(-1)) + 1) % 10}`
const TOO_LONG = appendCheckDigit(USER_ID)
const read = (...Value: unknown[]): DicomJson => ({ '00100010': { Value } })

it.each<[unknown, ReturnType<typeof formatName>]>([
  ['Doe^John^Q^Dr^Jr', { name: 'Dr Doe, John Q Jr' }],
  ['Doe', { name: 'Doe' }],
  ['^John', { name: ', John' }],
  [`Marten^Ines^^^${USER_ID}`, { name: 'Marten, Ines', userId: USER_ID }],
  [`Marten^Ines^^^${WRONG_ID}`, { name: `Marten, Ines ${WRONG_ID}` }],
  [`Marten^Ines^^^${TOO_LONG}`, { name: `Marten, Ines ${TOO_LONG}` }],
  [undefined, { name: '山田, 太郎' }],
  ['', { name: '山田, 太郎' }],
  ['^^', { name: '山田, 太郎' }],
  [{ odd: 1 }, { name: '山田, 太郎' }],
])('the name %s', (Alphabetic, expected) => {
  // An ideographic name is there in each row, so that the rows without a usable Alphabetic show
  // the fallback to it.
  expect(formatName(read({ Alphabetic, Ideographic: '山田^太郎' }), '00100010')).toEqual(expected)
  expect(formatName(read({ Alphabetic: '', Ideographic: 1 }), '00100010')).toEqual({ name: '' })
})

// Four digits of time are enough for a timestamp, but the text shows a time only when it has six.
it.each<[string, string, string, number | undefined]>([
  ['20240131', '101500.123', '31/01/2024 10:15', new Date(2024, 0, 31, 10, 15).getTime()],
  ['20240131', '1015', '20240131', new Date(2024, 0, 31, 10, 15).getTime()],
  ['20240131', '', '20240131', new Date(2024, 0, 31).getTime()],
  ['20240230', '101500', '20240230 101500', undefined],
  ['20240131', '251500', '20240131 251500', undefined],
  ['', '101500', '101500', undefined],
  ['', '', '', undefined],
])('a study of %s at %s', (date, time, text, timestamp) => {
  const study = { '00080020': { Value: [date] }, '00080030': { Value: [time] } }
  expect([getStudyDateTime(study), getStudyDateTimestamp(study)]).toEqual([text, timestamp])
})

it('a day of birth that no calendar has is shown as it stands', () => {
  const born = (date: string) => ({ '00100030': { Value: [date] } })
  // 1980 was a leap year: 29 February exists, 30 February doesn't.
  expect([getDateOfBirth(born('19800230')), getDateOfBirthTimestamp(born('19800230'))]).toEqual(['19800230', undefined])
  expect(getDateOfBirth(born('19800229'))).toBe('29/02/1980')
})

it('reads what is there, whatever an archive sends', () => {
  expect(getModalities({ '00080061': { Value: ['CT', null, 'SR'] } })).toBe('CT, SR')
  // A Value that is a bare string must not be read by its first letter, nor an object as "[object
  // Object]".
  for (const odd of [{}, { a: undefined }, { a: {} }, { a: { Value: 'x' } }, { a: { Value: [{ b: 1 }] } }])
    expect(getString(odd as DicomJson, 'a')).toBe('')
  const started = { '00400244': { Value: ['20240131'] }, '00400245': { Value: ['0930'] } }
  expect(extractSeriesDate(started)).toBe(new Date(2024, 0, 31, 9, 30).getTime())
})
