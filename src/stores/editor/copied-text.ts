import { FILE_PREVIEW_CLASS, LINK_PREVIEW } from 'src/core/html/clipboard-html'
import { isInline, STRUCK } from 'src/core/html/flow'
import { createContentElement } from '../chat/clean-content'
import { parseHtml } from './draft-html'
import { toPoints } from './font-sizes'
import { FILE_TILE, LINK_TILE } from './tiles/tile-classes'

/** A file that the copied text shows: `url` names it among the composer's files, `id` among those of stored messages. */
export type CopiedFile = { id: string; url?: string; name: string; place: Element }
export type CopiedText = { element: HTMLElement; files: CopiedFile[]; cards: HTMLElement[] }

/** Whatever is around them, they have a size or colours of their own. */
const SIZED = 'code, h1, h2, h3, h4, h5, h6, pre, small, sub, sup, table'
const COLOURED = 'a, blockquote, code, h6, mark, pre'
/** On a ground, the composer writes them in black by itself. */
const BLACK_ON_GROUND = 'span, p, td, th, tr, table, li'

function moveMark(element: HTMLElement): HTMLElement {
  const { style } = element
  const marked = element.ownerDocument.createElement('span')
  marked.style.backgroundColor = style.backgroundColor
  marked.style.color = style.color
  style.backgroundColor = style.color = ''
  marked.append(...element.childNodes)
  element.append(marked)
  return marked
}

/**
 * A received text says on each element how it looks. The composer takes looks only from where it has given them: they stay
 * where they begin, and a ground within a line is that of a span.
 */
function joinLooks(root: Element) {
  // From the innermost on: what is around an element still has all its looks.
  for (const element of [...root.querySelectorAll<HTMLElement>('[style]')].reverse()) {
    const { style } = element
    const around = element.parentElement!
    const isWithin = isInline(element)
    if (style.fontSize) style.fontSize = toPoints(style.fontSize)
    if (isWithin && style.lineHeight === 'normal') style.lineHeight = ''
    const isAsLarge = !element.matches(SIZED) && style.fontSize === toPoints(around.style.fontSize)
    if (isAsLarge) style.fontSize = ''
    // Within a line, a ground is as high as its own letters, and lies behind no other lines.
    const isCovered = !isInline(around) || (isWithin && isAsLarge && !style.verticalAlign)
    const isSameGround = style.backgroundColor === around.style.backgroundColor
    if (isCovered && isSameGround && !element.matches(COLOURED)) {
      style.backgroundColor = ''
      if (style.color === around.style.color) style.color = ''
    }
    if (style.backgroundColor) {
      const marked = isWithin && !element.matches('span, mark, img') ? moveMark(element) : element
      if (marked.style.color === 'rgb(0, 0, 0)' && marked.matches(BLACK_ON_GROUND)) marked.style.color = ''
    }
    const isStruckAlone = style.length === 1 && style.textDecorationLine === 'line-through'
    if (isStruckAlone && around.closest(`${STRUCK}, [style*="line-through"]`)) style.textDecorationLine = ''
    if (!style.length) element.removeAttribute('style')
  }
}

/**
 * What was copied from a message or a composer, with its looks and an empty place for each file and card. Any program can
 * write such a copy: nothing in it is believed but which files it names.
 */
export async function readCopiedText(html: string): Promise<CopiedText> {
  const source = parseHtml(html)
  const named = new Map<string, Pick<CopiedFile, 'url' | 'name'>>()
  const tiles = source.querySelectorAll<HTMLElement>(`.${FILE_TILE}[data-file-id], .${FILE_PREVIEW_CLASS}[id]`)
  for (const tile of tiles) {
    const { fileId: id = tile.id, url, name = tile.textContent } = tile.dataset
    const place = source.ownerDocument.createElement('span')
    place.dataset.file = id
    named.set(id, { url, name })
    const around = tile.closest('[data-file]') ?? tile
    around.replaceWith(place)
  }
  for (const card of source.querySelectorAll(`.${LINK_TILE}, [${LINK_PREVIEW}url]`)) card.replaceChildren()
  const element = await createContentElement(source.innerHTML)
  joinLooks(element)
  const files = Array.from(element.querySelectorAll<HTMLElement>('[data-file]'), place => {
    const id = place.dataset.file ?? ''
    return { name: '', ...named.get(id), id, place }
  })
  return { element, files, cards: [...element.querySelectorAll<HTMLElement>(`[${LINK_PREVIEW}url]`)] }
}
