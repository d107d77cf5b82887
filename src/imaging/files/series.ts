import type { DataSet } from 'dicom-parser'
import { toClock } from 'src/core/time/stored-day'
import type { DicomMetadata } from 'src/storage/records'
import { readText } from './dicom-dataset'
import { type DicomInfo, readPatient } from './dicom-info'
import { DICOM_TAGS } from './dicom-tags'
import { getSeriesKey } from './series-key'

/** An image, or another object of a study, with its content; `crc` is its checksum in archives. */
export type SeriesImage = {
  info: DicomInfo
  hash: string
  crc: number
  content: Blob
  /** The private file that holds a copy. */
  storedIn?: string
}
/** In their order. */
export type Series = readonly SeriesImage[]

/** Of a file that may be damaged; nothing where it ends before it tells. */
export function findSeriesKey(dataset: DataSet): string | undefined {
  const studyId = readText(dataset, DICOM_TAGS.STUDY_ID)
  const seriesId = readText(dataset, DICOM_TAGS.SERIES_ID)
  return studyId && seriesId ? getSeriesKey({ ...readPatient(dataset), studyId, seriesId }) : undefined
}

/** Devices that don't number their images send them in their order. */
const orderImages = (images: readonly SeriesImage[]): Series =>
  images
    .map((image, i) => ({ image, number: image.info.instanceNumber ?? i + 1 }))
    .sort((a, b) => a.number - b.number)
    .map(({ image }) => image)

/** By study, then by the numbers that the device has given them. */
const compareSeries = ([{ info: a }]: Series, [{ info: b }]: Series) =>
  (a.studyDate ?? 0) - (b.studyDate ?? 0) || Number(a.seriesNumber ?? 0) - Number(b.seriesNumber ?? 0)

/** Some programs give all images of a series one id. Then only their numbers tell which one has come again. */
function getImageKey({ sopInstanceId, instanceNumber }: DicomInfo, group: ReadonlyMap<string, SeriesImage>): string {
  const known = group.get(sopInstanceId)?.info.instanceNumber
  const isOther = known !== undefined && instanceNumber !== undefined && known !== instanceNumber
  return isOther ? `${sopInstanceId} ${instanceNumber}` : sopInstanceId
}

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
    const imageKey = getImageKey(image.info, group)
    if (!group.has(imageKey)) group.set(imageKey, image)
  }
  const ordered = Array.from(groups, ([key, group]) => [key, orderImages([...group.values()])] as const)
  return new Map(ordered.sort(([, a], [, b]) => compareSeries(a, b)))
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
    studyClock: info.studyDate === undefined ? undefined : toClock(info.studyDate),
    seriesClock: info.seriesDate === undefined ? undefined : toClock(info.seriesDate),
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
