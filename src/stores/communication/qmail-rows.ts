import { MessageType } from 'src/core/records/message-enums'
import type { ListType } from 'src/core/records/record-enums'
import { buildLastEvent } from 'src/storage/last-event'
import type { ChatRecord, FileRecord, MessageReceiverRecord, MessageRecord, TextName } from 'src/storage/records'
import type { FileMetadata } from './qmail-files'
import type { SelectionData } from './selection-data'

/** Marks the second half of a note to oneself, which counts as received, and its files. */
export const SELF_MESSAGE_PREFIX = 'SI-'

type Qmail = {
  id: string
  now: number
  /** In the stored form. */
  html: string
  files: ReadonlyMap<string, FileMetadata & { dir: string }>
  selectionData: SelectionData
  linkedId?: string
  linked?: TextName
  invitation: boolean
}

/** Everything that is stored of one message in one go. */
type MessageRows = {
  message: MessageRecord
  chats: ChatRecord[]
  receivers: MessageReceiverRecord[]
  files: FileRecord[]
}

const flattenLists = (lists: ReadonlyMap<ListType, readonly string[]>) =>
  [...lists].flatMap(([listType, ids]) => ids.map(id => ({ listType, id })))

/** Each content counts once, however often it is attached. */
function getSize(html: string, files: readonly FileRecord[]): number {
  const sizes = new Map(files.map(({ hash, size }) => [hash, size]))
  return [...sizes.values()].reduce((sum, size) => sum + size, new TextEncoder().encode(html).length)
}

/** How the own message would look if somebody else had sent it. */
function makeTwin({ message, files }: MessageRows): MessageRows {
  const mark = (id: string) => SELF_MESSAGE_PREFIX + id
  const { type, savedAt, draft, eSize } = message
  const id = mark(message.id)
  const eHtml = files.reduce((html, file) => html.replaceAll(file.id, mark(file.id)), message.eHtml ?? '')
  return {
    message: { id, type, createdAt: message.createdAt + 1, savedAt, draft, read: false, eHtml, eSize },
    chats: [],
    receivers: [],
    files: files.map(file => ({ ...file, id: mark(file.id), messageId: id })),
  }
}

/** One message; a note to oneself gives two. */
export function makeQmailRows({
  id,
  now,
  html,
  files,
  selectionData,
  linkedId,
  linked,
  invitation,
}: Qmail): MessageRows[] {
  const fileRows = Array.from(files, ([fileId, metadata]): FileRecord => ({ ...metadata, id: fileId, messageId: id }))
  const message: MessageRecord = {
    id,
    type: MessageType.Editor,
    createdAt: now,
    savedAt: now,
    draft: false,
    read: true,
    ...(linkedId && { linkedId, linked }),
    ...(invitation && { subtype: 1 }),
    eHtml: html,
    eSize: getSize(html, fileRows),
  }
  const lastEvent = buildLastEvent({ ...message, files: fileRows })
  const contacts = flattenLists(selectionData.contactsIdsLists)
  const rows: MessageRows = {
    message,
    chats: contacts.map(contact => ({ contactId: contact.id, updatedAt: now, lastEvent })),
    receivers: [
      ...flattenLists(selectionData.emailsLists).map(({ listType, id: email }) => ({ messageId: id, email, listType })),
      ...contacts.map(({ listType, id: contactId }) => ({ messageId: id, contactId, listType })),
    ],
    files: fileRows,
  }
  return rows.receivers.length ? [rows] : [rows, makeTwin(rows)]
}
