import { hasHugeTables, isTooComplex } from 'src/core/hostile-markup/html-complexity'
import { keepMeaning, parseContent } from 'src/core/html/meaning'
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { buildLastEvent } from 'src/storage/last-event'
import { ListType } from 'src/core/records/record-enums'
import type { CallHistory, ChatRecord, FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import { removeOverrides } from '../editor/file-names'
import { SELF_MESSAGE_PREFIX } from './qmail-rows'
import { getSizeErrors, isTextTooLong, MAX_ATTACHMENT_SIZE, MB } from './size-check'
import {
  type DeliverStatusesMap,
  type FromDevice,
  type MessageContentPayload,
  UNKNOWN_TIME,
} from '../transfer/peer-messages'

/** Where a copy is held already, or will be, and its size: archives of the same images differ in it. */
export type HeldFile = { dir: string; type: string; size?: number }
/** By content hash. */
export type FilesDirectories = ReadonlyMap<string, HeldFile>

/** An archive of one image has the name of that image, and other bytes, of which somebody could show another part. */
export const isSameKind = (one: Pick<FileRecord, 'type'>, other: Pick<FileRecord, 'type'>): boolean =>
  (one.type === DICOM_ZIP_MIME) === (other.type === DICOM_ZIP_MIME)

type Context = {
  ownId: string
  now: number
  readStatus: boolean | undefined
  deliverStatuses: DeliverStatusesMap | undefined
  filesDirectories: FilesDirectories
  fromDevice: FromDevice
}

type ReceivedContent = {
  message: MessageRecord
  chats: ChatRecord[]
  receivers: MessageReceiverRecord[]
  files: FileRecord[]
}

/** Of files, of cards and of addressees: more than anybody sends, and as much as a page can show. */
const MAX_ITEMS = 10_000

/** More than there is room for in a call, and than happens in one. */
const MAX_CALLERS = 100
const MAX_CALL_EVENTS = 10_000

function isTooLong(history: CallHistory) {
  const events = Object.values(history)
  return events.length > MAX_CALLERS || events.flat().length > MAX_CALL_EVENTS
}

const countCards = ({ eHtml = '' }: MessageContentPayload['message']) => eHtml.split('data-link-preview-url=').length

function holdsUp(html: string): boolean {
  return isTooComplex(html) || (/<t[dhr]/i.test(html) && hasHugeTables(parseContent(html)))
}

/** A chat shows a file where the text has a place for it. */
function hasUnseenFile({ message, files }: MessageContentPayload): boolean {
  if (!files.length) return false
  const content = parseContent(message.eHtml ?? '')
  keepMeaning(content, ['span'])
  const places = Array.from(content.querySelectorAll<HTMLElement>('[data-file]'), ({ dataset }) => dataset.file)
  const seen = new Set(places)
  return files.some(({ id }) => !seen.has(id))
}

/** Which file stands at each place of the text. */
export function listPlaces(eHtml = '', files: readonly Pick<FileRecord, 'id'>[]): string {
  const numbers = new Map(files.map(({ id }, i) => [id, i]))
  const places = parseContent(eHtml).querySelectorAll<HTMLElement>('[data-file]')
  return Array.from(places, ({ dataset }) => numbers.get(dataset.file ?? '')).join()
}

/**
 * Why content is not taken. Other users speak for themselves only: what they quote of somebody else is kept as a
 * quotation, and calls and requests are made here or come from an own device.
 */
export function findRefusal(
  payload: MessageContentPayload,
  fromDevice: FromDevice,
  maxCharactersCount: number,
  ownId: string,
): string | null {
  const { child, message, files, receivers, linked } = payload
  if (message.linkedId === message.id) return 'it links to itself'
  if (holdsUp(message.eHtml ?? '')) return 'its markup would hold up the app'
  if (message.type === MessageType.Call && isTooLong(message.cHistory ?? {})) return 'its call would hold up the app'
  if (fromDevice.internal) return null
  if (!child && message.senderId !== fromDevice.userId) return 'its author is somebody else'
  if (!child && !receivers.some(({ contactId }) => contactId === ownId)) return 'it is for somebody else'
  if (!child && message.id.startsWith(SELF_MESSAGE_PREFIX)) return 'it poses as a note of the user'
  if (isTextTooLong(message.eHtml ?? '', maxCharactersCount)) return 'its text is too long'
  const looksCount = linked?.looks?.length ?? 0
  if (Math.max(files.length, receivers.length, looksCount, countCards(message)) > MAX_ITEMS)
    return 'it has too many parts'
  // Of one content the largest counts, whichever of them will be asked for.
  const contents = new Map([...files].sort((a, b) => a.size - b.size).map(file => [file.hash, file]))
  if (getSizeErrors(contents.values(), { qmail: MAX_ATTACHMENT_SIZE / MB }).length) return 'its files are too large'
  if (hasUnseenFile(payload)) return 'nobody would see its files'
  const isOfUse = message.type === MessageType.Editor || (child && message.type === MessageType.Call)
  return isOfUse ? null : `it is of type ${message.type}`
}

function isRead(isOwn: boolean, isAddressed: boolean, { fromDevice, readStatus }: Context): boolean {
  if (!isOwn && !isAddressed) return true // held only because another message links to it
  return fromDevice.internal && (readStatus ?? true)
}

const deliveryOf = (status: number | null | false | undefined) => {
  if (status === false) return { deliverStatus: DeliverStatus.Failed }
  if (status === UNKNOWN_TIME) return { deliverStatus: DeliverStatus.Unknown }
  return typeof status === 'number' ? { deliverTime: status } : {}
}

/** The rows that received content becomes. */
export function readReceivedContent(payload: MessageContentPayload, context: Context): ReceivedContent {
  const { ownId, now, deliverStatuses = {}, filesDirectories } = context
  const { senderId, ...content } = payload.message
  const isOwn = senderId === ownId
  // Whoever names other people's blind copies would have an answer go to them.
  const people = payload.receivers.filter(
    ({ listType, contactId }) =>
      listType !== ListType.Bcc || contactId === ownId || (isOwn && context.fromDevice.internal),
  )
  const isAddressed = payload.receivers.some(({ contactId }) => contactId === ownId)
  const messageId = content.id
  const files = payload.files.map(file => {
    const held = filesDirectories.get(file.hash)
    return {
      ...file,
      name: removeOverrides(file.name),
      messageId,
      dir: '',
      ...(held && isSameKind(held, file) && { ...held, type: file.type }),
      attachmentType: getAttachmentTypeByMimeType(file.type),
    }
  })
  const message: MessageRecord = {
    ...content,
    // Nobody's message stays the newest one for ever.
    createdAt: context.fromDevice.internal ? content.createdAt : Math.min(content.createdAt || now, now),
    ...(isOwn ? {} : { senderId }),
    ...(content.linkedId && payload.linked && { linked: payload.linked }),
    savedAt: now,
    draft: false,
    read: isRead(isOwn, isAddressed, context),
  }
  // Records of one call are shown, and deleted, together: nobody else's counts as one.
  if (!context.fromDevice.internal) delete message.cCallId
  if (message.type !== MessageType.Call) delete message.cHistory
  if (message.type !== MessageType.ComAccess) delete message.caStage
  delete message.child
  if (payload.child) message.child = true

  const contactsIds = people.flatMap(({ contactId }) => contactId ?? [])
  const partners = isOwn ? contactsIds : isAddressed ? [senderId] : []
  const lastEvent = buildLastEvent({ ...message, files })
  return {
    message,
    files,
    chats: payload.child ? [] : partners.map(contactId => ({ contactId, updatedAt: now, lastEvent })),
    receivers: people.map(({ listType, contactId, email }) =>
      contactId
        ? { listType, messageId, contactId, ...deliveryOf(deliverStatuses[contactId]) }
        : { listType, messageId, email, ...deliveryOf(deliverStatuses[email ?? '']) },
    ),
  }
}
