import { CapacitorCookies } from '@capacitor/core'
import { when } from 'mobx'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'

/**
 * All users of a browser or a phone share what pages of other sites keep there: the next one would be in a hospital's
 * systems as the last one. The desktop app has a storage for each user.
 */
class WebLogins {
  /** Somebody may have logged in on such a page. */
  private areLikely = false

  /** Where the browser can, what the page keeps goes with the window's own page. */
  keepBriefly(frame: HTMLIFrameElement) {
    this.areLikely = true
    if (Environment.isWeb) frame.setAttribute('credentialless', '')
  }

  /** Whether they outlast the user who signs out. */
  outlast(isLastUser: boolean) {
    return this.areLikely && !(isLastUser && this.goWithPage)
  }

  /** Once a user has signed out. */
  async end({ sessionsStore, notificationsStore, stopAskingBeforeUnload }: RootStore) {
    if (Environment.isMobileApp) return CapacitorCookies.clearAllCookies()
    if (!this.areLikely || !this.goWithPage) return
    // Why somebody was signed out has to be read first.
    await when(() => sessionsStore.oSessions.size > 0 || !notificationsStore.firstError)
    if (sessionsStore.oSessions.size) return
    stopAskingBeforeUnload()
    location.reload()
  }

  private get goWithPage() {
    return Environment.isWeb && 'credentialless' in HTMLIFrameElement.prototype
  }
}

export const webLogins = new WebLogins()
