/*
 * Reduces the facts about a message's receivers to one text, the names it concerns and whether it
 * is a failure. getState finds the state of each receiver alone; describeProgress then takes the
 * highest ranking state among them and names only the receivers in it. The rank is the order of
 * the keys in STATES, so moving a line there changes what users are told.
 */
import type { TextKey } from 'src/core/language/i18n'
import { JobFailReason } from 'src/core/records/job-enums'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { Job, ReceiverStatus } from 'src/storage/records'
import { Hindrance, REFUSAL_HINDRANCES } from 'src/stores/jobs/channel-rules'

/** What keeps a message from one of its receivers. */
export type ReceiverFacts = {
  name: string
  status: ReceiverStatus
  job: Pick<Job, 'failed' | 'refused'> | undefined
  isBeingSent: boolean
  isBlocked: boolean
  hindrance: Hindrance | null
}

/** Of several receivers the first state that applies to any of them is told: what needs the user comes first. */
const STATES = {
  unreadable: 'content.progress.unreadable',
  gone: 'content.progress.gone',
  expired: 'content.progress.expired',
  failed: 'content.progress.failed',
  sending: 'content.progress.sending',
  blocked: 'content.progress.blocked',
  noRoom: 'content.progress.no_room',
  notStored: 'content.progress.not_stored',
  tooNew: 'content.progress.too_new',
  refused: 'content.progress.refused',
  incomplete: 'content.progress.incomplete',
  interrupted: 'content.progress.interrupted',
  waiting: 'content.progress.waiting',
  queued: 'content.progress.queued',
  delegated: 'tooltips.delegated_out_qmail',
} as const satisfies Record<string, TextKey>
type State = keyof typeof STATES

/**
 * Decides isFailed alone; the order in here has no effect.
 */
const FAILED: readonly State[] = ['unreadable', 'gone', 'expired', 'failed']

const FAILURES: Record<JobFailReason, State> = {
  [JobFailReason.Error]: 'unreadable',
  [JobFailReason.Expired]: 'expired',
  [JobFailReason.Gone]: 'gone',
  [JobFailReason.Earlier]: 'failed',
}

/**
 * Serves both the hindrance of a channel and, by way of REFUSAL_HINDRANCES, the refusal noted in a
 * job, so both end in the same words.
 */
const HINDRANCES: Record<Hindrance, State> = {
  [Hindrance.Offline]: 'waiting',
  [Hindrance.Refused]: 'refused',
  [Hindrance.Silent]: 'interrupted',
  [Hindrance.NoRoom]: 'noRoom',
  [Hindrance.NotStored]: 'notStored',
  [Hindrance.TooNew]: 'tooNew',
  [Hindrance.Incomplete]: 'incomplete',
  [Hindrance.Delegated]: 'delegated',
}

export function getState({ status, job, isBeingSent, isBlocked, hindrance }: ReceiverFacts): State | null {
  // The order of these checks is the rule. A delivery time outweighs everything, even a block or a
  // failed job.
  if (status.deliverTime) return null
  if (job?.failed) return FAILURES[job.failed]
  if (isBeingSent) return 'sending'
  // The stored status counts only without a job. With one, a failed status may stem from an
  // earlier try: a failed status plus a job hindered by Offline gives 'waiting'.
  if (!job && status.deliverStatus === DeliverStatus.Delegated) return 'delegated'
  if (!job && status.deliverStatus === DeliverStatus.Failed) return 'failed'
  if (isBlocked) return 'blocked'
  // It was written on another own device, which tells only when it has arrived.
  if (!job) return 'delegated'
  // A refusal noted in the job goes before whatever the channel reports.
  if (job.refused) return HINDRANCES[REFUSAL_HINDRANCES[job.refused.reason]]
  return hindrance ? HINDRANCES[hindrance] : 'queued'
}

const NAMES_MAX = 2

/** Null once nothing is left to tell. */
export function describeProgress(receivers: readonly ReceiverFacts[]) {
  const states = receivers.map(getState)
  // Searches the keys of STATES, not the receivers, so rank decides and not position: for
  // 'queued', 'waiting', 'expired' it finds 'expired'. String keys keep the order they are written
  // in.
  const state = (Object.keys(STATES) as State[]).find(known => states.includes(known))
  if (!state) return null
  const names = receivers.filter((_, i) => states[i] === state).map(({ name }) => name)
  const more = names.length - NAMES_MAX
  // Four names leave 4 - 2 = 2 more: 'Ben; Clara +2'. With one or two names the difference is not
  // positive and nothing is added.
  const name = names.slice(0, NAMES_MAX).join('; ') + (more > 0 ? ` +${more}` : '')
  return { text: STATES[state], name, isFailed: FAILED.includes(state) }
}
