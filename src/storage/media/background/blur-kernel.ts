/** The blur is drawn at a third of the picture's width and height. */
export const BLUR_DOWNSCALE = 3
const REFERENCE_HEIGHT = 500
const BASE_RADIUS = 4
const BASE_SPREAD = 4
const MIN_RADIUS = 1
const MAX_RADIUS = 15

export type BlurParams = {
  kernelRadius: number
  /** The distance between two samples, in pixels of the smaller picture that is blurred. */
  blurSize: number
  sigma: number
}

/** The blur looks alike at each height of the picture, and costs the same for the largest. */
export function resolveBlurParams(height: number): BlurParams {
  const scale = height / REFERENCE_HEIGHT
  const kernelRadius = Math.min(Math.max(Math.round(BASE_RADIUS * scale), MIN_RADIUS), MAX_RADIUS)
  return { kernelRadius, blurSize: (BASE_RADIUS * BASE_SPREAD * scale) / kernelRadius, sigma: kernelRadius }
}

/** The middle and one side of a bell curve; with the other side it sums to 1. */
export function createGaussianKernel(radius: number, sigma: number): Float32Array {
  if (radius < 0 || radius > MAX_RADIUS) throw new Error('Radius should be in range 0-15')
  if (sigma <= 0) throw new Error('Sigma should be positive number')
  const weights = Float32Array.from({ length: radius + 1 }, (_, k) => Math.exp(-(k ** 2) / (2 * sigma ** 2)))
  const total = weights.reduce((sum, weight, k) => sum + (k ? 2 : 1) * weight, 0)
  return weights.map(weight => weight / total)
}
