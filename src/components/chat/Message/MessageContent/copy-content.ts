import {
  ClipboardHtmlSource,
  createClipboardFileElement,
  createOriginalHtmlComment,
  FILE_PREVIEW_CLASS,
  transformLinkPreviewContainersForClipboard,
} from 'src/core/html/clipboard-html'
import { toPlainText } from 'src/core/html/plain-text'
import type { FileRecord } from 'src/storage/records'

/** Marks what a tile has of its own and nobody wants to paste. */
export const CONTROLS = 'data-controls'

type CopiedFile = { data: Pick<FileRecord, 'type' | 'name'>; filePath: string | null }

/**
 * What the clipboard gets of a selection in a message. Programs beside an installed app can open its files: they get
 * them by their place on the device; a browser has no such places.
 */
export function getClipboardContent(
  selected: DocumentFragment,
  files: ReadonlyMap<string, CopiedFile>,
  hasFilePaths: boolean,
): { html: string; text: string } {
  const container = document.createElement('div')
  container.append(selected)
  for (const element of container.querySelectorAll(`[${CONTROLS}]`)) element.remove()
  transformLinkPreviewContainersForClipboard(container)
  const tiles = Array.from(hasFilePaths ? container.querySelectorAll(`.${FILE_PREVIEW_CLASS}`) : [], tile => ({
    file: files.get(tile.id),
    place: tile.closest('[data-file]') ?? tile,
  }))
  for (const { file, place } of tiles) if (!file?.filePath) place.remove()
  const [html, text] = [container.innerHTML, toPlainText(container)]
  for (const { file, place } of tiles) {
    if (file?.filePath) place.replaceWith(createClipboardFileElement(file.filePath, file.data.type, file.data.name))
  }
  return { html: createOriginalHtmlComment(html, ClipboardHtmlSource.Message) + container.innerHTML, text }
}
