/*
 * Fills a test database with a short chat between two accounts and prints several views of it.
 * `seed` turns the terse entries into records of messages, receivers and files, and has to finish
 * before the first page is asked for. Each page then lays its own filters over the common ones,
 * reads its messages through `db.Message.read.page` and looks up the file names of each message
 * for the printed line.
 */
import { AttachmentType, ThumbKind } from '../src/core/file-types.ts'
import { ComAccessStage, MessageType } from '../src/core/message-enums.ts'
import { ListType } from '../src/core/record-enums.ts'
import { createEngine } from '../src/storage/engine/engine.ts'
import { createWasmDriver } from '../src/storage/engine/wasm-driver.ts'
import type { ChatFilters, FileRecord, MessageRecord } from '../src/storage/records.ts'
import { getSearchText } from '../src/storage/search-text.ts'
import { openTestDatabase } from '../src/storage/test-database.ts'

// Stores a small chat between a doctor and a clinic, and prints what the chat shows with some filters and searches:
// node scripts/run.mjs demo-chat

const DOCTOR = '1000000000000001'
const CLINIC = '2000000000000002'
/**
 * In UTC, as is the `toISOString` that prints it: the times come out the same in every time zone.
 */
const START = Date.parse('2026-12-31T08:00:00Z')

/**
 * `file` is just a name and no field of a message, so `seed` takes it out before the rest is
 * stored.
 */
type Entry = Partial<MessageRecord> & { file?: string }

/**
 * The place in this list becomes the id: `linkedId: '1'` answers the second entry, and one put in
 * before that would shift the link. An entry without `senderId` is the doctor's own.
 */
const ENTRIES: Entry[] = [
  { type: MessageType.ComAccess, senderId: CLINIC, caStage: ComAccessStage.Accepted },
  { senderId: CLINIC, eHtml: '<p>Good morning, we have a patient with <b>knee pain</b> for you.</p>' },
  { eHtml: '<p>Gladly. Could you send me the images?</p>', linkedId: '1' },
  { senderId: CLINIC, eHtml: '<p>Here they are.</p>', file: 'knee-mri.dcm' },
  { type: MessageType.Call, cDuration: 312_000 },
  { type: MessageType.Call, senderId: CLINIC },
  { eHtml: '<p>My report: the meniscus is torn.</p>', file: 'report.pdf' },
  { senderId: CLINIC, read: false, eHtml: '<p>Thank you! Blood pressure is &lt; 140 again.</p>' },
]

async function seed() {
  const { db } = await openTestDatabase(createEngine(await createWasmDriver()), DOCTOR)
  for (const [i, { file, ...entry }] of ENTRIES.entries()) {
    const id = `${i}`
    // Ten minutes apart, so the list is in order of time: entry 3 is from 08:30.
    const time = START + i * 600_000
    // The entry is spread last and so beats the defaults: a call keeps its type, and the last
    // message stays unread.
    const message = { id, type: MessageType.Editor, createdAt: time, savedAt: time, draft: false, read: true, ...entry }
    const receiver = { messageId: id, contactId: entry.senderId ? DOCTOR : CLINIC, listType: ListType.To }
    const files: FileRecord[] = file
      ? [
          {
            messageId: id,
            id: `file-${i}`,
            type: file.endsWith('pdf') ? 'application/pdf' : 'application/dicom',
            name: file,
            size: 1000,
            dir: '2026-12-31',
            hash: `hash-${i}`,
            thumb: ThumbKind.None,
            attachmentType: AttachmentType.Unknown,
          },
        ]
      : []
    await db.Message.create([], message, [{ ...receiver, deliverTime: time }], files)
  }
  return db
}

const all: ChatFilters = {
  incoming: true,
  outgoing: true,
  read: true,
  completed: true,
  qmails: true,
  allQmails: true,
  attachments: true,
  invitations: true,
  calls: true,
  system: true,
}

const PAGES: { title: string; phrase?: string; filters?: Partial<ChatFilters>; limit?: number; offset?: number }[] = [
  { title: 'The newest three messages', limit: 3 },
  { title: 'The next three', limit: 3, offset: 3 },
  { title: 'Received qmails', filters: { outgoing: false, calls: false, system: false } },
  { title: 'Qmails with files', filters: { allQmails: false, invitations: false, calls: false, system: false } },
  { title: 'Unread', filters: { read: false } },
  { title: 'Search for "knee pa", with the reply to what was found', phrase: 'knee pa' },
  { title: 'Search for "report.pdf"', phrase: 'report.pdf' },
]

const db = await seed()
// Thirty is more than the chat holds, so a page without a limit of its own isn't cut short.
for (const { title, phrase, filters, limit = 30, offset = 0 } of PAGES) {
  console.log(`\n${title}`)
  const chosen = { ...all, ...filters }
  for (const message of await db.Message.read.page(CLINIC, DOCTOR, limit, offset, phrase, undefined, chosen)) {
    const names = (await db.File.read.byMessageId(message.id)).map(file => file.name)
    // Calls have no `eHtml`; their type stands in for the text.
    const text = getSearchText(message.eHtml ?? message.type, names.join(' | '))
    const time = new Date(message.createdAt).toISOString().slice(11, 16)
    console.log(`  ${time} ${message.senderId ? 'Clinic' : 'Doctor'}: ${text}`)
  }
}
