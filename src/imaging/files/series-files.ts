import { ZipService } from 'src/storage/zip-service'
import type { FileHead } from './file-head'
import { imageWorker } from './image-worker'
import type { Plane } from './planes'
import { readPlainArchive } from './read-plain-archive'
import { openStoredEntry, type StoredEntry } from './stored-entry'

/** Where a file of a series lies. */
export type ImageFile = Blob | StoredEntry
/** An unreadable one keeps its place among the others. */
export type SeriesFile<Content = ImageFile> = { content: Content; frames: number; plane?: Plane }

/**
 * Archives have their files in the right order as a rule. To be certain, each of them has to be looked into, for which the
 * first image needn't wait.
 */
export type OpenedSeries = { files: readonly ImageFile[]; arrange: () => Promise<SeriesFile[]> }

type ZipEntry = Awaited<ReturnType<typeof ZipService.readFromBlob>>['entries'][number]

const STORED = 0
/** Files that have to be unpacked stand in memory as a whole. */
const CONCURRENCY = 6

const openEntry = async (archive: Blob, entry: ZipEntry): Promise<ImageFile> =>
  entry.compressionMethod === STORED && !entry.encrypted
    ? { archive, offset: entry.offset, size: entry.uncompressedSize }
    : ((await ZipService.getBlobData(entry)) ?? new Blob())

/** By the numbers that the device gave them; without one they come last, in the order of the archive. */
export function orderFiles<Content>(files: readonly Content[], heads: readonly FileHead[]): SeriesFile<Content>[] {
  let last = Number.NEGATIVE_INFINITY
  return heads
    .map(({ isBroken, number = Number.POSITIVE_INFINITY, frames, plane }, i) => {
      if (!isBroken) last = number
      return { content: files[i], frames, plane, number: last }
    })
    .sort((a, b) => (a.number === b.number ? 0 : a.number - b.number))
    .map(({ content, frames, plane }) => ({ content, frames, plane }))
}

const toSeries = (files: readonly ImageFile[]): OpenedSeries => ({
  files,
  arrange: async () => orderFiles(files, await imageWorker.run('readHeads', files)),
})

/** The same for an archive that can be read where it lies; null for any other. */
export async function openPlainSeries(archive: Blob): Promise<OpenedSeries | null> {
  const files = await readPlainArchive(archive)
  return files && toSeries(files)
}

/** The images in the archive of a series, whatever their names. */
export async function openSeries(archive: Blob): Promise<OpenedSeries> {
  return (await openPlainSeries(archive)) ?? toSeries(await unpack(archive))
}

async function unpack(archive: Blob): Promise<ImageFile[]> {
  const { entries, zipReader } = await ZipService.readFromBlob(archive)
  try {
    const images = entries.filter(({ directory }) => !directory)
    const files: ImageFile[] = []
    let next = 0
    const takeOn = async () => {
      while (next < images.length) {
        const index = next++
        files[index] = await openEntry(archive, images[index])
      }
    }
    await Promise.all(Array.from({ length: CONCURRENCY }, takeOn))
    return files
  } finally {
    await ZipService.close(zipReader)
  }
}

export const openImage = (file: Blob): OpenedSeries => toSeries([file])

/** All files of a series in their order, for who needs more than its images. */
export async function listFiles({ arrange }: OpenedSeries): Promise<Blob[]> {
  const files = await arrange()
  return Promise.all(files.map(({ content }) => toBlob(content)))
}

export const toBlob = async (file: ImageFile): Promise<Blob> =>
  file instanceof Blob ? file : (await openStoredEntry(file, 0)).content
