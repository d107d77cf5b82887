import { releaseAddress } from 'src/core/hostile-markup/drawings'
import { ThumbKind } from 'src/core/media/file-types'
import type { PrivateSQL } from 'src/storage/private-sql'
import { findBlob } from 'src/storage/media/blob-addresses'
import type { FileRecord } from 'src/storage/records'
import { MessageFileViewModel } from '../../chat/message-file-view-model'
import type { ViewerSource } from './viewer-source'

type Db = Pick<PrivateSQL, 'File' | 'files' | 'uncheckedFiles'>
type Content = { srcs: string[]; thumbSrc?: string }

/** Where a stored file and its thumbnail are read; the addresses belong to whoever asks. Empty for what isn't here. */
async function findContent({ files, uncheckedFiles }: Db, file: FileRecord): Promise<Content> {
  const { hash, thumb, attachmentType } = file
  const dir = await uncheckedFiles.findDir(file)
  if (!dir) return { srcs: [''] }
  const [url, thumbnail] = await Promise.all([
    files.getFileUrl(dir, hash),
    MessageFileViewModel.getFilePreview({ files }, dir, hash, thumb, attachmentType), // may have come before the file
  ])
  return { srcs: [url ?? ''], ...(thumbnail && { thumbSrc: thumbnail }) }
}

/** A file of a message, as it is stored now. */
export async function getChatSource(db: Db, file: FileRecord, createdAt: number): Promise<ViewerSource> {
  const { id, hash, name, size, info, attachmentType, type, thumb, dicomMetadata } = file
  return {
    ...{ id, fileHash: hash, name, size, attachmentType, type, thumb, createdAt },
    isAudioRecordedInQuorl: info?.isAudioRecordedInQuorl ?? false,
    audioHasThumb: info?.audioHasThumb ?? false,
    ...(dicomMetadata && { dicomMetadata }),
    ...(await findContent(db, file)),
  }
}

/** The file itself, where that doesn't take it into memory. */
export async function findStored({ files, uncheckedFiles }: Db, file: FileRecord): Promise<Blob | undefined> {
  const dir = await uncheckedFiles.findDir(file)
  const url = dir ? await files.getFileUrl(dir, file.hash) : undefined
  const content = url && findBlob(url)
  if (url) releaseAddresses({ srcs: [url] })
  return content || undefined
}

/** The content of a file that has arrived since. What was shown without its preview stays so. */
export async function findArrived(db: Db, { id, thumb }: Pick<ViewerSource, 'id' | 'thumb'>): Promise<Content> {
  const file = await db.File.read.single(id)
  return file ? findContent(db, thumb === ThumbKind.None ? { ...file, thumb } : file) : { srcs: [''] }
}

export const releaseAddresses = ({ srcs, thumbSrc }: Pick<ViewerSource, 'srcs' | 'thumbSrc'>) =>
  [...srcs, thumbSrc].forEach(releaseAddress)
