import type { RefusalReason } from 'src/core/records/job-enums'
import type { CallHistory, FileRecord, MessageReceiverRecord, MessageRecord, TextName } from 'src/storage/records'
import type { SyncedContactBook } from '../contact-books/contact-books-manager'

/** Largest binary frame (bytes), largest piece of content (UTF-16 units), and the size (UTF-8 bytes) below which content goes whole. */
export const DATA_CHANNEL_SLICE_SIZE = 16_384
/** Of what stands in one line: a name of thousands of letters would hold up whoever shows it. */
export const MAX_LINE = 1000
/** What is confirmed, and where a broken transfer goes on. */
export const FILE_SEGMENT_SIZE = 1_048_576

/** An empty file has one empty segment: without any it would never arrive. */
export const countSegments = (size: number) => Math.max(1, Math.ceil(size / FILE_SEGMENT_SIZE))

/** What travels between two devices; the values are the wire's. */
export enum PeerMessageType {
  ContactBooks = 'ContactBooks',
  ComAccess = 'ComAccess',
  MessageRequest = 'MessageRequest',
  MessageResponse = 'MessageResponse',
  MessageContent = 'MessageContent',
  MessageContentStart = 'MessageContentStart',
  MessageContentSlice = 'MessageContentSlice',
  MessageContentEnd = 'MessageContentEnd',
  FileSegmentStart = 'FileSegmentStart',
  FileSegmentEnd = 'FileSegmentEnd',
  MessageStatus = 'MessageStatus',
  Confirm = 'Confirm',
  /** In place of an answer. Earlier versions don't know it, and wait until their time is up. */
  Refusal = 'Refusal',
}

/** Contact id or mail address → delivery time, null while pending, false when delivery failed. */
export type DeliverStatusesMap = Record<string, number | null | false>
/** In place of the time, where nobody knows whether a mail has arrived. Earlier versions go on waiting. */
export const UNKNOWN_TIME = 0

export type MessageContentPayload = {
  child: boolean
  /** Whose text this message links to, and which: it has to be the same one on all devices. Earlier versions tell neither. */
  linked?: TextName
  /** The sender's id is always there, the user's own too. */
  message: Omit<MessageRecord, 'savedAt' | 'draft' | 'read' | 'senderId' | 'linked'> & {
    senderId: string
    cHistory?: CallHistory
  }
  receivers: Pick<MessageReceiverRecord, 'listType' | 'contactId' | 'email'>[]
  files: Omit<FileRecord, 'dir' | 'messageId' | 'attachmentType'>[]
}

type Payloads = {
  [PeerMessageType.MessageRequest]: {
    /** An own device shall deliver on this one's behalf. */
    delegation: boolean
    /** The message is carried because another one links to it. */
    child: boolean
    readStatus?: boolean
    deliverStatuses?: DeliverStatusesMap
    messageId: string
    /** The message's author, unless that is who sends it. Earlier versions name none. */
    senderId?: string
    /** Of the text, wherever somebody else may have another one under this id. Earlier versions name none. */
    digest?: string
    /** Content hashes; a thumbnail's ends in "-thumb". */
    filesHashes: string[]
  }
  /**
   * `files`: what the receiver lacks, with the segment to send next. `takesNext`: a segment may come before the one before it
   * is confirmed. Earlier versions don't say so, and get one at a time.
   */
  [PeerMessageType.MessageResponse]: { content: boolean; files: Record<string, number>; takesNext?: boolean }
  [PeerMessageType.MessageContent]: { payload: MessageContentPayload }
  [PeerMessageType.MessageContentStart]: object
  [PeerMessageType.MessageContentSlice]: { slice: string }
  [PeerMessageType.MessageContentEnd]: object
  [PeerMessageType.FileSegmentStart]: { payload: { fileHash: string; segment: number; isLast: boolean } }
  [PeerMessageType.FileSegmentEnd]: object
  /** `alsoRead`: all that was told with it is noted. Earlier versions say nothing of it: they have heard of the one message. */
  [PeerMessageType.Confirm]: { alsoRead?: boolean }
  [PeerMessageType.Refusal]: { reason: RefusalReason }
  [PeerMessageType.MessageStatus]: {
    messageId: string
    senderId?: string
    readStatus: boolean
    deliverStatuses?: DeliverStatusesMap
    /** Other messages that are read, by their authors. Earlier versions overlook them. */
    alsoRead?: Record<string, string[]>
  }
  [PeerMessageType.ContactBooks]: { contactBooks: Record<string, SyncedContactBook> }
  [PeerMessageType.ComAccess]: { contactId: string }
}

/** Every message names the exchange that it belongs to: the id of the sender that opened it. */
export type PeerMessageOf<T extends PeerMessageType> = { comSessionId: string; type: T } & Payloads[T]
export type PeerMessage = { [T in PeerMessageType]: PeerMessageOf<T> }[PeerMessageType]

/** Where received content came from. */
export type FromDevice =
  { deviceId: string; internal: true; delegation: boolean } | { deviceId: string; internal: false; userId: string }
