import { Environment } from 'src/core/environment/environment'
import { getHeight, hasLine, isBlockName, STRUCK } from 'src/core/html/flow'
import { LINE_BREAK, writeLines } from 'src/core/html/lines'
import { keepMeaning, parseContent, removeHidden } from 'src/core/html/meaning'
import { toPlainText } from 'src/core/html/plain-text'
import { applyStyleSheets } from 'src/core/html/style-sheets'
import { writeOutSymbols } from 'src/core/html/symbol-fonts'
import { getTextDirection } from 'src/core/language/reading-direction'
import { LINK } from '../chat/clean-content'

const TAGS = [
  ...['a', 'b', 'bdi', 'blockquote', 'br', 'caption', 'code', 'dd', 'del', 'dl', 'dt', 'em', 'h1', 'h2', 'h3'],
  ...['h4', 'h5', 'h6', 'hr', 'i', 'ins', 'li', 'ol', 'p', 'pre', 'q', 'rp', 'rt', 'ruby', 's', 'strike', 'strong'],
  ...['sub', 'sup', 'table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'tr', 'u', 'ul'],
]

/** Of lists and tables: without them a value would stand under another date, and "see 4." at another point. */
const PLACES = ['colspan', 'dir', 'reversed', 'rowspan', 'start', 'type', 'value']

const RULES = {
  ALLOWED_TAGS: TAGS,
  ALLOWED_ATTR: ['href', ...PLACES],
  ADD_URI_SAFE_ATTR: PLACES,
  ALLOWED_URI_REGEXP: LINK,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** Office programs move a text by points; pages do so only for its looks. */
const getPastedHeight = (style: CSSStyleDeclaration) =>
  style.position === 'relative' && style.top.endsWith('pt') ? -parseFloat(style.top) : getHeight(style)

/** Looks that say something, the elements that say it too, and those that look so by themselves. */
const LOOKS: [tag: string, own: string, matches: (style: CSSStyleDeclaration) => boolean][] = [
  ['s', STRUCK, style => hasLine(style, 'line-through')],
  ['u', 'u, ins, a', style => hasLine(style, 'underline')],
  ['sup', 'sup', style => getPastedHeight(style) > 0],
  ['sub', 'sub', style => getPastedHeight(style) < 0],
  ['b', 'b, strong, h1, h2, h3, h4, h5, h6, th', style => /^(bold|[6-9]00)/.test(style.fontWeight)],
  ['i', 'i, em', style => style.fontStyle === 'italic'],
]

const findTexts = (element: Element): Text[] => {
  const nodes = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (nodes.nextNode()) texts.push(nodes.currentNode as Text)
  return texts
}

const isBetweenLines = ({ nodeValue, previousSibling, nextSibling }: Text) =>
  !nodeValue!.trim() && [previousSibling, nextSibling].some(node => node && isBlockName(node.nodeName))

function writeOutLooks(root: Element) {
  for (const element of root.querySelectorAll<HTMLElement>('[style]')) {
    const { style } = element
    const tags = LOOKS.flatMap(([tag, own, matches]) => (!element.matches(own) && matches(style) ? tag : []))
    const keepsBlanks = /^(pre|break-spaces)/.test(style.whiteSpace) && element.nodeName !== 'PRE'
    for (const text of tags.length || keepsBlanks ? findTexts(element) : []) {
      if (isBetweenLines(text)) continue
      const place = text.ownerDocument.createElement('span')
      text.replaceWith(place)
      place.append(keepsBlanks ? writeLines(text.data, text.ownerDocument) : text)
      for (const tag of tags) {
        const look = text.ownerDocument.createElement(tag)
        look.append(...place.childNodes)
        place.append(look)
      }
    }
    if (/^(b|strong)$/.test(element.localName) && /^(normal|[1-5]00)$/.test(style.fontWeight)) {
      element.replaceWith(...element.childNodes)
    }
  }
}

const LIST_TYPES: Record<string, string> = {
  ...{ 'lower-alpha': 'a', 'lower-latin': 'a', 'upper-alpha': 'A', 'upper-latin': 'A' },
  ...{ 'lower-roman': 'i', 'upper-roman': 'I' },
}

/** "See b" must find it. Some programs say at each point how its list is numbered. */
function writeOutListTypes(root: Element) {
  for (const element of root.querySelectorAll<HTMLElement>('ol[style], ol > li[style]')) {
    if (element.localName === 'ol' && element.style.listStyleType === 'none') {
      // Its numbers, if any, stand in the text.
      const list = element.ownerDocument.createElement('ul')
      list.append(...element.childNodes)
      element.replaceWith(list)
      continue
    }
    const list = element.localName === 'ol' ? element : element.parentElement!
    const type = LIST_TYPES[element.style.listStyleType]
    if (type && !list.hasAttribute('type')) list.setAttribute('type', type)
  }
}

const DIRECTED = '[dir], [style*="direction" i]'
/** They find a direction of their own unless they have one. */
const LINES = 'p, h1, h2, h3, h4, h5, h6, li, td, th, dt, dd, caption, pre, blockquote, div'

/** "5-10" reads as "10-5" in a text of the other direction. */
function writeOutDirections(root: HTMLElement) {
  if (!root.closest(DIRECTED) && !root.querySelector(DIRECTED)) return
  const finders = [...root.querySelectorAll('[dir=auto]')] // before what stands in them says so, too
  for (const element of [root, ...root.querySelectorAll<HTMLElement>('*')]) {
    const own = element.style.direction || element.getAttribute('dir')
    let dir = own || (element.matches(`${LINES}, table, body`) && element.closest('[dir]')?.getAttribute('dir'))
    if (!dir) continue
    // Its cells get directions of their own, so that none would be found in them.
    if (element.localName === 'table' && dir === 'auto')
      dir = getTextDirection((finders.filter(box => box.contains(element)).at(-1) ?? root).textContent)
    element.setAttribute('dir', dir)
    if (element.localName !== 'span' || !element.hasChildNodes()) continue
    const part = element.ownerDocument.createElement('bdi')
    part.setAttribute('dir', dir)
    part.append(...element.childNodes)
    element.append(part)
  }
}

function copyDirection(from: Element, to: Element) {
  const dir = from.getAttribute('dir')
  if (dir) to.setAttribute('dir', dir)
}

/** Text that stands beside whole lines gets a line of its own. */
function wrapLooseText(container: Element) {
  let line: Element | null = null
  for (const node of [...container.childNodes]) {
    if (isBlockName(node.nodeName)) line = null
    else if (line) line.append(node)
    else if (node.nodeName === 'BR' || node.nodeType === Node.ELEMENT_NODE || node.nodeValue?.trim()) {
      line = container.ownerDocument.createElement('p')
      copyDirection(container, line)
      node.before(line)
      line.append(node)
    }
  }
}

/** The composer knows paragraphs, not boxes: the innermost become paragraphs, those around them go. */
function makeParagraphs(root: Element) {
  for (const box of [...root.querySelectorAll('div, p')].reverse()) {
    const hasLines = [...box.children].some(({ nodeName }) => isBlockName(nodeName))
    if (box.localName === 'p' && !hasLines) continue
    if (hasLines) wrapLooseText(box)
    const isWholeCell = /^(li|td|th|dd|dt|caption)$/.test(box.parentElement!.localName) && isAlone(box)
    if (hasLines || isWholeCell || !box.hasChildNodes()) {
      if (isWholeCell) copyDirection(box, box.parentElement!)
      box.replaceWith(...box.childNodes)
      continue
    }
    const paragraph = box.ownerDocument.createElement('p')
    copyDirection(box, paragraph)
    paragraph.append(...box.childNodes)
    box.replaceWith(paragraph)
  }
  if ([...root.children].some(({ nodeName }) => isBlockName(nodeName))) wrapLooseText(root)
}

const isBlank = (node: Node) => node.nodeType === Node.TEXT_NODE && !node.nodeValue!.trim()
const isAlone = (box: Element) => [...box.parentElement!.childNodes].every(node => node === box || isBlank(node))

/** Larger ones would hold up whoever goes on writing. */
export const TABLE_LIMITS = { columns: 20, rows: 100 }

const isTooLarge = ({ rows }: HTMLTableElement) =>
  rows.length > TABLE_LIMITS.rows || (rows[0]?.cells.length ?? 0) > TABLE_LIMITS.columns

/** Letters that no text has: they stand around the number of a picture. */
const MARK = /\uE000(\d+)\uE001/

/** Letters in the shape of a picture, and points that only tell a site who reads it. */
const SIGN = /^[^\p{L}\p{N}]+$/u
const isPoint = (picture: HTMLElement) =>
  (['width', 'height'] as const).some(side =>
    [picture.getAttribute(side) ?? '', picture.style[side]].some(size => /^([0-2]|[01]?\.\d+)(px|pt)?$/.test(size)),
  )

/** What lies on a site and can be fetched from there: browsers may not. */
const isFigure = (picture: HTMLImageElement) =>
  !Environment.isWeb && /^https?:/i.test(picture.src) && !SIGN.test(picture.alt) && !isPoint(picture)

/** The address of a picture and what it shows. */
export type PastedPicture = { src: string; alt: string }
/** `isFlat`: of a table that is too large there are only the lines. */
export type PastedText = { html: string; pictures: PastedPicture[]; isFlat?: boolean }

/** Puts the tiles of its pictures into a text; a picture without one leaves what it was said to show. */
export function placePictures({ html, pictures }: PastedText, tiles: readonly (string | null)[]): string {
  if (!pictures.length) return html
  const body = parseContent(html)
  for (const text of findTexts(body)) {
    for (let [rest, mark] = [text, MARK.exec(text.data)]; mark; mark = MARK.exec(rest.data)) {
      const place = rest.splitText(mark.index)
      rest = place.splitText(mark[0].length)
      const number = Number(mark[1])
      const tile = tiles[number]
      place.replaceWith(...(tile ? parseContent(tile).childNodes : [pictures[number]?.alt ?? '']))
    }
  }
  return body.innerHTML
}

/**
 * What somebody reads in a copied text, whatever program it comes from, without its looks: for a field that knows
 * paragraphs, lists and tables. Its pictures are marked.
 */
export async function cleanPastedHtml(html: string): Promise<PastedText> {
  const { default: purifier } = await import('dompurify')
  const root = parseContent(html.replace(/[\uE000\uE001]/g, ''))
  applyStyleSheets(root)
  writeOutSymbols(root)
  // Some pages keep numbers apart by nothing but an empty picture.
  for (const picture of root.querySelectorAll('img')) if (!picture.alt) picture.before(' ')
  removeHidden(root)
  if ([...root.querySelectorAll('table')].some(isTooLarge))
    return { html: markUpText(toPlainText(root)), pictures: [], isFlat: true }
  const pictures: PastedPicture[] = []
  for (const picture of root.querySelectorAll('img')) {
    const { src, alt } = picture
    const isTaken = src.startsWith('data:image/') || isFigure(picture)
    picture.replaceWith(isTaken ? `\uE000${pictures.length}\uE001` : alt)
    if (isTaken) pictures.push({ src, alt })
  }
  keepMeaning(root, [...TAGS, 'div', 'span'])
  writeOutListTypes(root)
  writeOutDirections(root)
  writeOutLooks(root)
  makeParagraphs(root)
  return { html: purifier.sanitize(root, RULES), pictures }
}

/** A text without markup, with its lines and with the blanks that make its columns. */
export function markUpText(text: string): string {
  const page = document.implementation.createHTMLDocument()
  for (const line of text.split(LINE_BREAK)) {
    const paragraph = page.body.appendChild(page.createElement('p'))
    paragraph.append(line ? writeLines(line, page) : page.createElement('br'))
  }
  return page.body.innerHTML
}
