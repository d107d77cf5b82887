import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { type DicomInfo, readPatient, TAKEN } from '../files/dicom-info'
import { getDateAndTimeTemporalValue, type SrTemporalValue } from '../files/dicom-times'

/** Whose an image is, and when it was taken: by its own file, whatever else has been said of its series. */
export type ImageFacts = Pick<DicomInfo, 'patientName' | 'patientBirthDate' | 'patientSex'> & {
  seriesTime: SrTemporalValue | null
}

export function readImageFacts(dataset: DataSet): ImageFacts {
  const times = TAKEN.map(tags => {
    const [date, time] = tags.map(tag => readText(dataset, tag))
    return getDateAndTimeTemporalValue(date, time) ?? getDateAndTimeTemporalValue(date, '')
  })
  return { ...readPatient(dataset), seriesTime: times.find(time => time !== null) ?? null }
}
