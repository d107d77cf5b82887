import { observer } from 'mobx-react-lite'
import { CallContext, SessionContext, useRoot } from 'src/components/contexts'
import { ActiveCallUiPanel } from './ActiveCallUiPanel'

/** The call that somebody is in now; it may be one of another session than the one that the window shows. */
export const ActiveCall = observer(function ActiveCall() {
  const call = useRoot().sessionsCallsStore?.cActiveCall
  return (
    call && (
      <SessionContext value={call._session}>
        <CallContext value={call}>
          <ActiveCallUiPanel key={call.id} />
        </CallContext>
      </SessionContext>
    )
  )
})
