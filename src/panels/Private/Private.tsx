import { observer } from 'mobx-react-lite'
import { ResizablePanels } from '../ResizablePanels/ResizablePanels'

/** The window of one signed-in user. */
export const Private = observer(function Private() {
  return <ResizablePanels />
})
