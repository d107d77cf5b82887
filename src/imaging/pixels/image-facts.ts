import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { type DicomInfo, readPatient } from '../files/dicom-info'
import { DICOM_TAGS } from '../files/dicom-tags'
import { getDateAndTimeTemporalValue, type SrTemporalValue } from '../files/dicom-times'

/** Whose an image is, and when it was taken: by its own file, whatever else has been said of its series. */
export type ImageFacts = Pick<DicomInfo, 'patientName' | 'patientBirthDate' | 'patientSex'> & {
  seriesTime: SrTemporalValue | null
}

export function readImageFacts(dataset: DataSet): ImageFacts {
  const [date, time] = [DICOM_TAGS.SERIES_DATE, DICOM_TAGS.SERIES_TIME].map(tag => readText(dataset, tag))
  const seriesTime = getDateAndTimeTemporalValue(date, time) ?? getDateAndTimeTemporalValue(date, '')
  return { ...readPatient(dataset), seriesTime }
}
