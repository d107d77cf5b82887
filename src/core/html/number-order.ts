import { getTextDirection, type TextDirection } from '../language/reading-direction'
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

/** One by one: it may have more in it than a call takes. */
function unwrap(element: Element) {
  while (element.firstChild) element.before(element.firstChild)
  element.remove()
}

function release(part: Element) {
  if (part.localName === 'bdi') unwrap(part)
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

/** What the line stands in. */
function findBlock([first]: readonly Node[], root: Element): Element {
  let block = first.parentElement!
  while (block !== root && isInline(block)) block = block.parentElement!
  return block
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

const SIGNS: Readonly<Record<TextDirection, string>> = { ltr: '\u200e', rtl: '\u200f' }

const readOwnDirection = (element: Element) =>
  /^(ltr|rtl)$/i.exec(element.getAttribute('dir') ?? '')?.[0].toLowerCase() as TextDirection | undefined

/** Letters that are written from the left are read from there, whatever is said of them. */
function readDirection(element: Element): TextDirection {
  const text = element.textContent
  const own = readOwnDirection(element)
  return own && (FROM_RIGHT.test(text) || !/\p{L}/u.test(text)) ? own : getTextDirection(text)
}

const isNumber = (text: string) => /^\s*\p{Nd}[\p{Nd}.,]*\s*$/u.test(text)
const startsWithoutLetter = (text: string) => /^\s*[^\p{L}\p{M}\s]/u.test(text)
const endsWithSign = (text: string) => /[^\p{L}\p{M}\p{N}\s]\s*$/u.test(text)

/** All scripts that are written from the right, and marks. */
const MAYBE_MIXED =
  /[\u0590-\u08ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u
/** At whatever side its line begins, it reads the same. */
const isSteady = (text: string) =>
  !MAYBE_MIXED.test(text) &&
  (/^\s*\p{Nd}+([.,:/-]\p{Nd}+)*\s*$/u.test(text) || /^\s*\p{L}([^]*[\p{L}\p{M}\p{Nd}])?\s*$/u.test(text))

/** Any program finds the same direction in it. */
const PLAIN_START =
  /^[\s!-@[-`{-~]*(?=[\p{L}\u200e\u200f])[\p{Script=Latin}\p{Script=Arabic}\p{Script=Hebrew}\u200e\u200f]/u

/** The first letter or digit from each text on. */
function findNext(texts: readonly Text[]): string[] {
  const next: string[] = []
  for (let i = texts.length - 1; i >= 0; i--) next[i] = /[\p{L}\p{Nd}]/u.exec(texts[i].data)?.[0] ?? next[i + 1]
  return next
}

/** The closest part around both; null where that is the line. */
function findCommon(one: Element | null, other: Element | null): Element | null {
  let common = one
  while (common && !(other && common.contains(other))) common = getPart(common)
  return common
}

/** Marks keep each part, and what stands beside it, where they are when nothing sets it apart. */
function markLine(texts: readonly Text[], base: TextDirection, read: (part: Element) => TextDirection) {
  const next = findNext(texts)
  /** Of the letter or mark before. */
  let last = base
  let before: Element | null = null
  for (let i = 0; i <= texts.length; i++) {
    const part = i < texts.length ? getPart(texts[i]) : null
    if (part !== before) {
      const common = findCommon(before, part)
      const around = common ? read(common) : base
      if (before && before !== common && endsWithSign(texts[i - 1].data)) {
        const own = read(before)
        if (own !== around || own !== last) texts[i - 1].data += SIGNS[own]
        last = own
      }
      let marks = ''
      if (last !== around && next[i] && (/\p{Nd}/u.test(next[i]) || getTextDirection(next[i]) !== around)) {
        marks = SIGNS[around]
        last = around
      }
      if (part && part !== common && read(part) !== around) {
        const text = part.textContent
        if (startsWithoutLetter(text) && !isNumber(text)) {
          last = read(part)
          marks += SIGNS[last]
        }
      }
      if (marks) texts[i].data = marks + texts[i].data
      before = part
    }
    const letter = i < texts.length && /\p{L}(?=\P{L}*$)/u.exec(texts[i].data)
    if (letter) last = getTextDirection(letter[0])
  }
  const text = joinTexts(texts)
  const isClear = getTextDirection(text) === base && PLAIN_START.test(text)
  if (!isClear && !isSteady(text)) texts[0].data = SIGNS[base] + texts[0].data
}

const keepsLines = (line: readonly Node[]) =>
  line.some(node => readText(node).includes('\n') && node.parentElement!.closest('pre, [style*="white-space" i]'))

/** It stays where its author has put it. */
function turnLeft(block: HTMLElement) {
  block.removeAttribute('dir')
  for (const table of block.querySelectorAll('table')) table.dir ||= 'rtl'
  if (block.localName !== 'li' && !block.hasAttribute('align')) block.style.textAlign ||= 'right'
}

/**
 * What is set apart in a line has its place on a page only: a copy, a list and some mail programs have the text without it.
 * Afterwards the text itself says its order, by marks where it needs any.
 */
export function settleOrder(root: Element) {
  // Browsers set these apart, too. Nobody writes notes above words in such a text.
  if (MAYBE_MIXED.test(root.textContent)) {
    for (const word of root.querySelectorAll('ruby, rp, rt')) unwrap(word)
    for (const picture of root.querySelectorAll<HTMLImageElement>('img:not([src])')) picture.replaceWith(picture.alt)
  }
  if (!root.querySelector(PARTS)) return
  const directions = new Map<Element, TextDirection>()
  const read = (element: Element) => {
    const direction = directions.get(element) ?? readDirection(element)
    directions.set(element, direction)
    return direction
  }
  for (const line of readLines(root)) {
    const texts = line.filter(node => readText(node).trim()) as Text[]
    if (!texts.length) continue
    const block = findBlock(line, root) as HTMLElement
    const own = readOwnDirection(block)
    // Each line of it finds its own.
    if (!own || keepsLines(line)) block.removeAttribute('dir')
    else if (own !== read(block)) turnLeft(block)
    const parts = texts.map(getPart)
    if (block.hasAttribute('dir')) markLine(texts, own!, read)
    else if (parts.some(Boolean)) {
      const isWhole = parts.every(part => part === parts[0])
      markLine(texts, isWhole ? read(parts[0]!) : getTextDirection(joinTexts(texts.filter((_, i) => !parts[i]))), read)
    }
  }
  for (const part of root.querySelectorAll(PARTS)) if (isInline(part)) release(part)
}

/**
 * For programs that begin each line at the left: there, "give A instead of B" would read as "B instead of A". Whatever holds
 * nothing but lines from the right says so. Any other line that runs against the text around it stands
 * between marks: a plan such as "1 - 0 - 2" keeps its order, too.
 */
export function writeDirections(root: Element) {
  const dirs = new Map<Element, TextDirection>([[root, 'ltr']])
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
    const block = findBlock(line, root)
    // Its author's choice holds in the app, too.
    if (block.hasAttribute('dir') || (block.closest<HTMLElement>('[dir]')?.dir ?? 'ltr') === dir) continue
    leaveParts(line[0], block).before(dir === 'rtl' ? '\u202b' : '\u202a')
    leaveParts(line.at(-1)!, block).after('\u202c')
  }
}
