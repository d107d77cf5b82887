/*
 * Checks how the version limits that a server announces turn into a page reload in the browser, or
 * into a download and restart in the desktop app. Pure functions come first, in tables. The other
 * tests build a store with `start` or `startInShell`, put sessions into its root, send limits
 * through `announce`, and then move a fake clock. Outcomes are read from the store's observable
 * fields and from mocks for the reload, the shell and the sessions. Web storage and mock calls
 * last through a whole test, so a second store in the same test stands for the next start of the
 * app.
 */
import { observable, runInAction } from 'mobx'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { AuthMode } from './auth/auth-mode'
import { NotificationsStore } from './notifications-store'
import type { SessionStore } from './session/session-store'
import { createTestRoot, runOn } from './settings/test-settings'
import { AppUpdateType, chooseUpdate, reloadAddress, UpdatesStore } from './updates-store'

const { Silent, Mandatory, Optional } = AppUpdateType

it.each([
  ['1.1.9', '1.2.0', '1.2.0', '1.3.0', { type: Silent, version: '1.3.0' }],
  ['1.1.9', '1.2.0', '1.1.0', '1.2.0', { type: Mandatory, version: '1.2.0' }],
  ['1.2.0', '1.0.0', '1.0.0', '1.3.0', { type: Optional, version: '1.3.0' }],
  ['1.2.0-beta', '1.0.0', '1.0.0', '1.2.0', { type: Optional, version: '1.2.0' }],
  ['1.2.0', '1.2.0', '1.2.0', '1.2.0', null],
  ['1.10.0', '1.9.0', '1.9.0', '1.9.9', null],
  ['1.2.0', undefined, undefined, undefined, null],
])('app %s, min %s, minSilent %s, max %s', (app, min, minSilent, max, update) => {
  expect(chooseUpdate(app, { min, minSilent, max } as Parameters<typeof chooseUpdate>[1])).toEqual(update)
})

// An earlier t is replaced, not joined by a second one, so repeated reloads don't lengthen the
// address. The rest of the query must stay as written: a round trip through URLSearchParams would
// turn %20 into + and so change the text of params.
it.each([
  ['https://q.example/', 'https://q.example/?t=7'],
  ['https://q.example/?params=a%20b%2B+=&t=1#x', 'https://q.example/?params=a%20b%2B+=&t=7#x'],
])('the reload keeps query and fragment of %s', (address, reloaded) => {
  expect(reloadAddress(address, 7)).toBe(reloaded)
})

/** The page of a web application. */
const page = document.createElement('webview')

/** Somebody who is signed in, with an empty composer. */
const createSession = (isGuest = false) =>
  observable({
    isGuest,
    editorStore: {
      oContent: '',
      // MobX turns this getter into a computed value, so a test that only sets oContent also
      // changes what observers of cIsEmpty see.
      get cIsEmpty() {
        return !this.oContent
      },
      cHasLoadingTasks: false,
      oActiveMediaRecorderType: null as string | null,
      updateContent() {},
    },
    callManagerStore: { cCallsList: [] as object[], oCalls: new Map<string, object>() },
    communicationStore: { oSendingQueue: [] },
    viewerStore: { oSrcList: [] as object[], board: { oPart: { cHasMarks: false } } },
    chatStore: { _chatFileSaveStore: { oRunningSaves: 0 } },
    navigatorsStore: { oTabs: [{ element: page }] },
    oMyProfile: { isChanged: false },
    oCompanyAdmin: { oActiveChildAccount: { editor: { isChanged: false } } },
  })

// The app runs as 1.0.0 in these tests, so the three arguments of `announce` decide the type:
// 2.0.0 three times is Silent, 2.0.0 with minSilent 1.0.0 is Mandatory, and min 1.0.0 with max
// 1.1.0 is Optional.
describe('an announced version', () => {
  const replace = vi.fn<(address: string) => void>()
  const stopAskingBeforeUnload = vi.fn<() => void>()
  const startAskingBeforeUnload = vi.fn<() => void>()

  // Each call makes a fresh root and store but leaves web storage alone, so what an earlier store
  // wrote there is still found. `extra` is assigned last and can therefore replace anything on the
  // root, as the desktop tests do with desktopApi.
  function start(extra: object = {}) {
    const { root, receive } = createTestRoot()
    const notificationsStore = new NotificationsStore()
    Object.assign(root, { notificationsStore, stopAskingBeforeUnload, startAskingBeforeUnload }, extra)
    const store = new UpdatesStore(root)
    const setSessions = (...sessions: ReturnType<typeof createSession>[]) =>
      runInAction(() => {
        // The whole map is replaced within one action, so observers react once to the new set of
        // sessions. Calling `setSessions` without arguments signs everybody out.
        root.sessionsStore.oSessions = new Map(
          sessions.map((session, i) => [`${i}`, session as unknown as SessionStore]),
        )
      })
    return {
      store,
      setSessions,
      // Takes the way of a real server message: the limits arrive as a 'c:aui' event, not through
      // a method of the store.
      announce: (min: string, minSilent: string, max: string) => receive('c:aui', { min, minSilent, max }),
    }
  }

  beforeEach(() => {
    runOn('browser', { appVersion: '1.0.0', isDesktopApp: false })
    // Both storages outlive a store, so attempts remembered by one test would otherwise keep the
    // next one from reloading or installing by itself.
    sessionStorage.clear()
    localStorage.clear()
    replace.mockClear()
    stopAskingBeforeUnload.mockClear()
    // The address already has a query, so the expected pattern also proves that t is appended with
    // & and that a=1 survives. The stub records `replace` and does not navigate, so the same
    // document goes on to the next expectation.
    vi.stubGlobal('location', { href: 'https://q.example/?a=1', replace })
    // Waits of up to ten minutes pass only when a test advances the clock, which makes both sides
    // of a limit testable: nothing at 599,999 ms, the effect one millisecond later.
    vi.useFakeTimers()
    return () => vi.useRealTimers()
  })

  it('reloads the page by itself once; an old page that is still served then asks', () => {
    start().announce('2.0.0', '2.0.0', '2.0.0')
    expect(replace).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^https:\/\/q\.example\/\?a=1&t=\d+$/))
    expect(stopAskingBeforeUnload).toHaveBeenCalledOnce()

    // The second store plays the page after the reload, still at 1.0.0 because the old files were
    // served again. A further reload by itself would loop, so the same announcement now shows up
    // as Mandatory. The counts add up over both stores: one automatic, one accepted, and one
    // automatic again for 2.1.0, since the memory holds for a version and not for reloads in
    // general.
    const { store, announce } = start()
    announce('2.0.0', '2.0.0', '2.0.0')
    expect(replace).toHaveBeenCalledOnce()
    expect(store.oUpdate).toEqual({ type: Mandatory, version: '2.0.0' })
    void store.acceptUpdate()
    expect(replace).toHaveBeenCalledTimes(2)
    announce('2.1.0', '2.1.0', '2.1.0')
    expect(replace).toHaveBeenCalledTimes(3)
  })

  it('reloads no page by itself in which somebody is signed in, until they have signed out', async () => {
    const { announce, setSessions, store } = start()
    setSessions(createSession())
    for (let connection = 0; connection < 2; connection++) announce('2.0.0', '2.0.0', '2.0.0')
    // What decides about a restart is loaded by a dynamic import. Without this wait the next
    // expectation could pass merely because that module had not arrived yet.
    await vi.dynamicImportSettled()
    expect(replace).not.toHaveBeenCalled()
    // Why a session has ended, and what has gone with it, stays until somebody has read it.
    store._root.notificationsStore.addError({ message: 'flash.errors.session_ended', flash: true })
    setSessions()
    // Nobody is signed in any more, yet ten minutes change nothing while the error is unread. Once
    // `shiftError` has taken it away, one second is enough.
    vi.advanceTimersByTime(600_000)
    expect(replace).not.toHaveBeenCalled()
    store._root.notificationsStore.shiftError()
    vi.advanceTimersByTime(1000)
    expect(replace).toHaveBeenCalledOnce()
    store.destroy()
  })

  it.each<[string, object]>([
    ['waits for the server', { cBusy: true }],
    ['waits for the mailed code', { oCodeRequired: true }],
    ['reads a captcha', { oGuestCaptcha: {} }],
    ['turns a picture upright', { _anonRlStore: { oRlCaptcha: {} } }],
    ['registers', { oAuthMode: AuthMode.Register }],
  ])('reloads no page by itself in which somebody %s, until they are done', async (_, state) => {
    const _anonRlStore = { oRlCaptcha: null }
    const idle = { cBusy: false, oCodeRequired: false, oGuestCaptcha: null, oAuthMode: AuthMode.Login, _anonRlStore }
    // Each row changes one field of an idle form, so a failure names the one condition that was
    // overlooked. The form is observable because the store has to notice later when the field goes
    // back to idle.
    const form = observable({ ...idle, ...state })
    const oAuthStore = { loginStore: form, get oAuthMode() { return form.oAuthMode } } // biome-ignore format: short
    const { announce } = start({ oAuthStore })
    announce('2.0.0', '2.0.0', '2.0.0')
    await vi.dynamicImportSettled()
    vi.advanceTimersByTime(600_000)
    expect(replace).not.toHaveBeenCalled()
    // The form sends itself only a moment after the picture has gone.
    for (const cBusy of [false, true]) runInAction(() => Object.assign(form, idle, { cBusy }))
    vi.advanceTimersByTime(600_000)
    expect(replace).not.toHaveBeenCalled()
    // Assigning `idle` resets every field that a row may have changed. The reload then comes
    // within a second and not at once, and that short delay is what bridges the gap between a
    // solved captcha and the busy state after it.
    runInAction(() => Object.assign(form, idle))
    vi.advanceTimersByTime(1000)
    expect(replace).toHaveBeenCalledOnce()
  })

  it('asks where the server has no files of the old version any more that would tell whether it may go on', async () => {
    // `doMock` is not hoisted and affects only imports that follow it, so the store's own dynamic
    // import fails here as it would for a file that is gone. `doUnmock` at the end gives later
    // tests the real module back.
    vi.doMock('./restarts', () => Promise.reject(new Error('404')))
    const { announce, setSessions, store } = start()
    setSessions(createSession())
    announce('2.0.0', '2.0.0', '2.0.0')
    await vi.waitFor(() => expect(store.oUpdate?.type).toBe(Mandatory))
    expect(replace).not.toHaveBeenCalled()
    vi.doUnmock('./restarts')
  })

  it('leaves the window to whoever is being recorded', () => {
    const { store, setSessions } = start()
    const session = createSession()
    setSessions(session)
    expect(store.hasCall).toBe(false)
    // No call exists in this session, so a running recorder alone makes `hasCall` true.
    runInAction(() => (session.editorStore.oActiveMediaRecorderType = 'audio'))
    expect(store.hasCall).toBe(true)
  })

  it('that was put off asks again with the next one, or once nobody is signed in, but not with each connection', () => {
    const { store, announce, setSessions } = start()
    setSessions(createSession())
    // Puts the update off and then announces a version as both min and max, with minSilent at
    // 1.0.0, so that it stays Mandatory. The result tells whether the delay survived: true for the
    // same version, false for a newer one.
    const announceAgain = (version: string) => {
      void store.postponeUpdate()
      announce(version, '1.0.0', version)
      return store.oPostponed
    }
    announce('2.0.0', '1.0.0', '2.0.0')
    expect([announceAgain('2.0.0'), announceAgain('2.1.0')]).toEqual([true, false])
    setSessions() // nobody has anything to finish any more
    // 2.1.0 was announced just before, so the version is not new. Only the missing sessions
    // explain why the delay is dropped this time.
    expect(announceAgain('2.1.0')).toBe(false)
  })

  it('waits to be accepted when it is optional or mandatory', () => {
    const { store, announce } = start()
    announce('1.0.0', '1.0.0', '1.1.0')
    announce('2.0.0', '1.0.0', '2.0.0')
    // These limits offer nothing to 1.0.0, but the Mandatory update shown before stays. An
    // announcement without an update does not withdraw one.
    announce('1.0.0', '1.0.0', '1.0.0')
    expect([store.oUpdate?.type, replace.mock.calls]).toEqual([Mandatory, []])
  })

  describe('in the desktop app', () => {
    const shell = {
      on: desktopApi.on,
      downloadUpdate: vi.fn<(silent: boolean) => Promise<void>>(async () => undefined),
      restoreWindow: vi.fn<() => Promise<void>>(async () => undefined),
      quitAndInstall: vi.fn<() => Promise<void>>(async () => undefined),
    }
    const removeAllSessions = vi.fn<(forUpdate: boolean) => Promise<void>>(async () => undefined)
    const incrementRequestOffline = vi.fn<() => void>()
    const decrementRequestOffline = vi.fn<() => void>()
    const restoreSessions = vi.fn<(logins: object) => Promise<void>>(async () => undefined)

    function startInShell() {
      runOn('shell', { isDesktopApp: true })
      const started = start({ desktopApi: shell, readSavedLogins: async () => ({ ben: 'login' }) })
      const { _root } = started.store
      Object.assign(_root.sessionsStore, { removeAllSessions, restoreSessions })
      Object.assign(_root.socketApi, { incrementRequestOffline, decrementRequestOffline })
      return started
    }
    beforeEach(() => {
      // Clears the recorded calls and keeps the implementations, so the shell's methods still
      // return resolved promises. The mocks are shared by the whole block, and the exact counts
      // below depend on this.
      vi.clearAllMocks()
    })

    it('optional: sessions end for it, once; a failed download is tried again; a notice comes before the end', async () => {
      const { store, announce } = startInShell()
      announce('1.0.0', '1.0.0', '1.1.0')
      announce('1.0.0', '1.0.0', '1.1.0') // comes with every connection
      expect(shell.restoreWindow).toHaveBeenCalledOnce()
      // The second call starts before the first has finished, like a double click. One download
      // results, with false because somebody asked for it.
      await Promise.all([store.acceptUpdate(), store.acceptUpdate()])
      expect(shell.downloadUpdate).toHaveBeenCalledExactlyOnceWith(false)
      store.handleDesktopDownloadProgress({ percent: 40 })
      store.handleDesktopUpdateError()
      expect([store.oError, store.oUpdateAccepted]).toEqual([true, true])
      // Accepting again after an error clears the error and the old progress of 40 percent and
      // starts over, but the sessions are already gone: `removeAllSessions` and the offline
      // request stay at one call each.
      await store.acceptUpdate()
      expect([store.oError, store.oDownloadProgress]).toEqual([false, null])
      expect(removeAllSessions).toHaveBeenCalledExactlyOnceWith(true)
      expect(incrementRequestOffline).toHaveBeenCalledOnce()

      store.handleDesktopUpdateDownloaded()
      vi.advanceTimersByTime(4999)
      expect([store.oShowPreinstallMessage, shell.quitAndInstall.mock.calls]).toEqual([true, []])
      vi.advanceTimersByTime(1)
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
    })

    it('silent: installs at once; one that fails shows itself, so that nobody sits in front of an empty window', () => {
      const { store, announce } = startInShell()
      announce('2.0.0', '2.0.0', '2.0.0')
      expect(shell.downloadUpdate).toHaveBeenCalledExactlyOnceWith(true)
      store.handleDesktopUpdateDownloaded()
      // A silent update that nobody stands in the way of skips the five seconds of notice and
      // installs in the same tick.
      expect([store.oShowPreinstallMessage, shell.quitAndInstall.mock.calls.length]).toEqual([false, 1])
      expect(removeAllSessions).not.toHaveBeenCalled()

      store.handleDesktopUpdateError()
      announce('2.0.0', '2.0.0', '2.0.0')
      expect([store.oUpdate?.type, store.oError]).toEqual([Mandatory, true])
      expect(shell.downloadUpdate).toHaveBeenCalledOnce()
    })

    it('silent: one that can’t be loaded is tried again with the next connection, and shows itself to nobody who is busy', async () => {
      const { store, announce, setSessions } = startInShell()
      setSessions(createSession())
      announce('2.0.0', '2.0.0', '2.0.0')
      // Two rounds with opposite ends. In the first, an announcement one millisecond before the
      // ten minutes are over starts a second download, so the update stays Silent. In the second
      // none comes, and after ten quiet minutes the failure surfaces as Mandatory.
      for (const type of [Silent, Mandatory]) {
        store.handleDesktopUpdateError()
        await vi.dynamicImportSettled()
        vi.advanceTimersByTime(599_999)
        expect(store.oUpdate?.type).toBe(Silent)
        if (type === Silent) announce('2.0.0', '2.0.0', '2.0.0')
        vi.advanceTimersByTime(1)
        expect(store.oUpdate?.type).toBe(type)
      }
      expect(shell.downloadUpdate).toHaveBeenCalledTimes(2)
    })

    it('silent: a version that the system refuses to install does not end the app after each start', () => {
      const first = startInShell()
      first.announce('2.0.0', '2.0.0', '2.0.0')
      first.store.handleDesktopUpdateDownloaded()
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()

      sessionStorage.clear() // it ends with the app
      // The second start finds only what localStorage still holds. 2.0.0 is then neither loaded
      // nor installed again, so the two downloads counted at the end belong to the first start and
      // to 2.0.1.
      const { store, announce } = startInShell()
      announce('2.0.0', '2.0.0', '2.0.0')
      store.handleDesktopUpdateDownloaded()
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
      expect(store.oUpdate?.type).toBe(Mandatory)
      announce('2.0.1', '2.0.1', '2.0.1')
      expect([store.oUpdate?.type, shell.downloadUpdate.mock.calls.length]).toEqual([Silent, 2])
    })

    it.each<[string, (session: ReturnType<typeof createSession>, isBusy: boolean) => void]>([
      ['writes', ({ editorStore }, isBusy) => (editorStore.oContent = isBusy ? 'Dear' : '')],
      ['talks or is called', ({ callManagerStore }, isBusy) => (callManagerStore.cCallsList = isBusy ? [{}] : [])],
      ['is a guest', (session, isBusy) => (session.isGuest = isBusy)],
      ['has images open', ({ viewerStore }, isBusy) => (viewerStore.oSrcList = isBusy ? [{}] : [])],
      ['corrects their profile', ({ oMyProfile }, isBusy) => (oMyProfile.isChanged = isBusy)],
      [
        'corrects the profile of a member',
        ({ oCompanyAdmin }, isBusy) => (oCompanyAdmin.oActiveChildAccount.editor.isChanged = isBusy),
      ],
      ['saves files', ({ chatStore }, isBusy) => (chatStore._chatFileSaveStore.oRunningSaves = Number(isBusy))],
    ])('silent: installs nothing while somebody %s, nor right after it, and loads it only once', async (_, setBusy) => {
      const { store, announce, setSessions } = startInShell()
      const session = createSession()
      runInAction(() => setBusy(session, true))
      // The idle session comes first, so looking at one session alone would miss the busy one.
      setSessions(createSession(), session)
      announce('2.0.0', '2.0.0', '2.0.0')
      store.handleDesktopUpdateDownloaded()
      announce('2.0.0', '2.0.0', '2.0.0')
      await vi.dynamicImportSettled()
      expect([shell.restoreWindow, shell.quitAndInstall].map(({ mock }) => mock.calls)).toEqual([[], []])
      // What they have saved with their last press may still be on its way to the disk.
      runInAction(() => setBusy(session, false))
      // The ten minutes start anew whenever somebody becomes busy, and also with a mere pointer
      // press. Three stretches of 599,999 ms therefore pass without an install, and only a full
      // 600,000 ms after the press brings it.
      vi.advanceTimersByTime(599_999)
      runInAction(() => setBusy(session, true))
      vi.advanceTimersByTime(600_000)
      runInAction(() => setBusy(session, false))
      vi.advanceTimersByTime(599_999)
      dispatchEvent(new Event('pointerdown'))
      vi.advanceTimersByTime(599_999)
      expect(shell.quitAndInstall).not.toHaveBeenCalled()
      vi.advanceTimersByTime(1)
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
      expect(shell.downloadUpdate).toHaveBeenCalledOnce()
      expect(stopAskingBeforeUnload).toHaveBeenCalledOnce() // the window would not close
    })

    it('silent: ends the app neither under whoever turns the pages of a series or listens, nor while they write in a web application', async () => {
      const { store, announce, setSessions } = startInShell()
      const player = document.createElement('audio')
      // The elements have to be in the document: a detached one can't take the focus, and its
      // events would not pass the window.
      document.body.append(page, player)
      onTestFinished(() => [page, player].forEach(element => element.remove()))
      setSessions(createSession())
      announce('2.0.0', '2.0.0', '2.0.0')
      store.handleDesktopUpdateDownloaded()
      await vi.dynamicImportSettled()
      vi.advanceTimersByTime(599_999)
      dispatchEvent(new Event('wheel'))
      vi.advanceTimersByTime(599_999)
      // This event does not bubble, so outside the player it is heard only by a listener in the
      // capture phase.
      player.dispatchEvent(new Event('timeupdate'))
      vi.advanceTimersByTime(599_999)
      expect(shell.quitAndInstall).not.toHaveBeenCalled()
      // Nobody outside hears what is pressed there.
      page.focus()
      // The focus alone holds the install back, for a full ten minutes without any event. After
      // `blur` the whole wait is due again.
      vi.advanceTimersByTime(600_000)
      expect(shell.quitAndInstall).not.toHaveBeenCalled()
      page.blur()
      vi.advanceTimersByTime(600_000)
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
    })

    it('what was loaded by itself is not installed unasked once people have to be asked', async () => {
      const { store, announce } = startInShell()
      announce('2.0.0', '2.0.0', '2.0.0')
      announce('2.0.0', '1.0.0', '2.0.0') // the server's settings have changed meanwhile
      store.handleDesktopUpdateDownloaded()
      vi.advanceTimersByTime(600_000)
      expect([store.oShowPreinstallMessage, shell.quitAndInstall.mock.calls]).toEqual([false, []])
      await store.acceptUpdate()
      vi.advanceTimersByTime(5000)
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
    })

    it('whoever had to leave for a download that fails can go back', async () => {
      const { store, announce } = startInShell()
      announce('1.0.0', '1.0.0', '1.1.0')
      let finishLeaving = () => {}
      // Keeps the removal of the sessions open until `finishLeaving` is called, so the failure and
      // the way back both begin while people are still being signed out. The update's fields must
      // be reset at once, before that promise settles.
      removeAllSessions.mockReturnValueOnce(new Promise(resolve => (finishLeaving = resolve)))
      void store.acceptUpdate()
      store.handleDesktopUpdateError()
      const back = store.postponeUpdate()
      expect([store.oUpdateAccepted, store.oError, store.oUpdate?.type]).toEqual([false, false, Optional])
      finishLeaving()
      await back
      const order = [incrementRequestOffline, decrementRequestOffline, restoreSessions]
      expect(order.map(({ mock }) => mock.calls)).toEqual([[[]], [[]], [[{ ben: 'login' }]]])
      // Going back also resets the attempt: accepting once more ends the restored sessions a
      // second time.
      await store.acceptUpdate()
      expect(removeAllSessions).toHaveBeenCalledTimes(2)
    })

    it.each<[string, boolean, (session: ReturnType<typeof createSession>) => void]>([
      ['nothing', false, () => {}],
      ['notes', true, ({ editorStore }) => (editorStore.oContent = 'A letter. Notes')],
      ['marks', true, ({ viewerStore }) => (viewerStore.board.oPart.cHasMarks = true)],
    ])('an accepted one lets whoever was called talk to the end, and asks about %s of then', async (_, asks, work) => {
      const { store, announce, setSessions } = startInShell()
      const session = createSession()
      runInAction(() => (session.editorStore.oContent = 'A letter.'))
      setSessions(session)
      announce('2.0.0', '1.0.0', '2.0.0')
      await import('./restarts') // once loaded, it notes at once what there is to lose
      // 'A letter.' is already in the composer at this moment and so counts as known to whoever
      // accepts. Only what is added afterwards, a longer text or marks on an image, makes the
      // store ask again.
      void store.acceptUpdate()
      await vi.dynamicImportSettled()
      runInAction(() => session.callManagerStore.oCalls.set('call', {}))
      store.handleDesktopUpdateDownloaded()
      vi.advanceTimersByTime(600_000)
      runInAction(() => work(session))
      expect(shell.quitAndInstall).not.toHaveBeenCalled()
      runInAction(() => session.callManagerStore.oCalls.clear())
      // No timer moves between the end of the call and this line, so the install follows the
      // hang-up directly. With new work the acceptance is withdrawn instead, and the notice with
      // it.
      expect(shell.quitAndInstall).toHaveBeenCalledTimes(asks ? 0 : 1)
      expect([store.oUpdateAccepted, store.oShowPreinstallMessage]).toEqual([!asks, !asks])

      if (!asks) return
      // The second acceptance covers the new work as well. The file is already loaded, so only the
      // five seconds of notice remain and the download count stays at one.
      void store.acceptUpdate()
      await vi.dynamicImportSettled()
      vi.advanceTimersByTime(5000)
      expect(shell.quitAndInstall).toHaveBeenCalledOnce()
      expect(shell.downloadUpdate).toHaveBeenCalledOnce()
    })
  })
})
