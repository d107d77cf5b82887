/*
 * Ties each job type to the class that sends it, and builds the object that answers a request
 * coming the other way. `SENDERS` is a mapped type over `JobType`, so a job type without an entry
 * doesn't compile; two of them share `MessageSender`. `createReceiver` hands the new receiver the
 * session of the transceiver that it answers through.
 */
import { JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { JobSender } from './job-sender'
import type { SessionStore } from '../session/session-store'
import { ComStatusSenderStore } from './com-status-sender'
import { ContactBooksSender } from './contact-books-sender'
import { MessageReceiver } from './message-receiver'
import { MessageSender } from './message-sender'
import { MessageStatusSender } from './message-status-sender'
import type { PeerMessage, PeerMessageOf, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'

/** The answering side of one delivery. */
export type Receiver = {
  readonly request: PeerMessageOf<PeerMessageType.MessageRequest>
  /** Something that has come is being stored or checked. */
  readonly isAtWork: boolean
  /**
   * May return a promise: storing can go on after the call has returned.
   */
  onMessage(message: PeerMessage | ArrayBuffer): void | Promise<void>
  destroy(): void
}

/**
 * `Extract` narrows the job to the record of type `T`, so each class is checked against its own
 * key.
 */
type SenderClass<T extends JobType> = new (
  job: Extract<Job, { type: T }>,
  transceiver: Transceiver,
  session: SessionStore,
) => JobSender

/** What runs a job, by its type. */
export const SENDERS: { [T in JobType]: SenderClass<T> } = {
  [JobType.DeliverQmailToExternalUser]: MessageSender,
  [JobType.SyncQmailToInternalDevice]: MessageSender,
  [JobType.SyncQmailStatusesToInternalDevice]: MessageStatusSender,
  [JobType.SyncContactBooksToInternalDevice]: ContactBooksSender,
  [JobType.SyncComAccessStatus]: ComStatusSenderStore,
}

/** What answers a request for a delivery. */
export const createReceiver = (request: Receiver['request'], transceiver: Transceiver): Receiver =>
  new MessageReceiver(request, transceiver, transceiver._session)
