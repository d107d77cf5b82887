import type { DataSet } from 'dicom-parser'
import { createCRC32 } from 'hash-wasm'
import { messageOf } from 'src/core/failures/failures'
import { PDF_MIME } from 'src/core/media/file-types'
import { freeMemory } from 'src/core/bytes/free-memory'
import { sha256 } from 'src/core/bytes/sha256'
import type { ImageFile } from 'src/imaging/files/series-files'
import { openStoredEntry } from 'src/imaging/files/stored-entry'
import { DamagedFileError, HEAD_SIZE, isDicomFile, parseDicomFile, unpackFile } from 'src/imaging/files/dicom-file'
import { findBareSyntax } from 'src/core/viewer/bare-dicom'
import { addHead, makeMissingHead } from 'src/imaging/pixels/bare-image'
import { type DicomInfo, isDicomDirectory, readDicomInfo } from 'src/imaging/files/dicom-info'
import { DICOM_TAGS } from 'src/imaging/files/dicom-tags'
import { type ListedImage, readDiscList } from 'src/imaging/files/disc-list'
import { drawSlice, type SlicePicture } from 'src/imaging/pixels/draw-slice'
import { type FileHead, readFileHead } from 'src/imaging/files/file-head'
import { findSeriesKey } from 'src/imaging/files/series'
import { getSeriesKey } from 'src/imaging/files/series-key'
import { parseSRDocumentMetadata, parseSRNode, type SrDocument } from 'src/imaging/reports/sr-document'
import { blobWork } from './blob-work'
import { closePrivateFile, writePrivateFile } from './private-file'

type Task = {
  file: Blob
  /** Keeps a copy in this folder of the browser's private file system, the images of a series in one file. */
  folder?: string
  /** Of one import; the files of another one are closed. */
  batch: string
}

/** Where a copy lies. */
export type ImagePlace = { name: string; offset: number; size: number }

export type ReadImage =
  /** `head` has to stand before what the file holds. */
  | { kind: 'image'; info: DicomInfo; hash: string; crc: number; place?: ImagePlace; head?: Uint8Array<ArrayBuffer> }
  /** The list of contents of a disc. */
  | { kind: 'directory'; listed: ListedImage[] }
  /** A report that came with images. */
  | { kind: 'document' }
  | { kind: 'other' }
  /** `series` as far as the file tells; empty for what belongs to none. */
  | { kind: 'broken'; reason: string; series?: string }

/** Reading at the same time: more would only wait for each other. */
const HEADS_AT_ONCE = 16

const PREFIX_END = 132
/** Read as a whole at once; of a larger file first the start, which tells whether it is an image. */
const SMALL = 4 * 1024 * 1024

/** Files of series by their keys. */
const batches = new Map<string, Map<string, { name: string; size: number }>>()
const checksums = createCRC32()

/** Devices write a few at most; packed, hundreds are a few kB. */
const MAX_REPORT_SIZE = 16 * 1024 * 1024
const MAX_REPORT_LINES = 100_000

function checkLength({ byteArray }: DataSet) {
  let lines = 0
  for (const byte of byteArray.subarray(0, MAX_REPORT_SIZE)) if (byte === 10 || byte === 13) lines++
  if (byteArray.length > MAX_REPORT_SIZE || lines > MAX_REPORT_LINES) throw new Error('The report is too long')
}

const PDF_START = '%PDF-'

/** Filled anew with one image after the other: a browser frees late what it reads into new memory. */
const memories: ArrayBuffer[] = []

async function readWhole(blob: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const free = memories.pop()
  const id = crypto.randomUUID()
  const given = free && free.byteLength >= blob.size ? free : new ArrayBuffer(blob.size)
  try {
    const [memory, size] = await blobWork.readBlob({ id, blob, offset: 0, memory: given })
    return new Uint8Array(memory, 0, size)
  } finally {
    await blobWork.closeBlob({ id })
  }
}

/** All of an image, or the start of what is none. */
async function readBytes(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  const start = file.size > SMALL ? new Uint8Array(await file.slice(0, PREFIX_END).arrayBuffer()) : null
  return start && !isDicomFile(start) && !findBareSyntax(start) ? start : readWhole(file)
}

/** Of the file itself, `read` keeps nothing. */
async function withDataset<T>(file: Blob, read: (dataset: DataSet) => T): Promise<T> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  try {
    return read(await parseDicomFile(bytes))
  } finally {
    freeMemory(bytes.buffer)
  }
}

const isDocument = (bytes: Uint8Array) => String.fromCharCode(...bytes.subarray(0, PDF_START.length)) === PDF_START

function keep(bytes: Uint8Array<ArrayBuffer>, series: string, batch: string, folder: string) {
  const files = batches.get(batch) ?? new Map<string, { name: string; size: number }>()
  batches.set(batch, files)
  const file = files.get(series) ?? { name: crypto.randomUUID(), size: 0 }
  files.set(series, file)
  const place = { name: file.name, offset: file.size, size: bytes.length }
  file.size += bytes.length
  const { name, offset } = place
  return { place, written: writePrivateFile({ folder, name, offset, data: bytes }) }
}

async function readHead(file: ImageFile): Promise<FileHead> {
  try {
    const entry =
      file instanceof Blob
        ? { content: file, start: new Uint8Array(await file.slice(0, HEAD_SIZE).arrayBuffer()) }
        : await openStoredEntry(file, HEAD_SIZE)
    return await readFileHead(entry.start, { arrayBuffer: () => entry.content.arrayBuffer() })
  } catch (error) {
    console.warn('An image of a series can’t be read:', error)
    return { frames: 1, isBroken: true }
  }
}

/** What the worker for medical images does. */
export const imageWork = {
  /** Everything about a file in one go: it is read once, and never lies in the page's memory. */
  async readImage({ file, folder, batch }: Task): Promise<ReadImage> {
    let series: string | undefined
    let bytes: Uint8Array<ArrayBuffer> | undefined
    try {
      bytes = await readBytes(file)
      const head = isDicomFile(bytes) ? null : await makeMissingHead(bytes)
      if (head) bytes = addHead(head, bytes)
      else if (!isDicomFile(bytes)) return { kind: isDocument(bytes) ? 'document' : 'other' }
      const dataset = await parseDicomFile(bytes)
      if (isDicomDirectory(dataset)) return { kind: 'directory', listed: readDiscList(dataset) }
      series = findSeriesKey(dataset) ?? (DICOM_TAGS.SERIES_ID in dataset.elements ? undefined : '')
      const info = readDicomInfo(dataset)
      const crc = Number.parseInt((await checksums).init().update(bytes).digest(), 16)
      const kept = folder ? keep(bytes, getSeriesKey(info), batch, folder) : undefined
      const [hash] = await Promise.all([sha256(bytes), kept?.written])
      return { kind: 'image', info, hash, crc, place: kept?.place, ...(head && { head }) }
    } catch (error) {
      const start = error instanceof DamagedFileError ? error.dataset : undefined
      if (start && isDicomDirectory(start)) return { kind: 'directory', listed: [] } // images can do without
      if (start) series = findSeriesKey(start)
      return { kind: 'broken', reason: messageOf(error), series }
    } finally {
      if (bytes && bytes.length <= SMALL) memories.push(bytes.buffer)
      else if (bytes) freeMemory(bytes.buffer)
    }
  },

  async readHeads(files: readonly ImageFile[]): Promise<FileHead[]> {
    const heads: FileHead[] = []
    let next = 0
    const takeOn = async () => {
      while (next < files.length) {
        const index = next++
        heads[index] = await readHead(files[index])
      }
    }
    await Promise.all(Array.from({ length: HEADS_AT_ONCE }, takeOn))
    return heads
  },

  async unpackFile(content: ArrayBuffer): Promise<ArrayBuffer> {
    return (await unpackFile(new Uint8Array(content))).buffer
  },

  /** Null for what only the viewer can show. */
  async drawImage({ file, box }: { file: Blob; box: number }): Promise<SlicePicture | null> {
    return withDataset(file, dataset => drawSlice(dataset, box))
  },

  /** The PDF inside an object of a study; null where there is none. */
  async findDocument(file: Blob): Promise<Blob | null> {
    return withDataset(file, ({ elements, byteArray }) => {
      const element = elements[DICOM_TAGS.ENCAPSULATED_DOCUMENT]
      if (!element?.length) return null
      const content = byteArray.slice(element.dataOffset, element.dataOffset + element.length)
      return new Blob([content as BlobPart], { type: PDF_MIME })
    })
  },

  async readReport(file: Blob): Promise<SrDocument> {
    return withDataset(file, dataset => {
      checkLength(dataset)
      return { metadata: parseSRDocumentMetadata(dataset), tree: parseSRNode(dataset, 'ROOT') }
    })
  },

  /** From now on the page can read the copies. */
  async closeBatch(batch: string): Promise<string[]> {
    const names = Array.from(batches.get(batch)?.values() ?? [], ({ name }) => name)
    batches.delete(batch)
    for (const name of names) await closePrivateFile(name)
    return names
  },
}

export type ImageWork = typeof imageWork
