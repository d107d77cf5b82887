/*
 * Drives both selects through the rendered input, as a user would, and checks the shown text, the
 * open rows and the order of the reports. `Form` holds the value in state, so a choice comes back
 * as the field's text; the multiple select gets a fixed value instead. Both callbacks write into
 * the one mock `reports`, which is what makes their order visible, and it is emptied before each
 * test.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { i18n } from 'src/core/language/i18n'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MultipleSelect } from './MultipleSelect'
import { Select, type SelectProps } from './Select'

const OPTIONS = [
  { value: 'en', label: 'English' },
  { value: 'de', label: 'German (Deutsch)' },
  { value: 'fr', label: 'languages.fr' },
  { value: 'it', label: 'Italian', isPreferred: true },
]
// Only "languages.fr" is a translation key here; the other labels have no text of their own and
// are expected unchanged.
i18n.setTexts('en', { languages: { fr: 'French' } })

const reports = vi.fn()
beforeEach(() => reports.mockClear())
afterEach(cleanup)

const report = {
  onChange: (value: unknown) => reports(value),
  onBlur: () => reports('blur'),
}

function Form({ start = '', ...props }: Partial<SelectProps> & { start?: string }) {
  const [value, setValue] = useState(start)
  return (
    <Select
      name="language"
      label="Language"
      options={OPTIONS}
      value={value}
      onBlur={report.onBlur}
      onChange={next => {
        setValue(next)
        reports(next)
      }}
      {...props}
    />
  )
}

const field = () => screen.getByRole<HTMLInputElement>('combobox')
const press = (...keys: string[]) => keys.forEach(key => fireEvent.keyDown(field(), { key }))
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const options = () => screen.queryAllByRole('option').map(option => option.textContent)

it('shows translated labels and reports the chosen value, then blur', () => {
  render(<Form start="fr" />)
  expect(field().value).toBe('French')
  fireEvent.mouseDown(field())
  expect(options()).toEqual(['English', 'German (Deutsch)', 'French', 'Italian'])
  fireEvent.click(screen.getByText('German (Deutsch)'))
  // `flat` removes one level, the argument list of each call, so the calls ('de') and ('blur')
  // read as one sequence.
  expect(reports.mock.calls.flat()).toEqual(['de', 'blur'])
  expect([field().value, options()]).toEqual(['German (Deutsch)', []])
})

it('clearing reports an empty value and then blur; leaving the field reports nothing', () => {
  render(<Form start="en" clearable />)
  fireEvent.focus(field())
  fireEvent.blur(field())
  expect(reports).not.toHaveBeenCalled()
  // The arrow is no button, so the clear button is the only one that this can find.
  fireEvent.click(screen.getByRole('button'))
  expect(reports.mock.calls.flat()).toEqual(['', 'blur'])
})

it.each([
  ['arrows', false, ['ArrowDown', 'ArrowDown', 'Enter'], 'de'],
  ['the end', false, ['ArrowDown', 'End', ' '], 'it'],
  ['a letter', false, ['ArrowDown', 'f', 'Enter'], 'fr'],
  ['letters while it is closed', false, ['g', 'Enter'], 'de'],
  ['not beyond the first', false, ['ArrowDown', 'ArrowUp', 'Enter'], 'en'],
  ['arrows beside a search text', true, ['ArrowDown', 'ArrowDown', 'Enter'], 'de'],
])('chooses by keys: %s', (_, searchable, keys, expected) => {
  render(<Form searchable={searchable} />)
  // Nothing is chosen at the start, so the first arrow opens the list at row 0 and the second
  // moves to row 1, "de". A letter on the closed field opens the list and jumps in one press.
  press(...keys)
  expect(reports.mock.calls.flat()).toEqual([expected, 'blur'])
})

it('Escape closes the list and nothing else', () => {
  const close = vi.fn()
  document.addEventListener('keydown', close)
  render(<Form start="en" />)
  press('ArrowDown', 'ArrowDown', 'Escape')
  expect([options(), field().value]).toEqual([[], 'English'])
  // The field stops the keys that it handles before they reach the document. The next Escape meets
  // a closed list, is not handled and gets through.
  expect(close).not.toHaveBeenCalled()
  press('Escape')
  expect(close).toHaveBeenCalledOnce()
  document.removeEventListener('keydown', close)
})

it('a search narrows the list until the field is left', () => {
  render(<Form start="en" searchable />)
  // The letter's keydown opens the list first, so the change after it is taken as search text in
  // full.
  press('g')
  type('ger')
  expect(options()).toEqual(['German (Deutsch)'])
  // A match has to begin at the start of a word, so the middle of "German" finds nothing.
  type('erman')
  expect(screen.getByRole('listbox').textContent).toBe('forms.errors.no_options')
  fireEvent.blur(field())
  expect([field().value, options()]).toEqual(['English', []])
})

it('several choices stand in the order of the options', () => {
  render(<MultipleSelect name="many" options={OPTIONS} value={['it', 'en']} isSearchable {...report} />)
  expect(screen.getAllByRole('button').map(button => button.getAttribute('aria-label'))).toEqual([
    'buttons.delete: English',
    'buttons.delete: Italian',
  ])
  // English and Italian are tags, so the list holds German and French. The first key opens it at
  // German and Enter appends that to the tags.
  press('ArrowDown', 'Enter')
  expect(reports.mock.calls.flat()).toEqual([['en', 'it', 'de'], 'blur'])
  reports.mockClear()
  press('Backspace')
  fireEvent.blur(field())
  // The value prop never changed, so Backspace drops Italian from the two original tags. The
  // second 'blur' comes from leaving the field.
  expect(reports.mock.calls.flat()).toEqual([['en'], 'blur', 'blur'])
})
