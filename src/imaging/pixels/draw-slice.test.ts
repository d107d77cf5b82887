/*
 * Checks the pictures that drawSlice makes of tiny images, written as DICOM files and parsed
 * again. The rows vary window, byte order, frames, colours and pixel shape, and end with images
 * for which null is expected.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, SYNTAX, writeDicom } from '../files/test-dicom'
import { drawSlice } from './draw-slice'

/**
 * An image of 2 x 2 pixels. `more` comes last, so it can replace what stands before it, such as
 * the kind of colours.
 */
const grey = (bits: number, value: Uint8Array, more: DicomElements = {}): DicomElements => ({
  x00280002: ['US', [1]],
  [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
  x00280010: ['US', [2]],
  x00280011: ['US', [2]],
  x00280100: ['US', [bits]],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', value],
  ...more,
})
const words = (...values: number[]) => new Uint8Array(Int16Array.from(values).buffer)
/**
 * The stored values are first shifted by -1000, then shown from 40 - 200 = -160 to 40 + 200 = 240.
 * So 840 becomes -160 and black, 1040 becomes 40 and 128, and 1240 becomes 240 and white.
 */
const WINDOW: DicomElements = {
  x00281050: ['DS', '40'],
  x00281051: ['DS', '400'],
  x00281052: ['DS', '-1000'],
  x00281053: ['DS', '1'],
}
const COLOURED: DicomElements = {
  x00280002: ['US', [3]],
  [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'RGB'],
}

// Without a window, the lowest and highest values become black and white. The middle one of two
// frames is the second. Pixels of 1 by 0.5 double the rows, so four pixels become eight. Where
// 99999 frames are claimed, the bytes hold just one, and that is drawn. An image of a single value
// has no span to stretch, yet 255 must stay white and 0 black. The one that is too short has 4
// bytes where 2 x 2 pixels of 16 bits need 8.
test.each<[string, DicomElements, string | undefined, number[] | undefined]>([
  ['in its window', grey(16, words(0, 840, 1040, 1240), WINDOW), undefined, [0, 0, 128, 255]],
  [
    'without a window',
    grey(16, words(-100, 0, 100, 0), { [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [1]] }),
    undefined,
    [0, 127, 255, 127],
  ],
  [
    'where black is white',
    grey(8, Uint8Array.of(0, 0, 0, 9), { [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME1'] }),
    undefined,
    [255, 255, 255, 0],
  ],
  ['with the large end first', grey(16, Uint8Array.of(0, 0, 0, 1, 0, 2, 0, 2)), SYNTAX.bigEndian, [0, 128, 255, 255]],
  [
    'the middle one of several',
    grey(8, Uint8Array.of(0, 0, 0, 0, 1, 0, 0, 0), { [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', '2'] }),
    undefined,
    [255, 0, 0, 0],
  ],
  ['in colours', grey(8, Uint8Array.of(7, 0, 0, 8, 0, 0, 9, 0, 0, 10, 0, 0), COLOURED), undefined, [7, 8, 9, 10]],
  [
    'by planes',
    grey(8, Uint8Array.of(7, 8, 9, 10, 0, 0, 0, 0, 0, 0, 0, 0), { ...COLOURED, x00280006: ['US', [1]] }),
    undefined,
    [7, 8, 9, 10],
  ],
  [
    'with pixels twice as tall as wide',
    grey(8, Uint8Array.of(0, 5, 5, 0), { x00280030: ['DS', '1\\0.5'] }),
    undefined,
    [0, 255, 0, 255, 255, 0, 255, 0],
  ],
  [
    'that claims frames without end',
    grey(8, Uint8Array.of(0, 5, 5, 0), { [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', '99999'] }),
    undefined,
    [0, 255, 255, 0],
  ],
  ['all white', grey(8, Uint8Array.of(255, 255, 255, 255)), undefined, [255, 255, 255, 255]],
  ['all black', grey(8, Uint8Array.of(0, 0, 0, 0)), undefined, [0, 0, 0, 0]],
  ['that has its bytes in other places', grey(8, Uint8Array.of(0, 5, 5, 0)), SYNTAX.bigEndian, undefined],
  ['that is too short', grey(16, words(1, 2)), undefined, undefined],
])('an image %s', async (_, elements, syntax, reds) => {
  const picture = drawSlice(await parseDicomFile(writeDicom(elements, syntax)), 300)
  // A picture has four bytes for each pixel, and the first of them is red. Rows with `undefined`
  // expect null instead of a picture.
  expect(picture && Array.from(picture.pixels.filter((_, i) => i % 4 === 0))).toEqual(reds ?? null)
})
