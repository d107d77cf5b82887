/*
 * Checks the conversions around the model and the choice of the thread count with small worked
 * values.
 */
import { expect, it } from 'vitest'
import { countThreads, fillInput, PIXELS, toMaskBytes } from './model-values'

it('probabilities become bytes', () => {
  const output = new Float32Array(PIXELS)
  // 0.5 gives 127.5 + 0.5 = 128; 0.001 gives 0.755, which the byte array cuts to 0.
  output.set([1, 0.5, 0.001, -2, 7])
  expect([...toMaskBytes(output).subarray(0, 6)]).toEqual([255, 128, 0, 0, 255, 0])
})

it('colours stand in planes, from -1 to 1', () => {
  const rgba = new Uint8ClampedArray(PIXELS * 4)
  // Offset 4 is the second pixel, hence index 1 in each plane; 51 becomes 102 / 255 - 1 = -0.6.
  rgba.set([255, 0, 51, 255], 4)
  const input = new Float32Array(PIXELS * 3)
  fillInput(input, rgba)
  const second = [0, 1, 2].map(plane => input[plane * PIXELS + 1])
  expect(second.map(value => value.toFixed(2))).toEqual(['1.00', '-1.00', '-0.60'])
})

const DESKTOP = { userAgent: 'Chrome', platform: 'Linux x86_64', maxTouchPoints: 0 }

it.each([
  [{ ...DESKTOP, hardwareConcurrency: 16 }, 4],
  [{ ...DESKTOP, hardwareConcurrency: 2 }, 2],
  [DESKTOP, 4],
  [{ userAgent: 'Macintosh', platform: 'MacIntel', maxTouchPoints: 5, hardwareConcurrency: 8 }, 1],
  [{ userAgent: 'iPhone', platform: 'iPhone', maxTouchPoints: 5, hardwareConcurrency: 6 }, 1],
])('%j computes with %i threads', (device, threads) => expect(countThreads(device)).toBe(threads))
