/*
 * Renders one message of two parts, the first shaped like a translation key and the second free
 * text, before and after the key has a text.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { i18n } from 'src/core/language/i18n'
import { afterEach, expect, it } from 'vitest'
import { ErrorMessage } from './ErrorMessage'

afterEach(cleanup)

it('translates what it knows, shows the rest as written, and follows the texts', () => {
  render(<ErrorMessage message="errors.short?count=6;;Server: a.b?c=1" />)
  const { textContent } = screen.getByRole('alert')
  expect(textContent).toBe('errors.short?count=6 Server: a.b?c=1')
  // Only the texts change, not the props, so the new wording proves that the component listens to
  // them.
  act(() => i18n.setTexts('en', { errors: { short: 'At least %{count}' } }))
  expect(screen.getByRole('alert').textContent).toBe('At least 6 Server: a.b?c=1')
})
