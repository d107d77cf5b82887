import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { ResizablePanels } from '../ResizablePanels/ResizablePanels'
import { SESSION_PROMPTS } from './session-prompts'

/** The window of one signed-in user. */
export const Private = observer(function Private() {
  const session = useSession()
  const { Prompt } = SESSION_PROMPTS.find(({ isOpen }) => isOpen(session)) ?? {}
  return (
    <>
      <ResizablePanels />
      {Prompt && <Prompt />}
    </>
  )
})
