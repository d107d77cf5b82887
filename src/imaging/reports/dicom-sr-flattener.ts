/*
 * Turns the tree of a structured report into a flat list of typed rows, plus header rows and a
 * translated document type. `flatten` is the way in: it builds the header from the metadata, then
 * walks the tree depth first, so that rows keep the order of the document. For each node come its
 * name, its value, the time of observation and then its children. Values go through a table of
 * functions by kind, which know nothing of depth; it is added afterwards. Times stay values in
 * `temporal`, so they are not yet formatted here.
 */
import { type TextKey, translate } from 'src/core/language/i18n'
import { getTimeTimestampByValue, type SrTemporalValue } from '../files/dicom-times'
import { formatDicomPersonName } from '../files/person-name'
import type { SrCodedEntry, SrDocument, SrDocumentMetadata, SrMoment, SrNode, SrValues } from './sr-document'

/**
 * Has a text, a time or both; `buildHeader` drops rows with neither.
 */
export type SrHeaderRow = { key: string; label: string; text?: string; temporal?: SrTemporalValue }

type SrRowType =
  | 'container'
  | 'conceptName'
  | 'observation'
  | 'value'
  | 'code'
  | 'num'
  | 'image'
  | 'composite'
  | 'pname'
  | 'date'
  | 'time'
  | 'datetime'
  | 'uid'
  | 'blank'
  | 'section'
  | 'label'
  | 'bold'

/** A line of the report; `depth` tells how deep it lies. */
export type SrContentRow = {
  /**
   * A `blank` row has no text and keeps the distance between paragraphs.
   */
  type: SrRowType
  depth: number
  text?: string
  /** Of a heading, 1 to 6. */
  level?: number
  /**
   * The whole code behind the text, for names as well as for coded values.
   */
  code?: SrCodedEntry
  temporal?: SrTemporalValue
  /**
   * The number as the report has it; it can be empty where a qualifier stands in for it.
   */
  numeric?: string
  unit?: SrCodedEntry | null
  qualifier?: SrCodedEntry | null
  sopClassUID?: string
  sopInstanceUID?: string
  frames?: string
  segments?: string
}

export type FlattenedSr = { documentType: string; header: SrHeaderRow[]; content: SrContentRow[] }

const SR_CLASS = '1.2.840.10008.5.1.4.1.1.'
const SR_DOCUMENT_TYPE_LABELS: Readonly<Record<string, TextKey>> = {
  [`${SR_CLASS}88.11`]: 'content.descriptions.sr_basic_text',
  [`${SR_CLASS}88.22`]: 'content.descriptions.sr_enhanced',
  [`${SR_CLASS}88.33`]: 'content.descriptions.sr_comprehensive',
  [`${SR_CLASS}88.34`]: 'content.descriptions.sr_comprehensive_3d',
  [`${SR_CLASS}88.40`]: 'content.descriptions.sr_procedure_log',
  [`${SR_CLASS}88.50`]: 'content.descriptions.sr_mammography_cad',
  [`${SR_CLASS}88.59`]: 'content.descriptions.sr_key_object_selection_document',
  [`${SR_CLASS}88.65`]: 'content.descriptions.sr_chest_cad',
  [`${SR_CLASS}88.67`]: 'content.descriptions.sr_x_ray_radiation_dose',
  [`${SR_CLASS}88.68`]: 'content.descriptions.sr_radiopharmaceutical_radiation_dose',
  [`${SR_CLASS}88.69`]: 'content.descriptions.sr_colon_cad',
  [`${SR_CLASS}88.70`]: 'content.descriptions.sr_implantation_plan',
  [`${SR_CLASS}88.71`]: 'content.descriptions.sr_acquisition_context',
  [`${SR_CLASS}88.72`]: 'content.descriptions.sr_simplified_adult_echo',
  [`${SR_CLASS}88.73`]: 'content.descriptions.sr_patient_radiation_dose',
  [`${SR_CLASS}88.74`]: 'content.descriptions.sr_planned_imaging_agent_administration',
  [`${SR_CLASS}88.75`]: 'content.descriptions.sr_performed_imaging_agent_administration',
  [`${SR_CLASS}88.77`]: 'content.descriptions.sr_waveform_annotation',
  [`${SR_CLASS}78.6`]: 'content.descriptions.sr_spectacle_prescription_report',
  [`${SR_CLASS}79.1`]: 'content.descriptions.sr_macular_grid_thickness_and_volume_report',
}

const LAST_LEVEL = 6
/**
 * Pairs come before single characters: otherwise "\r\n" would count as two ends, and the empty
 * line between them would make the next label a section.
 */
const LINE_ENDS = /\r\n|\n\r|\r|\n/

type ValueRow = Omit<SrContentRow, 'depth'>
/**
 * An empty meaning falls back to the value too, hence `||` rather than `??`.
 */
const showCode = (code: SrCodedEntry | null) => code?.meaning || code?.value || ''
const readMoment = (moment: SrMoment) =>
  typeof moment === 'string' ? { text: moment } : moment ? { temporal: moment } : null
/**
 * A list of one row or none, so that callers can spread it without asking.
 */
const showMoment = (type: SrRowType, moment: SrMoment): ValueRow[] => {
  const shown = readMoment(moment)
  return shown ? [{ type, ...shown }] : []
}

/** The lines that show a value, by its kind; kinds that are no text have none. */
const VALUE_ROWS: { [Type in keyof SrValues]: (value: SrValues[Type]) => ValueRow[] } = {
  // A container shows only its heading, which `flattenNode` adds from the concept name.
  CONTAINER: () => [],
  // Only a text of several lines is classified; a single line stays a value, even if it ends in a
  // colon.
  TEXT: text => (LINE_ENDS.test(text) ? classifyLines(text) : text ? [{ type: 'value', text }] : []),
  CODE: code => (code ? [{ type: 'code', text: showCode(code), code }] : []),
  // Without a number, the qualifier is shown in its place; without both there is no row.
  NUM: ({ numeric, unit, qualifier }) =>
    numeric || qualifier ? [{ type: 'num', text: numeric || showCode(qualifier), numeric, unit, qualifier }] : [],
  IMAGE: image => (image.sopInstanceUID ? [{ type: 'image', text: image.sopInstanceUID, ...image }] : []),
  COMPOSITE: object => (object.sopInstanceUID ? [{ type: 'composite', text: object.sopInstanceUID, ...object }] : []),
  PNAME: name => [{ type: 'pname', text: formatDicomPersonName(name) }],
  // A number is a timestamp and is shown without a time of day; anything else is passed on as it
  // is.
  DATE: date => showMoment('date', typeof date === 'number' ? { timestamp: date, showTime: false } : date),
  // A time that can't be parsed is shown as it was written.
  TIME(text) {
    const timestamp = getTimeTimestampByValue(text)
    return timestamp === null ? [{ type: 'time', text }] : showMoment('time', { timestamp, showTime: true })
  },
  DATETIME: moment => showMoment('datetime', moment),
  UIDREF: text => [{ type: 'uid', text }],
}

/** Devices write whole reports as one text, with headings that only their place and their colon show. */
function classifyLines(text: string): ValueRow[] {
  // Both tell of the line before. "Findings:", "Clear", "", "Impression:", "Note:" become section,
  // value, blank, section and label: only a label at the start or after an empty line opens a
  // section.
  let isAfterLabel = false
  let isSectionStart = true
  return text.split(LINE_ENDS).map(line => {
    const shown = line.trim()
    const isLabel = shown.endsWith(':')
    const labelType = isSectionStart ? 'section' : 'label'
    // Text right after a label, or with a digit in it, is a value; other lines stand out as bold.
    // An empty line ends the reach of a label.
    const valueType = isAfterLabel || /\d/.test(shown) ? 'value' : 'bold'
    // Set only after this line's types have been chosen, as those depend on the line before.
    isAfterLabel = isLabel
    isSectionStart = !shown
    return shown ? { type: isLabel ? labelType : valueType, text: shown } : { type: 'blank' }
  })
}

/** Turns a structured report into lines, in the language of the interface. */
export class DicomSrFlattener {
  /** Null for what is no report. */
  static flatten({ metadata, tree }: SrDocument): FlattenedSr | null {
    // A report without a tree still gets its header, with no content.
    if (!metadata) return null
    return {
      documentType: DicomSrFlattener.getDocumentType(metadata.sopClassUID),
      header: DicomSrFlattener.buildHeader(metadata),
      content: tree ? DicomSrFlattener.flattenNode(tree, 0, 1) : [],
    }
  }

  static getDocumentType(sopClassUID: string): string {
    // `hasOwn` keeps a UID from the file from matching something that objects inherit, such as
    // "constructor".
    const isKnown = Object.hasOwn(SR_DOCUMENT_TYPE_LABELS, sopClassUID)
    return translate(isKnown ? SR_DOCUMENT_TYPE_LABELS[sopClassUID] : 'content.descriptions.sr_unknown')
  }

  static buildHeader(metadata: SrDocumentMetadata): SrHeaderRow[] {
    const { preliminaryFlag, completionFlag, completionFlagDescription, verificationFlag, contentDateTime } = metadata
    // The description shows only beside a flag; without a flag the row is dropped below.
    const completion = completionFlag && [completionFlag, completionFlagDescription].filter(Boolean).join(' — ')
    // One row for each observer, and only the first has the label, so that they read as one group.
    // With a parsed time the text begins with the dash, as the time itself is in `temporal` and
    // belongs in front of it.
    const observers = metadata.verifyingObservers.map(({ dateTime, name, organization }, i): SrHeaderRow => {
      const known = readMoment(dateTime)
      const observer = [formatDicomPersonName(name), organization].filter(Boolean).join(', ')
      return {
        key: `verifyingObserver_${i}`,
        label: i ? '' : translate('content.descriptions.sr_verifying_observers'),
        text: (known?.text ?? '') + (known && observer ? ` — ${observer}` : observer),
        ...(known?.temporal && { temporal: known.temporal }),
      }
    })
    const rows: SrHeaderRow[] = [
      { key: 'preliminaryFlag', label: translate('content.descriptions.sr_preliminary_flag'), text: preliminaryFlag },
      { key: 'completionFlag', label: translate('content.descriptions.sr_completion_flag'), text: completion },
      {
        key: 'verificationFlag',
        label: translate('content.descriptions.sr_verification_flag'),
        text: verificationFlag,
      },
      ...observers,
      {
        key: 'contentDateTime',
        label: translate('content.descriptions.sr_content_date_time'),
        ...(contentDateTime && { temporal: contentDateTime }),
      },
    ]
    // Rows for which the report has nothing are left out here, so the list above needn't check
    // each of them.
    return rows.filter(({ text, temporal }) => text || temporal)
  }

  /** All levels write into the same `rows`: handed from one to the next, a deep report would take for ever. */
  static flattenNode(node: SrNode, depth: number, level: number, rows: SrContentRow[] = []): SrContentRow[] {
    const { valueType, conceptName, observationDateTime, children } = node
    const isContainer = valueType === 'CONTAINER'
    // A name without a meaning gets no row, but the value and children below still do.
    if (conceptName?.meaning) {
      const name = { depth, text: conceptName.meaning, code: conceptName }
      rows.push(
        isContainer
          ? { type: 'container', level: Math.min(level, LAST_LEVEL), ...name }
          : { type: 'conceptName', ...name },
      )
    }
    // One by one: a text can have more lines than a call takes.
    for (const row of DicomSrFlattener.flattenValue(node, depth)) rows.push(row)
    rows.push(...showMoment('observation', observationDateTime).map(row => ({ ...row, depth })))
    // Children lie one deeper even if this node had no heading. `level` grows alongside `depth`,
    // but headings are capped at 6.
    for (const child of children) DicomSrFlattener.flattenNode(child, depth + 1, level + 1, rows)
    return rows
  }

  static flattenValue({ valueType, value }: SrNode, depth: number): SrContentRow[] {
    // The kind comes from the file, so it may be one that the table doesn't know; the node then
    // keeps its name and children but shows no value.
    if (!Object.hasOwn(VALUE_ROWS, valueType)) return []
    // The type system can't tie `valueType` to `value` here: whoever builds the nodes must keep
    // the two matching.
    const show = VALUE_ROWS[valueType as keyof SrValues] as (value: SrNode['value']) => ValueRow[]
    return show(value).map(row => ({ ...row, depth }))
  }

  /**
   * Unlike `flattenValue`, this classifies a single line too: "Findings:" becomes a section here,
   * but a value there.
   */
  static classifyTextLines(text: string, depth: number): SrContentRow[] {
    return classifyLines(text).map(row => ({ ...row, depth }))
  }
}
