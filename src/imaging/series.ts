import type { DicomMetadata } from 'src/storage/records'
import type { DicomInfo } from './dicom-info'

/** An image, or another object of a study, with its content; `crc` is its checksum in archives. */
export type SeriesImage = { info: DicomInfo; hash: string; crc: number; content: Blob }
/** In their order. */
export type Series = readonly SeriesImage[]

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
export const getSeriesKey = (info: DicomInfo): string => [getPatientKey(info), info.studyId, info.seriesId].join('||')

/** Null for what names no series. Only the name of a patient may hold the sign that stands between the parts. */
export function readSeriesKey(key: string): { patientId: string; studyId: string; seriesId: string } | null {
  const [, patientId, studyId, seriesId] = /^(.*@.*@.*)\|\|([^|]+)\|\|([^|]+)$/s.exec(key) ?? []
  return seriesId ? { patientId, studyId, seriesId } : null
}

/** Devices that don't number their images send them in their order. */
const orderImages = (images: readonly SeriesImage[]): Series =>
  images
    .map((image, i) => ({ image, number: image.info.instanceNumber ?? i + 1 }))
    .sort((a, b) => a.number - b.number)
    .map(({ image }) => image)

/** All series by their keys, with what was there before: an image that comes again is there once. */
export function groupSeries(
  images: readonly SeriesImage[],
  known: ReadonlyMap<string, Series> = new Map(),
): Map<string, Series> {
  const groups = new Map<string, Map<string, SeriesImage>>()
  for (const image of [...Array.from(known.values()).flat(), ...images]) {
    const key = getSeriesKey(image.info)
    const group = groups.get(key) ?? new Map<string, SeriesImage>()
    groups.set(key, group)
    if (!group.has(image.info.sopInstanceId)) group.set(image.info.sopInstanceId, image)
  }
  return new Map(Array.from(groups, ([key, group]) => [key, orderImages([...group.values()])]))
}

/** What the message tells of a series. */
export function describeSeries(series: Series): DicomMetadata {
  const [{ info }] = series
  const frames = series.reduce((sum, image) => sum + image.info.numberOfFrames, 0)
  return {
    patientName: info.patientName,
    patientBirthDate: info.patientBirthDate,
    patientSex: info.patientSex,
    studyId: info.studyId,
    studyDate: info.studyDate,
    studyDescription: info.studyDescription,
    seriesId: info.seriesId,
    seriesDescription: info.seriesDescription,
    seriesNumber: info.seriesNumber,
    seriesLength: info.isBiPlane ? series.length : frames,
    seriesDate: info.seriesDate,
    modality: info.modality,
    sopClassId: info.sopClassId,
    sopClassType: info.sopClassType,
    institutionName: info.institutionName,
    accessionNumber: info.accessionNumber,
  }
}

type PatientChoice =
  | { patientId: string; areOthersIgnored: boolean }
  /** Somebody has to say which of them. */
  | { candidates: readonly string[] }
  /** The message is about somebody else. */
  | null

/** A message is about one patient. `current` is whose images it has already; `found` are those of the new images. */
export function choosePatient(current: string | null, found: readonly string[]): PatientChoice {
  const patientId = current ?? found[0]
  if (!found.includes(patientId)) return null
  return current || found.length === 1 ? { patientId, areOthersIgnored: found.length > 1 } : { candidates: found }
}
