/*
 * Shows the list of calls while the caller board is among the session's visible panels. Otherwise
 * it renders nothing, so the list is unmounted and not merely hidden.
 */
import { observer } from 'mobx-react-lite'
import { CallsList } from 'src/components/calls/CallsList/CallsList'
import { useSession } from 'src/components/contexts'
import { PanelId } from 'src/core/base/panel-id'
import { PanelContent } from '../PanelContent/PanelContent'

/** Who calls, and whose call waits. */
export const CallerBoardUiPanel = observer(function CallerBoardUiPanel() {
  const { oVisiblePanels } = useSession().panelsStore
  return (
    oVisiblePanels.has(PanelId.CallerBoard) && (
      <PanelContent>
        <CallsList />
      </PanelContent>
    )
  )
})
