import { AppUpdateType } from 'src/stores/updates-store'
import { expect, it } from 'vitest'
import { announcesUpdate, chooseScreen, type FrameState, type Screen } from './choose-screen'

const plain: FrameState = {
  isWeb: true,
  isMobileApp: false,
  hasCall: false,
  invited: false,
  continuedInBrowser: false,
  deviceBlocked: false,
  update: null,
  updateAccepted: false,
  updatePostponed: false,
}
const optional = { type: AppUpdateType.Optional, version: '2.0.0' }
const mandatory = { type: AppUpdateType.Mandatory, version: '2.0.0' }
const silent = { type: AppUpdateType.Silent, version: '2.0.0' }

it.each<[string, Partial<FrameState>, Screen]>([
  ['nothing special', {}, 'frame'],
  ['an invitation comes first', { invited: true, deviceBlocked: true, update: mandatory }, 'continueInBrowser'],
  [
    'once continued, the rest counts again',
    { invited: true, continuedInBrowser: true, deviceBlocked: true },
    'deviceBusy',
  ],
  ['the apps have no browser to continue in', { isWeb: false, invited: true }, 'frame'],
  ['a busy device before an update', { deviceBlocked: true, update: mandatory }, 'deviceBusy'],
  ['an offer may wait', { update: optional }, 'frame'],
  ['an accepted offer is carried out', { update: optional, updateAccepted: true }, 'update'],
  ['a mandatory update', { update: mandatory }, 'update'],
  ['a mandatory update that somebody has to put off', { update: mandatory, updatePostponed: true }, 'frame'],
  ['a silent update leaves the window as it is', { update: silent }, 'frame'],
  ['a call before everything', { hasCall: true, invited: true, deviceBlocked: true, update: mandatory }, 'frame'],
  ['phones update by their store', { isWeb: false, isMobileApp: true, update: mandatory }, 'frame'],
])('%s', (_, state, screen) => {
  expect(chooseScreen({ ...plain, ...state })).toBe(screen)
})

it('tells whoever uses a phone of a version once, and not during a call', () => {
  expect(announcesUpdate(true, mandatory, '1.0.0', false)).toBe(true)
  expect(announcesUpdate(true, mandatory, '1.0.0', true)).toBe(false)
  expect(announcesUpdate(true, mandatory, '2.0.0', false)).toBe(false)
  expect(announcesUpdate(true, mandatory, null, false)).toBe(false)
  expect(announcesUpdate(true, silent, '1.0.0', false)).toBe(false)
  expect(announcesUpdate(false, mandatory, '1.0.0', false)).toBe(false)
})
