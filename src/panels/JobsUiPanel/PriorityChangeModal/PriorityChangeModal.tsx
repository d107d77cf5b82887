/*
 * Lets the user choose a new priority for one pending job, with the job itself shown above the
 * slider. The choice lives in local state until it is confirmed; cancelling only withdraws the
 * request in the store.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { CustomSlider } from 'src/components/UI/CustomSlider/CustomSlider'
import { useTranslation } from 'src/components/UI/use-translation'
import { DEFAULT_PRIORITY } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import { JobItem } from '../JobItem/JobItem'
import styles from './PriorityChangeModal.module.css'

/**
 * The slider works with positions 0 to 8, this list turns them into priorities 1 to 9. Priority 5
 * sits at position 4, and position 8 gives 9.
 */
const JOB_PRIORITIES = [1, 2, 3, 4, 5, 6, 7, 8, 9]

export const PriorityChangeModal = observer(function PriorityChangeModal({ job }: { job: Job }) {
  const t = useTranslation()
  const { changePendingJobPriority, setRequestChangeJobPriority } = useSession().jobsManagerStore
  // Taken once, at opening; a later change of the job doesn't move the slider.
  const [priority, setPriority] = useState(job.priority ?? DEFAULT_PRIORITY)
  return (
    <ConfirmModal
      title={t('content.descriptions.job_priority_change_title')}
      description={t('content.descriptions.job_priority_change_content')}
      onCancel={() => setRequestChangeJobPriority(null)}
      onConfirm={() => {
        // The dialog goes first and doesn't wait for the write.
        setRequestChangeJobPriority(null)
        // The database layer has told of a failure; the priority is as before.
        changePendingJobPriority(job, priority).catch(() => undefined)
      }}
    >
      <JobItem job={job} show />
      <CustomSlider
        label={t('content.descriptions.job_priority_change_title')}
        min={0}
        max={JOB_PRIORITIES.length - 1}
        marks={Object.fromEntries(JOB_PRIORITIES.entries())}
        value={priority - 1}
        onChange={position => setPriority(JOB_PRIORITIES[position])}
      />
      <div className={styles.ends}>
        <span>{t('content.descriptions.highest_priority_mark')}</span>
        <span>{t('content.descriptions.lowest_priority_mark')}</span>
      </div>
    </ConfirmModal>
  )
})
