import type { JobType } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import { getWireId } from '../communication/bound-ids'
import type { SessionStore } from '../session/session-store'
import { getDeliverStatuses } from './deliver-statuses'
import { NoticeSender } from './notice-sender'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'

type StatusesJob = Extract<Job, { type: JobType.SyncQmailStatusesToInternalDevice }>

/** So many fit into one frame. */
const MARKS_PER_NOTICE = 250
/** To a device that has to hear of each message by itself. Then others have their turn. */
const NOTICES_PER_TURN = 100

/** A message that is read: its id here, and what other devices call it. */
type ReadMark = { id: string; messageId: string; senderId: string }

/** Whether a message is read, and how far its delivery is; or which of many are read. */
export class MessageStatusSender extends NoticeSender {
  declare readonly job: StatusesJob
  protected readonly noticeName = 'status'

  constructor(job: StatusesJob, transceiver: Transceiver, session: SessionStore) {
    super('MessageStatusSender', job, transceiver, session)
  }

  protected readNotice(): Promise<PeerMessage | null> {
    return this.job.readIds ? this.readMarks(this.job.readIds) : this.readStatuses()
  }

  /** Looked up, and still to be told. */
  private marks: readonly ReadMark[] = []
  private lookedUp = 0
  private notices = 0
  /** An earlier version runs there, which takes one at a time. */
  private takesSingles = false

  private async readMarks(ids: readonly string[]): Promise<PeerMessage | null> {
    while (!this.marks.length && this.lookedUp < ids.length) {
      const group = ids.slice(this.lookedUp, this.lookedUp + MARKS_PER_NOTICE)
      this.lookedUp += group.length
      this.marks = await this.lookUp(group)
    }
    const [first, ...others] = this.marks
    if (!first) {
      this.complete()
      return null
    }
    this.notices++
    const { messageId, senderId } = first
    const notice = { comSessionId: this.id, type: PeerMessageType.MessageStatus as const, messageId, senderId }
    if (this.takesSingles || !others.length) return { ...notice, readStatus: true }
    const alsoRead: Record<string, string[]> = {}
    for (const mark of others) (alsoRead[mark.senderId] ??= []).push(mark.messageId)
    return { ...notice, readStatus: true, alsoRead }
  }

  /** One that is unread again has a job of its own. Whoever deletes a message has seen it. */
  private async lookUp(ids: readonly string[]): Promise<ReadMark[]> {
    const { db, userId, communicationStore } = this._session
    const authors = await db.Message.read.authorsIds(ids, true)
    const marks = ids.map(async id => {
      const isThere = authors.has(id)
      const senderId = isThere ? (authors.get(id) ?? userId) : await communicationStore.records.readDeletedAuthor(id)
      return senderId ? { id, messageId: getWireId(id), senderId } : []
    })
    return (await Promise.all(marks)).flat()
  }

  override handleResponseMessage(message: PeerMessage) {
    const { readIds } = this.job
    if (!readIds) return this.complete()
    const hasAll = message.type === PeerMessageType.Confirm && message.alsoRead
    this.takesSingles ||= this.marks.length > 1 && !hasAll
    this.marks = hasAll ? [] : this.marks.slice(1)
    const isTurnOver = this.takesSingles && this.notices % NOTICES_PER_TURN === 0
    return isTurnOver && this._session.jobsManagerStore.isOvertaken(this.job) ? this.leaveRest(readIds) : this.start()
  }

  /** To another job: this one would begin anew. */
  private async leaveRest(ids: readonly string[]) {
    const readIds = [...this.marks.map(({ id }) => id), ...ids.slice(this.lookedUp)]
    if (readIds.length) {
      const rest = { ...this.job, id: crypto.randomUUID(), messageId: readIds[0], readIds }
      await this._session.jobsManagerStore.savePendingJobs([rest])
    }
    this.complete()
  }

  private async readStatuses(): Promise<PeerMessage | null> {
    const { messageId, ended } = this.job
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
      if (author === this._session.userId) return { ...notice, readStatus: true, deliverStatuses: ended ?? {} }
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
      deliverStatuses: message.senderId ? undefined : { ...ended, ...getDeliverStatuses(named) },
    }
  }
}
