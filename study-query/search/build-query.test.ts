/*
 * Checks the addresses that come from a filled form and from the builder itself: names with their
 * wildcards, trimmed and encoded text, date ranges and paging. Form values start from the defaults
 * of `getFormState`, and each case replaces only what it is about.
 */
import { expect, it } from 'vitest'
import { buildQuery } from './build-query'
import { getFormState } from './form-state'
import { QidoQueryBuilder } from './qido-query-builder'
import { getStudyDates } from './study-dates'
import { StudyDatePreset, type StudySearchValues } from './study-search-values'

const ANY = { id: 'Any', text: 'Any' }
/**
 * What a search without any filter asks for; the expected text of each row is added to it.
 */
const START = 'https://archive.example/dicom-web/studies?includefield=all&limit=30&offset=0'

it.each<[string, Partial<StudySearchValues>, string]>([
  ['nothing', {}, ''],
  ['a family name', { PatientLastName: 'Doe' }, '&PatientName=Doe*'],
  ['a given name', { PatientFirstName: 'John ' }, '&PatientName=*%5EJohn*'],
  [
    'both, whichever came first',
    { PatientFirstName: 'Ann Lee', PatientLastName: 'Müller' },
    '&PatientName=M%C3%BCller*%5EAnn+Lee*',
  ],
  ['only blanks', { PatientLastName: '  ', PatientId: ' ' }, ''],
  [
    'numbers',
    { PatientId: ' A&B=1 ', StudyId: '7\n', AccessionNumber: '*9' },
    '&PatientID=A%26B%3D1&StudyID=7&AccessionNumber=*9',
  ],
  ['a modality', { Modality: { id: 'CT', text: 'CT' } }, '&ModalitiesInStudy=CT'],
  ['who referred', { ReferringPhysicianLastName: 'Arzt' }, '&ReferringPhysicianName=Arzt*'],
])('a search for %s', (_, values, expected) => {
  const all = { ...getFormState(null).values, Modality: ANY, ...values }
  // The order of parameters doesn't matter, so both addresses are split and sorted before they are
  // compared. An `&` inside a value is encoded as %26 and isn't split.
  const sort = (url: string) => url.split('&').sort()
  expect(sort(buildQuery('https://archive.example/dicom-web', all, null).build())).toEqual(sort(START + expected))
})

it('a picked day is searched for alone', () => {
  // Months count from 0, so this is 29 February.
  const day = new Date(2024, 1, 29)
  const StudyDate = { id: String(day.getTime()), text: '' }
  const values = { ...getFormState(null).values, Modality: ANY, StudyDate }
  expect(buildQuery('https://a', values, day).build()).toContain('&StudyDate=20240229')
  // The id alone is no preset, so without the picked day no date is sent.
  expect(buildQuery('https://a', values, null).build()).not.toContain('StudyDate')
})

it.each([
  [StudyDatePreset.Today, '20240303-20240303'],
  [StudyDatePreset.LastTwoDays, '20240302-20240303'],
  [StudyDatePreset.ThisWeek, '20240226-20240303'],
  [StudyDatePreset.LastTwoWeeks, '20240219-20240303'],
  [StudyDatePreset.Any, null],
  ['no such choice', null],
])('on a Sunday, %s is %s', (id, expected) => {
  // 3 March 2024 is a Sunday, the last day of a week that began on Monday, 26 February. Two weeks
  // reach one Monday further back, to 19 February. One minute before midnight, the range must
  // still end on the same day.
  const { from, to } = getStudyDates({ id, text: '' }, null, new Date(2024, 2, 3, 23, 59))
  const url = new URL(new QidoQueryBuilder('https://a').setStudyDate(from, to).build())
  expect(url.searchParams.get('StudyDate')).toBe(expected)
})

it('pages begin at 1, and only an end means everything before it', () => {
  const builder = new QidoQueryBuilder('https://a')
    .goToPage(3)
    .goToPage(0)
    .setStudyDate(null, new Date(2024, 0, 5))
  // Page 3 at 30 a page starts at 60, and the page 0 asked for afterwards leaves that as it is.
  const { searchParams } = new URL(builder.build())
  expect([searchParams.get('offset'), searchParams.get('StudyDate')]).toEqual(['60', '-20240105'])
})
