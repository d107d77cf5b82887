/*
 * Shows the title and icon that PANELS holds for a panel above a note that it is in progress, so
 * that the row of panels can also show one without an entry in PANEL_COMPONENTS.
 */
import { observer } from 'mobx-react-lite'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/base/panel-id'
import { hasMaxWidth, PANELS } from 'src/stores/panels/panels'
import { FullscreenButton } from '../FullscreenButton'
import { PanelContent } from '../PanelContent/PanelContent'

/** Stands in for a panel whose feature is not there yet. */
export const UnfinishedPanel = observer(function UnfinishedPanel({ panel }: { panel: PanelId }) {
  const t = useTranslation()
  // A panel for which hasMaxWidth is true gets no fullscreen button.
  const { name, icon } = PANELS[panel]
  return (
    <>
      <SubHeader>
        <PanelTitle>{t.text(name)}</PanelTitle>
        {!hasMaxWidth(panel) && <FullscreenButton panel={panel} />}
      </SubHeader>
      <PanelContent>
        <Placeholder fullHeight icon={icon} description={t('content.descriptions.panel_in_progress')} />
      </PanelContent>
    </>
  )
})
