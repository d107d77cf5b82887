import { imageWorker } from '../files/image-worker'
import type { SrDocument } from './sr-document'

/** Fails when the file can't be read. */
export const readReport = (content: Blob): Promise<SrDocument> => imageWorker.run('readReport', content)
