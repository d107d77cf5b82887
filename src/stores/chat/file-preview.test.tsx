import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { runOn } from '../settings/test-settings'
import { MessageFileViewModel } from './message-file-view-model'

beforeEach(() => runOn('shell', { isDesktopApp: true }))
afterEach(() => {
  runOn('browser', { isDesktopApp: false })
  vi.unstubAllGlobals()
})

const draw = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`
const DRAWING = draw('<circle r="9"/>')
/**
 * The group contains a reference to itself, so whoever follows it finds no end.
 */
const ENDLESS = draw('<g id="a"><use href="#a"/></g>')

/** Of a file that lies at this address. */
async function preview(
  url: string,
  attachmentType: AttachmentType,
  thumb: ThumbKind,
  type: string,
  content: string | Uint8Array<ArrayBuffer>,
) {
  // The answer is the same for whatever is fetched. A Response takes its content type from the
  // blob, which is how a case passes a drawing off as a photo.
  vi.stubGlobal('fetch', async () => new Response(new Blob([content], { type })))
  const files = { getFileUrl: async () => url }
  return MessageFileViewModel.getFilePreview({ files } as never, 'day', 'hash', thumb, attachmentType)
}

const SHELL = 'http://localhost/desktop-files/1/a'
const { Image, Svg } = AttachmentType
const { Original, Thumb } = ThumbKind

it.each([
  ['a drawing', 'blob:a', Svg, Original, '', DRAWING, /^blob:(?!a$)/],
  ['a photo', 'blob:a', Image, Original, 'image/png', 'x', /^blob:a$/],
  ['a photo on a disk', SHELL, Image, Original, 'image/png', 'x', SHELL],
  ['a drawing that was sent as a photo', SHELL, Image, Original, 'image/svg+xml', DRAWING, /^blob:/],
] as const)('%s is its own preview', async (_, url, kind, thumb, type, content, address) => {
  expect(await preview(url, kind, thumb, type, content)).toMatch(address)
})

it.each([
  ['a drawing', 'blob:a', Svg, Original, ''],
  ['one that was sent as a photo', SHELL, Image, Original, 'image/svg+xml'],
  ['one that was sent as a thumbnail', SHELL, Image, Thumb, 'image/svg+xml'],
  ['one that came as a drawing before', 'blob:a', Image, Original, 'image/svg+xml'],
] as const)('%s that would hold up the page has none', async (_, url, kind, thumb, type) => {
  expect(await preview(url, kind, thumb, type, ENDLESS)).toBeNull()
})

/**
 * A string gives one byte for each character, a list gives its numbers as they stand.
 */
const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    parts.flatMap(part => (typeof part === 'string' ? Array.from(part, sign => sign.charCodeAt(0)) : part)),
  )
const SIDE = [0x3e, 0x80] // 16000
/**
 * The same 16000 with the low byte first, as GIF, WebP and BMP store it; PNG, JPEG and AVIF begin
 * with the high byte.
 */
const EDIS = [0x80, 0x3e]
const JPEG_NOTE = [0xff, 0xe1, 0, 4, 0, 0]

// Some formats hide the size. The larger WebP stores each side less one, 0x3e7f = 15999; the BMP
// has a negative height, 0xffffc180 = -16000; the second GIF claims a screen of 1 by 1 before a
// frame of 16000. A PNG without a readable size is refused too.
it.each([
  ['PNG', bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', [0, 0, ...SIDE, 0, 0, ...SIDE])],
  ['JPEG', bytes([0xff, 0xd8, ...JPEG_NOTE, 0xff, 0xc2, 0, 17, 8, ...SIDE, ...SIDE, 3])],
  ['GIF', bytes('GIF89a', [...EDIS, ...EDIS, 0, 0, 0], ',', [0, 0, 0, 0, 1, 0, 1, 0])],
  [
    'GIF whose first picture is larger',
    bytes('GIF89a', [1, 0, 1, 0, 0x80, 0, 0, 9, 9, 9, 9, 9, 9], '!\xf9\x01.\0,', [0, 0, 0, 0, ...EDIS, ...EDIS]),
  ],
  ['WebP', bytes('RIFF....WEBPVP8 ', [0, 0, 0, 0, 0, 0, 0, 0x9d, 1, 0x2a, ...EDIS, ...EDIS])],
  ['larger kind of WebP', bytes('RIFF....WEBPVP8X', [10, 0, 0, 0, 0, 0, 0, 0, 0x7f, 0x3e, 0, 0x7f, 0x3e, 0])],
  ['BMP', bytes('BM............', [40, 0, 0, 0, ...EDIS, 0, 0, 0x80, 0xc1, 0xff, 0xff])],
  ['AVIF', bytes('\0\0\0\x1cftypavif....meta....ispe', [0, 0, 0, 0, 0, 0, ...SIDE, 0, 0, ...SIDE])],
  ['PNG that ends too soon', bytes('\x89PNG')],
])('a %s of 16,000 points a side has no preview in a chat', async (_, content) => {
  expect(await preview('blob:a', Image, Thumb, '', content)).toBeNull()
})
