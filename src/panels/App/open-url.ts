import type { OpenUrl } from 'src/components/UI/ExternalLink/use-open-url'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { Environment } from 'src/core/environment/environment'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import type { RootStore } from 'src/stores/root-store'

/** Opens addresses outside the app: by the rules of the active session, else in the system's browser or a new tab. */
export const createOpenUrl =
  (root: Pick<RootStore, 'sessionsStore'>): OpenUrl =>
  url => {
    const session = root.sessionsStore.cActiveSession
    if (session) session.openExternalUrl(url).catch(error => console.error('An address did not open', error))
    else if (!isOpenableUrl(url)) return
    else if (Environment.isDesktopApp) desktopApi.openURL(url).catch(() => undefined)
    else window.open(url, '_blank', 'noopener,noreferrer')
  }
