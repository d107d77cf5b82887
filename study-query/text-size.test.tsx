/*
 * Checks that the root font size follows a host document until the page is hidden, and stays
 * untouched without a host.
 */
import { expect, it, vi } from 'vitest'
import { followTextSize } from './text-size'

it('text is as large as in the window around the page, also when that changes', async () => {
  const host = { document: document.implementation.createHTMLDocument() } as unknown as Window
  const { style } = document.documentElement
  followTextSize(window)
  expect(style.fontSize).toBe('')
  const { documentElement: around } = host.document
  around.style.fontSize = '20px'
  followTextSize(host)
  expect(style.fontSize).toBe('20px')
  around.style.fontSize = '12px'
  await vi.waitFor(() => expect(style.fontSize).toBe('12px'))
  window.dispatchEvent(new Event('pagehide'))
  around.style.fontSize = '18px'
  // Observers report after the current code; without this pause the check would pass even if one
  // still watched.
  await new Promise(resolve => setTimeout(resolve))
  expect(style.fontSize).toBe('12px')
})
