import { useState } from 'react'
import { PanelContext, PanelModalPortalContext } from 'src/components/contexts'
import type { PanelId } from 'src/core/panel-id'
import { PANEL_COMPONENTS } from '../registry'

export function PanelRenderer({ panel }: { panel: PanelId }) {
  const [modals, setModals] = useState<HTMLElement | null>(null)
  const Panel = PANEL_COMPONENTS[panel]
  return (
    <PanelContext value={panel}>
      <PanelModalPortalContext value={modals}>
        {Panel && <Panel />}
        <div ref={setModals} className="local-modal-portal" />
      </PanelModalPortalContext>
    </PanelContext>
  )
}
