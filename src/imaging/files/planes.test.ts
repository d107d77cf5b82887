/*
 * Writes a small DICOM file for each case, parses it and checks which of two paired views
 * readPlane sees in it. A plane comes back only when the type names a view and both the image and
 * its partner have an id.
 */
import dicomParser from 'dicom-parser'
import { expect, test } from 'vitest'
import { DICOM_TAGS } from './dicom-tags'
import { readPlane } from './planes'
import { type DicomElements, writeDicom } from './test-dicom'

/**
 * Elements given in `others` replace these defaults, which by themselves name an image 1.2 and its
 * partner 1.3.
 */
const read = (type: string, others: DicomElements = {}) =>
  readPlane(
    dicomParser.parseDicom(
      writeDicom({
        [DICOM_TAGS.IMAGE_TYPE]: ['CS', type],
        [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', '1.2'],
        [DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE]: ['SQ', [{ [DICOM_TAGS.REFERENCED_SOP_INSTANCE_ID]: ['UI', '1.3'] }]],
        ...others,
      }),
    ),
  )

// Case doesn't matter, and the view's letter must follow the word BIPLANE.
test.each([
  ['ORIGINAL\\PRIMARY\\BIPLANE A', 'A 1.3'],
  ['original\\primary\\biplane b', 'B 1.3'],
  ['ORIGINAL\\PRIMARY\\SINGLE PLANE', undefined],
  ['', undefined],
])('an image of the type %j', (type, expected) => {
  const plane = read(type)
  expect(plane && `${plane.imageType} ${plane.referencedSopInstanceId}`).toBe(expected)
})

test('a view that does not name the other one stands for itself', () => {
  expect(read('BIPLANE A', { [DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE]: ['SQ', []] })).toBeUndefined()
})

// A day without a time counts from local midnight; a time without a day gives no moment.
test.each([
  ['20250102', '101010', new Date(2025, 0, 2, 10, 10, 10)],
  ['20250102', '', new Date(2025, 0, 2)],
  ['', '101010', undefined],
])('taken on %j at %j', (date, time, expected) => {
  const plane = read('BIPLANE A', {
    [DICOM_TAGS.INSTANCE_CREATION_DATE]: ['DA', date],
    [DICOM_TAGS.INSTANCE_CREATION_TIME]: ['TM', time],
  })
  expect(plane?.createdAt).toBe(expected?.getTime())
})
