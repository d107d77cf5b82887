/*
 * Shows the job lists of a session under tabs, with the running job above the pending ones. The
 * outer component only decides whether the lists exist; the inner one holds the chosen tab and
 * hands the matching map from the jobs store to the tree. While the store is busy, a layer is
 * added after the content of the area, outside the tabs.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useSession } from 'src/components/contexts'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { OverlayLoader } from 'src/components/UI/Preloader/Preloader'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { Tabs } from 'src/components/UI/Tabs/Tabs'
import { useTranslation } from 'src/components/UI/use-translation'
import { JOB_LISTS, JobListKind } from 'src/core/records/job-enums'
import { PanelContent } from '../PanelContent/PanelContent'
import styles from './JobsUiPanel.module.css'
import { JobsTree } from './JobsTree/JobsTree'
import { Sender } from './Sender/Sender'

/** What still has to reach other devices, and what could not. */
export const JobsUiPanel = observer(function JobsUiPanel() {
  // False draws nothing and unmounts the lists, which drops the chosen tab, the open row and the
  // row count.
  return useSession().panelsStore.cJobsIsVisible && <Lists />
})

/** They begin afresh each time the panel is shown, with what has failed. */
const Lists = observer(function Lists() {
  const t = useTranslation()
  const { jobsManagerStore, panelsStore, oRegisteredToSocket } = useSession()
  const { cBusy, registry, cPendingJobsCount, cFailedJobsCount, pendingChannels, failedChannels } = jobsManagerStore
  // Read only when mounted: a job that fails while the panel is open raises the count on its tab
  // but doesn't switch to it.
  const [list, setList] = useState(failedChannels.size ? JobListKind.Failed : JobListKind.Pending)
  // Partial, because notifications have no count; their tab gets undefined.
  const counts: Partial<Record<JobListKind, number>> = {
    [JobListKind.Pending]: cPendingJobsCount,
    [JobListKind.Failed]: cFailedJobsCount.total,
  }
  // The maps are plain, so reading `registry.cStateKey` in here is what lets MobX draw the tree
  // again after a change in them.
  return (
    <>
      <SubHeader onClose={panelsStore.disableJobsPanel}>
        <PanelTitle>{t('buttons.expired_messages')}</PanelTitle>
      </SubHeader>
      <Tabs
        className={styles.tabs}
        tabs={Object.values(JobListKind).map(id => ({
          id,
          icon: JOB_LISTS[id].icon,
          text: JOB_LISTS[id].title,
          count: counts[id],
          communication: id === JobListKind.Failed,
        }))}
        active={list}
        onClick={setList}
      />
      {list === JobListKind.Pending && <Sender />}
      <div className={styles.area}>
        <PanelContent>
          {list === JobListKind.Pending && (
            <JobsTree key={list} stateKey={registry.cStateKey} channels={pendingChannels} />
          )}
          {list === JobListKind.Failed && (
            <JobsTree key={list} stateKey={registry.cStateKey} channels={failedChannels} failed />
          )}
          {list === JobListKind.Notifications && (
            <Placeholder
              icon="logBookPanel"
              title={t('content.descriptions.notifications_title')}
              description={t('content.descriptions.notifications_desc')}
            />
          )}
        </PanelContent>
        {cBusy && (
          <div className={oRegisteredToSocket ? styles.busy : styles.offline}>
            {oRegisteredToSocket && <OverlayLoader />}
          </div>
        )}
      </div>
    </>
  )
})
