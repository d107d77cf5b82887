import type { ContactMember } from 'src/core/accounts/account-fields'
import type { AccountType } from 'src/core/accounts/account-types'
import type { BrowserName, DeviceKind, DeviceType, NotificationStatus, OsName } from 'src/core/device/device-facts'
import type { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { JobFailReason, JobType, RefusalReason } from 'src/core/records/job-enums'
import type { ComAccessStage, DeliverStatus, LastEvent, MessageType } from 'src/core/records/message-enums'
import type { CallHistoryEventType, ConnectionType, Gender, ListType } from 'src/core/records/record-enums'
import type { SeriesMetadata } from 'src/core/study-search/messages'
import type { SopClassType } from 'src/core/viewer/dicom-kinds'

export type { LastEvent }

// What the app holds in memory. A member without a value is absent, never null.

/** How far a message has come to one of its receivers. */
export type ReceiverStatus = {
  deliverTime?: number
  deliverStatus?: DeliverStatus | null
  /** Milliseconds that the transfers took. */
  duration?: number
  connectionType?: ConnectionType | null
}

/** What a list or a card shows beside a contact. Each member is there only when it was asked for. */
export type ContactStatuses = ReceiverStatus & {
  unreadCount?: number
  comRequest?: boolean
  blocked?: boolean
  lastEvent?: LastEvent
  updatedAt?: number
  participationRequestsCount?: number
  companyCandidate?: boolean
}

export type ShortContact = {
  id: string
  /** When the record was last fetched from the back end, or last tried. */
  updatedAt: number
  accountType: AccountType
  deleted?: boolean
  pushAvailable?: boolean
  avatar?: string
  /** Last name of a person, name of a company or department, user name of a guest. */
  name?: string
  firstName?: string
  email?: string
  gender?: Gender
  companyName?: string
  countryName?: string
  city?: string
  /** Name and picture that this user gave the contact; shown in place of the contact's own. */
  localName?: string
  localAvatar?: string
  /** Its pictures are not here but among the files: lists hold thousands of contacts, and few are seen. */
  hasStoredPictures?: boolean
  statuses?: ContactStatuses
}

/** What a profile tells; each member needs a column, or has to say that it has none. */
type ProfileTexts = {
  [member in Exclude<ContactMember, keyof ShortContact | 'dob' | 'keywords' | 'spokenLanguages'>]?: string
}

export type FullContact = ShortContact &
  ProfileTexts & {
    dob?: number | string
    economySector1Name?: string
    economySector2Name?: string
    economySector3Name?: string
    /** As the server tells it; not stored. */
    twoFactorAuth?: unknown
    keywords?: string[]
    regionName?: string
    spokenLanguages?: string[]
    inviterId?: string
    parentCompany?: FullContact
    parentDepartment?: FullContact
  }

export type ContactBookData = { id: string; name: string; icon: number; position: number }

export type ChatRecord = {
  /** The partner's user id, which is the chat's id. */
  contactId: string
  updatedAt: number
  lastEvent: LastEvent
}

/** When each participant (by user id) joined and left a call. */
export type CallHistory = Record<string, { type: CallHistoryEventType; time: number }[]>

/** Whose text is meant, and which: an author can tell different people different things under one id. */
export type TextName = {
  senderId: string
  digest: string
  /** How its files looked to whoever names it: see `getLook`. Earlier versions don't tell. */
  looks?: readonly string[]
}

export type MessageRecord = {
  id: string
  type: MessageType
  /** Absent for the user's own messages. */
  senderId?: string
  createdAt: number
  savedAt: number
  draft: boolean
  read: boolean
  /** The message this one replies to or forwards. */
  linkedId?: string
  /** The text that it links to, wherever another one has that id. */
  linked?: TextName
  /** Stored only as the linked message of another one; hidden from lists. */
  child?: boolean
  /** 1 for a qmail that is an invitation. */
  subtype?: number
  eHtml?: string
  /** Bytes of the qmail's HTML and files. */
  eSize?: number
  cCallId?: string
  cDuration?: number
  cDeclined?: boolean
  cHistory?: CallHistory
  caStage?: ComAccessStage
}

export type MessageReceiverRecord = {
  listType: ListType
  messageId: string
  /** A receiver has either a contact id or an e-mail address. */
  contactId?: string
  email?: string
  deliverTime?: number
  deliverStatus?: DeliverStatus
  /** Milliseconds that the transfer took. */
  duration?: number
  connectionType?: ConnectionType
}

/** What an archive says of a series, and more. */
export type DicomMetadata = SeriesMetadata & {
  /** The dates of study and series as the clock of the device showed them, whose time zone files don't tell: see `fromClock`. */
  studyClock?: number
  seriesClock?: number
  sopClassType: SopClassType
}

export type FileInfo = { isAudioRecordedInQuorl?: boolean; audioHasThumb?: boolean }

export type FileRecord = {
  messageId: string
  id: string
  /** MIME type. */
  type: string
  name: string
  size: number
  /** Day directory that holds the content; empty while a received file has not arrived. */
  dir: string
  hash: string
  thumb: ThumbKind
  info?: FileInfo
  attachmentType: AttachmentType
  dicomMetadata?: DicomMetadata
}

/** One of the user's own devices. */
export type Device = {
  deviceId: string
  name: string
  notificationStatus: NotificationStatus
  country: string
  city: string
  kind: DeviceKind
  type: DeviceType
  lastOnlineCheck: number
  isSyncEnabled: boolean
  isBlocked: boolean
  os: OsName
  /** Only a browser device has one. */
  browserName: BrowserName | null
}

type JobBase = {
  id: string
  createdAt: number
  /** 1 (first) to 9, as the user chose; null for the default. */
  priority: number | null
  sentPush?: boolean
  /** Held in memory only, like the next ones. */
  failed?: JobFailReason
  failedAt?: number
  /** The target has refused it so often; while `until` stands it isn't offered again. */
  refused?: { reason: RefusalReason; times: number; until: number | null }
}

export type Job = JobBase &
  (
    | {
        type: JobType.DeliverQmailToExternalUser
        messageId: string
        receiverId: string
        deviceId?: string
        /** The own device that delivers for the others doesn't take it. Held in memory only. */
        isDirect?: boolean
        /** The own device that delivers it: it rests here until that one has told what has come of it. */
        takenBy?: string
        /** Has failed on another own device, and is tried again here: all own devices hear when it arrives. */
        isAnew?: boolean
        /** Of these messages a part is still on its way to this device: it rests. Held in memory only. */
        lacks?: { messagesIds: readonly string[]; since: number }
      }
    | { type: JobType.SyncQmailToInternalDevice; messageId: string; senderId?: string; deviceId: string }
    | {
        type: JobType.SyncQmailStatusesToInternalDevice
        messageId: string
        deviceId: string
        /** Was read at once with many others, the first of which is `messageId`: one job tells of all. */
        readIds?: readonly string[]
        /** Until it hears of it, the other device goes on delivering what nobody shall get any more. */
        isUrgent?: boolean
        /** Of receivers whom the message doesn't name any more, since it was deleted here: who has it, and who gets it not. */
        ended?: Readonly<Record<string, number | null | false>>
      }
    | { type: JobType.SyncContactBooksToInternalDevice; deviceId: string }
    | { type: JobType.SyncComAccessStatus; contactId: string; deviceId: string }
  )

/** Which messages a chat shows; all true by default. */
export type ChatFilters = {
  incoming: boolean
  outgoing: boolean
  read: boolean
  completed: boolean
  /** Switches the three kinds of qmails together; a page doesn't read it. */
  qmails: boolean
  allQmails: boolean
  attachments: boolean
  invitations: boolean
  calls: boolean
  system: boolean
}

/** Bounds in milliseconds since the epoch, both included. */
export type Period = { from: number | null; to: number | null }
