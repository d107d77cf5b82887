/*
 * Drives the code form through its text box and its OK button, then checks what reaches `onSubmit`
 * and what stays in the box. The first test goes from an incomplete code to a pasted whole one.
 * The table sends a code that gets the user no further and then enters something in five ways.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { VerificationCodeForm } from './VerificationCodeForm'

afterEach(cleanup)

it('hands over a whole code, and says what is missing before', async () => {
  const submit = vi.fn()
  render(<VerificationCodeForm onSubmit={submit} onCancel={() => undefined} />)
  const code = screen.getByRole('textbox')
  const send = screen.getByRole('button', { name: 'buttons.ok' })

  // Six characters, but four digits: the blank and the letter don't count, so the form still takes
  // the code as too short.
  fireEvent.change(code, { target: { value: '12 34a' } })
  expect(send.getAttribute('aria-disabled')).toBe('true')
  // The button is marked as disabled but still takes the click, which is what brings up the
  // message.
  fireEvent.click(send)
  expect((await screen.findByRole('alert')).textContent).toBe('forms.errors.v_code_length?count=6')
  expect(submit).not.toHaveBeenCalled()

  // The pasted digits replace the four from before, and the blanks and the line break are dropped.
  fireEvent.paste(code, { clipboardData: { getData: () => ' 567 890\n' } })
  fireEvent.click(send)
  await waitFor(() => expect(submit).toHaveBeenCalledExactlyOnceWith('567890'))
})

describe('after a wrong code', () => {
  const change = (value: string) => (field: HTMLElement) => fireEvent.change(field, { target: { value } })
  const paste = (text: string) => (field: HTMLElement) =>
    fireEvent.paste(field, { clipboardData: { getData: () => text } })

  it.each([
    ['a typed digit begins a new one', change('1234567'), '7'],
    ['a pasted one takes its place', paste('654321'), '654321'],
    ['one that the browser fills in takes its place', change('654321'), '654321'],
    ['one that the keyboard of a phone types takes its place', change('123456654321'), '654321'],
    ['Backspace still mends its end', change('12345'), '12345'],
  ])('%s', async (_, enter, left) => {
    // It resolves while the form stays on screen, which the form takes as a refusal of the code.
    const submit = vi.fn(async () => undefined)
    render(<VerificationCodeForm onSubmit={submit} />)
    const code = screen.getByRole<HTMLInputElement>('textbox', { name: 'forms.labels.code' })
    change('123456')(code)
    change('1234567')(code)
    expect(code.value).toBe('123456') // nothing is replaced before it was sent
    const send = screen.getByRole('button', { name: 'buttons.ok' })
    // `fireEvent.click` moves no focus. Without this line the box might simply have kept its focus
    // from the start, and the last check would prove nothing.
    send.focus()
    fireEvent.click(send)
    await waitFor(() => expect(submit).toHaveBeenCalledExactlyOnceWith('123456'))
    // Lets the form store the refused code before the next entry, which is judged against it.
    await act(async () => undefined)
    await act(async () => enter(code))
    expect([code.value, document.activeElement, screen.queryByRole('alert')]).toEqual([left, code, null])
  })
})
