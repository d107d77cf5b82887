import { Flow, getFlow, getHeight, getStyle, hasLine, STRUCK } from './flow'
import { markParts } from './number-order'
import { readSpan } from './table-spans'

const LEVEL = '0123456789+-=()'
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾'
const LOWERED = '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎'
const STROKE = '\u0336'
/** Struck out in elements around one another, each sign has one line: with one for each line, a text would double each time. */
const NOT_STRUCK = /[^\s\u0336](?!\u0336)/gu

const shift = (text: string, signs: string, mark: string) =>
  /^[\d+\-=()]+$/.test(text) ? text.replace(/./g, sign => signs[LEVEL.indexOf(sign)]) : mark + text

const LOOKS = {
  raised: (text: string) => shift(text, RAISED, '^'),
  lowered: (text: string) => shift(text, LOWERED, ''),
  struck: (text: string) => text.replace(NOT_STRUCK, `$&${STROKE}`),
}
type Look = keyof typeof LOOKS
const LOOKS_OF_TAGS: Record<string, Look> = { SUP: 'raised', SUB: 'lowered' }

/** A power that is struck out is still one. It is raised first: with lines through them, its digits are no number. */
function getLooks(element: Element): Look[] {
  const style = getStyle(element)
  const height = style && getHeight(style)
  const look = height ? (height > 0 ? 'raised' : 'lowered') : LOOKS_OF_TAGS[element.nodeName]
  const looks = look ? [look] : []
  if (element.matches(STRUCK) || (style && hasLine(style, 'line-through'))) looks.push('struck')
  return looks
}

/** What a text says by its look: 10⁵ isn't 105, and a struck dose isn't to be taken. */
export function readLook(node: Node): string {
  let text = node.nodeValue ?? ''
  for (let element = node.parentElement; element && text.trim(); element = element.parentElement) {
    for (const look of getLooks(element)) text = LOOKS[look](text)
  }
  return text
}

/** For how many more rows each column of a table is taken by a cell that began further up. */
type Columns = number[]

/** In lines: it is looked through at each of them, and somebody may have sent a million. */
const MAX_GAP = 1000

class Reader {
  text = ''
  /** What stands between the text so far and the next one, if there is any. */
  private gap = ''
  /** Tabs behind that. An empty row can be a million columns wide. */
  private tabs = 0

  private breakLine(isForced = false) {
    if (this.tabs) return // a cell begins
    if (!this.gap.includes('\n')) this.gap = '\n'
    else if (isForced && this.gap.length < MAX_GAP) this.gap += '\n'
  }

  private keepApart() {
    if (!this.gap && !this.tabs) this.gap = ' '
  }

  private add(text: string) {
    if (!text) return
    this.text += (this.text && this.gap) + '\t'.repeat(this.tabs) + text
    this.gap = ''
    this.tabs = 0
  }

  private readText(node: Node, isPre: boolean) {
    const text = readLook(node)
    if (isPre) return this.add(text)
    const words = text.replace(/[\t\n\f\r ]+/g, ' ')
    if (words.startsWith(' ')) this.keepApart()
    this.add(words.replace(/^ | $/g, '').replaceAll('\u00a0', ' '))
    if (words.length > 1 && words.endsWith(' ')) this.gap = ' '
  }

  private readRow(row: Element, taken: Columns) {
    const [start, tabsBefore] = [this.text.length, this.tabs]
    let column = 0
    let written = 0
    const skipTaken = () => {
      while (taken[column] > 0) taken[column++]--
    }
    for (const cell of row.children) {
      if (getFlow(cell) === Flow.Hidden) continue
      skipTaken()
      // Of what ends with the cell before only its column counts.
      if (this.text.length > start) this.gap = ''
      this.tabs += column - written
      written = column
      this.read(cell, false)
      const [width, height] = [readSpan(cell, 'colspan'), readSpan(cell, 'rowspan')]
      for (let i = 0; i < width; i++) taken[column++] = height - 1
    }
    skipTaken()
    // Behind its last text no cell counts: the next row has a line of its own.
    this.tabs = this.text.length > start ? 0 : tabsBefore
  }

  read(parent: Node, isPre: boolean, taken: Columns = []) {
    for (const node of parent.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) this.readText(node, isPre)
      if (node.nodeType !== Node.ELEMENT_NODE) continue
      const element = node as Element
      const flow = getFlow(element)
      if (flow === Flow.Hidden) continue
      if (element.nodeName === 'IMG') this.add(element.getAttribute('alt') ?? '')
      if (element.nodeName === 'BR') {
        this.breakLine(true)
        continue
      }
      if (flow === Flow.Block) this.breakLine()
      if (flow === Flow.Apart) this.keepApart()
      const isTable = element.nodeName === 'TABLE'
      if (element.nodeName === 'TR') this.readRow(element, taken)
      else this.read(element, isPre || keepsBlanks(element), isTable ? [] : taken)
      if (flow === Flow.Block) this.breakLine()
      if (flow === Flow.Apart) this.keepApart()
    }
  }
}

const keepsBlanks = (element: Element) =>
  element.nodeName === 'PRE' || /^(pre|break-spaces)/.test(getStyle(element)?.whiteSpace ?? '')

/** With its lines and columns, which the page only draws. */
export function toPlainText(root: Element): string {
  const reader = new Reader()
  reader.read(markParts(root), false)
  return reader.text
}
