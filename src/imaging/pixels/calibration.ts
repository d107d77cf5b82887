import { utilities } from '@cornerstonejs/core'
import type { DataSet } from 'dicom-parser'
import { isPixelSize, readNumber, readPair, readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'

type Calibration = { rowPixelSpacing: number; columnPixelSpacing: number; type: string }

/**
 * On projections the patient stands between source and detector, and is drawn larger than he is. Answers how large a
 * pixel is in the patient, as far as the device has told; null for images that need none of it.
 */
export function computeCalibration(dataset: DataSet): Calibration | null {
  const { PixelSpacing, type } = utilities.getPixelSpacingInformation({
    SOPClassUID: readText(dataset, DICOM_TAGS.SOP_CLASS_ID),
    PixelSpacing: readPair(dataset, DICOM_TAGS.PIXEL_SPACING),
    ImagerPixelSpacing: readPair(dataset, DICOM_TAGS.IMAGER_PIXEL_SPACING),
    PixelSpacingCalibrationType: readText(dataset, DICOM_TAGS.PIXEL_SPACING_CALIBRATION_TYPE),
    EstimatedRadiographicMagnificationFactor: readNumber(
      dataset,
      DICOM_TAGS.ESTIMATED_RADIOGRAPHIC_MAGNIFICATION_FACTOR,
    ),
    DistanceSourceToDetector: readNumber(dataset, DICOM_TAGS.DISTANCE_SOURCE_TO_DETECTOR),
    // Devices write 0 where they don't know it.
    DistanceSourceToPatient: readNumber(dataset, DICOM_TAGS.DISTANCE_SOURCE_TO_PATIENT) || undefined,
  }) as { PixelSpacing?: [number, number]; type?: string }
  if (!type || !PixelSpacing || !isPixelSize(...PixelSpacing)) return null
  const [rowPixelSpacing, columnPixelSpacing] = PixelSpacing
  return { rowPixelSpacing, columnPixelSpacing, type }
}
