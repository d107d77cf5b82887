/*
 * Puts one file through the app's own storage steps and reads stored files back with their
 * thumbnails. The store has to be opened first, since the other functions work on the database it
 * returns. Storing goes from type and hash to content, then thumbnail, then the message that
 * refers to them. Listing goes the other way, from messages to their file records to addresses for
 * the pictures.
 */
import { format } from 'date-fns/format'
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { MessageType } from 'src/core/records/message-enums'
import { DatabaseService } from 'src/storage/database-service'
import { storeEditorFile } from 'src/storage/editor-file'
import { AppFiles } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { FileRecord } from 'src/storage/records'

/** Belongs to nobody: the check digit of a real id is another one. */
const USER = '1000000000000001'

/**
 * Both directories are created before the database of this user is opened.
 */
export async function openStore(): Promise<PrivateSQL> {
  await AppFiles.createAppDir()
  await AppFiles.createUserDir(USER)
  return DatabaseService.openPrivateDb(USER)
}

/**
 * Turns a missing hash into an error, because the hash names the stored content and nothing can be
 * stored without it.
 */
async function hashFile(file: Blob) {
  const hash = await MediaService.getContentHash(file)
  if (!hash) throw new Error('The file takes too long to read')
  return hash
}

/**
 * For writes that resolve with an error text instead of rejecting. A non-empty text is thrown, so
 * the callers can simply await one step after another.
 */
async function check(write: Promise<string>) {
  const error = await write
  if (error) throw new Error(error)
}

/**
 * The content goes through an editor file under a random name, so two runs do not meet in the same
 * draft. The draft is deleted whether or not the copy worked.
 */
async function storeContent({ files }: PrivateSQL, dir: string, hash: string, file: File) {
  const draft = crypto.randomUUID()
  try {
    await check(storeEditorFile(files, draft, file))
    await check(files.copyEditorFileToUserFiles(draft, dir, hash))
  } finally {
    await files.deleteEditorFile(draft)
  }
}

/** Stores a file as the only attachment of a draft. */
export async function storeFile(db: PrivateSQL, file: File) {
  const type = await MediaService.getMimeTypeFromBlob(file)
  const attachmentType = getAttachmentTypeByMimeType(type)
  const hash = await hashFile(file)
  // One moment serves for the folder name and for both times of the message.
  const now = Date.now()
  // One content lies in one place, however many messages have it.
  const dir = (await db.File.read.dirByHash(hash)) ?? format(now, 'yyyy-MM-dd')
  // Content comes before the record, so a failed write leaves no message that points to a missing
  // file.
  await storeContent(db, dir, hash, file)
  // Without an address or a thumbnail the file is still stored, marked as having none.
  const url = await db.files.getFileUrl(dir, hash)
  const thumbnail = url ? await MediaService.getThumbnail(attachmentType, url) : null
  if (thumbnail) await check(db.files.writeFile(dir, hash + THUMB_SUFFIX, thumbnail))

  const messageId = crypto.randomUUID()
  const { name, size } = file
  const thumb = thumbnail ? ThumbKind.Thumb : ThumbKind.None
  await db.Message.create(
    [],
    { id: messageId, type: MessageType.Editor, createdAt: now, savedAt: now, draft: true, read: true },
    [],
    [{ id: crypto.randomUUID(), messageId, type, attachmentType, name, size, dir, hash, thumb }],
  )
}

export type StoredFile = FileRecord & { thumbnail?: string }

/** Newest first. */
export async function listFiles(db: PrivateSQL): Promise<StoredFile[]> {
  const messages = await db.Message.read.page(USER, USER, 100, 0)
  // Promise.all keeps the order of its input, so the files stay in the order of their messages.
  const files = (await Promise.all(messages.map(({ id }) => db.File.read.byMessageId(id)))).flat()
  return Promise.all(
    files.map(async file => {
      // The mark in the record decides, so no address is asked for a thumbnail that was never
      // written.
      const isDrawn = file.thumb === ThumbKind.Thumb
      return { ...file, thumbnail: isDrawn ? await db.files.getFileUrl(file.dir, file.hash + THUMB_SUFFIX) : undefined }
    }),
  )
}
