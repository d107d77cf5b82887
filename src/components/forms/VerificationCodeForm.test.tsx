import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { VerificationCodeForm } from './VerificationCodeForm'

afterEach(cleanup)

it('hands over a whole code, and says what is missing before', async () => {
  const submit = vi.fn()
  render(<VerificationCodeForm onSubmit={submit} onCancel={() => undefined} />)
  const code = screen.getByRole('textbox')
  const send = screen.getByRole('button', { name: 'buttons.ok' })

  fireEvent.change(code, { target: { value: '12 34a' } })
  expect(send.getAttribute('aria-disabled')).toBe('true')
  fireEvent.click(send)
  expect((await screen.findByRole('alert')).textContent).toBe('forms.errors.v_code_length?count=6')
  expect(submit).not.toHaveBeenCalled()

  fireEvent.paste(code, { clipboardData: { getData: () => ' 567 890\n' } })
  fireEvent.click(send)
  await waitFor(() => expect(submit).toHaveBeenCalledExactlyOnceWith('567890'))
})
