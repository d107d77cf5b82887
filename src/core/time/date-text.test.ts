/*
 * Checks that only real dates in exactly the given format are read, that they are written back
 * correctly, and which format each language gets.
 */
import { expect, test } from 'vitest'
import { getDateLocaleFormat, readDate, writeDate } from './date-text'

// The Date constructor would turn year 99 into 1999 and roll 2023-02-29 over to 1 March; neither
// may happen.
test.each([
  ['2024-02-29', undefined, '29.02.2024'],
  ['0099-01-05', undefined, '05.01.0099'],
  ['31/12/1999', 'dd/MM/yyyy', '31.12.1999'],
  ['2023-02-29', undefined, null],
  ['2020-02-30', undefined, null],
  ['2020-00-10', undefined, null],
  ['2020-1-1', undefined, null],
  ['x2020-01-01', undefined, null],
  ['31-12-1999', 'dd.MM.yyyy', null],
  ['', undefined, null],
])('%s in %s is %s', (text, format, expected) => {
  const date = readDate(text, format)
  // A null from reading skips the writing and is compared as it stands.
  expect(date && writeDate(date, 'dd.MM.yyyy')).toBe(expected)
})

test('each language has its order; others write like German', () => {
  expect(['en', 'ja', 'de', 'xx'].map(getDateLocaleFormat)).toEqual([
    'dd/MM/yyyy',
    'yyyy/MM/dd',
    'dd.MM.yyyy',
    'dd.MM.yyyy',
  ])
})
