import type { RootStore } from '../root-store'
import { AuthMode } from './auth-mode'

/** Somebody would have to begin again, or the server would believe in a login that nobody has. */
export function isSigningIn({ oAuthStore }: Pick<RootStore, 'oAuthStore'>): boolean {
  if (!oAuthStore) return false
  const { cBusy, oCodeRequired, oGuestCaptcha, _anonRlStore } = oAuthStore.loginStore
  const hasCaptcha = oGuestCaptcha !== null || _anonRlStore.oRlCaptcha !== null
  return oAuthStore.oAuthMode !== AuthMode.Login || cBusy || oCodeRequired || hasCaptcha
}
