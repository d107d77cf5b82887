import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { ModalLayerContext, useSession } from 'src/components/contexts'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import { ResizablePanels } from '../ResizablePanels/ResizablePanels'
import styles from './Private.module.css'
import { QuestionModal } from './QuestionModal'
import { SESSION_PROMPTS } from './session-prompts'

/** The window of one signed-in user. */
export const Private = observer(function Private() {
  const session = useSession()
  const open = SESSION_PROMPTS.filter(({ isOpen, ask, Modal }) => (ask ?? Modal) && isOpen(session))
  return (
    <>
      <ResizablePanels />
      <Portal target={PortalTarget.Modal}>
        {open.map(({ name, ask, Modal }) => (
          <Layer key={name} isCovered={name !== open.at(-1)?.name}>
            {ask ? <QuestionModal question={ask(session)} /> : Modal && <Modal />}
          </Layer>
        ))}
      </Portal>
    </>
  )
})

/** Keeps a dialog in its place among the others. A covered one waits as it is: no key or click reaches it. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Layer({ isCovered, children }: { isCovered: boolean; children: ReactNode }) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  useEffect(() => {
    if (isCovered || !element) return
    // Later than the dialog above, which gives the focus back if it took it from here.
    queueMicrotask(() => {
      if (document.activeElement === document.body) element.querySelector<HTMLElement>('[role=dialog]')?.focus()
    })
  }, [isCovered, element])
  return (
    <div ref={setElement} inert={isCovered} className={styles.layer}>
      {element && <ModalLayerContext value={element}>{children}</ModalLayerContext>}
    </div>
  )
}
