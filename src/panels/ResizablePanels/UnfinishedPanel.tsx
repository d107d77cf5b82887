import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/panel-id'
import { hasMaxWidth, PANELS } from 'src/stores/panels/panels'
import { PanelContent } from '../PanelContent/PanelContent'

/** Stands in for a panel whose feature is not there yet. */
export const UnfinishedPanel = observer(function UnfinishedPanel({ panel }: { panel: PanelId }) {
  const t = useTranslation()
  const { cAvailableSlots, oFullscreenPanel, toggleFullscreenPanel } = useSession().panelsStore
  const { name, icon } = PANELS[panel]
  const isFullscreen = oFullscreenPanel === panel
  return (
    <>
      <SubHeader>
        <PanelTitle>{t.text(name)}</PanelTitle>
        {cAvailableSlots > 1 && !hasMaxWidth(panel) && (
          <Button
            icon="fullScreen"
            tooltipText={t('content.labels.fullscreen_mode')}
            active={isFullscreen}
            pressed={isFullscreen}
            onClick={() => toggleFullscreenPanel(panel)}
          />
        )}
      </SubHeader>
      <PanelContent>
        <Placeholder fullHeight icon={icon} description={t('content.descriptions.panel_in_progress')} />
      </PanelContent>
    </>
  )
})
