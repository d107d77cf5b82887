import { readNumber } from './dicom-dataset'
import { parseDicomHead } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import { countFrames } from './frame-count'
import { type Plane, readPlane } from './planes'

/** What the order of a series needs of a file. */
export type FileHead = { number?: number; frames: number; plane?: Plane; isBroken?: boolean }

/** `start` holds the first bytes; the file is read only if they don't tell enough. */
export async function readFileHead(...file: Parameters<typeof parseDicomHead>): Promise<FileHead> {
  const dataset = await parseDicomHead(...file)
  return {
    number: readNumber(dataset, DICOM_TAGS.INSTANCE_NUMBER),
    frames: countFrames(dataset),
    plane: readPlane(dataset),
  }
}
