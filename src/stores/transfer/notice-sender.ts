import { QUALITY_TIMEOUTS } from './target-quality'
import { JobSender } from './job-sender'
import { type PeerMessage, PeerMessageType } from './peer-messages'

/** Tells one of the user's other devices something in one message, and is done with its confirmation. */
export abstract class NoticeSender extends JobSender {
  /** Null when there is nothing to send after all; then the sender has ended. */
  protected abstract readNotice(): PeerMessage | null | Promise<PeerMessage | null>
  /** For the send log. */
  protected abstract readonly noticeName: string

  async start() {
    this.logLine(`Start ${this.initialQuality}`)
    const notice = await this.readNotice()
    if (!notice || this.destroyed) return
    this.logLine(`Send ${this.noticeName}`)
    this._transceiver.connection.sendMessage(notice)
    this.openRequestStatus(PeerMessageType.Confirm, QUALITY_TIMEOUTS[this.initialQuality].pingTimeout)
  }

  handleResponseMessage(_message: PeerMessage): void | Promise<void> {
    this.complete()
  }
}
