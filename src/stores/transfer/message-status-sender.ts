import type { JobType } from 'src/core/job-enums'
import { MessageType } from 'src/core/message-enums'
import type { Job } from 'src/storage/records'
import { getWireId } from '../communication/bound-ids'
import type { SessionStore } from '../session/session-store'
import { getDeliverStatuses } from './deliver-statuses'
import { NoticeSender } from './notice-sender'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'

type StatusesJob = Extract<Job, { type: JobType.SyncQmailStatusesToInternalDevice }>

/** Whether a message is read, and how far its delivery is. */
export class MessageStatusSender extends NoticeSender {
  declare readonly job: StatusesJob
  protected readonly noticeName = 'status'

  constructor(job: StatusesJob, transceiver: Transceiver, session: SessionStore) {
    super('MessageStatusSender', job, transceiver, session)
  }

  protected async readNotice(): Promise<PeerMessage | null> {
    const { messageId } = this.job
    const { Message, MessageReceiver } = this._session.db
    const notice = {
      comSessionId: this.id,
      type: PeerMessageType.MessageStatus as const,
      messageId: getWireId(messageId),
      senderId: this._session.userId,
    }
    const [message, receivers] = await Promise.all([
      Message.read.single(messageId),
      MessageReceiver.read.byMessageId(messageId),
    ])
    if (!message || message.type === MessageType.Deleted) {
      const { records } = this._session.communicationStore
      const author = await records.readDeletedAuthor(messageId)
      // Whoever deletes a message has seen it. An own one this device delivers to nobody any more.
      if (author === this._session.userId) return { ...notice, readStatus: true, deliverStatuses: {} }
      if (author) return { ...notice, senderId: author, readStatus: true }
    }
    if (!message) {
      this.error(`Message ${messageId} not found in DB.`)
      return null
    }
    // Whoever isn't named to the device that has left the delivery to this one is its own affair again.
    const { delegations } = this._session.jobsManagerStore
    const returned = delegations.listReturned(messageId, this._transceiver.deviceId)
    const named = receivers.filter(({ contactId }) => !contactId || !returned.has(contactId))
    return {
      ...notice,
      senderId: message.senderId ?? this._session.userId,
      readStatus: message.read,
      // Another user's message is delivered by that user.
      deliverStatuses: message.senderId ? undefined : getDeliverStatuses(named),
    }
  }
}
