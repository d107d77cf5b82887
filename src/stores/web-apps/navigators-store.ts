/*
 * Keeps the open web tabs and says which one is active, and holds what the dialogs for bookmarks
 * and for clearing data are waiting for. A target passes from `createTab` through a check of its
 * address to `makeTab`, which chooses a webview, a frame or nothing. Changes to the tabs worth
 * restoring reach the settings through a reaction, and `restoreTabs` reads them from there at the
 * next start. The dialogs take two steps: a request sets a field, and the method that confirms
 * reads it and sets it back.
 */
import { actionBound, computed, computedStruct, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { SEARCH_ENGINES } from 'src/core/settings/search-engines'
import { forgetLogins, forgetPatients } from 'src/core/study-search/stored-searches'
import { completeWebAddress } from 'src/core/addresses/web-address'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { Bookmark } from '../settings/user-settings'
import { IframeQidoComStore } from '../study-search/iframe-qido-com-store'
import { IframeNavigatorStore } from './iframe-navigator-store'
import { checkBookmark } from './system-web-apps'
import { WebviewNavigatorStore } from './webview-navigator-store'

export type NavigatorTab = WebviewNavigatorStore | IframeNavigatorStore

/**
 * Goes by the tab and not by the platform, since the desktop app has tabs of both kinds side by
 * side.
 */
export const isWebview = (tab: NavigatorTab | null): tab is WebviewNavigatorStore =>
  tab instanceof WebviewNavigatorStore

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : null)

/** The web applications that a user has open beside the chat, and their bookmarks. */
export class NavigatorsStore extends BaseStore {
  /**
   * Only the replacing of the list is observed. A tab pushed into it would reach neither the
   * active tab nor the settings.
   */
  @observableRef accessor oTabs: readonly NavigatorTab[] = []
  @observable accessor oActiveTabId: string | null = null
  /** True: a new one. */
  @observableRef accessor oEditBookmark: Bookmark | true | null = null
  /** Waits for a yes: true for the data of all web applications, or the origin of one. */
  @observable accessor oClearingCache: boolean | string = false

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Navigators')
    // Belongs to the root, so a later store on the same root finds it there, and `destroy` leaves
    // it alone.
    _root.iframeQidoComStore ??= new IframeQidoComStore(_root)
    // A reaction doesn't run for the value it starts with. The empty list of a new store therefore
    // doesn't overwrite the stored tabs before they are restored.
    this.setupReactions(reaction(() => this.cRestorableTabs, this.settings.setNavigatorTabs))
    if (Environment.isWeb) window.addEventListener('pagehide', this.forgetSecrets)
  }

  /** A browser's session ends with its page, but what its storage holds would outlive a reload. */
  @bind private forgetSecrets() {
    forgetPatients(this._session.userId)
    forgetLogins(this._session.userId)
  }

  private get settings() {
    return this._session.userSettingsStore
  }

  @computed get cActiveTab(): NavigatorTab | null {
    return this.oTabs.find(({ id }) => id === this.oActiveTabId) ?? null
  }

  /**
   * Compared by content: opening or closing a private tab gives an equal list, and nothing is
   * stored. An address forced into a frame is listed as the bookmark made up for it, so a browser
   * can restore it without `forceIframe`.
   */
  @computedStruct get cRestorableTabs(): (string | Bookmark)[] {
    return this.oTabs.flatMap(tab => {
      if (!isWebview(tab)) return tab.bookmark
      return tab.isPrivate ? [] : tab.params
    })
  }

  @bind @log() async initialize() {
    this.restoreTabs()
  }

  /** At once: what is stored meanwhile would be an incomplete list. */
  @actionBound @log() restoreTabs() {
    const { oNavigatorTabs } = this.settings
    if (oNavigatorTabs.length) for (const target of oNavigatorTabs) this.createTab(target)
    else this.createTab(SEARCH_ENGINES[this.settings.oSearchEngine].url)
  }

  /** Browsers and phones show bookmarks only, and other addresses with `forceIframe`. */
  @actionBound @log('target', 'isPrivate', 'forceIframe') createTab(
    target?: string | Bookmark,
    isPrivate = false,
    forceIframe = false,
  ) {
    const asked = target ?? SEARCH_ENGINES[this.settings.oSearchEngine].url
    // Restored targets come through here as well, so what was stored is checked like what is new.
    // Nothing comes back for an address such as `javascript:alert(1)`, and no tab is made.
    const params = typeof asked === 'string' ? completeWebAddress(asked) : checkBookmark(asked)
    // The address field is open from the start only when no target was given.
    const tab = params && this.makeTab(params, { showUrl: !target, isPrivate, forceIframe })
    if (!tab) return
    this.setTabs([...this.oTabs, tab])
    this.setActiveTabId(tab.id)
  }

  private makeTab(
    params: string | Bookmark,
    { forceIframe, ...options }: { showUrl: boolean; isPrivate: boolean; forceIframe: boolean },
  ): NavigatorTab | null {
    const isAddress = typeof params === 'string'
    // The app's own applications go into a frame here too; all else gets a webview.
    if (Environment.isDesktopApp && (isAddress || !params.system)) {
      return new WebviewNavigatorStore(this._session, { params, ...options })
    }
    if (!isAddress) return new IframeNavigatorStore(params)
    return forceIframe ? new IframeNavigatorStore({ id: crypto.randomUUID(), url: params, name: params }) : null
  }

  @actionBound @log('id') closeTab(id: string) {
    const tab = this.oTabs.find(other => other.id === id)
    if (!tab) return
    // Out of the list first, so that nobody who reads it finds a destroyed tab.
    this.setTabs(this.oTabs.filter(other => other !== tab))
    tab.destroy()
    // Still found, the active tab was not the one closed and stays active. Otherwise the id points
    // at nothing now, and the first tab takes over.
    if (this.cActiveTab) return
    this.setActiveTabId(this.oTabs[0]?.id ?? null)
    if (this.oTabs.length) return
    const { cAvailableSlots, hidePanel, showPanel } = this._session.panelsStore
    // With room for several panels this one can just go; with room for one, another has to take
    // its place.
    if (cAvailableSlots > 1) hidePanel(PanelId.WebApps)
    else showPanel(PanelId.Home)
  }

  @bind @log() createBookmark() {
    this.setEditBookmark(true)
  }
  @bind @log() closeEditBookmark() {
    this.setEditBookmark(null)
  }

  /** Stores what the open dialog has asked for. */
  @actionBound @log('name', 'url') saveBookmark(name: string, url: string) {
    const edited = this.oEditBookmark
    const { oNavigatorBookmarks: bookmarks, setNavigatorBookmarks } = this.settings
    // A new bookmark goes to the end, while a changed one keeps its place, its id and its other
    // fields. With no dialog open there is no id to match, and the bookmarks stay as they were.
    if (edited === true) setNavigatorBookmarks([...bookmarks, { id: crypto.randomUUID(), name, url }])
    else setNavigatorBookmarks(bookmarks.map(item => (item.id === edited?.id ? { ...item, name, url } : item)))
    this.closeEditBookmark()
  }

  @actionBound @log() deleteBookmark() {
    const edited = this.oEditBookmark
    if (!edited || edited === true) return
    this.settings.setNavigatorBookmarks(this.settings.oNavigatorBookmarks.filter(({ id }) => id !== edited.id))
    this.closeEditBookmark()
  }

  @bind @log() requestClearAllCache() {
    this.setClearingCache(true)
  }

  @bind @log() requestClearActiveTabCache() {
    // A frame gives false and an address that can't be parsed gives null; either way no question
    // is asked.
    const origin = isWebview(this.cActiveTab) && originOf(this.cActiveTab.oState.url)
    if (origin) this.setClearingCache(origin)
  }

  @bind @log() cancelClearCache() {
    this.setClearingCache(false)
  }

  @bind @log() async confirmClearCache(): Promise<void> {
    // Read before the dialog is closed, which sets the field to false. A second yes then finds
    // nothing to do.
    const asked = this.oClearingCache
    const origin = typeof asked === 'string' ? asked : undefined
    this.cancelClearCache()
    if (!asked) return
    try {
      await this._root.desktopApi?.clearPartitionCache(this._session.userId, origin)
    } catch (error) {
      return BaseStore.emitError(describeException(error))
    }
    // Reached only if the clearing didn't fail. Without an origin all tabs start anew, frames
    // included; with one, only the webviews that are on that site now, wherever they began.
    for (const tab of this.oTabs) if (!origin || (isWebview(tab) && originOf(tab.oState.url) === origin)) tab.reload()
  }

  @bind override destroy() {
    super.destroy()
    // The list itself is not emptied: that would count as a change, and the next start is to find
    // these tabs in the settings.
    for (const tab of this.oTabs) tab.destroy()
    window.removeEventListener('pagehide', this.forgetSecrets)
    // Signing out doesn't unload the page, so `pagehide` would come too late for this. The desktop
    // app keeps both.
    if (Environment.isWeb) this.forgetSecrets()
  }

  @actionBound @log() setTabs(value: readonly NavigatorTab[]) {
    this.oTabs = value
  }
  @actionBound @log('value') setActiveTabId(value: string | null) {
    this.oActiveTabId = value
  }
  @actionBound @log('value') setEditBookmark(value: Bookmark | true | null) {
    this.oEditBookmark = value
  }
  @actionBound @log('value') setClearingCache(value: boolean | string) {
    this.oClearingCache = value
  }
}
