/*
 * Sets ranges with ends in text or within tiles and compares the text of what widenOverTiles
 * returns; null stands for a selection that needs no change.
 */
import { afterEach, expect, test } from 'vitest'
import { widenOverTiles } from './edge-selection'

const body = document.body.appendChild(document.createElement('div'))
const TILE = '<span class="tile"><i>name</i></span>'
body.innerHTML = `<p>before ${TILE} between ${TILE} after</p>`
const tiles = [...body.querySelectorAll('.tile')]
/**
 * The blanks around the tiles belong to these text nodes, so offset 3 in the first leaves "ore "
 * with its blank.
 */
const [before, between, after] = [...body.firstElementChild!.childNodes].filter(
  node => node.nodeType === Node.TEXT_NODE,
)

afterEach(() => getSelection()?.removeAllRanges())

const inTile = (i: number) => tiles[i].querySelector('i')!.firstChild!

test.each([
  ['from the text into a tile', before, 3, inTile(0), 2, 'ore name'],
  ['from a tile into the text', inTile(1), 2, after, 3, 'name af'],
  ['from one tile into another', inTile(0), 1, inTile(1), 1, 'name between name'],
  ['over text only', between, 1, between, 4, null],
  ['over a whole tile', before, 3, between, 3, null],
] as const)('a selection %s holds tiles whole', (_, start, from, end, to, expected) => {
  const range = document.createRange()
  range.setStart(start, from)
  range.setEnd(end, to)
  // For an unchanged selection the optional call gives undefined, which must become null to match
  // the table.
  expect(widenOverTiles(range, tiles)?.toString() ?? null).toBe(expected)
})
