import { DICOM_MIME, PDF_MIME } from 'src/core/media/file-types'
import { isTextPreviewMime } from 'src/core/media/text-preview'

/** What becomes of things that are pasted or dropped together. */
export enum InsertKind {
  Text = 'Text',
  Html = 'Html',
  /** At least one of them can be shown as a picture. */
  PreviewableFiles = 'PreviewableFiles',
  Files = 'Files',
  /** Files beside a text: mostly the same thing in several forms. */
  SeveralForms = 'SeveralForms',
  Nothing = 'Nothing',
}

export const HTML_MIME = 'text/html'
export const TEXT_MIME = 'text/plain'

/** "audio/" stands for all of its kind. */
const PREVIEWABLE = [
  ...[PDF_MIME, DICOM_MIME, 'image/jpeg', 'image/webp', 'image/gif', 'image/png', 'image/apng', 'image/svg+xml'],
  ...['image/x-ms-bmp', 'image/bmp', 'image/vnd.microsoft.icon', 'image/x-icon', 'video/mp4', 'video/ogg', 'video/avi'],
  ...['video/x-msvideo', 'video/webm', 'video/x-matroska', 'video/matroska', 'audio/'],
]

export const isPreviewable = (mimeType: string): boolean =>
  isTextPreviewMime(mimeType) || PREVIEWABLE.some(type => mimeType.startsWith(type))

export type InsertedItem = { isFile: boolean; mimeType: string }

export function getInsertKind(items: readonly InsertedItem[]): InsertKind {
  const files = items.filter(({ isFile }) => isFile)
  const texts = items.filter(({ isFile }) => !isFile).map(({ mimeType }) => mimeType)
  const hasText = texts.includes(HTML_MIME) || texts.includes(TEXT_MIME)
  if (files.length && hasText) return InsertKind.SeveralForms
  if (files.length) {
    const hasPicture = files.some(({ mimeType }) => isPreviewable(mimeType))
    return hasPicture ? InsertKind.PreviewableFiles : InsertKind.Files
  }
  if (texts.includes(HTML_MIME)) return InsertKind.Html
  return hasText ? InsertKind.Text : InsertKind.Nothing
}

const ORDER = ['image/', 'video/', 'audio/', HTML_MIME, TEXT_MIME]

/** Pictures first, plain text and all others last; neighbours of one kind stay as they came. */
export function sortByKind<T extends { mimeType: string }>(items: readonly T[]): T[] {
  const rank = ({ mimeType }: T) => {
    const place = ORDER.findIndex(type => mimeType.startsWith(type))
    return place < 0 ? ORDER.length : place
  }
  return [...items].sort((a, b) => rank(a) - rank(b))
}
