import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { PanelContext, PanelModalPortalContext, useRoot } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/panel-id'
import { PANELS } from 'src/stores/panels/panels'
import { PANEL_COMPONENTS } from '../registry'
import styles from './PanelRenderer.module.css'

type Props = { panel: PanelId }

/** One panel with its own place for dialogs, so that they leave the other panels usable. */
export const PanelRenderer = observer(function PanelRenderer({ panel }: Props) {
  const [modals, setModals] = useState<HTMLElement | null>(null)
  const Panel = PANEL_COMPONENTS[panel]
  return (
    <PanelContext value={panel}>
      <PanelModalPortalContext value={modals}>
        <div className={styles.panel}>
          {Panel ? <Panel /> : <UnfinishedPanel panel={panel} />}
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
  const error = firstPanelErrors.get(panel)
  if (!error) return null
  return (
    <ConfirmModal
      warning={error.warning}
      info={error.info}
      description={t(error.message, error.options)}
      hideSubmitButton
      onCancel={() => shiftPanelModalError(panel)}
    />
  )
})

const UnfinishedPanel = observer(function UnfinishedPanel({ panel }: Props) {
  const t = useTranslation()
  const { name, icon } = PANELS[panel]
  return (
    <Placeholder fullHeight icon={icon} title={t(name)} description={t('content.descriptions.panel_in_progress')} />
  )
})
