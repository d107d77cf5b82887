import type { DataSet } from 'dicom-parser'
import { removeTurns } from 'src/core/html/number-order'
import { DICOM_TAGS } from './dicom-tags'
import { decodeDicomText } from './dicom-text'

/** Tabulator, ends of lines and pages, and the sign before a change of the character set. */
const TEXT_CONTROLS = [9, 10, 12, 13, 27]

/** Items without a character set of their own have that of the data set in which they lie. */
const outerCharacterSets = new WeakMap<DataSet, string>()

function getBytes({ byteArray, elements }: DataSet, tag: string): Uint8Array | undefined {
  const element = elements[tag]
  return element && byteArray.subarray(element.dataOffset, element.dataOffset + element.length)
}

/** Padding goes, also what stands after a zero byte. */
function withoutPadding(bytes: Uint8Array): Uint8Array {
  const end = bytes.indexOf(0)
  return end < 0 ? bytes : bytes.subarray(0, end)
}

function getCharacterSet(dataset: DataSet): string {
  const bytes = getBytes(dataset, DICOM_TAGS.SPECIFIC_CHARACTER_SET)
  return bytes?.length
    ? new TextDecoder('latin1').decode(withoutPadding(bytes))
    : (outerCharacterSets.get(dataset) ?? '')
}

/** The whole value, in the file's own character set, and in the order in which it is read. */
export function readText(dataset: DataSet, tag: string): string {
  const bytes = getBytes(dataset, tag)
  if (!bytes?.length) return ''
  return removeTurns(decodeDicomText(withoutPadding(bytes), getCharacterSet(dataset), dataset.elements[tag].vr)).trim()
}

/** Whether bytes stand in an element that nobody could read as a text. */
export function isBinary(dataset: DataSet, tag: string): boolean {
  const bytes = getBytes(dataset, tag) ?? []
  const last = bytes.length - 1
  return bytes.some((byte, i) => byte < 32 && !TEXT_CONTROLS.includes(byte) && (byte !== 0 || i !== last))
}

/** One of the numbers that are written as text; nothing for what is no number. */
export function readNumber(dataset: DataSet, tag: string, index = 0): number | undefined {
  const value = readText(dataset, tag).split('\\')[index]?.trim()
  const number = value ? Number(value) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

/** In millimetres, from a cell to a patient; one that is out of them would leave nothing to see of the images after it. */
const [SMALLEST_PIXEL, LARGEST_PIXEL] = [1e-6, 1e4]
const LARGEST_PROPORTION = 100

export function isPixelSize(down: number | undefined, across: number | undefined): boolean {
  if (!down || !across) return false
  const isPossible = [down, across].every(size => size >= SMALLEST_PIXEL && size <= LARGEST_PIXEL)
  return isPossible && Math.max(down / across, across / down) <= LARGEST_PROPORTION
}

/** The sizes of a pixel, down and across. */
export function readPair(dataset: DataSet, tag: string): [number, number] | undefined {
  const [down, across] = [readNumber(dataset, tag, 0), readNumber(dataset, tag, 1)]
  return isPixelSize(down, across) ? [down!, across!] : undefined
}

/** The items of a sequence; those without elements are left out. */
export function readItems(dataset: DataSet, tag: string): DataSet[] {
  const items = dataset.elements[tag]?.items?.flatMap(item => item.dataSet ?? []) ?? []
  const characterSet = getCharacterSet(dataset)
  for (const item of items) outerCharacterSets.set(item, characterSet)
  return items
}
