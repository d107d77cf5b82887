import { expect, test } from 'vitest'
import { getFontScale } from './ReportView'

test.each([
  [200, 1],
  [320, 1],
  [700, 1.175],
  [1080, 1.35],
  [2560, 1.35],
])('in a tile of %i px letters are %f times as large', (width, scale) => {
  expect(getFontScale(width)).toBeCloseTo(scale)
})
