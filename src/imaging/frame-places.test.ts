/*
 * Checks when forgetWrongPlaces keeps a table of frame starts and when it empties it. The rows
 * differ in frames, pieces and table.
 */
import type { DataSet, Element } from 'dicom-parser'
import { expect, test } from 'vitest'
import { parseDicomFile } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import { forgetWrongPlaces } from './frame-places'
import { writeDicom } from './test-dicom'

/**
 * writeDicom gets only the number of frames; the packed pixels are put into the parsed dataset by
 * hand.
 */
async function pack(frames: number, fragments: number[], basicOffsetTable: number[]): Promise<[DataSet, Element]> {
  const dataset = await parseDicomFile(writeDicom({ [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', `${frames}`] }))
  const pieces = fragments.map(offset => ({ offset, position: offset, length: 10 }))
  const pixels = { encapsulatedPixelData: true, fragments: pieces, basicOffsetTable } as Partial<Element> as Element
  dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE] = pixels
  return [dataset, pixels]
}

// Only the first table stays: 0 and 20 both begin a piece, and they rise. The second is right but
// not needed, with one piece for each frame. The others repeat a place, name 999 where no piece
// begins, or hold one entry for two frames.
test.each([
  ['of frames in several pieces', 2, [0, 10, 20, 30], [0, 20], [0, 20]],
  ['of frames in one piece each', 2, [0, 10], [0, 10], []],
  ['that all lie at the start', 2, [0, 10, 20], [0, 0], []],
  ['beyond the end', 2, [0, 10, 20], [0, 999], []],
  ['of one frame of many', 2, [0, 10, 20], [0], []],
])('places %s', async (_, frames, fragments, places, kept) => {
  const [dataset, pixels] = await pack(frames, fragments, places)
  forgetWrongPlaces(dataset)
  expect(pixels.basicOffsetTable).toEqual(kept)
})
