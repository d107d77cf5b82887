/*
 * Checks that the frame count told by a file is held within what its pixel data has room for,
 * whether the head or the whole file is parsed.
 */
import { expect, test } from 'vitest'
import { HEAD_SIZE, parseDicomFile, parseDicomHead } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import { countFrames } from './frame-count'
import { writeDicom } from './test-dicom'

test.each([
  ['', 1],
  ['-5', 1],
  ['3', 3],
  ['2147483647', 3],
])('of %j frames, a file of three has %i', async (told, count) => {
  // Room is 3 * 64 * 64 * 2 = 24576 bytes, and 8 * 24576 / (64 * 64 * 16) = 3, which caps
  // 2147483647.
  const file = writeDicom({
    [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', told],
    x00280010: ['US', [64]],
    x00280011: ['US', [64]],
    x00280100: ['US', [16]],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(3 * 64 * 64 * 2)],
  })
  const head = await parseDicomHead(file.slice(0, HEAD_SIZE), new Blob([file]))
  expect([head, await parseDicomFile(file)].map(countFrames)).toEqual([count, count])
})
