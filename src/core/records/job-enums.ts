import type { TextKey } from '../language/i18n'
export enum JobType {
  DeliverQmailToExternalUser = 'DeliverQmailToExternalUser',
  SyncQmailToInternalDevice = 'SyncQmailToInternalDevice',
  SyncQmailStatusesToInternalDevice = 'SyncQmailStatusesToInternalDevice',
  SyncContactBooksToInternalDevice = 'SyncContactBooksToInternalDevice',
  SyncComAccessStatus = 'SyncComAccessStatus',
}

/** A lower priority runs first. */
export const JOB_TYPE_PRIORITIES: Readonly<Record<JobType, number>> = {
  [JobType.SyncComAccessStatus]: 0,
  [JobType.SyncContactBooksToInternalDevice]: 1,
  [JobType.DeliverQmailToExternalUser]: 2,
  [JobType.SyncQmailToInternalDevice]: 3,
  [JobType.SyncQmailStatusesToInternalDevice]: 4,
}

/** Of a job without a priority of its own, which runs from 1 (first) to 9. */
export const DEFAULT_PRIORITY = 5

/** The tabs of the jobs panel. */
export enum JobListKind {
  Pending = 'Pending',
  Failed = 'Failed',
  Notifications = 'Notifications',
}

export const JOB_LISTS = {
  [JobListKind.Pending]: { icon: 'mailTo', title: 'content.descriptions.pending_tasks' },
  [JobListKind.Failed]: { icon: 'elExpiredJobs', title: 'content.descriptions.failed_tasks' },
  [JobListKind.Notifications]: { icon: 'warning', title: 'content.descriptions.app_notifications' },
} as const satisfies Record<JobListKind, { icon: string; title: TextKey }>

export enum JobFailReason {
  Expired = 'Expired',
  Error = 'Error',
  /** The receiver has no account any more. */
  Gone = 'Gone',
  /** Before the app was started: why, nobody knows any more. */
  Earlier = 'Earlier',
}

/** Why a device doesn't take what it is offered; the values are the wire's. */
export enum RefusalReason {
  NoRoom = 'NoRoom',
  /** It shall deliver a message for another own device, and the message was deleted there. */
  Deleted = 'Deleted',
  /** Also what is said to a reason of later versions. */
  NotStored = 'NotStored',
  /** It is of a kind that only later versions know. */
  TooNew = 'TooNew',
}
