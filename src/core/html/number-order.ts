import { getTextDirection } from '../language/reading-direction'
import { isInline } from './flow'

/** They turn the order of any letters around: 12 mg would be read as 21. */
const TURNS = /[\u202d\u202e]/g
/** Nobody sees them. They belong to letters that are written from the right; between digits they turn these around, too. */
const MARK = '[\\u061c\\u200e\\u200f\\u202a-\\u202c\\u2066-\\u2069]'
const MARKS = new RegExp(MARK, 'g')
const MARKED_NUMBER = new RegExp(`\\p{Nd}(?:[\\p{Nd}.,]|${MARK})*\\p{Nd}`, 'gu')

export const removeTurns = (text: string) =>
  text.replace(TURNS, '').replace(MARKED_NUMBER, number => number.replace(MARKS, ''))

/** What is set apart can change places with its neighbours, as marks have them do. */
const PARTS = 'bdi, [dir]'
const FROM_RIGHT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u

/** The closest part of a line that is set apart and holds the node. */
function getPart(node: Node): Element | null {
  const part = node.parentElement?.closest(PARTS)
  return part && isInline(part) ? part : null
}

function release(part: Element) {
  if (part.localName === 'bdi') part.replaceWith(...part.childNodes)
  else part.removeAttribute('dir')
}

/** The texts and pictures of each line: of a paragraph or a cell, up to a break. */
export function readLines(root: Element): Node[][] {
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT + NodeFilter.SHOW_TEXT)
  const lines: Node[][] = []
  let block: Element | null = null
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    const isPicture = node.nodeName === 'IMG'
    if (node.nodeType === Node.ELEMENT_NODE && !isPicture) {
      if (node.nodeName === 'BR' || !isInline(node as Element)) block = null
      continue
    }
    let own = node.parentElement!
    while (own !== root && isInline(own)) own = own.parentElement!
    if (own !== block) lines.push([])
    block = own
    lines.at(-1)!.push(node)
  }
  return lines
}

const readText = (node: Node) => node.nodeValue ?? ''
const joinTexts = (line: readonly Node[]) => line.map(readText).join('')

/** A sign that no page has: it keeps the place of another. */
const PLACE = '\0'

export function removeAllTurns(root: Element) {
  if (!/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/.test(root.textContent)) return
  for (const line of readLines(root)) {
    for (const node of line) if (node.nodeValue) node.nodeValue = node.nodeValue.replace(TURNS, '')
    const text = joinTexts(line).replace(MARKED_NUMBER, number => number.replace(MARKS, PLACE))
    let start = 0
    for (const node of line) {
      const end = start + readText(node).length
      if (end > start) node.nodeValue = text.slice(start, end).replaceAll(PLACE, '')
      start = end
    }
  }
}

const DECIMAL = /\p{Nd}[\p{Nd}.,]*\p{Nd}/gu
const ONLY_DIGITS = /^[\p{Nd}.,]*$/u
/** Also doses, times, dates and ranges. */
const FIGURES = /\p{Nd}[\p{Nd}.,/:–-]*\p{Nd}/gu

/** The neighbours in a line that hold parts of the same number, and whether a picture stands between them. */
function findTorn(line: readonly Node[], numbers: RegExp) {
  const text = joinTexts(line).replace(numbers, number => PLACE.repeat(number.length))
  const found: { last: Node; next: Node; hasPicture: boolean }[] = []
  let last: Node | null = null
  let hasPicture = false
  let start = 0
  for (const next of line) {
    const { length } = readText(next)
    hasPicture ||= next.nodeName === 'IMG'
    if (!length) continue
    if (last && text[start - 1] === PLACE && text[start] === PLACE) found.push({ last, next, hasPicture })
    last = next
    hasPicture = false
    start += length
  }
  return found
}

function joinDigits(last: Node, next: Node) {
  for (const [text, other] of [
    [last, next],
    [next, last],
  ]) {
    for (;;) {
      const part = getPart(text)
      if (!part || part.contains(other) || !ONLY_DIGITS.test(part.textContent)) break
      release(part)
    }
  }
}

/** What is written above a word, and behind it where a program knows no such notes. */
const getNote = (node: Node) => node.parentElement!.closest('rt')

/** The outermost part of a line that is set apart and holds the node, but not another one; else the node itself. */
function leaveParts(node: Node, other: Node): ChildNode {
  let place = node as ChildNode
  for (let part = getPart(node); part && !part.contains(other); part = getPart(part)) place = part
  return place
}

/** Numbers are read in the order in which they are copied, listed and found. */
export function keepNumbers(root: Element) {
  if (!root.querySelector(`${PARTS}, img, rt`)) return
  for (const part of root.querySelectorAll(PARTS)) {
    if (!isInline(part)) continue
    const text = part.textContent
    const inner = part.querySelector(`${PARTS}, img`)
    // Only letters that are written from the right have a use for parts in that order.
    const isTurned = /^rtl$/i.test(part.getAttribute('dir') ?? '') && inner && inner.textContent !== text
    if (!text || (isTurned && !FROM_RIGHT.test(text))) release(part)
  }
  for (const line of readLines(root)) {
    if (line.length < 2) continue
    for (const { last, next } of findTorn(line, DECIMAL)) joinDigits(last, next)
    for (const { last, next, hasPicture } of findTorn(line, FIGURES))
      if (hasPicture || getPart(last) !== getPart(next) || getNote(last) !== getNote(next))
        leaveParts(next, last).before(' ')
  }
}

/** In a line from the right, numbers before its first letter change places unless a sign such as "-" or "/" joins them. */
const STARTS_WITH_NUMBERS = /^[^\p{L}\p{Nd}]*\p{Nd}[\p{Nd}.,:/+-]*[^\p{L}\p{Nd}.,:/+-][^\p{L}\p{Nd}]*\p{Nd}/u

const isNumber = (text: string) => /^\s*\p{Nd}[\p{Nd}.,]*\s*$/u.test(text)

/**
 * A text without elements has only marks to keep ".5 mg" from being read as "5. mg" among letters that are written from
 * the right. Answers a copy where it needs any.
 */
export function markParts(root: Element): Element {
  const isMixed = FROM_RIGHT.test(root.textContent)
  if (!root.querySelector(isMixed ? PARTS : '[dir="rtl" i]')) return root
  const marked = root.cloneNode(true) as Element
  for (const part of marked.querySelectorAll(PARTS)) {
    const text = part.textContent
    const dir = /^(ltr|rtl)$/i.exec(part.getAttribute('dir') ?? '')?.[0].toLowerCase() ?? getTextDirection(text)
    const mark = dir === 'rtl' ? '\u200f' : '\u200e'
    if (!isInline(part)) {
      const isLine = Array.from(part.children).every(isInline)
      const isTurned = FROM_RIGHT.test(text) || (dir === 'rtl' && STARTS_WITH_NUMBERS.test(text))
      if (isLine && isTurned && getTextDirection(text) !== dir) part.prepend(mark)
    } else if (!isNumber(text)) {
      if (/^\s*[^\p{L}\p{M}\s]/u.test(text)) part.prepend(mark)
      if (/[^\p{L}\p{M}\p{N}\s]\s*$/u.test(text)) part.append(mark)
    }
  }
  return marked
}

/**
 * For programs that begin each line at the left: there, "give A instead of B" would read as "B instead of A". Whatever holds
 * nothing but lines from the right says so. Any other line that runs against the text around it stands
 * between marks: a plan such as "1 - 0 - 2" keeps its order, too.
 */
export function writeDirections(root: Element) {
  const dirs = new Map<Element, CanvasDirection>([[root, 'ltr']])
  const lines = readLines(root).flatMap(line => {
    // Browsers don't ask what is set apart.
    const decisive = line.filter(node => !getPart(node))
    return joinTexts(line).trim() ? { line, dir: getTextDirection(joinTexts(decisive)) } : []
  })
  for (const { line, dir } of lines) {
    let element = line[0].parentElement!
    for (; !['ltr', dir].includes(dirs.get(element)!); element = element.parentElement!) dirs.set(element, dir)
  }
  for (const [element, dir] of dirs) {
    const isOutermost = dir === 'rtl' && dirs.get(element.parentElement!) === 'ltr'
    // The number of a point stands where its list begins.
    if (isOutermost && !isInline(element) && element.localName !== 'li' && !element.hasAttribute('dir'))
      element.setAttribute('dir', dir)
  }
  for (const { line, dir } of lines) {
    let block = line[0].parentElement!
    while (block !== root && isInline(block)) block = block.parentElement!
    // Its author's choice holds in the app, too.
    if (block.hasAttribute('dir') || (block.closest<HTMLElement>('[dir]')?.dir ?? 'ltr') === dir) continue
    leaveParts(line[0], block).before(dir === 'rtl' ? '\u202b' : '\u202a')
    leaveParts(line.at(-1)!, block).after('\u202c')
  }
}
