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
const ENDLESS = draw('<g id="a"><use href="#a"/></g>')

/** Of a file that lies at this address. */
async function preview(url: string, attachmentType: AttachmentType, thumb: ThumbKind, type: string, content: string) {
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
] as const)('%s that would hold up the page has none', async (_, url, kind, thumb, type) => {
  expect(await preview(url, kind, thumb, type, ENDLESS)).toBeNull()
})
