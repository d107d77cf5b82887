/*
 * Pins how date and time texts turn into timestamps, and which texts give null instead. Expected
 * moments are built in local time, so the results hold in whatever time zone the tests run.
 */
import { expect, test } from 'vitest'
import {
  getDateAndTimeTemporalValue,
  getDateAndTimeTimestampByValue,
  getDateTimestampByValue,
  getDateTimeTemporalValue,
  getTimeFieldsByValue,
  getTimeTimestampByValue,
} from './dicom-times'

/**
 * Takes the month from 1, unlike Date. Years below 100 would land in the 1900s, so expected values
 * must start at 100.
 */
const at = (...parts: [number, number, number, number?, number?, number?, number?]) =>
  new Date(parts[0], parts[1] - 1, ...(parts.slice(2) as [number])).getTime()

// Impossible days must give null, not roll over as Date does, which would turn 20230229 into 1
// March.
test.each([
  ['20240229', at(2024, 2, 29)],
  ['20230229', null],
  ['20241301', null],
  ['20240100', null],
  ['2024-02-29', null],
  [' 2024 02 29 ', at(2024, 2, 29)],
  ['00500101', null],
  ['01000101', at(100, 1, 1)],
  ['18991231', at(1899, 12, 31)],
  ['2024011', null],
  ['2024O101', null],
  ['', null],
])('the date "%s"', (text, timestamp) => {
  expect(getDateTimestampByValue(text)).toBe(timestamp)
})

// A fraction is cut, not rounded: .123999 gives 123 ms. "143" and "14:30:00" keep just the hour,
// while "7" fails.
test.each([
  ['1430', [14, 30, 0, 0]],
  ['143000.5', [14, 30, 0, 500]],
  ['143000.123999', [14, 30, 0, 123]],
  ['14:30:00', [14, 0, 0, 0]],
  ['07', [7, 0, 0, 0]],
  ['143', [14, 0, 0, 0]],
  [' 23 59 59 ', [23, 59, 59, 0]],
  ['24', null],
  ['1260', null],
  ['120060', null],
  ['7', null],
  ['120000.5x', null],
  ['', null],
])('the time "%s"', (text, fields) => {
  const found = getTimeFieldsByValue(text)
  expect(found && [found.hours, found.minutes, found.seconds, found.milliseconds]).toEqual(fields)
  // A time alone is placed on 1 January 2000; null fields expect a null timestamp.
  expect(getTimeTimestampByValue(text)).toBe(fields && at(2000, 1, 1, ...(fields as [number])))
})

// The offset does not shift the clock: 14:30 at +0100 stays 14:30 local.
test.each([
  ['20240229143000.25+0100', { timestamp: at(2024, 2, 29, 14, 30, 0, 250), showTime: true }],
  ['20240229', { timestamp: at(2024, 2, 29), showTime: false }],
  ['20240229-0500', { timestamp: at(2024, 2, 29), showTime: false }],
  ['202402', null],
  ['2024022925', null],
  ['', null],
])('the moment "%s"', (text, value) => {
  expect(getDateTimeTemporalValue(text)).toEqual(value)
})

// An empty time means midnight, but an invalid one such as "99" voids the date too.
test('a date with a time that is none has no moment', () => {
  expect(getDateAndTimeTimestampByValue('20240102', '')).toBe(at(2024, 1, 2))
  expect(getDateAndTimeTimestampByValue('20240102', '101112')).toBe(at(2024, 1, 2, 10, 11, 12))
  expect(getDateAndTimeTimestampByValue('20240102', '99')).toBeNull()
  expect(getDateAndTimeTemporalValue('20249902', '10')).toBeNull()
})
