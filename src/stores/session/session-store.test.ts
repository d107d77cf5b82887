/*
 * Decides which addresses may be opened, then drives sessions on a freshly started test device
 * from sign-in to their end. The first table needs no device; the cases after it share `device`
 * and `root`, which are set anew before each of them. Time is moved by faking the clock, and slow
 * server answers are held back with promises that a case resolves itself. Most checks look at what
 * remains afterwards: sessions, notifications, tabs, panels and stores.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { runInAction } from 'mobx'
import { StreamType } from 'src/core/records/call-enums'
import { RAM } from 'src/core/base/debug'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { WorkBeside } from 'src/core/loading/work-beside'
import { PanelId } from 'src/core/base/panel-id'
import type { CallStore } from '../calls/call-store'
import type { RootStore } from '../root-store'
import { runOn } from '../settings/test-settings'
import { startBeforeEach, type TestDevice } from '../test-device'
import { addressToOpen } from './external-address'

const MINUTE = 60_000

it.each([
  ['https://example.org/a?b#c', 'https://example.org/a?b#c'],
  ['anna@example.org', 'mailto:anna@example.org'],
  ['mailto:anna@example.org?subject=x', 'mailto:anna@example.org?subject=x'],
  ['MAILTO:anna@example.org', 'mailto:anna@example.org'],
  ['https://maps.example.org/@48.1,11.5,15z', 'https://maps.example.org/@48.1,11.5,15z'],
  ['https://user@example.org', 'https://user@example.org'],
  ['tel:+4930123', 'tel:+4930123'],
  ['javascript:alert(1)', undefined],
  ['javascript:alert(1)//@x.y', undefined],
  [' javascript:alert(1)', undefined],
  ['file:///etc/passwd', undefined],
  ['data:text/html,x', undefined],
  ['quorl://x', undefined],
  ['no address', undefined],
  ['', undefined],
])('%j opens %j', (text, href) => {
  // `toBe` tells null from undefined, so a refusal given as null is turned into undefined first.
  expect(addressToOpen(text) ?? undefined).toBe(href)
})

describe('a session', () => {
  let device: TestDevice
  let root: RootStore
  startBeforeEach('browser', (...started) => ([device, root] = started))
  afterEach(() => {
    vi.useRealTimers()
    // The first case switches to the desktop shell; without this the next ones would start with
    // its environment.
    runOn('browser', { isDesktopApp: false })
  })

  it('opens harmless links only: in a new window, or outside the desktop app', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue(null)
    const anna = await device.signIn(root, 'anna')
    for (const address of ['javascript:alert(1)', 'file:///etc/passwd', 'https://example.org/']) {
      void anna.openExternalUrl(address) // nothing to wait for: browsers block a window that comes late
      root.openExternalUrlInBrowser(address)
    }
    // Three addresses go two ways each, and only the https one gets through: once from the
    // session, once from the root. Nothing was awaited, so this also holds that the session
    // reaches `window.open` before its first await.
    expect(open.mock.calls).toEqual(Array(2).fill(['https://example.org/', '_blank', 'noopener,noreferrer']))

    const openURL = vi.fn<DesktopApi['openURL']>(async () => undefined)
    const createTab = vi.fn<(url: string) => void>()
    Object.assign(root, { desktopApi: { openURL } })
    // `destroy` is there for the end of the session, which calls it on the stores it goes through.
    Object.assign(anna, { navigatorsStore: { createTab, destroy: () => undefined } })
    runOn('shell', { isDesktopApp: true })
    anna.userSettingsStore.setLinksInWebApps(true)
    for (const address of ['anna@example.org', 'tel:+4930123', 'https://example.org/', 'file:///x'])
      await anna.openExternalUrl(address)
    expect([openURL.mock.calls, createTab.mock.calls]).toEqual([
      [['mailto:anna@example.org'], ['tel:+4930123']],
      [['https://example.org/', false, false]],
    ])
  })

  it('of a guest ends after two minutes without registration, for each guest', async () => {
    // Two guests show that each has a countdown of their own, and anna that an account has none.
    const guests = [await device.signInGuest(root, 'Max'), await device.signInGuest(root, 'Eva')]
    const anna = await device.signIn(root, 'anna')
    // Only the date is faked: the timeouts below still run in real time.
    vi.useFakeTimers({ toFake: ['Date'] })
    await device.dropConnection(root)
    await vi.waitUntil(() => guests.every(guest => guest.oRegisteredToSocket), 5000)
    // The guests are registered again by now, which stops their countdown, so even three minutes
    // later all three sessions are there.
    vi.setSystemTime(Date.now() + 3 * MINUTE)
    // Leaves real time for a check of the clock to happen; otherwise the size could be 3 merely
    // because nothing had looked yet.
    await new Promise(resolve => setTimeout(resolve, 1500))
    expect(root.sessionsStore.oSessions.size).toBe(3)

    root.socketApi.incrementRequestOffline()
    await vi.waitUntil(() => guests.every(guest => !guest.oRegisteredToSocket), 5000)
    // Five seconds short of the two minutes nobody may go. The 5000 ms added further down complete
    // them, and then only anna is left.
    vi.setSystemTime(Date.now() + 2 * MINUTE - 5000)
    await new Promise(resolve => setTimeout(resolve, 1500))
    expect(root.sessionsStore.oSessions.size).toBe(3)
    vi.setSystemTime(Date.now() + 5000)
    await vi.waitFor(() => expect([...root.sessionsStore.oSessions.values()]).toEqual([anna]), 3000)
    const told = [...root.notificationsStore.errors.values()].flat().map(({ options }) => options?.name)
    expect(told).toEqual(expect.arrayContaining(['Max', 'Eva']))
  })

  it('of a guest who has lost the connection for too long says so, and how to come back', async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    const guest = await device.signInGuest(root, 'Max')
    root.socketApi.incrementRequestOffline()
    await vi.waitUntil(() => !guest.oRegisteredToSocket, 5000)
    vi.setSystemTime(Date.now() + 3 * MINUTE)
    await vi.waitUntil(() => root.oAuthStore, 5000)
    const told = [...root.notificationsStore.errors.values()].flat().map(({ message }) => message)
    expect(told).toEqual(['flash.errors.guest_session_ended'])
  })

  it('of a guest warns before its time is over, then ends and takes the warning along', async () => {
    // Intervals and date move together when time is advanced, while timeouts stay real.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
    const guest = await device.signInGuest(root, 'Max')
    root.socketApi.serverTimeDelta = 0 // it has the same clock, but on a busy machine its words are late
    // Looked up anew at each call, since the warning comes and goes.
    const warning = () =>
      [...root.notificationsStore.errors.values()].flat().find(entry => entry.message.endsWith('session_will_end'))
    const left = guest.guestData!.expiration - Date.now()
    vi.advanceTimersByTime(left - 40 * MINUTE)
    expect(warning()).toBeUndefined()
    // 40 minutes were left without a warning; now it is 25, which is why its timeout must lie
    // between 20 and 30.
    vi.advanceTimersByTime(15 * MINUTE)
    expect(warning()).toMatchObject({ warning: true, options: { guestName: 'Max' } })
    expect(warning()!.timeout! / MINUTE).toBeGreaterThan(20)
    expect(warning()!.timeout! / MINUTE).toBeLessThanOrEqual(30)
    // 35 minutes from 25 before the end is 10 minutes past it.
    vi.advanceTimersByTime(35 * MINUTE)
    await vi.waitUntil(() => guest.destroyed && root.oAuthStore, 5000)
    // Ending a session removes the notifications of its user first.
    expect(warning()).toBeUndefined()
  })

  it('that is the last one takes idle workers along, for which browsers would keep deleted files on the disk', async () => {
    const terminate = vi.fn<(name: string) => void>()
    class Helper extends WorkBeside<{ done(): Promise<void>; wait(): Promise<void> }> {
      constructor(private readonly name: string) {
        super()
      }
      protected open = () => {
        const worker = {
          onmessage: null as ((event: object) => void) | null,
          postMessage([id, { name }]: [number, { name: string }]) {
            // Answers 'done' only, with the id of the request, so a helper that was asked to
            // 'wait' stays busy. The microtask lets `postMessage` return before the answer
            // arrives.
            if (name === 'done') queueMicrotask(() => worker.onmessage?.({ data: [id] }))
          },
          terminate: () => terminate(this.name),
        }
        return worker as unknown as Worker
      }
    }
    const [idle, busy] = [new Helper('idle'), new Helper('busy')]
    void idle.run('done', undefined)
    void busy.run('wait', undefined)
    const people = [await device.signIn(root, 'anna'), await device.signIn(root, 'ben')]
    for (const count of [0, 1]) {
      await root.sessionsStore.removeSession(people[count].userId)
      // After the first removal a session is still there and no worker stops. After the second
      // none is, and the idle one goes; the busy one still owes an answer and stays.
      expect(terminate.mock.calls).toEqual(count ? [['idle']] : [])
    }
  })

  it('leaves no store behind when its user signs out', async () => {
    const signInAndOut = async () => {
      const { userId } = await device.signIn(root, 'anna')
      await root.sessionsStore.removeSession(userId)
      await vi.waitUntil(() => root.oAuthStore, 5000)
      // Numbers in brackets differ from one store to the next, and so may the order: both are
      // evened out to compare the two rounds.
      return [...RAM.STORES.keys()].map(name => name.replace(/\(\d+\)/, '')).sort((a, b) => a.localeCompare(b))
    }
    // Stores that outlive any session appear in both rounds alike. One left behind by the first
    // sign-out would make the second list longer.
    expect(await signInAndOut()).toEqual(await signInAndOut())
  })

  it('names the tab of the introduction, and gives its room to a call', async () => {
    const { openIntroVideo, navigatorsStore, panelsStore, callManagerStore } = await device.signIn(root, 'anna')
    panelsStore.setAvailableWidth(1440)
    await openIntroVideo()
    expect(navigatorsStore.oTabs).toMatchObject([{ bookmark: { name: 'First steps' } }])
    expect(panelsStore.cNavigatorIsVisible).toBe(true)
    runInAction(() => (callManagerStore.oCalls = new Map([['1', { cIsActive: true } as CallStore]])))
    // The call closes the tab of the introduction, and its panel takes the place of the web apps.
    expect([navigatorsStore.oTabs, panelsStore.cVisiblePanelsArray]).toEqual([
      [],
      [PanelId.Home, PanelId.Dialog, PanelId.ActiveCall],
    ])
    await openIntroVideo() // during the call
    expect(navigatorsStore.oTabs).toHaveLength(1)
    // This call has nothing but `cIsActive`, so it is taken away before the session ends.
    runInAction(() => (callManagerStore.oCalls = new Map()))
  })

  it('shows a call that runs here also to whoever signs in meanwhile, and ends it before anything else can wait', async () => {
    const anna = await device.signIn(root, 'anna')
    const closeCall = vi.fn()
    const call = { cIsActive: true, localStreams: { [StreamType.Sharing]: {} }, closeCall } as unknown as CallStore
    runInAction(() => (anna.callManagerStore.oCalls = new Map([['1', call]])))
    const ben = await device.signIn(root, 'ben')
    expect(ben.panelsStore.oVisiblePanels.has(PanelId.ActiveCall)).toBe(true)

    let answer = () => {}
    // `destroy` waits for this promise in one of its steps. While it is open, only what comes
    // before that step can have happened, so the call must be closed by then.
    anna.deletionAnswer = new Promise<void>(resolve => (answer = resolve))
    const end = root.sessionsStore.removeSession(anna.userId)
    await vi.waitFor(() => expect(closeCall).toHaveBeenCalled())
    answer()
    await end
  })

  it('lets no message in any more while the server is asked why it has ended', async () => {
    const { userId, jobsManagerStore } = await device.signIn(root, 'anna')
    let answer = () => {}
    const session = root.sessionsStore.oSessions.get(userId)!
    session.deletionAnswer = new Promise<void>(resolve => (answer = resolve))
    const end = root.sessionsStore.removeSession(userId)
    // The stores end before the wait for the answer; if the order were turned round, this would
    // time out.
    await vi.waitFor(() => expect(jobsManagerStore.connectionsManager.destroyed).toBe(true))
    answer()
    await end
  })

  it('shows news that its user has not seen, once', async () => {
    const anna = await device.signIn(root, 'anna')
    const seen = anna.oUserRemoteData!.attributes.informed_news_version!.value!
    const { fetch } = globalThis
    let news: unknown
    // Only the news are made up, other requests reach the real `fetch`. `news` is read at each
    // request, so assigning it changes the next answer.
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) =>
      (address as string).includes('news.json') ? new Response(JSON.stringify({ news })) : fetch(address, init),
    )
    // The loop assigns the outer `news`. Undefined vanishes from the JSON, and `seen` itself is
    // not newer than what the user knows.
    for (news of [undefined, 0, seen, 'x']) {
      await anna.getNews()
      expect(anna.oNewsPrompt).toBeNull()
    }
    news = seen + 1
    await anna.getNews()
    expect(anna.oNewsPrompt).toEqual({ version: seen + 1, url: expect.stringMatching(`/int/${seen + 1}.html$`) })
    // What was changed since the profile was loaded stays.
    await anna.userSettingsStore.updateTwoFactorAuth(true)
    // Settings are taken over from the profile whenever it changes. Were an old copy of it written
    // back here, two-factor login would fall back to off.
    await anna.resolveNewsPrompt(false)
    await anna.getNews()
    expect([anna.oNewsPrompt, anna.userSettingsStore.oTwoFactorAuth]).toEqual([null, true])
    await anna.userSettingsStore.updateTwoFactorAuth(false)
    await anna.userSettingsStore.confirmDisableTwoFactorAuth(await device.server.newestCode())
  })
})
