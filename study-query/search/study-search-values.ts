/** The fields of the search form; each value equals its name. */
export enum QidoSearchField {
  PatientLastName = 'PatientLastName',
  PatientFirstName = 'PatientFirstName',
  PatientId = 'PatientId',
  StudyId = 'StudyId',
  StudyInstanceUid = 'StudyInstanceUid',
  StudyDate = 'StudyDate',
  Modality = 'Modality',
  ReferringPhysicianLastName = 'ReferringPhysicianLastName',
  ReferringPhysicianFirstName = 'ReferringPhysicianFirstName',
  AccessionNumber = 'AccessionNumber',
}

export type PickerOption = { id: string; text: string }

export type SearchTextField = Exclude<QidoSearchField, QidoSearchField.StudyDate | QidoSearchField.Modality>

export type StudySearchValues = Record<SearchTextField, string> &
  Record<QidoSearchField.StudyDate | QidoSearchField.Modality, PickerOption>

/**
 * The compiler checks each entry, but not that the list is complete. A new text field has to be
 * added here as well, or getFormState leaves it undefined and isSearchable overlooks it.
 */
export const SEARCH_TEXT_FIELDS: readonly SearchTextField[] = [
  QidoSearchField.PatientFirstName,
  QidoSearchField.PatientLastName,
  QidoSearchField.PatientId,
  QidoSearchField.AccessionNumber,
  QidoSearchField.StudyId,
  QidoSearchField.StudyInstanceUid,
  QidoSearchField.ReferringPhysicianLastName,
  QidoSearchField.ReferringPhysicianFirstName,
]

/**
 * Has to equal StudyDatePreset.Any: isSearchable compares the ids of both pickers with it to see
 * whether they narrow the search.
 */
export const ANY = 'Any'

export const MODALITIES = [ANY, ...'CT MR PT CR DX XA MG NM RF US ES ECG SM SR OT'.split(' ')]
export const DEFAULT_MODALITY: PickerOption = { id: 'CR', text: 'CR' }

export enum StudyDatePreset {
  Any = 'Any',
  Today = 'Today',
  LastTwoDays = 'LastTwoDays',
  ThisWeek = 'ThisWeek',
  LastTwoWeeks = 'LastTwoWeeks',
  CustomDate = 'CustomDate',
}

/**
 * False for a day picked in the calendar, whose id is a timestamp; this is how the form tells such
 * a day from a preset.
 */
export const isPreset = (id: string): id is StudyDatePreset => Object.values<string>(StudyDatePreset).includes(id)
