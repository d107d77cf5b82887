/*
 * Checks what mendFrames changes within a parsed dataset: the table of where frames start, the
 * groups that tell of each frame, the camera's notes in a photo, and the order of bytes in pixels.
 * Each test writes a file, parses it and calls mendFrames, then looks at the same dataset or its
 * pixel element again, not at a returned value.
 */
import type { DataSet, Element } from 'dicom-parser'
import { expect, test } from 'vitest'
import { readText } from '../files/dicom-dataset'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, SYNTAX, writeDicom } from '../files/test-dicom'
import { mendFrames } from './mended-frames'

/**
 * The pixel element is made by hand, so that its pieces and its table can contradict each other,
 * which a written file would hardly do. Pieces are 10 bytes long: offsets 0, 10, 20 and 30 lie
 * back to back and end at 40. The element returned is the very one in the dataset, so changes to
 * it can be seen.
 */
async function pack(frames: number, fragments: number[], basicOffsetTable: number[]): Promise<[DataSet, Element]> {
  const dataset = await parseDicomFile(writeDicom({ [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', `${frames}`] }))
  const pieces = fragments.map(offset => ({ offset, position: offset, length: 10 }))
  const pixels = { encapsulatedPixelData: true, fragments: pieces, basicOffsetTable } as Partial<Element> as Element
  dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE] = pixels
  return [dataset, pixels]
}

// The table may stay only where it is needed and can be true: two frames in four pieces, starting
// at 0 and 20. It is emptied where each frame has one piece, where both places are alike, where
// 999 lies past the last piece, and where two frames have only one place.
test.each([
  ['of frames in several pieces', 2, [0, 10, 20, 30], [0, 20], [0, 20]],
  ['of frames in one piece each', 2, [0, 10], [0, 10], []],
  ['that all lie at the start', 2, [0, 10, 20], [0, 0], []],
  ['beyond the end', 2, [0, 10, 20], [0, 999], []],
  ['of one frame of many', 2, [0, 10, 20], [0], []],
])('places %s', async (_, frames, fragments, places, kept) => {
  const [dataset, pixels] = await pack(frames, fragments, places)
  mendFrames(dataset)
  expect(pixels.basicOffsetTable).toEqual(kept)
})

// One group for two frames must gain a second, which lacks the element and so reads as '' here.
// With no groups at all, none are made up.
test.each([
  ['nothing of them', [], undefined],
  ['less than all', ['1'], ['1', '']],
  ['of each', ['1', '2'], ['1', '2']],
])('of two frames a file says %s', async (_, told, found) => {
  const groups = told.map((text): DicomElements => ({ x00280010: ['LO', text] }))
  const elements: DicomElements = { x52009229: ['SQ', []], x52009230: ['SQ', groups] }
  const dataset = await parseDicomFile(writeDicom({ ...elements, [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', '2'] }))
  mendFrames(dataset)
  const items = dataset.elements.x52009230?.items
  expect(items?.map(({ dataSet }) => (dataSet!.elements.x00280010 ? readText(dataSet!, 'x00280010') : ''))).toEqual(
    found,
  )
  // Written as an empty sequence in every case, it must be gone altogether, not just stay empty.
  expect(dataset.elements.x52009229).toBeUndefined()
})

test.each([
  ['a photo forgets how its camera was held', '1.2.840.10008.1.2.4.50', 0],
  ['other pixels stay as they are', SYNTAX.explicit, 0x45],
])('%s', async (_, syntax, letter) => {
  // After the JPEG's first two bytes comes a segment of length 4, then one of length 8: two bytes
  // for the length itself and six for `Exif` with two zeros. Writing 0 over its E, 0x45, spoils
  // the name but moves nothing, so the segments behind it keep their places.
  const start = [0xff, 0xd8, 0xff, 0xe0, 0, 4, 1, 2, 0xff, 0xe1, 0, 8]
  const write = (letter: number) => [...start, letter, ...Buffer.from('xif'), 0, 0, 0xff, 0xdb, 0, 3, 9, 9]
  const written = write(0x45)
  const file = writeDicom({ [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', Uint8Array.from(written)] }, syntax)
  const dataset = await parseDicomFile(file)
  const pixels = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const { dataOffset: position } = pixels
  // Both cases get one piece over all the bytes, so that only the transfer syntax tells the photo
  // from other pixels.
  pixels.fragments = [{ offset: 0, position, length: written.length }]
  mendFrames(dataset)
  expect([...dataset.byteArray.subarray(position, position + written.length)]).toEqual(write(letter))
})

// Bytes are swapped only where three things meet: OW, 8 bits and big-endian order, which turns 1,
// 2, 3, 4 into 2, 1, 4, 3. Each of the other cases differs in one of them and must keep its bytes.
test.each<[string, string, number, string, number[]]>([
  ['bytes that are written as words', 'OW', 8, SYNTAX.bigEndian, [2, 1, 4, 3]],
  ['bytes', 'OB', 8, SYNTAX.bigEndian, [1, 2, 3, 4]],
  ['words', 'OW', 16, SYNTAX.bigEndian, [1, 2, 3, 4]],
  ['bytes that are written as words in the usual order', 'OW', 8, SYNTAX.explicit, [1, 2, 3, 4]],
])('of %s, each pixel stands in its place', async (_, vr, bits, syntax, found) => {
  const pixels = Uint8Array.of(1, 2, 3, 4)
  const file = writeDicom({ x00280100: ['US', [bits]], [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: [vr, pixels] }, syntax)
  const dataset = await parseDicomFile(file)
  mendFrames(dataset)
  // Taken from the end of the file's bytes, which works as long as the pixels are written last and
  // are four bytes long.
  expect([...dataset.byteArray.slice(-4)]).toEqual(found)
})
