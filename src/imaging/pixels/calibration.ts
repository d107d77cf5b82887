import { utilities } from '@cornerstonejs/core'
import type { DataSet } from 'dicom-parser'
import { isPixelSize, readNumber, readPair, readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'

const TAGS = {
  imagerPixelSpacing: 'x00181164',
  calibrationType: 'x00280a02',
  magnification: 'x00181114',
  toDetector: 'x00181110',
  toPatient: 'x00181111',
}

type Calibration = { rowPixelSpacing: number; columnPixelSpacing: number; type: string }

/**
 * On projections the patient stands between source and detector, and is drawn larger than he is. Answers how large a
 * pixel is in the patient, as far as the device has told; null for images that need none of it.
 */
export function computeCalibration(dataset: DataSet): Calibration | null {
  const { PixelSpacing, type } = utilities.getPixelSpacingInformation({
    SOPClassUID: readText(dataset, DICOM_TAGS.SOP_CLASS_ID),
    PixelSpacing: readPair(dataset, DICOM_TAGS.PIXEL_SPACING),
    ImagerPixelSpacing: readPair(dataset, TAGS.imagerPixelSpacing),
    PixelSpacingCalibrationType: readText(dataset, TAGS.calibrationType),
    EstimatedRadiographicMagnificationFactor: readNumber(dataset, TAGS.magnification),
    DistanceSourceToDetector: readNumber(dataset, TAGS.toDetector),
    DistanceSourceToPatient: readNumber(dataset, TAGS.toPatient) || undefined, // devices write 0 where they don't know it
  }) as { PixelSpacing?: [number, number]; type?: string }
  if (!type || !PixelSpacing || !isPixelSize(...PixelSpacing)) return null
  const [rowPixelSpacing, columnPixelSpacing] = PixelSpacing
  return { rowPixelSpacing, columnPixelSpacing, type }
}
