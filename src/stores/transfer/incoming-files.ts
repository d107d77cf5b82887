import { DICOM_ZIP_MIME, FILE_CHUNK_SIZE, THUMB_SUFFIX } from 'src/core/media/file-types'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { isDiskFull } from 'src/core/failures/system-failures'
import { isImage } from 'src/core/viewer/bare-dicom'
import { MediaService } from 'src/storage/media-service'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileRecord } from 'src/storage/records'
import { ERR_UNREADABLE, ZipService } from 'src/storage/zip-service'
import { getTodayFilesDirName } from '../communication/qmail-contents'
import { RECEIVER_IDLE_TIMEOUT_MS } from './target-quality'
import { Misfit } from './misfit'
import { countSegments, FILE_SEGMENT_SIZE } from './peer-messages'

type Database = Pick<PrivateSQL, 'File' | 'Message' | 'files' | 'uncheckedFiles'>

const isLastSegment = ({ size }: FileRecord, segment: number) => segment + 1 === countSegments(size)

function hasRightSize(record: FileRecord, segment: number, { byteLength }: ArrayBuffer): boolean {
  // Earlier versions announce an archive of images as it was packed this time, and send it as it was packed before.
  if (record.type === DICOM_ZIP_MIME && isLastSegment(record, segment)) return byteLength <= FILE_SEGMENT_SIZE
  return byteLength === Math.min(FILE_SEGMENT_SIZE, record.size - segment * FILE_SEGMENT_SIZE)
}

/** So long somebody may take for a segment, and at first for some of them, while others wait with the same file. */
const SEGMENT_LEASE_MS = 8000
const FIRST_SEGMENTS = 8

/** In place of a content hash. */
const TRIAL = 'trial'

type Arrival = {
  speakerId: string
  since: number
  /** How many segments are held, counted from the first one. */
  count: number
  heardAt: number
}

/**
 * The files on their way to this device. Several devices may bring the same one: for each content there is one writer,
 * segments are stored in their order, and the file counts as received when its bytes are those that its name tells.
 *
 * A name alone gets nobody anything: each person has to bring the content, also when somebody else has. So nobody learns
 * what is here, and nothing is answered with a file that its sender never had.
 */
export class IncomingFiles {
  /** By message: the device of its author that has last begun to bring what is missing of it. */
  readonly bringersIds = new Map<string, string>()
  private readonly writing = new KeyedQueue()
  private readonly locating = new KeyedQueue()
  private readonly arriving = new Map<string, Arrival>()
  /** Who has brought all of a file that is being checked. */
  private readonly joining = new Map<string, string>()
  /** "Hash speaker": who has begun to bring a file, and who has brought other bytes. */
  private readonly begun = new Set<string>()
  private readonly spoilt = new Set<string>()
  /** A part of a file, or a thumbnail, has found no room. */
  private wasFull = false

  constructor(
    private readonly db: Database,
    /** One more is here. */
    private readonly onArrival: () => void = () => undefined,
  ) {}

  /**
   * The segment to send next; null when the file is here. `record` is what the speaker has of it already. Who only names
   * a file changes nothing of what others bring.
   */
  getNextSegment(hash: string, record: FileRecord | null, speakerId: string): Promise<number | null> {
    // A large file may be checked for longer than anybody waits: who brings its end again hears of it then.
    if (record && this.joining.get(hash) === speakerId) return Promise.resolve(countSegments(record.size) - 1)
    if (!record || this.isOthersJoining(hash, speakerId)) return Promise.resolve(0)
    return this.writing.run(hash, async () => {
      if (await this.isHere(record)) return null
      const known = this.arriving.get(hash)
      if (known ? known.speakerId !== speakerId : await this.db.File.read.hasOtherAuthors(record)) return 0
      const count = await this.db.files.getSegmentsCount(hash)
      this.begin(hash, speakerId, count)
      // With the last one the file is made. It was not confirmed as long as there is none.
      return Math.min(count, countSegments(record.size) - 1)
    })
  }

  /** Whoever else has this file, too, has other messages that needn't wait until it is checked. */
  private isOthersJoining(hash: string, speakerId: string): boolean {
    return (this.joining.get(hash) ?? speakerId) !== speakerId
  }

  private begin(hash: string, speakerId: string, count: number): Arrival {
    const now = Date.now()
    const known = this.arriving.get(hash)
    const since = known?.speakerId === speakerId ? known.since : now
    const arrival = { speakerId, count, heardAt: now, since }
    this.arriving.set(hash, arrival)
    this.begun.add(`${hash} ${speakerId}`)
    return arrival
  }

  /** Nobody keeps a file away by bringing it badly; and two slow ones don't drive each other out for ever. */
  private givesWay(hash: string, { speakerId, since, count, heardAt }: Arrival, nextId: string): boolean {
    const now = Date.now()
    const isSlow = now - since > (count + FIRST_SEGMENTS) * SEGMENT_LEASE_MS
    return (
      now - heardAt >= RECEIVER_IDLE_TIMEOUT_MS ||
      this.spoilt.has(`${hash} ${speakerId}`) ||
      (isSlow && !this.begun.has(`${hash} ${nextId}`))
    )
  }

  /** True when the file is complete. Fails when the segment is none of this file's, or can't be stored. */
  takeSegment(record: FileRecord, speakerId: string, segment: number, data: ArrayBuffer): Promise<boolean> {
    const { hash } = record
    if (this.isOthersJoining(hash, speakerId)) return Promise.reject(new Error(`Somebody else has brought ${hash}`))
    return this.writing.run(hash, async () => {
      if (segment >= countSegments(record.size)) throw new Misfit(`There is no segment ${segment}`)
      if (!hasRightSize(record, segment, data)) throw new Error(`Segment ${segment} of ${hash} has a wrong size`)
      const size = segment * FILE_SEGMENT_SIZE + data.byteLength // before the data is given away
      let arrival = this.arriving.get(hash)
      // Another device was faster, or this one has sent the end again.
      if (!arrival && (await this.isHere((await this.db.File.read.single(record.id)) ?? record))) return true
      if (arrival?.speakerId !== speakerId) {
        if (arrival && !this.givesWay(hash, arrival, speakerId)) throw new Error(`Somebody else is bringing ${hash}`)
        const Failure = this.begun.has(`${hash} ${speakerId}`) ? Error : Misfit
        if (segment) throw new Failure(`${hash} has to come from its start`)
        await this.drop(hash) // left by a message that was deleted, or by somebody else
        arrival = this.begin(hash, speakerId, 0)
      }
      if (segment > arrival.count) throw new Misfit(`Segment ${segment} comes out of order`)
      arrival.heardAt = Date.now()
      if (segment === arrival.count) {
        this.demandStored(await this.db.files.writeSegment(hash, segment, data))
        arrival.count++
      }
      return isLastSegment(record, segment) && this.join({ ...record, size }, speakerId)
    })
  }

  /** `error`: what the disk has said to a part of a file. */
  demandStored(error: string | undefined) {
    this.wasFull ||= isDiskFull(error)
    if (error) throw new Error(error)
  }

  /** Fails where there is still no room for a part of this size: else it would come over the line again and again. */
  demandRoom(size: number): Promise<void> {
    return this.writing.run(TRIAL, async () => {
      if (!this.wasFull) return
      const { files } = this.db
      const error = await files.writeSegment(TRIAL, 0, new ArrayBuffer(size))
      await files.deleteSegments(TRIAL)
      if (error) throw new Error(error)
      this.wasFull = false
    })
  }

  /** Nobody brings it at the moment. What has come of a file whose message was deleted meanwhile goes. */
  release(hash: string, speakerId: string): Promise<void> {
    return this.writing.run(hash, async () => {
      const arrival = this.arriving.get(hash)
      if (arrival?.speakerId === speakerId) arrival.heardAt = 0
      if (!(await this.db.File.read.byHash(hash))) await this.drop(hash)
    })
  }

  /** A content that no message names. */
  deleteStray(dir: string, hash: string): Promise<void> {
    return this.writing.run(hash, async () => {
      if (!(await this.db.File.read.isInDir(hash, dir))) await this.db.Message.deleteUnusedContents([{ dir, hash }])
    })
  }

  /** Of the day on which the file or its thumbnail comes; another one where somebody else's copy lies there. */
  findDirectory(record: FileRecord, speakerId: string): Promise<string> {
    const locate = () => this.locate(record, speakerId)
    return this.joining.has(record.hash) ? locate() : this.writing.run(record.hash, locate)
  }

  /** What was seen already stays. The user's own message has the picture that their device has made. */
  takePreview(record: FileRecord, speakerId: string, preview: Blob, isOwn: boolean): Promise<void> {
    const name = record.hash + THUMB_SUFFIX
    const { files } = this.db
    return this.writing.run(name, async () => {
      const dir = await this.findDirectory(record, speakerId)
      if (isOwn || !(await files.isFileExist(dir, name))) this.demandStored(await files.writeFile(dir, name, preview))
      if (isOwn) await this.db.File.update.previewIsHere(record, dir)
    })
  }

  private locate(record: FileRecord, speakerId: string): Promise<string> {
    const { read, update } = this.db.File
    return this.locating.run(record.hash, async () => {
      const stored = await read.single(record.id)
      if (stored?.dir) return stored.dir
      const today = getTodayFilesDirName()
      const apart = `${today}_${speakerId}${record.type === DICOM_ZIP_MIME ? '_series' : ''}`
      // What lies there without a record is somebody else's: not stored yet, or still to be deleted.
      const isThere = (name: string) => this.db.files.isFileExist(today, name)
      const isTaken =
        (await read.isInDir(record.hash, today)) ||
        (await isThere(record.hash)) ||
        (await isThere(record.hash + THUMB_SUFFIX))
      const dir = isTaken ? apart : today
      await update.dir(record, dir)
      return dir
    })
  }

  private async isHere(record: FileRecord): Promise<boolean> {
    const { dir, hash } = record
    if (!dir || !(await this.db.files.isFileExist(dir, hash))) return false
    return !(await this.db.uncheckedFiles.has(record)) || this.check(record)
  }

  /** Of the last run. Each is told of as soon as it is here: the app may end before the next. */
  async *checkLeft(): AsyncGenerator<FileRecord[]> {
    for (const place of await this.db.uncheckedFiles.list()) {
      const records = await this.db.File.read.byPlace(place)
      const check = async () => records.length > 0 && this.isHere(records[0])
      if (await this.writing.run(place.hash, check).catch(() => false)) yield records
    }
  }

  /** False for other contents, which are gone then. Fails when the file can't be read at the moment. */
  private async check(record: FileRecord): Promise<boolean> {
    const { dir, hash } = record
    const { files } = this.db
    const found = await readBack(files, record)
    if (found !== hash) await files.deleteFile(dir, hash)
    await this.db.uncheckedFiles.set(record, false)
    if (found === hash) this.onArrival()
    return found === hash
  }

  private async drop(hash: string) {
    this.arriving.delete(hash)
    await this.db.files.deleteSegments(hash)
  }

  private async join(record: FileRecord, speakerId: string): Promise<true> {
    const dir = await this.locate(record, speakerId) // a file whose directory nobody knows would be lost
    this.joining.set(record.hash, speakerId)
    try {
      return await this.compose({ ...record, dir }, speakerId)
    } finally {
      this.joining.delete(record.hash)
    }
  }

  private async compose(record: FileRecord, speakerId: string): Promise<true> {
    const { dir, hash, type, size } = record
    const { files, File } = this.db
    const isArchive = type === DICOM_ZIP_MIME
    const digest = isArchive ? null : await files.getSegmentsHash(hash, size)
    if (digest && digest !== hash) {
      this.spoilt.add(`${hash} ${speakerId}`)
      await this.drop(hash)
      throw new Error(`The file ${hash} has arrived with other contents`)
    }
    if (digest === null) await this.db.uncheckedFiles.set(record, true)
    const error = await files.composeSegments(hash, dir, type)
    if (error) throw new Error(error)
    this.arriving.delete(hash)
    const isGenuine = await this.isHere(record)
    if (isGenuine && isArchive) await File.update.size(record, dir)
    if (isGenuine && (await File.read.isInDir(hash, dir))) {
      this.onArrival()
      return true
    }
    if (isGenuine)
      await files.deleteFile(dir, hash) // deleted meanwhile, it must not stay behind
    else this.spoilt.add(`${hash} ${speakerId}`)
    throw new Error(`The file ${hash} has arrived with other contents, or is not wanted any more`)
  }
}

type Files = Database['files']
type ZipEntry = Awaited<ReturnType<typeof ZipService.readFromURL>>['entries'][number]

class Unreadable extends Error {}
const unreadable = (hash: string) => new Unreadable(`The file ${hash} can't be read back now`)

async function withAddress<T>(files: Files, { dir, hash }: FileRecord, read: (url: string) => Promise<T>) {
  const url = await files.getFileUrl(dir, hash)
  if (!url) throw unreadable(hash)
  try {
    return await read(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** Read in the pieces of which the name is made, so that a large file never lies in memory as a whole. */
const readHash = (files: Files, record: FileRecord) =>
  withAddress(files, record, async url => {
    const digests: string[] = []
    for (let offset = 0; offset < record.size; offset += FILE_CHUNK_SIZE) {
      const piece = await MediaService.fetchRange(url, offset, FILE_CHUNK_SIZE)
      const digest = piece && (await MediaService.getSha256FromBlob(piece))
      if (!digest) throw unreadable(record.hash)
      digests.push(digest)
    }
    return MediaService.mergeSha256Hashes(digests)
  })

/** Earlier versions pack images, which makes them half as large; a tenth is no image any more. */
const SURE_SIZE = 512 * 1024 * 1024
const MAX_RATIO = 10

function demandImages(entries: readonly ZipEntry[]) {
  const sum = (key: 'compressedSize' | 'uncompressedSize') => entries.reduce((all, entry) => all + entry[key], 0)
  if (sum('uncompressedSize') > Math.max(SURE_SIZE, sum('compressedSize') * MAX_RATIO)) throw new Error('It is a bomb')
  // Who shows an archive may take for a file what only calls itself a folder.
  const isFile = ({ directory, filename, uncompressedSize }: ZipEntry) =>
    directory && (uncompressedSize || !filename.endsWith('/'))
  if (entries.some(isFile)) throw new Error('A folder of the archive is none')
}

/**
 * An archive of images is named by them, in their order: packed again it has other bytes. Anything else in it could be
 * the very file that has the same name when it travels alone, behind which another one is shown.
 */
const readArchiveHash = (files: Files, record: FileRecord) =>
  withAddress(files, record, async url => {
    const { entries, zipReader } = await ZipService.readFromURL(url)
    try {
      demandImages(entries)
      const order = (entry: ZipEntry) => Number.parseInt(ZipService.getFileNameFromEntry(entry), 10)
      const digests: string[] = []
      for (const entry of entries.filter(({ directory }) => !directory).sort((a, b) => order(a) - order(b))) {
        const image = await ZipService.getBlobData(entry)
        if (!image || !(await isImage(image))) throw new Error(`No image: ${entry.filename}`)
        // The memory may be short for an image as a whole.
        const digest = await MediaService.getSha256FromBlob(image).catch(() => null)
        if (!digest) throw unreadable(record.hash)
        digests.push(digest)
      }
      return await MediaService.mergeSha256Hashes(digests)
    } finally {
      await ZipService.close(zipReader)
    }
  })

/** How failures begin that say nothing of what an archive holds. Names in it stand behind, and can't pass for one. */
const PASSING = /^(HTTP error |Failed to fetch|Load failed|network ?error|Codec out of memory)/i
const isPassing = ({ name, message }: Error) =>
  name === 'NotReadableError' || message === ERR_UNREADABLE || PASSING.test(message)

/** The name that a stored file should have. */
function readBack(files: Files, record: FileRecord) {
  const readPlain = () => readHash(files, record)
  if (record.type !== DICOM_ZIP_MIME) return readPlain()
  return readArchiveHash(files, record).catch(error => {
    if (error instanceof Unreadable || isPassing(error)) throw error
    return readPlain() // what is no archive is read as it lies, and has another name
  })
}

/** Disks fail, and programs "repair" files. What can't be read now says nothing. */
export async function isChanged(files: Files, record: FileRecord): Promise<boolean> {
  const isLonger = () =>
    withAddress(files, record, async url => !!(await MediaService.fetchRange(url, record.size, 1))?.size)
  try {
    if ((await readBack(files, record)) !== record.hash) return true
    return record.type !== DICOM_ZIP_MIME && (await isLonger())
  } catch {
    return false
  }
}
