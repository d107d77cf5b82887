/*
 * Gives mendPlane planes with at most one thing wrong and checks that only what depends on it is
 * replaced. Every case lays its change over one plain plane, and expects that same plane back
 * under the repairs. The file behind it matters for the proportions of its pixels and its
 * ultrasound regions.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { type ImagePlane, mendPlane } from './image-plane'

const PLAIN: ImagePlane = {
  rowPixelSpacing: 0.5,
  columnPixelSpacing: 0.25,
  usingDefaultValues: false,
  rowCosines: [1, 0, 0],
  columnCosines: [0, 1, 0],
  imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  imagePositionPatient: [-100, 0, 50],
}
/**
 * One region is enough for the plane's own 0.5 by 0.25 to be given up.
 */
const PARTS: DicomElements = { x00186011: ['SQ', [{ x00186024: ['US', [4]], x00186026: ['US', [7]] }]] }
const NOWHERE = { rowCosines: [1, 0, 0], columnCosines: [0, 1, 0], imageOrientationPatient: null }
/**
 * Each file below has the aspect ratio 2\1, so a pixel counts as 2 down and 1 across.
 */
const IN_PIXELS = { rowPixelSpacing: 2, columnPixelSpacing: 1, usingDefaultValues: true }

// Directions are judged by products: a row of zeros gives 0 with itself instead of 1, and two like
// directions give 1 with each other instead of 0. NaN fails the comparison with the farthest
// place.
test.each<[string, Partial<ImagePlane>, Partial<ImagePlane>, DicomElements?]>([
  ['what can be', {}, {}],
  ['no size', { rowPixelSpacing: 1, columnPixelSpacing: 1, usingDefaultValues: true }, IN_PIXELS],
  ['parts that each have a scale of their own', {}, IN_PIXELS, PARTS],
  ['a size of nothing', { rowPixelSpacing: 0 }, IN_PIXELS],
  ['pixels as large as the world', { rowPixelSpacing: 1e300, columnPixelSpacing: 1e300 }, IN_PIXELS],
  ['pixels like hairs', { rowPixelSpacing: 1000, columnPixelSpacing: 0.01 }, IN_PIXELS],
  ['rows that lead nowhere', { rowCosines: [0, 0, 0] }, NOWHERE],
  ['rows and columns that lead the same way', { columnCosines: [1, 0, 0] }, NOWHERE],
  ['a place outside the world', { imagePositionPatient: [1e300, 0, 0] }, { imagePositionPatient: null }],
  ['a place that is none', { imagePositionPatient: [Number.NaN, 0, 0] }, { imagePositionPatient: null }],
])('an image with %s', async (_, told, mended, elements) => {
  const dataset = await parseDicomFile(writeDicom({ x00280034: ['IS', '2\\1'], ...elements }))
  expect(mendPlane({ ...PLAIN, ...told }, dataset)).toEqual({ ...PLAIN, ...told, ...mended })
})
