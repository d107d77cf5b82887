import { SEGMENTATION_HEIGHT, SEGMENTATION_WIDTH } from './messages'

export const PIXELS = SEGMENTATION_WIDTH * SEGMENTATION_HEIGHT

/** The model wants the colours in planes, from -1 to 1. */
export function fillInput(input: Float32Array, rgba: Uint8ClampedArray) {
  for (let pixel = 0; pixel < PIXELS; pixel++) {
    for (let plane = 0; plane < 3; plane++) {
      input[plane * PIXELS + pixel] = (rgba[pixel * 4 + plane] * 2) / 255 - 1
    }
  }
}

/** Probabilities as bytes; what is out of range counts as certain. */
export function toMaskBytes(output: Float32Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(PIXELS)
  for (let i = 0; i < PIXELS; i++) bytes[i] = output[i] <= 0 ? 0 : output[i] >= 1 ? 255 : output[i] * 255 + 0.5
  return bytes
}

type Device = Pick<Navigator, 'userAgent' | 'platform' | 'maxTouchPoints'> & { hardwareConcurrency?: number }

const MOST_THREADS = 4

/** Tablets may present themselves as desktops; their screens give them away. */
export function countThreads({ userAgent, platform, maxTouchPoints, hardwareConcurrency }: Device): number {
  const isApplePhone = /iPad|iPhone|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1)
  return isApplePhone ? 1 : Math.min(hardwareConcurrency || MOST_THREADS, MOST_THREADS)
}
