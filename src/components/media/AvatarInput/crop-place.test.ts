/*
 * Pins down the limits for moving and zooming a picture behind the circle, including the exact
 * borders.
 */
import { expect, it } from 'vitest'
import { getFirstZoom, isZoomPossible, keepInReach } from './crop-place'

const shown = { width: 400, height: 200 }

it.each([
  [{ x: 50, y: -60 }, 1, { x: 50, y: -60 }],
  [{ x: 500, y: -500 }, 1, { x: 200, y: -100 }],
  [{ x: 500, y: -500 }, 2, { x: 400, y: -200 }],
])('a picture moved to %j at zoom %d stays at %j', (place, zoom, expected) => {
  expect(keepInReach(place, zoom, shown)).toEqual(expected)
})

// The longer side counts: 0.15 x 400 is 60, just half the circle, while 0.14 gives 56.
it.each([
  [0.15, true],
  [0.14, false],
])('zoom %d is possible: %s', (zoom, expected) => expect(isZoomPossible(zoom, shown)).toBe(expected))

// 180 / 360 is 0.5; 180 / 100 would be 1.8 and is held at 1.
it.each([
  [{ width: 360, height: 720 }, 0.5],
  [{ width: 400, height: 100 }, 1],
])('a picture of %j is shown at zoom %d first', (size, zoom) => expect(getFirstZoom(size)).toBe(zoom))
