/*
 * Renders one field that leaves autoComplete out and one that sets it, then compares what the two
 * inputs report.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Input } from './Input'

// Takes the rendered fields out of the page, so that a further test would not find their labels
// twice.
afterEach(cleanup)

it('no browser keeps what is written in a field and offers it to the next user, unless the field says what it is', () => {
  render(
    <>
      <Input name="finding" label="Finding" />
      <Input name="user" label="User" autoComplete="username" />
    </>,
  )
  const kinds = ['Finding', 'User'].map(label => screen.getByLabelText<HTMLInputElement>(label).autocomplete)
  expect(kinds).toEqual(['off', 'username'])
})
