/*
 * Runs the picker inside a small form that keeps its value, and records each change and each blur
 * in one list, `reports`. Comparing the whole list shows the order of the calls and also that
 * nothing else was reported.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { DatePicker, type DatePickerProps } from './DatePicker'

const reports = vi.fn()
// Loads the calendar's module beforehand, so that opening it in a test does not wait for the first
// import.
beforeAll(() => import('./Calendar'))
beforeEach(() => reports.mockClear())
afterEach(cleanup)

/**
 * Hands each reported value back as the new `value`, as a real form would; without this the field
 * would go on showing the old date.
 */
function Form({ start = '', ...props }: Partial<DatePickerProps> & { start?: string }) {
  const [value, setValue] = useState(start)
  const handleChange = (next: string) => {
    setValue(next)
    reports(next)
  }
  return (
    <DatePicker
      name="birth"
      label="Birth"
      dateLocaleFormat="dd.MM.yyyy"
      value={value}
      onChange={handleChange}
      onBlur={() => reports('blur')}
      {...props}
    />
  )
}
const field = () => screen.getByLabelText<HTMLInputElement>('Birth')
const type = (value: string) => fireEvent.change(field(), { target: { value } })

it('reports a typed date once it is one, in the form that is kept', () => {
  render(<Form />)
  type('02.11.196')
  expect(reports).not.toHaveBeenCalled()
  type('02.11.1961')
  expect(reports.mock.calls).toEqual([['1961-11-02']])
})

// An impossible day, a day after `max` and an unfinished text: none is reported, and leaving the
// field brings the old date back.
it.each(['30.02.2020', '01.01.2030', '1'])('%s leaves the date as it was', text => {
  render(<Form start="1961-11-02" max={new Date(2026, 0, 1)} />)
  type(text)
  fireEvent.blur(field())
  expect(reports.mock.calls).toEqual([['blur']])
  expect(field().value).toBe('02.11.1961')
})

// Two steps left from 2 November end on 31 October, in the month before.
it('takes a date from the calendar, also by keys', async () => {
  render(<Form start="1961-11-02" />)
  fireEvent.click(field())
  const day = await screen.findByRole('button', { name: /November 2nd, 1961/ })
  day.focus()
  fireEvent.keyDown(day, { key: 'ArrowLeft' })
  // Sent to the focused element, because the first step has moved the focus to another button.
  fireEvent.keyDown(document.activeElement!, { key: 'ArrowLeft' })
  expect(document.activeElement?.textContent).toBe('31')
  fireEvent.click(document.activeElement!)
  // A single report: walking through the days reports nothing.
  expect(reports.mock.calls).toEqual([['1961-10-31']])
  expect([field().value, screen.queryByRole('dialog')]).toEqual(['31.10.1961', null])
})

// The calendar is closed here, so the reset button is the only one.
it('is emptied by its button', () => {
  render(<Form start="1961-11-02" />)
  fireEvent.click(screen.getByRole('button'))
  expect([reports.mock.calls, field().value]).toEqual([[['']], ''])
})

// Typing reports none of these three. Leaving the field does, before the blur: the impossible date
// as typed, the one after `max` in the form of the value.
it.each([
  ['30.02.2020', ['30.02.2020']],
  ['01.01.2030', ['2030-01-01']],
  ['', ['']],
])('a form that says what is wrong with a date gets %j', (text, reported) => {
  render(<Form start="1961-11-02" max={new Date(2026, 0, 1)} keepsWrong />)
  type(text)
  fireEvent.blur(field())
  expect([reports.mock.calls.flat(), field().value]).toEqual([[...reported, 'blur'], text])
})
