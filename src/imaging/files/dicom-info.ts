/*
 * Turns a parsed data set into one flat record about an image and its series, study and patient.
 * `readDicomInfo` first makes sure that the identifying elements are there, then gathers the rest,
 * and an optional value that is missing or empty becomes `undefined`. Dates go through `readDate`,
 * which joins a day with its time and falls back to the day. The patient's part and the test for a
 * disc's directory stand by themselves, so they also work on a data set that `readDicomInfo` would
 * refuse. Nothing is kept between calls.
 */
import type { DataSet } from 'dicom-parser'
import {
  getSopClassType,
  getTransferSyntaxType,
  Modality,
  type SopClassType,
  type TransferSyntaxType,
} from 'src/core/viewer/dicom-kinds'
import { readNumber, readText } from './dicom-dataset'
import { DICOM_TAGS } from './dicom-tags'
import { getDateAndTimeTimestampByValue, getDateTimestampByValue } from './dicom-times'
import { countFrames } from './frame-count'
import { listDicomPersonName } from './person-name'

/** What is known of an image, or another object of a study, by its own file. */
export type DicomInfo = {
  patientName?: string
  patientBirthDate?: number
  patientSex?: string
  /**
   * Never empty, like `seriesId`, `sopClassId` and `sopInstanceId`: `readDicomInfo` fails without
   * them.
   */
  studyId: string
  studyDescription?: string
  studyDate?: number
  seriesId: string
  seriesDescription?: string
  seriesNumber?: string
  /**
   * The first date that the pairs in `TAKEN` give, so it can be the day of the study where the
   * series has none.
   */
  seriesDate?: number
  /**
   * `OT` also where the file names none, or one that `Modality` doesn't know.
   */
  modality: Modality
  institutionName?: string
  accessionNumber?: string
  sopClassId: string
  sopClassType: SopClassType
  sopInstanceId: string
  transferSyntaxType: TransferSyntaxType
  /**
   * Tells only that the element is there, not that it holds anything.
   */
  hasPixelSequence: boolean
  /** Absent where the file doesn't tell; some devices count from 0. */
  instanceNumber?: number
  numberOfFrames: number
  isBiPlane: boolean
}

/**
 * The keys are what `readDicomInfo` checks, the values what its error calls them. The `!` after
 * its reads rest on this list: whoever takes a tag out must handle `undefined` there.
 */
const REQUIRED_DICOM_FIELDS: Readonly<Record<string, string>> = {
  [DICOM_TAGS.STUDY_ID]: 'Study ID',
  [DICOM_TAGS.SERIES_ID]: 'Series ID',
  [DICOM_TAGS.SOP_CLASS_ID]: 'SOP Class ID',
  [DICOM_TAGS.TRANSFER_SYNTAX_ID]: 'Transfer Syntax ID',
  [DICOM_TAGS.SOP_INSTANCE_ID]: 'SOP Instance ID',
}
/**
 * Compared with the class in the file's head, so that a directory is known even if it has no
 * sequence of records.
 */
const MEDIA_STORAGE_DIRECTORY = '1.2.840.10008.1.3.10'

/** A disc's list of contents (DICOMDIR), which is no part of a study. */
export const isDicomDirectory = (dataset: DataSet): boolean =>
  DICOM_TAGS.DIRECTORY_RECORD_SEQUENCE in dataset.elements ||
  readText(dataset, DICOM_TAGS.MEDIA_STORAGE_SOP_CLASS_UID) === MEDIA_STORAGE_DIRECTORY

/** The date at its time; without one that can be read, the day alone. */
export function readDate(dataset: DataSet, dateTag: string, timeTag: string): number | undefined {
  const date = readText(dataset, dateTag)
  const withTime = getDateAndTimeTimestampByValue(date, readText(dataset, timeTag))
  // `??` and not `||`: the timestamp 0 is a real date. The last one turns `null` into the
  // `undefined` that the type promises.
  return withTime ?? getDateTimestampByValue(date) ?? undefined
}

/** When an image was taken: the date of its series may be missing. */
export const TAKEN = [
  [DICOM_TAGS.SERIES_DATE, DICOM_TAGS.SERIES_TIME],
  [DICOM_TAGS.ACQUISITION_DATE, DICOM_TAGS.ACQUISITION_TIME],
  [DICOM_TAGS.IMAGE_CONTENT_DATE, DICOM_TAGS.IMAGE_CONTENT_TIME],
  [DICOM_TAGS.STUDY_DATE, DICOM_TAGS.STUDY_TIME],
] as const

/**
 * "A^B" becomes "A B"; an empty text becomes `undefined`.
 */
const readLine = (dataset: DataSet, tag: string) => readText(dataset, tag).replaceAll('^', ' ') || undefined

/**
 * The name has its own formatter, as its parts need more than a space between them. An empty name
 * is dropped by `||`, but the birth date needs `??`, or the timestamp 0 would be lost.
 */
export const readPatient = (dataset: DataSet) => ({
  patientName: listDicomPersonName(readText(dataset, DICOM_TAGS.PATIENT_NAME)) || undefined,
  patientBirthDate: getDateTimestampByValue(readText(dataset, DICOM_TAGS.PATIENT_BIRTH_DATE)) ?? undefined,
  patientSex: readLine(dataset, DICOM_TAGS.PATIENT_SEX),
})

/** Fails for an object that can't be told from others. */
export function readDicomInfo(dataset: DataSet): DicomInfo {
  // An element that is there but empty counts as missing, for the check below too.
  const read = (tag: string) => readText(dataset, tag) || undefined
  // All gaps are gathered before failing, so that one message names every missing field.
  const missing = Object.keys(REQUIRED_DICOM_FIELDS).filter(tag => !read(tag))
  if (missing.length) {
    throw new Error(`Missing required DICOM fields: ${missing.map(tag => REQUIRED_DICOM_FIELDS[tag]).join(', ')}`)
  }
  // Both sides are compared in capitals, so "ct" in a file finds its `Modality` however that is
  // written.
  const modality = read(DICOM_TAGS.MODALITY)?.toUpperCase()
  const sopClassId = read(DICOM_TAGS.SOP_CLASS_ID)!
  // Compared with `undefined` below, since a series may have the number 0, which becomes "0".
  const seriesNumber = readNumber(dataset, DICOM_TAGS.SERIES_NUMBER)
  // For `seriesDate` all pairs of `TAKEN` are read and the first date wins: without a series date,
  // that of the acquisition is taken, then of the content, then of the study. `isBiPlane` looks
  // for the word anywhere in the image type, in capitals only, so "BIPLANE A" counts as well.
  return {
    ...readPatient(dataset),
    studyId: read(DICOM_TAGS.STUDY_ID)!,
    studyDescription: readLine(dataset, DICOM_TAGS.STUDY_DESCRIPTION),
    studyDate: readDate(dataset, DICOM_TAGS.STUDY_DATE, DICOM_TAGS.STUDY_TIME),
    seriesId: read(DICOM_TAGS.SERIES_ID)!,
    seriesDescription: readLine(dataset, DICOM_TAGS.SERIES_DESCRIPTION),
    seriesNumber: seriesNumber === undefined ? undefined : String(seriesNumber),
    seriesDate: TAKEN.map(([date, time]) => readDate(dataset, date, time)).find(date => date !== undefined),
    modality: Object.values(Modality).find(known => known.toUpperCase() === modality) ?? Modality.OT,
    institutionName: readLine(dataset, DICOM_TAGS.INSTITUTION_NAME),
    accessionNumber: readLine(dataset, DICOM_TAGS.ACCESSION_NUMBER),
    sopClassId,
    sopClassType: getSopClassType(sopClassId),
    sopInstanceId: read(DICOM_TAGS.SOP_INSTANCE_ID)!,
    transferSyntaxType: getTransferSyntaxType(read(DICOM_TAGS.TRANSFER_SYNTAX_ID)!),
    hasPixelSequence: DICOM_TAGS.PIXEL_DATA_SEQUENCE in dataset.elements,
    instanceNumber: readNumber(dataset, DICOM_TAGS.INSTANCE_NUMBER),
    numberOfFrames: countFrames(dataset),
    isBiPlane: !!read(DICOM_TAGS.IMAGE_TYPE)?.includes('BIPLANE'),
  }
}
