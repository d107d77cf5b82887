import { MAX_FRAMES } from 'src/core/viewer/dicom-kinds'
import { readNumber } from './dicom-dataset'
import { parseDicomHead } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import { type Plane, readPlane } from './planes'

/** What the order of a series needs of a file. */
export type FileHead = { number?: number; frames: number; plane?: Plane; isBroken?: boolean }

/** `start` holds the first bytes; the file is read only if they don't tell enough. */
export async function readFileHead(...file: Parameters<typeof parseDicomHead>): Promise<FileHead> {
  const dataset = await parseDicomHead(...file)
  const frames = Math.floor(readNumber(dataset, DICOM_TAGS.NUMBER_OF_FRAMES) ?? 1)
  return {
    number: readNumber(dataset, DICOM_TAGS.INSTANCE_NUMBER),
    frames: frames > 0 && frames <= MAX_FRAMES ? frames : 1,
    plane: readPlane(dataset),
  }
}
