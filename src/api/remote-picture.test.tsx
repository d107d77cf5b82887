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

it.each([
  ['a page', 'text/html', 'x'],
  ['a drawing without end', 'image/svg+xml; charset=utf-8', draw('<g id="a"><use href="#a"/></g>')],
])('%s is no portrait', async (_, type, content) => {
  vi.stubGlobal('fetch', async () => new Response(new Blob([content], { type })))
  expect(await fetchRemotePicture('https://quorl.test/a', 'a')).toBeNull()
})
