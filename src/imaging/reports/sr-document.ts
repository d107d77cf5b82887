/*
 * Reads a structured report from a parsed DICOM data set into plain objects. The head comes from a
 * fixed table of tags, the dates and the verifying observers; the tree comes from a recursive walk
 * in which the value type of an item chooses the reader of its value. Both go through one guarded
 * text reader, so an overlong line anywhere makes the whole reading throw. Absent values become
 * empty texts or nulls, and dates fall back from a timestamp to a coarse text.
 */
import type { DataSet } from 'dicom-parser'
import { readItems, readText as readValue } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import {
  getDateAndTimeTemporalValue,
  getDateTimestampByValue,
  getDateTimeTemporalValue,
  type SrTemporalValue,
  writeCoarseDate,
} from '../files/dicom-times'

export type SrCodedEntry = { value: string; designator: string; version: string; meaning: string }
/** A text where the day isn't known. */
export type SrMoment = SrTemporalValue | string | null
type SrVerifyingObserver = {
  dateTime: SrMoment
  name: string
  organization: string
  code: SrCodedEntry | null
}

/** Nobody signs with a hundred others. */
const MAX_OBSERVERS = 100

type SrReference = { sopClassUID: string; sopInstanceUID: string }

/** What a content item says, by its kind. */
export type SrValues = {
  /**
   * 'SEPARATE' where the item gives no continuity.
   */
  CONTAINER: { continuity: string }
  TEXT: string
  CODE: SrCodedEntry | null
  /**
   * `numeric` stays the text of the file, so no digits are lost or rounded.
   */
  NUM: { numeric: string; unit: SrCodedEntry | null; qualifier: SrCodedEntry | null }
  IMAGE: SrReference & { frames: string; segments: string }
  COMPOSITE: SrReference
  PNAME: string
  DATETIME: SrMoment
  /**
   * A timestamp for a full date, a text for a coarse one, null where neither can be made.
   */
  DATE: number | string | null
  TIME: string
  UIDREF: string
}

export type SrNode = {
  valueType: string
  relationshipType: string
  conceptName: SrCodedEntry | null
  /** Null for kinds that are no text, such as coordinates. */
  value: SrValues[keyof SrValues] | null
  observationDateTime: SrMoment
  /**
   * In the order of the file, without the items that have no value type.
   */
  children: SrNode[]
}

/**
 * The keys become fields of the metadata and also make its type, so a new text needs only a new
 * entry here.
 */
const METADATA_TEXTS = {
  sopClassUID: DICOM_TAGS.SOP_CLASS_ID,
  specificCharacterSet: DICOM_TAGS.SPECIFIC_CHARACTER_SET,
  patientName: DICOM_TAGS.PATIENT_NAME,
  patientID: DICOM_TAGS.PATIENT_ID,
  patientSex: DICOM_TAGS.PATIENT_SEX,
  referringPhysicianName: DICOM_TAGS.REFERRING_PHYSICIAN_NAME,
  studyDescription: DICOM_TAGS.STUDY_DESCRIPTION,
  studyID: DICOM_TAGS.SR_STUDY_ID,
  accessionNumber: DICOM_TAGS.ACCESSION_NUMBER,
  seriesDescription: DICOM_TAGS.SERIES_DESCRIPTION,
  seriesNumber: DICOM_TAGS.SERIES_NUMBER,
  protocolName: DICOM_TAGS.PROTOCOL_NAME,
  manufacturer: DICOM_TAGS.MANUFACTURER,
  manufacturerModelName: DICOM_TAGS.MANUFACTURER_MODEL_NAME,
  deviceSerialNumber: DICOM_TAGS.DEVICE_SERIAL_NUMBER,
  instanceNumber: DICOM_TAGS.INSTANCE_NUMBER,
  completionFlag: DICOM_TAGS.SR_COMPLETION_FLAG,
  completionFlagDescription: DICOM_TAGS.SR_COMPLETION_FLAG_DESCRIPTION,
  verificationFlag: DICOM_TAGS.SR_VERIFICATION_FLAG,
  preliminaryFlag: DICOM_TAGS.SR_PRELIMINARY_FLAG,
} as const

export type SrDocumentMetadata = Record<keyof typeof METADATA_TEXTS, string> & {
  /**
   * Null for a coarse date too: unlike the dates in the tree, this one has no fallback to a text.
   */
  patientBirthDate: number | null
  contentDateTime: SrTemporalValue | null
  verifyingObservers: SrVerifyingObserver[]
}

/** A structured report: its head, and the tree of its content. Both are null where nothing was read. */
export type SrDocument = { metadata: SrDocumentMetadata | null; tree: SrNode | null }

/** Each line is drawn as a whole. No report has such a long one. */
const MAX_LINE = 50_000

/**
 * The limit is for a line and not for the text: 60,000 characters in lines of 100 pass, while one
 * line of 50,001 throws. The total is compared first, so that ordinary short texts are never
 * split.
 */
function readText(dataset: DataSet, tag: string): string {
  const text = readValue(dataset, tag)
  const isTooLong = text.length > MAX_LINE && text.split(/[\r\n]/).some(({ length }) => length > MAX_LINE)
  if (isTooLong) throw new Error('A line of the report is too long')
  return text
}

/**
 * Null only when both value and meaning are empty; a designator or version alone makes no code.
 * With one of the two present the entry is kept, and the other stays an empty text.
 */
export function parseSRCodedEntry(item: DataSet): SrCodedEntry | null {
  const value = readText(item, DICOM_TAGS.SR_CODE_VALUE)
  const meaning = readText(item, DICOM_TAGS.SR_CODE_MEANING)
  if (!value && !meaning) return null
  const designator = readText(item, DICOM_TAGS.SR_CODING_SCHEME_DESIGNATOR)
  return { value, designator, version: readText(item, DICOM_TAGS.SR_CODING_SCHEME_VERSION), meaning }
}

/**
 * Takes the first item and ignores further ones; a sequence without items gives null.
 */
export function parseSRCodedEntryFromSequence(dataset: DataSet, tag: string): SrCodedEntry | null {
  const [item] = readItems(dataset, tag)
  return item ? parseSRCodedEntry(item) : null
}

function readReference(dataset: DataSet) {
  const [item] = readItems(dataset, DICOM_TAGS.REFERENCED_SOP_SEQUENCE)
  // Without an item each field is an empty text, so callers get an object and never null.
  const read = (tag: string) => (item ? readText(item, tag) : '')
  return {
    sopClassUID: read(DICOM_TAGS.REFERENCED_SOP_CLASS_UID),
    sopInstanceUID: read(DICOM_TAGS.REFERENCED_SOP_INSTANCE_ID),
    frames: read(DICOM_TAGS.REFERENCED_FRAME_NUMBER),
    segments: read(DICOM_TAGS.REFERENCED_SEGMENT_NUMBER),
  }
}

function readMoment(dataset: DataSet, tag: string): SrMoment {
  const text = readText(dataset, tag)
  // The exact reading goes first, because the coarse one has no timestamp. `||` turns an empty
  // coarse text into null, which `??` would let through.
  return getDateTimeTemporalValue(text) ?? (writeCoarseDate(text) || null)
}

/**
 * The mapped type ties each reader to the value of its kind, so a kind added to SrValues without a
 * reader doesn't compile.
 */
const VALUE_READERS: { [Type in keyof SrValues]: (dataset: DataSet) => SrValues[Type] } = {
  CONTAINER: dataset => ({ continuity: readText(dataset, DICOM_TAGS.SR_CONTINUITY_OF_CONTENT) || 'SEPARATE' }),
  TEXT: dataset => readText(dataset, DICOM_TAGS.SR_TEXT_VALUE),
  CODE: dataset => parseSRCodedEntryFromSequence(dataset, DICOM_TAGS.SR_CONCEPT_CODE_SEQUENCE),
  NUM(dataset) {
    const [measured] = readItems(dataset, DICOM_TAGS.SR_MEASURED_VALUE_SEQUENCE)
    return {
      numeric: measured ? readText(measured, DICOM_TAGS.SR_NUMERIC_VALUE) : '',
      unit: measured ? parseSRCodedEntryFromSequence(measured, DICOM_TAGS.SR_MEASUREMENT_UNITS_CODE_SEQ) : null,
      qualifier: parseSRCodedEntryFromSequence(dataset, DICOM_TAGS.SR_NUMERIC_VALUE_QUALIFIER_CODE_SEQ),
    }
  },
  IMAGE: readReference,
  // Picks two fields, so that frames and segments don't slip into the value of a kind that has
  // none.
  COMPOSITE(dataset) {
    const { sopClassUID, sopInstanceUID } = readReference(dataset)
    return { sopClassUID, sopInstanceUID }
  },
  PNAME: dataset => readText(dataset, DICOM_TAGS.SR_PERSON_NAME),
  DATETIME: dataset => readMoment(dataset, DICOM_TAGS.SR_DATE_TIME),
  DATE(dataset) {
    const text = readText(dataset, DICOM_TAGS.SR_DATE)
    return getDateTimestampByValue(text) ?? (writeCoarseDate(text) || null)
  },
  TIME: dataset => readText(dataset, DICOM_TAGS.SR_TIME),
  UIDREF: dataset => readText(dataset, DICOM_TAGS.SR_UID),
}

export function parseSRValue(dataset: DataSet, valueType: string): SrNode['value'] {
  // The value type is a text from the file. Without the check for own keys, a type such as
  // 'toString' would find an inherited function and call it as a reader.
  return Object.hasOwn(VALUE_READERS, valueType) ? VALUE_READERS[valueType as keyof SrValues](dataset) : null
}

/** Null, without all that lies in it, for an item that doesn't tell its kind. */
export function parseSRNode(dataset: DataSet, relationshipType: string): SrNode | null {
  const valueType = readText(dataset, DICOM_TAGS.SR_VALUE_TYPE)
  if (!valueType) return null
  // Children are read by the same function, so the depth of calls follows the nesting in the file.
  // A child that gives no relationship is marked 'ROOT', and the nulls of children without a value
  // type are filtered out.
  const items = readItems(dataset, DICOM_TAGS.SR_CONTENT_SEQUENCE)
  return {
    valueType,
    relationshipType,
    conceptName: parseSRCodedEntryFromSequence(dataset, DICOM_TAGS.SR_CONCEPT_NAME_CODE_SEQUENCE),
    value: parseSRValue(dataset, valueType),
    observationDateTime: readMoment(dataset, DICOM_TAGS.SR_OBSERVATION_DATE_TIME),
    children: items
      .map(item => parseSRNode(item, readText(item, DICOM_TAGS.SR_RELATIONSHIP_TYPE) || 'ROOT'))
      .filter(node => node !== null),
  }
}

export function parseSRDocumentMetadata(dataset: DataSet): SrDocumentMetadata {
  const read = (tag: string) => readText(dataset, tag)
  const texts = Object.entries(METADATA_TEXTS).map(([name, tag]) => [name, read(tag)])
  // Cut before the mapping, so the fields of observers beyond the limit are never read.
  const observers = readItems(dataset, DICOM_TAGS.SR_VERIFYING_OBSERVER_SEQUENCE).slice(0, MAX_OBSERVERS)
  return {
    ...(Object.fromEntries(texts) as Record<keyof typeof METADATA_TEXTS, string>),
    patientBirthDate: getDateTimestampByValue(read(DICOM_TAGS.PATIENT_BIRTH_DATE)),
    contentDateTime: getDateAndTimeTemporalValue(
      read(DICOM_TAGS.IMAGE_CONTENT_DATE),
      read(DICOM_TAGS.IMAGE_CONTENT_TIME),
    ),
    verifyingObservers: observers.map(item => ({
      dateTime: readMoment(item, DICOM_TAGS.SR_VERIFICATION_DATE_TIME),
      name: readText(item, DICOM_TAGS.SR_VERIFYING_OBSERVER_NAME),
      organization: readText(item, DICOM_TAGS.SR_VERIFYING_ORGANIZATION),
      code: parseSRCodedEntryFromSequence(item, DICOM_TAGS.SR_CONCEPT_NAME_CODE_SEQUENCE),
    })),
  }
}
