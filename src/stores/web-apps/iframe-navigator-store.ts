import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { TABRIX_TAB_ID } from 'src/core/study-search/messages'
import type { Bookmark } from '../settings/user-settings'
import { webLogins } from './web-logins'

/** A page from elsewhere may do its work, but not lead the whole window away: what is being written would be lost. */
const FOREIGN_PAGE_RIGHTS =
  'allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-downloads'

/** A tab that shows a bookmark in a frame of the page. */
export class IframeNavigatorStore extends BaseStore {
  readonly id: string = crypto.randomUUID()
  readonly element = document.createElement('iframe')

  constructor(readonly bookmark: Bookmark) {
    super('IframeNavigator')
    this.element.title = bookmark.name
    this.element.allowFullscreen = true
    if (!bookmark.system) {
      this.element.setAttribute('sandbox', FOREIGN_PAGE_RIGHTS)
      webLogins.keepBriefly(this.element)
    }
    // Until it has its colours, the app's own page lets the ground behind it through: nothing flashes in a dark room.
    if (bookmark.id === TABRIX_TAB_ID)
      Object.assign(this.element.style, { colorScheme: 'light', background: 'var(--surface)' })
    this.element.src = bookmark.url
  }

  @bind @log() reload() {
    const { element, bookmark } = this
    // By way of an empty page: to an address with a "#", the page would only scroll.
    element.addEventListener('load', () => element.contentWindow?.location.replace(this.address.href), { once: true })
    if (element.contentWindow) element.contentWindow.location.replace('about:blank')
    else element.src = bookmark.url
  }

  /** Only the bookmarked site gets it, wherever the frame has been led since. */
  @bind sendMessage(message: { type: string; payload?: unknown }) {
    this.element.contentWindow?.postMessage(message, this.address.origin)
  }

  @bind override destroy() {
    super.destroy()
    this.element.remove()
  }

  get address(): URL {
    return new URL(this.bookmark.url, location.href)
  }
}
