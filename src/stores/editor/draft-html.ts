import { AttachmentType } from 'src/core/media/file-types'
import type { FileInput } from './file-input'

/** Marks a file in the composer; what else stands in a tile is for the eye only. */
const FILE_TILE = 'fileGridContainer'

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
  const { container, mediaElements } = getMediaElementsFromHtml(html)
  for (const tile of mediaElements) tile.remove()
  return container.textContent
}

type FileTile = { url: string; file: FileInput; attachment: AttachmentType; removeLabel: string }

export function createFileTile({ url, file, attachment, removeLabel }: FileTile): string {
  const page = document.implementation.createHTMLDocument()
  const add = (parent: Element, tag: string, attributes: Record<string, string>, text = '') => {
    const element = parent.appendChild(page.createElement(tag))
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value)
    element.textContent = text
    return element
  }
  const tile = add(page.body, 'span', {
    class: FILE_TILE,
    contenteditable: 'false',
    'data-url': url,
    'data-file-id': file.id,
    'data-name': file.name,
    'data-attachment': attachment,
    ...(file.thumb && {
      'data-has-thumbnail': 'true',
      ...(attachment === AttachmentType.Audio && { 'data-audio-has-thumb': 'true' }),
    }),
  })
  if (file.thumb) add(tile, 'img', { src: file.thumb.url, alt: '' })
  add(tile, 'span', {}, file.name)
  add(tile, 'button', { type: 'button', 'aria-label': `${removeLabel}: ${file.name}` })
  return tile.outerHTML
}
