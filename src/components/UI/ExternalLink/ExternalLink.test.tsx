/*
 * Clicks a link for each address and compares the calls to `window.open`: web and mail addresses
 * open once with the expected arguments, the others not at all.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ExternalLink } from './ExternalLink'

afterEach(() => {
  cleanup()
  // Puts the real `window.open` back, so each case counts its calls from nothing.
  vi.restoreAllMocks()
})

it.each([
  ['https://example.org/a', 1],
  ['mailto:gp@example.org', 1],
  ['javascript:alert(1)', 0],
  ['data:text/html,<script>', 0],
  ['no address', 0],
])('%s opens %d windows', (url, times) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  render(<ExternalLink url={url}>Link</ExternalLink>)
  fireEvent.click(screen.getByText('Link'))
  expect(open.mock.calls).toEqual(times ? [[url, '_blank', 'noopener,noreferrer']] : [])
})
