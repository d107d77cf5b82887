import { ZipService } from 'src/storage/zip-service'
import type { FileHead } from 'src/workers/image-work'
import { imageWorker } from './image-worker'

/** One file of a series; an unreadable one keeps its place among the others. */
export type SeriesFile = { content: Blob; frames: number }

type ZipEntry = Awaited<ReturnType<typeof ZipService.readFromBlob>>['entries'][number]

const STORED = 0
const LOCAL_HEADER = { size: 30, mark: 0x04034b50, nameLength: 26, extraLength: 28 }
/** Files that have to be unpacked stand in memory as a whole. */
const CONCURRENCY = 6

/** As a part of the archive where it isn't packed: nothing is read or copied. */
async function openEntry(archive: Blob, entry: ZipEntry): Promise<Blob> {
  if (entry.compressionMethod === STORED && !entry.encrypted) {
    const header = new DataView(await archive.slice(entry.offset, entry.offset + LOCAL_HEADER.size).arrayBuffer())
    if (header.byteLength === LOCAL_HEADER.size && header.getUint32(0, true) === LOCAL_HEADER.mark) {
      const names = header.getUint16(LOCAL_HEADER.nameLength, true) + header.getUint16(LOCAL_HEADER.extraLength, true)
      const start = entry.offset + LOCAL_HEADER.size + names
      return archive.slice(start, start + entry.uncompressedSize)
    }
  }
  return (await ZipService.getBlobData(entry)) ?? new Blob()
}

/** By the numbers that the device gave them; without one they come last, in the order of the archive. */
export function orderFiles(files: readonly Blob[], heads: readonly FileHead[]): SeriesFile[] {
  let last = Number.NEGATIVE_INFINITY
  return files
    .map((content, i) => {
      const { isBroken, number = Number.POSITIVE_INFINITY, frames } = heads[i]
      if (!isBroken) last = number
      return { content, frames, number: last }
    })
    .sort((a, b) => (a.number === b.number ? 0 : a.number - b.number))
    .map(({ content, frames }) => ({ content, frames }))
}

const readHeads = async (files: readonly Blob[]) => orderFiles(files, await imageWorker.run('readHeads', files))

/** The images in the archive of a series, whatever their names. */
export async function openSeries(archive: Blob): Promise<SeriesFile[]> {
  const { entries, zipReader } = await ZipService.readFromBlob(archive)
  try {
    const images = entries.filter(({ directory }) => !directory)
    const files: Blob[] = []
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
