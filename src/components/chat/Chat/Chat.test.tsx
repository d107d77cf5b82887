/*
 * Checks which texts an empty chat shows, depending on whether it can be written in, is filtered
 * or is still loading.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Chat } from './Chat'

afterEach(cleanup)

it.each([
  ['where somebody can write', { canWrite: true }, ['no_messages', 'no_messages_text']],
  ['where nobody can', { canWrite: false }, ['no_messages']],
  ['without a match', { canWrite: false, hasFilters: true }, ['no_messages_filters', 'no_messages_text_filters']],
  ['that is still being read', { canWrite: true, isLoading: true }, []],
])('an empty chat %s says only what helps', (_, facts, expected) => {
  // The facts of a case are spread over these and win.
  const nothing = { messages: [], hasFilters: false, isLoading: false, offset: 0 }
  render(<Chat {...nothing} {...facts} getScrollEl={() => null} onOpenUrl={() => undefined} onSee={() => undefined} />)
  // Collects texts that begin like a translation key, title first, so the order is checked too.
  const texts = screen.queryAllByText(/^content/).map(({ textContent }) => textContent)
  expect(texts).toEqual(expected.map(key => `content.descriptions.${key}`))
})
