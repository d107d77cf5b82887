import { OsName } from 'src/core/device/device-facts'
import { JobType, RefusalReason } from 'src/core/records/job-enums'
import type { Device, Job } from 'src/storage/records'
import { compareJobs, isDelivery } from './job-rules'

/** Where jobs go at the moment. */
export type Target = { deviceId: string; userId: string }

export enum Hindrance {
  Offline = 'Offline',
  /** The receiver wants to be asked first, or one of the two has blocked the other. */
  Refused = 'Refused',
  /** The target rests after time-outs. */
  Silent = 'Silent',
  /** The target's disk is full. */
  NoRoom = 'NoRoom',
  NotStored = 'NotStored',
  /** The target needs a newer version of the app. */
  TooNew = 'TooNew',
  /** A part of the message is still on its way to this device. */
  Incomplete = 'Incomplete',
  /** Another own device delivers it. */
  Delegated = 'Delegated',
}

export const REFUSAL_HINDRANCES: Record<RefusalReason, Hindrance> = {
  [RefusalReason.NoRoom]: Hindrance.NoRoom,
  [RefusalReason.Deleted]: Hindrance.NotStored,
  [RefusalReason.NotStored]: Hindrance.NotStored,
  [RefusalReason.TooNew]: Hindrance.TooNew,
}

/** Undefined: not yet known. False: known by nobody while the connection to the server is lost. */
export type ActiveDevice = string | null | false | undefined

type Receiver = { receiverId: string; comStatus?: boolean; activeDeviceId: ActiveDevice }

/** An own device that delivers for the others comes first; it knows itself when the receiver can be reached. */
export function getDeliveryTarget(ownId: string, transmitDeviceId: string | null, receiver: Receiver): Target | null {
  if (transmitDeviceId) return { deviceId: transmitDeviceId, userId: ownId }
  const { receiverId, comStatus, activeDeviceId } = receiver
  return comStatus && activeDeviceId ? { deviceId: activeDeviceId, userId: receiverId } : null
}

const ACTIVE_DEVICE_JSON_PREFIX = 'EX_'

/** An exchange server's id comes in an envelope; one that can't be opened leaves the receiver without a device. */
export function readActiveDevice(value: string | null | false): string | null | false {
  if (!value || !value.startsWith(ACTIVE_DEVICE_JSON_PREFIX)) return value
  try {
    const { deviceId } = JSON.parse(value.slice(ACTIVE_DEVICE_JSON_PREFIX.length))
    return typeof deviceId === 'string' && deviceId ? deviceId : null
  } catch {
    return null
  }
}

export const supportsPushes = (device: Device | undefined) =>
  Boolean(device && !device.browserName && [OsName.Android, OsName.Ios].includes(device.os))

/** A push can wake up a device only for messages that it doesn't have. */
export const wantsPush = (job: Job) =>
  !job.sentPush &&
  (job.type === JobType.DeliverQmailToExternalUser ||
    (job.type === JobType.SyncQmailToInternalDevice && Boolean(job.senderId)))

/** What the session is doing: the job that is being sent, and the one that could start. */
export type Activity = { runningJob: Job | null; bestJob: Job | null }

/** Who is away is told once nothing else is left to do; who is there, while its message is on the way. */
export function isPushDue(
  isAway: boolean,
  isReachable: boolean,
  { runningJob, bestJob }: Activity,
  channelId: string,
): boolean {
  if (isAway) return !runningJob && !bestJob
  if (!isReachable || !runningJob) return false
  return runningJob.type === JobType.DeliverQmailToExternalUser
    ? runningJob.receiverId === channelId
    : runningJob.type === JobType.SyncQmailToInternalDevice && runningJob.deviceId === channelId
}

/** Of equal jobs the first one stays. */
export function findBestJob(jobs: Iterable<Job>): Job | null {
  let best: Job | null = null
  for (const job of jobs) if (!best || compareJobs(best, job) > 0) best = job
  return best
}

/** What a delivery waits for that its receiver has no part in. */
export function getOwnHindrance(job: Job): Hindrance | null {
  if (!isDelivery(job)) return null
  // The receiver has what there is; the rest follows when it has come here.
  return job.takenBy ? Hindrance.Delegated : job.lacks ? Hindrance.Incomplete : null
}

/** Those that don't rest, for each way that jobs of one channel go; the next one comes last. */
export function sortJobs(jobs: readonly Job[], isDirect: (job: Job) => boolean): Job[][] {
  const awake = jobs.filter(job => !job.refused?.until && !getOwnHindrance(job))
  return [awake.filter(isDirect), awake.filter(job => !isDirect(job))].map(way => way.sort(compareJobs).reverse())
}
