import { DEFAULT_PRIORITY, JOB_TYPE_PRIORITIES, JobType } from 'src/core/records/job-enums'
import { isGuestId, isUserId } from 'src/core/accounts/user-id'
import type { Job } from 'src/storage/records'
import type { TargetQuality } from '../transfer/target-quality'

type JobOf<T extends JobType> = Extract<Job, { type: T }>
export type Delivery = JobOf<JobType.DeliverQmailToExternalUser>

export const isDelivery = (job: Job): job is Delivery => job.type === JobType.DeliverQmailToExternalUser
/** For an own device: what has become of a message. */
export const NEWS = JobType.SyncQmailStatusesToInternalDevice
export const isNews = ({ type }: Job) => type === NEWS
export const isJobInternal = (job: Job) => !isDelivery(job)

/** Jobs wait by receiver, or by own device. */
export const getChannelId = (job: Job) => (isDelivery(job) ? job.receiverId : job.deviceId)
/** What is no account's id is a device's. */
export const isInternalChannel = (id: string) => !isUserId(id) && !isGuestId(id)

const getTypePriority = (job: Job) => ('isUrgent' in job && job.isUrgent ? -1 : JOB_TYPE_PRIORITIES[job.type])

/** Below 0: `a` runs first. The qualities count between the best jobs of two channels only. */
export function compareJobs(a: Job, b: Job, qualityA?: TargetQuality | null, qualityB?: TargetQuality | null): number {
  return (
    getTypePriority(a) - getTypePriority(b) ||
    (a.priority ?? DEFAULT_PRIORITY) - (b.priority ?? DEFAULT_PRIORITY) ||
    (qualityA && qualityB ? qualityA.quality - qualityB.quality : 0) ||
    a.createdAt - b.createdAt
  )
}

/** Milliseconds; the external pair is for deliveries. */
type JobPeriods = {
  oExternalJobTimeout: number
  oInternalJobTimeout: number
  oExternalJobAutodeletion: number
  oInternalJobAutodeletion: number
}

export const isJobExpired = (job: Job, now: number, periods: JobPeriods) =>
  now >= job.createdAt + (isDelivery(job) ? periods.oExternalJobTimeout : periods.oInternalJobTimeout)

export const isJobAutodelete = (job: Job, now: number, periods: JobPeriods) =>
  isJobExpired(
    job,
    now - (isDelivery(job) ? periods.oExternalJobAutodeletion : periods.oInternalJobAutodeletion),
    periods,
  )

export type JobsById = ReadonlyMap<string, Job>

/** Jobs in groups; a group leaves with its last job. */
export class JobGroups extends Map<string, Map<string, Job>> {
  put(key: string, job: Job) {
    const group = this.get(key)
    if (group) group.set(job.id, job)
    else this.set(key, new Map([[job.id, job]]))
  }

  /** False when it isn't there. */
  take(key: string, id: string): boolean {
    const group = this.get(key)
    if (!group?.delete(id)) return false
    if (!group.size) this.delete(key)
    return true
  }

  list(key: string): Job[] {
    return [...(this.get(key)?.values() ?? [])]
  }
}
