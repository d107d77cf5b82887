/*
 * Names the kinds of jobs, the lists that show them and the reasons for which they fail. The two
 * tables are keyed by these enums, so a new member does not compile until it has its priority, or
 * its icon and title.
 */
import type { TextKey } from './i18n'
/**
 * Each value repeats its name, so renaming a member means changing both.
 */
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

/**
 * The titles are keys, not texts: whoever shows them has to translate them, and a mistyped key
 * does not compile.
 */
export const JOB_LISTS: Readonly<Record<JobListKind, { icon: string; title: TextKey }>> = {
  [JobListKind.Pending]: { icon: 'mailTo', title: 'content.descriptions.pending_tasks' },
  [JobListKind.Failed]: { icon: 'elExpiredJobs', title: 'content.descriptions.failed_tasks' },
  [JobListKind.Notifications]: { icon: 'warning', title: 'content.descriptions.app_notifications' },
}

export enum JobFailReason {
  Expired = 'Expired',
  Error = 'Error',
}
