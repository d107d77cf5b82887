/*
 * Checks the arithmetic between pixels, values and handle places, mainly at the ends of the scale
 * and on vertical sliders, where the maximum is at the top unless reversed.
 */
import { expect, it } from 'vitest'
import { handlePosition, valueAfterKey, valueAt } from './slider-scale'

const percent = { min: 0, max: 100 }
const frames = { min: 1, max: 60, isVertical: true }
const reversed = { ...frames, verticalReverseValue: true }

// At the top of the vertical scale the offset 0 first gives 1, which is turned into 1 + (60 - 1) =
// 60. A track of length 0 leads to 0 / 0, and the NaN falls back to the minimum.
it.each([
  ['a quarter of the way', 50, 200, percent, 25],
  ['before the start', -30, 200, percent, 0],
  ['after the end', 900, 200, percent, 100],
  ['at the top', 0, 120, frames, 60],
  ['at the top of a reversed one', 0, 120, reversed, 1],
  ['on a track that is not laid out', 0, 0, percent, 0],
])('a press %s sets the value', (_, offset, length, scale, value) => {
  expect(valueAt(offset, length, scale)).toBe(value)
})

it('puts the handle where the value was pressed', () => {
  expect([handlePosition(60, frames), handlePosition(60, reversed), handlePosition(25, percent)]).toEqual([0, 1, 0.25])
})

// A page leap on 0 to 100 is 10, so PageDown from 5 reaches -5 and is held at 0.
it.each([
  ['ArrowUp', 5, frames, 6],
  ['ArrowUp', 5, reversed, 4],
  ['PageDown', 5, percent, 0],
  ['End', 5, percent, 100],
  ['a', 5, percent, null],
])('the key %s moves %d', (key, value, scale, next) => expect(valueAfterKey(key, value, scale)).toBe(next))
