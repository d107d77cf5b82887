/*
 * Holds what the link dialog is open for and applies its answer to the field. Opening turns the
 * selection, or a given card, into a `LinkModalState`; `insertLink` reads that state, closes the
 * dialog and branches on its type. Cards go to the link preview store, an existing link is changed
 * in place, and the rest becomes a new link. Editing states carry the live element, which may
 * leave the field while the dialog is open.
 */
import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import type { SessionStore } from '../session/session-store'
import type { EditorStore } from './editor-store'
import { getElementAt } from './nodes'
import { createElementMaker } from './tiles/make-element'
import { LINK_TILE } from './tiles/tile-classes'

export type LinkValues = { url: string; textDisplay: string; title: string }

/** What the dialog is asked for: a new link, one for the selected text, or another address for a link or its card. */
export type LinkModalState =
  | { type: 'CreateLink' | 'SelectionToLink' }
  | { type: 'EditLink' | 'EditLinkPreview'; element: HTMLElement; url: string; title: string }

/** The links of the message being written. */
export class EditorLinksStore extends BaseStore {
  /**
   * Null while the dialog is closed. Replace it as a whole: a change inside the object notifies
   * nobody.
   */
  @observableRef accessor oShowLinkModal: LinkModalState | null = null

  constructor(
    private readonly _session: SessionStore,
    private readonly _editorStore: EditorStore,
  ) {
    super('EditorLinks')
  }

  @actionBound @log() openInsertLink() {
    const range = this._editorStore.oEditor?.getRange()
    if (!range) return
    // An existing link or card wins over the selection, so a word selected inside a link gives
    // `EditLink`, not `SelectionToLink`.
    this.oShowLinkModal = this.findLink(range) ?? { type: range.collapsed ? 'CreateLink' : 'SelectionToLink' }
  }

  private findLink(range: Range): LinkModalState | null {
    const element = getElementAt(range)
    const card = element?.closest<HTMLElement>(`.${LINK_TILE}`)
    if (card) return this.describeCard(card)
    const link = element?.closest<HTMLAnchorElement>('a[href]')
    if (!link) return null
    // The attribute gives the address as it was written; `link.href` would give it resolved.
    return { type: 'EditLink', element: link, url: link.getAttribute('href') ?? '', title: link.title }
  }

  private describeCard(element: HTMLElement): LinkModalState {
    const { linkPreviewUrl: url = '', linkPreviewTitle: title = '' } = element.dataset
    return { type: 'EditLinkPreview', element, url, title }
  }

  @actionBound @log() editCard(card: HTMLElement) {
    this.oShowLinkModal = this.describeCard(card)
  }

  @actionBound @log() closeInsertLink() {
    this.oShowLinkModal = null
    this._editorStore.oEditor?.focus()
  }

  /** Puts in or changes what the dialog was opened for. */
  @actionBound @log() insertLink({ url, textDisplay, title }: LinkValues) {
    const { oEditor: field } = this._editorStore
    // Read before `closeInsertLink`, which sets the state to null.
    const asked = this.oShowLinkModal
    // On a refused address the dialog stays open with its state intact.
    if (!field || !asked || !isOpenableUrl(url)) return
    this.closeInsertLink()
    if (asked.type === 'EditLinkPreview') {
      void this._editorStore._editorLinkPreviewStore.updatePreview(asked.element, url, title)
    } else if ('element' in asked) this.changeLink(asked.element, url, title)
    else if (asked.type === 'SelectionToLink') field.linkSelection(url, title)
    else {
      // Serialising an element escapes what was typed, so a text of `<i>New</i>` shows as just
      // that. An empty text falls back to the address.
      const link = createElementMaker()('a', { href: url, title: title || undefined }, textDisplay || url)
      this._editorStore.insertContent(link.outerHTML, true)
    }
    // `changeLink` alters just the DOM; without this the stored content would keep the old
    // address.
    this._editorStore.updateContent()
  }

  private changeLink(link: HTMLElement, url: string, title: string) {
    if (!link.isConnected) return
    this._editorStore.oEditor?.change(() => {
      link.setAttribute('href', url)
      link.removeAttribute('data-mce-href') // HugeRTE's copy, which it would put back
      if (title) link.title = title
      else link.removeAttribute('title')
    })
  }

  /** Opens what a press in the text has hit; the session refuses addresses that could do harm. */
  open(url: string) {
    this._session.openExternalUrl(url).catch(error => console.error('A link did not open', error))
  }
}
