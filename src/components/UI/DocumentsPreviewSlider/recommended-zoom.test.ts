/*
 * Covers pages too large, a highest and a widest page that differ, small pages that are not
 * enlarged, the lower limit, and no pages.
 */
import { expect, test } from 'vitest'
import { getRecommendedZoom } from './recommended-zoom'

test.each([
  [[{ height: 1000, width: 1500 }], 0.8],
  [
    [
      { height: 1000, width: 200 },
      { height: 100, width: 1500 },
    ],
    0.8,
  ],
  [[{ height: 300, width: 300 }], 1],
  [[{ height: 90000, width: 10 }], 0.1],
  [[], 1],
])('pages %j are shown at %d in a window of 800 × 1200', (pages, zoom) => {
  expect(getRecommendedZoom(pages, 800, 1200)).toBe(zoom)
})
