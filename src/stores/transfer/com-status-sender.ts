/*
 * Fills in what NoticeSender leaves open for an access job: a notice name, and a message that
 * pairs the job's contactId with the sender's own id as comSessionId.
 */
import type { JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { NoticeSender } from './notice-sender'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'

type AccessJob = Extract<Job, { type: JobType.SyncComAccessStatus }>

/** A contact was granted communication. */
export class ComStatusSenderStore extends NoticeSender {
  /**
   * Only narrows the inherited type. Without declare, a class field could be initialised after
   * super() and replace the job with undefined.
   */
  declare readonly job: AccessJob
  protected readonly noticeName = 'com access'

  constructor(job: AccessJob, transceiver: Transceiver, session: SessionStore) {
    super('ComStatusSenderStore', job, transceiver, session)
  }

  protected readNotice(): PeerMessage {
    return { comSessionId: this.id, type: PeerMessageType.ComAccess, contactId: this.job.contactId }
  }
}
