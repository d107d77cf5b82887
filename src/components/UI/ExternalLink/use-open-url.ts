import { useContext } from 'react'
import { desktopApi } from 'src/core/desktop-api'
import { Environment } from 'src/core/environment'
import { isOpenableUrl } from 'src/core/external-url'
import { RootContext } from '../../contexts'

/** Opens an address outside the app: by the rules of the active session, else in the system's browser or a new tab. */
export function useOpenUrl(): (url: string) => void {
  const root = useContext(RootContext)
  return url => {
    const session = root?.sessionsStore.cActiveSession
    if (session) session.openExternalUrl(url).catch(error => console.error('An address did not open', error))
    else if (!isOpenableUrl(url)) return
    else if (Environment.isDesktopApp) desktopApi.openURL(url).catch(() => undefined)
    else window.open(url, '_blank', 'noopener,noreferrer')
  }
}
