import { Enums, metaData, type StackViewport, type Types } from '@cornerstonejs/core'
import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { findSides, readImageSides, type Sides } from './orientation'
import { type Place, readPlace, restorePlace } from './places'
import { getScale, isInverted, setInverted } from './view-actions'

/** The letters at the edges, as the image lies on the screen now; null where the file doesn't tell. */
function readSides(viewport: StackViewport): Sides | null {
  const { imageId, data } = viewport.getCornerstoneImage() as unknown as { imageId: string; data?: DataSet }
  const plane = metaData.get(Enums.MetadataModules.IMAGE_PLANE, imageId) as
    | { imageOrientationPatient?: string[] | null }
    | undefined
  const cosines = Array.from(plane?.imageOrientationPatient ?? [], Number)
  const image = readImageSides(cosines, data ? readText(data, DICOM_TAGS.PATIENT_ORIENTATION) : '')
  if (!image) return null
  const { direction } = viewport.getImageData()
  const origin = viewport.canvasToWorld([0, 0])
  const measure = (x: number, y: number) => {
    const point = viewport.canvasToWorld([x, y])
    return [0, 3].map(axis => point.reduce((sum, value, i) => sum + (value - origin[i]) * direction[axis + i], 0))
  }
  return findSides(image, measure(100, 0), measure(0, 100))
}

/** `zoom` in per cent, 100 where a pixel of the image is one of the screen. */
export type View = {
  zoom: number
  window: { width: number; center: number } | null
  /** Not as the file wants it. */
  isInverted: boolean
  sides: Sides | null
}

/** Values that are no whole numbers may all lie between two of them. */
const FINE_WIDTH = 10
const toFine = (value: number) => Number(value.toPrecision(3))

function toWindow({ lower, upper }: Types.VOIRange, pixels: Types.PixelDataTypedArray) {
  if (upper - lower < FINE_WIDTH && pixels instanceof Float32Array) {
    return { width: toFine(upper - lower), center: toFine((lower + upper) / 2) }
  }
  return { width: Math.round(Math.abs(upper - lower) + 1), center: Math.round((lower + upper + 1) / 2) }
}

/** How the image is shown; null before there is one. */
export function readView(viewport: StackViewport): View | null {
  if (!viewport.getImageData()) return null
  const { voiRange: range } = viewport.getProperties()
  const image = viewport.getCornerstoneImage()
  return {
    zoom: Math.round(getScale(viewport) * 100),
    window: range ? toWindow(range, image.getPixelData()) : null,
    isInverted: isInverted(viewport),
    sides: readSides(viewport),
  }
}

/** Another image of the stack, turned around as the one before. */
export async function goToImage(viewport: StackViewport, index: number) {
  const wasInverted = isInverted(viewport)
  await viewport.setImageIdIndex(index)
  setInverted(viewport, wasInverted)
}

/** Where an image lies in its tile, how large it is, and how somebody has changed its grey values. */
export type Look = { place: Place; isInverted: boolean; range?: Types.VOIRange }

export function readLook(viewport: StackViewport): Look {
  const { voiRange, isComputedVOI } = viewport.getProperties()
  // Until somebody chooses a window, each image has its own.
  const range = isComputedVOI ? undefined : voiRange
  return { place: readPlace(viewport), isInverted: isInverted(viewport), range }
}
export function restoreLook(viewport: StackViewport, { place, isInverted, range }: Look) {
  if (range) viewport.setProperties({ voiRange: range })
  setInverted(viewport, isInverted)
  restorePlace(viewport, place)
}
