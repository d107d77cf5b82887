/*
 * Pins how sources are spread over tiles when a layout, a move or a removal changes them. Both
 * sides of most comparisons are short strings that read() turns into Tiles, so a failing case
 * shows the real tile names.
 */
import { expect, it } from 'vitest'
import { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction as Action } from 'src/core/viewer/viewer-tools'
import { arrangeTiles, fillTiles, getTileGrid, keepSources, moveSource, type Tiles } from './tiles'

/**
 * Free tiles are filled along this order. After g arrangeTiles has nothing more to give, while
 * fillTiles wraps round to a.
 */
const ORDER = ['a', 'b', 'c', 'd', 'e', 'f', 'g']

/** "a.c*" is a in the first tile, nothing in the second, and c in the third, which is the active one. */
function read(text: string): Tiles {
  const names = Object.values(TileName)
  // One match is one tile, so its index picks the tile name.
  const tiles = text.match(/[a-z.]\*?/g) ?? []
  // Without a star findIndex gives -1 and active becomes undefined, so each string needs one.
  return {
    sources: Object.fromEntries(tiles.flatMap((tile, i) => (tile[0] === '.' ? [] : [[names[i], tile[0]]]))),
    active: names[tiles.findIndex(tile => tile.endsWith('*'))],
  }
}

it.each([
  ['free tiles take what follows', 'c*', 4, 'c*def'],
  ['nothing is left at the end', 'f*', 4, 'f*g'],
  ['free tiles between are filled from the last one shown on', 'a.c*', 4, 'adc*e'],
  ['an empty viewer stays empty', '.*', 2, '.*'],
  ['one tile keeps what is looked at', 'abc*d', 1, 'c*'],
  ['also when it is visible anyway', 'ab*', 1, 'b*'],
  ['what loses its tile goes to the first', 'abcde*f', 2, 'e*b'],
  ['an empty active tile takes nothing along', 'ab.*', 2, 'a*b'],
])('%s', (_, before, count, after) => {
  expect(arrangeTiles(read(before), count, ORDER)).toEqual(read(after))
})

it.each([
  ['a', 1, 'a*'],
  ['b', 4, 'b*cde'],
  ['g', 2, 'g*a'],
])('%s opens with %d tiles, none of which is empty', (first, count, after) => {
  expect(fillTiles(first, count, ORDER)).toEqual(read(after))
})

// The target becomes active even when nothing was moved into it, as in the last case.
it.each([
  ['into a free tile', 'a*b.', 0, 2, '.ba*'],
  ['onto another source, which takes its place', 'a*b', 0, 1, 'ba*'],
  ['from a free tile', 'a*.', 1, 0, '.*a'],
])('a source is moved %s', (_, before, from, to, after) => {
  const names = Object.values(TileName)
  expect(moveSource(read(before), names[from], names[to])).toEqual(read(after))
})

it('tiles lose the sources that are gone', () => {
  expect(keepSources(read('ab*a'), id => id !== 'a')).toEqual(read('.b*'))
})

// The limit itself still counts as narrow: at 1280 pixels six tiles stand in three rows of two, at
// 1281 in two rows of three.
it.each([
  [Action.LayoutOneTile, 2000, 1, 1],
  [Action.LayoutTwoTiles, 400, 1, 2],
  [Action.LayoutSixTiles, 1281, 2, 3],
  [Action.LayoutSixTiles, 1280, 3, 2],
] as const)('%s in %d pixels', (layout, width, rows, cols) => {
  expect(getTileGrid(layout, width)).toMatchObject({ rows, cols })
})
