import type { DataSet } from 'dicom-parser'
import { isPixelSize, readItems, readPair } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'

/** Sizes or proportions of pixels, down and across, where the file doesn't tell how large they are in the patient. */
const PROPORTIONS = [
  DICOM_TAGS.PIXEL_ASPECT_RATIO,
  DICOM_TAGS.IMAGER_PIXEL_SPACING,
  DICOM_TAGS.NOMINAL_SCANNED_PIXEL_SPACING,
]
/** A kilometre away from the device there is no patient. */
const FARTHEST = 1e6
/** Devices write few digits. */
const TOLERANCE = 0.1

type Vector = readonly number[]
export type ImagePlane = {
  rowPixelSpacing: number
  columnPixelSpacing: number
  usingDefaultValues: boolean
  rowCosines?: Vector | null
  columnCosines?: Vector | null
  imageOrientationPatient?: Vector | null
  imagePositionPatient?: Vector | null
}

/** How much taller than wide a pixel is. */
export function readProportion(
  dataset: DataSet,
  tags: readonly string[] = [DICOM_TAGS.PIXEL_SPACING, ...PROPORTIONS],
): number {
  const [down, across] = tags.map(tag => readPair(dataset, tag)).find(Boolean) ?? [1, 1]
  return down / across
}

/** Without a size of its pixels an image is measured in them, but must not be drawn wider or taller than it is. */
function readPixelSize(plane: ImagePlane, dataset: DataSet): Partial<ImagePlane> {
  const { rowPixelSpacing: row, columnPixelSpacing: column, usingDefaultValues } = plane
  // Of an ultrasound, each part has a scale of its own: pictures in centimetres, curves in seconds and speeds.
  const hasRegions = readItems(dataset, DICOM_TAGS.SEQUENCE_OF_ULTRASOUND_REGIONS).length > 0
  if (!hasRegions && !usingDefaultValues && isPixelSize(row, column)) return {}
  const rowPixelSpacing = readProportion(dataset, hasRegions ? undefined : PROPORTIONS)
  return { rowPixelSpacing, columnPixelSpacing: 1, usingDefaultValues: true }
}

/** What Cornerstone assumes of images that don't tell how they lie. Left to it, it would set up its drawing anew for each. */
const FLAT = { rowCosines: [1, 0, 0], columnCosines: [0, 1, 0] }

const multiply = (a: Vector, b: Vector) => a.reduce((sum, value, i) => sum + value * b[i], 0)
const isNear = (value: number, expected: number) => Math.abs(value - expected) < TOLERANCE

/** Rows and columns that lead nowhere, or the same way, would leave nothing to see: of this image, and of those after it. */
function readDirections({ rowCosines: row, columnCosines: column }: ImagePlane): Partial<ImagePlane> {
  const isPlane =
    row &&
    column &&
    isNear(multiply(row, row), 1) &&
    isNear(multiply(column, column), 1) &&
    isNear(multiply(row, column), 0)
  return isPlane ? {} : { ...FLAT, imageOrientationPatient: null }
}

const isNearby = (place: number) => Math.abs(place) < FARTHEST

/** Where an image lies in the patient, as far as its file tells what can be. */
export const mendPlane = (plane: ImagePlane, dataset: DataSet): ImagePlane => ({
  ...plane,
  ...readPixelSize(plane, dataset),
  ...readDirections(plane),
  imagePositionPatient: plane.imagePositionPatient?.every(isNearby) ? plane.imagePositionPatient : null,
})
