import {
  type DicomJson,
  formatName,
  getDateOfBirth,
  getDateOfBirthTimestamp,
  getModalities,
  getString,
  getStudyDateTime,
  getStudyDateTimestamp,
} from './dicom-json-reader'

/** The person names of a study. Each may carry the account number of whom it names. */
const PERSONS = {
  patientLastFirstName: '00100010',
  referringPhysician: '00080090',
  performingPhysician: '00081050',
  operator: '00081070',
  author: '00081060',
  schedulingPhysician: '00400006',
  attendingPhysician: '00080091',
}

const TEXTS = {
  gender: '00100040',
  patientId: '00100020',
  studyDescription: '00081030',
  accessionNumber: '00080050',
  studyId: '00200010',
  studyInstanceUid: '0020000D',
}

export type PersonField = keyof typeof PERSONS

/** What the results show, asked for by tag: some archives leave out part of it when they are asked for everything. */
export const COLUMN_FIELDS = [...Object.values(PERSONS), ...Object.values(TEXTS)]
  .map(tag => `&includefield=${tag}`)
  .join('')

/** One study as the results show it. */
export type QidoEntity = Record<PersonField | keyof typeof TEXTS, string> & {
  dateOfBirth: string
  dateOfBirthTimestamp?: number
  studyDateTime: string
  studyDateTimestamp?: number
  modality: string
}

const mapValues = <K extends string, T>(tags: Record<K, string>, read: (tag: string) => T) =>
  Object.fromEntries(Object.entries<string>(tags).map(([field, tag]) => [field, read(tag)])) as Record<K, T>

/** Longer than any text of a study may be. */
const MAX_LENGTH = 1024

/** A text of megabytes would hold up the whole window. */
export const clip = <T extends object>(texts: T) =>
  Object.fromEntries(
    Object.entries(texts).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.slice(0, MAX_LENGTH) : value,
    ]),
  ) as T

export const mapToQidoEntity = (study: DicomJson): QidoEntity =>
  clip({
    ...mapValues(PERSONS, tag => formatName(study, tag).name),
    ...mapValues(TEXTS, tag => getString(study, tag)),
    dateOfBirth: getDateOfBirth(study),
    dateOfBirthTimestamp: getDateOfBirthTimestamp(study),
    studyDateTime: getStudyDateTime(study),
    studyDateTimestamp: getStudyDateTimestamp(study),
    modality: getModalities(study),
  })

export type Suffixes = Partial<Record<PersonField, string>>

/** The account numbers that a study's names carry. */
export function extractSuffixes(study: DicomJson): Suffixes {
  const ids = Object.entries(mapValues(PERSONS, tag => formatName(study, tag).userId))
  return Object.fromEntries(ids.filter(([, id]) => id))
}
