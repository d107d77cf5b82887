/*
 * Drives the tabs, bookmarks and clearing of data as a browser and as the desktop app. `runOn`
 * sets the platform, which the store reads when it is made and again with each new tab, so a test
 * that needs the start of the other platform calls `restart` after it. The session outlives such a
 * restart, and its settings carry the tabs over. Web pages are never loaded: `navigate` plays the
 * part of the shell's element.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { openPortrait } from 'src/core/media/portraits'
import { PanelId } from 'src/core/base/panel-id'
import { getBlobFromUrl } from 'src/storage/media/addresses'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession, runOn } from '../settings/test-settings'
import { isWebview, type NavigatorTab, NavigatorsStore } from './navigators-store'
import { SYSTEM_WEB_APPS } from './system-web-apps'
import type { WebviewElement, WebviewNavigatorStore } from './webview-navigator-store'

const ROSTER = { id: '1', name: 'Duty roster', url: 'https://roster.example/week' }
const [TABRIX] = SYSTEM_WEB_APPS
const clearPartitionCache = vi.fn<DesktopApi['clearPartitionCache']>(async () => undefined)
const panelsStore = {
  cAvailableSlots: 3,
  hidePanel: vi.fn<(panel: PanelId) => void>(),
  showPanel: vi.fn<(panel: PanelId) => void>(),
}

let session: ReturnType<typeof createTestSession>
let store: NavigatorsStore

/** As the next start finds them. */
function restart() {
  // There is no store before the first test. Later on, this closes the store of the test before
  // once more, after `afterEach` did, so `destroy` has to bear a second call.
  store?.destroy()
  store = new NavigatorsStore(session._root, session as unknown as SessionStore)
  // Not awaited: the tabs are restored before the first pause, so they are there when this
  // function returns.
  void store.initialize()
  return store
}

beforeEach(() => {
  runOn('browser', { isDesktopApp: false })
  const { root } = createTestRoot()
  Object.assign(root, { oWindowIsFocused: true, desktopApi: { clearPartitionCache } })
  session = Object.assign(createTestSession(root), { panelsStore })
  restart()
})
afterEach(() => {
  store.destroy()
  runOn('browser', { isDesktopApp: false })
  vi.clearAllMocks()
})

/**
 * The attribute gives the address as it was set, for a frame as well as for a webview.
 */
const goesTo = (tab: NavigatorTab) => tab.element.getAttribute('src')
const listTabs = () => store.oTabs.map(tab => [isWebview(tab) ? 'webview' : 'iframe', goesTo(tab)])

/** What the shell's element does of itself. */
function navigate(tab: NavigatorTab, url: string, back = false) {
  const element = tab.element as WebviewElement
  // These have to stand before the event, as the tab asks the element for its address and history.
  // Only a negative offset can succeed, so there is never a way forward.
  Object.assign(element, { getURL: () => url, canGoToOffset: (offset: number) => offset < 0 && back })
  element.dispatchEvent(new Event('did-navigate'))
}

it('a browser shows bookmarks, and other addresses only when asked to', () => {
  // Nothing is stored, so the start asks for the search page, which is a plain address and makes
  // no tab in a browser. The first two calls below come to nothing for the same reason.
  expect(listTabs()).toEqual([])
  store.createTab()
  store.createTab('https://a.example/')
  store.createTab(ROSTER)
  store.createTab(TABRIX)
  store.createTab('https://news.example/', false, true)
  expect(listTabs()).toEqual([
    ['iframe', ROSTER.url],
    ['iframe', TABRIX.url],
    ['iframe', 'https://news.example/'],
  ])
  expect(store.cActiveTab).toBe(store.oTabs[2])
  // The app's own application is the one that goes without a sandbox.
  expect(store.oTabs.map(tab => tab.element.hasAttribute('sandbox'))).toEqual([true, false, true])
})

it('the desktop app shows any web page, its own applications in a frame', () => {
  runOn('shell', { isDesktopApp: true })
  restart()
  expect(listTabs()).toEqual([['webview', 'https://duckduckgo.com/']])
  store.createTab(ROSTER)
  store.createTab(TABRIX)
  expect(listTabs().slice(1)).toEqual([
    ['webview', ROSTER.url],
    ['iframe', TABRIX.url],
  ])
  expect(store.oTabs[1].element.getAttribute('partition')).toBe('persist:1')
  store.createTab(undefined, true)
  // The 1 is the id of the user, not that of the bookmark: this tab has no bookmark. Without
  // `persist:` a partition is held in memory only.
  expect(store.oTabs[3].element.getAttribute('partition')).toBe('private:1')
})

it('what is no web page makes no tab, also where it was stored', () => {
  runOn('shell', { isDesktopApp: true })
  // A bad address by itself, one within a bookmark, and a bookmark with no address at all. The
  // changed address of a system application is another matter: that tab is kept and gets its own
  // address back.
  const bad = ['javascript:alert(1)', { ...ROSTER, url: 'javascript:alert(1)' }, { ...ROSTER, url: null as never }]
  session.userSettingsStore.setNavigatorTabs([...bad, ROSTER, { ...TABRIX, url: 'https://evil.example/' }])
  restart()
  expect(listTabs()).toEqual([
    ['webview', ROSTER.url],
    ['iframe', TABRIX.url],
  ])
})

it('tabs come back in their order after a restart, private ones do not', () => {
  // The store was started as a browser's, so no search page comes before these tabs.
  runOn('shell', { isDesktopApp: true })
  store.createTab(ROSTER)
  store.createTab(undefined, true)
  store.createTab('https://a.example/')
  restart()
  expect(listTabs().map(([, url]) => url)).toEqual([ROSTER.url, 'https://a.example/'])
  // Which tab was active is not stored. Each restored tab becomes the active one in turn, so the
  // last one remains.
  expect(store.cActiveTab).toBe(store.oTabs[1])
})

it.each([
  [3, 'hidePanel', PanelId.WebApps],
  [1, 'showPanel', PanelId.Home],
] as const)('with room for %i panels, closing the last tab leads on by %s', (slots, action, panel) => {
  panelsStore.cAvailableSlots = slots
  store.createTab(ROSTER)
  store.createTab(TABRIX)
  const [roster, tabrix] = store.oTabs
  store.closeTab(tabrix.id)
  expect([store.cActiveTab, tabrix.destroyed]).toEqual([roster, true])
  // As long as a tab is left, the panels stay as they are.
  expect(panelsStore[action]).not.toHaveBeenCalled()
  store.closeTab(roster.id)
  expect(panelsStore[action]).toHaveBeenCalledExactlyOnceWith(panel)
})

it('clearing the data of one page starts only the pages of its site anew', async () => {
  runOn('shell', { isDesktopApp: true })
  const reloaded: string[] = []
  // The second address begins with the same text as the origin of the others, so a comparison of
  // beginnings would reload it too. The third is opened last and is therefore the active tab,
  // whose origin is cleared.
  for (const url of ['https://a.example/1', 'https://a.example.evil/', 'https://a.example/2']) {
    store.createTab(url)
    navigate(store.cActiveTab!, url)
    Object.assign(store.cActiveTab!.element, { reload: () => reloaded.push(url) })
  }
  store.requestClearActiveTabCache()
  expect(store.oClearingCache).toBe('https://a.example')
  await store.confirmClearCache()
  expect(clearPartitionCache).toHaveBeenCalledExactlyOnceWith('1', 'https://a.example')
  expect([reloaded, store.oClearingCache]).toEqual([['https://a.example/1', 'https://a.example/2'], false])
})

it('the address field follows the page, and loads what is typed into it', () => {
  runOn('shell', { isDesktopApp: true })
  store.createTab(ROSTER)
  const tab = store.cActiveTab as WebviewNavigatorStore
  // Each load fails, and the tab has to catch that: a rejection left unhandled would fail the test
  // run.
  const loadURL = vi.fn<WebviewElement['loadURL']>(() => Promise.reject(new Error('no network')))
  Object.assign(tab.element, { loadURL })
  navigate(tab, 'https://roster.example/today', true)
  expect([tab.oInputUrl, tab.oState.canPrev, tab.oState.canNext]).toEqual(['https://roster.example/today', true, false])
  for (const typed of ['', 'two words', 'httpbin.org']) {
    tab.setInputUrl(typed)
    tab.applyUrl()
    expect(tab.oInputUrl).toBe(typed === 'httpbin.org' ? typed : 'https://roster.example/today')
  }
  tab.navigateToHome()
  expect(loadURL.mock.calls).toEqual([['https://httpbin.org'], [ROSTER.url]])
})

it('a page that arrives late leaves the address that somebody types meanwhile', () => {
  runOn('shell', { isDesktopApp: true })
  store.createTab('https://a.example')
  const tab = store.cActiveTab as WebviewNavigatorStore
  tab.setShowUrl(true)
  tab.setInputUrl('b.exam')
  navigate(tab, 'https://a.example/')
  expect(tab.oInputUrl).toBe('b.exam')
  // Closing the field ends the typing, so the next page may write its address there again.
  tab.closeUrlPanel()
  navigate(tab, 'https://a.example/2')
  expect(tab.oInputUrl).toBe('https://a.example/2')
})

it('a tab shows the icon of its page, unless drawing it would hold up the app', async () => {
  runOn('shell', { isDesktopApp: true })
  store.createTab(ROSTER)
  const tab = store.cActiveTab as WebviewNavigatorStore
  /** What is begun later ends later. */
  const name = async (icon: string) => {
    tab.element.dispatchEvent(Object.assign(new Event('page-favicon-updated'), { favicons: [icon] }))
    await openPortrait((await getBlobFromUrl(icon))!)
    return icon
  }
  const draw = (drawing: string) =>
    name(`data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg">${drawing}</svg>`)}`)
  /** Only its head, which tells its size. */
  const paint = (side: number) => {
    const head = Buffer.from('89504e470d0a1a0a0000000d49484452000000000000000000', 'hex')
    // A PNG has its width at byte 16 and its height at byte 20, high byte first, so this claims a
    // square picture.
    for (const at of [16, 20]) head.writeUInt32BE(side, at)
    return name(`data:image/png;base64,${head.toString('base64')}`)
  }
  // The group contains itself, so drawing it would have no end.
  await draw('<g id="a"><use href="#a"/></g>')
  expect(tab.cFavicon).toBeNull()
  // The file is tiny, but 16,000 by 16,000 pixels at four bytes each would take 1,024,000,000
  // bytes once unpacked.
  await paint(16_000)
  expect(tab.cFavicon).toBeNull()
  const drawn = await draw('<text>A</text>')
  expect(tab.cFavicon).toBe(drawn)
  // This one has no image data either, so it was the size that was refused above.
  const painted = await paint(32)
  expect(tab.cFavicon).toBe(painted)
})

it('a changed bookmark keeps its place', () => {
  const { userSettingsStore: settings } = session
  for (const name of ['a', 'b', 'c']) {
    store.createBookmark()
    store.saveBookmark(name, `https://${name}.example`)
  }
  const [first, second] = settings.oNavigatorBookmarks
  // The middle one of three is changed and the first then deleted, so the changed one must come
  // out first, with its id kept, and `c` after it.
  store.setEditBookmark(second)
  store.saveBookmark('B', 'https://b.example/new')
  store.setEditBookmark(first)
  store.deleteBookmark()
  expect(settings.oNavigatorBookmarks).toEqual([
    { id: second.id, name: 'B', url: 'https://b.example/new' },
    expect.objectContaining({ name: 'c' }),
  ])
  expect(store.oEditBookmark).toBeNull()
})

it.each([
  ['go with who signs out of a browser', 'browser', () => store.destroy(), false],
  ['go with who reloads its page', 'browser', () => window.dispatchEvent(new Event('pagehide')), false],
  ['stay with who signs out of the desktop app', 'shell', () => store.destroy(), true],
] as const)('the patients last looked for and the logins %s, and the archives stay', (_, platform, leave, isKept) => {
  // Before the restart, because the store listens for `pagehide` only if it is made in a browser.
  runOn(platform)
  restart()
  const archive = { id: 'a', title: 'Nordhafen', username: 'cipher', password: 'cipher' }
  const archives = { [session.userId]: [archive], ben: [archive] }
  sessionStorage.setItem('PacsServers', JSON.stringify({ value: archives }))
  sessionStorage.setItem('DicomFormFields', '{"value":{"a":{"PatientLastName":"Weber"}}}')
  leave()
  expect(sessionStorage.getItem('DicomFormFields')!.includes('Weber')).toBe(isKept)
  // Spreading `false` adds nothing, so the desktop app expects the archives untouched. In a
  // browser only the logins of this user are emptied; those of the other one stay.
  expect(JSON.parse(sessionStorage.getItem('PacsServers')!).value).toEqual({
    ...archives,
    ...(!isKept && { [session.userId]: [{ ...archive, username: '', password: '' }] }),
  })
  sessionStorage.clear()
})
