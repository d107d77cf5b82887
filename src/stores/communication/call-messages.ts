/*
 * Turns a call that has ended into a stored chat message. One server time stamps the chat entry
 * and goes into the message. The message is saved with its chat and receiver first, and then the
 * jobs that sync it to the user's other devices are queued.
 */
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { JobType } from 'src/core/records/job-enums'
import { ListType } from 'src/core/records/record-enums'
import { buildLastEvent } from 'src/storage/last-event'
import type { CallHistory } from 'src/storage/records'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import { makeCallMessage } from './call-message'
import type { MessageRecords } from './message-records'

/** Each call that has ended stands in the chat as a message. */
export class CallMessages {
  readonly _id = makeTraceId('CallMessages')

  constructor(
    private readonly session: Pick<SessionStore, '_root' | 'userId' | 'jobsManagerStore'>,
    private readonly records: MessageRecords,
  ) {}

  /** `remoteSenderId` is absent for the user's own call. */
  @bind
  @log('callId', 'remoteSenderId', 'receiverId')
  async createCallMessage(
    callId: string,
    remoteSenderId: string | undefined,
    receiverId: string,
    historyData: CallHistory,
    declined: boolean,
    merged: boolean,
    messageId?: string,
  ): Promise<void> {
    const now = getServerTime(this.session)
    const call = { callId, remoteSenderId, receiverId, historyData, declined, merged, messageId }
    const message = makeCallMessage(call, this.session.userId, now, Date.now())
    // The chat belongs to the other side: a call from ben to me has remoteSenderId ben, so the
    // chat is ben; my own call to ben has none, so receiverId gives ben again.
    const chat = { contactId: remoteSenderId ?? receiverId, updatedAt: now, lastEvent: buildLastEvent(message) }
    const receiver = { messageId: message.id, contactId: receiverId, listType: ListType.To }
    await this.records.saveMessage(message, [chat], [receiver], [])
    const { getSyncJobs, savePendingJobs } = this.session.jobsManagerStore
    // The job carries only the message id, so the message has to be stored before the job is.
    await savePendingJobs(getSyncJobs(JobType.SyncQmailToInternalDevice, message.id))
  }
}
