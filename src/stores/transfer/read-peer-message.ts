import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { ThumbKind } from 'src/core/media/file-types'
import { RefusalReason } from 'src/core/records/job-enums'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { demand, flag, mapOf, number, oneOf, orNull, type Read, text } from 'src/core/validation/readers'
import { list, matching, optional, record, userId } from 'src/core/validation/more-readers'
import { CallHistoryEventType, ListType } from 'src/core/records/record-enums'
import { isPossibleTime } from 'src/core/time/possible-time'
import { readClocks } from 'src/core/time/stored-day'
import type { CallHistory, DicomMetadata } from 'src/storage/records'
import type { SyncedContactBook } from '../contact-books/contact-books-manager'
import type { Bytes } from './link'
import {
  DATA_CHANNEL_SLICE_SIZE,
  MAX_LINE,
  type MessageContentPayload,
  type PeerMessage,
  PeerMessageType,
} from './peer-messages'

/** What stands in one line. */
const line: Read<string> = value => text(value).slice(0, MAX_LINE)

/** A time or a duration. */
const time: Read<number> = value => {
  demand(isPossibleTime(value) && value >= 0)
  return value
}
/** A date that a file tells of itself: one that can't be is left out. */
const fileDate: Read<number | undefined> = value => {
  const date = optional(number)(value)
  return isPossibleTime(date) ? date : undefined
}
/** A size, a number of things, or a place in a row. */
const count: Read<number> = value => {
  demand(Number.isSafeInteger(value) && (value as number) >= 0)
  return value as number
}

const uuid = matching(/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/)
/** Of a message or one of its files; a note to oneself has a twin whose ids begin with "SI-". */
const itemId = matching(/^(SI-)?[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/)
/** A contact, or whoever is reached by mail. Only one place of a text can be its first "@", however many it has. */
const receiverId = matching(/^(\d{16}|\d{20}|\S[^\s@]*@\S+)$/)
const fileHash = matching(/^[\da-f]{64}$/)
const itemHash = matching(/^[\da-f]{64}(-thumb)?$/)

/** What a later version has added counts as the plainest of all. */
const oneOfOr =
  <T extends string | number>(values: Record<string, T | string>, plainest: T): Read<T> =>
  value => {
    demand(typeof value === typeof plainest)
    return orNull(() => oneOf<T>(values)(value)) ?? plainest
  }

const deliverStatuses = optional(
  mapOf(receiverId, value => (value === null || value === false ? (value as null | false) : time(value))),
)

const callHistory = mapOf(
  matching(/^(local|\d{16}|\d{20})$/),
  list(record<CallHistory[string][number]>({ type: oneOf(CallHistoryEventType), time })),
)

const seriesFacts = record<DicomMetadata>({
  patientName: optional(line),
  patientBirthDate: fileDate,
  patientSex: optional(line),
  studyId: line,
  studyDate: fileDate,
  studyDescription: optional(line),
  seriesId: line,
  seriesDescription: optional(line),
  seriesNumber: optional(line),
  seriesLength: count,
  seriesDate: fileDate,
  studyClock: fileDate,
  seriesClock: fileDate,
  modality: line,
  sopClassId: line,
  sopClassType: oneOfOr<SopClassType>(SopClassType, SopClassType.Default),
  institutionName: optional(line),
  accessionNumber: optional(line),
})
const dicomMetadata = (value: unknown) => readClocks(seriesFacts(value))

const readContent: Read<MessageContentPayload> = record({
  child: flag,
  linked: optional(record({ senderId: userId, digest: fileHash, looks: optional(list(fileHash)) })),
  message: record({
    id: itemId,
    type: oneOf<MessageType>(MessageType),
    senderId: userId,
    createdAt: time,
    linkedId: optional(itemId),
    child: optional(flag),
    subtype: optional(count),
    eHtml: optional(text),
    eSize: optional(count),
    cCallId: optional(uuid),
    cDuration: optional(time),
    cDeclined: optional(flag),
    cHistory: optional(callHistory),
    caStage: optional(oneOf<ComAccessStage>(ComAccessStage)),
  }),
  receivers: list(record({ listType: oneOf<ListType>(ListType), contactId: optional(userId), email: optional(line) })),
  files: list(
    record({
      id: itemId,
      type: line,
      name: line,
      size: count,
      hash: fileHash,
      thumb: oneOfOr<ThumbKind>({ ...ThumbKind, Awaited: ThumbKind.None }, ThumbKind.None),
      info: optional(record({ isAudioRecordedInQuorl: optional(flag), audioHasThumb: optional(flag) })),
      dicomMetadata: optional(dicomMetadata),
    }),
  ),
})

const contactBook = record<SyncedContactBook>({
  id: uuid,
  name: text,
  icon: count,
  position: count,
  membersIds: list(userId),
})

type Fields<T extends PeerMessageType> = Omit<Extract<PeerMessage, { type: T }>, 'type' | 'comSessionId'>

const FIELDS: { [T in PeerMessageType]: Read<Fields<T>> } = {
  [PeerMessageType.MessageRequest]: record({
    delegation: flag,
    child: flag,
    readStatus: optional(flag),
    deliverStatuses,
    messageId: itemId,
    senderId: optional(userId),
    digest: optional(fileHash),
    filesHashes: list(itemHash),
  }),
  [PeerMessageType.MessageResponse]: record({
    content: flag,
    files: mapOf(itemHash, count),
    takesNext: optional(flag),
  }),
  [PeerMessageType.MessageContent]: record({ payload: readContent }),
  [PeerMessageType.MessageContentStart]: record({}),
  [PeerMessageType.MessageContentSlice]: record({
    slice: value => {
      demand(text(value).length <= DATA_CHANNEL_SLICE_SIZE)
      return value as string
    },
  }),
  [PeerMessageType.MessageContentEnd]: record({}),
  [PeerMessageType.FileSegmentStart]: record({
    payload: record({ fileHash: itemHash, segment: count, isLast: flag }),
  }),
  [PeerMessageType.FileSegmentEnd]: record({}),
  [PeerMessageType.Confirm]: record({ alsoRead: optional(flag) }),
  [PeerMessageType.Refusal]: record({ reason: oneOfOr<RefusalReason>(RefusalReason, RefusalReason.NotStored) }),
  [PeerMessageType.MessageStatus]: record({
    messageId: itemId,
    senderId: optional(userId),
    readStatus: flag,
    deliverStatuses,
    alsoRead: optional(mapOf(userId, list(itemId))),
  }),
  [PeerMessageType.ContactBooks]: record({ contactBooks: mapOf(uuid, contactBook) }),
  [PeerMessageType.ComAccess]: record({ contactId: userId }),
}

const readHead = record<Pick<PeerMessage, 'comSessionId' | 'type'>>({
  comSessionId: uuid,
  type: oneOf(PeerMessageType),
})

/** Null for a text that is no message of this system: whoever is at the other end may send anything. */
export const readPeerMessage = (frame: string): PeerMessage | null =>
  orNull(() => {
    const value: unknown = JSON.parse(frame)
    const head = readHead(value)
    return { ...FIELDS[head.type](value), ...head } as PeerMessage
  })

/** Nobody answers an answer. */
const ANSWERS: readonly string[] = [PeerMessageType.MessageResponse, PeerMessageType.Confirm, PeerMessageType.Refusal]
const ANSWER = new RegExp(`^{"comSessionId":"[^"]*","type":"(${ANSWERS.join('|')})"`)
/** As this app writes them. */
export const isAnswer = (frame: string | Bytes): boolean => typeof frame === 'string' && ANSWER.test(frame)
const readUnknownHead = record<{ comSessionId: string; type: string }>({ comSessionId: uuid, type: text })

/** The exchange of a message that can't be read, but asks for an answer. */
export const findUnreadExchange = (frame: string): string | null =>
  orNull(() => {
    const { comSessionId, type } = readUnknownHead(JSON.parse(frame))
    return ANSWERS.includes(type) ? null : comSessionId
  })

/** Content that came in slices, once they are joined. */
export const readMessageContent = (joined: string): MessageContentPayload | null =>
  orNull(() => readContent(JSON.parse(joined)))
