import { PanelId } from 'src/core/base/panel-id'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'

type Asked = { root: RootStore; own: SessionStore; active: SessionStore | null; jobsEnabled: boolean }

/** When a panel is offered. `own` is the session whose window this is. */
export const PANEL_AVAILABILITY: Record<PanelId, (asked: Asked) => unknown> = {
  [PanelId.Home]: () => true,
  [PanelId.Dialog]: () => true,
  [PanelId.WebApps]: () => true,
  [PanelId.CallerBoard]: ({ root: { sessionsCallsStore: calls }, active }) =>
    active &&
    (active.userSettingsStore.oCallerPanelIconVisible || calls?.cHeldCalls.length || calls?.cIncomingCalls.length),
  [PanelId.ActiveCall]: ({ root }) => root.sessionsCallsStore?.cActiveCall,
  [PanelId.Auth]: ({ root }) => root.oAuthStore,
  [PanelId.MyProfile]: ({ own }) => own.oMyProfile,
  [PanelId.ViewProfile]: ({ own }) => own.oViewProfile,
  // Also while somebody else has the window: the images are there when the user comes back.
  [PanelId.Viewer]: ({ own }) => own.viewerStore.oSrcList?.length,
  [PanelId.AdminPanel]: ({ active }) => active?.oCompanyAdmin?.oShowUiPanel,
  [PanelId.BusinessAdmin]: ({ active }) => active?.oCompanyAdmin?.oActiveChildAccount,
  [PanelId.Jobs]: ({ own, jobsEnabled }) => jobsEnabled || own.jobsManagerStore.cFailedJobsCount.external,
  [PanelId.Placeholder]: () => true,
}
