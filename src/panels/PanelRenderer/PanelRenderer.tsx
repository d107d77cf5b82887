/*
 * Wraps the content of a panel and tells it, through contexts, which panel it is in and where its
 * dialogs go. Errors meant for this panel are read from the notifications store and shown as a
 * dialog. That dialog and the place for dialogs stand outside `Guard`, so neither depends on the
 * content being drawn.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useState } from 'react'
import { PanelContext, useRoot } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Guard } from 'src/components/UI/Guard/Guard'
import { PanelModalPortalContext } from 'src/components/UI/Modal/dialog-places'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'
import styles from './PanelRenderer.module.css'

type Props = { panel: PanelId }

/** One panel with its own place for dialogs, so that they leave the other panels usable. */
export const PanelRenderer = observer(function PanelRenderer({ panel, children }: Props & { children: ReactNode }) {
  // State rather than a ref: the element exists only after the first drawing, and storing it draws
  // again so that the context passes it on. Until then it is null.
  const [modals, setModals] = useState<HTMLElement | null>(null)
  return (
    <PanelContext value={panel}>
      <PanelModalPortalContext value={modals}>
        <div className={styles.panel}>
          <Guard>{children}</Guard>
          <div ref={setModals} className="local-modal-portal" />
          <PanelError panel={panel} />
        </div>
      </PanelModalPortalContext>
    </PanelContext>
  )
})

const PanelError = observer(function PanelError({ panel }: Props) {
  const t = useTranslation()
  const { firstPanelErrors, shiftPanelModalError } = useRoot().notificationsStore
  // One error at a time; closing it asks the store to move on.
  const error = firstPanelErrors.get(panel)
  if (!error) return null
  return (
    <ConfirmModal
      warning={error.warning}
      info={error.info}
      description={t.text(error.message, error.options)}
      hideSubmitButton
      onCancel={() => shiftPanelModalError(panel)}
    />
  )
})
