import { isPackedFile } from './dicom-file'
import { imageWorker } from './image-worker'

/** A file whose elements can be read as they stand, without holding up the page. What is given may be gone afterwards. */
export const unpackBeside = async (content: ArrayBuffer): Promise<ArrayBuffer> =>
  isPackedFile(new Uint8Array(content)) ? imageWorker.run('unpackFile', content, [content]) : content
