/*
 * Turns records into database rows and rows back into records, with one map of members to storage
 * kinds for each table. Chats, messages, their receivers and contact books need no more than the
 * map. Files, DICOM metadata and jobs are wrapped, because part of their record is left out of the
 * row or computed again at reading. A file comes from a joined row that passes through both the
 * file map and the metadata map, and a job is narrowed to the members of its type in both
 * directions.
 */
import { getAttachmentTypeByMimeType } from 'src/core/media/attachment-type'
import { readClocks } from 'src/core/time/stored-day'
import { JobType } from 'src/core/records/job-enums'
import { getSopClassType } from 'src/core/viewer/dicom-kinds'
import type {
  ChatRecord,
  ContactBookData,
  DicomMetadata,
  FileRecord,
  Job,
  MessageReceiverRecord,
  MessageRecord,
} from '../records'
import type { SQLRow } from '../sql-connection'
import { dropUndefinedFields, rowMapper } from './columns'

export const ContactBook = rowMapper<ContactBookData>({
  id: 'fixed',
  name: 'fixed',
  icon: 'fixed',
  position: 'fixed',
})

export const Chat = rowMapper<ChatRecord>({ contactId: 'fixed', updatedAt: 'fixed', lastEvent: 'json' })

export const Message = rowMapper<MessageRecord>({
  id: 'fixed',
  type: 'fixed',
  senderId: 'value',
  createdAt: 'fixed',
  savedAt: 'fixed',
  draft: 'bool',
  read: 'bool',
  eHtml: 'value',
  cDuration: 'value',
  cDeclined: 'boolOrNull',
  cHistory: 'json',
  caStage: 'value',
  linkedId: 'value',
  linked: 'json',
  cCallId: 'value',
  child: 'flag',
  eSize: 'value',
  subtype: 'value',
})

export const MessageReceiver = rowMapper<MessageReceiverRecord>({
  listType: 'value',
  messageId: 'value',
  contactId: 'value',
  email: 'value',
  deliverTime: 'value',
  deliverStatus: ['value', 'status'],
  duration: 'value',
  connectionType: 'value',
})

/**
 * The file id is no part of the metadata record, so the type gets it here; it ties the row to its
 * file.
 */
const metadata = rowMapper<DicomMetadata & { fileId?: string }>({
  fileId: 'fixed',
  patientName: 'value',
  patientBirthDate: 'fixed', // 0 is the first of January 1970
  patientSex: 'value',
  studyId: 'fixed',
  studyDate: 'fixed',
  studyDescription: 'value',
  seriesId: 'fixed',
  seriesDescription: 'value',
  seriesNumber: 'value',
  seriesLength: 'fixed',
  seriesDate: 'fixed',
  studyClock: 'value',
  seriesClock: 'value',
  modality: 'fixed',
  sopClassId: 'fixed',
  sopClassType: 'not stored',
  institutionName: 'value',
  accessionNumber: 'value',
})

export const DicomMetadataTable = {
  // The id is spread last, so it wins over a member of that name in the data.
  objectToRow: (fileId: string, data: DicomMetadata) => metadata.objectToRow({ ...data, fileId }),
  rowToObject(row: SQLRow): DicomMetadata {
    // Only the row needs the file id. The SOP class type is derived from the stored class id, as
    // it has no column.
    const { fileId: _, ...data } = metadata.rowToObject(row)
    return readClocks({ ...data, sopClassType: getSopClassType(data.sopClassId) })
  },
}

const file = rowMapper<FileRecord>({
  messageId: 'fixed',
  id: 'fixed',
  type: 'fixed',
  name: 'fixed',
  size: 'fixed',
  dir: 'fixed',
  hash: 'fixed',
  thumb: 'fixed',
  info: 'json',
  attachmentType: 'not stored',
  dicomMetadata: 'not stored',
})

/**
 * Both maps can read the same joined row because they have no column name in common. A row without
 * a series id gives a file without metadata.
 */
export const File = {
  objectToRow: file.objectToRow,
  /** Takes the row of a file joined with that of its DICOM metadata. */
  rowToObject: (row: SQLRow): FileRecord =>
    dropUndefinedFields({
      ...file.rowToObject(row),
      attachmentType: getAttachmentTypeByMimeType(row.type),
      dicomMetadata: row.seriesId ? DicomMetadataTable.rowToObject(row) : undefined,
    }),
}

const job = rowMapper<
  Job & {
    deliverTime?: number
    takenBy?: string
    readIds?: readonly string[]
    isUrgent?: boolean
    ended?: object
    isAnew?: boolean
  }
>({
  id: 'fixed',
  type: 'fixed',
  createdAt: 'fixed',
  messageId: 'value',
  receiverId: 'value',
  deviceId: 'value',
  deliverTime: 'value',
  priority: 'value',
  sentPush: 'bool',
  senderId: 'value',
  contactId: 'value',
  takenBy: 'value',
  readIds: 'json',
  isUrgent: 'bool',
  ended: 'json',
  isAnew: 'boolOrNull',
  isDirect: 'not stored',
  lacks: 'not stored',
  failed: 'not stored',
  failedAt: 'not stored',
  refused: 'not stored',
})

/** What a job of each type carries beside its device. */
const JOB_FIELDS: Record<JobType, string[]> = {
  [JobType.DeliverQmailToExternalUser]: ['messageId', 'receiverId', 'takenBy', 'isAnew'],
  [JobType.SyncQmailToInternalDevice]: ['messageId', 'senderId'],
  [JobType.SyncQmailStatusesToInternalDevice]: ['messageId', 'readIds', 'isUrgent', 'ended'],
  [JobType.SyncContactBooksToInternalDevice]: [],
  [JobType.SyncComAccessStatus]: ['contactId'],
}

/** The job without the members that jobs of its type don't carry. */
function pickJobFields<T extends Job>(record: T): T {
  // A type that has no entry in JOB_FIELDS keeps just these six members.
  const names = ['id', 'type', 'createdAt', 'deviceId', 'priority', 'sentPush', ...(JOB_FIELDS[record.type] ?? [])]
  return Object.fromEntries(Object.entries(record).filter(([name]) => names.includes(name))) as T
}

/**
 * Reading filters too, so a column that jobs of this type don't carry stays out of the record.
 */
export const JobTable = {
  objectToRow: (record: Job) => job.objectToRow(pickJobFields(record)),
  rowToObject(row: SQLRow): Job {
    const { sentPush, ...record } = pickJobFields(job.rowToObject(row))
    // The priority is always present, null when the row has none, while sentPush appears only when
    // true: spreading false adds nothing.
    return { ...record, priority: row.priority ?? null, ...(sentPush && { sentPush }) } as Job
  },
}
