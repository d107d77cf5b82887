import { transformLinkPreviewContainersForClipboard } from 'src/core/html/clipboard-html'
import { translate } from 'src/core/language/i18n'
import { writeDirections } from 'src/core/html/number-order'
import { readSize } from 'src/core/html/readable'
import { createContentElement } from '../chat/clean-content'
import { getMediaElementsFromHtml, keepColumns } from '../editor/draft-html'
import { cleanHtml } from './stored-html'

/** The file of one place in the text: nothing leaves the place as it is, no name takes it away. */
type FileAtPlace<T> = { name?: string; attachment?: T } | null

/** Mail programs know no tiles: a bold name stands for each file, which is attached. */
export function replaceFileNodeWithAttachmentText(node: Element, name: string) {
  const text = node.ownerDocument.createElement('b')
  text.textContent = `${name} (${translate('content.descriptions.email_attachment')})`
  node.replaceWith(text)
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
  keepColumns(container)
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
