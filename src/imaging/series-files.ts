import { ZipService } from 'src/storage/zip-service'
import type { FileHead, HeadSource } from 'src/workers/image-work'
import { imageWorker } from './image-worker'

/** One file of a series; an unreadable one keeps its place among the others. */
export type SeriesFile<Content = Blob> = { content: Content; frames: number }

type ZipEntry = Awaited<ReturnType<typeof ZipService.readFromBlob>>['entries'][number]

const STORED = 0
/** Files that have to be unpacked stand in memory as a whole. */
const CONCURRENCY = 6

const openEntry = async (archive: Blob, entry: ZipEntry): Promise<HeadSource> =>
  entry.compressionMethod === STORED && !entry.encrypted
    ? { archive, offset: entry.offset, size: entry.uncompressedSize }
    : ((await ZipService.getBlobData(entry)) ?? new Blob())

/** By the numbers that the device gave them; without one they come last, in the order of the archive. */
export function orderFiles(heads: readonly FileHead[]): SeriesFile[] {
  let last = Number.NEGATIVE_INFINITY
  return heads
    .map(({ content, isBroken, number = Number.POSITIVE_INFINITY, frames }) => {
      if (!isBroken) last = number
      return { content, frames, number: last }
    })
    .sort((a, b) => (a.number === b.number ? 0 : a.number - b.number))
    .map(({ content, frames }) => ({ content, frames }))
}

const readHeads = async (files: readonly HeadSource[]) => orderFiles(await imageWorker.run('readHeads', files))

/** The images in the archive of a series, whatever their names. */
export async function openSeries(archive: Blob): Promise<SeriesFile[]> {
  const { entries, zipReader } = await ZipService.readFromBlob(archive)
  try {
    const images = entries.filter(({ directory }) => !directory)
    const files: HeadSource[] = []
    let next = 0
    const takeOn = async () => {
      while (next < images.length) {
        const index = next++
        files[index] = await openEntry(archive, images[index])
      }
    }
    await Promise.all(Array.from({ length: CONCURRENCY }, takeOn))
    return await readHeads(files)
  } finally {
    await ZipService.close(zipReader)
  }
}

export const openImage = (file: Blob): Promise<SeriesFile[]> => readHeads([file])
