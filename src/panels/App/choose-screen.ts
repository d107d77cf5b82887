import { type AppUpdate, AppUpdateType } from 'src/stores/updates-store'

export type Screen = 'continueInBrowser' | 'deviceBusy' | 'update' | 'frame'

export type FrameState = {
  isWeb: boolean
  isMobileApp: boolean
  /** Somebody talks, waits, is called, or is being recorded. */
  hasCall: boolean
  invited: boolean
  continuedInBrowser: boolean
  deviceBlocked: boolean
  update: AppUpdate | null
  updateAccepted: boolean
  updatePostponed: boolean
}

/** What fills the window: a screen that replaces everything, or the frame; an update lies over that. */
export function chooseScreen(state: FrameState): Screen {
  if (state.hasCall) return 'frame' // nobody is heard and seen without a way to end it
  if (state.isWeb && state.invited && !state.continuedInBrowser) return 'continueInBrowser'
  if (state.deviceBlocked) return 'deviceBusy'
  if (state.isMobileApp || !state.update) return 'frame' // the system's store has the phones' versions
  const isDue = state.update.type === AppUpdateType.Mandatory && !state.updatePostponed
  return isDue || (state.updateAccepted && state.update.type !== AppUpdateType.Silent) ? 'update' : 'frame'
}

/** Who uses a phone is told of each new version once. */
export function announcesUpdate(
  isMobileApp: boolean,
  update: AppUpdate | null,
  informedVersion: string | null,
  hasCall: boolean,
) {
  if (!isMobileApp || hasCall || !update || update.type === AppUpdateType.Silent) return false
  return Boolean(informedVersion) && informedVersion !== update.version
}
