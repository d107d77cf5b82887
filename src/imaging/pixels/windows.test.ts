/*
 * Writes DICOM files with windows, lookup tables or both, and checks which window `readWindow`
 * picks or derives. The cases cover the order of preference: a usable written pair first, then the
 * table.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { readWindow } from './windows'

/**
 * Several values stand in one string, parted by backslashes. Without `kind` the element is left
 * out, not written empty.
 */
const window = (center: string, width: string, kind?: string): DicomElements => ({
  x00281050: ['DS', center],
  x00281051: ['DS', width],
  ...(kind && { x00281056: ['CS', kind] }),
})
/**
 * The descriptor is signed, so that the first value can be -100.
 */
const table = (values: number[]): DicomElements => ({
  [DICOM_TAGS.VOI_LUT_SEQUENCE]: [
    'SQ',
    [{ [DICOM_TAGS.LUT_DESCRIPTOR]: ['SS', [values.length, -100, 16]], [DICOM_TAGS.LUT_DATA]: ['US', values] }],
  ],
})
/**
 * Black up to index 200, then rising by 100 to 50000 at index 700. Light passes 2% (1000) at index
 * 210 and 98% (49000) at 690, so the width is 480 and the center -100 + 450 = 350. That is too
 * wide for the half that narrow windows gain.
 */
const ramp = Array.from({ length: 1000 }, (_, i) => Math.min(Math.max(i - 200, 0), 500) * 100)

test.each<[string, DicomElements, ReturnType<typeof readWindow>]>([
  ['the first of several', window('40\\600', '400\\2800'), { center: 40, width: 400, isCurve: false }],
  ['a line by its name', window('40', '400', 'LINEAR'), { center: 40, width: 400, isCurve: false }],
  ['a curve', window('2048', '4096', 'SIGMOID'), { center: 2048, width: 4096, isCurve: true }],
  // From 0 to 0.2, as if there were whole numbers.
  ['one for fractions', window('0.1', '0.2'), { center: 0.6, width: 1.2 }],
  ['one that holds its last value', window('50', '100', 'LINEAR_EXACT'), { center: 50.5, width: 101 }],
  ['one without a width before another', window('40\\600', '0\\2800'), { center: 600, width: 2800, isCurve: false }],
  ['none of a negative width', window('40', '-5'), undefined],
  ['none without an end', window('40\\1e99', '1e400\\400'), undefined],
  ['none without a center', window('', '400'), undefined],
  ['that of a table', table(ramp), { center: 350, width: 480 }],
  [
    'the written one beside a table',
    { ...table(ramp), ...window('40', '400') },
    { center: 40, width: 400, isCurve: false },
  ],
  ['none of a table that turns the light around', table(ramp.toReversed()), undefined],
  [
    'that of a frame',
    { ...window('1', '2'), x00289132: ['SQ', [window('40', '400')]] },
    { center: 40, width: 400, isCurve: false },
  ],
])('finds %s', async (_, elements, found) => {
  expect(readWindow(await parseDicomFile(writeDicom(elements)))).toEqual(found)
})
