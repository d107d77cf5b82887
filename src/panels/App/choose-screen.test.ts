/*
 * Pins down the order in which chooseScreen weighs its conditions, and when announcesUpdate speaks
 * up. The table starts from a plain web window without call, invitation or update, and each row
 * changes just what its name speaks of. Rows with several conditions at once show which one wins.
 */
import { AppUpdateType } from 'src/stores/updates-store'
import { expect, it } from 'vitest'
import { announcesUpdate, chooseScreen, type FrameState, type Screen, type UpdateState } from './choose-screen'

/**
 * Typed as both parameters of chooseScreen together, so a new field in either type has to be given
 * a value here.
 */
const plain: FrameState & UpdateState = {
  isWeb: true,
  isMobileApp: false,
  hasCall: false,
  invited: false,
  continuedInBrowser: false,
  deviceBlocked: false,
  oUpdate: null,
  oUpdateAccepted: false,
  oPostponed: false,
}
const optional = { type: AppUpdateType.Optional, version: '2.0.0' }
const mandatory = { type: AppUpdateType.Mandatory, version: '2.0.0' }
const silent = { type: AppUpdateType.Silent, version: '2.0.0' }

// The row with a call sets an invitation, a busy device and a mandatory update as well, and still
// expects 'frame'. Moving the check for hasCall down in chooseScreen would break it.
it.each<[string, Partial<typeof plain>, Screen]>([
  ['nothing special', {}, 'frame'],
  ['an invitation comes first', { invited: true, deviceBlocked: true, oUpdate: mandatory }, 'continueInBrowser'],
  [
    'once continued, the rest counts again',
    { invited: true, continuedInBrowser: true, deviceBlocked: true },
    'deviceBusy',
  ],
  ['the apps have no browser to continue in', { isWeb: false, invited: true }, 'frame'],
  ['a busy device before an update', { deviceBlocked: true, oUpdate: mandatory }, 'deviceBusy'],
  ['an offer may wait', { oUpdate: optional }, 'frame'],
  ['an accepted offer is carried out', { oUpdate: optional, oUpdateAccepted: true }, 'update'],
  ['a mandatory update', { oUpdate: mandatory }, 'update'],
  ['a mandatory update that somebody has to put off', { oUpdate: mandatory, oPostponed: true }, 'frame'],
  ['a silent update leaves the window as it is', { oUpdate: silent }, 'frame'],
  ['a call before everything', { hasCall: true, invited: true, deviceBlocked: true, oUpdate: mandatory }, 'frame'],
  ['phones update by their store', { isWeb: false, isMobileApp: true, oUpdate: mandatory }, 'frame'],
])('%s', (_, state, screen) => {
  // One object serves as both arguments, since each parameter reads its own fields from it.
  const all = { ...plain, ...state }
  expect(chooseScreen(all, all)).toBe(screen)
})

// The first expectation is the one case that announces; those after it change one argument each
// and expect silence.
it('tells whoever uses a phone of a version once, and not during a call', () => {
  expect(announcesUpdate(true, mandatory, '1.0.0', false)).toBe(true)
  expect(announcesUpdate(true, mandatory, '1.0.0', true)).toBe(false)
  // The version on record equals the one offered, so this person has been told.
  expect(announcesUpdate(true, mandatory, '2.0.0', false)).toBe(false)
  // With no version on record there is nothing to compare with, and no announcement is made.
  expect(announcesUpdate(true, mandatory, null, false)).toBe(false)
  expect(announcesUpdate(true, silent, '1.0.0', false)).toBe(false)
  expect(announcesUpdate(false, mandatory, '1.0.0', false)).toBe(false)
})
