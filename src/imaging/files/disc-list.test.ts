/*
 * Parses a small written list of three images in two series and checks what readDiscList finds,
 * first as written, then with its pointers turned back to the start.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from './dicom-file'
import { readDiscList } from './disc-list'
import { writeDiscList } from './test-dicom'

const IMAGES = [
  { series: '1.2.1', instance: '1.2.1.1', path: 'IMAGES/A/IM1' },
  { series: '1.2.1', instance: '1.2.1.2', path: 'IMAGES/A/IM2' },
  { series: '1.2.2', instance: '1.2.2.1', path: 'IMAGES/B/IM1' },
]

test('a disc’s list tells which images there are, and of which series', async () => {
  const found = readDiscList(await parseDicomFile(writeDiscList(IMAGES)))
  // The reader takes records from a stack, so their order is not promised; both sides stand by
  // instance.
  expect(found.sort((a, b) => a.instance.localeCompare(b.instance))).toEqual(IMAGES)
})

test('a list that leads back to its start ends all the same', async () => {
  const list = Buffer.from(writeDiscList(IMAGES))
  // The tag that opens an item: pointers in the list count to this place, not to the content
  // behind it.
  const start = list.indexOf(Buffer.from([0xfe, 0xff, 0x00, 0xe0]))
  const next = Buffer.from([0x04, 0x00, 0x00, 0x14]) // which record follows
  // A value stands 8 bytes behind the start of its element: four of tag, two of type, two of
  // length.
  for (let at = list.indexOf(next); at >= 0; at = list.indexOf(next, at + 1)) list.writeUInt32LE(start, at + 8)
  expect(readDiscList(await parseDicomFile(new Uint8Array(list))).length).toBeLessThan(IMAGES.length)
})
