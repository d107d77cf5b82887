import { Questions } from '../Questions/Questions'
import { ResizablePanels } from '../ResizablePanels/ResizablePanels'

/** The window of one signed-in user. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const Private = () => (
  <>
    <ResizablePanels />
    <Questions />
  </>
)
