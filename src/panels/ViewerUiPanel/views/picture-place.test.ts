/*
 * Checks that zooming and moving keep a picture within its tile. The picture is as wide as the
 * tile but lower, so the two directions have different room.
 */
import { expect, it } from 'vitest'
import { FITTING, movePicture, type Place, zoomPicture } from './picture-place'

const TILE = { width: 400, height: 300 }
const PICTURE = { width: 400, height: 200 }
const MIDDLE = { x: 0, y: 0 }

// At scale 2 the picture measures 800 by 400, which leaves (800 - 400) / 2 = 200 sideways and (400
// - 300) / 2 = 50 up and down. Hence y stops at -50 in the third row, not at -100.
it.each<[string, Place, number, { x: number; y: number }, Place]>([
  ['around the middle', FITTING, 2, MIDDLE, { scale: 2, x: 0, y: 0 }],
  ['around a point', { scale: 2, x: 0, y: 0 }, 2, { x: 100, y: 50 }, { scale: 4, x: -100, y: -50 }],
  ['without leaving the edge', FITTING, 2, { x: 200, y: 100 }, { scale: 2, x: -200, y: -50 }],
  ['back to its whole', { scale: 2, x: -200, y: -50 }, 0.1, { x: 50, y: 50 }, FITTING],
  ['only so far', { scale: 32, x: 0, y: 0 }, 2, MIDDLE, { scale: 32, x: 0, y: 0 }],
])('a picture grows %s', (_, place, factor, point, expected) => {
  expect(zoomPicture(place, factor, point, PICTURE, TILE)).toEqual(expected)
})

it.each([
  ['stays while it fits', 1, 50, 50, 0, 0],
  ['follows the pointer', 2, 50, 20, 50, 20],
  ['stops at its edge', 2, 900, -900, 200, -50],
])('a picture %s', (_, scale, x, y, toX, toY) => {
  expect(movePicture({ scale, ...MIDDLE }, { x, y }, PICTURE, TILE)).toEqual({ scale, x: toX, y: toY })
})
