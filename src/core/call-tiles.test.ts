/*
 * Checks where tiles stand for given rooms and counts, and that larger counts fill the area the
 * layout reports. The cases reach both ways of `calculateCallTilesLayout`: grids that fill the
 * room, and rows of least height.
 */
import { expect, it } from 'vitest'
import { calculateCallTilesLayout, type TileBox } from './call-tiles'

const write = ({ left, top, width, height }: TileBox) => [left, top, width, height].map(Math.round).join(' ')

// For 3 tiles in 1600 × 900, a 2 × 2 grid has one cell left over, so the last tile spans two: 800
// × 900 is 0.89 from 16:9, which counts as 1. Three side by side would be 1.19 off.
it.each([
  [1280, 720, 1, ['0 0 1280 720']],
  [1600, 400, 2, ['0 0 800 400', '800 0 800 400']],
  [1600, 900, 3, ['0 0 800 450', '0 450 800 450', '800 0 800 900']],
  [1600, 900, 5, ['0 0 800 300', '0 300 800 300', '0 600 800 300', '800 0 800 450', '800 450 800 450']],
  // Three wide ones are as good as two and a double one: the fewer cells win.
  [900, 1000, 3, ['0 0 900 333', '0 333 900 333', '0 667 900 333']],
  // Too little room: rows that scroll.
  [
    400,
    200,
    7,
    ['0 0 200 90', '200 0 200 90', '0 90 200 90', '200 90 200 90', '0 180 200 90', '200 180 200 90', '0 270 400 90'],
  ],
  [100, 500, 2, ['0 0 100 90', '0 90 100 90']],
  [0, 500, 2, []],
])('in %i × %i pixels %i tiles stand at %j', (width, height, count, boxes) => {
  expect(calculateCallTilesLayout(width, height, count).tiles.map(write)).toEqual(boxes)
})

it.each([7, 57, 67, 85, 211, 222, 225, 226, 300])('%i tiles cover all of a large screen, and none another', count => {
  // The height is the layout's own: 226 tiles exceed the largest grid of 15 × 15 and stand in 8
  // rows of 90 pixels, 720 in all.
  const { width, height, tiles } = calculateCallTilesLayout(5120, 2880, count)
  expect(tiles).toHaveLength(count)
  const covered = tiles.reduce((sum, tile) => sum + tile.width * tile.height, 0)
  expect(covered).toBeCloseTo(width * height, 3)
  const isWithin = ({ left, top, ...tile }: TileBox) =>
    left >= 0 && top >= 0 && left + tile.width <= width + 0.001 && top + tile.height <= height + 0.001
  expect(tiles.every(isWithin)).toBe(true)
})
