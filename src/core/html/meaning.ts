import { writeOutFields } from './fields'
import { Flow, getFlow, isBlockName, MAYBE_HIDDEN } from './flow'
import { writeOutMath } from './math'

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

/** They turn the order of any letters around: 12 mg would be read as 21. */
const TURNS = /[\u202d\u202e]/g
/** Nobody sees them. They belong to letters that are written from the right; between digits they turn these around, too. */
const MARK = '[\\u061c\\u200e\\u200f\\u202a-\\u202c\\u2066-\\u2069]'
const MARKS = new RegExp(MARK, 'g')
const MARKED_NUMBER = new RegExp(`\\p{Nd}(?:[\\p{Nd}.,]|${MARK})*\\p{Nd}`, 'gu')
const NUMBER_END = new RegExp(`\\p{Nd}(?:[.,]|${MARK})*$`, 'u')
const NUMBER_START = new RegExp(`^(?:[.,]|${MARK})*\\p{Nd}`, 'u')

const removeMarks = (text: string) => text.replace(MARKS, '')

export const removeTurns = (text: string) => text.replace(TURNS, '').replace(MARKED_NUMBER, removeMarks)

function removeAllTurns(root: Element) {
  if (!/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/.test(root.textContent)) return
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  let last: Text | null = null
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    text.data = removeTurns(text.data)
    if (last && NUMBER_START.test(text.data) && NUMBER_END.test(last.data)) {
      last.data = last.data.replace(NUMBER_END, removeMarks)
      text.data = text.data.replace(NUMBER_START, removeMarks)
    }
    if (text.data) last = text
  }
}

/** What is set apart can change places with its neighbours, as marks have them do. */
function keepNumbers(root: Element) {
  for (const part of root.querySelectorAll('bdi, [dir]')) {
    const isInline = !isBlockName(part.localName) && !/^t[dh]$/.test(part.localName)
    if (!isInline || !/^[\p{Nd}.,]*$/u.test(part.textContent)) continue
    if (part.localName === 'bdi') part.replaceWith(...part.childNodes)
    else part.removeAttribute('dir')
  }
  if (!root.querySelector('img')) return
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT + NodeFilter.SHOW_TEXT)
  let last = ''
  let isApart = false
  while (nodes.nextNode()) {
    const { nodeName, nodeValue: text } = nodes.currentNode
    isApart ||= nodeName === 'IMG'
    if (!text) continue
    if (isApart && NUMBER_START.test(text) && NUMBER_END.test(last)) nodes.currentNode.nodeValue = ` ${text}`
    last = text
    isApart = false
  }
}

/** Inert: nothing in it runs or loads. Rows that have left their table get another, else their cells would be lost. */
export function parseContent(html: string): HTMLElement {
  const source = /^\s*(<!--[^>]*-->\s*)*<t(body|d|foot|h|head|r)\b/i.test(html) ? `<table>${html}` : html
  const { body } = new DOMParser().parseFromString(source, 'text/html')
  removeAllTurns(body)
  return body
}

/**
 * Makes sure that text means the same once every element but the kept ones is taken away around its content, together
 * with all styles that decide about places: lines stay lines, neighbours stay apart, the hidden stays unseen, and what
 * only fields or formulas show is written out.
 */
export function keepMeaning(root: Element, kept: readonly string[]) {
  for (const element of root.querySelectorAll(MAYBE_HIDDEN)) if (getFlow(element) === Flow.Hidden) element.remove()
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
