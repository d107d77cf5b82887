/*
 * Checks how the password field hides its text, when the eye button works and what the strength
 * meter shows. A small form holds the value, so typing travels through onChange and back as it
 * does in use. The estimator is a mock, which lets a test choose the score and the moment it
 * arrives.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { getPasswordStrengthScore } from 'src/components/forms/password-strength'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PasswordInput, type PasswordInputProps } from './PasswordInput'

// The module's other exports stay real. The mock also reaches the hook, which imports the module
// only when it asks for a score.
vi.mock(import('src/components/forms/password-strength'), async original => ({
  ...(await original()),
  getPasswordStrengthScore: vi.fn(),
}))
const estimate = vi.mocked(getPasswordStrengthScore)

// The reset also drops one-time answers that a test left over; afterwards a question gets the
// score 2.
beforeEach(() => estimate.mockReset().mockResolvedValue(2))
afterEach(cleanup)

function Form({ start = '', ...props }: PasswordInputProps & { start?: string }) {
  const [value, setValue] = useState(start)
  return <PasswordInput name="password" label="Password" value={value} onChange={setValue} {...props} />
}

const field = () => screen.getByLabelText<HTMLInputElement>('Password')
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const countLit = () => document.querySelectorAll('i[class*="lit"]').length

it.each(['', 'secret-of-twenty-chars'])('shows eight bullets for any password that cannot be changed (%j)', value => {
  render(<Form start={value} disabled />)
  expect([field().type, field().value]).toEqual(['text', '••••••••'])
})

it('can be read on request, and hides again when it is emptied', () => {
  render(<Form />)
  const eye = screen.getByRole('button')
  fireEvent.click(eye)
  // The click on an empty field is ignored, so a password typed later doesn't appear in the open.
  expect(field().type).toBe('password')
  type('secret')
  fireEvent.click(eye)
  expect(field().type).toBe('text')
  type('')
  type('s')
  expect(field().type).toBe('password')
})

it('asks for a score from eight characters on', async () => {
  render(<Form withMeter />)
  expect(countLit()).toBe(0)
  type('1234567')
  expect(countLit()).toBe(1)
  expect(screen.getByRole('status').textContent).toBe('forms.errors.password_too_short')
  expect(estimate).not.toHaveBeenCalled()

  type('12345678')
  await waitFor(() => expect(countLit()).toBe(3))
  expect(estimate).toHaveBeenCalledExactlyOnceWith('12345678')
  expect(screen.getByRole('status').textContent).toBe('password_strength.good')
})

it('shows the score of the latest password when answers take long', async () => {
  let answer: (score: number) => void = () => undefined
  // The first question stays open until answer(0). Meanwhile "password but" is replaced before
  // anyone asks for it, and the late 0 is dropped because its password is no longer wanted; the 4
  // lights five bars.
  estimate.mockImplementationOnce(() => new Promise(resolve => (answer = resolve))).mockResolvedValue(4)
  render(<Form withMeter />)
  type('password')
  await waitFor(() => expect(estimate).toHaveBeenCalledTimes(1))
  type('password but')
  type('password but long')
  answer(0)
  await waitFor(() => expect(countLit()).toBe(5))
  expect(estimate.mock.calls.flat()).toEqual(['password', 'password but long'])
})

it.each([
  ['with the next letter', () => type('long enough!')],
  ['with the network', () => window.dispatchEvent(new Event('online'))],
])('goes on without a score when the estimator is missing, which comes %s', async (_, bringBack) => {
  const warn = vi.spyOn(console, 'warn').mockReset().mockReturnValue()
  // Only the first question fails. The one after bringBack gets the usual 2, hence three bars.
  estimate.mockRejectedValueOnce(new Error('offline'))
  render(<Form withMeter />)
  type('long enough')
  await waitFor(() => expect(warn).toHaveBeenCalled())
  bringBack()
  await waitFor(() => expect(countLit()).toBe(3))
})

it('an empty password with an error has a description but no lit bar', () => {
  // The error alone brings up the description. No alert appears because the meter's text replaces
  // the field's own message.
  render(<Form withMeter error="forms.errors.password_blank" />)
  expect(countLit()).toBe(0)
  expect(screen.getByRole('status').textContent).toBe('forms.errors.password_too_short')
  expect(screen.queryByRole('alert')).toBeNull()
})
