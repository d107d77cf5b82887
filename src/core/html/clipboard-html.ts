import { fromBase64, textToBase64 } from '../bytes/base64'
import { getAttachmentTypeByMimeType } from '../media/attachment-type'
import { AttachmentType } from '../media/file-types'

/** Every tile of a file in a shown message; the tile's id is that of the file. */
export const FILE_PREVIEW_CLASS = 'quorlFilePreview'

/** What a card of a link says of itself. */
export const LINK_PREVIEW = 'data-link-preview-'

const ORIGINAL_HTML_COMMENT_MARKER = 'quorl-editor-html:'

/** Where a copied text comes from. */
export enum ClipboardHtmlSource {
  Editor = 'Editor',
  Message = 'Message',
}

/** What the composer reads back where other programs see nothing. */
export const createOriginalHtmlComment = (html: string, source: ClipboardHtmlSource): string =>
  `<!--${ORIGINAL_HTML_COMMENT_MARKER}${textToBase64(JSON.stringify({ source, html }))}-->`

const textFromBase64 = (text: string) => new TextDecoder('utf-8', { fatal: true }).decode(fromBase64(text))

/** What `createOriginalHtmlComment` has written; null where it isn't there or broken. Anybody can write one. */
export function readOriginalHtml(text: string): string | null {
  const [, comment] = text.split(`<!--${ORIGINAL_HTML_COMMENT_MARKER}`)
  if (!comment?.includes('-->')) return null
  try {
    const content = textFromBase64(comment.slice(0, comment.indexOf('-->')).trim())
    if (!content.startsWith('{')) return content // from earlier versions
    const { html } = JSON.parse(content)
    return typeof html === 'string' ? html : null
  } catch {
    return null
  }
}

/** Marks what was copied in a composer. */
export const COMPOSER_MIME = 'x-hugerte/html'

/** Tiles of a composer or of a message: a clipboard that is read by the menu brings nothing else of its origin. */
const TILES = /\sdata-file-id=|\sdata-link-preview-url=|class="[^"]*\bquorlFilePreview\b/

/** Text from a message or a composer, as it was there; null for what other programs have copied. */
export function readOwnHtml(data: Pick<DataTransfer, 'getData'>): string | null {
  const html = data.getData('text/html')
  return readOriginalHtml(html) ?? (data.getData(COMPOSER_MIME) || (TILES.test(html) ? html : null))
}

function getFileProtocolPath(path: string): string {
  if (path.startsWith('file://')) return path
  // In an address these would end the path, or begin a code.
  const address = path.replaceAll('\\', '/').replace(/[%?#]/g, encodeURIComponent)
  return `file://${address.startsWith('/') ? '' : '/'}${address}`
}

const PICTURES = [AttachmentType.Image, AttachmentType.Svg]

/** A file on this device, for programs that can open it. */
export function createClipboardFileElement(path: string, mimeType: string, name: string): HTMLElement {
  const address = getFileProtocolPath(path)
  // Made elsewhere, so that this page doesn't try to load it.
  const page = document.implementation.createHTMLDocument()
  if (PICTURES.includes(getAttachmentTypeByMimeType(mimeType))) {
    const picture = page.createElement('img')
    picture.setAttribute('src', address)
    picture.alt = name
    return picture
  }
  return createLink(page, address, name)
}

function createLink(page: Document, address: string, text: string): HTMLAnchorElement {
  const link = page.createElement('a')
  link.setAttribute('href', address)
  link.textContent = text
  return link
}

/** Other programs get the link itself in place of its card. */
export function transformLinkPreviewContainersForClipboard(container: ParentNode) {
  for (const card of container.querySelectorAll(`[${LINK_PREVIEW}url]`)) {
    const address = card.getAttribute(`${LINK_PREVIEW}url`) ?? ''
    const title = card.getAttribute(`${LINK_PREVIEW}title`)
    const link = createLink(card.ownerDocument, address, title || address)
    if (title) link.title = title
    card.replaceWith(link)
  }
}
