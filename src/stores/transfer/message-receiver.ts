import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { RefusalReason } from 'src/core/records/job-enums'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { MessageType } from 'src/core/records/message-enums'
import { isDiskFull } from 'src/core/failures/system-failures'
import { RECEIVER_IDLE_TIMEOUT_MS } from './target-quality'
import { isWithoutTalk } from '../communication/call-message'
import type { Quotation } from '../communication/received-messages'
import type { SessionStore } from '../session/session-store'
import { ItemReceiver } from './item-receiver'
import { Misfit } from './misfit'
import {
  type FromDevice,
  type MessageContentPayload,
  type PeerMessage,
  type PeerMessageOf,
  PeerMessageType,
} from './peer-messages'
import { getReceivingWatchers } from './receiving-watchers'
import { SlicedContent, UnreadableContent } from './sliced-content'
import type { Transceiver } from './transceiver'

const SILENCE_CHECK_MS = RECEIVER_IDLE_TIMEOUT_MS / 8

type Request = PeerMessageOf<PeerMessageType.MessageRequest>

/** What each link was asked to take, by exchange: a linked message follows the one that links to it. */
const carriersIds = new WeakMap<Transceiver, Map<string, string>>()

/**
 * Whoever asks waits some seconds: of many who ask at once, each is answered in time when they are answered in turn. What
 * takes longer, such as a large file that is being checked, holds up nobody else. However many devices somebody asks
 * from, others wait for one of them only.
 */
const answering = new WeakMap<SessionStore, KeyedQueue>()
const MAX_TURN_MS = 1000

async function inTurn({ _session: session, userId }: Transceiver, answer: () => Promise<void>) {
  const queue = answering.get(session) ?? new KeyedQueue()
  answering.set(session, queue)
  let answered: Promise<void> | undefined
  const takeTurn = async () => {
    answered = answer()
    let timer: ReturnType<typeof setTimeout> | undefined
    const end = new Promise(resolve => (timer = setTimeout(resolve, MAX_TURN_MS)))
    await Promise.race([answered.catch(() => undefined), end])
    clearTimeout(timer)
  }
  await queue.run(userId, () => queue.run('', takeTurn))
  await answered
}

let count = 0

/**
 * Takes one message with its files from another device. A confirmation says that the part is stored for good, with
 * everything that follows from it. Only what this request lacks is taken.
 */
export class MessageReceiver extends BaseStore {
  readonly id = count++
  readonly startTimestamp = Date.now()
  private readonly items = new ItemReceiver(this)
  private readonly slicedContent = new SlicedContent()
  private heardAt = Date.now()
  private framesInWork = 0
  private readonly silenceTimer = setInterval(() => this.checkSilence(), SILENCE_CHECK_MS)
  /** Where the message is stored here. */
  messageId: string
  private quotation: Quotation | null = null

  constructor(
    readonly request: Request,
    readonly _transceiver: Transceiver,
    readonly _session: SessionStore,
  ) {
    super('MR')
    this.messageId = request.messageId
    this.logLine(`RECEIVE ${JSON.stringify(request)}`)
    inTurn(_transceiver, () => this.respond()).catch(this.reportFailure)
  }

  private get db() {
    return this._session.db
  }
  get watchers() {
    return getReceivingWatchers(this._session)
  }
  private get fromDevice(): FromDevice {
    const { internal, deviceId, userId } = this._transceiver
    return internal ? { deviceId, internal, delegation: this.request.delegation } : { deviceId, internal, userId }
  }

  private get carriers() {
    const carriers = carriersIds.get(this._transceiver) ?? new Map<string, string>()
    carriersIds.set(this._transceiver, carriers)
    return carriers
  }
  /** The message whose jobs carry this one on. */
  private get carrierId() {
    return this.carriers.get(this.request.comSessionId)
  }
  /** Earlier versions of the user's other devices name none. */
  private get authorId() {
    return this._transceiver.internal || this.request.child ? this.request.senderId : this._transceiver.userId
  }

  /** Who answers for what the message says of its files. */
  get speakerId() {
    return this.quotation?.speakerId ?? this.authorId ?? this._session.userId
  }

  private setMessageId(id: string) {
    this.messageId = id
    if (!this.request.child) this.carriers.set(this.request.comSessionId, id)
  }

  logLine(text: string) {
    this._session.jobsManagerStore.updateReceiveLogs(`${this.id} - ${text}`)
  }

  /** The other side tries again later, and doesn't hold up its other messages meanwhile. */
  @bind private reportFailure(error: unknown) {
    if (this._session.destroyed) return // whoever signs out meanwhile gets it the next time
    console.error(`Message ${this.request.messageId} could not be taken`, error)
    if (error instanceof Misfit) return
    if (error instanceof UnreadableContent) return this.refuse(RefusalReason.TooNew)
    if (!isDiskFull(error)) return this.refuse(RefusalReason.NotStored)
    this.refuse(RefusalReason.NoRoom)
    const { communicationStore, userId } = this._session
    communicationStore.announcer.tellOfWaitingMessage(this.authorId ?? userId).catch(() => undefined)
  }

  get isAtWork(): boolean {
    return this.framesInWork > 0
  }

  /** Slow storage is no silence. */
  private checkSilence() {
    if (!this.isAtWork && Date.now() - this.heardAt >= RECEIVER_IDLE_TIMEOUT_MS) this.destroy()
  }

  private async respond() {
    if (this.destroyed) return // who asked has given up, and asks anew
    const { child, comSessionId, filesHashes } = this.request
    // Earlier versions name no author and know no refusal: they would offer it for days, and nothing else.
    if (this.isDelegation && !this.request.senderId)
      await this._session.communicationStore.records.forgetDeletion(this.request.messageId)
    const isWanted = await this.isWanted()
    const content = !isWanted || (await this.isHeld())
    if (this.isDelegation && !(await this.canDeliver(isWanted, content))) return this.refuseDelivery()
    const files = isWanted ? await this.items.findAbsentItems(filesHashes, content) : {}
    const isComplete = content && !this.items.absentHashes.size
    if (content) this.noteBringer()
    if (isWanted && content && !child) {
      await this.takeStatuses()
      // An earlier run may have ended before they were there, and after the answer nobody asks again.
      if (isComplete) await this.createFollowUpJobs()
    }
    if (content) await this.items.demandRoom(files)
    if (this.destroyed) return this.items.releaseContents()
    this.logLine('Response')
    const type = PeerMessageType.MessageResponse
    this._transceiver.connection.sendMessage({ comSessionId, type, content, files, takesNext: true })
    if (isWanted) this.watchers.viewer?.handleFilesReceivingStarted(this.items.absentHashes)
    if (isComplete) this.destroy()
  }

  /** This device has the files that are still to come. Others of their author, on which an answer may be read, lack them. */
  private noteBringer() {
    const { internal, deviceId } = this._transceiver
    if (internal || this.request.child || !this.items.absentHashes.size) return
    this._session.communicationStore.incomingFiles.bringersIds.set(this.messageId, deviceId)
  }

  private async takeStatuses() {
    const { internal, deviceId } = this._transceiver
    const { readStatus, deliverStatuses } = this.request
    if (!internal) return
    // That a message is unread again travels as a status; an old request must not undo what was read here.
    const read = readStatus || undefined
    await this._session.communicationStore.updateReceivedMessageStatuses(
      this.messageId,
      read,
      deliverStatuses,
      deviceId,
    )
  }

  private get isDelegation() {
    return this._transceiver.internal && this.request.delegation && !this.request.child
  }

  private async canDeliver(isWanted: boolean, isHeld: boolean): Promise<boolean> {
    const { communicationStore } = this._session
    return (
      isWanted && (!isHeld || communicationStore.deliveries.canDeliver(this.messageId, this.request.deliverStatuses))
    )
  }

  /**
   * The other device then delivers by itself. Where it is about to hear that nobody gets the message any more, it has no
   * answer until then, and asks again.
   */
  private refuseDelivery() {
    const { oBusy, messageDeviceIndex } = this._session.jobsManagerStore
    const news = messageDeviceIndex.list(`${this.messageId}-${this._transceiver.deviceId}`)
    if (oBusy || news.some(job => 'ended' in job && job.ended)) this.destroy()
    else this.refuse(RefusalReason.Deleted)
  }

  private refuse(reason: RefusalReason) {
    if (this.destroyed) return
    this.logLine(`Refusal ${reason}`)
    const { comSessionId } = this.request
    this._transceiver.connection.sendMessage({ comSessionId, type: PeerMessageType.Refusal, reason })
    this.destroy()
  }

  /** What was deleted here stays away, and a linked message comes with the one that links to it or not at all. */
  private async isWanted(): Promise<boolean> {
    const { authorId } = this
    const { messageId, child, digest } = this.request
    const { communicationStore, userId } = this._session
    const { messageIds } = communicationStore
    if (!child) {
      this.setMessageId(authorId ? await messageIds.findMessage(messageId, authorId, digest) : messageId)
      return !(await communicationStore.records.isDeleted(this.messageId, authorId))
    }
    if (!this.carrierId) throw new Misfit('The message that links to it has to come first')
    const carrier = await this.db.Message.read.single(this.carrierId)
    const { internal, userId: senderId } = this._transceiver
    if (!carrier || !(internal || carrier.senderId === senderId)) return false
    const id = await messageIds.findQuotation(messageId, carrier)
    if (!id) return false
    this.setMessageId(id)
    this.quotation = { id, speakerId: carrier.senderId ?? userId, text: carrier.linked }
    return true
  }

  /**
   * A copy that came along with another message is no substitute for the message itself, nor is a call that was missed here
   * for the talk on another own device.
   */
  private async isHeld(): Promise<boolean> {
    const message = await this.db.Message.read.single(this.messageId)
    if (!message || this.request.child) return message !== null
    return !message.child && !(this._transceiver.internal && isWithoutTalk(message))
  }

  confirm() {
    if (this.destroyed) return
    this.logLine('Confirm')
    const { comSessionId } = this.request
    this._transceiver.connection.sendMessage({ comSessionId, type: PeerMessageType.Confirm })
  }

  endWhenComplete() {
    if (!this.items.absentHashes.size) this.destroy()
  }

  @bind onMessage(message: PeerMessage | ArrayBuffer): Promise<void> | void {
    if (!(message instanceof ArrayBuffer)) return this.work(message)
    this.heardAt = Date.now()
    try {
      this.items.takeSlice(message)
    } catch (error) {
      this.reportFailure(error)
    }
  }

  private async work(message: PeerMessage) {
    this.framesInWork++
    try {
      await this.handle(message)
    } catch (error) {
      this.reportFailure(error)
    }
    this.framesInWork--
    this.heardAt = Date.now()
  }

  private handle(message: PeerMessage): Promise<void> | void {
    switch (message.type) {
      case PeerMessageType.MessageContentStart:
        this.logLine('Content start')
        return this.slicedContent.clear()
      case PeerMessageType.MessageContentSlice:
        this.logLine('Content slice')
        return this.slicedContent.add(message.slice)
      case PeerMessageType.MessageContentEnd:
        this.logLine('Content end')
        return this.takeContent(this.slicedContent.take())
      case PeerMessageType.MessageContent:
        return this.takeContent(message.payload)
      case PeerMessageType.FileSegmentStart:
        return this.items.openSegment(message.payload)
      case PeerMessageType.FileSegmentEnd:
        return this.items.closeSegment()
    }
  }

  private async takeContent(payload: MessageContentPayload) {
    this.logLine('Content')
    const { messageId, child, readStatus, deliverStatuses } = this.request
    if (payload.message.id !== messageId || payload.child !== child) throw new Misfit('Other content was asked for')
    if (child && !this.quotation) throw new Misfit('No message links to it')
    const own = this._transceiver.internal ? { readStatus, deliverStatuses } : {}
    const id = await this._session.communicationStore.saveMessageContentReceivedFromDevice(
      payload,
      own.readStatus,
      own.deliverStatuses,
      this.items.filesDirectories,
      this.fromDevice,
      this.quotation,
    )
    this.setMessageId(id)
    this.noteBringer()
    this.items.releaseContents()
    const { communicationStore, userId } = this._session
    if (this.isDelegation && (await communicationStore.records.isDeleted(id, userId))) return this.refuseDelivery()
    if (child) await this.createFollowUpJobs()
    const { bridge } = this.watchers
    // An own device may have brought what somebody else wrote.
    bridge?.addReceiveNotificationToQueue?.({ senderId: this.speakerId, files: payload.files })
    const others = bridge ? await this.items.findHeldBeside(this.request.filesHashes, id) : []
    for (const hash of [...this.items.filesDirectories.keys(), ...others]) bridge?.addOutboxFileToQueue?.(hash, id)
    if (await this.items.areOthersHeld(payload.files, id)) throw new Error('What was held is something else')
    this.confirm()
    this.endWhenComplete()
  }

  /** Brings what has come to the user's other devices, or, for one of them, to the addressees. */
  async createFollowUpJobs() {
    const { jobsManagerStore } = this._session
    jobsManagerStore.registry.handlePartArrived(this.messageId)
    const carrier = this.carrierId && (await this.db.Message.read.single(this.carrierId))
    if (!carrier || carrier.child || carrier.type === MessageType.Deleted) return
    await jobsManagerStore.createJobsForReceivedMessagePart(carrier.id, this.fromDevice)
  }

  @bind override destroy() {
    if (this.destroyed) return
    super.destroy()
    this.logLine('Destroy -----')
    clearInterval(this.silenceTimer)
    this.items.stop()
    this.bookDuration()
    if (this._transceiver.oReceiver === this) this._transceiver.setReceiver(null)
  }

  private bookDuration() {
    const { internal, connection } = this._transceiver
    if (this.request.child || internal || !connection.lastConnectionType) return
    this._session.communicationStore
      .updateMessageReceiverDeliverDuration(
        this.messageId,
        this._session.userId,
        connection.lastConnectionType,
        Date.now() - this.startTimestamp,
      )
      .catch(() => undefined)
  }
}
