/*
 * Turns the values of a search form into a query builder. The date is set first, as it may need
 * the picked day that is held apart from the values; the other fields are then told apart by type,
 * objects as the modality and strings through `SETTERS`. The caller gets the builder and can still
 * turn pages before building the address.
 */
import { QidoQueryBuilder } from './qido-query-builder'
import { getStudyDates } from './study-dates'
import { ANY, QidoSearchField, type SearchTextField, type StudySearchValues } from './study-search-values'

/**
 * `true` marks a given name. Both parts share one parameter: Doe and John become `Doe*^John*`, in
 * whichever order they are set.
 */
const SETTERS: Record<SearchTextField, (builder: QidoQueryBuilder, text: string) => unknown> = {
  [QidoSearchField.AccessionNumber]: (builder, text) => builder.setAccessionNumber(text),
  [QidoSearchField.PatientLastName]: (builder, text) => builder.setPatientName(text),
  [QidoSearchField.PatientFirstName]: (builder, text) => builder.setPatientName(text, true),
  [QidoSearchField.PatientId]: (builder, text) => builder.setPatientID(text),
  [QidoSearchField.ReferringPhysicianLastName]: (builder, text) => builder.setReferringPhysicianName(text),
  [QidoSearchField.ReferringPhysicianFirstName]: (builder, text) => builder.setReferringPhysicianName(text, true),
  [QidoSearchField.StudyId]: (builder, text) => builder.setStudyID(text),
  [QidoSearchField.StudyInstanceUid]: (builder, text) => builder.setStudyInstanceUID(text),
}

/** The search that a filled form stands for. */
export function buildQuery(baseUrl: string, values: StudySearchValues, customDate: Date | null): QidoQueryBuilder {
  const builder = new QidoQueryBuilder(baseUrl)
  const { from, to } = getStudyDates(values.StudyDate, customDate)
  builder.setStudyDate(from, to)
  for (const [field, value] of Object.entries(values)) {
    // Already set above; as an object it would be taken for a modality here.
    if (field === QidoSearchField.StudyDate) continue
    if (typeof value === 'object') {
      if (value.id !== ANY) builder.setModalitiesInStudy(value.id)
    } else {
      const text = value.trim() // what is pasted often brings a blank along, and no archive finds that
      // Blank fields add no parameter, and a key without a setter is passed over.
      if (text) SETTERS[field as SearchTextField]?.(builder, text)
    }
  }
  return builder
}
