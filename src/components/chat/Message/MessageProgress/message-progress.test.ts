/*
 * Checks the choice of state for one receiver and the summary for several. The table starts from a
 * receiver with a job and nothing against it and changes a few facts per row, and many rows set
 * two facts that compete, so they pin the order of the checks in getState as well as its results.
 */
import { JobFailReason, RefusalReason } from 'src/core/records/job-enums'
import { DeliverStatus } from 'src/core/records/message-enums'
import { Hindrance } from 'src/stores/jobs/channel-rules'
import { expect, it } from 'vitest'
import { describeProgress, getState, type ReceiverFacts } from './message-progress'

/**
 * Without changes this gives 'queued', as the last row shows.
 */
const PENDING = { name: 'Ben', status: {}, job: {}, isBeingSent: false, isBlocked: false, hindrance: null }
const FAILED = { deliverStatus: DeliverStatus.Failed }

it.each<[string | null, Partial<ReceiverFacts>]>([
  [null, { status: { deliverTime: 1 }, isBlocked: true }],
  ['unreadable', { status: FAILED, job: { failed: JobFailReason.Error } }],
  ['expired', { status: FAILED, job: { failed: JobFailReason.Expired } }],
  ['gone', { status: FAILED, job: { failed: JobFailReason.Gone } }],
  ['failed', { status: FAILED, job: undefined }],
  ['waiting', { status: FAILED, hindrance: Hindrance.Offline }], // tried again since the last start
  ['delegated', { status: { deliverStatus: DeliverStatus.Delegated }, job: undefined }],
  ['delegated', { job: undefined, hindrance: Hindrance.Offline }],
  ['sending', { isBeingSent: true, hindrance: Hindrance.NoRoom }],
  ['blocked', { isBlocked: true, hindrance: Hindrance.Refused }],
  ['refused', { hindrance: Hindrance.Refused }],
  ['noRoom', { job: { refused: { reason: RefusalReason.NoRoom, times: 1, until: null } } }],
  ['tooNew', { job: { refused: { reason: RefusalReason.TooNew, times: 1, until: null } } }],
  ['interrupted', { hindrance: Hindrance.Silent }],
  ['incomplete', { hindrance: Hindrance.Incomplete }],
  ['queued', {}],
])('%s: %j', (state, facts) => {
  // The spread is shallow: a row's job or status replaces the default as a whole, and an explicit
  // undefined takes the job away.
  expect(getState({ ...PENDING, ...facts })).toBe(state)
})

// Four waiting receivers give two names and +2. A fifth whose job failed then displaces them all,
// though it stands last in the list. One that has its message leaves nothing to tell.
it('of several receivers those are named who need the user most', () => {
  const waiting = ['Ben', 'Clara', 'David', 'Eva'].map(name => ({ ...PENDING, name, hindrance: Hindrance.Offline }))
  expect(describeProgress(waiting)).toMatchObject({ name: 'Ben; Clara +2', isFailed: false })
  const failed = { ...PENDING, name: 'Finn', job: { failed: JobFailReason.Error } }
  expect(describeProgress([...waiting, failed])).toMatchObject({ name: 'Finn', isFailed: true })
  expect(describeProgress([{ ...PENDING, status: { deliverTime: 1 } }])).toBeNull()
})
