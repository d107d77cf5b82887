/*
 * Writes a DICOM file with a single element for each case, parses it again and checks the rate
 * that readFrameRate finds, or its fallback.
 */
import { parseDicom } from 'dicom-parser'
import { expect, test } from 'vitest'
import { DICOM_TAGS } from '../files/dicom-tags'
import { writeDicom } from '../files/test-dicom'
import { readFrameRate } from './frame-rate'

const { FRAME_TIME, FRAME_TIME_VECTOR } = DICOM_TAGS
const FALLBACK = { fps: 2, isFallback: true }

// Times are in milliseconds: 40 gives 1000 / 40 = 25, and a vector counts by its mean. A time of 1
// is held at 60, while 60000 rounds to 0 images a second and falls back.
test.each([
  [{ [FRAME_TIME]: '40' }, { fps: 25, isFallback: false }],
  [{ [FRAME_TIME_VECTOR]: '33\\34\\33' }, { fps: 30, isFallback: false }],
  [{ [FRAME_TIME]: '1' }, { fps: 60, isFallback: false }],
  [{ [FRAME_TIME]: '0' }, FALLBACK],
  [{ [FRAME_TIME]: 'fast' }, FALLBACK],
  [{ [FRAME_TIME]: '-40' }, FALLBACK],
  [{ [FRAME_TIME]: '60000' }, FALLBACK],
  [{ [DICOM_TAGS.PATIENT_ID]: '40' }, FALLBACK],
])('%j', (times, rate) => {
  const elements = Object.entries(times).map(([tag, value]) => [tag, ['DS', value]] as const)
  expect(readFrameRate(parseDicom(writeDicom(Object.fromEntries(elements))))).toEqual(rate)
})
