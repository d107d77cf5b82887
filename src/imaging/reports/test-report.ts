/*
 * Builds a sample structured report as plain elements, keyed by tag, for writing as a DICOM file.
 * Small helpers make coded entries and content items, and the report nests them under one
 * container. Elements given to a content item are spread last, so they can replace its type, name
 * or children. Among the samples are gaps as well: an empty code, numbers without a measurement,
 * an image without a reference, and an item without a value type, whose child is dropped with it
 * when parsed.
 */
import { DICOM_TAGS as TAGS } from '../files/dicom-tags'
import type { DicomElements } from '../files/test-dicom'

type Items = readonly DicomElements[]

/**
 * A sequence of one coded entry. The value defaults to 'C1', so an entry that parses to null needs
 * both texts emptied, as in code('', ''); code('') alone still has a value.
 */
export const code = (meaning: string, value = 'C1'): Items => [
  { [TAGS.SR_CODE_VALUE]: ['SH', value], [TAGS.SR_CODE_MEANING]: ['LO', meaning] },
]

/** An item of a structured report. */
export const content = (type: string, name: string, elements: DicomElements = {}, children: Items = []) => ({
  [TAGS.SR_VALUE_TYPE]: ['CS', type] as const,
  [TAGS.SR_CONCEPT_NAME_CODE_SEQUENCE]: ['SQ', code(name)] as const,
  [TAGS.SR_CONTENT_SEQUENCE]: ['SQ', children] as const,
  ...elements,
})

/**
 * The doubled backslash is one character in the text: DICOM separates multiple values with it, so
 * this names frames 4 and 5. There is no class UID, which therefore reads as an empty text.
 */
const image: Items = [
  { [TAGS.REFERENCED_SOP_INSTANCE_ID]: ['UI', '1.2.3'], [TAGS.REFERENCED_FRAME_NUMBER]: ['IS', '4\\5'] },
]
/**
 * The unit has a value but no meaning, so a written line has to fall back to the value: '12.5 mm'.
 */
const measured: Items = [
  { [TAGS.SR_NUMERIC_VALUE]: ['DS', '12.5'], [TAGS.SR_MEASUREMENT_UNITS_CODE_SEQ]: ['SQ', code('', 'mm')] },
]

/** A report with an item of each kind. */
export const REPORT: DicomElements = {
  [TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
  [TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.88.33'],
  [TAGS.IMAGE_CONTENT_DATE]: ['DA', '20240102'],
  [TAGS.IMAGE_CONTENT_TIME]: ['TM', '141112'],
  [TAGS.SR_COMPLETION_FLAG]: ['CS', 'PARTIAL'],
  [TAGS.SR_COMPLETION_FLAG_DESCRIPTION]: ['LO', 'Dictated'],
  [TAGS.SR_VERIFICATION_FLAG]: ['CS', 'VERIFIED'],
  [TAGS.SR_VERIFYING_OBSERVER_SEQUENCE]: [
    'SQ',
    [
      {
        [TAGS.SR_VERIFYING_OBSERVER_NAME]: ['PN', 'Çelik^Ayşe^^Dr'],
        [TAGS.SR_VERIFYING_ORGANIZATION]: ['LO', 'Nordhafen'],
        [TAGS.SR_VERIFICATION_DATE_TIME]: ['DT', '20240103'],
      },
      { [TAGS.SR_VERIFYING_ORGANIZATION]: ['LO', 'Südklinik'] },
    ],
  ],
  ...content('CONTAINER', 'CT thorax', {}, [
    content('TEXT', 'Finding', { [TAGS.SR_TEXT_VALUE]: ['UT', '<b>Kein</b> Befund'] }),
    content('TEXT', 'Whole report', {
      [TAGS.SR_TEXT_VALUE]: ['UT', 'Lung:\r\n2 nodules\r\nclear\r\n\r\nHeart:\r\nBones:\r\nwell'],
    }),
    content('CODE', 'Site', { [TAGS.SR_CONCEPT_CODE_SEQUENCE]: ['SQ', code('Верхняя доля')] }),
    content('CODE', 'Nowhere', { [TAGS.SR_CONCEPT_CODE_SEQUENCE]: ['SQ', code('', '')] }),
    content('NUM', 'Length', {
      [TAGS.SR_MEASURED_VALUE_SEQUENCE]: ['SQ', measured],
      [TAGS.SR_OBSERVATION_DATE_TIME]: ['DT', '20240102120000'],
    }),
    content('NUM', 'Volume', { [TAGS.SR_NUMERIC_VALUE_QUALIFIER_CODE_SEQ]: ['SQ', code('Not measured')] }),
    content('NUM', 'Weight'),
    content('IMAGE', 'Image', { [TAGS.REFERENCED_SOP_SEQUENCE]: ['SQ', image] }),
    content('IMAGE', 'No image'),
    content('COMPOSITE', 'Object', { [TAGS.REFERENCED_SOP_SEQUENCE]: ['SQ', image] }),
    content('PNAME', 'Author', { [TAGS.SR_PERSON_NAME]: ['PN', '山田^太郎'] }),
    content('DATE', 'Day', { [TAGS.SR_DATE]: ['DA', '20231231'] }),
    content('TIME', 'Hour', { [TAGS.SR_TIME]: ['TM', '0705'] }),
    content('TIME', 'Some time', { [TAGS.SR_TIME]: ['TM', 'noon'] }),
    content('DATETIME', 'Moment', { [TAGS.SR_DATE_TIME]: ['DT', '20240102235959'] }),
    content('UIDREF', 'Reference', { [TAGS.SR_UID]: ['UI', '1.2.9'] }),
    content('SCOORD', 'Outline'),
    { [TAGS.SR_CONTENT_SEQUENCE]: ['SQ', [content('TEXT', 'Lost', { [TAGS.SR_TEXT_VALUE]: ['UT', 'lost'] })]] },
  ]),
}
