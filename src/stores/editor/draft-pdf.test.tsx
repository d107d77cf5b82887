/*
 * Feeds prepareForPdf small HTML strings and reads its result back, and checks the file names from
 * getDocumentName. MediaService is spied on, so no picture is really loaded or converted; the
 * mocked data URLs carry the type of the blob they are given, and that type decides which pictures
 * survive.
 */
import { MediaService } from 'src/storage/media-service'
import { afterEach, expect, test, vi } from 'vitest'
import { getDocumentName, prepareForPdf } from './draft-pdf'
import type { FileInput } from './file-input'

afterEach(() => {
  vi.restoreAllMocks()
})

const tile = (url: string) => `<span class="fileGridContainer" data-url="${url}">name</span>`
/**
 * Without hasPicture, such a file has only its thumbnail to show: readOwnPicture returns null
 * before it reads mimeType, which is lacking too.
 */
const file = (thumb: FileInput['thumb']) => ({ thumb }) as FileInput

test('a document shows what it can: pictures of files, names of links, and one font', async () => {
  const pictures = vi.spyOn(MediaService, 'getBase64FromBlob')
  pictures.mockImplementation(async ({ type }) => `data:${type};base64,AA`)
  vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(new Blob([], { type: 'image/jpeg' }))
  vi.spyOn(MediaService, 'convertImageToJPGByUrl').mockImplementation(async () => new Blob([], { type: 'image/jpeg' }))
  const makeThumb = (type: string) => ({ url: '', blob: new Blob([], { type }) })
  const files = new Map([
    ['photo', file(makeThumb('image/jpeg'))],
    ['animation', file(makeThumb('image/gif'))],
    ['text', file(null)],
    ['small photo', { ...file(null), mimeType: 'image/jpeg', hasPicture: true }],
    ['small figure', { ...file(null), mimeType: 'image/webp', hasPicture: true }],
    ['without preview', { ...file(null), mimeType: 'image/jpeg', hasPicture: false }],
    ['sound', { ...file(null), mimeType: 'audio/mpeg', hasPicture: true }],
  ])
  const card = '<span data-link-preview-url="https://example.org/" data-link-preview-title="Nodules"><b>x</b></span>'
  const html = await prepareForPdf(
    `<p style="font-family: serif">See ${[...files.keys()].map(tile).join('')}${card}<img src="https://example.org/x.png"></p>`,
    files,
    { width: 150, height: 100 },
  )
  const shown = document.createElement('div')
  shown.innerHTML = html
  expect(shown.textContent).toBe('See Nodules')
  // Left are the thumbnail of the photo and the two small pictures, the figure by way of the
  // conversion to JPEG. The GIF and the linked PNG fail the test for PNG or JPEG data URLs, and
  // the other tiles go together with their names.
  const photo = ['data:image/jpeg;base64,AA', '100px']
  expect(Array.from(shown.querySelectorAll('img'), image => [image.src, image.style.maxHeight])).toEqual([
    photo,
    photo,
    photo,
  ])
  expect(shown.querySelector('a')?.href).toBe('https://example.org/')
  expect(html).not.toContain('font-family')
})

test.each([
  [{ name: 'Adler', firstName: 'Ben' }, false, 'Ben Adler 09/05/2030.pdf'],
  [{ name: 'Adler', firstName: 'Ben' }, true, 'Adler Ben 09/05/2030.pdf'],
  [{ name: 'Adler', firstName: 'Ben', localName: 'Dad' }, true, 'Adler Ben 09/05/2030.pdf'],
])('a document is called after %j', (contact, lastNameIsFirst, expected) => {
  // Months count from 0, so 4 is May.
  expect(getDocumentName(contact as never, lastNameIsFirst, new Date(2030, 4, 9))).toBe(expected)
})

test('a table stands in a document as in the composer', async () => {
  document.documentElement.dir = 'rtl'
  const html = '<p>سليم</p><table><tbody><tr><td>1</td></tr></tbody></table>'
  const prepared = await prepareForPdf(html, new Map(), { width: 150, height: 100 })
  // Put back before the assertion, so that a failure there leaves no direction behind for later
  // tests.
  document.documentElement.dir = ''
  expect(prepared).toContain('<table dir="rtl">')
})
