import { getReadingDirection } from 'src/core/language/reading-direction'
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

/** What a person has written; the names in the tiles don't count. */
export function getDraftText(html: string): string {
  const body = parseHtml(html)
  for (const tile of body.querySelectorAll(TILES)) tile.remove()
  return body.textContent
}

/**
 * The composer begins a table where its author's language does, a message where its first letter does: "1 | 0 | 2" would
 * read as "2 | 0 | 1". Without a letter from the right, everybody reads it from the left.
 */
export function keepColumns(container: Element) {
  const tables = [...container.querySelectorAll('table')].filter(table => !table.closest('[dir]'))
  if (!tables.length) return
  const isFromRight =
    getReadingDirection() < 0 && /[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(getDraftText(container.innerHTML))
  for (const table of tables) table.dir = isFromRight ? 'rtl' : 'ltr'
}
