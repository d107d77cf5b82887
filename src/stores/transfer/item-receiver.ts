import { ArrivingBytes } from 'src/core/bytes/arriving-bytes'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { DICOM_ZIP_MIME, ThumbKind } from 'src/core/media/file-types'
import type { FileRecord } from 'src/storage/records'
import { type HeldFile, isSameKind } from '../communication/received-content'
import type { MessageReceiver } from './message-receiver'
import { Misfit } from './misfit'
import { getFileHash, isThumb } from './outgoing-content'
import { FILE_SEGMENT_SIZE } from './peer-messages'

/** A thumbnail travels whole; a picture that a sound file brings along can be large. */
const MAX_THUMB_SIZE = 16 * FILE_SEGMENT_SIZE
const USUAL_THUMB_SIZE = 20_000

type OpenSegment = {
  fileHash: string
  segment: number
  bytes: ArrivingBytes
  /** Looked up while the bytes are coming. */
  record: Promise<FileRecord | null>
}

/** Takes the files and thumbnails of one message: finds out which of them are missing, and stores what comes. */
export class ItemReceiver {
  /** What is missing here; it shrinks as the items arrive. */
  readonly absentHashes = new Set<string>()
  readonly filesDirectories = new Map<string, HeldFile>()
  private receivingFileHash: string | null = null
  private segment: OpenSegment | null = null
  private readonly storing = new KeyedQueue()
  /** The next one may be here before one is stored; others come only when that is confirmed. */
  private readonly waiting: OpenSegment[] = []
  /** What is here already stays, until the new message refers to it. */
  releaseContents = () => {}

  constructor(private readonly receiver: MessageReceiver) {}

  private get session() {
    return this.receiver._session
  }
  private get files() {
    return this.session.communicationStore.incomingFiles
  }

  /** The user has written the message. What they quote may show the picture of somebody else. */
  private get isOwn(): boolean {
    return this.receiver.speakerId === this.session.userId && !this.receiver.request.child
  }

  async findAbsentItems(itemHashes: readonly string[], isStored: boolean): Promise<Record<string, number>> {
    const { db } = this.session
    const { heldBy, ofMessage } = db.File.read
    const { speakerId, messageId } = this.receiver
    const senderId = this.isOwn ? null : speakerId
    // Who quotes a message that is here itself adds nothing to it.
    if (isStored && !(await this.isSpeakersOwn(messageId))) return {}
    if (!isStored) this.releaseContents = await db.Message.holdContents(itemHashes.map(getFileHash))
    const items = await Promise.all(
      itemHashes.map(async itemHash => {
        const hash = getFileHash(itemHash)
        const record = await (isStored ? ofMessage(messageId, hash) : heldBy(senderId, hash))
        // Of a message that was deleted here, and is kept only because others link to it.
        if (isStored && !record) return [itemHash, null] as const
        if (record?.dir && !this.filesDirectories.has(hash))
          this.filesDirectories.set(hash, { dir: record.dir, type: record.type })
        if (!isThumb(itemHash)) {
          const wasUnchecked = isStored && !!record && (await db.uncheckedFiles.has(record))
          const next = await this.files.getNextSegment(hash, record, speakerId)
          if (record && next === null) {
            const { dir, type, size } = record
            // Whoever else has sent it may have named a wrong one. The user's devices differ in archives only.
            const isSizeKnown = !!senderId || type === DICOM_ZIP_MIME
            this.filesDirectories.set(hash, { dir, type, ...(isSizeKnown && { size }) })
            this.showFile(hash) // it may have been checked only now
            if (wasUnchecked) this.receiver.watchers.bridge?.addOutboxFileToQueue?.(hash, messageId)
          }
          return [itemHash, next] as const
        }
        // What is here may be the picture of whoever has sent the file: the user's new message brings its own.
        const bringsOwn = this.isOwn && (!isStored || record?.thumb === ThumbKind.Awaited)
        const isHere = !bringsOwn && !!record?.dir && (await db.files.isFileExist(record.dir, itemHash))
        return [itemHash, isHere ? null : 0] as const
      }),
    )
    const absent = items.filter((item): item is [string, number] => item[1] !== null)
    for (const [itemHash] of absent) this.absentHashes.add(itemHash)
    return Object.fromEntries(absent)
  }

  /** Of a long list only the first ones were asked about when the message came: others may be here, too. */
  async findHeldBeside(itemHashes: readonly string[], messageId: string): Promise<string[]> {
    const { db } = this.session
    const asked = new Set(itemHashes.map(getFileHash))
    const others = (await db.File.read.byMessageId(messageId)).filter(({ hash }) => !asked.has(hash))
    const areHere = await Promise.all(others.map(file => db.hasFile(file)))
    return others.flatMap(({ hash }, i) => (areHere[i] ? hash : []))
  }

  /** Only the content tells: of the same name, an archive of an image was held, or the image without one. */
  async areOthersHeld(files: readonly Pick<FileRecord, 'hash' | 'type'>[], messageId: string): Promise<boolean> {
    const { ofMessage } = this.session.db.File.read
    const others = files.filter(file => !isSameKind(this.filesDirectories.get(file.hash) ?? file, file))
    const records = await Promise.all(others.map(({ hash }) => ofMessage(messageId, hash)))
    return records.some(record => !record?.dir)
  }

  /** For the smallest part that may come next; thumbnails go first. */
  async demandRoom(absent: Record<string, number>): Promise<void> {
    const hashes = Object.keys(absent)
    if (!hashes.length) return
    if (hashes.some(isThumb)) return this.files.demandRoom(USUAL_THUMB_SIZE)
    const { ofMessage } = this.session.db.File.read
    const records = await Promise.all(hashes.map(hash => ofMessage(this.receiver.messageId, hash)))
    const sizes = records.map((record, i) => (record?.size ?? 0) - absent[hashes[i]] * FILE_SEGMENT_SIZE)
    await this.files.demandRoom(Math.min(FILE_SEGMENT_SIZE, ...sizes.map(size => Math.max(size, 0))))
  }

  /** Also true for a message that is here as a quotation only. */
  private async isSpeakersOwn(messageId: string): Promise<boolean> {
    const { speakerId, _transceiver } = this.receiver
    if (_transceiver.internal && speakerId === this.session.userId) return true
    const authors = await this.session.db.Message.read.authorsIds([messageId])
    return !authors.has(messageId) || authors.get(messageId) === speakerId
  }

  openSegment({ fileHash, segment }: { fileHash: string; segment: number }) {
    this.segment = null
    if (!this.absentHashes.has(fileHash)) throw new Misfit(`${fileHash} was not asked for`)
    if (this.waiting.length > 1) throw new Misfit(`Nothing has asked for segment ${segment} yet`)
    this.receivingFileHash = fileHash
    const record = this.session.db.File.read.ofMessage(this.receiver.messageId, getFileHash(fileHash))
    record.catch(() => undefined) // it is asked for when the segment is complete
    this.segment = { fileHash, segment, bytes: new ArrivingBytes(), record }
  }

  takeSlice(slice: ArrayBuffer) {
    if (!this.segment) return
    const { fileHash, bytes } = this.segment
    if (bytes.size + slice.byteLength > (isThumb(fileHash) ? MAX_THUMB_SIZE : FILE_SEGMENT_SIZE)) this.segment = null
    else bytes.add(slice)
  }

  async closeSegment() {
    const open = this.segment
    this.segment = null
    if (!open) return
    this.waiting.push(open)
    await this.storing.run('', async () => {
      const next = this.waiting.shift()
      if (next) await this.store(next)
    })
  }

  private async store(open: OpenSegment) {
    this.receiver.logLine('Segment')
    const record = await open.record
    if (!record) throw new Error(`The message has no file ${open.fileHash}`)
    // Since this was asked for, somebody else's message may have come to stand there: its files and pictures are theirs.
    if (!(await this.isSpeakersOwn(record.messageId))) throw new Error(`Somebody else brings ${open.fileHash}`)
    if (isThumb(open.fileHash)) await this.saveThumb(open, record)
    else await this.saveSegment(open, record)
  }

  private async saveThumb({ fileHash: itemHash, bytes }: OpenSegment, record: FileRecord) {
    const { receiver, session } = this
    receiver.logLine('Save thumb')
    await this.files.takePreview(record, receiver.speakerId, new Blob([bytes.take()]), this.isOwn)
    await receiver.createFollowUpJobs()
    this.handleItemReceived(itemHash)
    session.chatStore.handleFileThumbReceived(record.hash)
    receiver.confirm()
    receiver.endWhenComplete()
  }

  private async saveSegment({ fileHash, segment, bytes }: OpenSegment, record: FileRecord) {
    const { receiver, session } = this
    const isComplete = await this.files.takeSegment(record, receiver.speakerId, segment, bytes.take())
    if (isComplete) {
      receiver.logLine('Save file')
      await receiver.createFollowUpJobs()
      this.handleItemReceived(fileHash)
      this.showFile(fileHash)
      if (await session.db.Message.read.singleSender(receiver.messageId)) {
        receiver.watchers.bridge?.addOutboxFileToQueue?.(fileHash, receiver.messageId)
      }
      receiver.confirm()
      receiver.endWhenComplete()
    } else {
      if (receiver.destroyed) return // whoever followed the progress was told of its end
      receiver.confirm() // first: the line may wait for it
      session.chatStore.handleFileSegmentReceived(fileHash, segment)
      receiver.watchers.viewer?.handleFileSegmentReceived(fileHash, segment)
    }
  }

  private showFile(hash: string) {
    this.session.chatStore.handleFileReceivingStopped(hash)
    void this.receiver.watchers.viewer?.handleFileReceived(hash)
  }

  private handleItemReceived(itemHash: string) {
    this.absentHashes.delete(itemHash)
    this.receivingFileHash = null
  }

  /** Nothing more comes from there. */
  stop() {
    const { receiver, session } = this
    this.waiting.length = 0
    this.releaseContents()
    if (this.receivingFileHash) session.chatStore.handleFileReceivingStopped(this.receivingFileHash)
    for (const hash of this.absentHashes)
      if (!isThumb(hash)) this.files.release(hash, receiver.speakerId).catch(() => undefined)
    receiver.watchers.viewer?.handleFilesReceivingStopped(this.absentHashes)
  }
}
