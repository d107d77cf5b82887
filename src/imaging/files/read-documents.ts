import { imageWorker } from './image-worker'

/** The PDFs in the files of a series, in their order. Fails when one of the files holds none. */
export async function readDocuments(files: readonly Blob[]): Promise<Blob[]> {
  const documents = await Promise.all(files.map(file => imageWorker.run('findDocument', file)))
  return documents.map((document, i) => {
    if (!document) throw new Error(`File ${i + 1} of the series holds no document`)
    return document
  })
}
