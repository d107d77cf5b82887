import { transformLinkPreviewContainersForClipboard } from 'src/core/html/clipboard-html'
import { translate } from 'src/core/language/i18n'
import { readSize } from 'src/core/html/readable'
import { getTextDirection } from 'src/core/language/reading-direction'
import { createContentElement } from '../chat/clean-content'
import { getMediaElementsFromHtml } from '../editor/draft-html'
import { cleanHtml } from './stored-html'

/** The file of one place in the text: nothing leaves the place as it is, no name takes it away. */
type FileAtPlace<T> = { name?: string; attachment?: T } | null

/** Mail programs know no tiles: a bold name stands for each file, which is attached. */
export function replaceFileNodeWithAttachmentText(node: Element, name: string) {
  const text = node.ownerDocument.createElement('b')
  text.textContent = `${name} (${translate('content.descriptions.email_attachment')})`
  node.replaceWith(text)
}

/** Points follow their list, whose numbers stand at one side. */
const LINES = 'blockquote, caption, dd, div, dl, dt, h1, h2, h3, h4, h5, h6, ol, p, pre, table, td, th, ul'
/** Enough to find its first letter: a line can stand in hundreds of others, and somebody may have sent megabytes of signs. */
const BEGINNING = 1000

/** Many mail programs begin each line at the left: in Arabic, "give A instead of B" would read as "B instead of A". */
function writeDirections(container: Element) {
  for (const line of container.querySelectorAll<HTMLElement>(`:is(${LINES}):not([dir])`)) {
    const dir = getTextDirection(line.textContent.slice(0, BEGINNING))
    if (dir !== (line.closest<HTMLElement>('[dir]')?.dir || 'ltr')) line.dir = dir
  }
}

async function serialize<T>(container: Element, places: readonly HTMLElement[], find: FindFile<T>) {
  const attachments: T[] = []
  for (const place of places) {
    const file = await find(place)
    if (!file) continue
    if (file.attachment) attachments.push(file.attachment)
    if (file.name === undefined) place.replaceWith(place.ownerDocument.createElement('span'))
    else replaceFileNodeWithAttachmentText(place, file.name)
  }
  transformLinkPreviewContainersForClipboard(container)
  writeDirections(container)
  return { html: cleanHtml(container.innerHTML), attachments }
}

type FindFile<T> = (place: HTMLElement) => Promise<FileAtPlace<T>>

/** Of the message in the composer. */
export function serializeDraft<T>(html: string, find: FindFile<T>) {
  const { container, mediaElements } = getMediaElementsFromHtml(html)
  return serialize(container, mediaElements, find)
}

/** Of a stored message, whoever has written it: what leaves in the user's name is what they have read. */
export async function serializeStored<T>(html: string, find: FindFile<T>) {
  const container = await createContentElement(html)
  // Some mail programs know no sizes of a page's text.
  for (const { style } of container.querySelectorAll<HTMLElement>('[style*="rem"]'))
    if (style.fontSize.endsWith('rem')) style.fontSize = `${readSize(style.fontSize, 16)}px`
  return serialize(container, [...container.querySelectorAll<HTMLElement>('span[data-file]')], find)
}
