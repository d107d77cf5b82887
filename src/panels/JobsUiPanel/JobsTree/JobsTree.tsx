/*
 * Draws the channels of one list, at first only a limited number of rows, with buttons above them
 * that act on the whole list. The row count caps how many map entries are taken; when more remain,
 * an empty last item is drawn, and its coming into view raises the count. The id of the open row
 * is kept here and reaches the rows as a flag, so opening one closes the other.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useSession } from 'src/components/contexts'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { useTranslation } from 'src/components/UI/use-translation'
import type { JobsById } from 'src/stores/jobs/job-rules'
import type { JobsChannel } from 'src/stores/jobs/jobs-channel'
import { JobsChannelItem } from '../JobsChannelItem/JobsChannelItem'
import { useRowSteps } from '../use-row-steps'
import styles from './JobsTree.module.css'

/**
 * The flag decides what a map value is: with `failed` the jobs themselves, without it a channel
 * that also knows its hindrance. Both stay together in `list`, so that a check of `list.failed`
 * narrows `list.channels`.
 */
type Props = {
  /** The channels and their jobs are plain maps: the list is built anew whenever this changes. */
  stateKey: number | null
} & (
  | { channels: ReadonlyMap<string, JobsChannel>; failed?: false }
  | { channels: ReadonlyMap<string, JobsById>; failed: true }
)

/**
 * Stops once `count` entries are held, so a map of thousands isn't copied for 50 rows. The check
 * follows the push, so a count of 0 would still give one row.
 */
function take<T>(channels: ReadonlyMap<string, T>, count: number): [string, T][] {
  const rows: [string, T][] = []
  for (const row of channels) if (rows.push(row) >= count) break
  return rows
}

/** Jobs by whom or what they are for; one of these is open at most. */
export const JobsTree = observer(function JobsTree({ stateKey, ...list }: Props) {
  const t = useTranslation()
  const jobs = useSession().jobsManagerStore
  const [activeId, setActiveId] = useState<string | null>(null)
  const [rowsCount, setEnd] = useRowSteps()
  // This return has to stay below the hooks, as React needs the same hooks in each render.
  if (!list.channels.size) {
    return (
      <Placeholder
        icon="logBookPanel"
        title={t('content.descriptions.no_jobs_title')}
        description={t('content.descriptions.no_jobs_desc')}
      />
    )
  }
  // A click on the open row stores null and closes it.
  const common = { stateKey, onClick: (id: string) => setActiveId(id === activeId ? null : id) }
  return (
    <>
      <div className={styles.actions}>
        {list.failed && (
          <IconButton
            icon="refresh"
            tooltipText={t('content.descriptions.recreate_all_failed_jobs')}
            onClick={jobs.recreateAllFailedJobs}
          />
        )}
        <IconButton
          icon="trashcan"
          tooltipText={t(`content.descriptions.delete_all_${list.failed ? 'failed' : 'pending'}_jobs`)}
          onClick={() =>
            list.failed ? jobs.setRequestDeleteAllFailedJobs(true) : jobs.setRequestDeleteAllPendingJobs(true)
          }
        />
      </div>
      <ul>
        {list.failed
          ? take(list.channels, rowsCount).map(([id, failedJobs]) => (
              <JobsChannelItem key={id} {...common} channelId={id} jobs={failedJobs} active={id === activeId} failed />
            ))
          : take(list.channels, rowsCount).map(([id, channel]) => (
              <JobsChannelItem
                key={id}
                {...common}
                channelId={id}
                jobs={channel.jobs}
                active={id === activeId}
                hindrance={channel.cHindrance}
                onUnblock={channel.isResting ? channel.unblockChannel : undefined}
              />
            ))}
        {list.channels.size > rowsCount && <li ref={setEnd} className={styles.more} />}
      </ul>
    </>
  )
})
