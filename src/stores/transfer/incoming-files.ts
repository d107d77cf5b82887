import { writeDate } from 'src/core/date-text'
import { FILE_CHUNK_SIZE } from 'src/core/file-types'
import { KeyedQueue } from 'src/core/keyed-queue'
import { MediaService } from 'src/storage/media-service'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileRecord } from 'src/storage/records'
import { countSegments, FILE_SEGMENT_SIZE } from './peer-messages'

/** Its name is made of its instances' digests, not of the archive's bytes. */
const DICOM_ARCHIVE_TYPE = 'application/dicom-zip'

type Database = Pick<PrivateSQL, 'File' | 'files'>

/** The day directory of a file; a new one comes into today's. */
export const getFileDirectory = ({ dir }: Pick<FileRecord, 'dir'>) => dir || writeDate(new Date())

const getSegmentSize = (size: number, segment: number) =>
  Math.min(FILE_SEGMENT_SIZE, size - segment * FILE_SEGMENT_SIZE)

/**
 * The files on their way to this device. Several devices may bring the same one: for each content there is one writer,
 * segments are stored in their order, and the file counts as received when its bytes are those that its name tells.
 */
export class IncomingFiles {
  private readonly writing = new KeyedQueue()
  /** How many segments are held, counted from the first one. */
  private readonly held = new Map<string, number>()

  constructor(private readonly db: Database) {}

  /** The segment to send next; null when the file is here. */
  getNextSegment(hash: string): Promise<number | null> {
    return this.writing.run(hash, async () => {
      const record = await this.db.File.read.byHash(hash)
      if (record && (await this.isHere(record))) return null
      const count = await this.countHeld(hash)
      const isOver = !record || count >= countSegments(record.size)
      if (!isOver || !count) return count
      // An earlier run ended between the last segment and the file, or nobody knows any more what these belong to.
      if (record && (await this.join(record).catch(() => false))) return null
      await this.drop(hash)
      return 0
    })
  }

  /** True when the file is complete; a segment that can't be used fails. */
  takeSegment(hash: string, segment: number, data: ArrayBuffer): Promise<boolean> {
    return this.writing.run(hash, async () => {
      const record = await this.db.File.read.byHash(hash)
      if (!record) throw new Error(`No message has the file ${hash}`)
      if (await this.isHere(record)) return true
      if (data.byteLength !== getSegmentSize(record.size, segment))
        throw new Error(`Segment ${segment} has a wrong size`)
      const count = await this.countHeld(hash)
      if (segment > count) throw new Error(`Segment ${count} is missing`)
      if (segment === count) {
        const error = await this.db.files.writeSegment(hash, segment, data)
        if (error) throw new Error(error)
        this.held.set(hash, count + 1)
      }
      if (segment + 1 < countSegments(record.size)) return false
      return this.join(record)
    })
  }

  private async isHere({ dir, hash }: FileRecord): Promise<boolean> {
    return !!dir && (await this.db.files.isFileExist(dir, hash))
  }

  private async countHeld(hash: string): Promise<number> {
    const count = this.held.get(hash) ?? (await this.db.files.getSegmentsCount(hash))
    this.held.set(hash, count)
    return count
  }

  private async drop(hash: string) {
    this.held.delete(hash)
    await this.db.files.deleteSegments(hash)
  }

  private async join(record: FileRecord): Promise<boolean> {
    const { hash, type } = record
    const dir = getFileDirectory(record)
    const error = await this.db.files.composeSegments(hash, dir, type)
    if (error) throw new Error(error)
    this.held.delete(hash)
    if (!(await this.isGenuine(record, dir))) {
      await this.db.files.deleteFile(dir, hash)
      throw new Error(`The file ${hash} has arrived with other contents`)
    }
    if (!record.dir) await this.db.File.update.dirByHash(hash, dir)
    return true
  }

  /** Read in the pieces of which the name is made, so that a large file never lies in memory as a whole. */
  private async isGenuine({ hash, type, size }: FileRecord, dir: string): Promise<boolean> {
    if (type === DICOM_ARCHIVE_TYPE) return true
    const url = await this.db.files.getFileUrl(dir, hash)
    if (!url) return false
    try {
      const digests: string[] = []
      for (let offset = 0; offset < size; offset += FILE_CHUNK_SIZE) {
        const piece = await MediaService.fetchRange(url, offset, FILE_CHUNK_SIZE)
        const digest = piece && (await MediaService.getSha256FromBlob(piece))
        if (!digest) return false
        digests.push(digest)
      }
      return (await MediaService.mergeSha256Hashes(digests)) === hash
    } finally {
      URL.revokeObjectURL(url)
    }
  }
}
