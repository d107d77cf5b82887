import { formatShortDate } from '../dates'
import {
  ANY,
  DEFAULT_MODALITY,
  isPreset,
  type PickerOption,
  QidoSearchField,
  SEARCH_TEXT_FIELDS,
  type SearchTextField,
  type StudySearchValues,
} from './study-search-values'

export type FormState = { values: StudySearchValues; customDate: Date | null }

const DEFAULT_DATE: PickerOption = { id: ANY, text: ANY }

/** What the date goes back to when no day is picked: the choice of the last search. */
export const getDefaultDate = (saved: Partial<StudySearchValues> | null): PickerOption =>
  saved?.StudyDate && isPreset(saved.StudyDate.id) ? saved.StudyDate : DEFAULT_DATE

export const toDateOption = (date: Date): PickerOption => ({ id: String(date.getTime()), text: formatShortDate(date) })

const readCustomDate = ({ id }: PickerOption): Date | null =>
  !isPreset(id) && /^-?\d+$/.test(id) && !Number.isNaN(new Date(Number(id)).getTime()) ? new Date(Number(id)) : null

/** What the form shows for the search that was last made on an archive, or for none. */
export function getFormState(saved: Partial<StudySearchValues> | null): FormState {
  const texts = SEARCH_TEXT_FIELDS.map(field => [field, String(saved?.[field] ?? '')])
  const date = saved?.StudyDate?.id ? saved.StudyDate : DEFAULT_DATE
  const customDate = readCustomDate(date)
  return {
    values: {
      ...(Object.fromEntries(texts) as Record<SearchTextField, string>),
      StudyDate: customDate ? date : getDefaultDate(saved),
      Modality: saved?.Modality?.id ? saved.Modality : DEFAULT_MODALITY,
    },
    customDate,
  }
}

/** A search for everything would ask the archive for years of studies. */
export const isSearchable = (values: StudySearchValues) =>
  SEARCH_TEXT_FIELDS.some(field => values[field].trim()) ||
  [values.Modality, values.StudyDate].some(({ id }) => id && id !== ANY)

const NAME_FIELDS = new Set<QidoSearchField>([
  QidoSearchField.PatientLastName,
  QidoSearchField.PatientFirstName,
  QidoSearchField.ReferringPhysicianLastName,
  QidoSearchField.ReferringPhysicianFirstName,
])

/** In names these letters part the pattern that is searched for. */
export const cleanText = (field: SearchTextField, text: string) =>
  NAME_FIELDS.has(field) ? text.replace(/[*,^]/g, '') : text
