/*
 * Checks where the first row of file tiles in a quoted message ends, measured from the top of the
 * quote.
 */
import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'
import { expect, it } from 'vitest'
import { findFirstTilesEnd } from './first-tiles'

/**
 * Gives an element a fixed place, so the result does not depend on any real layout.
 */
const place = (element: Element, top: number, bottom: number) =>
  Object.assign(element, { getBoundingClientRect: () => ({ top, bottom }) })

it.each([
  ['no files', [], 0],
  [
    'two rows of them',
    [
      [60, 210],
      [60, 180],
      [215, 365],
    ],
    160,
  ],
])('the first row of a message with %s ends there', (_, tiles, end) => {
  // The quote starts at 50. The tiles at 60 belong to the first row, the one at 215 starts below
  // 210 and does not. The lower end of the row is 210, hence 210 - 50 = 160.
  const quoted = place(document.createElement('article'), 50, 400)
  for (const [top, bottom] of tiles) {
    const tile = document.createElement('span')
    tile.className = FILE_PREVIEW_CLASS
    quoted.append(place(tile, top, bottom))
  }
  expect(findFirstTilesEnd(quoted)).toBe(end)
})
