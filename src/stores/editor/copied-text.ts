import { FILE_PREVIEW_CLASS, LINK_PREVIEW } from 'src/core/html/clipboard-html'
import { createContentElement } from '../chat/clean-content'
import { parseHtml } from './draft-html'
import { FILE_TILE, LINK_TILE } from './tiles/tile-classes'

/** A file that the copied text shows: `url` names it among the composer's files, `id` among those of stored messages. */
export type CopiedFile = { id: string; url?: string; name: string; place: Element }
export type CopiedText = { element: HTMLElement; files: CopiedFile[]; cards: HTMLElement[] }

/**
 * What was copied from a message or a composer, with its looks and an empty place for each file and card. Any program can
 * write such a copy: nothing in it is believed but which files it names.
 */
export async function readCopiedText(html: string): Promise<CopiedText> {
  const source = parseHtml(html)
  const named = new Map<string, Pick<CopiedFile, 'url' | 'name'>>()
  const tiles = source.querySelectorAll<HTMLElement>(`.${FILE_TILE}[data-file-id], .${FILE_PREVIEW_CLASS}[id]`)
  for (const tile of tiles) {
    const { fileId: id = tile.id, url, name = tile.textContent } = tile.dataset
    const place = source.ownerDocument.createElement('span')
    place.dataset.file = id
    named.set(id, { url, name })
    const around = tile.closest('[data-file]') ?? tile
    around.replaceWith(place)
  }
  for (const card of source.querySelectorAll(`.${LINK_TILE}, [${LINK_PREVIEW}url]`)) card.replaceChildren()
  const element = await createContentElement(source.innerHTML)
  const files = Array.from(element.querySelectorAll<HTMLElement>('[data-file]'), place => {
    const id = place.dataset.file ?? ''
    return { name: '', ...named.get(id), id, place }
  })
  return { element, files, cards: [...element.querySelectorAll<HTMLElement>(`[${LINK_PREVIEW}url]`)] }
}
