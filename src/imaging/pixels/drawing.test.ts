/*
 * Checks that turnRows swaps rows in place, two pixels to each, and leaves a middle or single row
 * alone.
 */
import { expect, it } from 'vitest'
import { turnRows } from './drawing'

it.each([
  ['an even number of rows', [1, 2, 3, 4, 5, 6, 7, 8], [7, 8, 5, 6, 3, 4, 1, 2]],
  ['an odd one', [1, 2, 3, 4, 5, 6], [5, 6, 3, 4, 1, 2]],
  ['a single row', [1, 2], [1, 2]],
])('turns pictures with %s upside down', (_, pixels, turned) => {
  const rows = Uint32Array.from(pixels)
  turnRows(rows, 2)
  expect([...rows]).toEqual(turned)
})
