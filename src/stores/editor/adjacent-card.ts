import { isElement } from './nodes'
import { LINK_TILE } from './tiles/tile-classes'

const BLOCK = /^(p|div|li|td|th|h[1-6]|pre|blockquote|ul|ol|table|body)$/i
/** HugeRTE puts these where the caret would find no place. */
const isNothing = (text: string) => /^\uFEFF*$/.test(text)

/** The link card right beside a caret, on the side to which the caret looks. */
export function findAdjacentCard({ startContainer, startOffset }: Range, forward: boolean): HTMLElement | null {
  let node: Node = startContainer
  let next: Node | null | undefined
  if (isElement(node)) next = node.childNodes[forward ? startOffset : startOffset - 1]
  else {
    const text = node.nodeValue ?? ''
    if (!isNothing(forward ? text.slice(startOffset) : text.slice(0, startOffset))) return null
  }
  for (;;) {
    while (!next) {
      if (isElement(node) && BLOCK.test(node.nodeName)) return null
      next = forward ? node.nextSibling : node.previousSibling
      if (!next) {
        if (!node.parentNode) return null
        node = node.parentNode
      }
    }
    if (isElement(next)) {
      if (next.classList.contains(LINK_TILE)) return next
      if (BLOCK.test(next.nodeName) || !next.isContentEditable || !next.hasChildNodes()) return null
    } else if (!isNothing(next.nodeValue ?? '')) return null
    node = next
    next = forward ? node.firstChild : node.lastChild
  }
}
