/*
 * Builds the SQL that takes a user's main database from nothing to its newest layout, as steps
 * with rising version numbers. Constants and small helpers hold the single statements, and steps()
 * puts them in order. It runs twice, and the two lists differ only in how MessageFts is made and
 * whether deleted words are wiped from it. Later steps build on the tables, columns and indexes of
 * earlier ones, so a table's full shape is its CREATE text plus the columns added further down.
 */
import { IS_CONFERENCE } from './main/conferences'
import { IS_UNREAD } from './main/unread'
import type { UpgradeStep } from './sql-connection'

// Small tables get their values by position: columns are only ever appended, in a new step.

const SETTING = 'CREATE TABLE IF NOT EXISTS Setting (id TEXT NOT NULL PRIMARY KEY, value TEXT)'

const BLOCK = 'CREATE TABLE IF NOT EXISTS Block (id TEXT NOT NULL PRIMARY KEY)'

/**
 * The shape of version 1 only: updatedAt, pushAvailable and the names of the economy sectors come
 * with steps 5, 6 and 21. Written here too, they would make those steps fail on a new database, as
 * the column would exist already. Companies, departments and group owners are contacts themselves,
 * so the foreign keys point back to this table.
 */
const CONTACT = `CREATE TABLE IF NOT EXISTS Contact (
  id TEXT NOT NULL PRIMARY KEY,
  accountType TEXT NOT NULL,
  deleted INTEGER NOT NULL,
  additionalAddress TEXT,
  additionalInfo TEXT,
  characteristics TEXT,
  city TEXT,
  country TEXT,
  court TEXT,
  dob INTEGER,
  economySector1 TEXT,
  economySector2 TEXT,
  economySector3 TEXT,
  email TEXT,
  firstName TEXT,
  gender TEXT,
  homepage TEXT,
  imprint TEXT,
  keywords TEXT,
  mobilePhone TEXT,
  name TEXT,
  phone TEXT,
  position TEXT,
  postalCode TEXT,
  publicEmail TEXT,
  region TEXT,
  registrationNumber TEXT,
  salutation TEXT,
  spokenLanguages TEXT,
  street TEXT,
  title TEXT,
  parentCompanyId TEXT,
  parentDepartmentId TEXT,
  groupOwnerId TEXT,
  localName TEXT,
  CONSTRAINT Contact_parentCompanyId FOREIGN KEY (parentCompanyId) REFERENCES Contact (id),
  CONSTRAINT Contact_parentDepartmentId FOREIGN KEY (parentDepartmentId) REFERENCES Contact (id),
  CONSTRAINT Contact_groupOwnerId FOREIGN KEY (groupOwnerId) REFERENCES Contact (id)
)`

const CONTACT_BOOK = `CREATE TABLE IF NOT EXISTS ContactBook (
  id TEXT NOT NULL PRIMARY KEY,
  name TEXT NOT NULL,
  icon INTEGER NOT NULL,
  position INTEGER NOT NULL
)`

/**
 * Has no key of its own: the unique index of step 1 keeps a contact from standing twice in one
 * book. Rows are inserted by position, the book before the contact.
 */
const CONTACT_BOOK_MEMBER = `CREATE TABLE IF NOT EXISTS ContactBookMember (
  contactBookId TEXT NOT NULL,
  contactId TEXT NOT NULL,
  CONSTRAINT ContactBookMember_contactBookId FOREIGN KEY (contactBookId) REFERENCES ContactBook (id),
  CONSTRAINT ContactBookMember_contactId FOREIGN KEY (contactId) REFERENCES Contact (id)
)`

/**
 * A contact has at most one chat. lastEvent can't be null, so a chat with nothing to show holds
 * the text 'null', which chat.ts writes and searches for.
 */
const CHAT = `CREATE TABLE IF NOT EXISTS Chat (
  contactId TEXT NOT NULL PRIMARY KEY,
  updatedAt INTEGER NOT NULL,
  lastEvent TEXT NOT NULL,
  CONSTRAINT Chat_contactId FOREIGN KEY (contactId) REFERENCES Contact (id)
)`

/**
 * Made before Message, to which it refers: SQLite looks for the parent table only when rows
 * change, not when the table is created.
 */
const FILE = `CREATE TABLE IF NOT EXISTS File (
  messageId TEXT NOT NULL,
  id TEXT NOT NULL PRIMARY KEY,
  type TEXT NOT NULL,
  name TEXT NOT NULL,
  size INTEGER NOT NULL,
  dir TEXT NOT NULL,
  hash TEXT NOT NULL,
  thumb INTEGER NOT NULL,
  info TEXT,
  CONSTRAINT File_messageId FOREIGN KEY (messageId) REFERENCES Message (id)
)`

/**
 * senderId may be null; the chat of such a message is then found through its receivers. Steps 3,
 * 7, 8, 9, 13 and 22 append further columns.
 */
const MESSAGE = `CREATE TABLE IF NOT EXISTS Message (
  id TEXT NOT NULL PRIMARY KEY,
  type TEXT NOT NULL,
  senderId TEXT,
  createdAt INTEGER NOT NULL,
  savedAt INTEGER NOT NULL,
  draft INTEGER NOT NULL,
  read INTEGER NOT NULL,
  eHtml TEXT,
  cDuration INTEGER,
  cDeclined INTEGER,
  cHistory TEXT,
  caStage TEXT,
  CONSTRAINT Message_senderId FOREIGN KEY (senderId) REFERENCES Contact (id)
)`

/**
 * Names a receiver by contact or by email, so neither column can be the key. The unique index of
 * step 1 does that work.
 */
const MESSAGE_RECEIVER = `CREATE TABLE IF NOT EXISTS MessageReceiver (
  listType TEXT NOT NULL,
  messageId TEXT NOT NULL,
  contactId TEXT,
  email TEXT,
  deliverTime INTEGER,
  status INTEGER,
  CONSTRAINT MessageReceiver_messageId FOREIGN KEY (messageId) REFERENCES Message (id),
  CONSTRAINT MessageReceiver_contactId FOREIGN KEY (contactId) REFERENCES Contact (id)
)`

/**
 * Holds at most one row for a file, which goes when the file's row is deleted. SQLite cascades
 * only on connections where foreign keys are switched on.
 */
const DICOM_METADATA = `CREATE TABLE IF NOT EXISTS DicomMetadata (
  fileId TEXT NOT NULL PRIMARY KEY,
  patientName TEXT,
  patientBirthDate INTEGER,
  patientSex TEXT,
  studyId TEXT NOT NULL,
  studyDate INTEGER,
  studyDescription TEXT,
  seriesId TEXT NOT NULL,
  seriesDescription TEXT,
  seriesNumber TEXT,
  seriesLength INTEGER NOT NULL,
  seriesDate INTEGER,
  modality TEXT NOT NULL,
  sopClassId TEXT NOT NULL,
  institutionName TEXT,
  accessionNumber TEXT,
  CONSTRAINT DicomMetadata_fileId FOREIGN KEY (fileId) REFERENCES File (id) ON DELETE CASCADE
)`

/**
 * The name follows from table and column: index('Message', 'read') makes Message_read_index, which
 * step 23 drops by that name. An index that already bears the name stays as it is, even if it
 * covers something else.
 */
const index = (table: string, column: string) =>
  `CREATE INDEX IF NOT EXISTS ${table}_${column}_index ON ${table} (${column})`

/**
 * SQLite has no IF NOT EXISTS for columns, so running such a statement twice fails. Rows that are
 * there already get null, which is why the definitions here leave out NOT NULL.
 */
const column = (table: string, definition: string) => `ALTER TABLE ${table} ADD COLUMN ${definition}`

/**
 * Without a key, a message may have several rows here. OR IGNORE in MOVE_LISTS therefore skips
 * only members that lack a required value.
 */
const DELETED_MESSAGE = `CREATE TABLE IF NOT EXISTS DeletedMessage (
  messageId TEXT NOT NULL,
  wireId TEXT NOT NULL,
  authorId TEXT,
  deletedAt INTEGER NOT NULL
)`

/**
 * One row for each waiting entry, instead of one long list in a setting. contact.ts searches value
 * as plain text for the id of a contact before deleting that contact, so ids must stay readable in
 * it.
 */
const waiting = (table: string) =>
  `CREATE TABLE IF NOT EXISTS ${table} (id TEXT NOT NULL PRIMARY KEY, value TEXT NOT NULL)`

/** The members of a list that stood in a setting. A damaged one is left out: the database has to open. */
const membersOf = (path: string) =>
  `Setting s, json_each(CASE WHEN json_valid(s.value) THEN s.value ELSE '{}' END, '$.value${path}') m`

/**
 * Gives the position after the last "_"; `id` is an SQL expression, not a value. rtrim takes
 * characters off the end until it meets a mark: 'a_b_12' becomes 'a_b_', of length 4, so the rest
 * starts at 5 and is '12'. Without a mark nothing is left, and position 1 means the whole id.
 */
const afterMark = (id: string) => `length(rtrim(${id}, replace(${id}, '_', ''))) + 1`

/** Lists that grow leave the settings, which are read at every start and written as a whole. */
const MOVE_LISTS = [
  // {id: time}, where the id may begin with its author's and a mark
  `INSERT OR IGNORE INTO DeletedMessage
    SELECT substr(m.key, ${afterMark('m.key')}), substr(m.key, ${afterMark('m.key')}),
      nullif(rtrim(substr(m.key, 1, ${afterMark('m.key')} - 1), '_'), ''), m.value
    FROM ${membersOf('')} WHERE s.id = 'DeletedMessages'`,
  // {time, messages: [[id, author]]}
  `INSERT OR IGNORE INTO DeletedMessage
    SELECT json_extract(m.value, '$[0]'),
      substr(json_extract(m.value, '$[0]'), ${afterMark("json_extract(m.value, '$[0]')")}),
      json_extract(m.value, '$[1]'), json_extract(s.value, '$.value.time')
    FROM ${membersOf('.messages')} WHERE s.id GLOB 'DeletedMessages-*'`,
  `INSERT OR IGNORE INTO OutgoingQmail SELECT json_extract(m.value, '$.id'), m.value
    FROM ${membersOf('')} WHERE s.id = 'OutgoingQmails' ORDER BY m.key`,
  `INSERT OR IGNORE INTO QmailNotice SELECT m.key, m.value FROM ${membersOf('')} WHERE s.id = 'QmailNotices'`,
  "DELETE FROM Setting WHERE id IN ('OutgoingQmails', 'QmailNotices') OR id GLOB 'DeletedMessages*'",
]

/** Otherwise the index only notes beside a deleted text that it is gone. What was deleted before goes with the second one. */
const FORGET_DELETED_WORDS = [
  "INSERT INTO MessageFts (MessageFts, rank) VALUES ('secure-delete', 1)",
  "INSERT INTO MessageFts (MessageFts) VALUES ('optimize')",
]

/**
 * Versions rise but may skip a number, as from 3 to 5. Order within a step matters too: step 15
 * creates its tables before MOVE_LISTS fills them and deletes the settings last, and step 23 drops
 * Message_read_index before making another of that name. The forgetting statements are special
 * commands of FTS5 that a plain table would refuse, so they are left out by default. SQLite uses
 * the partial indexes only for queries whose WHERE implies their condition, so queries should
 * share IS_CONFERENCE and IS_UNREAD.
 */
const steps = (messageFts: string, forgetDeletedWords: string[] = []): UpgradeStep[] => [
  {
    toVersion: 1,
    statements: [
      'PRAGMA auto_vacuum = FULL', // only takes effect before the first table
      SETTING,
      BLOCK,
      CONTACT,
      CONTACT_BOOK,
      CONTACT_BOOK_MEMBER,
      'CREATE UNIQUE INDEX IF NOT EXISTS ContactBookMember_uniq_index ON ContactBookMember (contactBookId, contactId)',
      CHAT,
      index('Chat', 'updatedAt'),
      FILE,
      index('File', 'name'),
      index('File', 'size'),
      index('File', 'hash'),
      MESSAGE,
      index('Message', 'createdAt'),
      index('Message', 'draft'),
      index('Message', 'type'),
      index('Message', 'read'),
      MESSAGE_RECEIVER,
      // One of the two is always null, and SQLite takes nulls for different from each other.
      `CREATE UNIQUE INDEX IF NOT EXISTS MessageReceiver_uniq_index
        ON MessageReceiver (messageId, ifnull(contactId, ''), ifnull(email, ''))`,
      index('MessageReceiver', 'email'),
      index('MessageReceiver', 'deliverTime'),
      index('MessageReceiver', 'status'),
    ],
  },
  {
    toVersion: 2,
    statements: [DICOM_METADATA, index('DicomMetadata', 'seriesId'), index('DicomMetadata', 'studyId')],
  },
  { toVersion: 3, statements: [column('Message', 'linkedId TEXT'), index('Message', 'linkedId')] },
  { toVersion: 5, statements: [column('Contact', 'updatedAt INTEGER')] },
  { toVersion: 6, statements: [column('Contact', 'pushAvailable INTEGER')] },
  { toVersion: 7, statements: [column('Message', 'cCallId TEXT')] },
  { toVersion: 8, statements: [column('Message', 'child INTEGER')] },
  { toVersion: 9, statements: [column('Message', 'eSize INTEGER')] },
  {
    toVersion: 10,
    statements: [column('MessageReceiver', 'duration INTEGER'), column('MessageReceiver', 'connectionType TEXT')],
  },
  { toVersion: 11, statements: [messageFts] },
  {
    toVersion: 12,
    statements: [index('Message', 'child'), index('Message', 'senderId'), index('Message', 'cDuration')],
  },
  { toVersion: 13, statements: [column('Message', 'subtype INTEGER'), index('Message', 'subtype')] },
  {
    toVersion: 14,
    statements: ['CREATE INDEX Message_type_createdAt_index ON Message (type, createdAt DESC)'],
  },
  {
    toVersion: 15,
    statements: [
      index('File', 'messageId'), // read for every message that a chat shows
      // A chat is made of the messages that its contact has received.
      'CREATE INDEX IF NOT EXISTS MessageReceiver_contactId_index ON MessageReceiver (contactId, messageId)',
      'CREATE INDEX IF NOT EXISTS Message_senderId_read_index ON Message (senderId, read)',
      DELETED_MESSAGE,
      index('DeletedMessage', 'wireId'),
      waiting('OutgoingQmail'),
      waiting('QmailNotice'),
      ...MOVE_LISTS,
    ],
  },
  { toVersion: 16, statements: [waiting('BridgeSending')] },
  { toVersion: 17, statements: [index('Contact', 'name'), index('Contact', 'firstName')] },
  {
    toVersion: 18,
    statements: [column('DicomMetadata', 'studyClock INTEGER'), column('DicomMetadata', 'seriesClock INTEGER')],
  },
  {
    toVersion: 19,
    statements: [index('Contact', 'parentCompanyId'), index('Contact', 'parentDepartmentId'), ...forgetDeletedWords],
  },
  { toVersion: 20, statements: [`CREATE INDEX Message_conference_index ON Message (id) WHERE ${IS_CONFERENCE}`] },
  { toVersion: 21, statements: [1, 2, 3].map(level => column('Contact', `economySector${level}Name TEXT`)) },
  { toVersion: 22, statements: [column('Message', 'linked TEXT')] },
  {
    toVersion: 23,
    statements: [
      // Marking 100,000 messages would write each of them down there once more.
      'DROP INDEX IF EXISTS Message_read_index',
      'DROP INDEX IF EXISTS Message_senderId_read_index',
      `CREATE INDEX Message_read_index ON Message (senderId, id) WHERE ${IS_UNREAD}`,
      'CREATE TABLE IF NOT EXISTS ReadNews (id TEXT NOT NULL)',
    ],
  },
]

/** The upgrade lists of a user's main database. Only phones and the desktop search the text of qmails. */
export const PRIVATE_DB_SCHEMA = {
  withSearch: steps('CREATE VIRTUAL TABLE MessageFts USING fts5(id UNINDEXED, text)', FORGET_DELETED_WORDS),
  withoutSearch: steps('CREATE TABLE IF NOT EXISTS MessageFts (id TEXT NOT NULL PRIMARY KEY)'),
}
