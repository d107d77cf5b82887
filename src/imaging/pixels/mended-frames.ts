import type { DataSet, Element } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { countFrames } from '../files/frame-count'

/**
 * Files tell where each packed frame begins, some of them wrongly: another frame would be shown for it. What can't be right
 * is forgotten, and what isn't needed; the pieces tell by themselves then.
 */
function forgetWrongPlaces(dataset: DataSet, frames: number) {
  const pixels = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const { fragments = [], basicOffsetTable: places = [] } = pixels ?? {}
  if (!places.length) return
  const starts = new Set(fragments.map(({ offset }) => offset))
  const isRight = places.length === frames && places.every((place, i) => starts.has(place) && !(place <= places[i - 1]))
  if (fragments.length === frames || !isRight) pixels.basicOffsetTable = []
}

/** What is said of all frames, and of each by itself. */
const { SHARED_FUNCTIONAL_GROUPS_SEQUENCE: SHARED, PER_FRAME_FUNCTIONAL_GROUPS_SEQUENCE: OF_FRAMES } = DICOM_TAGS
const NOTHING = { dataSet: { elements: {} } } as Element

/** Cornerstone takes for granted that something is said, and of every frame. */
function fillGroups({ elements }: DataSet, frames: number) {
  for (const tag of [SHARED, OF_FRAMES]) if (!elements[tag]?.items?.length) delete elements[tag]
  const items = elements[OF_FRAMES]?.items
  while (items && items.length < frames) items.push(NOTHING)
}

const JPEG = '1.2.840.10008.1.2.4.50'
const APPLICATION = 0xe0
const CAMERA = 0xe1

/**
 * A photo may say how its camera was held. Browsers would turn it, while all that the file says of its sides is meant for
 * the pixels as they are.
 */
function forgetCamera(dataset: DataSet) {
  if (readText(dataset, DICOM_TAGS.TRANSFER_SYNTAX_ID) !== JPEG) return
  const { byteArray: bytes, elements } = dataset
  for (const { position } of elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]?.fragments ?? []) {
    for (let at = position + 2; bytes[at] === 0xff && (bytes[at + 1] & 0xf0) === APPLICATION; ) {
      if (bytes[at + 1] === CAMERA) bytes[at + 4] = 0
      at += 2 + bytes[at + 2] * 256 + bytes[at + 3]
    }
  }
}

const BIG_ENDIAN = '1.2.840.10008.1.2.2'

/** Pixels of one byte that are written as words lie there in pairs, the second one first. */
export function hasTurnedBytes(dataset: DataSet): boolean {
  const isWritten = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]?.vr === 'OW'
  const isByte = (dataset.uint16(DICOM_TAGS.BITS_ALLOCATED) ?? 16) <= 8
  return isWritten && isByte && readText(dataset, DICOM_TAGS.TRANSFER_SYNTAX_ID) === BIG_ENDIAN
}

function turnBytes(dataset: DataSet) {
  if (!hasTurnedBytes(dataset)) return
  const { dataOffset, length } = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const bytes = dataset.byteArray.subarray(dataOffset, dataOffset + length)
  for (let i = 1; i < bytes.length; i += 2) [bytes[i - 1], bytes[i]] = [bytes[i], bytes[i - 1]]
}

const mended = new WeakSet<DataSet>()

/** Makes the frames of a file readable that tells of them wrongly, or not of all, or writes them in another order. */
export function mendFrames(dataset: DataSet) {
  if (mended.has(dataset)) return
  mended.add(dataset)
  const frames = countFrames(dataset)
  forgetWrongPlaces(dataset, frames)
  fillGroups(dataset, frames)
  forgetCamera(dataset)
  turnBytes(dataset)
}
