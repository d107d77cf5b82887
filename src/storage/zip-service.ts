import type { Entry, Reader, ZipReader, ZipWriter } from '@zip.js/zip.js'
import { Environment } from 'src/core/environment/environment'
import { fetchRange, getBlobFromUrl, getFileSizeFromUrl, getNativePath } from './media/addresses'
import { findBlob } from './media/blob-addresses'
import { getMimeTypeFromReadableStream } from './media/mime-types'

type ZipEntry = Entry
type OpenZip = { entries: ZipEntry[]; zipReader: ZipReader<unknown> }
type BlobZipWriter = ZipWriter<Blob>
export type ZipWriterItem = { name: string; isFolder?: boolean; blob?: Blob | null }

const SURE_SIZE = 256 * 1024 * 1024
const MAX_RATIO = 100

/** A tiny archive can hold gigabytes of nothing. Images that are mostly empty pack well too, but not at any size. */
const isBomb = ({ uncompressedSize, compressedSize }: Pick<ZipEntry, 'uncompressedSize' | 'compressedSize'>) =>
  uncompressedSize > Math.max(SURE_SIZE, compressedSize * MAX_RATIO)

const sumSizes = (entries: readonly ZipEntry[]) => ({
  uncompressedSize: entries.reduce((sum, entry) => sum + entry.uncompressedSize, 0),
  compressedSize: entries.reduce((sum, entry) => sum + entry.compressedSize, 0),
})

/** What the library makes of an archive's list of contents may take fifty times its size. A longer one is looked at first. */
const SURE_LIST = 4 * 1024 * 1024
const MOST_ROWS = 50_000
/** Holds all rows with names of 200 letters. */
const LONGEST_LIST = 16 * 1024 * 1024
const ROW = { mark: 0x02014b50, size: 46 }
/** With comments. A few bytes are an object already; archives of images have times there, and places beyond 4 GB. */
const EXTRAS_PER_ROW = 60

function isTooLong(list: Uint8Array): boolean {
  const view = new DataView(list.buffer, list.byteOffset, list.byteLength)
  let [rows, extras, at] = [0, 0, 0]
  for (; at + ROW.size <= list.length && view.getUint32(at, true) === ROW.mark; rows++) {
    const [name, extra, comment] = [28, 30, 32].map(place => view.getUint16(at + place, true))
    extras += extra + comment
    at += ROW.size + name + extra + comment
  }
  return at !== list.length || rows > MOST_ROWS || extras > rows * EXTRAS_PER_ROW
}

const loadLibrary = () => import('./zip-library')

/** Of an archive that is there, but can't be read now: that says nothing of what it holds. */
export const ERR_UNREADABLE = "The archive can't be read now"

/** The library asks for small pieces, each of which would be a request. */
const PIECE_SIZE = 4 * 1024 * 1024

/** A phone's page gets no parts of a file by its address, and all of it may be more than its memory holds. */
async function createNativeReader(url: string): Promise<Reader<string>> {
  const [{ Reader }, found] = await Promise.all([loadLibrary(), getFileSizeFromUrl(url)])
  if (found === null) throw new Error(ERR_UNREADABLE)
  const size: number = found
  let start = 0
  let piece = new Uint8Array()
  return new (class extends Reader<string> {
    override size = size
    override async readUint8Array(offset: number, length: number) {
      if (offset < 0 || offset >= size) return new Uint8Array() // an archive can name any place
      if (offset < start || offset + length > start + piece.length) {
        const blob = await fetchRange(url, offset, Math.min(Math.max(length, PIECE_SIZE), size - offset))
        if (!blob) throw new Error(ERR_UNREADABLE)
        piece = new Uint8Array(await blob.arrayBuffer())
        start = offset
      }
      return piece.slice(offset - start, offset - start + length)
    }
  })(url)
}

/** Reads ZIP archives and makes new ones. */
export class ZipService {
  /** Fails with "Zip file is encrypted", where a name leads out of the archive's own folder, and for a bomb. */
  static async readFromBlob(blob: Blob, isForeign = false): Promise<OpenZip> {
    const { BlobReader } = await loadLibrary()
    return ZipService.open(new BlobReader(blob), isForeign)
  }

  /** For what others have sent. Reads only the parts that are asked for, unless the server knows no parts. */
  static async readFromURL(url: string): Promise<OpenZip> {
    // By its address the library would take all of it into memory; browsers give no 2 GB that way.
    // Nobody else keeps it: after a wait it may be gone.
    const stored = findBlob(url)
    await loadLibrary().catch(cause => {
      throw new Error(ERR_UNREADABLE, { cause })
    })
    if (stored) return ZipService.readFromBlob(stored, true)
    if (getNativePath(url) !== undefined) return ZipService.open(await createNativeReader(url), true)
    const { HttpReader, ERR_HTTP_RANGE } = await loadLibrary()
    try {
      const options = { forceRangeRequests: true, preventHeadRequest: Environment.isWeb }
      return await ZipService.open(new HttpReader(url, options), true)
    } catch (error) {
      const blob = (error as Error).message === ERR_HTTP_RANGE && (await getBlobFromUrl(url))
      if (!blob) throw error
      return ZipService.readFromBlob(blob, true)
    }
  }

  private static async open(source: Reader<unknown>, isForeign: boolean): Promise<OpenZip> {
    const { ZipReader } = await loadLibrary()
    const read = source.readUint8Array.bind(source)
    source.readUint8Array = async (offset, length) => {
      const isLongList = isForeign && length > SURE_LIST // contents are read in smaller pieces
      const bytes = isLongList && length > LONGEST_LIST ? null : await read(offset, length)
      if (!bytes || (isLongList && isTooLong(bytes))) throw new Error('The archive lists more than can be true')
      return bytes
    }
    const zipReader = new ZipReader(source, { checkCrc32: true })
    try {
      const entries = await zipReader.getEntries()
      if (entries[0]?.encrypted) throw new Error('Zip file is encrypted')
      if (isBomb(sumSizes(entries))) throw new Error('The archive would unpack to more than can be true')
      return { entries, zipReader }
    } catch (error) {
      // The caller gets no reader that it could close.
      await zipReader.close().catch(() => undefined)
      throw error
    }
  }

  static async close(zipReader: ZipReader<unknown>): Promise<void> {
    await zipReader.close()
  }

  static getFileNameFromEntry({ filename }: Pick<ZipEntry, 'filename'>): string {
    return filename.split(/[/\\]/).at(-1)! // some Windows programs separate by backslashes
  }

  /** Fails for what is larger than its entry says, too large to be true, or shares its bytes with another entry. */
  static async getBlobData(entry: ZipEntry): Promise<Blob | null> {
    if (entry.directory) return null
    if (isBomb(entry)) throw new Error(`${entry.filename} would unpack to ${entry.uncompressedSize} bytes`)
    const { BlobWriter } = await loadLibrary()
    return entry.getData(new BlobWriter(), { checkOverlappingEntry: true })
  }

  /** What the content shows; null for a directory and for what is not recognised. */
  static async getMimeType(entry: ZipEntry): Promise<string | null> {
    if (entry.directory) return null
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>()
    const stop = new AbortController()
    // Content that can't be read at all never reaches the stream, which would stay open.
    const written = entry.getData(writable, { signal: stop.signal }).catch(error => writable.abort(error))
    const type = await getMimeTypeFromReadableStream(readable)
    stop.abort() // the start was enough
    await written.catch(() => undefined)
    return type || null
  }

  static async createWriter(): Promise<BlobZipWriter> {
    const { BlobWriter, ZipWriter } = await loadLibrary()
    return new ZipWriter(new BlobWriter('application/zip'))
  }

  /** Refuses a name that the archive has already. */
  static async addToWriter(writer: BlobZipWriter, { name, isFolder, blob }: ZipWriterItem): Promise<void> {
    if (isFolder) {
      await writer.add(name, undefined, { directory: true })
    } else if (blob) {
      const { BlobReader } = await loadLibrary()
      await writer.add(name, new BlobReader(blob))
    }
  }

  static closeWriter(writer: BlobZipWriter): Promise<Blob> {
    return writer.close()
  }

  static async abortWriter(writer: BlobZipWriter): Promise<void> {
    await writer.close().catch(() => undefined)
  }
}
