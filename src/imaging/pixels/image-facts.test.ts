/*
 * Checks which of a file's dates counts as the time an image was taken. Each case lays its dates
 * over one shared set of elements, writes them as a DICOM file in memory and parses it. The facts
 * of the image and the info of the file are then read from that same dataset and must agree.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { readDicomInfo } from '../files/dicom-info'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { readImageFacts } from './image-facts'

const IMAGE: DicomElements = {
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.1'],
  [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', '1.2.3.4'],
  [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'],
  [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.3'],
  [DICOM_TAGS.STUDY_DATE]: ['DA', '20240105'],
  [DICOM_TAGS.STUDY_TIME]: ['TM', '0830'],
}
const acquired: DicomElements = { [DICOM_TAGS.ACQUISITION_DATE]: ['DA', '20240106'] }

// The text 2024 is no whole date, so the acquisition's 20240106 wins. Only the study has a time,
// 0830, which gives 8:30 and `showTime` true.
test.each<[string, DicomElements, Date, boolean]>([
  ['series', { ...acquired, [DICOM_TAGS.SERIES_DATE]: ['DA', '20240107'] }, new Date(2024, 0, 7), false],
  [
    'image, where that of its series is no date',
    { ...acquired, [DICOM_TAGS.SERIES_DATE]: ['DA', '2024'] },
    new Date(2024, 0, 6),
    false,
  ],
  ['study, where it has no other', {}, new Date(2024, 0, 5, 8, 30), true],
])('an image was taken on the date of its %s', async (_, elements, date, showTime) => {
  const dataset = await parseDicomFile(writeDicom({ ...IMAGE, ...elements }))
  expect(readImageFacts(dataset).seriesTime).toEqual({ timestamp: date.getTime(), showTime })
  expect(readDicomInfo(dataset).seriesDate).toBe(date.getTime())
})
