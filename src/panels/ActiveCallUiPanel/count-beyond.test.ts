/*
 * Checks the count of tiles beyond either edge with plain objects in place of a scrolled element,
 * as countBeyond reads nothing but six sizes.
 */
import { expect, it } from 'vitest'
import { countBeyond } from './count-beyond'

const column = (scrollTop: number, clientHeight: number, count: number) => ({
  ...{ scrollTop, clientHeight, scrollHeight: Math.max(count * 90, clientHeight) },
  ...{ scrollLeft: 0, clientWidth: 160, scrollWidth: 160 },
})
/** From right to left, whatever is scrolled counts below zero. */
const row = (scrollLeft: number, clientWidth: number, count: number) => ({
  ...{ scrollLeft, clientWidth, scrollWidth: Math.max(count * 160, clientWidth) },
  ...{ scrollTop: 0, clientHeight: 90, scrollHeight: 90 },
})

// Of four tiles in 360 pixels, 320 show 3.56, which rounds to 4 and leaves none beyond; 280 show
// 3.11, which rounds to 3 and leaves one.
it.each([
  ['all fit', column(0, 720, 4), 4, [0, 0]],
  ['the last is cut, but can be seen', column(0, 320, 4), 4, [0, 0]],
  ['only a rim of the last can be seen', column(0, 280, 4), 4, [0, 1]],
  ['in the middle', column(180, 180, 6), 6, [2, 2]],
  ['at the end of a row', row(-240, 400, 4), 4, [2, 0]],
  ['not drawn yet', { ...row(0, 0, 0), clientHeight: 0, scrollHeight: 0 }, 4, [0, 0]],
])('who is beyond the edges of the strip is counted: %s', (_, list, count, expected) => {
  const { before, after } = countBeyond(list, count)
  expect([before, after]).toEqual(expected)
})
