/*
 * Draws a toggle that gives one panel the whole window, and draws nothing where there is room for
 * a single panel only.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'

/** Where several panels stand side by side, one can have the whole window for a while. */
export const FullscreenButton = observer(function FullscreenButton({ panel }: { panel: PanelId }) {
  const t = useTranslation()
  const { cAvailableSlots, oFullscreenPanel, toggleFullscreenPanel } = useSession().panelsStore
  // The store holds one fullscreen panel for all, so at most one panel's button can appear
  // pressed.
  const isOn = oFullscreenPanel === panel
  return (
    cAvailableSlots > 1 && (
      <Button
        icon="fullScreen"
        tooltipText={t('content.labels.fullscreen_mode')}
        active={isOn}
        pressed={isOn}
        onClick={() => toggleFullscreenPanel(panel)}
      />
    )
  )
})
