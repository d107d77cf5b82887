import { reaction } from 'mobx'
import { LINK_PREVIEW } from 'src/core/html/clipboard-html'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { translate } from 'src/core/language/i18n'
import type { SessionStore } from '../session/session-store'
import { findAdjacentCard } from './adjacent-card'
import type { EditorStore } from './editor-store'
import { LinkPreviewFetcher } from './link-preview-fetcher'
import { createLinkTile, type LinkPreviewData } from './tiles/link-tile'

/** A link that somebody wants as it is. */
const CONVERTED = 'data-link-preview-converted'
const WEB_PAGE = /^https?:\/\//i

/** Whether somebody gave a link words of their own, which its page must not take away. */
function hasOwnWords(link: HTMLAnchorElement, title: string): boolean {
  const text = link.textContent.trim()
  const address = `${link.protocol}//${text.replace(/^https?:\/\//i, '')}`
  return text !== '' && text !== title && !(URL.canParse(address) && new URL(address).href === link.href)
}

/** Makes cards of links to web pages, and links of cards. Browsers may not read other sites: there, links stay. */
export class EditorLinkPreviewStore extends BaseStore {
  /** By address, while the message is being written: each page is asked once. */
  private readonly previews = new Map<string, Promise<LinkPreviewData>>()
  /** The address for which each link was last looked at: somebody may have it lead elsewhere. */
  private readonly seenAddresses = new WeakMap<Element, string>()

  constructor(
    private readonly _session: SessionStore,
    private readonly _editorStore: EditorStore,
  ) {
    super('EditorLinkPreview')
    this.setupReactions(reaction(() => this._editorStore.oContent, this.processAnchors))
  }

  private get isOn(): boolean {
    return !Environment.isWeb && this._session.userSettingsStore.oGenerateLinkPreview
  }

  private getPreview(url: string): Promise<LinkPreviewData> {
    const known = this.previews.get(url)
    if (known) return known
    const asked = LinkPreviewFetcher.get(url)
    this.previews.set(url, asked)
    // A page that has not answered may do so the next time.
    void asked.then(({ title }) => title || this.previews.delete(url))
    return asked
  }

  @bind private processAnchors() {
    const { oEditor: field, oContent } = this._editorStore
    if (!oContent) this.previews.clear()
    if (!field || !this.isOn) return
    for (const anchor of field.body.querySelectorAll<HTMLAnchorElement>(`a[href]:not([${CONVERTED}])`)) {
      if (!WEB_PAGE.test(anchor.href) || this.seenAddresses.get(anchor) === anchor.href) continue
      this.seenAddresses.set(anchor, anchor.href)
      void this.replaceAnchor(anchor, anchor.href)
    }
  }

  private async replaceAnchor(anchor: HTMLAnchorElement, url: string) {
    const preview = await this.getPreview(url)
    const { oEditor: field } = this._editorStore
    const { title, siteName, description, image } = preview
    // Meanwhile the link may have gone, or lead elsewhere.
    if (!field?.body.contains(anchor) || anchor.href !== url || !this.isOn || !title) return
    const asked = this._editorStore._editorLinksStore.oShowLinkModal
    if (asked && 'element' in asked && asked.element === anchor) {
      this.seenAddresses.delete(anchor) // looked at again once its dialog has closed
      return
    }
    const isRich = siteName || description || image
    const words = hasOwnWords(anchor, title) ? [...anchor.childNodes] : []
    if (!isRich && (anchor.title || words.length || anchor.textContent === title)) return
    field.amend(() => {
      if (!isRich) anchor.textContent = title
      else {
        const { startContainer, startOffset, collapsed } = field.getRange()
        const isInside = collapsed && anchor.contains(startContainer)
        const before = startContainer.childNodes[startOffset - 1]
        const card = this.createCard(preview, anchor)
        anchor.replaceWith(...words, '\u00A0', card)
        if (isInside) this.putCaret(card, false)
        // Between elements HugeRTE would lose the letter that was typed last.
        else if (collapsed && before?.nodeType === Node.TEXT_NODE) this.putCaretAtEnd(before as Text)
      }
    })
    this._editorStore.updateContent()
  }

  private createCard(data: LinkPreviewData, place: Element): Element {
    const template = place.ownerDocument.createElement('template')
    const label = translate('content.labels.tile_actions', { name: data.title || data.url })
    template.innerHTML = createLinkTile(crypto.randomUUID(), data, this._editorStore._editorUiStore.cGrid, label)
    return template.content.firstElementChild!
  }

  /** It stays the same element: its menu or its dialog may be open. */
  private fillCard(card: HTMLElement, data: LinkPreviewData) {
    const filled = this.createCard(data, card)
    filled.id = card.id
    for (const name of card.getAttributeNames()) if (name.startsWith(LINK_PREVIEW)) card.removeAttribute(name)
    for (const { name, value } of filled.attributes) card.setAttribute(name, value)
    card.replaceChildren(...filled.childNodes)
  }

  private putCaret(beside: Element, before: boolean) {
    const range = beside.ownerDocument.createRange()
    if (before) range.setStartBefore(beside)
    else range.setStartAfter(beside)
    this._editorStore.oEditor?.setRange(range)
  }

  private putCaretAtEnd(text: Text) {
    const range = text.ownerDocument.createRange()
    range.setStart(text, text.length)
    this._editorStore.oEditor?.setRange(range)
  }

  /** Another address or title for a card: at once by itself, then with what its page says. */
  @bind @log('url', 'title') async updatePreview(card: HTMLElement, address: string, title: string): Promise<void> {
    const { oEditor: field, updateContent } = this._editorStore
    const url = new URL(address).href
    const { linkPreviewUrl, linkPreviewTitle = '' } = card.dataset
    if (!field || !card.isConnected || (url === linkPreviewUrl && title === linkPreviewTitle)) return
    field.change(() => this.fillCard(card, { url, title }))
    updateContent()
    if (Environment.isWeb || !WEB_PAGE.test(url)) return
    const preview = await this.getPreview(url)
    const { dataset } = card
    const isOther = dataset.linkPreviewUrl !== url || (dataset.linkPreviewTitle ?? '') !== title
    if (isOther || this._editorStore.oEditor !== field || !field.body.contains(card)) return
    field.amend(() => this.fillCard(card, { ...preview, title: title || preview.title }))
    updateContent()
  }

  /** Backspace behind a card and Delete before it give the link back. True when there was one. */
  @bind takeBack(key: string): boolean {
    const field = this._editorStore.oEditor
    const range = field?.getRange()
    const forward = key === 'Delete'
    if (!field || !range?.collapsed || (!forward && key !== 'Backspace')) return false
    const card = findAdjacentCard(range, forward)
    const { linkPreviewUrl: url, linkPreviewTitle: title } = card?.dataset ?? {}
    if (!card || !url) return false
    field.change(() => {
      const link = card.ownerDocument.createElement('a')
      link.href = url
      link.textContent = title || url
      link.setAttribute(CONVERTED, 'true')
      card.replaceWith(link)
      this.putCaret(link, forward)
    })
    this._editorStore.updateContent()
    return true
  }
}
