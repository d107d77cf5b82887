import { orNothing } from 'src/core/failures/failures'
import { fitPage, loosenAddresses } from 'src/core/html/fit-page'
import letterStyles from 'src/core/html/letter.css?inline'
import { keepNumbersWhole } from 'src/core/html/whole-numbers'
import { writePoint } from './list-points'

/** Between the margins of a page, in the pixels of a screen. */
export const PAGE_WIDTH = 751
export const PAGE_HEIGHT = 1080

/** What stands for the number of a point, so that it has a place of its own. */
export const POINT = 'documentPoint'
/** What is drawn, as the fonts of a document lack some of its letters. */
export const DRAWN = 'documentDrawn'
/** By how much something wide is made smaller. */
const SCALE = 'data-document-scale'

export const PAGE_STYLE = `
  ${letterStyles}
  * { box-sizing: border-box }
  body, .page {
    --ink-soft: #000; --line-panel: #000; --fill: none; --hover: none;
    margin: 0; color: #000; font: 12pt / 1.25 Roboto, sans-serif; text-rendering: geometricPrecision;
  }
  a { color: #00f }
  img { max-width: 100%; max-height: ${PAGE_HEIGHT}px }
  .letter pre { padding: 0 }
  .letter :is(pre, code, kbd) { font-family: monospace }
  .letter li { position: relative }
  .${POINT} { position: absolute; inset-block-start: 0; inset-inline-end: 100%; white-space: pre; font-weight: 400 }
  /* Drawn without its point, too, all of it stands in the same places. */
  .${POINT} + * { margin-block-start: 0 }
  .${DRAWN}:not(pre, code, kbd), .${DRAWN} :not(pre, code, kbd, :is(pre, code, kbd) *) { font-family: sans-serif; line-height: normal }
  /* Its picture begins with its text. */
  .${DRAWN}:is(td, th) { vertical-align: top !important }
  /* Some of its letters reach beyond their line. */
  .${DRAWN}:not(td, th) { padding-block: 3px }
`

/** Browsers don't tell how they count. */
function addPoints(list: Element, view: Window) {
  const points = [...list.children].filter(({ localName }) => localName === 'li') as HTMLLIElement[]
  const isReversed = list.hasAttribute('reversed')
  const start = Number.parseInt(list.getAttribute('start') ?? '', 10)
  let value = Number.isNaN(start) ? (isReversed ? points.length : 1) : start
  for (const point of points) {
    if (point.hasAttribute('value')) ({ value } = point)
    const place = list.ownerDocument.createElement('span')
    place.className = POINT
    place.textContent = `${writePoint(view.getComputedStyle(point).listStyleType, value)} `
    point.style.listStyle = 'none'
    point.prepend(place)
    value += isReversed ? -1 : 1
  }
}

/** What nobody sees: marks of other programs, halves of letters, places to break a word. */
const UNSEEN = /(?![\t\n\r\v\f\u0085])\p{Cc}|[\u00ad\u2060\ufeff\ufffe\uffff]|\p{Cs}/gu
/** They part words, but the font has no room for them. */
const BLANKS = /[\v\f\u0085\u1680\u2028\u2029\u202f\u205f]/g

function tidyTexts(root: Element) {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const tidied = text.data.replace(UNSEEN, '').replace(BLANKS, '\u00a0')
    if (tidied !== text.data) text.data = tidied
  }
}

/** Latin, Greek and Cyrillic letters, and a few signs. */
const KNOWN =
  /^[\t\n\r\u0020-\u007e\u00a0-\u017f\u0192\u0218-\u021b\u02c6\u02c7\u02c9\u02d8-\u02dd\u0384-\u03ce\u0400-\u0482\u048a-\u0513\u1ea0-\u1ef9\u2000-\u200b\u2010\u2011\u2013-\u2015\u2017-\u201e\u2020-\u2022\u2025-\u2027\u2030\u2032\u2033\u2039\u203a\u2044\u2070\u2074-\u208e\u20ac\u2116\u2122\u2126\u215b-\u215e\u2202\u2206\u220f\u2211\u2212\u221a\u221e\u222b\u2248\u2260\u2264\u2265\u25cf]*$/
/** In a column of fixed width. */
const KNOWN_FIXED = /^[\t\n\r\u0020-\u007e\u00a0-\u00ff]*$/

export const isFixed = (element: Element) => element.closest('pre, code, kbd') !== null

/** The element whose lines a text stands in. */
function findBlock(text: Text, view: Window): HTMLElement {
  let block = text.parentElement!
  while (/^(inline|contents|ruby)/.test(view.getComputedStyle(block).display) && block.parentElement) {
    block = block.parentElement
  }
  return block
}

/** What a document can't write: letters that its fonts lack, and lines from right to left. */
function markDrawn(root: HTMLElement, view: Window) {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const blocks = new Set<HTMLElement>()
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const parent = text.parentElement!
    if (!text.data.trim()) continue
    const isKnown = (isFixed(parent) ? KNOWN_FIXED : KNOWN).test(text.data)
    if (!isKnown || view.getComputedStyle(parent).direction === 'rtl') blocks.add(findBlock(text, view))
  }
  for (const block of blocks) block.classList.add(DRAWN)
}

/** With all that stands in it. What follows moves up. */
function shrink(element: HTMLElement, scale: number) {
  const { left } = element.getBoundingClientRect()
  const below = Number.parseFloat(element.ownerDocument.defaultView!.getComputedStyle(element).marginBottom)
  element.setAttribute(SCALE, String(scale))
  element.style.transformOrigin = 'left top'
  element.style.transform = `translateX(${Math.max(-left, 0)}px) scale(${scale})`
  element.style.marginBottom = `${below - (1 - scale) * element.offsetHeight}px`
}

export const readScale = (element: Element) => Number(element.closest(`[${SCALE}]`)?.getAttribute(SCALE) ?? 1)

/** Fills the body of a page, whose styles are there, with a text as a document can show it. */
export async function fillPage(body: HTMLElement, text: HTMLElement) {
  const page = body.ownerDocument
  const view = page.defaultView!
  body.replaceChildren(...Array.from(text.childNodes, node => page.importNode(node, true)))
  tidyTexts(body)
  loosenAddresses(body)
  keepNumbersWhole(body)
  for (const list of body.querySelectorAll('ul, ol')) addPoints(list, view)
  markDrawn(body, view)
  // Their sizes count.
  await Promise.all(Array.from(body.querySelectorAll('img'), image => orNothing(() => image.decode())))
  fitPage(body, PAGE_WIDTH, shrink)
}
