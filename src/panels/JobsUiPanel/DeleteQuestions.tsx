/*
 * Shows a dialog for each deletion that has been requested in the jobs store, and deletes only
 * after a confirmation. The request itself is the open state: the component observes it, and
 * clearing it closes the dialog. Four bulk deletions share one table, while a single job has a
 * dialog of its own that also shows the job.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { JobsManagerStore } from 'src/stores/jobs/jobs-manager-store'
import { JobItem } from './JobItem/JobItem'

/**
 * The name is both the React key and a part of the text keys, so it has to be unique and needs
 * both texts.
 */
type Question = {
  /** The texts are "delete_…_title" and "delete_…_content". */
  name: `${'all' | 'channel'}_${'pending' | 'failed'}_jobs`
  isAsked: (jobs: JobsManagerStore) => boolean
  confirm: (jobs: JobsManagerStore) => void
  clear: (jobs: JobsManagerStore) => void
}

/** Later ones lie above earlier ones. */
const QUESTIONS: Question[] = [
  {
    name: 'all_pending_jobs',
    // All jobs are meant, so a flag is enough; the channel requests below hold an id instead.
    isAsked: jobs => jobs.oRequestDeleteAllPendingJobs,
    confirm: jobs => jobs.deleteAllPendingJobs(),
    clear: jobs => jobs.setRequestDeleteAllPendingJobs(false),
  },
  {
    name: 'all_failed_jobs',
    isAsked: jobs => jobs.oRequestDeleteAllFailedJobs,
    confirm: jobs => jobs.deleteAllFailedJobs(),
    clear: jobs => jobs.setRequestDeleteAllFailedJobs(false),
  },
  {
    name: 'channel_pending_jobs',
    // The request is the channel id, and null means that nobody has asked.
    isAsked: jobs => jobs.oRequestDeleteChannelPendingJobs !== null,
    // The assertion leans on isAsked: the dialog is drawn only while the id isn't null.
    confirm: jobs => jobs.deleteChannelPendingJobs(jobs.oRequestDeleteChannelPendingJobs!),
    clear: jobs => jobs.setRequestDeleteChannelPendingJobs(null),
  },
  {
    name: 'channel_failed_jobs',
    isAsked: jobs => jobs.oRequestDeleteChannelFailedJobs !== null,
    confirm: jobs => jobs.deleteChannelFailedJobs(jobs.oRequestDeleteChannelFailedJobs!),
    clear: jobs => jobs.setRequestDeleteChannelFailedJobs(null),
  },
]

/** What is deleted here never reaches anybody: each question waits for an answer. */
export const DeleteQuestions = observer(function DeleteQuestions() {
  const t = useTranslation()
  const jobs = useSession().jobsManagerStore
  const { cDeleteJob } = jobs
  // Without a job this gives 'pending_job', which goes unused because the dialog below needs
  // cDeleteJob.
  const single = cDeleteJob?.failed ? 'failed_job' : 'pending_job'
  return (
    <>
      {QUESTIONS.filter(({ isAsked }) => isAsked(jobs)).map(({ name, confirm, clear }) => (
        <ConfirmModal
          key={name}
          warning
          title={t(`content.descriptions.delete_${name}_title`)}
          description={t(`content.descriptions.delete_${name}_content`)}
          onCancel={() => clear(jobs)}
          onConfirm={() => {
            // The order matters: for a channel, confirm reads the id from the request that clear
            // then sets to null.
            confirm(jobs)
            clear(jobs)
          }}
        />
      ))}
      {cDeleteJob && (
        <ConfirmModal
          warning
          title={t(`content.descriptions.delete_${single}_title`)}
          description={t(`content.descriptions.delete_${single}_content`)}
          onCancel={() => jobs.setRequestDeleteJob(null)}
          onConfirm={() => {
            // Here the request can be cleared first, as cDeleteJob was taken while drawing and the
            // handler still holds it.
            jobs.setRequestDeleteJob(null)
            void jobs.executeWithChunks([{ method: 'deleteJob', job: cDeleteJob }])
          }}
        >
          <JobItem job={cDeleteJob} show />
        </ConfirmModal>
      )}
    </>
  )
})
