import { BaseStore } from 'src/core/base-store'
import type { JobFailReason, JobType } from 'src/core/job-enums'
import type { DeliverStatus } from 'src/core/message-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { ConnectionsManager } from '../transfer/connections-manager'
import type { FromDevice } from '../transfer/peer-messages'
import type { JobsChannel, PendingPush } from './jobs-channel'
import type { TargetQuality } from './target-quality'

/** What the end of a job still asks for in the databases. */
export type JobPostActions = {
  statusesUpdates: { messageId: string; receiverId: string; status: DeliverStatus.Failed | null }[]
  createJobs: Job[]
  deleteJobs: string[]
}

/** A job that a question of the jobs panel is about. */
export type JobRequest = { channelId: string; jobId: string }

type JobsById = ReadonlyMap<string, Job>
type SyncJobType = JobType.SyncQmailToInternalDevice | JobType.SyncQmailStatusesToInternalDevice

export declare class JobsManagerStore extends BaseStore {
  readonly connectionsManager: ConnectionsManager
  readonly pendingChannels: ReadonlyMap<string, JobsChannel>
  readonly failedChannels: ReadonlyMap<string, JobsById>
  readonly messageIndex: ReadonlyMap<string, JobsById>
  oBusy: number
  oTargetsQuality: ReadonlyMap<string, TargetQuality>
  oRequestDeleteAllPendingJobs: boolean
  oRequestDeleteAllFailedJobs: boolean
  oRequestDeleteChannelPendingJobs: string | null
  oRequestDeleteChannelFailedJobs: string | null
  oRequestChangeJobPriority: JobRequest | null
  oRequestDeleteJob: JobRequest | null
  oSendLogs: readonly string[]
  oReceiveLogs: readonly string[]
  readonly cBusy: boolean
  readonly cBestJob: Job | null
  readonly cPendingJobsCount: number
  readonly cFailedJobsCount: { total: number; external: number }
  readonly cChangeJobPriority: Job | null
  readonly cDeleteJob: Job | null
  constructor(session: SessionStore)
  initializeFromDb(): Promise<void>

  getSendJobs(messageId: string, receiversIds: readonly string[], originDeviceId?: string): Job[]
  getSyncJobs(
    jobType: SyncJobType,
    messageId: string,
    senderId?: string,
    excludeDeviceIds?: readonly string[],
    originDeviceId?: string,
  ): Job[]
  getComAccessJobs(contactId: string): Job[]
  getSyncContactBooksJobs(deviceIds: readonly string[]): Job[]
  savePendingJobs(jobs: readonly Job[]): Promise<void>
  createJobsForDelegatedMessage(fromDeviceId: string, messageId: string): Promise<void>
  createJobsForReceivedMessagePart(messageId: string, fromDevice: FromDevice): Promise<void>

  finishJob(job: Job, internalConnection: boolean, partially?: boolean): Promise<void>
  failJob(job: Job, reason: JobFailReason): JobPostActions
  recreateFailedJob(job: Job): JobPostActions
  deleteJob(job: Job, keepReceiverStatus?: boolean): JobPostActions
  executePostActions(postActions: JobPostActions): Promise<void>
  changePendingJobPriority(job: Job, priority: number): Promise<void>

  failAllJobs(): void
  deleteAllPendingJobs(): void
  deleteChannelPendingJobs(channelId: string): void
  deleteAllFailedJobs(): void
  deleteChannelFailedJobs(channelId: string): void
  recreateAllFailedJobs(): void
  recreateChannelFailedJobs(channelId: string): void
  deleteMessageJobs(messageId: string): void
  deleteMessageReceiverJobs(messageId: string, receiverId: string): void

  registerPendingJob(job: Job): void
  unregisterPendingJob(job: Job): void
  destroyPendingChannel(id: string): void
  registerIndex(job: Job): void
  unregisterIndex(job: Job): void
  addPendingExternalChannel(id: string): void
  removePendingExternalChannel(id: string): void
  updateBusy(busy: boolean): void
  queuePush(entry: PendingPush): void
  debouncedTriggerPushes(): void
  updateSendLogs(line: string): void
  updateReceiveLogs(line: string): void

  updateTargetQuality(id: string, quality: number): void
  decreaseTargetQuality(id: string): void
  unblockChannel(id: string): void

  setRequestDeleteAllPendingJobs(value: boolean): void
  setRequestDeleteAllFailedJobs(value: boolean): void
  setRequestDeleteChannelPendingJobs(value: string | null): void
  setRequestDeleteChannelFailedJobs(value: string | null): void
  setRequestChangeJobPriority(value: JobRequest | null): void
  setRequestDeleteJob(value: JobRequest | null): void

  static getChannelId(job: Job): string
  static isJobInternal(job: Job): boolean
  static isInternalChannel(id: string): boolean
  static compareJobs(a: Job, b: Job, qualityA?: TargetQuality | null, qualityB?: TargetQuality | null): number
}
