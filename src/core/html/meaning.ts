import { writeOutFields } from './fields'
import { Flow, getFlow, getStyle, isBlockName, MAYBE_HIDDEN } from './flow'
import { writeOutMath } from './math'
import { keepNumbers, removeAllTurns } from './number-order'

/** What can be kept by another name. */
const OTHER_NAMES: Record<string, string> = {
  ...{ XMP: 'pre', LISTING: 'pre', PLAINTEXT: 'pre', DIR: 'ul', MENU: 'ul', TT: 'code', ACRONYM: 'abbr' },
}

function rename(element: Element, name: string) {
  const attributes = [...element.attributes].filter(attribute => /^(style|dir|lang|align)$/.test(attribute.name))
  if (name === 'span' && !attributes.length) return element.replaceWith(...element.childNodes)
  const renamed = element.ownerDocument.createElement(name)
  for (const attribute of attributes) renamed.setAttribute(attribute.name, attribute.value)
  renamed.append(...element.childNodes)
  element.replaceWith(renamed)
}

function wrap(element: Element, name: string) {
  const wrapper = element.ownerDocument.createElement(name)
  element.replaceWith(wrapper)
  wrapper.append(element)
}

function keepApart(element: Element) {
  if (element.previousSibling) element.before(' ')
  if (element.nextSibling) element.after(' ')
}

/** Inert: nothing in it runs or loads. Rows that have left their table get another, else their cells would be lost. */
export function parseContent(html: string): HTMLElement {
  const source = /^\s*(<!--[^>]*-->\s*)*<t(body|d|foot|h|head|r)\b/i.test(html) ? `<table>${html}` : html
  const { body } = new DOMParser().parseFromString(source, 'text/html')
  removeAllTurns(body)
  return body
}

/** Out of sight, it keeps the values beside it under their own headings. */
const isEmptyCell = (element: Element) =>
  /^t[dh]$/.test(element.localName) && !element.hasAttribute('hidden') && getStyle(element)?.display !== 'none'

function makePlace(hidden: Element): Element {
  const place = hidden.ownerDocument.createElement('span')
  place.setAttribute('data-file', hidden.getAttribute('data-file')!)
  return place
}

/** The places of files stay in view, without their words: a file that comes with a message is never a secret to its reader. */
function removeButFiles(element: Element) {
  const own = element.hasAttribute('data-file') ? [element] : []
  const places = [...own, ...element.querySelectorAll('[data-file]')].map(makePlace)
  if (!isEmptyCell(element)) return element.replaceWith(...places)
  for (const name of ['style', 'data-file']) element.removeAttribute(name)
  element.replaceChildren(...places)
}

export function removeHidden(root: Element) {
  for (const element of root.querySelectorAll<HTMLElement>(MAYBE_HIDDEN)) {
    if (getFlow(element) === Flow.Hidden) removeButFiles(element)
    // Text may take the place of a picture in it.
    else if (parseFloat(getStyle(element)?.fontSize ?? '') === 0) element.style.fontSize = ''
  }
}

/**
 * Makes sure that text means the same once every element but the kept ones is taken away around its content, together
 * with all styles that decide about places: lines stay lines, neighbours stay apart, the hidden stays unseen, and what
 * only fields or formulas show is written out.
 */
export function keepMeaning(root: Element, kept: readonly string[]) {
  removeHidden(root)
  keepNumbers(root)
  writeOutFields(root)
  if (root.querySelector('math')) writeOutMath(root)
  for (const picture of root.querySelectorAll('svg')) {
    const labels = Array.from(picture.querySelectorAll('text'), label => label.textContent.trim())
    picture.replaceWith(...labels.flatMap(label => [' ', label, ' ']))
  }
  const others = `:not(${kept.join()}), [style*="display" i], [style*="display" i] > *`
  // All of them are judged before any is changed: they are each other's neighbours.
  const flows = Array.from(root.querySelectorAll(others), element => [element, getFlow(element)] as const)
  for (const [element, flow] of flows) {
    const { localName, nodeName } = element
    const isBlock = flow === Flow.Block
    if (flow === Flow.Apart && !/^(td|th)$/.test(localName)) keepApart(element)
    if (nodeName in OTHER_NAMES) rename(element, OTHER_NAMES[nodeName])
    else if (!kept.includes(localName)) rename(element, isBlock ? 'div' : 'span')
    else if (!isBlock && /^(div|p)$/.test(localName)) rename(element, 'span')
    else if (isBlock && !isBlockName(localName)) wrap(element, 'div')
  }
}
