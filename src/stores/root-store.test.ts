/*
 * Drives a started root store through its public methods and through window and document events,
 * then reads the outcome from its observables and from mock calls. `device` and `root` are shared
 * by the tests and filled by the callback given to `startBeforeEach`. The push plugin and the
 * native app plugin are replaced by mocks, so the phone branches can run without a phone.
 */
import { runInAction } from 'mobx'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { INVITE_LINK_CHANNEL } from './links/app-links'
import type { RootStore } from './root-store'
import { runOn } from './settings/test-settings'
import { startBeforeEach, type TestDevice } from './test-device'

/**
 * Vitest moves `vi.mock` above the imports; a plain constant would not be initialised yet when the
 * mock's factory reads it.
 */
const push = vi.hoisted(() => ({
  requestPermissions: vi.fn<() => Promise<{ receive: string }>>(),
  clearNotifications: vi.fn<() => Promise<void>>(),
  updateApiUrl: vi.fn<(value: object) => Promise<void>>(),
  updateSocketUrl: vi.fn<(value: object) => Promise<void>>(),
  updateDeviceId: vi.fn<(value: object) => Promise<void>>(),
}))
vi.mock('src/core/plugins/push-notifications', () => ({ PushNotifications: push }))
// The listener call must give a promise, because the root store chains `catch` to it.
vi.mock('@capacitor/app', () => ({ App: { addListener: async () => undefined } }))

let device: TestDevice
let root: RootStore
startBeforeEach('browser', (...started) => ([device, root] = started))

it('the way back closes the menu, then leads from a single panel home', async () => {
  const { panelsStore } = await device.signIn(root, 'anna')
  const show = vi.spyOn(panelsStore, 'showPanel').mockReturnValue()
  const goBack = (...panels: PanelId[]) => {
    runInAction(() => (panelsStore.oVisiblePanels = new Set(panels)))
    root.handleBack()
  }
  // An open menu takes the first step back: `handleBack` returns before it looks at the panels, so
  // even a lone dialog stays.
  root.openMainMenu()
  goBack(PanelId.Dialog)
  expect([root.oMainMenu, show.mock.calls]).toEqual([false, []])
  goBack(PanelId.Home)
  // With two panels the size is not 1, so nobody is led home.
  goBack(PanelId.Home, PanelId.Dialog)
  expect(show).not.toHaveBeenCalled()
  goBack(PanelId.Dialog)
  expect(show).toHaveBeenCalledExactlyOnceWith(PanelId.Home)
})

it('a tab with the app in it asks before it is left, until the app itself reloads', () => {
  const leave = () => {
    // On an event that is not cancelable `preventDefault` has no effect, and `defaultPrevented`
    // would stay false.
    const event = new window.Event('beforeunload', { cancelable: true })
    window.dispatchEvent(event)
    return event.defaultPrevented
  }
  expect(leave()).toBe(true)
  root.stopAskingBeforeUnload()
  expect(leave()).toBe(false)
})

it('starts though the devices can not be listed', async () => {
  vi.stubGlobal('navigator', {
    language: 'en',
    mediaDevices: { addEventListener: () => undefined, enumerateDevices: () => Promise.reject(new Error('busy')) },
  })
  root = await device.start()
  // `openAuth` comes near the end of `initialize`, so a sign-in store shows that the steps before
  // it went through.
  expect(root.oAuthStore).toBeTruthy()
})

describe('push messages on phones', () => {
  beforeEach(() => {
    for (const call of Object.values(push)) call.mockReset().mockResolvedValue(undefined as never)
  })
  const errors = () => root.notificationsStore.errors.get('Modal' as never) ?? []

  it('one address that is not taken is reported and keeps none of the others back', async () => {
    runOn('phone', { isAndroidApp: true, isIosApp: false })
    push.updateSocketUrl.mockRejectedValue(new Error('no socket'))
    await root.initPushNotifications()
    expect(errors()).toEqual([{ message: 'flash.errors.something_went_wrong' }])
    expect(push.updateDeviceId).toHaveBeenCalledOnce()
    expect(push.requestPermissions).not.toHaveBeenCalled()
  })

  it('without permission nothing is set up', async () => {
    runOn('phone', { isIosApp: true })
    push.requestPermissions.mockResolvedValue({ receive: 'denied' })
    await root.initPushNotifications()
    expect([push.clearNotifications.mock.calls, push.updateApiUrl.mock.calls, errors()]).toEqual([[], [], []])
  })
})

it('a link that another tab was opened with waits until this page is seen; the last one counts', async () => {
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  const first = root.oUrlParserManagerStore
  const channel = new BroadcastChannel(INVITE_LINK_CHANNEL)
  const heard = new Promise<void>(resolve => {
    // A channel doesn't hear its own messages, so a second one listens. 'last' is posted after the
    // links: once it is heard, they have gone out before it.
    const listener = new BroadcastChannel(INVITE_LINK_CHANNEL)
    listener.onmessage = ({ data }) => {
      if (data !== 'last') return
      listener.close()
      resolve()
    }
  })
  const link = (token: string) => `${Environment.webAppUrl}/?params=${token}`
  // `b` replaces `a`; the foreign address comes later still but must not replace `b`.
  for (const message of [link('a'), link('b'), 'https://elsewhere.example/?params=c', 'last'])
    channel.postMessage(message)
  await heard
  // Compared by identity: a link taken too early would have put another parser store here.
  expect(root.oUrlParserManagerStore).toBe(first)

  visibility.mockReturnValue('visible')
  document.dispatchEvent(new window.Event('visibilitychange'))
  expect([root.oUrlParserManagerStore.url, first.destroyed]).toEqual([link('b'), true])
  channel.close()
  visibility.mockRestore()
})
