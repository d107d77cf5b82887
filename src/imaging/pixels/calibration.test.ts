/*
 * Checks how large a pixel is reckoned to be in the patient, and by which type that is told. Each
 * row lays its elements over the same X-ray, and later ones replace earlier ones of the same tag.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { computeCalibration } from './calibration'

/** By its distances, a pixel would be 0.18 mm. */
const X_RAY: DicomElements = {
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.1.1'],
  [DICOM_TAGS.PIXEL_SPACING]: ['DS', '0.15\\0.15'],
  x00181110: ['DS', '1000'],
  x00181111: ['DS', '900'],
}
/**
 * With the distances of X_RAY this gives 0.2 * 900 / 1000 = 0.18 mm.
 */
const detector: DicomElements = { x00181164: ['DS', '0.2\\0.2'] }
const onDetector: DicomElements = { [DICOM_TAGS.PIXEL_SPACING]: ['DS', '0.2\\0.2'] }

// In the last row the distance of 0 counts as unknown, so nothing can be reckoned back from the
// detector and its 0.2 mm remains.
test.each<[string, DicomElements, number, string]>([
  ['something of a known size beside it', { ...detector, x00280a02: ['CS', 'FIDUCIAL'] }, 0.15, 'Calibrated'],
  ['what its device has reckoned, also without its detector', { x00280a02: ['CS', 'GEOMETRY'] }, 0.15, 'ERMF'],
  ['its distances', detector, 0.18, 'ERMF'],
  [
    'its detector alone, where a distance is unknown',
    { ...detector, ...onDetector, x00181111: ['DS', '0'] },
    0.2,
    'Proj',
  ],
])('an X-ray is measured by %s', async (_, elements, size, type) => {
  const dataset = await parseDicomFile(writeDicom({ ...X_RAY, ...elements }))
  // Sizes that come from a division are seldom exact in floating point.
  const pixel = expect.closeTo(size, 9)
  expect(computeCalibration(dataset)).toEqual({ rowPixelSpacing: pixel, columnPixelSpacing: pixel, type })
})
