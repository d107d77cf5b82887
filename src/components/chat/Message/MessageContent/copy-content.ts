import {
  ClipboardHtmlSource,
  createClipboardFileElement,
  createOriginalHtmlComment,
  FILE_PREVIEW_CLASS,
  transformLinkPreviewContainersForClipboard,
} from 'src/core/html/clipboard-html'
import { STRUCK } from 'src/core/html/flow'
import { toPlainText } from 'src/core/html/plain-text'
import type { FileRecord } from 'src/storage/records'

/** Marks what a tile has of its own and nobody wants to paste. */
export const CONTROLS = 'data-controls'

type CopiedFile = { data: Pick<FileRecord, 'type' | 'name'>; filePath: string | null }

/** Without the element around them, other programs join the texts of cells. */
const PARTS = 'caption, li, tbody, td, tfoot, th, thead, tr'
/** What a text says by its look. */
const MEANT = `${STRUCK}, sub, sup, [style*="line-through"]`

/** Of a report, several lines or columns are nothing without the element that keeps them. */
const isReport = (element: Element, { textContent }: DocumentFragment) =>
  element.localName === 'pre' && /\n|\s{2}/.test(textContent)

/** Three clicks on a value select it up to the beginning of what follows its cell, of which nobody wants anything. */
function leaveNext(selected: Range): Range {
  const range = selected.cloneRange()
  const { startContainer: start, endContainer, endOffset } = range
  const cell = (start instanceof Element ? start : start.parentElement)?.closest('td, th, caption')
  if (!cell || endOffset || cell.contains(endContainer)) return range
  const rest = range.cloneRange()
  rest.setStart(cell, cell.childNodes.length)
  const around = rest.commonAncestorContainer as Element
  const hasMore = Array.from(around.querySelectorAll('img, [data-file]')).some(
    element => rest.intersectsNode(element) && !element.contains(endContainer),
  )
  if (!hasMore && !rest.toString().trim()) range.setEnd(cell, cell.childNodes.length)
  return range
}

/** What is selected in a message: cells stay in their table, and a dose that was struck out is no other one. */
export function cloneSelected(whole: Range): DocumentFragment {
  const range = leaveNext(whole)
  const selected = range.cloneContents()
  const top = range.commonAncestorContainer
  let around = top instanceof Element ? top : top.parentElement
  const content = around?.closest('.letter')
  for (; content && around && around !== content; around = around.parentElement) {
    const hasParts = Array.from(selected.children).some(element => element.matches(PARTS))
    if (!hasParts && !around.matches(MEANT) && !isReport(around, selected)) continue
    const copy = around.cloneNode() as Element
    copy.append(selected)
    selected.append(copy)
  }
  return selected
}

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
