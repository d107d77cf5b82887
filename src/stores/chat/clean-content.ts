import type { DOMPurify } from 'dompurify'
import { fromBase64 } from 'src/core/bytes/base64'
import { Flow, getFlow, getHeight, isBlockName } from 'src/core/html/flow'
import { keepMeaning, parseContent } from 'src/core/html/meaning'
import { makeReadable } from 'src/core/html/readable'
import { TYPED_CODES, writeOutSymbols } from 'src/core/html/symbol-fonts'
import { partCells } from 'src/core/html/table-spans'
import { isPictureTooLarge } from 'src/core/media/picture-size'
import { moveInParts } from './content-parts'

const TAGS = [
  ...['a', 'abbr', 'b', 'bdi', 'blockquote', 'br', 'caption', 'code', 'col', 'colgroup', 'dd', 'del', 'div', 'dl'],
  ...['dt', 'em', 'font', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'kbd', 'li', 'mark', 'ol', 'p'],
  ...['pre', 'q', 'rp', 'rt', 'ruby', 's', 'small', 'span', 'strike', 'strong', 'sub', 'sup', 'table', 'tbody', 'td'],
  ...['tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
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
  ...[
    'href',
    'lang',
    'reversed',
    'rowspan',
    'size',
    'span',
    'src',
    'start',
    'style',
    'title',
    'type',
    'valign',
    'value',
  ],
  'width',
  ...PLACE_ATTRIBUTES,
]

const RULES = {
  ALLOWED_TAGS: TAGS,
  ALLOWED_ATTR: ATTRIBUTES,
  ADD_URI_SAFE_ATTR: PLACE_ATTRIBUTES,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  RETURN_DOM_FRAGMENT: true,
} as const

/** How text may look. Nothing that takes an element out of its place or loads an address. */
const STYLES =
  /^(background-color|border(-(top|right|bottom|left))?(-(color|style|width))?|border-(collapse|spacing)|color|font-(family|size|style|weight)|height|letter-spacing|line-height|list-style-type|(margin|padding)-(left|right)|text-align|text-decoration(-line)?|text-indent|text-wrap-mode|vertical-align|white-space(-collapse)?|width)$/
/** Also what would draw over a neighbour, or out of sight. What is computed can be anything, but for colours. */
const UNSAFE_VALUE = /^-|url|image|expression|overline|(?<!\brgba?|\s)\(/i

export const LINK = /^(https?|mailto|tel):/i
/** Pictures that come with the text. */
export const PICTURE = /^data:image\/(png|jpeg|gif|webp);/i

const CARD_ADDRESS = 'data-link-preview-url'

let purifier: Promise<DOMPurify> | null = null

/** Anything else has the size of its text, which would cover the next line, or leave the page at the left. */
const HAS_SIZE = /^(col|hr|img|t[dhr]|table)$/
/**
 * Around a part of a line they would cover the lines beside it, or take the end of a number out of it; thin borders around
 * one another would lead any line out of sight.
 */
const isLoose = (name: string, element: string) =>
  !HAS_SIZE.test(element) && (name.startsWith('border') || (/^(margin|padding)/.test(name) && !isBlockName(element)))
/** Where cells share their borders, those of one reach behind the letters of its neighbours, which may have their colour. */
const isHighBorder = (name: string, value: string) =>
  /^border-(top|bottom)-width$/.test(name) && !/^(thin|medium|thick|\d(\.\d+)?p[tx])$/.test(value)
/** They can show other signs than a copy has: "μ" for "m", or whatever an opened PDF has brought as its fonts. */
const STRANGE_FONT = /symbol|emoji|dings|marlett|_d\d+_/i
/** Any text can stand before an item, which no copy has; and letters that lean over too far are out of sight. */
const isNoKeyword = (name: string, value: string) =>
  /^(font-style|list-style-type)$/.test(name) && !/^[a-z-]+$/i.test(value)
const isFarLetter = (name: string, value: string) =>
  name === 'letter-spacing' && !/^(normal|\d(\.\d+)?p[tx]|0?\.\d+em)$/.test(value)
/** Lines below one another: of most fonts, some letters are higher than their size. */
const isCloseLine = (name: string, value: string) => name === 'line-height' && !(Number(value) >= 1.3)

/** Signs that stand for a picture are all that may be copied in its place: nobody sees the rest. */
const WORDS = /[\p{L}\p{N}\p{P}\p{Sm}]/u

function clean(element: Element) {
  if (element instanceof HTMLElement && element.hasAttribute('style')) {
    const { style, localName } = element
    const height = getHeight(style)
    // Further up or down, a nought would stand in a line of its own: "50 mg" would read as 5 mg.
    if (style.verticalAlign && !HAS_SIZE.test(localName))
      style.verticalAlign = height ? (height > 0 ? 'super' : 'sub') : ''
    for (const name of Array.from(style)) {
      const value = style.getPropertyValue(name)
      // Without a value it is part of one with variables, which nobody knows before it is drawn.
      const isUnknown = !value || !STYLES.test(name) || UNSAFE_VALUE.test(value)
      const isUnsafe = isUnknown || isCloseLine(name, value) || isFarLetter(name, value) || isLoose(name, localName)
      const isMisplaced = isHighBorder(name, value) || (/^(height|width)$/.test(name) && !HAS_SIZE.test(localName))
      const isStrange = name === 'font-family' ? STRANGE_FONT.test(value) : isNoKeyword(name, value)
      if (isUnsafe || isMisplaced || isStrange) style.removeProperty(name)
    }
    // Tables and reports are as wide as their lines. Others would leave the page, perhaps at the left.
    if (!HAS_SIZE.test(localName) && localName !== 'pre') {
      if (/^(nowrap|pre)$/.test(style.whiteSpace)) style.whiteSpace = style.whiteSpace === 'pre' ? 'pre-wrap' : ''
      if (style.getPropertyValue('text-wrap-mode') === 'nowrap') style.removeProperty('text-wrap-mode')
    }
    if (!style.length) element.removeAttribute('style')
  }
  if (STRANGE_FONT.test(element.getAttribute('face') ?? '')) element.removeAttribute('face')
  const href = element.getAttribute('href')
  if (href !== null && !LINK.test(href.trim())) element.removeAttribute('href')
  // Wherever nobody else opens it, it must not take the place of the app.
  else if (href !== null) {
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  }
  // What is no link gets no card, and is in no copy.
  if (!LINK.test(element.getAttribute(CARD_ADDRESS) ?? 'mailto:')) element.removeAttribute(CARD_ADDRESS)
  const src = element.getAttribute('src')
  if (src !== null && !PICTURE.test(src)) element.removeAttribute('src')
  else if (src !== null && WORDS.test(element.getAttribute('alt') ?? '')) {
    element.setAttribute('title', element.getAttribute('alt')!)
    element.removeAttribute('alt')
  }
  // Its words stand in its place, as large as they are.
  if (element.localName === 'img' && !element.hasAttribute('src'))
    for (const name of ['align', 'width', 'height', 'style']) element.removeAttribute(name)
  // Beside other text, a wide table would begin where nobody can scroll to.
  if (element.localName === 'table' && !/^center$/i.test(element.getAttribute('align') ?? ''))
    element.removeAttribute('align')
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

/** Only of kept elements, none of which has any attribute: nothing in it could do anything. */
function isHarmless(part: Element): boolean {
  if (part.querySelector(`:not(${TAGS.join()})`)) return false
  return !part.ownerDocument.evaluate('.//@*', part, null, XPathResult.BOOLEAN_TYPE).booleanValue
}

const PICTURE_PLACES = ['src', 'data-link-preview-image', 'data-link-preview-favicon']

async function isHuge(address: string): Promise<boolean> {
  const [, content] = /^data:[^;,]*;base64,([^]*)$/i.exec(address) ?? []
  if (content === undefined) return true // as no app writes it
  const read = async (offset: number, length: number) => {
    if (offset) throw new Error('Pictures of these types tell their size at their start')
    return new Blob([fromBase64(content.slice(0, Math.ceil(length / 3) * 4))])
  }
  try {
    return await isPictureTooLarge(read, true)
  } catch {
    return true
  }
}

/** In few letters, a picture that comes with the text can have any size. */
async function removeHugePictures(source: Element) {
  const found = new Map<string, Promise<boolean>>()
  for (const element of source.querySelectorAll(PICTURE_PLACES.map(name => `[${name}]`).join())) {
    for (const name of PICTURE_PLACES) {
      const address = element.getAttribute(name)
      if (!address || !PICTURE.test(address)) continue
      if (!found.has(address)) found.set(address, isHuge(address))
      if (await found.get(address)) element.removeAttribute(name)
    }
  }
}

/**
 * Sanitizes a message's HTML, which somebody else's device has written. The element that shows it runs nothing, loads
 * nothing, stays in its place, and takes no names that the page uses. It reads as it would with everything that is
 * taken away.
 */
export async function createContentElement(html: string): Promise<HTMLElement> {
  const purifier = await getPurifier()
  const source = parseContent(html)
  // A copy and a mail have a name or a link there, and no other words.
  for (const place of source.querySelectorAll(`[data-file], [${CARD_ADDRESS}]`))
    if (getFlow(place) !== Flow.Hidden) place.before(...place.childNodes)
  writeOutSymbols(source, TYPED_CODES)
  keepMeaning(source, TAGS)
  await removeHugePictures(source)
  const element = document.createElement('div')
  await moveInParts(source, element, part =>
    isHarmless(part) ? part : (purifier.sanitize(part, RULES)?.firstElementChild ?? null),
  )
  partCells(element)
  // Last: nothing takes away what it has written, or changes what it has judged.
  await makeReadable(element)
  return element
}
