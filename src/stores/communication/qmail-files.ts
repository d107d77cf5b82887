import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { FileInfo, FileRecord } from 'src/storage/records'
import { getMediaElementsFromHtml } from '../editor/draft-html'
import type { FileInput, UrlToFileInput } from '../editor/file-input'

/** What is stored of a file besides its message; `dir` is there when its content is already stored. */
export type FileMetadata = Omit<FileRecord, 'id' | 'messageId' | 'dir'> & { dir?: string }
/** Where the content comes from; `fileId` names the editor's file. */
export type FileContent = { fileId: string; thumb: Blob | null; mimeType: string }

/** The files of a message by the id of their tile, and their contents by hash: each is stored once. */
export type QmailFiles = {
  fileIdToMetadata: ReadonlyMap<string, FileMetadata>
  hashToFileContent: ReadonlyMap<string, FileContent>
}

/** The files whose tiles stand in the message; the composer keeps removed ones, so that removing can be undone. */
export function pickAttachedFiles(html: string, files: UrlToFileInput): UrlToFileInput {
  const urls = getMediaElementsFromHtml(html).mediaElements.map(({ dataset }) => dataset.url ?? '')
  return new Map([...files].filter(([url]) => urls.includes(url)))
}

function describeFile({ dataset }: HTMLElement, input: FileInput): FileMetadata {
  const { name, hash, size, mimeType, thumb, dicomMetadata } = input
  const attachmentType = getAttachmentTypeByMimeType(mimeType)
  const info: FileInfo = {}
  if (attachmentType === AttachmentType.Audio) {
    if (dataset.quorlCreated) info.isAudioRecordedInQuorl = true
    if (thumb) info.audioHasThumb = true
  }
  const ownThumb = thumb ? ThumbKind.Thumb : ThumbKind.Original
  return {
    hash,
    name: dataset.name || name || makeDefaultFileName(mimeType),
    size,
    type: mimeType,
    attachmentType,
    thumb: dataset.hasThumbnail ? ownThumb : ThumbKind.None,
    ...(Object.keys(info).length && { info }),
    ...(dicomMetadata && { dicomMetadata }),
  }
}

/** `hashless` counts the files that can't be sent because nothing names their content. */
export function readFileTiles(html: string, files: UrlToFileInput): QmailFiles & { hashless: number } {
  const tiles = getMediaElementsFromHtml(html).mediaElements.flatMap(tile => {
    const input = files.get(tile.dataset.url ?? '')
    return input && tile.dataset.fileId ? [{ fileId: tile.dataset.fileId, tile, input }] : []
  })
  const hashed = tiles.filter(({ input }) => input.hash)
  return {
    fileIdToMetadata: new Map(hashed.map(({ fileId, tile, input }) => [fileId, describeFile(tile, input)])),
    hashToFileContent: new Map(
      hashed.map(({ input: { hash, id, thumb, mimeType } }) => [
        hash,
        { fileId: id, thumb: thumb?.blob ?? null, mimeType },
      ]),
    ),
    hashless: tiles.length - hashed.length,
  }
}
