/*
 * Checks which letters stand at the four edges, from direction cosines or from the letters in the
 * file. First the sides to which rows and columns lead are read, then they are matched with the
 * directions of the screen.
 */
import { expect, test } from 'vitest'
import { findSides, readImageSides } from './orientation'

const PLAIN = [
  [1, 0],
  [0, 1],
] as const

// In the tilted case the largest parts count: 0.98 along the first axis gives L, -0.96 along the
// third gives F, and the other two edges get their opposites.
test.each([
  ['axial', [1, 0, 0, 0, 1, 0], '', 'A L P R'],
  ['feet first, seen from above', [-1, 0, 0, 0, 1, 0], '', 'A R P L'],
  ['sagittal', [0, 1, 0, 0, 0, -1], '', 'H P F A'],
  ['coronal, tilted', [0.98, 0.17, 0.05, 0, 0.26, -0.96], '', 'H L F R'],
  ['radiograph', [], 'L\\F', 'H L F R'],
  ['radiograph with more letters', [], 'PL\\FR', 'H P F A'],
])('%s', (_, cosines, patientOrientation, expected) => {
  const { top, right, bottom, left } = findSides(readImageSides(cosines, patientOrientation)!, ...PLAIN)
  expect([top, right, bottom, left].join(' ')).toBe(expected)
})

// In turn: nothing at all, rows without columns, directions without length beside a single letter,
// and letters that have no opposite.
test.each([
  [[], ''],
  [[1, 0, 0], ''],
  [[0, 0, 0, 0, 0, 0], 'L'],
  [[], 'X\\Y'],
])('nothing is claimed of %j, %j', (cosines, patientOrientation) => {
  expect(readImageSides(cosines, patientOrientation)).toBeNull()
})

test('the letters stay with the patient when the image is turned or mirrored', () => {
  const axial = readImageSides([1, 0, 0, 0, 1, 0], '')!
  // A quarter turn to the right: what was at the bottom is at the left now.
  expect(findSides(axial, [0, -1], [1, 0])).toEqual({ top: 'R', right: 'A', bottom: 'L', left: 'P' })
  // Mirrored from left to right, only R and L change places.
  expect(findSides(axial, [-1, 0], [0, 1])).toEqual({ top: 'A', right: 'R', bottom: 'P', left: 'L' })
})
