/*
 * Draws a small preview of the middle frame of a DICOM image without Cornerstone. drawSlice first
 * turns down what it can't decode by itself, then lays a view over the bytes of one frame.
 * layOutPixels chooses one stored pixel for each pixel of the picture, so only those are read and
 * converted. Colours are copied as they are; grey values go through the file's scale or table
 * first and then through getLight, which spreads them from black to white.
 */
import type { DataSet } from 'dicom-parser'
import { fitSize } from 'src/core/media/fit-size'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { countFrames } from '../files/frame-count'
import { findValueReader, findWholeRange, isSigned } from './grey-values'
import { readProportion } from './image-plane'
import { hasTurnedBytes } from './mended-frames'
import { readWindow, toRange, type Window } from './windows'

export type SlicePicture = { width: number; height: number; pixels: Uint8ClampedArray<ArrayBuffer> }

const BIG_ENDIAN = '1.2.840.10008.1.2.2'

/** Where a value lies between black and white, from 0 to 255: as the file wants it, or so that all can be seen. */
export function getLight(
  window: Pick<Window, 'center' | 'width'> | undefined,
  isInverted: boolean,
  values: readonly number[],
): (value: number) => number {
  // Reduced rather than spread into Math.min, as a long list would be too many arguments for one
  // call.
  const lowest = values.reduce((least, value) => Math.min(least, value), Number.POSITIVE_INFINITY)
  const highest = values.reduce((most, value) => Math.max(most, value), Number.NEGATIVE_INFINITY)
  const { lower, upper } = window ? toRange(window.width, window.center) : { lower: lowest, upper: highest }
  // Values from 100 to 355 give a scale of 1, so 200 becomes 100. If all are equal, the 1 avoids a
  // division by zero.
  const scale = 255 / (upper - lower || 1)
  return value => {
    // May fall below 0 or above 255 outside the window; the clamped array it is written to cuts
    // and rounds it.
    const light = (value - lower) * scale
    return isInverted ? 255 - light : light
  }
}

/** A picture that fits into the box, and for each of its pixels the place of one of the image. */
export function layOutPixels(columns: number, rows: number, box: number, proportion: number) {
  // The height measured in column widths, so that pixels that aren't square keep their shape: 256
  // rows with a proportion of 2 count as 512.
  const tall = rows * proportion
  const fitting = fitSize(columns, tall, Math.min(box, columns), Math.min(box, tall))
  const [width, height] = [Math.max(fitting.width, 1), Math.max(fitting.height, 1)]
  const places = Array.from({ length: width * height }, (_, i) => {
    // Takes the nearest earlier pixel, without blending. From 4 by 4 to 2 by 2, pixel 3 lies in
    // row 1 and column 1, which gives row 2 and column 2 of the image: place 10.
    const row = Math.floor((Math.floor(i / width) * rows) / height)
    return row * columns + Math.floor(((i % width) * columns) / width)
  })
  // Filled with 255 for the sake of the fourth byte, the opacity: drawSlice overwrites only the
  // three before it.
  return { width, height, places, pixels: new Uint8ClampedArray(width * height * 4).fill(255) }
}

/** A small picture of the middle image; null for what only Cornerstone can read. */
export function drawSlice(dataset: DataSet, box: number): SlicePicture | null {
  const element = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const read = (tag: string) => dataset.uint16(tag) ?? 0
  const { ROWS, COLUMNS, BITS_ALLOCATED, SAMPLES_PER_PIXEL, PLANAR_CONFIGURATION } = DICOM_TAGS
  const [rows, columns, bits, samples] = [ROWS, COLUMNS, BITS_ALLOCATED, SAMPLES_PER_PIXEL].map(read)
  const photometric = readText(dataset, DICOM_TAGS.PHOTOMETRIC_INTERPRETATION)
  const isGrey = samples === 1 && photometric.startsWith('MONOCHROME') && (bits === 8 || bits === 16)
  const isColoured = samples === 3 && photometric === 'RGB' && bits === 8
  if (!element || element.encapsulatedPixelData || !rows || !columns || !(isGrey || isColoured)) return null
  if (hasTurnedBytes(dataset)) return null

  const bytes = bits / 8
  const frameSize = rows * columns * samples * bytes
  // Counted from 0: of five frames the one at 2, of a single frame the one at 0.
  const start = Math.floor(countFrames(dataset) / 2) * frameSize
  // A file cut short would otherwise have its picture read from beyond its pixel data.
  if (start + frameSize > element.length) return null
  const view = new DataView(
    dataset.byteArray.buffer,
    dataset.byteArray.byteOffset + element.dataOffset + start,
    frameSize,
  )
  const hasSign = isSigned(dataset)
  const isLittle = readText(dataset, DICOM_TAGS.TRANSFER_SYNTAX_ID) !== BIG_ENDIAN
  // The index counts values, not bytes. A DataView also reads 16 bits from an odd offset, where an
  // Int16Array would throw.
  const readValue = (index: number) => {
    if (bytes === 1) return hasSign ? view.getInt8(index) : view.getUint8(index)
    return hasSign ? view.getInt16(index * 2, isLittle) : view.getUint16(index * 2, isLittle)
  }

  const { width, height, places, pixels } = layOutPixels(columns, rows, box, readProportion(dataset))
  if (isColoured) {
    const isPlanar = read(PLANAR_CONFIGURATION) === 1
    for (const [i, place] of places.entries()) {
      for (let colour = 0; colour < 3; colour++) {
        // Planar files hold all reds, then all greens, then all blues. In an image of 2 by 2, the
        // green of pixel 3 is at 4 + 3 = 7; interleaved, it is at 9 + 1 = 10.
        pixels[i * 4 + colour] = readValue(isPlanar ? colour * rows * columns + place : place * 3 + colour)
      }
    }
  } else {
    const values = places.map(readValue).map(findValueReader(dataset))
    // An even surface has no range of its own and would come out black without a window. Measured
    // against all that a pixel can hold, 128 in unsigned 8 bits without a scale stays a middle
    // grey.
    const range = values.every(value => value === values[0]) ? findWholeRange(dataset) : values
    const toLight = getLight(readWindow(dataset), photometric === 'MONOCHROME1', range)
    for (const [i, value] of values.entries()) pixels.fill(toLight(value), i * 4, i * 4 + 3)
  }
  return { width, height, pixels }
}
