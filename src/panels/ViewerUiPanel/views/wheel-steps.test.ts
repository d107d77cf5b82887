/*
 * Feeds the moves of a case into one WheelSteps in order, since what is left of one move counts
 * for the next.
 */
import { expect, test } from 'vitest'
import { WheelSteps } from './wheel-steps'

test.each([
  ['a wheel, by one image a notch', 0, [100, 100, -100, 300], [1, 1, -1, 3]],
  ['a wheel that turns by less', 0, [80, -80], [1, -1]],
  ['a wheel that counts lines', 1, [3, -3], [1, -1]],
  ['a touchpad, whose small moves add up', 0, [30, 30, 30, -30, 30, 30], [0, 0, 1, 0, 0, 0]],
])('%s', (_, deltaMode, moves, expected) => {
  const wheel = new WheelSteps()
  // After a step, -30 gives Math.trunc(-0.5), which is -0; toEqual tells that from 0.
  expect(moves.map(deltaY => wheel.add({ deltaY, deltaMode }) || 0)).toEqual(expected)
})
