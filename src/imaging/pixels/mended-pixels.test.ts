/*
 * Checks `readPixels` with a decoder that counts how it is called and with a Cornerstone that is
 * replaced. The replacement hands back the scalar data and the two ends of the window as they came
 * in, so the tests can read both off the image. Files are written from a few elements and parsed
 * again, so the rules for bits, scale and padding get a real dataset.
 */
import type { Types } from '@cornerstonejs/core'
import { expect, test, vi } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { readPixels } from './mended-pixels'

vi.mock('@cornerstonejs/core', () => ({
  utilities: {
    VoxelManager: { createImageVoxelManager: ({ scalarData }: { scalarData: unknown }) => ({ scalarData }) },
    windowLevel: { toWindowLevel: (lower: number, upper: number) => ({ lower, upper }) },
  },
}))

const GREY: DicomElements = {
  x00280100: ['US', [16]],
  x00280101: ['US', [12]],
  x00280102: ['US', [11]],
  [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [0]],
  x00281052: ['DS', '-1000'],
  x00281053: ['DS', '1'],
}

/** As Cornerstone decodes pixels. */
const decode = (stored: number[]) => async (isScaled: boolean) => {
  // With the -1000 of `GREY`, a stored 500 comes out as -500 when scaling is asked for, and as 500
  // when it isn't.
  const pixels = Float32Array.from(stored, pixel => (isScaled ? pixel - 1000 : pixel))
  const ends = { minPixelValue: Math.min(...pixels), maxPixelValue: Math.max(...pixels) }
  const image = { ...ends, preScale: { scaled: isScaled }, imageFrame: {}, getPixelData: () => pixels }
  return image as unknown as Types.IImage
}

// In the second case the header alone gives the shift away, so the only decoding is unscaled. In
// the third, 0x5000 lies above the 12 stored bits: the scaled 19980 is out of range, which costs a
// second decoding, and the low bits give 500 again.
test.each<[string, DicomElements, number, boolean[], number]>([
  ['as usual', GREY, 500, [true], -500],
  ['in the higher bits', { ...GREY, x00280102: ['US', [15]] }, 500 << 4, [false], -500],
  ['beside others that only the pixels tell of', GREY, 0x5000 + 500, [true, false], -500],
])('an image whose values stand %s is decoded as few times as can be', async (_, elements, pixel, decoded, value) => {
  const read = vi.fn(decode([pixel]))
  const image = await readPixels(await parseDicomFile(writeDicom(elements)), read)
  expect(read.mock.calls.flat()).toEqual(decoded)
  // An image that was right at once keeps its own pixels and has no voxel manager here, so its
  // highest value stands in.
  const { scalarData } = (image.voxelManager ?? {}) as { scalarData?: Float32Array }
  expect(scalarData?.[0] ?? image.maxPixelValue).toBe(value)
})

// Twelve bits hold 0 to 4095, which with the -1000 makes -1000 to 3095. That range is taken when
// measuring finds no two different values, be they equal or all padding (9 here).
test.each([
  ['of different values shows them all', [500, 700], [-500, -300]],
  ['of which some values are unknown shows the others', [Number.NaN, 500, 700], [-500, -300]],
  ['that is even shows how light it is among all that there could be', [0, 0], [-1000, 3095]],
  ['of nothing but padding is not drawn with an endless range', [9, 9], [-1000, 3095]],
])('without a window, an image %s', async (_, pixels, range) => {
  const elements: DicomElements = { ...GREY, x00280120: ['US', [9]] }
  const image = await readPixels(await parseDicomFile(writeDicom(elements)), decode(pixels))
  expect(image).toMatchObject({ lower: range[0], upper: range[1] })
})

// The difference of the ends is infinite here, so the window is measured anew, and measuring skips
// both infinities.
test('a map that is endless somewhere, as after a division by nothing, shows all else', async () => {
  const elements: DicomElements = { ...GREY, [DICOM_TAGS.FLOAT_PIXEL_DATA]: ['OF', new Uint8Array(4)] }
  const pixels = [Number.POSITIVE_INFINITY, 500, 700, Number.NEGATIVE_INFINITY]
  const image = await readPixels(await parseDicomFile(writeDicom(elements)), decode(pixels))
  expect(image).toMatchObject({ lower: -500, upper: -300 })
})
