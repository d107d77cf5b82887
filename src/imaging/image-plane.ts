import type { DataSet } from 'dicom-parser'
import { readPair } from './calibration'

/** Sizes or proportions of pixels, down and across, where the file doesn't tell how large they are in the patient. */
const PROPORTIONS = ['x00280034', 'x00181164', 'x00182010']

type ImagePlane = { rowPixelSpacing: number; columnPixelSpacing: number; usingDefaultValues: boolean }

/** Without a size of its pixels an image is measured in them, but must not be drawn wider or taller than it is. */
export function mendPixelSize<Plane extends ImagePlane>(plane: Plane, dataset: DataSet): Plane {
  const { rowPixelSpacing: row, columnPixelSpacing: column, usingDefaultValues } = plane
  if (!usingDefaultValues && row > 0 && column > 0) return plane
  const [down, across] = PROPORTIONS.map(tag => readPair(dataset, tag)).find(Boolean) ?? [1, 1]
  return { ...plane, rowPixelSpacing: down / across, columnPixelSpacing: 1, usingDefaultValues: true }
}
