import type { DataSet } from 'dicom-parser'
import { MAX_FRAMES } from 'src/core/viewer/dicom-kinds'
import { readNumber } from './dicom-dataset'
import { DICOM_TAGS } from './dicom-tags'

const UNKNOWN_LENGTH = 0xffff_ffff

/** As the file tells, but no more than it says to have room for. */
export function countFrames(dataset: DataSet): number {
  const told = Math.floor(readNumber(dataset, DICOM_TAGS.NUMBER_OF_FRAMES) ?? 1)
  const pixels = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const { ROWS, COLUMNS, BITS_ALLOCATED } = DICOM_TAGS
  const [rows, columns, bits] = [ROWS, COLUMNS, BITS_ALLOCATED].map(tag => dataset.uint16(tag) ?? 0)
  const isPacked = !pixels || pixels.encapsulatedPixelData || pixels.length === UNKNOWN_LENGTH
  // What is cut off at the end of a file has its place all the same.
  const room = isPacked ? (pixels?.fragments?.length ?? MAX_FRAMES) : (8 * pixels.length) / (rows * columns * bits || 8)
  return Math.max(1, Math.floor(Math.min(told, room, MAX_FRAMES)))
}
