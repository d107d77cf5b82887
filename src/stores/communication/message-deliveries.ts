import { makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { JobType } from 'src/core/job-enums'
import { DeliverStatus } from 'src/core/message-enums'
import type { ConnectionType } from 'src/core/record-enums'
import type { SessionStore } from '../session/session-store'
import type { DeliverStatusesMap } from '../transfer/peer-messages'

/** What has become of a message on its way to each receiver. */
export class MessageDeliveries {
  readonly _id = makeTraceId('MessageDeliveries')

  constructor(private readonly session: Pick<SessionStore, 'db' | 'userId' | 'chatStore' | 'jobsManagerStore'>) {}

  /** Whether everybody whom another own device still wants to reach is known here. */
  @bind async canDeliver(messageId: string, statuses: DeliverStatusesMap = {}): Promise<boolean> {
    const known = new Set([
      this.session.userId,
      ...(await this.session.db.MessageReceiver.read.contactsIdsByMessageId(messageId)),
    ])
    const isMail = (id: string) => id.includes('@')
    return Object.entries(statuses).every(([id, status]) => typeof status === 'number' || isMail(id) || known.has(id))
  }

  /** An own device that doesn't know a receiver doesn't deliver to that person, whatever it was asked to do. */
  async takeBackDeliveries(messageId: string, statuses: DeliverStatusesMap): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    const unknown = receivers.filter(({ contactId }) => contactId && !Object.hasOwn(statuses, contactId))
    if (!unknown.length) return
    const running = this.session.jobsManagerStore.connectionsManager.cSender?.job
    if (running?.type === JobType.DeliverQmailToExternalUser && running.messageId === messageId) {
      throw new Error(`Message ${messageId} may just be handed over`) // unconfirmed, this comes again
    }
    const ids = unknown.flatMap(({ contactId, deliverStatus }) =>
      contactId && deliverStatus === DeliverStatus.Delegated ? contactId : [],
    )
    await this.session.jobsManagerStore.savePendingJobs(this.session.jobsManagerStore.getSendJobs(messageId, ids))
    await Promise.all(ids.map(id => this.setDeliverStatus(messageId, id, null)))
  }

  @bind @log('messageId', 'deliverStatuses') async updateMessageReceiversStatuses(
    messageId: string,
    deliverStatuses: DeliverStatusesMap,
  ): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    const isFailed = (receiverId: string) =>
      receivers.some(
        ({ contactId, email, deliverStatus }) =>
          (contactId || email) === receiverId && deliverStatus === DeliverStatus.Failed,
      )
    await Promise.all(
      Object.entries(deliverStatuses).map(async ([receiverId, status]) => {
        if (typeof status === 'number') await this.updateMessageReceiverDeliverTime(messageId, receiverId, status)
        else if (status === false) await this.setDeliverStatus(messageId, receiverId, DeliverStatus.Failed)
        else if (isFailed(receiverId)) await this.setDeliverStatus(messageId, receiverId, null) // it is tried again
      }),
    )
  }

  private async setDeliverStatus(messageId: string, receiverId: string, deliverStatus: DeliverStatus | null) {
    await this.session.db.MessageReceiver.update.status(messageId, receiverId, deliverStatus)
    this.session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, { deliverStatus })
  }

  @bind @log('messageId') async updateMessageReceiversDelegated(messageId: string): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    const waiting = receivers.flatMap(({ contactId, deliverTime }) => (!deliverTime && contactId) || [])
    await Promise.all(waiting.map(id => this.setDeliverStatus(messageId, id, DeliverStatus.Delegated)))
  }

  @bind
  @log('messageId', 'receiverId', 'time')
  async updateMessageReceiverDeliverTime(messageId: string, receiverId: string, deliverTime: number): Promise<void> {
    await this.session.db.MessageReceiver.update.deliverTime(messageId, receiverId, deliverTime)
    const fields = { deliverTime, deliverStatus: null }
    this.session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, fields)
  }

  /** Several runs may have been needed: what they took adds up. */
  @bind
  @log('messageId', 'receiverId', 'connectionType', 'duration')
  async updateMessageReceiverDeliverDuration(
    messageId: string,
    receiverId: string,
    connectionType: ConnectionType | null,
    duration: number,
  ): Promise<void> {
    const { read, update } = this.session.db.MessageReceiver
    const total = (await read.duration(messageId, receiverId)) + duration
    await update.connectionTypeAndDuration(messageId, receiverId, connectionType, total)
    const fields = { connectionType, duration: total }
    this.session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, fields)
  }
}
