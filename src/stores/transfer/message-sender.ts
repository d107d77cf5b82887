import { actionBound, computed, observableRef } from 'mobx'
import { bind, logAs } from 'src/core/base/decorators'
import { THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { JobType } from 'src/core/records/job-enums'
import { cutBytes } from 'src/core/bytes/cut-bytes'
import { MessageType } from 'src/core/records/message-enums'
import { PieceReader } from 'src/storage/media/piece-reader'
import { MediaService } from 'src/storage/media-service'
import type { Job, MessageRecord } from 'src/storage/records'
import { getTextDigest, getWireId } from '../communication/bound-ids'
import { JobSender } from './job-sender'
import { getContentWait, getResponseWait, QUALITY_TIMEOUTS, SEGMENT_TIMEOUTS } from './target-quality'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import { getDeliverStatuses } from './deliver-statuses'
import { isChanged } from './incoming-files'
import { buildContent, type FileSendStatus, getFileHash, isThumb, listItems } from './outgoing-content'
import {
  DATA_CHANNEL_SLICE_SIZE,
  FILE_SEGMENT_SIZE,
  type MessageContentPayload,
  type PeerMessage,
  type PeerMessageOf,
  PeerMessageType,
} from './peer-messages'
import type { Transceiver } from './transceiver'

type MessageJob = Extract<Job, { type: JobType.DeliverQmailToExternalUser | JobType.SyncQmailToInternalDevice }>
type SegmentReading = { hash: string; segment: number; bytes: Promise<Uint8Array<ArrayBuffer> | null> }
type SentSegment = { isLast: boolean; total: number; size: number }

/** The other side joins and checks a file before it confirms the last segment; so much longer for each one. */
const JOIN_MS_PER_SEGMENT = 100
/** So long a message may leave before others that would go faster get their turn. */
const TURN_MS = 60_000
/** Half a second for a segment. Over a slower line, whatever has to leave next would wait for a second one, too. */
const QUICK_QUALITY = 3
/** Milliseconds for each MiB. Below, both sides have enough to do: what comes early only gets in their way. */
const AHEAD_SPEED = 100

/** Its hashes and the answer to them fill a frame of the usual length; for thousands the link has none. */
const ITEMS_PER_REQUEST = 200

const countBytes = (text: string) => new Blob([text]).size

function sliceText(text: string): string[] {
  const count = Math.ceil(text.length / DATA_CHANNEL_SLICE_SIZE)
  return Array.from({ length: count }, (_, i) =>
    text.slice(i * DATA_CHANNEL_SLICE_SIZE, (i + 1) * DATA_CHANNEL_SLICE_SIZE),
  )
}

/** Brings one message with its files to another device, and then the message that it links to. */
export class MessageSender extends JobSender {
  declare readonly job: MessageJob
  /** The run carries the job's own message, not the linked one. */
  original = true
  childMessageId: string | null = null
  /** Null once the other side has it. */
  content: MessageContentPayload | null = null
  private messageId = ''
  /** What each request for this message says of it. */
  private request: Omit<PeerMessageOf<PeerMessageType.MessageRequest>, 'type' | 'comSessionId' | 'filesHashes'> | null =
    null
  /** The items that the last request was about. */
  private asked = { start: 0, end: 0 }
  private reading: SegmentReading | null = null
  /** The other side takes a segment before it has confirmed the one before. */
  private takesNext = false
  /** Has left already, while the one before it waits for its confirmation. */
  private next: SentSegment | null = null
  private file: { url: string; reader: PieceReader | null } | null = null
  private opening: { hash: string; isFound: Promise<boolean> } | null = null
  private isDurationBooked = false
  private turnStart = Date.now()
  /** Messages of which a part is still on its way to this device. */
  private readonly lacks = new Set<string>()
  /** What had come to this device when this one began to look. */
  private readonly partsCount = this._session.jobsManagerStore.registry.partsCount
  /** Asked for again after they had come here; nothing is asked for a third time. */
  private readonly repeated = new Set<string>()

  @observableRef accessor oFilesStatuses: readonly FileSendStatus[] = []

  constructor(job: MessageJob, transceiver: Transceiver, session: SessionStore) {
    super('MessageSender', job, transceiver, session)
  }

  @computed get cCurrentFile(): FileSendStatus | null {
    return this.oFilesStatuses.find(({ progress, total, missing }) => progress < total && !missing) ?? null
  }

  @computed get cProgress(): { cur: number; total: number; progress: number } {
    const sum = (key: 'progress' | 'total') => this.oFilesStatuses.reduce((all, status) => all + status[key], 0)
    const [cur, total] = [sum('progress'), sum('total')]
    return { cur, total, progress: cur ? cur / total : 0 }
  }

  private get db() {
    return this._session.db
  }
  private get isDelivery() {
    return this.job.type === JobType.DeliverQmailToExternalUser
  }
  private get waits() {
    return QUALITY_TIMEOUTS[this.initialQuality]
  }

  private send<T extends PeerMessageType>(type: T, fields: Omit<PeerMessageOf<T>, 'type' | 'comSessionId'>) {
    this._transceiver.connection.sendMessage({ comSessionId: this.id, type, ...fields } as unknown as PeerMessage)
  }

  @bind async start() {
    this.logLine(`Start ${this.initialQuality}`)
    this.startTimestamp = Date.now()
    await this.sendRequest(this.job.messageId, false)
  }

  /** Asks what the other side lacks. */
  private async sendRequest(messageId: string, child: boolean) {
    this.logLine(`Reading message ${messageId}${child ? ' (child)' : ''}`)
    const [stored, receivers, files] = await Promise.all([
      this.db.Message.read.single(messageId),
      this.db.MessageReceiver.read.byMessageId(messageId),
      this.db.File.read.byMessageId(messageId),
    ])
    if (!stored || stored.type === MessageType.Deleted) {
      // An own device that has left the delivery to this one is still bringing it. Else it was deleted.
      if (child && this.isTakenOver) this.lacks.add(messageId)
      if (child) return this.end()
      return this.error(`Message ${messageId} not found in DB.`)
    }
    const message = child ? await this.leaveOutSecret(stored) : stored
    const [items, digest, linked] = await Promise.all([
      this.listItems(files),
      getTextDigest(message, files),
      this.nameLinked(message),
    ])
    if (this.destroyed) return

    this.messageId = messageId
    this.original = !child
    if (!child) this.childMessageId = message.linkedId ?? null
    const { internal, userId: toUserId } = this._transceiver
    this.content = buildContent({ message, receivers, files, child, linked }, { ownId: this._session.userId, toUserId })
    this.setFilesStatuses(items)
    this.asked = { start: 0, end: 0 }
    this.request = {
      delegation: this.isDelivery && internal,
      child,
      ...(internal && { readStatus: message.read }),
      ...(internal && !message.senderId && { deliverStatuses: getDeliverStatuses(receivers) }),
      messageId: getWireId(messageId),
      ...((internal || child) && { senderId: message.senderId ?? this._session.userId, digest }),
    }
    this.askForItems()
  }

  /** The next ones, once the other side has those before: it answers as after a link that has broken. */
  private askForItems() {
    this.logLine('Request')
    const start = this.asked.end
    const items = this.oFilesStatuses.slice(start, start + ITEMS_PER_REQUEST)
    this.asked = { start, end: start + items.length }
    const filesHashes = items.map(({ hash }) => hash).sort((a, b) => Number(isThumb(a)) - Number(isThumb(b)))
    this.send(PeerMessageType.MessageRequest, { ...this.request!, filesHashes })
    this.openRequestStatus(PeerMessageType.MessageResponse, getResponseWait(this.initialQuality, items.length))
  }

  /** What a quoted message answers is told to those only who have got that, too: a short text can be guessed by its digest. */
  private async leaveOutSecret(message: MessageRecord): Promise<MessageRecord> {
    const { internal, userId } = this._transceiver
    const { linkedId } = message
    if (internal || !linkedId) return message
    const [authorId, receiversIds] = await Promise.all([
      this.db.Message.read.singleSender(linkedId),
      this.db.MessageReceiver.read.contactsIdsByMessageId(linkedId),
    ])
    return [authorId, ...receiversIds].includes(userId) ? message : { ...message, linkedId: undefined }
  }

  /** Earlier versions have stored none with an own message. */
  private async nameLinked({ linkedId, linked }: MessageRecord) {
    return linkedId ? (linked ?? this._session.communicationStore.messageIds.nameText(linkedId)) : undefined
  }

  private async listItems(files: Awaited<ReturnType<typeof this.db.File.read.byMessageId>>) {
    const thumbs = await Promise.all(
      files.map(async ({ dir, hash, thumb }) => {
        const isHere = !!dir && thumb === ThumbKind.Thumb && (await this.db.files.isFileExist(dir, hash + THUMB_SUFFIX))
        return isHere ? hash : null
      }),
    )
    return listItems(files, new Set(thumbs.filter(hash => hash !== null)))
  }

  @bind @logAs('receiveMessage', 'message') async handleResponseMessage(message: PeerMessage) {
    if (message.type === PeerMessageType.MessageResponse) return this.handleResponse(message)
    if (this.content) this.content = null
    else this.confirmSegment()
    if (this.next) this.awaitSegment(this.next)
    else if (this.isOvertaken()) this.stop()
    else await this.sendSegment()
  }

  /** Over a slow line a study takes hours. It goes on afterwards where it was. */
  private isOvertaken(): boolean {
    if (!this.cCurrentFile || Date.now() - this.turnStart < TURN_MS) return false
    this.turnStart = Date.now()
    const { updateTargetQuality, isOvertaken } = this._session.jobsManagerStore
    updateTargetQuality(this._transceiver.id, this.cQuality)
    return isOvertaken(this.job)
  }

  private async handleResponse({ content, files, takesNext }: PeerMessageOf<PeerMessageType.MessageResponse>) {
    this.logLine(`Content - ${content ? 'YES' : 'NO'}. Files - ${JSON.stringify(files)}`)
    this.takesNext = !!takesNext
    if (content) this.content = null
    const { start, end } = this.asked
    this.setFilesStatuses(
      this.oFilesStatuses.map((status, i) => {
        if (i < start || i >= end) return status
        // What the answer names is missing: earlier versions may have all its segments, and wait for the last one once more.
        const next = files[status.hash]
        return { ...status, progress: next === undefined ? status.total : Math.min(next, status.total - 1) }
      }),
    )
    if (!this.content) return this.sendSegment()
    this.sendContent(this.content)
    this.readAhead().catch(() => undefined) // whoever sends the segment hears of it
  }

  /** The other side stores the text meanwhile. */
  private async readAhead() {
    const current = this.cCurrentFile
    if (current && (await this.openFile(current)) && !this.destroyed) void this.readSegment(current, current.progress)
  }

  private sendContent(payload: MessageContentPayload) {
    const text = JSON.stringify(payload)
    const isWhole = countBytes(text) < DATA_CHANNEL_SLICE_SIZE
    const slices = isWhole ? [] : sliceText(text)
    if (isWhole) {
      this.logLine('Send content')
      this.send(PeerMessageType.MessageContent, { payload })
    } else {
      this.logLine('Send content start')
      this.send(PeerMessageType.MessageContentStart, {})
      for (const slice of slices) {
        this.logLine('Send content slice')
        this.send(PeerMessageType.MessageContentSlice, { slice })
      }
      this.logLine('Send content end')
      this.send(PeerMessageType.MessageContentEnd, {})
    }
    const wait = getContentWait(this.initialQuality, Math.max(1, slices.length), payload.receivers.length)
    this.openRequestStatus(PeerMessageType.Confirm, wait)
  }

  private confirmSegment() {
    const current = this.cCurrentFile
    if (!current) return
    const progress = current.progress + 1
    this.updateStatus(current.hash, { progress })
    if (!this.isDelivery) return
    const { chatStore } = this._session
    const { receiverId } = this.job as Extract<MessageJob, { receiverId: string }>
    if (progress >= current.total) chatStore.handleFileSendingStopped(receiverId, current.hash)
    else chatStore.handleFileSegmentSent(receiverId, current.hash, progress)
  }

  private async sendSegment(): Promise<void> {
    const current = this.cCurrentFile
    if (!current) return this.endPass()
    if (this.oFilesStatuses.indexOf(current) >= this.asked.end) return this.askForItems()
    const { hash, progress: segment } = current
    const name = hash.slice(0, 3)
    const isFound = await this.openFile(current)
    if (this.destroyed) return
    if (!isFound) {
      this.updateStatus(hash, { missing: true })
      return this.sendSegment()
    }
    const bytes = await this.readSegment(current, segment)
    if (this.destroyed) return
    if (!bytes)
      return this.error(`Failed to read ${segment} segment from ${isThumb(hash) ? 'thumbnail' : 'file'} ${name}`)

    this.awaitSegment(this.sendBytes(current, segment, bytes))
  }

  private sendBytes({ hash, total }: FileSendStatus, segment: number, bytes: Uint8Array<ArrayBuffer>): SentSegment {
    const isLast = segment + 1 === total
    this.logLine(`Send segment (${segment}/${hash.slice(0, 3)})`)
    this.send(PeerMessageType.FileSegmentStart, { payload: { fileHash: hash, segment, isLast } })
    for (const slice of cutBytes(bytes, DATA_CHANNEL_SLICE_SIZE)) this._transceiver.connection.sendMessage(null, slice)
    this.send(PeerMessageType.FileSegmentEnd, {})
    return { isLast, total, size: bytes.length }
  }

  private awaitSegment({ isLast, total, size }: SentSegment) {
    this.next = null
    const { binaryMessageTimeout } = this.waits
    // What the other side does with the whole file says nothing about the link.
    if (isLast && total > 1) {
      this.openRequestStatus(PeerMessageType.Confirm, binaryMessageTimeout * 4 + total * JOIN_MS_PER_SEGMENT)
    } else {
      this.openRequestStatus(PeerMessageType.Confirm, binaryMessageTimeout, SEGMENT_TIMEOUTS, size)
    }
    if (!isLast && !this.destroyed) void this.prepareNext()
  }

  /** The next one is read while this one is on its way, and leaves, too, so that the line never waits for the other disk. */
  private async prepareNext() {
    const current = this.cCurrentFile!
    const segment = current.progress + 1
    const bytes = await this.readSegment(current, segment)
    const isQuick = this.oQualityCheckpoints.at(-1)!.quality <= QUICK_QUALITY
    const isAtOnce = this.cSpeed > 0 && this.cSpeed < AHEAD_SPEED
    const isTurnOver = Date.now() - this.turnStart >= TURN_MS
    if (!bytes || !this.takesNext || !isQuick || isAtOnce || isTurnOver || this.destroyed) return
    // Unless it was confirmed meanwhile: then the next one leaves by itself.
    if (this.cCurrentFile === current) this.next = this.sendBytes(current, segment, bytes)
  }

  /** It stays open while its segments are sent. False when it isn't here. */
  private openFile(status: FileSendStatus): Promise<boolean> {
    const { hash } = status
    if (this.opening?.hash === hash) return this.opening.isFound
    this.closeFile()
    this.opening = { hash, isFound: this.findFile(status) }
    return this.opening.isFound
  }

  private async findFile({ hash, dir }: FileSendStatus): Promise<boolean> {
    const directory = dir || (await this.db.File.read.ofMessage(this.messageId, getFileHash(hash)))?.dir
    const url = directory && (await this.db.files.getFileUrl(directory, hash))
    if (!url) {
      this.opening = null // it may still arrive
      return false
    }
    if (this.destroyed) URL.revokeObjectURL(url)
    else this.file = { url, reader: isThumb(hash) ? null : new PieceReader(url, FILE_SEGMENT_SIZE) }
    return true
  }

  private closeFile() {
    if (this.file) URL.revokeObjectURL(this.file.url)
    this.file?.reader?.close()
    this.file = null
    this.opening = null
    this.reading = null
  }

  private readSegment({ hash }: FileSendStatus, segment: number): Promise<Uint8Array<ArrayBuffer> | null> {
    if (this.reading?.hash === hash && this.reading.segment === segment) return this.reading.bytes
    const { url, reader } = this.file!
    const read = async () => {
      const bytes = await reader?.read(segment * FILE_SEGMENT_SIZE)
      if (bytes || segment) return bytes ?? null
      const whole = await MediaService.getBlobFromUrl(url)
      // Of an empty file no range can be read.
      return whole && (isThumb(hash) || !whole.size) ? new Uint8Array(await whole.arrayBuffer()) : null
    }
    const bytes = read().catch(() => null)
    this.reading = { hash, segment, bytes }
    return bytes
  }

  /** What the other side has refused at its end may have changed here since the message was written. */
  override async hasChangedFile(): Promise<boolean> {
    const { hash, progress, total } = this.cCurrentFile ?? {}
    if (!hash || isThumb(hash) || progress! + 1 < total!) return false
    const record = await this.db.File.read.ofMessage(this.messageId, hash)
    return !!record?.dir && isChanged(this.db.files, record)
  }

  /** Nothing is left to send of this message. */
  private async endPass() {
    const missing = this.oFilesStatuses.filter(status => status.missing)
    const files = missing.length ? await this.db.File.read.byMessageId(this.messageId) : []
    const isNew = await Promise.all(
      missing.map(async ({ hash }) => {
        const dir = files.find(file => file.hash === getFileHash(hash))?.dir
        return !!dir && this.db.files.isFileExist(dir, hash)
      }),
    )
    if (this.destroyed) return
    // It has arrived here meanwhile, and found this job still running.
    const arrived = missing.filter(({ hash }, i) => isNew[i] && !this.repeated.has(hash))
    if (arrived.length) {
      for (const { hash } of arrived) this.repeated.add(hash)
      return this.sendRequest(this.messageId, !this.original)
    }
    if (missing.length) {
      const names = missing.map(({ hash }) => hash.slice(0, 3)).join(', ')
      if (await this.isAuthorsDevice()) return this.error(`Files are missing: ${names}`)
      console.warn(`Job was not fully completed. File "${names}" was not found.`)
      if (await this.isStillComing()) this.lacks.add(this.messageId)
      if (this.destroyed) return
    }
    if (this.original && !missing.length) this.bookDuration() // whoever has one has all of the message
    if (this.original && this.childMessageId) return this.sendRequest(this.childMessageId, true)
    this.end()
  }

  private end() {
    const { lacks, partsCount } = this
    this.complete(lacks.size > 0 && { messagesIds: [...lacks], partsCount })
  }

  private get isTakenOver() {
    return 'receiverId' in this.job && Boolean(this.job.deviceId)
  }

  /** Where the message was written, nothing is on its way any more. */
  private async isAuthorsDevice(): Promise<boolean> {
    if (!this.original || !this.isDelivery || this.job.deviceId) return false
    return !(await this.db.Message.read.singleSender(this.messageId))
  }

  /** What the other device itself was to bring it gets from nobody else; nor what its user has given up on elsewhere. */
  private async isStillComing(): Promise<boolean> {
    const { communicationStore, userSettingsStore } = this._session
    if (communicationStore.incomingFiles.bringersIds.get(this.messageId) === this._transceiver.deviceId) return false
    const message = await this.db.Message.read.single(this.messageId)
    if (message?.senderId !== this._transceiver.userId) return true
    return getServerTime(this._session) - message.savedAt < userSettingsStore.oExternalJobTimeout
  }

  private bookDuration() {
    const { internal, userId, connection } = this._transceiver
    if (!this.isDelivery || internal || this.isDurationBooked || !this.startTimestamp) return
    this.isDurationBooked = true
    this._session.communicationStore
      .updateMessageReceiverDeliverDuration(
        this.job.messageId,
        userId,
        connection.lastConnectionType,
        Date.now() - this.startTimestamp,
      )
      .catch(() => undefined)
  }

  private updateStatus(hash: string, changes: Partial<FileSendStatus>) {
    this.setFilesStatuses(
      this.oFilesStatuses.map(status => (status.hash === hash ? { ...status, ...changes } : status)),
    )
  }

  @bind override destroy() {
    if (this.destroyed) return
    const current = this.cCurrentFile
    super.destroy()
    this.closeFile()
    if (current && 'receiverId' in this.job) {
      this._session.chatStore.handleFileSendingStopped(this.job.receiverId, current.hash)
    }
  }

  @actionBound private setFilesStatuses(value: readonly FileSendStatus[]) {
    this.oFilesStatuses = value
  }
}
