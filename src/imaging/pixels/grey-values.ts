import type { DataSet } from 'dicom-parser'
import { readItems, readNumber, readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { lookUp, readTable, type ValueTable } from './value-tables'

export type Scale = { slope: number; intercept: number }

/** No device measures more. */
const LARGEST_VALUE = 1e12
export const isPossibleValue = (value: number | undefined): value is number =>
  value !== undefined && Math.abs(value) <= LARGEST_VALUE

/**
 * What a device's numbers mean (rescale slope and intercept), of each frame by itself where the file tells. A slope of
 * 0 would leave nothing.
 */
export function readScale(dataset: DataSet): Scale {
  const [source = dataset] = readItems(dataset, DICOM_TAGS.PIXEL_VALUE_TRANSFORMATION_SEQUENCE)
  const slope = readNumber(source, DICOM_TAGS.RESCALE_SLOPE) ?? 1
  const intercept = readNumber(source, DICOM_TAGS.RESCALE_INTERCEPT) ?? 0
  return slope && isPossibleValue(slope) && isPossibleValue(intercept)
    ? { slope, intercept }
    : { slope: 1, intercept: 0 }
}

/** Of a CT; some of them tell how much iodine or water there is, or are pictures of a screen. */
export function isInHounsfieldUnits(dataset: DataSet): boolean {
  const [source = dataset] = readItems(dataset, DICOM_TAGS.PIXEL_VALUE_TRANSFORMATION_SEQUENCE)
  const type = readText(source, DICOM_TAGS.RESCALE_TYPE)
  return type ? type === 'HU' : DICOM_TAGS.RESCALE_INTERCEPT in source.elements
}

/** Which bits of a pixel are its value. */
function readBits(dataset: DataSet) {
  const allocated = dataset.uint16(DICOM_TAGS.BITS_ALLOCATED) || 16
  const stored = Math.min(dataset.uint16(DICOM_TAGS.BITS_STORED) || allocated, allocated)
  const highBit = Math.min(dataset.uint16(DICOM_TAGS.HIGH_BIT) ?? 0, allocated - 1)
  return { allocated, stored, shift: Math.max(0, highBit + 1 - stored) }
}

/** Pixels that are no whole numbers have neither bits nor signs that could be mistaken. */
const isFine = (dataset: DataSet) => DICOM_TAGS.FLOAT_PIXEL_DATA in dataset.elements

/** Whether its pixels may be below 0. */
export const isSigned = (dataset: DataSet) => dataset.uint16(DICOM_TAGS.PIXEL_REPRESENTATION) === 1

/** The modality LUT, in place of a scale. Of X-ray films it tells how strong the rays were, which nobody wants to see. */
function readValueTable(dataset: DataSet): ValueTable | undefined {
  const [item] = readText(dataset, DICOM_TAGS.PIXEL_INTENSITY_RELATIONSHIP)
    ? []
    : readItems(dataset, DICOM_TAGS.MODALITY_LUT_SEQUENCE)
  return item && readTable(item, DICOM_TAGS.LUT_DESCRIPTOR, DICOM_TAGS.LUT_DATA, isSigned(dataset))
}

/** So many bits Cornerstone has to leave as they are: it takes the lowest ones for the value. */
export function countNeededBits(dataset: DataSet): number {
  const { stored, shift } = readBits(dataset)
  return stored + shift
}

/** The smallest and the largest number that a pixel can be. */
function findLimits(dataset: DataSet): [lowest: number, highest: number] {
  const { stored } = readBits(dataset)
  return isSigned(dataset) ? [-(2 ** (stored - 1)), 2 ** (stored - 1) - 1] : [0, 2 ** stored - 1]
}

/**
 * Whether Cornerstone takes grey pixels for what they are not. Of some files only the pixels tell, which may be packed with a
 * sign that the file doesn't know of, or without the one that it has: `found` are the lowest and the highest value.
 */
export function isMisread(dataset: DataSet, found: readonly number[] = []): boolean {
  if (isFine(dataset)) return false
  const { allocated, shift } = readBits(dataset)
  const { slope, intercept } = readScale(dataset)
  const [lowest, highest] = findLimits(dataset)
  const pixels = found.map(value => Math.round((value - intercept) / slope))
  const isImpossible = pixels.some(pixel => pixel < lowest || pixel > highest)
  return shift > 0 || slope < 0 || isImpossible || (isSigned(dataset) && allocated === 8) || !!readValueTable(dataset)
}

/** From nothing to the most that a pixel can hold, as the device has measured it. */
export function findWholeRange(dataset: DataSet): [lowest: number, highest: number] {
  const { shift } = readBits(dataset)
  const [first, last] = [0, findLimits(dataset)[1] * 2 ** shift].map(findValueReader(dataset))
  return first < last ? [first, last] : [last, first]
}

/**
 * From a pixel, as it was stored, to what the device has measured. `packed`: with so many bits, it can't hold a value that
 * stands in the higher ones.
 */
export function findValueReader(dataset: DataSet, packed = Number.POSITIVE_INFINITY): (pixel: number) => number {
  const { stored, shift: place } = readBits(dataset)
  const shift = packed > stored ? place : 0
  const { slope, intercept } = readScale(dataset)
  if (isFine(dataset)) return pixel => pixel * slope + intercept
  const table = readValueTable(dataset)
  const unused = 32 - stored
  const read = isSigned(dataset)
    ? (pixel: number) => ((pixel >> shift) << unused) >> unused
    : (pixel: number) => ((pixel >>> shift) << unused) >>> unused
  return table ? pixel => lookUp(table, read(pixel)) : pixel => read(pixel) * slope + intercept
}

/** Padding: values that only fill the place around an image; nothing where the file names none. */
export function findPadding(dataset: DataSet): ((value: number) => boolean) | undefined {
  const read = (tag: string) => (isSigned(dataset) ? dataset.int16(tag) : dataset.uint16(tag))
  const first = read(DICOM_TAGS.PIXEL_PADDING_VALUE)
  if (first === undefined) return undefined
  const ends = [first, read(DICOM_TAGS.PIXEL_PADDING_RANGE_LIMIT) ?? first].map(findValueReader(dataset))
  const [lowest, highest] = [Math.min(...ends), Math.max(...ends)]
  return value => value >= lowest && value <= highest
}
