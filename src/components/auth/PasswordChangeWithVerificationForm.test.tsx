/*
 * Sends the form with a code that is turned down and then types another one. The submit mock
 * resolves while the form stays mounted, which is all that the form takes as a refusal.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { PasswordChangeWithVerificationForm } from './PasswordChangeWithVerificationForm'

vi.mock(import('../forms/password-strength'), async original => ({
  ...(await original()),
  getPasswordStrengthScore: async () => 2,
}))
afterEach(cleanup)

it('after a wrong code the next one is typed into its own field, not into the password', async () => {
  const submit = vi.fn(async () => undefined)
  render(<PasswordChangeWithVerificationForm onSubmit={submit} onCancel={() => undefined} />)
  const code = screen.getByRole<HTMLInputElement>('textbox', { name: 'forms.labels.code' })
  const password = screen.getByLabelText<HTMLInputElement>(/forms\.labels\.new_password_2/)
  fireEvent.change(code, { target: { value: '123456' } })
  fireEvent.change(password, { target: { value: 'Quiet-River-2208' } })
  password.focus()
  fireEvent.submit(password.form!)
  await waitFor(() => expect(submit).toHaveBeenCalledOnce())
  // Lets the awaited submit end, so that the code is marked as refused before more is typed.
  await act(async () => undefined)
  expect(document.activeElement).toBe(code)
  // The old code is still in the field, so one more key makes 1234567; only the 7 may stay.
  fireEvent.change(code, { target: { value: '1234567' } })
  expect([code.value, password.value]).toEqual(['7', 'Quiet-River-2208'])
})
