import { DRAWN, isFixed, POINT, readScale } from './document-page'

/** In the pixels of the page. */
export type Box = { left: number; top: number; right: number; bottom: number }

type Look = { fontSize: number; bold: boolean; italics: boolean; color: string; decoration: string[]; isFixed: boolean }

/** `gap`: the blank that parts it from what follows. */
type Line = { text: string; gap: string } & Box

/** What stands on the page, in the order in which it is read. */
export type Piece =
  | ({ kind: 'text'; look: Look; link?: string } & Line)
  | ({ kind: 'picture'; source: string } & Box)
  | ({ kind: 'drawn'; block: HTMLElement; lines: Box[] } & Box)
  | ({ kind: 'area'; color: string } & Box)

const toBox = ({ left, top, right, bottom }: DOMRect): Box => ({ left, top, right, bottom })

/** Null for what nobody sees. */
function readColour(value: string): string | null {
  const parts = value.match(/[\d.]+/g)?.map(Number)
  if (!value.startsWith('rgb') || !parts || parts[3] === 0) return null
  const opacity = parts[3] ?? 1
  const write = (part: number) =>
    Math.round(255 + (part - 255) * opacity)
      .toString(16)
      .padStart(2, '0')
  return `#${parts.slice(0, 3).map(write).join('')}`
}

const SIDES = ['Left', 'Top', 'Right', 'Bottom'] as const

function* readAreas(element: Element, style: CSSStyleDeclaration): Generator<Piece> {
  const ground = readColour(style.backgroundColor)
  const scale = readScale(element)
  const boxes = ground || style.borderStyle !== 'none' ? Array.from(element.getClientRects(), toBox) : []
  for (const box of boxes) {
    if (ground) yield { kind: 'area', color: ground, ...box }
    // Tables only show the borders of their cells, each half in one of them.
    if (element.localName === 'table') continue
    const isCell = /^t[dh]$/.test(element.localName)
    for (const side of SIDES) {
      const width = Number.parseFloat(style[`border${side}Width`]) * scale
      const color = readColour(style[`border${side}Color`])
      if (!width || !color || /none|hidden/.test(style[`border${side}Style`])) continue
      const edge = side.toLowerCase() as keyof Box
      const isEnd = side === 'Right' || side === 'Bottom'
      const start = box[edge] - (isCell ? width / 2 : isEnd ? width : 0)
      const isUpright = side === 'Left' || side === 'Right'
      const line = isUpright ? { left: start, right: start + width } : { top: start, bottom: start + width }
      yield { kind: 'area', color, ...box, ...line }
    }
  }
}

/** The lines under and through a text, also those of the paragraph, row or struck-out part that it stands in. */
export function readDecoration(element: Element, view: Window): Set<string> {
  const lines = new Set<string>()
  for (let around: Element | null = element; around; around = around.parentElement) {
    const { textDecorationLine, display, position } = view.getComputedStyle(around)
    for (const line of textDecorationLine.match(/underline|line-through/g) ?? []) lines.add(line)
    if (display.startsWith('inline-') || position === 'absolute') break
  }
  return lines
}

function readLook(element: Element, view: Window): Look {
  const { fontSize, fontWeight, fontStyle, color } = view.getComputedStyle(element)
  return {
    fontSize: Number.parseFloat(fontSize) * readScale(element),
    bold: Number(fontWeight) >= 500,
    italics: fontStyle !== 'normal',
    color: readColour(color) ?? '#000000',
    decoration: Array.from(readDecoration(element, view), line => (line === 'underline' ? line : 'lineThrough')),
    isFixed: isFixed(element),
  }
}

/** The blank may stand in the next text: "<b>5</b> mg". */
function readGap(text: Text, end: number): string {
  const texts = text.ownerDocument.createTreeWalker(text.ownerDocument, NodeFilter.SHOW_TEXT)
  texts.currentNode = text
  const next = text.data[end] ?? texts.nextNode()?.nodeValue?.[0]
  return next && /\s/.test(next) ? ' ' : ''
}

/** The lines of a text, each as one piece where a document sets the same blanks between its words. */
function* readLines(text: Text, view: Window): Generator<Line> {
  const range = text.ownerDocument.createRange()
  const style = view.getComputedStyle(text.parentElement!)
  const isLoose = style.textAlign === 'justify' || style.letterSpacing !== 'normal'
  const measure = (start: number, end: number) => {
    range.setStart(text, start)
    range.setEnd(text, end)
    return [...range.getClientRects()].filter(({ width }) => width > 0)
  }
  let line: (Line & { end: number }) | null = null
  /** Adds what stands in one line. */
  function* add(start: number, end: number, { left, top, right, bottom }: DOMRect) {
    const isNext = line && Math.abs(line.top - top) < 1 && left >= line.right - 1
    const between = line ? text.data.slice(line.end, start) : ''
    const gap = readGap(text, end)
    if (line && isNext && !isLoose && /^[ \n]?$/.test(between)) {
      line.text += `${between && ' '}${text.data.slice(start, end)}`
      Object.assign(line, { end, gap, right })
      return
    }
    if (line) yield line
    line = { text: text.data.slice(start, end), end, gap, left, top, right, bottom }
  }
  // Justified, a line also has wider blanks where it may not end.
  for (const { 0: word, index } of text.data.matchAll(isLoose ? /[^\t\n\r \u00a0]+/g : /[^\t\n\r ]+/g)) {
    const boxes = measure(index, index + word.length)
    const isWhole = boxes.every(({ top }) => Math.abs(top - boxes[0].top) < 1)
    if (boxes.length && isWhole) {
      const [first, last] = [boxes[0], boxes.at(-1)!]
      yield* add(index, index + word.length, new DOMRect(first.left, first.top, last.right - first.left, first.height))
      continue
    }
    // Longer than a line, or with a place where it may end.
    let at = index
    for (const letter of word) {
      const [box] = measure(at, at + letter.length)
      if (box) yield* add(at, at + letter.length, box)
      at += letter.length
    }
  }
  if (line) yield line
}

/** Letters may reach beyond the line that they stand in. */
const OVERHANG = 6

/** The places of its words and pictures, without the boxes around them. */
function readContent(block: HTMLElement): Box[] {
  const range = block.ownerDocument.createRange()
  const nodes = block.ownerDocument.createTreeWalker(block)
  const boxes: Box[] = []
  while (nodes.nextNode()) {
    if (nodes.currentNode.hasChildNodes()) continue
    range.selectNode(nodes.currentNode)
    boxes.push(...Array.from(range.getClientRects(), toBox).filter(({ left, right }) => right > left))
  }
  return boxes
}

/** Where its lines are, and within its borders: a picture would cover them. */
function readDrawn(block: HTMLElement, style: CSSStyleDeclaration): Piece {
  const range = block.ownerDocument.createRange()
  range.selectNodeContents(block)
  const boxes = Array.from(range.getClientRects(), toBox)
  const place = block.getBoundingClientRect()
  const [l, t, r, b] = SIDES.map(side => Number.parseFloat(style[`border${side}Width`]) * readScale(block))
  const left = boxes.reduce((end, box) => Math.min(end, box.left), Infinity) - OVERHANG
  const right = boxes.reduce((end, box) => Math.max(end, box.right), 0) + OVERHANG
  return {
    ...{ kind: 'drawn', block, lines: readContent(block), top: place.top + t, bottom: place.bottom - b },
    ...{ left: Math.max(left, place.left + l), right: Math.min(right, place.right - r) },
  }
}

/** `isWritten`: also what its fonts lack. */
export function* readPieces(element: Element, view: Window, isWritten = false): Generator<Piece> {
  const style = view.getComputedStyle(element)
  yield* readAreas(element, style)
  if (element.localName === 'img') {
    yield { kind: 'picture', source: (element as HTMLImageElement).src, ...toBox(element.getBoundingClientRect()) }
  } else if (!isWritten && element.classList.contains(DRAWN)) {
    const point = element.querySelector(`:scope > .${POINT}`)
    if (point) yield* readPieces(point, view)
    yield readDrawn(element as HTMLElement, style)
    return
  }
  const link = element.closest('a')?.href
  let look: Look | undefined
  for (const node of element.childNodes) {
    if (node.nodeType === Node.ELEMENT_NODE) yield* readPieces(node as Element, view, isWritten)
    if (node.nodeType !== Node.TEXT_NODE) continue
    for (const { text, gap, left, top, right, bottom } of readLines(node as Text, view)) {
      look ??= readLook(element, view)
      yield { kind: 'text', text, gap, look, link, left, top, right, bottom }
    }
  }
}
