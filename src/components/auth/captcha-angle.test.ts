/*
 * Checks slider positions against their answers, both ends and the middle included; Object.is also
 * tells -0 from 0.
 */
import { expect, it } from 'vitest'
import { getCaptchaAnswer } from './captcha-angle'

it.each([
  [6, 330],
  [-6, 30],
  [36, 180],
  [-36, 180],
  [0, 0],
])('at position %i the picture came turned by %i degrees', (position, answer) => {
  expect(Object.is(getCaptchaAnswer(position), answer)).toBe(true)
})
