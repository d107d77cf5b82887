/*
 * Checks that an image without its head gets one with which it can be read again, and that other
 * bytes get none. A whole file is written, cut behind its head, and then read with the new head
 * before it.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { readDicomInfo } from '../files/dicom-info'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, SYNTAX, writeDicom } from '../files/test-dicom'
import { addHead, makeMissingHead } from './bare-image'

const IMAGE: DicomElements = {
  [DICOM_TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.2'],
  [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', '1.2.3.4'],
  [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Çelik^Ayşe'],
  [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'],
  [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.3'],
}
/** Behind the mark stands the only element of the head, which tells how the rest is written. */
const HEAD_START = 132

test.each([SYNTAX.implicit, SYNTAX.explicit, SYNTAX.bigEndian])(
  'an image written as %s without its head gets one, and stays what it was',
  async syntax => {
    const whole = writeDicom(IMAGE, syntax)
    // The element takes 8 bytes before its text, which is padded to even length: a text of 17
    // characters ends the head at 132 + 8 + 18 = 158.
    const headEnd = HEAD_START + 8 + syntax.length + (syntax.length % 2)
    const bare = whole.slice(headEnd)
    const head = await makeMissingHead(bare)
    const info = readDicomInfo(await parseDicomFile(addHead(head!, bare)))
    // The letters beyond ASCII come out right only if the character set is still read from the
    // bare part.
    expect(info).toMatchObject({ patientName: 'Çelik, Ayşe', sopInstanceId: '1.2.3.4', seriesId: '1.2.3' })
    expect(await makeMissingHead(whole)).toBeNull()
  },
)

// The last three begin with bytes that could pass for an element's tag, so a look at the first two
// alone would not tell them from an image.
test.each([
  ['nothing', []],
  ['a text', [...Buffer.from('\b\0 a text')]],
  ['a number that is no length', [8, 0, 5, 0, 255, 255, 255, 255]],
  ['another group', [16, 0, 5, 0, 67, 83, 2, 0]],
])('%s is no image', async (_, bytes) => {
  expect(await makeMissingHead(Uint8Array.from(bytes))).toBeNull()
})
