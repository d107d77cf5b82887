/*
 * Brings the HTML of the editor into the form that is stored and sent. serializeHtmlForQmail
 * replaces the tiles while the message is a tree, then hands its text to cleanHtml, which trims
 * the edges before it takes away the marks of the editor. Both cleaning steps parse a string and
 * return a new one.
 */
import { LINK_PREVIEW } from 'src/core/html/clipboard-html'
import { getMediaElementsFromHtml, isEmptyLine, keepColumns, parseHtml } from '../editor/draft-html'

/** Of the first or last paragraph, towards the edge. */
function removeBrElements(paragraph: Element, getEdge: (paragraph: Element) => ChildNode | null) {
  // The edge is read anew after each removal, so a whole run of breaks goes, until another node
  // stands there, be it a text of mere spaces.
  for (let edge = getEdge(paragraph); edge?.nodeName === 'BR'; edge = getEdge(paragraph)) edge.remove()
}

export const removeBrElementsFromFirstLine = (line: Element) => removeBrElements(line, ({ firstChild }) => firstChild)
export const removeBrElementsFromLastLine = (line: Element) => removeBrElements(line, ({ lastChild }) => lastChild)

function trimLines(lines: readonly Element[], removeBreaks: (line: Element) => void) {
  if (lines.length) removeBreaks(lines[0])
  for (const line of lines) {
    if (!isEmptyLine(line)) return
    line.remove()
  }
}

/** Without empty paragraphs at either end; those in between are somebody's wish. */
export function cleanEmptyLinesFromHtml(html: string): string {
  const container = parseHtml(html)
  const lines = [...container.querySelectorAll('p')]
  trimLines(lines, removeBrElementsFromFirstLine)
  // Reversing changes the array itself, which does no harm once the first pass is through. Lines
  // which that pass removed are still in the array, and removing them again does nothing.
  trimLines(lines.reverse(), removeBrElementsFromLastLine)
  return container.innerHTML
}

export function cleanHtml(html: string): string {
  const container = parseHtml(cleanEmptyLinesFromHtml(html))
  for (const element of container.querySelectorAll('[data-mce-bogus]')) element.removeAttribute('data-mce-bogus')
  return container.innerHTML
}

/** What is stored and sent of a message: its tiles become empty places that name the file or describe the link. */
export function serializeHtmlForQmail(html: string): string {
  const { container, mediaElements } = getMediaElementsFromHtml(html)
  const replace = (element: Element, attributes: readonly (readonly [string, string])[]) => {
    const place = container.ownerDocument.createElement('span')
    for (const [name, value] of attributes) place.setAttribute(name, value)
    element.replaceWith(place)
  }
  for (const tile of mediaElements) {
    const { fileId } = tile.dataset
    // What is inside the tile, such as its picture, goes with it. Without an id the tile stays as
    // it is, and the message is stored all the same.
    if (fileId) replace(tile, [['data-file', fileId]])
    else console.error('Missing data-file-id on media element')
  }
  for (const tile of container.querySelectorAll(`[${LINK_PREVIEW}url]`)) {
    // Attributes without the prefix, such as class and id, are left behind with the content of the
    // tile.
    const described = Array.from(tile.attributes, ({ name, value }) => [name, value] as const)
    replace(
      tile,
      described.filter(([name]) => name.startsWith(LINK_PREVIEW)),
    )
  }
  // Has to come before the tree is read as text, or its changes would be lost.
  keepColumns(container)
  return cleanHtml(container.innerHTML)
}
