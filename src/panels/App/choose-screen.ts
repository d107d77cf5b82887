import { type AppUpdate, AppUpdateType, type UpdatesStore } from 'src/stores/updates-store'

export type Screen = 'continueInBrowser' | 'deviceBusy' | 'update' | 'frame'

export type FrameState = {
  isWeb: boolean
  isMobileApp: boolean
  invited: boolean
  continuedInBrowser: boolean
  deviceBlocked: boolean
}

export type UpdateState = Pick<UpdatesStore, 'hasCall' | 'oUpdate' | 'oUpdateAccepted' | 'oPostponed'>

/** What fills the window: a screen that replaces everything, or the frame; an update lies over that. */
export function chooseScreen(state: FrameState, updates: UpdateState): Screen {
  if (updates.hasCall) return 'frame' // nobody is heard and seen without a way to end it
  if (state.isWeb && state.invited && !state.continuedInBrowser) return 'continueInBrowser'
  if (state.deviceBlocked) return 'deviceBusy'
  if (state.isMobileApp || !updates.oUpdate) return 'frame' // the system's store has the phones' versions
  const { type } = updates.oUpdate
  const isDue = type === AppUpdateType.Mandatory && !updates.oPostponed
  return isDue || (updates.oUpdateAccepted && type !== AppUpdateType.Silent) ? 'update' : 'frame'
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
