import { afterEach, expect, it, vi } from 'vitest'
import { createImageElement } from './pictures'

afterEach(() => vi.unstubAllGlobals())

it('a drawing that would hold up the page is not loaded', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg"><g id="a"><use href="#a"/></g></svg>'
  vi.stubGlobal('fetch', async () => new Response(new Blob([drawing], { type: 'image/svg+xml' })))
  const load = vi.fn()
  vi.stubGlobal('Image', load)
  await expect(createImageElement('blob:a')).rejects.toThrow('hold up the page')
  expect(load).not.toHaveBeenCalled()
})
