import { untracked } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useMemo, useState } from 'react'
import { desktopBridge } from 'src/core/desktop/desktop-bridge'
import { Environment } from 'src/core/environment/environment'
import { getObservableState } from 'src/stores/debug/observable-state'
import { useRoot } from '../contexts'
import { JsonTree, StillContext } from './JsonTree'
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

const useTree = (store: object | null | undefined) =>
  useMemo(() => (store ? untracked(() => getObservableState(store)) : null), [store])

/** As it is now: in a call something changes all the time, and the stores are many. */
export const AppStateModule = observer(function AppStateModule() {
  const root = useRoot()
  const tree = useTree(root)
  const session = useTree(root.sessionsStore.cActiveSession)
  const call = useTree(root.sessionsCallsStore?.cActiveCall)
  return (
    <div className={styles.pad}>
      <StillContext value>
        <JsonTree name="RootStore" value={tree} />
        {session && <JsonTree name="ActiveSession" value={session} />}
        {call && <JsonTree name="ActiveCall" value={call} />}
      </StillContext>
    </div>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- a snapshot is no state
export const SocketServerStateModule = () => (
  <div className={styles.pad}>
    <JsonTree value={useRoot().debugStore!.socketServerState ?? {}} />
  </div>
)
