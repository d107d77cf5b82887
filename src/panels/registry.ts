import type { ComponentType } from 'react'
import { fetched } from 'src/components/UI/fetched'
import { loadWritingField } from 'src/components/chat/Wysiwyg/use-writing-field'
import { PanelId } from 'src/core/base/panel-id'
import { whenIdle } from 'src/core/loading/program-parts'
import { MediaService } from 'src/storage/media-service'
import { AuthUiPanel } from './AuthUiPanel/AuthUiPanel'
import { ChatUiPanel } from './ChatUiPanel/ChatUiPanel'
import { HomeUiPanel } from './HomeUiPanel/HomeUiPanel'
import { JobsUiPanel } from './JobsUiPanel/JobsUiPanel'
import { NavigatorUiPanel } from './web-apps/NavigatorUiPanel'
import { PlaceholderUiPanel } from './PlaceholderUiPanel/PlaceholderUiPanel'

const loadCall = async () => (await import('./ActiveCallUiPanel/ActiveCall')).ActiveCall
const loadCallerBoard = async () => (await import('./CallerBoardUiPanel/CallerBoardUiPanel')).CallerBoardUiPanel
const loadViewer = async () => (await import('./ViewerUiPanel/ViewerUiPanel')).ViewerUiPanel

/** What is large and soon of use is there before: whoever opens a chat wants to write. */
export const preparePanels = () =>
  whenIdle(async () => {
    await loadWritingField()
    // Without a network files are attached, too: what reads them has to be there by then.
    const nothing = new Blob()
    await Promise.all([MediaService.getMimeTypeFromBlob(nothing), MediaService.getSha256FromBlob(nothing)])
    await loadViewer()
    // Nobody who is called waits for the answers to load.
    await Promise.all([loadCallerBoard(), loadCall()])
  })

const loadProfiles = () => import('./profile-panels')

/**
 * What each panel shows. A feature adds its own panel here; one with heavy libraries as `fetched(async () => …)`. All of
 * this loads with the first session.
 */
export const PANEL_COMPONENTS: Partial<Record<PanelId, ComponentType>> = {
  [PanelId.ActiveCall]: fetched(loadCall),
  [PanelId.Auth]: AuthUiPanel,
  [PanelId.CallerBoard]: fetched(loadCallerBoard),
  [PanelId.Dialog]: ChatUiPanel,
  [PanelId.Home]: HomeUiPanel,
  [PanelId.Jobs]: JobsUiPanel,
  [PanelId.WebApps]: NavigatorUiPanel,
  [PanelId.Placeholder]: PlaceholderUiPanel,
  [PanelId.MyProfile]: fetched(async () => (await loadProfiles()).MyProfileUiPanel),
  [PanelId.ViewProfile]: fetched(async () => (await loadProfiles()).ViewProfileUiPanel),
  [PanelId.AdminPanel]: fetched(async () => (await loadProfiles()).CompanyAdminUiPanel),
  [PanelId.BusinessAdmin]: fetched(async () => (await loadProfiles()).BusinessAdminUiPanel),
  [PanelId.Viewer]: fetched(loadViewer),
}
