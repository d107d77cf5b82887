/*
 * Tests the phone input inside a real react-hook-form form, from typing and choosing a country to
 * validating, submitting and resetting. An output element mirrors the form's value, so the tests
 * can compare what the field shows with what the form holds.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useController, useForm } from 'react-hook-form'
import { FORM_RULES } from 'src/components/forms/form-rules'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { PhoneInput } from './PhoneInput'

// PhoneInput loads this module on demand. Loading it first keeps that time out of the waiting in
// the tests.
beforeAll(() => import('./PhoneField'))
afterEach(cleanup)

const submit = vi.fn()

function Form({ start = '', country }: { start?: string; country?: string }) {
  const { control, handleSubmit, reset } = useForm({ defaultValues: { phone: start } })
  const { field, fieldState } = useController({ control, name: 'phone', rules: FORM_RULES.phone })
  return (
    <form onSubmit={event => void handleSubmit(({ phone }) => submit(phone))(event)}>
      <PhoneInput {...field} label="Phone" defaultCountry={country} error={fieldState.error?.message} />
      <output>{field.value}</output>
      <button type="submit">Send</button>
      <button type="button" onClick={() => reset({ phone: '33142000000' })}>
        Load
      </button>
    </form>
  )
}

const field = () => screen.findByRole<HTMLInputElement>('textbox', { name: 'Phone' })
const send = () => fireEvent.click(screen.getByText('Send'))
/**
 * An output element has the role "status" by itself.
 */
const formValue = () => screen.getByRole('status').textContent

it('a country alone is no number: the dial code shows, and the form still asks for one', async () => {
  render(<Form country="fr" />)
  expect((await field()).value.trim()).toBe('+33')
  fireEvent.click(screen.getByRole('combobox'))
  // The letters search the list and Enter takes the match, here Germany.
  for (const key of ['g', 'e', 'r', 'Enter']) fireEvent.keyDown(screen.getByRole('combobox'), { key })
  expect((await field()).value.trim()).toBe('+49')
  expect(formValue()).toBe('')
  send()
  expect((await screen.findByRole('alert')).textContent).toBe('forms.errors.phone_blank')
  expect(submit).not.toHaveBeenCalled()
})

it('another country takes the number over, without what is dialled first only at home', async () => {
  render(<Form country="it" />)
  fireEvent.change(await field(), { target: { value: '+39 0664 1234567' } })
  // Italian numbers keep their leading 0, so it is part of the value here; Austria drops it once
  // it is chosen below.
  expect(formValue()).toBe('3906641234567')
  fireEvent.click(screen.getByRole('combobox'))
  for (const key of ['a', 'u', 's', 't', 'r', 'i', 'Enter']) fireEvent.keyDown(screen.getByRole('combobox'), { key })
  expect((await field()).value).toBe('+43 6641234567')
  expect(formValue()).toBe('436641234567')
})

it('an emptied field keeps its country', async () => {
  render(<Form start="436641234567" />)
  fireEvent.change(await field(), { target: { value: '' } })
  expect((await field()).value).toBe('')
  // No default country is given, so only the country remembered from the first number can turn
  // 0664 into 43664.
  fireEvent.change(await field(), { target: { value: '0664 7654321' } })
  expect(formValue()).toBe('436647654321')
})

// Only digits are compared, because grouping depends on the country and the length. Focus and blur
// must not report a number, or merely visiting the field would change stored data.
it.each(['3584012345678', '390669812345', '4366012345678901'])('%s is shown whole and stays as it is', async number => {
  render(<Form start={number} />)
  expect((await field()).value.replace(/\D/g, '')).toBe(number)
  fireEvent.focus(await field())
  fireEvent.blur(await field())
  expect(formValue()).toBe(number)
})

it('the form holds the digits of the whole number', async () => {
  render(<Form />)
  // The dial code in the text decides the country, whichever was chosen before.
  fireEvent.change(await field(), { target: { value: '+49 431 555' } })
  expect(formValue()).toBe('49431555')
  send()
  await waitFor(() => expect(submit).toHaveBeenCalledWith('49431555'))
})

it('shows a number that the form loads, with its country', async () => {
  render(<Form start="436641234567" />)
  expect((await field()).value).toBe('+43 6641234567')
  fireEvent.click(screen.getByText('Load'))
  // Nothing has been typed, so the field follows the loaded value, and the country is derived from
  // it.
  await waitFor(() => expect(screen.getByRole('combobox').getAttribute('aria-label')).toContain('France'))
  expect(formValue()).toBe('33142000000')
})
