/*
 * Checks that digits and signs are passed over until a letter or an invisible mark decides.
 */
import { expect, it } from 'vitest'
import { getTextDirection } from './reading-direction'

it.each([
  ['۲٫۵ - ۰ - ۵', 'ltr'],
  ['۲٫۵ میلی‌گرم', 'rtl'],
  ['2.5 mg ليوم', 'ltr'],
  ['‏2.5', 'rtl'],
])('a line begins where its first letter does: %s', (text, direction) => {
  expect(getTextDirection(text)).toBe(direction)
})
