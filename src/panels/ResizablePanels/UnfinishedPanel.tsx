import { observer } from 'mobx-react-lite'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { useTranslation } from 'src/components/UI/use-translation'
import type { PanelId } from 'src/core/panel-id'
import { PANELS } from 'src/stores/panels/panels'

/** Stands in for a panel whose feature is not there yet. */
export const UnfinishedPanel = observer(function UnfinishedPanel({ panel }: { panel: PanelId }) {
  const t = useTranslation()
  const { name, icon } = PANELS[panel]
  return (
    <Placeholder fullHeight icon={icon} title={t(name)} description={t('content.descriptions.panel_in_progress')} />
  )
})
