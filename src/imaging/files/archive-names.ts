import { formatDateTime } from 'src/core/language/formatters'
import type { DicomInfo } from './dicom-info'
import type { Series } from './series'

const UNKNOWN = 'UNKNOWN'
const MAX_DESCRIPTION_LENGTH = 32
/** What would lead to another folder, or stands in no file name anywhere. */
const UNSAFE = /[/\\\p{Cc}]/gu

export const getZipNamePart = (text = ''): string => text.replace(UNSAFE, '_').trim() || UNKNOWN

const writeDate = (timestamp: number | undefined, time?: { use24Hours: boolean }) =>
  timestamp !== undefined
    ? formatDateTime({ timestamp, date: true, monthInNumber: true, dateSeparator: '-', time: !!time, ...time })
    : undefined

const joinParts = (...parts: (string | undefined)[]) => parts.map(getZipNamePart).join('_')

const getPatientParts = (info: DicomInfo) => [info.patientName, writeDate(info.patientBirthDate), info.patientSex]

/** Under which a series is sent and saved. */
export const getArchiveName = ([{ info }]: Series): string =>
  `${joinParts(...getPatientParts(info), writeDate(info.seriesDate), info.seriesId)}.zip`

/** The folders of a series in its archive, each in the one before; `modalities` are those of its whole study. */
export function getArchiveFolders([{ info }]: Series, modalities: readonly string[], use24Hours: boolean): string[] {
  const description = Array.from(info.studyDescription?.trim() ?? '')
    .slice(0, MAX_DESCRIPTION_LENGTH)
    .join('')
  const study = [writeDate(info.studyDate, { use24Hours }), [...new Set(modalities)].join('_'), description]
  const names = [
    joinParts(...getPatientParts(info)),
    joinParts(...study),
    joinParts(writeDate(info.seriesDate, { use24Hours }), info.seriesId),
  ]
  return names.map((_, i) => `${names.slice(0, i + 1).join('/')}/`)
}
