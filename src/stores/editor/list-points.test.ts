/*
 * Compares whole rows of points, above all where a way of counting ends: 26 turns to 27 letters,
 * while 0 and 4000 fall back to digits.
 */
import { expect, test } from 'vitest'
import { writePoint } from './list-points'

test.each([
  ['decimal', [-1, 0, 7, 100], '-1. 0. 7. 100.'],
  ['decimal-leading-zero', [7, 12], '07. 12.'],
  ['lower-alpha', [0, 1, 26, 27, 703], '0. a. z. aa. aaa.'],
  ['upper-latin', [2], 'B.'],
  ['upper-roman', [0, 4, 8, 49, 1994, 4000], '0. IV. VIII. XLIX. MCMXCIV. 4000.'],
  ['lower-greek', [2, 24, 25], 'β. ω. αα.'],
  ['disc', [3], '•'],
  ['none', [3], ''],
])('points of %s are %j', (type, values, expected) => {
  expect(values.map(value => writePoint(type, value)).join(' ')).toBe(expected)
})
