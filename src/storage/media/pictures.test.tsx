/*
 * Checks that a harmful drawing is refused before loading and that a badge icon is reused while it
 * looks the same, with canvas, network and image loading replaced by stubs. The counts of drawings
 * add up over the whole run, so a test that draws earlier would change them.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createDrawing } from './canvas'
import { createIconWithBadge, createImageElement } from './pictures'

vi.mock('./canvas', () => ({
  createDrawing: vi.fn(() => ({
    canvas: {},
    context: { drawImage() {}, beginPath() {}, arc() {}, fill() {}, fillText() {} },
  })),
  toBlob: async () => new Blob(['icon'], { type: 'image/png' }),
}))

afterEach(() => vi.unstubAllGlobals())

it('a drawing that would hold up the page is not loaded', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg"><g id="a"><use href="#a"/></g></svg>'
  vi.stubGlobal('fetch', async () => new Response(new Blob([drawing], { type: 'image/svg+xml' })))
  const load = vi.fn()
  vi.stubGlobal('Image', load)
  await expect(createImageElement('blob:a')).rejects.toThrow('hold up the page')
  expect(load).not.toHaveBeenCalled()
})

it('the icon is drawn anew only where it looks different', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { headers: { 'Content-Type': 'image/png' } }))
  // Tells of its loading in a microtask as soon as a handler is set, whatever the address.
  class Loaded {
    set onload(tell: () => void) {
      queueMicrotask(tell)
    }
  }
  vi.stubGlobal('Image', Loaded)
  const draw = (count: number, color = 'red') => createIconWithBadge(count, color, 'white')
  const icon = await draw(119_000)
  expect(icon).toMatch(/^data:image\/png/)
  // Both counts are above 9 and give the text "+9", so the second call gets the remembered
  // picture.
  expect(await draw(118_999)).toBe(icon)
  expect(createDrawing).toHaveBeenCalledTimes(1)
  await draw(3)
  await draw(3, 'blue')
  expect(createDrawing).toHaveBeenCalledTimes(3)
})
