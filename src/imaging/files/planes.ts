import type { DataSet } from 'dicom-parser'
import { BiPlaneImageType } from 'src/core/viewer/viewer-sources'
import { readItems, readText } from './dicom-dataset'
import { readDate } from './dicom-info'
import { DICOM_TAGS } from './dicom-tags'

/** One of two views that were taken at the same time. */
export type Plane = {
  imageType: BiPlaneImageType
  sopInstanceId: string
  /** The image of the other view. */
  referencedSopInstanceId: string
  createdAt?: number
}

const TYPES = Object.values(BiPlaneImageType)

/** Nothing for an image that stands for itself, or doesn't tell to which other one it belongs. */
export function readPlane(dataset: DataSet): Plane | undefined {
  const kind = readText(dataset, DICOM_TAGS.IMAGE_TYPE).toUpperCase()
  const imageType = TYPES.find(type => kind.includes(`BIPLANE ${type}`))
  const [other] = imageType ? readItems(dataset, DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE) : []
  const sopInstanceId = readText(dataset, DICOM_TAGS.SOP_INSTANCE_ID)
  const referencedSopInstanceId = other && readText(other, DICOM_TAGS.REFERENCED_SOP_INSTANCE_ID)
  if (!imageType || !sopInstanceId || !referencedSopInstanceId) return undefined
  const createdAt = readDate(dataset, DICOM_TAGS.INSTANCE_CREATION_DATE, DICOM_TAGS.INSTANCE_CREATION_TIME)
  return { imageType, sopInstanceId, referencedSopInstanceId, createdAt }
}
