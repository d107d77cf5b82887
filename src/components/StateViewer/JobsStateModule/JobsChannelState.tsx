/*
 * Draws one channel of waiting jobs as a block: its kind, target quality and shortened id,
 * followed by its jobs. The block is marked ready when the channel has a best job, and blocked
 * when its target has a time to unblock. The job being sent at the moment is highlighted by
 * comparing ids with the current sender.
 */
import { observer } from 'mobx-react-lite'
import { JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import { InternalJobsChannel, type JobsChannel } from 'src/stores/jobs/jobs-channel'
import type { JobsManagerStore } from 'src/stores/jobs/jobs-manager-store'
import { classNames } from '../../UI/class-names'
import styles from './JobsStateModule.module.css'
import { shorten } from './shorten'

/**
 * A partial map: a job type without an entry leaves its line empty in the block.
 */
const JOB_CODES: Partial<Record<JobType, string>> = {
  [JobType.DeliverQmailToExternalUser]: 'DEL',
  [JobType.SyncContactBooksToInternalDevice]: 'CB',
  [JobType.SyncQmailToInternalDevice]: 'SYM',
  [JobType.SyncQmailStatusesToInternalDevice]: 'SYS',
}

type Props = { channel: JobsChannel; manager: JobsManagerStore }

/** The jobs for one target. */
export const JobsChannelState = observer(function JobsChannelState({ channel, manager }: Props) {
  manager.registry.observeJobs() // the jobs themselves are not observed
  const { cBestJob, cTargetQuality: target, id, jobs } = channel
  // Undefined while nothing is being sent, and then no job is highlighted.
  const running = manager.connectionsManager.cSender?.job.id
  return (
    <div className={classNames(styles.channel, cBestJob && styles.ready, Boolean(target?.unblockAt) && styles.blocked)}>
      <div>
        <p>
          {channel instanceof InternalJobsChannel ? 'Int' : 'Ext'} {target && <b>{target.quality}</b>}
        </p>
        <p>{shorten(id)}</p>
      </div>
      {[...jobs.values()].map(job => (
        <div key={job.id} className={job.id === running ? styles.running : undefined}>
          <JobState job={job} />
        </div>
      ))}
    </div>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- shows what it is given
function JobState({ job }: { job: Job }) {
  // The check with "in" is needed because not every kind of job has a message id.
  return (
    <>
      <p>{JOB_CODES[job.type]}</p>
      <p>j-{shorten(job.id)}</p>
      {'messageId' in job && job.messageId && <p>m-{shorten(job.messageId)}</p>}
    </>
  )
}
