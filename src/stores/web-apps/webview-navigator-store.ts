/*
 * Drives one webview element and mirrors where it is into observable state. Commands such as
 * `navigateTo` go to the element, and its events come back through the handlers, which replace
 * `oState` as a whole. The address field has a value of its own, so that a page that arrives
 * leaves alone what somebody is typing. The element is made once, in the constructor, and keeps
 * its listeners until `destroy`.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { openPortrait } from 'src/core/media/portraits'
import { completeWebAddress } from 'src/core/addresses/web-address'
import { getBlobFromUrl } from 'src/storage/media/addresses'
import type { SessionStore } from '../session/session-store'
import type { Bookmark } from '../settings/user-settings'

/** The desktop shell's own element: a browser inside the window, with a history and a storage. */
export type WebviewElement = HTMLElement & {
  getURL(): string
  canGoToOffset(offset: number): boolean
  goToOffset(offset: number): void
  loadURL(url: string): Promise<void>
  reload(): void
}

type WebviewNavigatorState = {
  canPrev: boolean
  canNext: boolean
  url: string
  title: string
  favicons: readonly string[]
}

type Options = { params: string | Bookmark; showUrl: boolean; isPrivate: boolean }

/** A tab of the desktop app that shows any page. */
export class WebviewNavigatorStore extends BaseStore {
  readonly id: string = crypto.randomUUID()
  readonly isPrivate: boolean
  /** What the tab was opened for. */
  readonly params: string | Bookmark
  readonly element: WebviewElement

  /**
   * Tracked by reference only: a field changed in place would notify nobody, so each change passes
   * a new object to `setState`.
   */
  @observableRef accessor oState: WebviewNavigatorState = {
    canPrev: false,
    canNext: false,
    url: '',
    title: '',
    favicons: [],
  }
  /** The newest ones that the page has named. */
  private favicons: readonly string[] = []
  @observable accessor oHomeUrl = ''
  /** In the address field. */
  @observable accessor oInputUrl = ''
  @observable accessor oShowUrl: boolean
  /** To be loaded once there is an element. */
  @observable accessor oRequestedUrl: string | null

  constructor(
    readonly _session: SessionStore,
    { params, showUrl, isPrivate }: Options,
  ) {
    super('WebviewNavigator')
    this.params = params
    this.isPrivate = isPrivate
    // Has to be set before `getElement` runs, which makes it the home address and the `src`, and
    // then resets it to null.
    this.oRequestedUrl = typeof params === 'string' ? params : params.url
    this.oShowUrl = showUrl
    this.element = this.getElement()
    this.setupReactions(
      reaction(
        () => _session._root.oWindowIsFocused,
        isFocused => isFocused || this.closeUrlPanel(),
      ),
    )
  }

  @computed get cFavicon(): string | null {
    return this.oState.favicons[0] ?? null
  }

  /**
   * `removeEventListener` needs the very functions that were added, so a handler listed here must
   * be a bound method: an arrow function written in this list would be a new one on each access,
   * and `destroy` would not remove it.
   */
  private get events(): [type: string, listener: (event: Event) => void][] {
    return [
      ['did-navigate', this.handleDidNavigate],
      ['did-navigate-in-page', this.handleDidNavigate],
      ['page-title-updated', this.handlePageTitleUpdated as (event: Event) => void],
      ['page-favicon-updated', this.handlePageFaviconUpdated as (event: Event) => void],
    ]
  }

  @actionBound @log() getElement(): WebviewElement {
    const element = document.createElement('webview') as WebviewElement
    // In Electron, a partition outlives the app only with the prefix `persist:`; one named
    // `private:` stays in memory. The user's id in it keeps the storage of users apart. It must be
    // set before the first page loads, so all attributes go on before the element is handed out.
    // Without a requested address there is no `src`.
    const attributes = {
      useragent: `${navigator.userAgent} Quorl/1.0.0`,
      partition: `${this.isPrivate ? 'private' : 'persist'}:${this._session.userId}`,
      ...(this.oRequestedUrl && { src: this.oRequestedUrl }),
      allowpopups: '',
    }
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    for (const [type, listener] of this.events) element.addEventListener(type, listener)
    this.oHomeUrl = this.oRequestedUrl ?? ''
    this.oInputUrl = this.oHomeUrl
    this.oRequestedUrl = null
    return element
  }

  @bind @log() prev() {
    if (this.element.canGoToOffset(-1)) this.element.goToOffset(-1)
  }
  @bind @log() next() {
    if (this.element.canGoToOffset(1)) this.element.goToOffset(1)
  }
  @bind @log() navigateToHome() {
    if (this.oHomeUrl) this.navigateTo(this.oHomeUrl)
  }
  @bind @log() reload() {
    this.element.reload()
  }

  @bind @log() toggleUrlPanel() {
    this.setShowUrl(!this.oShowUrl)
  }
  @bind @log() closeUrlPanel() {
    this.setShowUrl(false)
  }

  /** What is no address of a web page changes nothing, and names no tab. */
  @bind @log() applyUrl() {
    const url = completeWebAddress(this.oInputUrl)
    if (url) this.navigateTo(url)
    else this.setInputUrl(this.oState.url || this.oHomeUrl)
  }

  @bind @log('url') navigateTo(url: string) {
    // A new array even if the old one was empty: an icon of the page being left that is still
    // being opened in `showFavicon` no longer matches it and is dropped.
    this.favicons = []
    this.setState({ ...this.oState, favicons: [], title: '' })
    this.element.loadURL(url).catch(() => undefined) // the page itself says why it doesn't load
  }

  @bind handleDidNavigate() {
    const { element } = this
    const url = element.getURL()
    // A page may arrive while somebody types where to go next.
    const isTyping = this.oShowUrl && this.oInputUrl !== (this.oState.url || this.oHomeUrl)
    // `isTyping` has to be worked out before this. With the field and the state both at page A,
    // the arrival of B would otherwise compare A with B, and an untouched field would count as
    // typed in.
    this.setState({ ...this.oState, url, canPrev: element.canGoToOffset(-1), canNext: element.canGoToOffset(1) })
    if (!isTyping) this.setInputUrl(url)
  }
  @bind handlePageTitleUpdated({ title }: Event & { title: string }) {
    this.setState({ ...this.oState, title })
  }
  @bind handlePageFaviconUpdated({ favicons }: Event & { favicons: string[] }) {
    this.favicons = favicons
    const [icon = ''] = favicons
    // An icon given as data reaches the state only once `openPortrait` has succeeded; until then
    // the earlier icons stay. An empty list takes the other way and clears them.
    if (/^\s*data:/i.test(icon)) void this.showFavicon(icon, favicons)
    else this.setState({ ...this.oState, favicons })
  }

  private async showFavicon(icon: string, favicons: readonly string[]) {
    const blob = await getBlobFromUrl(icon)
    const isShown = blob && (await openPortrait(blob))
    // Compared by reference, since a newer event or `navigateTo` may have replaced the list during
    // either wait.
    if (isShown && this.favicons === favicons) this.setState({ ...this.oState, favicons })
  }

  @bind override destroy() {
    super.destroy()
    for (const [type, listener] of this.events) this.element.removeEventListener(type, listener)
    this.element.remove()
  }

  @actionBound @log('value') setState(value: WebviewNavigatorState) {
    this.oState = value
  }
  @actionBound @log('value') setInputUrl(value: string) {
    this.oInputUrl = value
  }
  @actionBound @log('value') setShowUrl(value: boolean) {
    this.oShowUrl = value
  }
}
