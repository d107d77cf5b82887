/*
 * Checks the lock of the lockable fields through the page, as a user meets it: its tooltip key,
 * its glyph and whether it is disabled. One test switches a lock whose state is kept by `Street`;
 * the others render fields without a click handler, whose lock is fixed.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { loadGlyphs } from '../Icon/glyph'
import {
  LockableDatePicker,
  LockableInput,
  LockableMultipleSelect,
  LockablePhoneNumberInput,
  LockableSelect,
  LockableTagsInput,
  LockableTextArea,
} from './lockable-fields'

// Glyphs have to be there before the first render, since a test compares their path data.
beforeAll(loadGlyphs)

// A field left over from the test before would make `getByRole` find two locks and throw.
afterEach(cleanup)

function Street() {
  const [value, setValue] = useState('')
  const [locked, setLocked] = useState(false)
  const lock = { locked, editable: true, onLockButtonClick: () => setLocked(!locked) }
  return <LockableInput name="street" label="Street" value={value} onChange={setValue} {...lock} />
}

/**
 * Asks the page anew each time, so it shows the state after a click. The names are the translation
 * keys themselves.
 */
const lock = () => screen.getByRole<HTMLButtonElement>('button', { name: /^tooltips/ })
const label = () => lock().getAttribute('aria-label')
const glyph = () => lock().querySelector('path')?.getAttribute('d')

it('a click on the lock changes its glyph and its text, and leaves the value', () => {
  render(<Street />)
  fireEvent.change(screen.getByLabelText('Street'), { target: { value: 'Hafenstraße 12' } })
  const [openGlyph, openText] = [glyph(), label()]
  fireEvent.click(lock())
  expect([openText, label()]).toEqual([
    'tooltips.this_information_is_public_now',
    'tooltips.this_information_is_private_now',
  ])
  expect(glyph()).not.toBe(openGlyph)
  expect(screen.getByLabelText<HTMLInputElement>('Street').value).toBe('Hafenstraße 12')
})

// Without `onLockButtonClick` the tooltip says "always", and without `editable` the button is
// disabled.
it.each([
  ['text', <LockableInput key="1" locked />],
  ['text area', <LockableTextArea key="2" locked />],
  ['select', <LockableSelect key="3" locked options={[]} />],
  ['multiple select', <LockableMultipleSelect key="4" locked options={[]} />],
  ['date', <LockableDatePicker key="5" locked />],
  ['phone', <LockablePhoneNumberInput key="6" locked />],
  ['tags', <LockableTagsInput key="7" locked />],
])('a fixed lock says so: %s', (_, field) => {
  render(field)
  expect(label()).toBe('tooltips.this_information_is_always_private')
  expect(lock().disabled).toBe(true)
})

// No lock props at all count as public and fixed.
it('data that may not be changed now has a dead edit button', () => {
  render(<LockableInput value="ruth@example.org" onEditButtonClick={() => undefined} disableEditing />)
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'buttons.edit' }).disabled).toBe(true)
  expect(label()).toBe('tooltips.this_infrormation_is_always_public')
})
