/*
 * Tests that `fetchRemotePicture` turns usable pictures into data addresses and tells its two
 * kinds of failure apart, with `fetch` replaced.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { fetchRemotePicture } from './remote-picture'

afterEach(() => vi.unstubAllGlobals())

const draw = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`

it.each([
  ['a photo', 'image/png', 'x', /^data:image\/png;/],
  ['a drawing', 'image/svg+xml', draw('<circle r="9"/>'), /^data:image\/svg\+xml;/],
])('a portrait is %s', async (_, type, content, address) => {
  vi.stubGlobal('fetch', async () => new Response(new Blob([content], { type })))
  expect(await fetchRemotePicture('https://quorl.test/a', 'a')).toMatch(address)
})

/**
 * Made into bytes one by one, since a string in a `Blob` is stored as UTF-8 and would turn the
 * first sign into two bytes.
 */
const HUGE = Uint8Array.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\x3e\x80\0\0\x3e\x80', sign => sign.charCodeAt(0))

// Null comes from the type check; empty means an image type that can't be shown.
it.each([
  ['a page', 'text/html', 'x', null],
  ['a drawing without end', 'image/svg+xml; charset=utf-8', draw('<g id="a"><use href="#a"/></g>'), ''],
  ['a picture of 16,000 points a side', 'image/png', HUGE, ''],
])('%s is no portrait', async (_, type, content, address) => {
  vi.stubGlobal('fetch', async () => new Response(new Blob([content], { type })))
  expect(await fetchRemotePicture('https://quorl.test/a', 'a')).toBe(address)
})
