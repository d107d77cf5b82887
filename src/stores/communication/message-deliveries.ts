import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { ConnectionType } from 'src/core/records/record-enums'
import type { ReceiverChange } from 'src/storage/main/message-receiver'
import { isDelivery } from '../jobs/job-rules'
import type { SessionStore } from '../session/session-store'
import { type DeliverStatusesMap, UNKNOWN_TIME } from '../transfer/peer-messages'

/** What has become of a message on its way to each receiver. */
export class MessageDeliveries {
  readonly _id = makeTraceId('MessageDeliveries')

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'userId' | 'chatStore' | 'jobsManagerStore'>,
    /** Answers whether a mail was still waiting here, which now never leaves. */
    private readonly stopMail: (messageId: string) => boolean,
  ) {}

  /** Whether everybody whom another own device still wants to reach is known here. */
  @bind async canDeliver(messageId: string, statuses: DeliverStatusesMap = {}): Promise<boolean> {
    const known = new Set([
      this.session.userId,
      ...(await this.session.db.MessageReceiver.read.contactsIdsByMessageId(messageId)),
    ])
    const isMail = (id: string) => id.includes('@')
    return Object.entries(statuses).every(([id, status]) => typeof status === 'number' || isMail(id) || known.has(id))
  }

  /** An own device that doesn't know a receiver doesn't deliver to that person, whatever was agreed on. */
  async handleUnknownReceivers(messageId: string, statuses: DeliverStatusesMap, deviceId: string): Promise<void> {
    const { jobsManagerStore } = this.session
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    const unknown = receivers.flatMap(receiver =>
      receiver.contactId && !receiver.deliverTime && !Object.hasOwn(statuses, receiver.contactId) ? receiver : [],
    )
    if (!unknown.length) return
    const running = jobsManagerStore.connectionsManager.cSender?.job
    if (running && isDelivery(running) && running.messageId === messageId && running.deviceId !== deviceId) {
      throw new Error(`Message ${messageId} may just be handed over`) // unconfirmed, this comes again
    }
    const ids = unknown.map(({ contactId }) => contactId!)
    const givenUp = await jobsManagerStore.delegations.handleUnknown(messageId, ids, deviceId)
    await this.change(
      messageId,
      givenUp.map(receiverId => ({ receiverId, deliverStatus: DeliverStatus.Failed })),
    )
    // Earlier versions have handed it over without keeping a job.
    const left = unknown.filter(
      ({ contactId, deliverStatus }) =>
        deliverStatus === DeliverStatus.Delegated &&
        !jobsManagerStore.messageReceiverIndex.has(`${messageId}-${contactId}`),
    )
    const leftIds = left.map(({ contactId }) => contactId!)
    await jobsManagerStore.savePendingJobs(jobsManagerStore.getSendJobs(messageId, leftIds))
    await this.change(
      messageId,
      leftIds.map(receiverId => ({ receiverId, deliverStatus: null })),
    )
  }

  /** Writes what is new only: a message may have thousands of receivers, of whom an own device tells one by one. */
  @bind @log('messageId', 'deliverStatuses') async updateMessageReceiversStatuses(
    messageId: string,
    deliverStatuses: DeliverStatusesMap,
    fromDeviceId = '',
  ): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    // Where it was deleted, nobody knows whether its mail has left.
    const isStopped = Object.values(deliverStatuses).includes(UNKNOWN_TIME) && this.stopMail(messageId)
    const changes = receivers.flatMap((receiver): ReceiverChange | [] => {
      const receiverId = receiver.contactId || receiver.email || ''
      const status = Object.hasOwn(deliverStatuses, receiverId) ? deliverStatuses[receiverId] : undefined
      const { deliverTime, deliverStatus } = receiver
      if (status === UNKNOWN_TIME)
        return deliverTime || deliverStatus
          ? []
          : { receiverId, deliverStatus: isStopped ? DeliverStatus.Failed : DeliverStatus.Unknown }
      if (typeof status === 'number') {
        return deliverTime && deliverTime <= status ? [] : { receiverId, deliverStatus: null, deliverTime: status }
      }
      if (status === undefined || deliverTime || (status === false) === (deliverStatus === DeliverStatus.Failed))
        return []
      if (status === false) return { receiverId, deliverStatus: DeliverStatus.Failed }
      // It is tried again; a mail never is.
      return receiver.email ? [] : { receiverId, deliverStatus: null }
    })
    await this.change(messageId, changes)
    // Nobody is left to be reached here who has the message, or was given up.
    const ended = Object.keys(deliverStatuses).filter(id => deliverStatuses[id] !== null)
    this.session.jobsManagerStore.delegations.handleEnds(messageId, ended, fromDeviceId)
  }

  private async change(messageId: string, changes: readonly ReceiverChange[]) {
    if (!changes.length) return
    await this.session.db.MessageReceiver.update.several(messageId, changes)
    for (const { receiverId, ...fields } of changes) {
      this.session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, fields)
    }
  }

  @bind @log('messageId') async updateMessageReceiversDelegated(messageId: string): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    // On whom the user has given up is not delivered to there either.
    const waiting = receivers.filter(
      ({ contactId, deliverTime, deliverStatus }) =>
        contactId && !deliverTime && deliverStatus !== DeliverStatus.Failed,
    )
    await this.change(
      messageId,
      waiting.map(({ contactId }) => ({ receiverId: contactId!, deliverStatus: DeliverStatus.Delegated })),
    )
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
