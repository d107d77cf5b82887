import { BaseStore } from 'src/core/base-store'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { TargetQuality } from './target-quality'

/** Jobs that wait to be announced by one push message. */
export type PendingPush =
  | { type: 'internal'; channelId: string; requesterUserId: string; targetDeviceId: string; jobsIds: string[] }
  | { type: 'external'; channelId: string; receiverUserId: string; targetDeviceId: string | null; jobsIds: string[] }

/** The jobs for one target: a receiver, or one of the user's own devices. */
export declare abstract class JobsChannel extends BaseStore {
  readonly id: string
  readonly jobs: ReadonlyMap<string, Job>
  readonly count: number
  readonly cBestJob: Job | null
  abstract readonly cTargetDeviceId: string | null
  abstract readonly cTargetUserId: string | null
  readonly cTargetQuality: TargetQuality | null
  constructor(debugName: string, id: string, session: SessionStore)
  registerJob(job: Job): void
  unregisterJob(id: string): void
  confirmPushes(jobsIds: readonly string[]): void
  unblockChannel(): void
}
