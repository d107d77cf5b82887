import type { PersonField } from '../../search/qido-entity'
import type { QidoTextKey } from '../../texts'

/** The data columns in their first order; each value is the field of a row that the column shows. */
export enum QidoGridField {
  PatientLastFirstName = 'patientLastFirstName',
  Gender = 'gender',
  StudyDateTime = 'studyDateTime',
  Modality = 'modality',
  StudyDescription = 'studyDescription',
  ReferringPhysician = 'referringPhysician',
  PerformingPhysician = 'performingPhysician',
  PatientId = 'patientId',
  DateOfBirth = 'dateOfBirth',
  AccessionNumber = 'accessionNumber',
  StudyId = 'studyId',
  StudyInstanceUid = 'studyInstanceUid',
  Operator = 'operator',
  Author = 'author',
  SchedulingPhysician = 'schedulingPhysician',
  AttendingPhysician = 'attendingPhysician',
}

export type GridColumn = {
  titleKey: QidoTextKey
  /** Pixels for text of the usual size, in a wide grid and in one under 900. */
  widths: readonly [wide: number, tight: number]
  /** Conditions for texts, or a choice among the values of the page. */
  menu: 'condition' | 'values'
  /** It names somebody who may have an account. */
  isContact?: boolean
  /** Dates are sorted by what they mean, not by how they are written. */
  sortField?: 'studyDateTimestamp' | 'dateOfBirthTimestamp'
  /** On a phone, where values stand without a head, it says what it is. */
  isNamed?: boolean
}

const person = (name: string): GridColumn => ({
  titleKey: `forms.labels.${name}` as QidoTextKey,
  widths: [240, 190],
  menu: 'condition',
  isContact: true,
  isNamed: true,
})

export const GRID_COLUMNS: Readonly<Record<QidoGridField, GridColumn>> = {
  patientLastFirstName: {
    titleKey: 'forms.labels.patient_last_firstname',
    widths: [240, 200],
    menu: 'condition',
    isContact: true,
  },
  gender: { titleKey: 'forms.labels.gender', widths: [100, 64], menu: 'values' },
  studyDateTime: {
    titleKey: 'forms.labels.study_date_time',
    widths: [180, 136],
    menu: 'values',
    sortField: 'studyDateTimestamp',
  },
  modality: { titleKey: 'forms.labels.modality', widths: [110, 76], menu: 'values' },
  studyDescription: { titleKey: 'forms.labels.study_description', widths: [300, 220], menu: 'condition' },
  referringPhysician: person('referring_physician'),
  performingPhysician: person('performing_physician'),
  patientId: { titleKey: 'forms.labels.patient_id', widths: [160, 110], menu: 'values', isNamed: true },
  dateOfBirth: {
    titleKey: 'forms.labels.date_of_birth',
    widths: [140, 110],
    menu: 'values',
    sortField: 'dateOfBirthTimestamp',
    isNamed: true,
  },
  accessionNumber: { titleKey: 'forms.labels.accession_number', widths: [180, 130], menu: 'values', isNamed: true },
  studyId: { titleKey: 'forms.labels.study_id', widths: [160, 90], menu: 'values', isNamed: true },
  studyInstanceUid: { titleKey: 'forms.labels.study_instance_uid', widths: [300, 300], menu: 'values', isNamed: true },
  operator: person('operator'),
  author: person('author'),
  schedulingPhysician: person('scheduling_physician'),
  attendingPhysician: person('attending_physician'),
}

export const MIN_COLUMN_WIDTH = 100

export const isContactField = (field: QidoGridField): field is QidoGridField & PersonField =>
  GRID_COLUMNS[field].isContact === true

/** The saved order, with each column that it lacks behind the one that it first followed. */
export function restoreOrder(saved: readonly string[]): QidoGridField[] {
  const fields = Object.values(QidoGridField)
  const order = [...new Set(saved)].filter((name): name is QidoGridField => fields.includes(name as QidoGridField))
  fields.forEach((field, index) => {
    if (order.includes(field)) return
    const neighbour = fields.slice(0, index).findLast(other => order.includes(other))
    order.splice(neighbour ? order.indexOf(neighbour) + 1 : order.length, 0, field)
  })
  return order
}
