import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { ScopeTab } from 'src/components/contacts/AdvancedSearch/ScopeTabs/ScopeTab/ScopeTab'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { OverlayLoader } from 'src/components/UI/Preloader/Preloader'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import tabs from 'src/components/UI/Tabs/Tabs.module.css'
import { useTranslation } from 'src/components/UI/use-translation'
import { JOB_LISTS, JobListKind } from 'src/core/job-enums'
import { PanelContent } from '../PanelContent/PanelContent'
import styles from './JobsUiPanel.module.css'
import { JobsTree } from './JobsTree/JobsTree'
import { Sender } from './Sender/Sender'

const countOf = (count: number) => (count ? String(count) : null)

/** What still has to reach other devices, and what could not. */
export const JobsUiPanel = observer(function JobsUiPanel() {
  const t = useTranslation()
  const { jobsManagerStore, panelsStore, oRegisteredToSocket } = useSession()
  const { cBusy, cStateKey, cPendingJobsCount, cFailedJobsCount, pendingChannels, failedChannels } = jobsManagerStore
  const [list, setList] = useState(JobListKind.Pending)
  if (!panelsStore.cJobsIsVisible) return null
  return (
    <>
      <SubHeader onClose={panelsStore.disableJobsPanel}>
        <PanelTitle>{t('buttons.expired_messages')}</PanelTitle>
      </SubHeader>
      <div role="tablist" className={classNames(tabs.tabs, styles.tabs)}>
        {Object.values(JobListKind).map(kind => (
          <ScopeTab
            key={kind}
            iconName={JOB_LISTS[kind].icon as IconName}
            label={t(JOB_LISTS[kind].title)}
            active={kind === list}
            indicator={kind === JobListKind.Pending ? countOf(cPendingJobsCount) : null}
            comIndicator={kind === JobListKind.Failed ? countOf(cFailedJobsCount.total) : null}
            onClick={() => setList(kind)}
          />
        ))}
      </div>
      {list === JobListKind.Pending && <Sender />}
      <div className={styles.area}>
        <PanelContent>
          {list === JobListKind.Pending && <JobsTree key={list} stateKey={cStateKey} channels={pendingChannels} />}
          {list === JobListKind.Failed && <JobsTree key={list} stateKey={cStateKey} channels={failedChannels} failed />}
          {list === JobListKind.Notifications && (
            <Placeholder
              fullHeight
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
