import {
  ClipboardHtmlSource,
  createClipboardFileElement,
  createOriginalHtmlComment,
  transformLinkPreviewContainersForClipboard,
} from 'src/core/html/clipboard-html'
import { parseHtml } from './draft-html'
import type { UrlToFileInput } from './file-input'
import { TILES } from './tiles/tile-classes'

/**
 * A copied part of a message for other programs of this device, which know no tiles: files are named by where they lie,
 * cards by their links. What was copied goes along unseen, for a composer. Null for what they understand anyway.
 */
export function toFileLinks(html: string, files: UrlToFileInput): string | null {
  const body = parseHtml(html)
  const tiles = [...body.querySelectorAll<HTMLElement>(TILES)]
  if (!tiles.length) return null
  for (const tile of tiles) {
    const { url = '', name } = tile.dataset
    const file = files.get(url)
    if (!file?.expectedFilePath) continue
    tile.replaceWith(createClipboardFileElement(file.expectedFilePath, file.mimeType, name || file.name || 'file'))
  }
  transformLinkPreviewContainersForClipboard(body)
  return createOriginalHtmlComment(html, ClipboardHtmlSource.Editor) + body.innerHTML
}
