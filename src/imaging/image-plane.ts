import { Enums, metaData } from '@cornerstonejs/core'
import { wadouri } from '@cornerstonejs/dicom-image-loader'
import type { DataSet } from 'dicom-parser'
import { readPair } from './calibration'

/** Above the toolkit's own answers, below what has been calibrated. */
const PRIORITY = 9000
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

/** Files of many frames tell of each by itself, which the toolkit overlooks for an image without a frame in its name. */
metaData.addProvider((type: string, imageId: unknown) => {
  if (typeof imageId !== 'string' || !imageId.startsWith('dicomfile:')) return undefined
  const frameId = imageId.includes('&frame=') ? imageId : `${imageId}&frame=1`
  const found = wadouri.metaData.metaDataProvider(type, frameId)
  const dataset = type === Enums.MetadataModules.IMAGE_PLANE && wadouri.dataSetCacheManager.get(frameId.slice(10))
  return found && dataset ? mendPixelSize(found as ImagePlane, dataset as DataSet) : found
}, PRIORITY)
