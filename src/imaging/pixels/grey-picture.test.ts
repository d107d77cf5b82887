/*
 * Draws a tiny image with drawGrey under different placings and compares the greys row by row. The
 * helper also checks what holds for each picture: it is grey throughout, and opaque if it was
 * drawn.
 */
import { expect, it } from 'vitest'
import { drawGrey, type Placing } from './grey-picture'

/** Two columns and three rows. */
const IMAGE = { values: Int16Array.of(0, 100, 200, 300, 400, 500), columns: 2, rows: 3, isInverted: false }

/**
 * Gives one grey for each pixel, in rows, or false if nothing was drawn. The range up to 510
 * halves the values, so 100 becomes 50.
 */
function draw(width: number, height: number, placing: Placing, image: object = {}) {
  const data = new Uint8ClampedArray(width * height * 4)
  const isDrawn = drawGrey({ data, width, height }, { ...IMAGE, range: { lower: 0, upper: 510 }, ...image }, placing)
  // The array starts with zeros, so an opacity of 0 everywhere shows that a refused image has left
  // it untouched.
  expect(data.filter((_, i) => i % 4 === 3).every(alpha => alpha === (isDrawn ? 255 : 0))).toBe(true)
  const greys = Array.from({ length: width * height }, (_, i) => [...data.slice(i * 4, i * 4 + 3)])
  expect(greys.every(([red, green, blue]) => red === green && green === blue)).toBe(true)
  return (
    isDrawn && Array.from({ length: height }, (_, y) => greys.slice(y * width, (y + 1) * width).map(([grey]) => grey))
  )
}

const AS_IT_IS: Placing = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }

// In the smooth case two values are spread over four pixels, whose centres lie at shares 0, 0.25,
// 0.75 and 1 between 0 and 100. Halved, that is 0, 12.5, 37.5 and 50, which round to 0, 13, 38 and
// 50. In the window from 100 to 355, 0 is cut to black and 400 to white.
it.each([
  [
    'as it is',
    [2, 3],
    AS_IT_IS,
    {},
    [
      [0, 50],
      [100, 150],
      [200, 250],
    ],
  ],
  [
    'with black around it',
    [4, 3],
    { ...AS_IT_IS, e: 1 },
    {},
    [
      [0, 0, 50, 0],
      [0, 100, 150, 0],
      [0, 200, 250, 0],
    ],
  ],
  [
    'partly out of sight',
    [2, 2],
    { ...AS_IT_IS, e: -1, f: -1 },
    {},
    [
      [150, 0],
      [250, 0],
    ],
  ],
  [
    'mirrored',
    [2, 3],
    { ...AS_IT_IS, a: -1, e: 2 },
    {},
    [
      [50, 0],
      [150, 100],
      [250, 200],
    ],
  ],
  [
    'turned to the right',
    [3, 2],
    { a: 0, b: 1, c: -1, d: 0, e: 3, f: 0 },
    {},
    [
      [200, 100, 0],
      [250, 150, 50],
    ],
  ],
  ['smooth between its values', [4, 1], { ...AS_IT_IS, a: 2 }, {}, [[0, 13, 38, 50]]],
  ['inverted', [2, 1], AS_IT_IS, { isInverted: true }, [[255, 205]]],
  [
    'in a window',
    [2, 3],
    AS_IT_IS,
    { range: { lower: 100, upper: 355 } },
    [
      [0, 0],
      [100, 200],
      [255, 255],
    ],
  ],
  ['askew', [2, 3], { ...AS_IT_IS, b: 0.1, c: -0.1 }, {}, false],
])('draws an image %s', (_, [width, height], placing, image, expected) => {
  expect(draw(width, height, placing, image)).toEqual(expected)
})
