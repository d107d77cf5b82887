/*
 * Checks the size and the cell corners that layOutPictures works out for pictures of 100 by 50.
 */
import { expect, it } from 'vitest'
import { layOutPictures } from './combined-screenshot'

// The gap is 12, so three columns take 3 * 112 - 12 = 324. From right to left, a lone last picture
// stands at the right.
it.each([
  ['three of six tiles', 1 as const, 3, 3, 324, 50, ['0 0', '112 0', '224 0']],
  ['four tiles', 1 as const, 4, 2, 212, 112, ['0 0', '112 0', '0 62', '112 62']],
  ['one tile of two', 1 as const, 1, 2, 100, 50, ['0 0']],
  ['three tiles that stand from right to left', -1 as const, 3, 2, 212, 112, ['112 0', '0 0', '112 62']],
])('%s make one picture', (_, direction, count, cols, width, height, cells) => {
  const layout = layOutPictures(count, cols, { width: 100, height: 50 }, direction)
  expect(layout).toMatchObject({ width, height })
  expect(layout.cells.map(({ x, y }) => `${x} ${y}`)).toEqual(cells)
})
