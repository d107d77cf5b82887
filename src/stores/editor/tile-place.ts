import { isBlockName } from 'src/core/html/flow'
import { parseHtml } from './draft-html'
import { getElementAt, isElement } from './nodes'
import { TILES } from './tiles/tile-classes'
import type { WritingField } from './writing-field'

/** What stands in its line before a place, as text; a tile and the start of the line end it. */
function readBefore({ startContainer, startOffset }: Range): string {
  const isText = startContainer.nodeType === Node.TEXT_NODE
  let text = isText ? startContainer.nodeValue!.slice(0, startOffset) : ''
  let node = isText ? startContainer.previousSibling : startContainer.childNodes[startOffset - 1]
  while (node && node.nodeName !== 'BR' && !(isElement(node) && node.matches(TILES))) {
    text = node.textContent + text
    node = node.previousSibling
  }
  return text.replaceAll('\uFEFF', '')
}

const BLOCKS = 'p, li, td, th, dd, dt, h1, h2, h3, h4, h5, h6, pre, blockquote, div'

/** How much stands in a place. */
const readPlace = (place: Range) => `${place.cloneContents().querySelectorAll(TILES).length} ${place.toString()}`

/**
 * For a text that takes the place of what is selected now: takes that away, unless somebody has written within it, or it
 * goes from one cell to another, whose neighbours would stand under other names then.
 */
export function keepSelected(place: Range): () => void {
  const selected = readPlace(place)
  return () => {
    const [first, last] = [place.startContainer, place.endContainer].map(node =>
      (isElement(node) ? node : node.parentElement)?.closest(BLOCKS),
    )
    const isOneCell = first?.closest('td, th') === last?.closest('td, th')
    if (first && last && isOneCell && readPlace(place) === selected) place.deleteContents()
  }
}

/**
 * Puts a text at its place, though somebody has gone on writing behind it. Where that has become one word, and for whole
 * paragraphs, it is the `end` of the paragraph.
 */
export function insertQuietly(place: Range, end: Range, html: string) {
  const nodes = [...parseHtml(html).childNodes]
  const paragraph = getElementAt(end)!
  if (!nodes.some(({ nodeName }) => isBlockName(nodeName))) {
    if (!paragraph.contains(place.startContainer)) return paragraph.append('\u00A0', ...nodes)
    const rest = end.cloneRange()
    rest.setStart(place.startContainer, place.startOffset)
    const [isBehindWord, isBeforeWord] = [/\S$/.test(readBefore(place)), /^\S/.test(rest.toString())]
    if (isBehindWord && isBeforeWord) return paragraph.append('\u00A0', ...nodes)
    const line = paragraph.ownerDocument.createDocumentFragment()
    // Browsers move a place before the blank that stood there.
    line.append(isBehindWord ? '\u00A0' : '', ...nodes, isBeforeWord ? '\u00A0' : '')
    place.collapse(true)
    place.insertNode(line)
  } else if (/^(p|h\d|pre)$/.test(paragraph.localName)) paragraph.after(...nodes)
  else paragraph.append(...nodes)
}

/** The end of the paragraph around a place, once somebody has gone on writing there or elsewhere; null while nobody has. */
export function findQuietPlace(field: WritingField, place: Range): Range | null {
  if (!field.body.contains(place.startContainer)) return null
  const caret = field.getRange()
  const { START_TO_START, END_TO_END } = Range
  const [before, after] = [START_TO_START, END_TO_END].map(edges => caret.compareBoundaryPoints(edges, place))
  if (!before && !after) return null // what was selected then is to be replaced
  const passed = place.cloneRange()
  if (before < 0) passed.setStart(caret.startContainer, caret.startOffset)
  if (after > 0) passed.setEnd(caret.endContainer, caret.endOffset)
  // Files that have come meanwhile are nobody's writing.
  const written = passed.cloneContents()
  for (const tile of written.querySelectorAll(TILES)) tile.remove()
  if (!written.textContent.trim()) return null
  // All of the text may have been replaced, as by undoing: then its place is lost.
  const line = place.startContainer === field.body ? caret : place
  const end = place.cloneRange()
  end.selectNodeContents(getElementAt(line)?.closest(BLOCKS) ?? field.body)
  end.collapse(false)
  return end
}

/** What parts a new tile from the text before it. */
export function getDistance(range: Range, hasPicture: boolean): string {
  const before = readBefore(range)
  // Beside a picture, a single line of text looks lost.
  if (hasPicture) return before.trim() ? '<br>' : ''
  return /\S$/.test(before) ? '&nbsp;' : ''
}

/** Puts the caret where a new tile goes, and answers what parts it from the text there. */
export function preparePlaceForTile(field: WritingField, hasPicture: boolean): string {
  const range = field.getRange()
  const tile = getElementAt(range)?.closest(TILES)
  if (tile) {
    // A chosen tile is not replaced.
    range.setStartAfter(tile)
    range.collapse(true)
    field.setRange(range)
    return '&nbsp;'
  }
  return getDistance(range, hasPicture)
}

/** By its own id or by the address of its file: a file can be shown twice, then the first one is meant. */
export const findTile = (body: Element, place: string): HTMLElement | undefined =>
  [...body.querySelectorAll<HTMLElement>(TILES)].find(({ id, dataset }) => id === place || dataset.url === place)
