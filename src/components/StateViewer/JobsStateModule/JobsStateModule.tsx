/*
 * Puts the job traffic of the active session on one page: pending channels first, then the links
 * to other devices, then the send and receive logs. The manager found here is handed to the
 * channel and link views, which look up running jobs and target qualities in it.
 */
import { observer } from 'mobx-react-lite'
import { useRoot } from '../../contexts'
import { JsonTree } from '../JsonTree'
import viewer from '../StateViewer.module.css'
import { JobsChannelState } from './JobsChannelState'
import styles from './JobsStateModule.module.css'
import { TransceiverState } from './TransceiverState'

/** What waits for other devices, and what is on its way. */
export const JobsStateModule = observer(function JobsStateModule() {
  const manager = useRoot().sessionsStore.cActiveSession?.jobsManagerStore
  // Without an active session there is no manager, and the page stays empty.
  if (!manager) return null
  manager.registry.observeJobs()
  return (
    <div className={viewer.pad}>
      {manager.pendingChannels.size > 0 && (
        <div className={styles.channels}>
          {[...manager.pendingChannels.values()].map(channel => (
            <JobsChannelState key={channel.id} channel={channel} manager={manager} />
          ))}
        </div>
      )}
      <div className={styles.channels}>
        {[...manager.connectionsManager.oTransceivers.values()].map(transceiver => (
          <TransceiverState key={transceiver.id} transceiver={transceiver} manager={manager} />
        ))}
      </div>
      <JsonTree name="Send" value={manager.oSendLogs} />
      <JsonTree name="Receive" value={manager.oReceiveLogs} />
    </div>
  )
})
