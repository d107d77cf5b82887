import { imageWorker } from './image-worker'
import type { SeriesFile } from './series-files'

/** The PDFs in the files of a series, in their order. Fails when one of the files holds none. */
export async function readDocuments(files: readonly SeriesFile[]): Promise<Blob[]> {
  const documents = await Promise.all(files.map(({ content }) => imageWorker.run('findDocument', content)))
  return documents.map((document, i) => {
    if (!document) throw new Error(`File ${i + 1} of the series holds no document`)
    return document
  })
}
