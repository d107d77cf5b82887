/*
 * Gives typed access to one DICOM data set and makes the rows in which its elements are shown. A
 * service starts empty and is filled once, by `parse` from a blob or an address, or by
 * `updateDataset` with a data set that is there already, such as an item of a sequence. Nearly all
 * getters go through `read`, which logs an error and gives `undefined` while there is no data set.
 * `getTagList` builds on the getters: it picks one for each element by its value representation,
 * taken from the file or else from the tag map.
 */
import type { DataSet, Element } from 'dicom-parser'
import { formatDateTime } from 'src/core/language/formatters'
import { getBlobFromUrl } from 'src/storage/media/addresses'
import * as reports from '../reports/sr-document'
import { isBinary, readItems, readNumber, readText } from './dicom-dataset'
import { parseDicomFile } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import * as times from './dicom-times'
import { formatDicomPersonName } from './person-name'

/** An element as people read it. */
export type DicomTagRow = { tagLabel: string; keyword: string; vr: string; value: string }

/**
 * Shown in a row wherever there is nothing to show.
 */
const NOTHING = '-'
/**
 * Long texts, shown as they are: in these "^" is a plain character and not a separator, so
 * `getString` would spoil them.
 */
const TEXTS = ['UT', 'ST', 'LT']
/**
 * Shown as a placeholder without a look at the bytes, which may be millions of pixels.
 */
const BINARY = ['OW', 'OB']
const BINARY_DATA = '[Binary Data]'
/** Tables for colours have thousands, which nobody reads. */
const MOST_NUMBERS = 100

/** Reads the elements of one DICOM file, or of one item in it. What isn't there, or isn't valid, gives nothing. */
export class DicomParserService {
  /**
   * These work on values alone and need no data set; they are here so that callers can reach them
   * through the class.
   */
  static readonly getDateTimestampByValue = times.getDateTimestampByValue
  static readonly getTimeFieldsByValue = times.getTimeFieldsByValue
  static readonly getTimeTimestampByValue = times.getTimeTimestampByValue
  static readonly getDateAndTimeTimestampByValue = times.getDateAndTimeTimestampByValue
  static readonly getDateAndTimeTemporalValue = times.getDateAndTimeTemporalValue
  static readonly getDateTimeTemporalValue = times.getDateTimeTemporalValue
  static readonly formatDicomPersonName = formatDicomPersonName

  /** "(0010,0010)" */
  static getFormattedTag(tag: string): string {
    // "x7fe00010" loses its "x" and becomes "(7FE0,0010)".
    const digits = tag.slice(1).toUpperCase()
    return `(${digits.slice(0, 4)},${digits.slice(4)})`
  }

  /**
   * `null` until `parse` or `updateDataset` fills it. Neither replaces it afterwards, so what the
   * getters tell stays about one file.
   */
  dataset: DataSet | null = null

  readonly parseSRNode = reports.parseSRNode
  readonly parseSRValue = reports.parseSRValue
  readonly parseSRCodedEntry = reports.parseSRCodedEntry
  readonly parseSRCodedEntryFromSequence = reports.parseSRCodedEntryFromSequence
  /**
   * Takes the data set as an argument instead of using `dataset`, so it serves for sequences
   * within items too.
   */
  readonly getSequenceAllDataSets = readItems

  /** From a blob or an address. Fails, with the reason, for what can't be read; an address may give nothing. */
  async parse(source: Blob | string, headers?: HeadersInit): Promise<void> {
    // Checked before anything is loaded. `updateDataset` checks again, because another call may
    // have filled the service while this one waited.
    this.checkFree()
    const blob = typeof source === 'string' ? await getBlobFromUrl(source, headers) : source
    // Without a blob the promise still resolves and `dataset` stays `null`; callers with an
    // address have to look.
    if (blob) this.updateDataset(await parseDicomFile(new Uint8Array(await blob.arrayBuffer())))
  }

  updateDataset(dataset: DataSet) {
    this.checkFree()
    this.dataset = dataset
  }

  private checkFree() {
    if (this.dataset) throw new Error('Dataset already exist.')
  }

  /**
   * The one place that deals with an empty service: it logs and gives `undefined` instead of
   * throwing, so getters can be called at any time.
   */
  private read<T>(reader: (dataset: DataSet) => T): T | undefined {
    if (this.dataset) return reader(this.dataset)
    console.error('DicomParserService: dataset is not parsed')
    return undefined
  }

  /** On one line, as lists show it. */
  getString(tag: string): string | undefined {
    return this.getRawString(tag)?.replaceAll('^', ' ')
  }
  /**
   * Keeps "^", but gives `undefined` for an empty element, unlike `getText`.
   */
  getRawString(tag: string): string | undefined {
    return this.getText(tag) || undefined
  }
  getText(tag: string): string | undefined {
    // An element that is missing gives `undefined`, one that is there but empty gives what
    // `readText` makes of it.
    return this.read(dataset => (dataset.elements[tag] ? readText(dataset, tag) : undefined))
  }
  /** 0 counts as nothing, see `getInstanceNumber`. */
  getIntString(tag: string): number | undefined {
    const number = this.read(dataset => readNumber(dataset, tag))
    // `number &&` drops 0 and NaN, the second test drops fractions: 12 stays, 0 and 1.5 give
    // `undefined`.
    return number && Number.isInteger(number) ? number : undefined
  }
  /** The place of an image in its series; some devices count from 0. */
  getInstanceNumber(): number | undefined {
    return this.read(dataset => readNumber(dataset, DICOM_TAGS.INSTANCE_NUMBER))
  }
  /**
   * For numbers written as text; `index` picks one of several, so 1 gives 3 for "1.25\3".
   */
  getFloatString(tag: string, index?: number): number | undefined {
    return this.read(dataset => readNumber(dataset, tag, index))
  }
  /**
   * This and the next four read numbers stored as bytes. `index` counts values, not bytes.
   */
  getFloat(tag: string, index?: number): number | undefined {
    return this.read(dataset => dataset.float(tag, index))
  }
  getInt16(tag: string, index?: number): number | undefined {
    return this.read(dataset => dataset.int16(tag, index))
  }
  getUint16(tag: string, index?: number): number | undefined {
    return this.read(dataset => dataset.uint16(tag, index))
  }
  getInt32(tag: string, index?: number): number | undefined {
    return this.read(dataset => dataset.int32(tag, index))
  }
  getUint32(tag: string, index?: number): number | undefined {
    return this.read(dataset => dataset.uint32(tag, index))
  }
  getInt16Array(tag: string): number[] {
    // The `!` holds because `readArray` asks only for places within the length of the element.
    return this.readArray(tag, index => this.getInt16(tag, index)!)
  }
  getUint16Array(tag: string): number[] {
    return this.readArray(tag, index => this.getUint16(tag, index)!)
  }
  private readArray(tag: string, read: (index: number) => number): number[] {
    // Two bytes make a value, and a single byte left over is ignored: a length of 7 gives 3
    // values. A missing element gives an empty array.
    const length = Math.floor((this.getElement(tag)?.length ?? 0) / 2)
    return Array.from({ length }, (_, index) => read(index))
  }
  getAttributeTag(tag: string): string | undefined {
    return this.read(dataset => dataset.attributeTag(tag))
  }
  getElement(tag: string): Element | undefined {
    return this.read(dataset => dataset.elements[tag])
  }
  /**
   * `undefined` also for an element that is there, if the file is written without value
   * representations.
   */
  getVR(tag: string): string | undefined {
    return this.getElement(tag)?.vr
  }
  /**
   * True for an empty element as well, for which `getRawString` gives nothing.
   */
  hasTag(tag: string): boolean {
    return !!this.getElement(tag)
  }
  getSequenceFirstDataSet(tag: string): DataSet | undefined {
    return this.read(dataset => {
      const [item] = readItems(dataset, tag)
      // Compares with the sequence's own first item: if that has no data set, a later item must
      // not pass for the first.
      return item && item === dataset.elements[tag].items?.[0].dataSet ? item : undefined
    })
  }

  getDate(tag: string): Date | undefined {
    // A missing element is passed on as an empty text, so that it ends like a date that can't be
    // read.
    return toDate(times.getDateTimestampByValue(this.getString(tag) ?? ''))
  }
  getTimeFields(tag: string): times.DicomTimeFields | null {
    return times.getTimeFieldsByValue(this.getString(tag) ?? '')
  }
  /** Today. */
  getTime(tag: string): Date | undefined {
    const fields = this.getTimeFields(tag)
    // The day is only there to make a `Date` of it; nothing but the time of day has a meaning.
    return fields ? new Date(times.toLocalTimestamp(new Date(), fields)) : undefined
  }
  /** The day alone where the time is missing or none. */
  getTimeWithDate(dateTag: string, timeTag: string): Date | undefined {
    const date = this.getString(dateTag) ?? ''
    // The time is tried first; if it is missing or can't be read, the day alone is used, and
    // `undefined` comes only when that fails too.
    const timestamp = times.getDateAndTimeTimestampByValue(date, this.getString(timeTag) ?? '')
    return toDate(timestamp ?? times.getDateTimestampByValue(date))
  }

  /** The file's own elements, as they stand in it; what lies in sequences is left out. */
  async getTagList(use24Hours: boolean): Promise<DicomTagRow[]> {
    // Keys are an "x" and eight hexadecimal digits, so sorting them as texts puts them in the
    // order of tags.
    const tags = this.read(({ elements }) => Object.keys(elements).sort())
    // Only without a data set; one with no elements gives an empty array that simply maps to no
    // rows.
    if (!tags) return []
    // Loaded on first use, since the table has thousands of entries that only this list needs.
    const { DICOM_TAG_MAP } = await import('./dicom-tag-map')
    return tags.map(tag => {
      const known = Object.hasOwn(DICOM_TAG_MAP, tag) ? DICOM_TAG_MAP[tag] : undefined
      // Some entries of the map have no name and show a dash, as do empty values. `vr` shows what
      // the file says, while the value is read with the map's help.
      return {
        tagLabel: DicomParserService.getFormattedTag(tag),
        keyword: known ? known.keyword || NOTHING : '[Private Tag]',
        vr: this.getVR(tag) ?? NOTHING,
        value: this.getValueByTag(tag, use24Hours, known?.vr) || NOTHING,
      }
    })
  }

  /** `knownVr` counts where the file itself doesn't say how a value is written. */
  getValueByTag(tag: string, use24Hours: boolean, knownVr = ''): string | undefined {
    const element = this.getElement(tag)
    if (!element) return undefined
    // What the file says goes first. With neither source this is an empty text, which passes all
    // the tests below and ends at the last line.
    const vr = element.vr ?? this.chooseVr(knownVr)
    const numbers = this.getNumbers(tag, vr)
    // `undefined` means another kind of value, so the search goes on; an empty text means numbers
    // of which there are none, shown as a dash.
    if (numbers !== undefined) return numbers || NOTHING
    if (vr === 'AT') return this.getAttributeTag(tag)
    if (vr === 'SQ') return '[Sequence]'
    if (BINARY.includes(vr)) return BINARY_DATA
    if (TEXTS.includes(vr)) return this.getText(tag)
    // A date that can't be read falls through to the last line, which shows the text as it stands
    // in the file. The time below does the same.
    const date = vr === 'DA' && this.getDate(tag)
    if (date) return formatDateTime({ timestamp: date.getTime(), date: true, monthInNumber: true })
    const time = vr === 'TM' && this.getTime(tag)
    if (time) return formatDateTime({ timestamp: time.getTime(), time: true, seconds: true, use24Hours })
    // For all other kinds, unknown ones included, the content decides whether it can be shown as
    // text.
    return this.read(dataset => isBinary(dataset, tag)) ? BINARY_DATA : this.getString(tag)
  }

  /** "US or SS": the pixels tell whether numbers have a sign. */
  private chooseVr(vr: string): string {
    // Asks for the pixels' sign only where the map leaves a choice that includes SS.
    const isSigned = vr.includes('SS') && this.getUint16(DICOM_TAGS.PIXEL_REPRESENTATION) === 1
    // "US or SS" gives SS for signed pixels and otherwise US; "OB or OW" gives OB, and a single
    // kind stays as it is.
    return isSigned ? 'SS' : vr.split(' or ')[0]
  }

  /** All numbers of an element, as the file's texts write several; nothing for other kinds of values. */
  private getNumbers(tag: string, vr: string): string | undefined {
    // The bytes that one value takes, and its getter. A kind listed here is always shown as
    // numbers.
    const kinds: Record<string, [size: number, read: (index: number) => number | undefined]> = {
      FL: [4, index => this.getFloat(tag, index)],
      FD: [8, index => this.read(dataset => dataset.double(tag, index))],
      SS: [2, index => this.getInt16(tag, index)],
      SL: [4, index => this.getInt32(tag, index)],
      US: [2, index => this.getUint16(tag, index)],
      UL: [4, index => this.getUint32(tag, index)],
    }
    if (!Object.hasOwn(kinds, vr)) return undefined
    const [size, read] = kinds[vr]
    // Whole values only: 10 bytes of UL, at 4 each, count as 2.
    const count = Math.floor((this.getElement(tag)?.length ?? 0) / size)
    // The limit applies before reading, so a table with thousands of values costs no more than 100
    // reads.
    const numbers = Array.from({ length: Math.min(count, MOST_NUMBERS) }, (_, index) => read(index))
    // Three values give "256\-2048\16"; 256 values give the first 100 and then "…". No values give
    // an empty text, not `undefined`, which `getValueByTag` tells apart.
    return [...numbers, ...(count > MOST_NUMBERS ? ['…'] : [])].join('\\')
  }

  parseSR(): reports.SrDocument {
    const read = (dataset: DataSet) => ({
      metadata: reports.parseSRDocumentMetadata(dataset),
      tree: reports.parseSRNode(dataset, 'ROOT'),
    })
    // The result always has both parts, `null` without a data set, so callers needn't test the
    // object itself.
    return this.read(read) ?? { metadata: null, tree: null }
  }
  parseSRDocumentMetadata(): reports.SrDocumentMetadata | null {
    return this.read(reports.parseSRDocumentMetadata) ?? null
  }
}

/**
 * Tests for `null` and not for a falsy value, so that the timestamp 0 still gives a date.
 */
const toDate = (timestamp: number | null): Date | undefined => (timestamp === null ? undefined : new Date(timestamp))
