/*
 * Checks how pasted or dropped items are classed by their types, how they are sorted, and which
 * types can have a picture.
 */
import { expect, test } from 'vitest'
import { getInsertKind, InsertKind, isPreviewable, sortByKind } from './insert-kind'

const file = (mimeType: string) => ({ isFile: true, mimeType })
const text = (mimeType: string) => ({ isFile: false, mimeType })

// A list of addresses counts as neither text nor HTML: beside a picture it changes nothing, and
// alone it leaves nothing to insert.
test.each([
  [[text('text/plain')], InsertKind.Text],
  [[text('text/plain'), text('text/html')], InsertKind.Html],
  [[file('application/x-data')], InsertKind.Files],
  [[file('application/x-data'), file('image/png')], InsertKind.PreviewableFiles],
  [[file('image/png'), text('text/html')], InsertKind.SeveralForms],
  [[file('application/x-data'), text('text/plain')], InsertKind.SeveralForms],
  [[file('image/png'), text('text/uri-list')], InsertKind.PreviewableFiles],
  [[text('text/uri-list')], InsertKind.Nothing],
  [[], InsertKind.Nothing],
])('%j together are %s', (items, kind) => {
  expect(getInsertKind(items)).toBe(kind)
})

// "application/zip" has no place in the order and ranks behind plain text. The PNG stays before
// the JPEG because sorting keeps equal ranks as they came.
test('pictures are offered before texts, and neighbours stay as they came', () => {
  const types = ['text/plain', 'application/zip', 'image/png', 'text/html', 'video/mp4', 'image/jpeg']
  const sorted = sortByKind(types.map(text)).map(({ mimeType }) => mimeType)
  expect(sorted).toEqual(['image/png', 'image/jpeg', 'video/mp4', 'text/html', 'text/plain', 'application/zip'])
})

// FLAC is covered by the prefix "audio/", while TIFF is missing among the image types.
test.each([
  ['audio/flac', true],
  ['text/plain; charset=utf-8', true],
  ['image/tiff', false],
  ['application/zip', false],
])('%s can have a picture: %s', (type, expected) => expect(isPreviewable(type)).toBe(expected))
