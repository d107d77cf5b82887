import type { ComponentType } from 'react'
import { fetched } from 'src/components/UI/fetched'
import { PanelId } from 'src/core/panel-id'
import { whenIdle } from 'src/core/loading/program-parts'
import { AuthUiPanel } from './AuthUiPanel/AuthUiPanel'
import { ChatUiPanel } from './ChatUiPanel/ChatUiPanel'
import { HomeUiPanel } from './HomeUiPanel/HomeUiPanel'
import { JobsUiPanel } from './JobsUiPanel/JobsUiPanel'
import { PlaceholderUiPanel } from './PlaceholderUiPanel/PlaceholderUiPanel'

const loadViewer = async () => (await import('./ViewerUiPanel/ViewerUiPanel')).ViewerUiPanel

/** Small panels that people open in passing are there before. */
export const preparePanels = () => whenIdle(loadViewer)

/**
 * What each panel shows. A feature adds its own panel here; one with heavy libraries as `fetched(async () => …)`. All of
 * this loads with the first session.
 */
export const PANEL_COMPONENTS: Partial<Record<PanelId, ComponentType>> = {
  [PanelId.Auth]: AuthUiPanel,
  [PanelId.Dialog]: ChatUiPanel,
  [PanelId.Home]: HomeUiPanel,
  [PanelId.Jobs]: JobsUiPanel,
  [PanelId.Placeholder]: PlaceholderUiPanel,
  [PanelId.Viewer]: fetched(loadViewer),
}
