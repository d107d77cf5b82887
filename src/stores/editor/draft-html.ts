import { getReadingDirection, type TextDirection } from 'src/core/language/reading-direction'
import { FILE_TILE, TILES } from './tiles/tile-classes'

/** The parsed document is inert: nothing in it runs or loads. */
export const parseHtml = (html: string): HTMLElement => new DOMParser().parseFromString(html, 'text/html').body

/** The tiles of the composer's files, in the order in which they stand. */
export function getMediaElementsFromHtml(html: string) {
  const container = parseHtml(html)
  return { container, mediaElements: [...container.querySelectorAll<HTMLElement>('span[data-url]')] }
}

/** Without text, picture, file or link preview, as the composer or as a stored message has them. */
export function isEmptyLine(line: Element): boolean {
  const content = `.${FILE_TILE}, img, span[data-file], span[data-link-preview-url]`
  return !line.textContent.trim() && !line.querySelector(content)
}

function readDraft(draft: Element): string {
  const texts = draft.ownerDocument.createTreeWalker(draft, NodeFilter.SHOW_TEXT)
  let text = ''
  while (texts.nextNode()) if (!texts.currentNode.parentElement!.closest(TILES)) text += texts.currentNode.nodeValue
  return text
}

/** What a person has written; the names in the tiles don't count. */
export const getDraftText = (html: string): string => readDraft(parseHtml(html))

/**
 * Where tables begin, for their author and for all readers: without a letter from the right at the left, whatever the
 * author's language, else "1 | 0 | 2" would read as "2 | 0 | 1". Without any text they stay
 * where the composer begins: null.
 */
export function getTableDirection(draft: Element): TextDirection | null {
  const text = readDraft(draft)
  if (!text.trim()) return null
  return getReadingDirection() < 0 && /[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text) ? 'rtl' : 'ltr'
}

/** A message would find another direction for them, by its first letter. */
export function keepColumns(container: Element) {
  const tables = [...container.querySelectorAll('table')].filter(table => !table.closest('[dir]'))
  if (!tables.length) return
  const direction = getTableDirection(container) ?? (getReadingDirection() < 0 ? 'rtl' : 'ltr')
  for (const table of tables) table.dir = direction
}
