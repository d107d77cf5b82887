import { THUMB_SUFFIX, ThumbKind } from 'src/core/media/file-types'
import { ListType } from 'src/core/records/record-enums'
import type { FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import { getWireId, renameFiles } from '../communication/bound-ids'
import { countSegments, type MessageContentPayload } from './peer-messages'

export type FileSendStatus = {
  /** Content hash; a thumbnail's ends in "-thumb". */
  hash: string
  dir: string
  /** Segments that the other side has. */
  progress: number
  total: number
  /** It isn't on this device now; it may still be on its way. */
  missing?: boolean
}

type Content = {
  message: MessageRecord
  receivers: MessageReceiverRecord[]
  files: FileRecord[]
  child: boolean
  linked?: MessageContentPayload['linked']
}
type Sending = { ownId: string; toUserId: string }

export const isThumb = (itemHash: string) => itemHash.endsWith(THUMB_SUFFIX)
export const getFileHash = (itemHash: string) =>
  isThumb(itemHash) ? itemHash.slice(0, -THUMB_SUFFIX.length) : itemHash

/** What goes to the other device. Nobody learns who else got a blind copy. */
export function buildContent(
  { message, receivers, files, child, linked }: Content,
  sending: Sending,
): MessageContentPayload {
  const { ownId, toUserId } = sending
  const { savedAt: _, draft: __, read: ___, linked: ____, linkedId, ...content } = message
  const { eHtml, files: named } = renameFiles({ eHtml: message.eHtml, files }, getWireId)
  const isVisible = ({ listType, contactId }: MessageReceiverRecord) =>
    listType !== ListType.Bcc || toUserId === ownId || contactId === toUserId
  return {
    child,
    ...(linked && { linked }),
    message: {
      ...content,
      id: getWireId(message.id),
      ...(linkedId && { linkedId: getWireId(linkedId) }),
      ...(eHtml !== undefined && { eHtml }),
      senderId: message.senderId ?? ownId,
    },
    receivers: receivers
      .filter(isVisible)
      .map(({ listType, contactId, email }) => (contactId ? { listType, contactId } : { listType, email })),
    files: named.map(({ dir: _dir, messageId: _messageId, attachmentType: _type, thumb, ...file }) => ({
      ...file,
      thumb: thumb === ThumbKind.Awaited ? ThumbKind.Thumb : thumb,
    })),
  }
}

/** Each content once; thumbnails go first, so that something is seen soon. */
export function listItems(files: readonly FileRecord[], thumbs: ReadonlySet<string>): FileSendStatus[] {
  const contents = [...new Map(files.map(file => [file.hash, file])).values()]
  return [
    ...contents
      .filter(({ hash }) => thumbs.has(hash))
      .map(({ hash, dir }) => ({ hash: hash + THUMB_SUFFIX, dir, progress: 0, total: 1 })),
    ...contents.map(({ hash, dir, size }) => ({ hash, dir, progress: 0, total: countSegments(size) })),
  ]
}
