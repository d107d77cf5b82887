import { actionBound, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { JobFailReason, RefusalReason } from 'src/core/records/job-enums'
import { isDiskFull } from 'src/core/failures/system-failures'
import type { Job } from 'src/storage/records'
import type { JobSender, Partially } from './job-sender'
import type { SessionStore } from '../session/session-store'
import { Connection } from './connection'
import { createReceiver, type Receiver, SENDERS } from './exchanges'
import type { Bytes, Link } from './link'
import { type OwnDeviceNews, storeOwnDeviceNews } from './own-device-news'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import { findUnreadExchange, isAnswer, readPeerMessage } from './read-peer-message'
import { getTransceiverId } from './transceiver-id'

const TRANSCEIVER_CONNECT_TIMEOUT_MS = 20_000
const TRANSCEIVER_IDLE_TIMEOUT_MS = 60_000

/** One remote device of one user: its link, at most one job that runs over it, and at most one delivery that comes in. */
export class Transceiver extends BaseStore {
  readonly id: string
  /** The other device belongs to the same user. */
  readonly internal: boolean
  readonly connection: Link
  connectionTimer: ReturnType<typeof setTimeout> | null
  idleTimer: ReturnType<typeof setTimeout> | null = null
  private lastFrameAt = 0
  /** When bytes of the job have left last. Answers don't count: whoever asks again and again would hold up all others. */
  lastSentAt = 0
  private isJobLeaving = false
  @observableRef accessor oSender: JobSender | null = null
  @observableRef accessor oReceiver: Receiver | null = null

  constructor(
    readonly deviceId: string,
    readonly userId: string,
    readonly _session: SessionStore,
    start: boolean,
  ) {
    super('Transceiver')
    this.id = getTransceiverId(deviceId, userId)
    this.internal = userId === _session.userId
    this.connection = Transceiver.createLink(this, _session, start)
    this.connectionTimer = setTimeout(this.destroy, TRANSCEIVER_CONNECT_TIMEOUT_MS)
    this.startIdleTimer()
    this.setupReactions(
      reaction(
        () => this.connection.cConnected,
        connected => (connected ? this.stopConnectionTimer() : this.destroy()),
      ),
    )
  }

  /** Tests put a link in memory in its place. */
  static createLink(owner: Transceiver, session: SessionStore, start: boolean): Link {
    return new Connection(owner, session, start)
  }

  private get jobs() {
    return this._session.jobsManagerStore
  }

  private stopConnectionTimer() {
    if (this.connectionTimer !== null) clearTimeout(this.connectionTimer)
    this.connectionTimer = null
  }

  /** The timer goes on running: a new one for each frame would cost more than the frame. */
  @bind startIdleTimer(frame?: string | Bytes) {
    if (frame ? !isAnswer(frame) : this.isJobLeaving) {
      this.lastSentAt = Date.now()
      this.isJobLeaving = !!frame
    }
    this.noteFrame()
  }

  private noteFrame() {
    this.lastFrameAt = Date.now()
    if (this.idleTimer === null && !this.destroyed) this.awaitSilence(TRANSCEIVER_IDLE_TIMEOUT_MS)
  }

  private awaitSilence(wait: number) {
    this.idleTimer = setTimeout(() => {
      const rest = this.lastFrameAt + TRANSCEIVER_IDLE_TIMEOUT_MS - Date.now()
      if (rest > 0 || this.isAtWork) this.awaitSilence(rest > 0 ? rest : TRANSCEIVER_IDLE_TIMEOUT_MS)
      else this.destroy()
    }, wait)
  }

  /** Whoever waits for an answer gives up by their own time; and a large study is checked for longer than a minute. */
  private get isAtWork(): boolean {
    return !!this.oSender?.requestStatus || !!this.oReceiver?.isAtWork
  }

  @bind @log('job') createSender(job: Job) {
    this.oSender?.stop()
    const Sender = SENDERS[job.type] as new (job: Job, transceiver: Transceiver, session: SessionStore) => JobSender
    if (!this.destroyed) this.setSender(new Sender(job, this, this._session))
  }

  /** The slot stays taken until the end is booked, so that no other job starts before. */
  private async endSender(book: (sender: JobSender) => Promise<void>) {
    const sender = this.oSender
    if (!sender) return
    sender.destroy()
    try {
      await book(sender)
    } catch (error) {
      console.error('The end of a job was not stored', sender.job, error)
    }
    if (this.oSender === sender) this.setSender(null)
  }

  @bind @log() stopSender() {
    this.oSender?.destroy()
    this.setSender(null)
  }

  @bind @log() timeoutSender() {
    this.oSender?.destroy()
    this.jobs.decreaseTargetQuality(this.id)
    this.setSender(null)
  }

  @bind @log() errorSender(): Promise<void> {
    return this.endSender(this.bookError)
  }

  @bind private async bookError({ job }: JobSender) {
    this.jobs.updateBusy(true)
    try {
      await this.jobs.executePostActions(this.jobs.failJob(job, JobFailReason.Error))
    } finally {
      this.jobs.updateBusy(false)
    }
  }

  @bind @log('partially') completeSender(partially: Partially = false): Promise<void> {
    return this.endSender(async ({ job, cQuality }) => {
      await this.jobs.finishJob(job, this.internal && this.deviceId, partially)
      this.jobs.updateTargetQuality(this.id, cQuality)
    })
  }

  @bind @log('reason') refuseSender(reason: RefusalReason): Promise<void> {
    return this.endSender(async sender => {
      if (reason === RefusalReason.NotStored && (await sender.hasChangedFile())) return this.bookError(sender)
      return this.jobs.ends.handleRefusal(sender.job, this.internal, reason)
    })
  }

  /** Whoever is at the other end may send anything at any moment: what doesn't fit has no effect. */
  @bind onConnectionMessage(data: string | ArrayBuffer) {
    if (this.destroyed) return
    this.noteFrame()
    // Sixty-four for each segment of a file: a promise costs more than taking one.
    if (typeof data !== 'string') return void this.oReceiver?.onMessage(data)
    const message = readPeerMessage(data)
    if (!message) return this.refuseUnreadable(data)
    // The other side notices by its time-outs that something failed here.
    this.route(message).catch(error => console.error(`${this._id}: a frame had no effect`, error))
  }

  /** Else a later version would offer again and again what only later versions know. */
  private refuseUnreadable(frame: string) {
    const comSessionId = findUnreadExchange(frame)
    if (!comSessionId) return
    if (this.oReceiver?.request.comSessionId === comSessionId) this.oReceiver.destroy()
    this.connection.sendMessage({ comSessionId, type: PeerMessageType.Refusal, reason: RefusalReason.TooNew })
  }

  private async route(message: PeerMessage): Promise<void> {
    const { type, comSessionId } = message
    switch (type) {
      case PeerMessageType.Confirm:
      case PeerMessageType.Refusal:
      case PeerMessageType.MessageResponse:
        if (comSessionId === this.oSender?.id) await this.oSender.validateResponseMessage(message)
        return
      case PeerMessageType.MessageRequest:
        this.oReceiver?.destroy()
        this.setReceiver(createReceiver(message, this))
        return
      case PeerMessageType.MessageStatus:
      case PeerMessageType.ContactBooks:
      case PeerMessageType.ComAccess:
        if (this.internal) await this.storeNews(message)
        return
      default:
        if (comSessionId === this.oReceiver?.request.comSessionId) await this.oReceiver.onMessage(message)
    }
  }

  /** Confirmed once it is stored; what can't be is sent again later, and holds up nothing else until then. */
  private async storeNews(news: OwnDeviceNews) {
    this.oReceiver?.destroy()
    this.jobs.updateReceiveLogs(`RECEIVE ${news.type === PeerMessageType.ContactBooks ? 'cb' : JSON.stringify(news)}`)
    const { comSessionId } = news
    try {
      await storeOwnDeviceNews(news, this._session, this.deviceId)
    } catch (error) {
      if (this._session.destroyed) return // whoever signs out meanwhile gets it the next time
      const reason = isDiskFull(error) ? RefusalReason.NoRoom : RefusalReason.NotStored
      this.jobs.updateReceiveLogs(`Refusal ${reason}`)
      this.connection.sendMessage({ comSessionId, type: PeerMessageType.Refusal, reason })
      throw error
    }
    this.jobs.updateReceiveLogs('Confirm')
    const isMore = news.type === PeerMessageType.MessageStatus && news.alsoRead
    this.connection.sendMessage({ comSessionId, type: PeerMessageType.Confirm, ...(isMore && { alsoRead: true }) })
  }

  @bind override destroy() {
    if (this.destroyed) return
    super.destroy()
    this.stopConnectionTimer()
    if (this.idleTimer !== null) clearTimeout(this.idleTimer)
    this.idleTimer = null
    this.connection.destroy()
    this.oReceiver?.destroy()
    if (this.oSender && !this.oSender.destroyed) {
      this.oSender.timeout(true)
      this.jobs.decreaseTargetQuality(this.id)
    }
    this.jobs.connectionsManager.removeTransceiver(this.id)
  }

  @actionBound @log() setSender(value: JobSender | null) {
    this.oSender = value
  }
  @actionBound @log() setReceiver(value: Receiver | null) {
    this.oReceiver = value
  }
}
