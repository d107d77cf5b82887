/*
 * Takes the one shared `webLogins` through three sign-outs. It remembers that a page was opened,
 * so the order of the steps matters: nothing opened yet, then a page opened and an error unread,
 * then another user still signed in. Sessions and notices are MobX observables because `end` waits
 * on them with `when`.
 */
import { observable, runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import type { RootStore } from '../root-store'
import { runOn } from '../settings/test-settings'
import { webLogins } from './web-logins'

it('the window begins anew once its last user has gone and has read why, and only if a page was open', async () => {
  runOn('browser')
  const reload = vi.fn<() => void>()
  vi.stubGlobal('location', { reload })
  vi.stubGlobal('HTMLIFrameElement', { prototype: { credentialless: false } })
  const sessions = observable.map<string, object>()
  const notices = observable({ firstError: { message: 'flash.errors.session_ended' } as object | null })
  const root = {
    sessionsStore: { oSessions: sessions },
    notificationsStore: notices,
    stopAskingBeforeUnload: () => undefined,
  } as unknown as RootStore
  const end = () => webLogins.end(root)
  const read = (isRead: boolean) => runInAction(() => (notices.firstError = isRead ? null : {}))

  read(true)
  await end()
  expect(reload).not.toHaveBeenCalled()

  webLogins.keepBriefly({ setAttribute: () => undefined } as unknown as HTMLIFrameElement)
  read(false)
  const waiting = end()
  // By now `end` is at its wait; a turn of microtasks would let one that doesn't wait reload.
  await Promise.resolve()
  expect(reload).not.toHaveBeenCalled()
  read(true)
  await waiting
  expect(reload).toHaveBeenCalledOnce()

  sessions.set('ben', {})
  await end()
  expect(reload).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})
