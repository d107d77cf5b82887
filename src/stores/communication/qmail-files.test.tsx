/*
 * Feeds small pieces of message HTML and a map of composer files to readFileTiles and
 * pickAttachedFiles. A tile and its input are joined by the tile's data-url, which must equal the
 * map key; the tile's data-file-id then becomes the key of the metadata.
 */
import { expect, it } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { FileInput } from '../editor/file-input'
import { pickAttachedFiles, readFileTiles } from './qmail-files'

const thumb = { url: 'blob:t', blob: new Blob(['t']) }
const input = (changes: Partial<FileInput>): FileInput => ({
  id: 'e1',
  name: 'scan.png',
  size: 3,
  mimeType: 'image/png',
  hash: 'h1',
  thumb: null,
  ...changes,
})
const tile = (attributes: string) => `<p><span data-url="blob:1" data-file-id="f1" ${attributes}></span></p>`

// The tile decides whether a thumbnail is shown, the input only which kind: without
// data-has-thumbnail the result is None even if a thumb blob exists. A name on the tile wins over
// the input's.
it.each([
  { input: {}, tile: 'data-name="a.png"', expected: { name: 'a.png', thumb: ThumbKind.None, attachmentType: 'Image' } },
  { input: {}, tile: 'data-has-thumbnail="true"', expected: { name: 'scan.png', thumb: ThumbKind.Original } },
  { input: { thumb }, tile: 'data-has-thumbnail="true"', expected: { thumb: ThumbKind.Thumb } },
  { input: { thumb }, tile: '', expected: { thumb: ThumbKind.None } },
  { input: { name: '' }, tile: '', expected: { name: expect.stringMatching(/^quorl-file-[0-9a-f]{4}\.png$/) } },
  {
    input: { mimeType: 'audio/webm;codecs=opus', thumb },
    tile: 'data-quorl-created="true"',
    expected: { attachmentType: AttachmentType.Audio, info: { isAudioRecordedInQuorl: true, audioHasThumb: true } },
  },
])('a tile with $tile gives $expected', ({ input: changes, tile: attributes, expected }) => {
  const { fileIdToMetadata } = readFileTiles(tile(attributes), new Map([['blob:1', input(changes)]]))
  expect(fileIdToMetadata.get('f1')).toMatchObject(expected)
})

it('one content attached twice is two files and one content; what is unknown is left out', () => {
  // Each string closes the data-url attribute early and adds a file id; the last '1' has none, so
  // that tile is skipped without counting as hashless.
  const html = ['1" data-file-id="f1', '2" data-file-id="f2', '3" data-file-id="f3', '4" data-file-id="f4', '1']
    .map(attributes => `<span data-url="blob:${attributes}"></span>`)
    .join('')
  const files = new Map([
    ['blob:1', input({})],
    ['blob:2', input({ id: 'e2' })],
    ['blob:3', input({ hash: '' })],
    ['blob:removed', input({})],
  ])
  const read = readFileTiles(html, files)
  expect([...read.fileIdToMetadata.keys()]).toEqual(['f1', 'f2'])
  // Both inputs share h1, and the later entry overwrites the earlier in the map, hence e2.
  expect([...read.hashToFileContent]).toEqual([['h1', { fileId: 'e2', thumb: null, mimeType: 'image/png' }]])
  expect(read.hashless).toBe(1)
  // Only the URL matters here, so blob:3 stays although it has no hash.
  expect([...pickAttachedFiles(html, files).keys()]).toEqual(['blob:1', 'blob:2', 'blob:3'])
})
