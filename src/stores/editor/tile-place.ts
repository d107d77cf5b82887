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
  const before = readBefore(range)
  // Beside a picture, a single line of text looks lost.
  if (hasPicture) return before.trim() ? '<br>' : ''
  return /\S$/.test(before) ? '&nbsp;' : ''
}

/** By its own id or by the address of its file: a file can be shown twice, then the first one is meant. */
export const findTile = (body: Element, place: string): HTMLElement | undefined =>
  [...body.querySelectorAll<HTMLElement>(TILES)].find(({ id, dataset }) => id === place || dataset.url === place)
