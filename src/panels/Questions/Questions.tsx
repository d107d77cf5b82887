import { observer } from 'mobx-react-lite'
import { isValidElement, type ReactElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { attempt } from 'src/components/attempt'
import { useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { ModalLayerContext, PanelModalPortalContext } from 'src/components/UI/Modal/dialog-places'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'
import type { SessionStore } from 'src/stores/session/session-store'
import { QUESTIONS } from './all-questions'
import styles from './Questions.module.css'
import { findQuestion, type Question, type QuestionRow } from './question'

function findPlace({ over }: QuestionRow, { panelsStore }: SessionStore): PanelId | undefined {
  return typeof over === 'object' ? (over.find(panelsStore.isInSight) ?? over[0]) : over
}

/** Draws what is asked about one panel, over that panel; without a panel what concerns the window, over the window. */
export const Questions = observer(function Questions({ over }: { over?: PanelId }) {
  const t = useTranslation()
  const session = useSession()
  const panel = useContext(PanelModalPortalContext)
  if (over && !panel) return null // the panel is about to be there
  const asked = QUESTIONS.filter(row => findPlace(row, session) === over)
    .map(row => ({ name: row.name, question: findQuestion(row, session, t) }))
    .filter((row): row is { name: string; question: Question | ReactElement } => Boolean(row.question))
  return (
    <Portal target={PortalTarget.Modal} element={panel}>
      {asked.map(({ name, question }) => (
        <Layer key={name} isCovered={name !== asked.at(-1)?.name}>
          {isValidElement(question) ? question : <QuestionModal {...(question as Question)} />}
        </Layer>
      ))}
    </Portal>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const QuestionModal = ({ onCancel, onConfirm, ...texts }: Question) => (
  <ConfirmModal {...texts} onCancel={onCancel && attempt(onCancel)} onConfirm={onConfirm && attempt(onConfirm)} />
)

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
