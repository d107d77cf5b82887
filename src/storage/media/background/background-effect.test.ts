/*
 * Checks the numbers behind the background without drawing: blur sizes by picture height, kernel
 * weights and the stretch of a film.
 */
import { expect, it } from 'vitest'
import { getCoverScale } from './background-effect'
import { createGaussianKernel, resolveBlurParams } from './blur-kernel'

// In each row kernelRadius times blurSize is height / 31.25: 720 gives 6 * 3.84 = 23.04.
it.each([
  [60, 1, 1.92],
  [144, 1, 4.608],
  [360, 3, 3.84],
  [540, 4, 4.32],
  [720, 6, 3.84],
  [1080, 9, 3.84],
  [2160, 15, 4.608],
])('a picture of %i rows is blurred by %i samples to each side', (height, kernelRadius, blurSize) => {
  const params = resolveBlurParams(height)
  expect(params).toMatchObject({ kernelRadius, sigma: kernelRadius })
  expect(params.blurSize).toBeCloseTo(blurSize)
})

it('a blur keeps the light of the picture', () => {
  const [middle, ...side] = createGaussianKernel(6, 6)
  expect(middle).toBeCloseTo(0.0921, 4)
  // The kernel holds the middle and one side only, so side weights count twice.
  expect(middle + 2 * side.reduce((sum, weight) => sum + weight)).toBeCloseTo(1)
  expect(() => createGaussianKernel(16, 1)).toThrow('0-15')
  expect(() => createGaussianKernel(1, 0)).toThrow('positive')
})

// 16:9 over 4:3 gives the ratio 4/3, which stretches x; the reverse gives 3/4, so y becomes 1 /
// (3/4).
it.each([
  [{ width: 1920, height: 1080 }, { width: 640, height: 480 }, [4 / 3, 1]],
  [{ width: 640, height: 480 }, { width: 1920, height: 1080 }, [1, 4 / 3]],
])('a film of %j covers a picture of %j', (film, picture, scale) => {
  getCoverScale(film, picture).forEach((value, i) => expect(value).toBeCloseTo(scale[i]))
})
