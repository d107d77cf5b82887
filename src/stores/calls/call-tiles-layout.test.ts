/*
 * Checks calculateCallTilesLayout on exact places in small grids, on scrolling rows where room is
 * short and on gapless cover for large counts, with rounded strings so that thirds such as 333.33
 * compare as text.
 */
import { expect, it } from 'vitest'
import { calculateCallTilesLayout } from './call-tiles-layout'

/** "left,top widthxheight" of each tile. */
const describeTiles = (width: number, height: number, count: number) =>
  calculateCallTilesLayout(width, height, count).tiles.map(
    tile => `${Math.round(tile.left)},${Math.round(tile.top)} ${Math.round(tile.width)}x${Math.round(tile.height)}`,
  )

// Five tiles in 1600 x 900 leave one of 2 x 3 cells empty, so the columns hold three and two.
it.each<[width: number, height: number, count: number, tiles: string[]]>([
  [0, 720, 1, []],
  [1280, 0, 1, []],
  [1280, 720, 0, []],
  [1280, 720, 1, ['0,0 1280x720']],
  [1600, 400, 2, ['0,0 800x400', '800,0 800x400']],
  [1600, 900, 3, ['0,0 800x450', '0,450 800x450', '800,0 800x900']],
  [1600, 900, 4, ['0,0 800x450', '800,0 800x450', '0,450 800x450', '800,450 800x450']],
  [1600, 900, 5, ['0,0 800x300', '0,300 800x300', '0,600 800x300', '800,0 800x450', '800,450 800x450']],
  [900, 1000, 3, ['0,0 900x333', '0,333 900x333', '0,667 900x333']],
])('in %i x %i, %i tiles stand at %j', (width, height, count, tiles) => {
  expect(describeTiles(width, height, count)).toEqual(tiles)
})

it('where they don’t fit, rows of the smallest height scroll, the last one stretched', () => {
  // There is room for 2 x 2 tiles of 160 x 90; seven take four rows, 4 * 90 = 360.
  expect(calculateCallTilesLayout(400, 200, 7).height).toBe(360)
  expect(describeTiles(400, 200, 7).slice(-2)).toEqual(['200,180 200x90', '0,270 400x90'])
  expect(calculateCallTilesLayout(320, 320, 21).height).toBe(990)
})

it('there is a place for each tile, however many and however narrow', () => {
  // No grid has 57 to 59 cells, so 57 tiles take one of 60; 226 exceeds the 225 candidates and
  // gets rows.
  for (const count of [57, 67, 85, 211, 222, 225, 226, 400]) {
    const { tiles, height } = calculateCallTilesLayout(8000, 8000, count)
    expect(tiles).toHaveLength(count)
    expect(tiles.reduce((area, tile) => area + tile.width * tile.height, 0) / (8000 * height)).toBeCloseTo(1)
  }
  expect(calculateCallTilesLayout(100, 500, 3).tiles).toHaveLength(3)
})
