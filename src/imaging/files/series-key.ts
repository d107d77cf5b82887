import type { DicomInfo } from './dicom-info'

type Patient = Pick<DicomInfo, 'patientName' | 'patientBirthDate' | 'patientSex'>

const UNKNOWN = 'UNKNOWN'
/** Keys stay the same when somebody changes the language of the interface. */
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

function writeDay(timestamp: number): string {
  const date = new Date(timestamp)
  return `${String(date.getDate()).padStart(2, '0')} ${MONTHS[date.getMonth()]} ${date.getFullYear()}`
}

/** Who somebody is, by what every file of a study says. */
export function getPatientKey({ patientName, patientBirthDate, patientSex }: Patient): string {
  const birthDate = patientBirthDate === undefined ? UNKNOWN : writeDay(patientBirthDate)
  return [patientName || UNKNOWN, birthDate, patientSex || UNKNOWN].join('@')
}

/** Names a series in the message being written. */
export const getSeriesKey = (info: Patient & Pick<DicomInfo, 'studyId' | 'seriesId'>): string =>
  [getPatientKey(info), info.studyId, info.seriesId].join('||')

/** Null for what names no series. Only the name of a patient may hold the sign that stands between the parts. */
export function readSeriesKey(key: string): { patientId: string; studyId: string; seriesId: string } | null {
  const [, patientId, studyId, seriesId] = /^(.*)\|\|([^|]+)\|\|([^|]+)$/s.exec(key) ?? []
  return patientId?.split('@', 3).length === 3 ? { patientId, studyId, seriesId } : null
}
