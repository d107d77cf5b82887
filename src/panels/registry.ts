import type { ComponentType } from 'react'
import { PanelId } from 'src/core/panel-id'
import { PlaceholderUiPanel } from './PlaceholderUiPanel/PlaceholderUiPanel'

/** What each panel shows. A feature adds its own panel here. */
export const PANEL_COMPONENTS: Partial<Record<PanelId, ComponentType>> = {
  [PanelId.Placeholder]: PlaceholderUiPanel,
}
