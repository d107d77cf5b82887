/*
 * Each row gives a typed text, a format and the masked result: digits run together, foreign or
 * doubled separators, one digit too many, and no digit at all.
 */
import { expect, test } from 'vitest'
import { maskDate } from './mask-date'

test.each([
  ['02', 'dd.MM.yyyy', '02.'],
  ['02.1', 'dd.MM.yyyy', '02.1'],
  ['02111961', 'dd.MM.yyyy', '02.11.1961'],
  ['2.', 'dd.MM.yyyy', '02.'],
  ['02..', 'dd.MM.yyyy', '02.'],
  ['2/1/1961', 'dd.MM.yyyy', '02.01.1961'],
  ['02.11.19612', 'dd.MM.yyyy', '02.11.1961'],
  ['19611102', 'yyyy/MM/dd', '1961/11/02'],
  ['x', 'dd/MM/yyyy', ''],
])('%s in %s is %s', (typed, format, expected) => expect(maskDate(typed, format)).toBe(expected))

// The same "02" becomes "02." when it is not being erased.
test('a separator can be erased', () => expect(maskDate('02', 'dd.MM.yyyy', true)).toBe('02'))
