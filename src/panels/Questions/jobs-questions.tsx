/*
 * Holds the questions of the jobs panel: five deletions and the change of a priority. The
 * deletions share one builder, which picks the texts by kind and, on confirmation, withdraws the
 * request before it removes anything. The request in jobsManagerStore is what keeps a question up.
 */
import type { Translate } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/base/panel-id'
import { JobItem } from '../JobsUiPanel/JobItem/JobItem'
import { PriorityChangeModal } from '../JobsUiPanel/PriorityChangeModal/PriorityChangeModal'
import type { Question, QuestionRow } from './question'

/**
 * These six names are parts of text keys: 'all_pending_jobs' leads to
 * content.descriptions.delete_all_pending_jobs_title and the matching _content.
 */
type Deleted = `${'all' | 'channel'}_${'pending' | 'failed'}_jobs` | `${'pending' | 'failed'}_job`

/** What is deleted here never reaches anybody. */
const deletion = (t: Translate, deleted: Deleted, remove: () => unknown, forget: () => void): Question => ({
  warning: true,
  title: t(`content.descriptions.delete_${deleted}_title`),
  description: t(`content.descriptions.delete_${deleted}_content`),
  onCancel: forget,
  // The request is taken back first, so the question closes without waiting for the removal.
  // remove must therefore not read the request from the store, which is reset by then.
  onConfirm: () => {
    forget()
    return remove()
  },
})

export const JOBS_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'deleteAllPendingJobs',
    over: PanelId.Jobs,
    ask: ({ jobsManagerStore: jobs }, t) =>
      jobs.oRequestDeleteAllPendingJobs &&
      deletion(t, 'all_pending_jobs', jobs.deleteAllPendingJobs, () => jobs.setRequestDeleteAllPendingJobs(false)),
  },
  {
    name: 'deleteAllFailedJobs',
    over: PanelId.Jobs,
    ask: ({ jobsManagerStore: jobs }, t) =>
      jobs.oRequestDeleteAllFailedJobs &&
      deletion(t, 'all_failed_jobs', jobs.deleteAllFailedJobs, () => jobs.setRequestDeleteAllFailedJobs(false)),
  },
  {
    name: 'deleteChannelPendingJobs',
    over: PanelId.Jobs,
    // Only null means no request, so even a falsy id would be asked about. The id is captured here
    // because forget sets the request to null before the removal runs.
    ask({ jobsManagerStore: jobs }, t) {
      const id = jobs.oRequestDeleteChannelPendingJobs
      const forget = () => jobs.setRequestDeleteChannelPendingJobs(null)
      return id !== null && deletion(t, 'channel_pending_jobs', () => jobs.deleteChannelPendingJobs(id), forget)
    },
  },
  {
    name: 'deleteChannelFailedJobs',
    over: PanelId.Jobs,
    ask({ jobsManagerStore: jobs }, t) {
      const id = jobs.oRequestDeleteChannelFailedJobs
      const forget = () => jobs.setRequestDeleteChannelFailedJobs(null)
      return id !== null && deletion(t, 'channel_failed_jobs', () => jobs.deleteChannelFailedJobs(id), forget)
    },
  },
  {
    name: 'deleteJob',
    over: PanelId.Jobs,
    ask({ jobsManagerStore: jobs }, t) {
      const job = jobs.cDeleteJob
      if (!job) return null
      const remove = () => jobs.executeWithChunks([{ method: 'deleteJob', job }])
      return {
        ...deletion(t, job.failed ? 'failed_job' : 'pending_job', remove, () => jobs.setRequestDeleteJob(null)),
        children: <JobItem job={job} show />,
      }
    },
  },
  {
    name: 'changePriority',
    over: PanelId.Jobs,
    // The key makes a fresh modal for another job, so no state of one carries over to the next.
    ask: ({ jobsManagerStore: { cChangeJobPriority: job } }) => job && <PriorityChangeModal key={job.id} job={job} />,
  },
]
