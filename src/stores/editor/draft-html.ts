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
