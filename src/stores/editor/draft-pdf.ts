import { transformLinkPreviewContainersForClipboard } from 'src/core/html/clipboard-html'
import { JPEG_MIME } from 'src/core/media/file-types'
import { writeDate } from 'src/core/time/date-text'
import { MediaService } from 'src/storage/media-service'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import { keepColumns, parseHtml } from './draft-html'
import type { FileInput, UrlToFileInput } from './file-input'
import { FILE_TILE } from './tiles/tile-classes'

/** What the format takes; any other picture would end the whole export. */
const PICTURE = /^data:image\/(png|jpeg);/

/** After the addressee, when there is only one, and the day: by their own name, as the document may go to them. */
export function getDocumentName(contact: ShortContact | null, lastNameIsFirst: boolean, day = new Date()): string {
  const person = contact
    ? getContactFullName(contact, false, lastNameIsFirst, true).replace(', ', ' ')
    : crypto.randomUUID().slice(0, 6)
  return `${person} ${writeDate(day, 'dd/MM/yyyy')}.pdf`
}

type Size = { width: number; height: number }

/** A small picture is its own thumbnail. Photos go as they are; of others, the format doesn't take all. */
function readOwnPicture(url: string, { hasPicture, mimeType }: FileInput): Promise<Blob | null> | null {
  if (!hasPicture || !mimeType.startsWith('image/')) return null
  return mimeType === JPEG_MIME ? MediaService.getBlobFromUrl(url) : MediaService.convertImageToJPGByUrl(url)
}

async function readPicture(url: string, file: FileInput | undefined): Promise<string | null> {
  const picture = file && (file.thumb?.blob ?? (await readOwnPicture(url, file)))
  return picture ? MediaService.getBase64FromBlob(picture).catch(() => null) : null
}

/** The text as it goes into the document: files are shown by their pictures, links by their names. */
export async function prepareForPdf(html: string, files: UrlToFileInput, { width, height }: Size): Promise<string> {
  const body = parseHtml(html)
  keepColumns(body)
  const showPicture = async (tile: HTMLElement) => {
    const { url = '' } = tile.dataset
    const source = await readPicture(url, files.get(url))
    if (!source) return tile.remove()
    const picture = body.ownerDocument.createElement('img')
    picture.src = source
    picture.style.cssText = `max-width: ${width}px; max-height: ${height}px; object-fit: contain`
    tile.replaceWith(picture)
  }
  await Promise.all(Array.from(body.querySelectorAll<HTMLElement>(`.${FILE_TILE}`), showPicture))
  transformLinkPreviewContainersForClipboard(body)
  for (const picture of body.querySelectorAll('img')) if (!PICTURE.test(picture.src)) picture.remove()
  // The document has fonts of its own.
  for (const element of body.querySelectorAll<HTMLElement>('[style*="font-family"]')) element.style.fontFamily = ''
  return body.innerHTML
}

/** The generator and its fonts are large, and few ever need them. */
export async function createPdf(html: string): Promise<Blob> {
  const { writeDocument } = await import('./written-document')
  return writeDocument(parseHtml(html))
}
