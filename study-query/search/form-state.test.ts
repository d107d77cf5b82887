/*
 * Checks how the search form is filled from a saved search, when it may be submitted and which
 * letters it strips from names. Saved searches are given whole, partly filled, damaged or as null,
 * and the form has to come up usable each time.
 */
import { expect, it } from 'vitest'
import { cleanText, getDefaultDate, getFormState, isSearchable, toDateOption } from './form-state'
import { QidoSearchField } from './study-search-values'

const ANY = { id: 'Any', text: 'Any' }

it('a fresh form can be searched with, one that asks for everything cannot', () => {
  const { values } = getFormState(null)
  expect([values.Modality.id, values.StudyDate.id, isSearchable(values)]).toEqual(['CR', 'Any', true])
  // Blanks alone are no search text, so this form still asks for everything.
  const everything = { ...values, Modality: ANY, PatientId: '  ' }
  expect(isSearchable(everything)).toBe(false)
  expect(isSearchable({ ...everything, PatientId: '1' })).toBe(true)
  expect(isSearchable({ ...everything, StudyDate: { id: 'Today', text: '' } })).toBe(true)
})

it('the last search comes back with the day that was picked, and damaged parts of it as new', () => {
  const day = new Date(2024, 4, 7)
  // The picked day is saved as its timestamp in the option's id, from which customDate is read
  // back.
  const saved = { PatientLastName: 'We', StudyDate: toDateOption(day) }
  expect(getFormState(saved)).toMatchObject({
    customDate: day,
    values: { ...saved, Modality: { id: 'CR' }, StudyId: '' },
  })
  // This id is neither a preset nor a number, so the date starts anew at Any.
  expect(getFormState({ StudyDate: { id: 'gone', text: '' } })).toMatchObject({
    customDate: null,
    values: { StudyDate: ANY },
  })
})

it('a date that is not picked after all goes back to the choice of the last search', () => {
  const Today = { id: 'Today', text: 'Today' }
  expect(getDefaultDate({ StudyDate: Today })).toEqual(Today)
  for (const saved of [null, {}, { StudyDate: toDateOption(new Date()) }]) expect(getDefaultDate(saved)).toEqual(ANY)
})

it('the letters that part a pattern stay out of names only', () => {
  expect(cleanText(QidoSearchField.PatientLastName, 'D^o,e*')).toBe('Doe')
  expect(cleanText(QidoSearchField.PatientId, 'D^o,e*')).toBe('D^o,e*')
})
