/*
 * Draws a job as a row with its time, its state and the buttons that suit the list it stands in,
 * and below it a progress bar or the message itself. Recreating a failed job goes straight to the
 * jobs store, whereas a new priority or a deletion is only requested there. Whether the message is
 * open is decided by the parent: the row reports a click with the job's id and gets the answer
 * back as show.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { TransparentButton } from 'src/components/UI/TransparentButton/TransparentButton'
import { useTranslation } from 'src/components/UI/use-translation'
import { formatDateTime, formatDuration } from 'src/core/language/formatters'
import type { TextKey } from 'src/core/language/i18n'
import { DEFAULT_PRIORITY, JobFailReason, JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import { REFUSAL_HINDRANCES } from 'src/stores/jobs/channel-rules'
import { getChannelId } from 'src/stores/jobs/job-rules'
import { HINDRANCE_TEXTS } from '../hindrance-texts'
import { JobAbout } from '../JobAbout/JobAbout'
import styles from './JobItem.module.css'
import { JobMessage } from './JobMessage'

/**
 * The flags pending, failed and sending choose the buttons, while the reason of a failure comes
 * from job.failed. With none of the flags the row has no buttons, as in the dialog that asks about
 * a deletion.
 */
type Props = {
  job: Job
  pending?: boolean
  failed?: boolean
  sending?: boolean
  /** The message that the job is about is shown below. */
  show?: boolean
  /** In segments of files. */
  progress?: { cur: number; total: number; progress: number }
  /** Milliseconds for each segment. */
  speed?: number
  /**
   * Without it the row isn't clickable, and the time is plain text instead of a button.
   */
  onClick?: (jobId: string) => void
}

/** By priority, from 1 (first) to 9. */
const PRIORITY_LOOKS = ['extraHigh', 'extraHigh', 'high', 'high', 'medium', 'low', 'low', 'extraLow', 'extraLow']

/**
 * A Record over the enum: a new reason without a text doesn't compile. The channel rows use these
 * texts too.
 */
export const FAILURE_TEXTS: Record<JobFailReason, TextKey> = {
  [JobFailReason.Expired]: 'content.descriptions.job_expired',
  [JobFailReason.Error]: 'content.descriptions.job_error',
  [JobFailReason.Gone]: 'content.descriptions.job_gone',
  [JobFailReason.Earlier]: 'tooltips.failed_out_qmail',
}

/** One job: when it was made, how far it is, and what can be done about it. */
export const JobItem = observer(function JobItem(props: Props) {
  // With show, the message below takes the place of the one-line summary, so the two never stand
  // together. A job without a messageId has neither.
  const { job, pending, failed, sending, show, progress, speed, onClick } = props
  const t = useTranslation()
  const { jobsManagerStore, userSettingsStore } = useSession()
  // Priority and deletion requests name the job by channel and id and don't carry the job itself.
  const request = { channelId: getChannelId(job), jobId: job.id }
  // A job without a priority of its own shows the default one. The looks are counted from 0, hence
  // the minus one below: priority 1 takes entry 0, 'extraHigh', and priority 5 takes entry 4,
  // 'medium'.
  const priority = job.priority ?? DEFAULT_PRIORITY
  const time = formatDateTime({
    timestamp: job.createdAt,
    timezone: userSettingsStore.oTimezone,
    use24Hours: userSettingsStore.oUse24HourTime,
    date: true,
    time: true,
    seconds: true,
  })
  // The time button has no handler of its own: its click bubbles to the row, and as a real button
  // it can be reached by keyboard. The time left is the missing segments times the speed: with 4
  // of 10 segments done at 500 ms each, (10 - 4) * 500 = 3000 ms. The bar gets a percentage, so a
  // progress of 0.4 becomes 40. A refusal is named only while the job hasn't failed.
  return (
    <div>
      <div className={classNames(styles.row, onClick && styles.clickable)} onClick={onClick && (() => onClick(job.id))}>
        <div className={styles.about}>
          {'messageId' in job && !show && <JobAbout messageId={job.messageId} />}
          {job.type === JobType.SyncContactBooksToInternalDevice && <div>{t('content.labels.assign_to')}</div>}
          <div className={styles.details}>
            {onClick ? (
              <button type="button" aria-expanded={Boolean(show)}>
                {time}
              </button>
            ) : (
              <time>{time}</time>
            )}
            {job.type === JobType.SyncQmailStatusesToInternalDevice && <Icon name="statusUpdate" size={16} />}
            {Boolean(speed && progress) && <span>{formatDuration((progress!.total - progress!.cur) * speed!)}</span>}
            {job.failed && <span className={styles.failure}>{t(FAILURE_TEXTS[job.failed])}</span>}
            {!job.failed && job.refused && <span>{t(HINDRANCE_TEXTS[REFUSAL_HINDRANCES[job.refused.reason]])}</span>}
          </div>
        </div>
        {failed && (
          <IconButton
            box={28}
            icon="refresh"
            tooltipText={t('content.descriptions.recreate_job')}
            onClick={() => void jobsManagerStore.executeWithChunks([{ method: 'recreateFailedJob', job }])}
          />
        )}
        {pending && (
          <Tooltip text={t('content.descriptions.change_job_priority')}>
            <TransparentButton
              label={labelled(t('content.descriptions.change_job_priority'), priority)}
              className={classNames(styles.priority, styles[PRIORITY_LOOKS[priority - 1]])}
              onClick={() => jobsManagerStore.setRequestChangeJobPriority(request)}
            >
              <Icon name="elPriority" size={16} />
              {priority}
            </TransparentButton>
          </Tooltip>
        )}
        {(sending || pending || failed) && (
          <IconButton
            box={28}
            icon="trashcan"
            tooltipText={t('content.descriptions.delete_job')}
            onClick={() => jobsManagerStore.setRequestDeleteJob(request)}
          />
        )}
      </div>
      {progress && <ProgressBar progress={progress.progress * 100} />}
      {show && 'messageId' in job && <JobMessage messageId={job.messageId} />}
    </div>
  )
})
