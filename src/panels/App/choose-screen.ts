import { type AppUpdate, AppUpdateType } from 'src/stores/updates-store'

export type Screen = 'continueInBrowser' | 'deviceBusy' | 'update' | 'frame'

export type FrameState = {
  isWeb: boolean
  isAndroidApp: boolean
  /** Somebody talks, waits or is called. */
  hasCall: boolean
  invited: boolean
  continuedInBrowser: boolean
  deviceBlocked: boolean
  update: AppUpdate | null
  updateAccepted: boolean
}

/** What fills the window: one of the screens that replace everything, or the frame. */
export function chooseScreen(state: FrameState): Screen {
  if (state.hasCall) return 'frame' // nobody is heard and seen without a way to hang up
  if (state.isWeb && state.invited && !state.continuedInBrowser) return 'continueInBrowser'
  if (state.deviceBlocked) return 'deviceBusy'
  const mustUpdate = state.update && (state.update.type !== AppUpdateType.Optional || state.updateAccepted)
  return mustUpdate && !state.isAndroidApp ? 'update' : 'frame'
}

/** An Android user is told of each new version once. */
export function announcesUpdate(isAndroidApp: boolean, update: AppUpdate | null, informedVersion: string | null) {
  if (!isAndroidApp || !update || update.type === AppUpdateType.Silent) return false
  return Boolean(informedVersion) && informedVersion !== update.version
}
