import { actionBound, computed, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, logAs } from 'src/core/base/decorators'
import type { RefusalReason } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'
import {
  getMeanQuality,
  getMeanSpeed,
  getPatience,
  getTargetQuality,
  MAX_QUALITY_CHECKPOINTS,
  QUALITY_TIMEOUTS,
  type QualityCheckpoint,
  rateTransfer,
} from './target-quality'

/** However long the line goes on carrying something. */
const MAX_WAIT_MS = 600_000

/** The messages of which a part is still on its way, and how many parts had come when the job looked for it. */
export type Partially = false | { messagesIds: readonly string[]; partsCount: number }

type Timer = ReturnType<typeof setTimeout>

type RequestStatus = {
  expectedResponseMessage: PeerMessageType
  timeout: Timer
  requestTime: number
  timeouts?: readonly number[]
  measureSpeedBytes?: number
}

/** Runs one job: sends its messages, waits for each answer, and ends once. */
export abstract class JobSender extends BaseStore {
  /** Goes with every message as `comSessionId`; answers carry it back. */
  readonly id: string = crypto.randomUUID()
  readonly initialQuality: number
  startTimestamp: number | null = null
  connectionTimeout: Timer | null = null
  requestStatus: RequestStatus | null = null
  private hasStarted = false

  @observableRef accessor oQualityCheckpoints: readonly QualityCheckpoint[]

  constructor(
    debugName: string,
    readonly job: Job,
    readonly _transceiver: Transceiver,
    readonly _session: SessionStore,
  ) {
    super(debugName)
    this.logLine(`SEND ${JSON.stringify(job)}`)
    this.initialQuality = getTargetQuality(_session.jobsManagerStore.oTargetsQuality, _transceiver.id).quality
    this.oQualityCheckpoints = [{ quality: this.initialQuality }]

    const { connection } = _transceiver
    this.setupReactions(
      reaction(
        () => connection.cConnected,
        connected => connected && this.begin(),
      ),
    )
    if (connection.cConnected) {
      this.logLine('Connected')
      this.connectionTimeout = setTimeout(this.begin) // the class built on this one is not complete yet
    } else {
      const wait = QUALITY_TIMEOUTS[this.initialQuality].connectionTimeout
      this.logLine(`Waiting connection ${wait}ms`)
      this.connectionTimeout = setTimeout(this.timeout, wait)
    }
  }

  /** Sends the first message and opens its request. */
  abstract start(): void | Promise<void>
  abstract handleResponseMessage(message: PeerMessage): void | Promise<void>

  /** Then it would be refused again and again. */
  async hasChangedFile(): Promise<boolean> {
    return false
  }

  @computed get cQuality(): number {
    return getMeanQuality(this.oQualityCheckpoints)
  }
  /** Milliseconds for each MiB; 0 while nothing was measured. */
  @computed get cSpeed(): number {
    return getMeanSpeed(this.oQualityCheckpoints)
  }

  @bind private begin() {
    if (this.hasStarted || this.destroyed) return
    this.hasStarted = true
    this.clearConnectionTimeout()
    void this.attempt(() => this.start())
  }

  /** A step that breaks off leaves no request open: without an end the sender would hold up all other jobs. */
  private async attempt(step: () => void | Promise<void>) {
    try {
      await step()
    } catch (error) {
      this.error(error instanceof Error ? error.message : String(error))
    }
  }

  /** Writes a line to the send log. */
  protected logLine(text: string) {
    this._session.jobsManagerStore.updateSendLogs(text)
  }

  /**
   * `duration` is the wait of the table; the real one has some patience on top. With `timeouts` and `measureSpeedBytes`
   * the answer rates the link.
   */
  @bind openRequestStatus(
    message: PeerMessageType,
    duration: number,
    timeouts?: readonly number[],
    measureSpeedBytes?: number,
  ) {
    if (this.destroyed) return
    clearTimeout(this.requestStatus?.timeout)
    const wait = getPatience(duration, Boolean(timeouts))
    const requestTime = Date.now()
    this.logLine(`Waiting "${message}" ${wait}ms`)
    this.requestStatus = {
      expectedResponseMessage: message,
      timeout: setTimeout(() => this.endWait(wait, requestTime), wait),
      requestTime,
      timeouts,
      measureSpeedBytes,
    }
  }

  /** Nobody answers what is still leaving: over a slow line that alone takes minutes. */
  private endWait(wait: number, requestTime: number) {
    const now = Date.now()
    const rest = this._transceiver.lastSentAt + wait - now
    if (this.requestStatus && rest > 0 && now - requestTime < MAX_WAIT_MS)
      this.requestStatus.timeout = setTimeout(() => this.endWait(wait, requestTime), rest)
    else this.timeout()
  }

  @bind async validateResponseMessage(message: PeerMessage): Promise<void> {
    if (message.type === PeerMessageType.Refusal) return this.refuse(message.reason)
    if (this.destroyed || this.requestStatus?.expectedResponseMessage !== message.type) {
      this.logLine(`Unexpected message: ${message.type}`)
      return
    }
    this.logLine(`${message.type} received`)
    this.closeRequestStatus()
    await this.attempt(() => this.handleResponseMessage(message))
  }

  @bind closeRequestStatus() {
    if (!this.requestStatus) return
    const { timeout, requestTime, timeouts, measureSpeedBytes } = this.requestStatus
    clearTimeout(timeout)
    this.requestStatus = null
    if (timeouts && measureSpeedBytes) {
      this.addCheckpoint(rateTransfer(Date.now() - requestTime, measureSpeedBytes, timeouts))
    }
  }

  @bind addCheckpoint(checkpoint: QualityCheckpoint) {
    this.setQualityCheckpoints([...this.oQualityCheckpoints, checkpoint].slice(-MAX_QUALITY_CHECKPOINTS))
  }

  /** The job stays as it is. */
  @bind stop() {
    if (this.destroyed) return
    this.logLine('Stop')
    this._transceiver.stopSender()
  }

  /** The job is over for its user: what the link still holds of it would arrive all the same. */
  @bind abort() {
    const isLeaving = !!this.requestStatus
    this.stop()
    if (isLeaving) this._transceiver.destroy()
  }

  /** The job fails. */
  @bind error(text: string) {
    if (this.destroyed) return
    this.logLine(`Error ${text}`)
    console.error(this.job, text)
    void this._transceiver.errorSender()
  }

  /** The other side doesn't take what it was offered: the job stays pending, and the link is as good as before. */
  private refuse(reason: RefusalReason) {
    if (this.destroyed || !this.requestStatus) return
    this.logLine(`Refused ${reason}`)
    void this._transceiver.refuseSender(reason)
  }

  /** The job stays pending and the target counts as worse. A transceiver that ends sees to that itself. */
  @bind timeout(byTransceiver = false) {
    if (this.destroyed) return
    this.logLine(`Timeout: ${byTransceiver ? 'TRANS' : (this.requestStatus?.expectedResponseMessage ?? '')}`)
    if (byTransceiver) this.destroy()
    else this._transceiver.timeoutSender()
  }

  /**
   * The job is done. `partially`: parts that are still on their way to this device were left out. What is missing here
   * for good is an `error` instead.
   */
  @bind complete(partially: Partially = false) {
    if (this.destroyed) return
    this.logLine(`Completed${partially ? ' partially' : ''}`)
    void this._transceiver.completeSender(partially)
  }

  @bind override destroy() {
    if (this.destroyed) return
    this.logLine('Destroy -----')
    super.destroy()
    this.clearConnectionTimeout()
    clearTimeout(this.requestStatus?.timeout)
    this.requestStatus = null
  }

  private clearConnectionTimeout() {
    if (this.connectionTimeout !== null) clearTimeout(this.connectionTimeout)
    this.connectionTimeout = null
  }

  @actionBound @logAs('setQuality', 'value') setQualityCheckpoints(value: readonly QualityCheckpoint[]) {
    this.oQualityCheckpoints = value
  }
}
