import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { desktopBridge } from 'src/core/desktop/desktop-bridge'
import { Environment } from 'src/core/environment/environment'
import { getObservableState } from 'src/stores/debug/observable-state'
import { useRoot } from '../contexts'
import { JsonTree } from './JsonTree'
import styles from './StateViewer.module.css'

function readVariables() {
  const { total, logs } = globalThis.INIT_LOGGER ?? {}
  const env = Object.fromEntries(Object.entries(Environment).filter(([, value]) => typeof value !== 'function'))
  const desktopEnv = desktopBridge()?.variables
  return { env, ...(desktopEnv && { desktopEnv }), initTotal: total, initLogs: logs }
}

/** Where the app runs, and how long its start took. */
// oxlint-disable-next-line mobx/missing-observer -- read once
export function VariablesStateModule() {
  const [variables] = useState(readVariables)
  return (
    <div className={styles.pad}>
      <JsonTree value={variables} expanded />
    </div>
  )
}

export const AppStateModule = observer(function AppStateModule() {
  const root = useRoot()
  const session = root.sessionsStore.cActiveSession
  const call = root.sessionsCallsStore?.cActiveCall
  return (
    <div className={styles.pad}>
      <JsonTree name="RootStore" value={getObservableState(root)} />
      {session && <JsonTree name="ActiveSession" value={getObservableState(session)} />}
      {call && <JsonTree name="ActiveCall" value={getObservableState(call)} />}
    </div>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- a snapshot is no state
export const SocketServerStateModule = () => (
  <div className={styles.pad}>
    <JsonTree value={useRoot().debugStore!.socketServerState ?? {}} />
  </div>
)
