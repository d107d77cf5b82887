import type { DOMPurify } from 'dompurify'

const TAGS = [
  ...['a', 'abbr', 'b', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'dd', 'del', 'div', 'dl', 'dt', 'em'],
  ...['font', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'kbd', 'li', 'mark', 'ol', 'p', 'pre', 'q'],
  ...['s', 'small', 'span', 'strike', 'strong', 'sub', 'sup', 'table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr'],
  ...['u', 'ul'],
]

/** Of the places of files and links. They hold plain text, which is looked at where it is used. */
const PLACE_ATTRIBUTES = [
  'data-file',
  'data-link-preview-url',
  'data-link-preview-title',
  'data-link-preview-site-name',
  'data-link-preview-favicon',
  'data-link-preview-description',
  'data-link-preview-image',
]

const ATTRIBUTES = [
  ...['align', 'alt', 'bgcolor', 'border', 'cellpadding', 'cellspacing', 'color', 'colspan', 'dir', 'face', 'height'],
  ...['href', 'lang', 'rowspan', 'size', 'span', 'src', 'start', 'style', 'title', 'valign', 'width'],
  ...PLACE_ATTRIBUTES,
]

const RULES = {
  ALLOWED_TAGS: TAGS,
  ALLOWED_ATTR: ATTRIBUTES,
  ADD_URI_SAFE_ATTR: PLACE_ATTRIBUTES,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** How text may look. Nothing that takes an element out of its place or loads an address. */
const STYLES =
  /^(background-color|border(-[a-z-]+)?|color|font(-[a-z-]+)?|height|letter-spacing|line-height|list-style-type|margin-left|padding(-left)?|text-align|text-decoration(-line)?|text-indent|vertical-align|white-space|width)$/
/** Also what would draw over a neighbour. */
const UNSAFE_VALUE = /^-|url|image|attr|var\(|expression/i

const LINK = /^(https?|mailto):/i
/** Pictures that come with the text. */
const PICTURE = /^data:image\/(png|jpeg|gif|webp);/i

let purifier: Promise<DOMPurify> | null = null

function clean(element: Element) {
  if (element instanceof HTMLElement && element.hasAttribute('style')) {
    const { style } = element
    for (const name of Array.from(style)) {
      if (!STYLES.test(name) || UNSAFE_VALUE.test(style.getPropertyValue(name))) style.removeProperty(name)
    }
    if (!style.length) element.removeAttribute('style')
  }
  const href = element.getAttribute('href')
  if (href !== null && !LINK.test(href.trim())) element.removeAttribute('href')
  // Wherever nobody else opens it, it must not take the place of the app.
  else if (href !== null) {
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  }
  const src = element.getAttribute('src')
  if (src !== null && !PICTURE.test(src)) element.removeAttribute('src')
}

async function createPurifier(): Promise<DOMPurify> {
  const { default: factory } = await import('dompurify')
  const own = factory(window) // the hook is for messages only
  own.addHook('afterSanitizeAttributes', clean)
  return own
}

function getPurifier(): Promise<DOMPurify> {
  purifier ??= createPurifier().catch(error => {
    purifier = null // the next message tries again
    throw error
  })
  return purifier
}

/** Ahead of the first message, which may be shown when the connection is lost. */
export const prepareContent = () => getPurifier().then(() => undefined)

/**
 * The element that shows a message's HTML, which somebody else's device has written: it runs nothing, loads nothing, stays
 * in its place, and takes no names that the page uses.
 */
export async function createContentElement(html: string): Promise<HTMLElement> {
  const fragment = (await getPurifier()).sanitize(html, { ...RULES, RETURN_DOM_FRAGMENT: true })
  const element = document.createElement('div')
  if (fragment) element.append(fragment)
  return element
}

type LinkPreviewData = {
  url: string
  title?: string
  siteName?: string
  favicon?: string
  description?: string
  image?: string
}

export type LinkEntry = { el: HTMLElement; data: LinkPreviewData }

const PREVIEW_TEXTS = { title: 'title', siteName: 'site-name', description: 'description' } as const
const PREVIEW_PICTURES = { favicon: 'favicon', image: 'image' } as const

/** The links that are shown as cards, by address and place. */
export function findLinks(content: HTMLElement): Map<string, LinkEntry> {
  const elements = content.querySelectorAll<HTMLElement>('[data-link-preview-url]')
  return new Map(
    Array.from(elements).flatMap((el, i): [string, LinkEntry][] => {
      const read = (name: string) => el.getAttribute(`data-link-preview-${name}`) ?? ''
      const url = read('url')
      if (!LINK.test(url)) return []
      const texts = Object.entries(PREVIEW_TEXTS).filter(([, name]) => read(name))
      const pictures = Object.entries(PREVIEW_PICTURES).filter(([, name]) => PICTURE.test(read(name)))
      const fields = [...texts, ...pictures].map(([field, name]) => [field, read(name)])
      return [[`${url}-${i}`, { el, data: { url, ...Object.fromEntries(fields) } }]]
    }),
  )
}

/** The places of files, by file id. */
export function findFilePlaces(content: HTMLElement): Map<string, { el: HTMLElement; order: number }> {
  const elements = content.querySelectorAll<HTMLElement>('[data-file]')
  return new Map(
    Array.from(elements).flatMap((el, order) => (el.dataset.file ? [[el.dataset.file, { el, order }] as const] : [])),
  )
}

/** Where a phrase stands in an element; hits don't overlap and end with their text node. */
export function findPhrase(content: HTMLElement, phrase: string): Range[] {
  const wanted = phrase.toLowerCase()
  const nodes = document.createTreeWalker(content, NodeFilter.SHOW_TEXT)
  const ranges: Range[] = []
  while (wanted && nodes.nextNode()) {
    const text = (nodes.currentNode.nodeValue ?? '').toLowerCase()
    for (let start = text.indexOf(wanted); start >= 0; start = text.indexOf(wanted, start + wanted.length)) {
      const range = document.createRange()
      range.setStart(nodes.currentNode, start)
      range.setEnd(nodes.currentNode, start + wanted.length)
      ranges.push(range)
    }
  }
  return ranges
}
