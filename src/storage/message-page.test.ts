/*
 * Checks which messages a page holds, and in what order, with one table of cases for every engine
 * in TEST_ENGINES. The samples are stored once per block and the cases only read them, which is
 * why they can share a database. Each case runs among 0 and among 600 hidden messages and expects
 * the same ids both times. The place of a sample in SAMPLES sets its date, so the order of that
 * object is the order of the chat. A last test with a database of its own spoils the ids beside
 * the search texts to see that the search does without them.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { TEST_ENGINES } from './engine/test-engines'
import type { PrivateSQL } from './private-sql'
import type { ChatFilters, FileRecord, MessageRecord, Period } from './records'
import { openTestDatabase } from './test-database'

const ME = '1000000000000001'
const ANNA = '2000000000000002'
const BEN = '3000000000000003'

/**
 * The three extra fields steer `store` and don't reach the message record: `to` replaces the usual
 * receiver, `pending` leaves out the time of delivery, and `file` is the name of one attached
 * file.
 */
type Sample = Partial<MessageRecord> & { to?: string; pending?: boolean; file?: string }

/** From the oldest to the newest. Those without a sender are my own and go to Anna, all others to me. */
const SAMPLES: Record<string, Sample> = {
  out: { eHtml: '<p>Blood <b>pressure</b> of last week</p>' },
  reply: { senderId: ANNA, linkedId: 'out', eHtml: 'Thank you' },
  unread: { senderId: ANNA, read: false, eHtml: 'She said "high pressure" &amp; left' },
  file: { file: 'x-ray.png', pending: true, eHtml: 'See this' },
  invitation: { subtype: 1, eHtml: 'Come in' },
  both: { senderId: ANNA, subtype: 1, file: 'pressure.pdf', eHtml: '<span data-file="both-file"></span>' },
  call: { senderId: ANNA, type: MessageType.Call, cDuration: 5000 },
  missed: { senderId: ANNA, type: MessageType.Call },
  access: { senderId: ANNA, type: MessageType.ComAccess, caStage: ComAccessStage.New },
  child: { senderId: ANNA, child: true, eHtml: 'pressure' },
  gone: { eHtml: 'pressure' },
  elsewhere: { senderId: ANNA, to: BEN, eHtml: 'pressure' },
  toBen: { to: BEN, pending: true, eHtml: 'Hello Ben' },
  fromBen: { senderId: BEN, eHtml: 'Low pressure' },
}

const ALL: ChatFilters = {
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
/**
 * Spread after other filters, these win, and a field after them wins again: `{ ...ONLY_QMAILS,
 * ...NO_QMAILS, attachments: true }` leaves attachments as the one kind that is asked for.
 */
const NO_QMAILS = { allQmails: false, attachments: false, invitations: false }
const ONLY_QMAILS = { calls: false, system: false }

/**
 * The first sample gets 1000 and each later one a millisecond more: `unread` is third and gets
 * 1002, `both` gets 1005. A period from one to the other holds both ends, thus four messages. An
 * id that isn't in SAMPLES would give 999.
 */
const timeOf = (id: string) => 1000 + Object.keys(SAMPLES).indexOf(id)

async function store(db: PrivateSQL, id: string, createdAt: number, sample: Sample) {
  const { to, pending, file, ...message } = sample
  // The sample is spread last, so its own fields win over the defaults, as `read: false` does in
  // `unread`.
  const record = { id, type: MessageType.Editor, createdAt, savedAt: createdAt, draft: false, read: true, ...message }
  // A given `to` comes first, even with a sender: `elsewhere` goes from ANNA to BEN and belongs to
  // no chat of mine.
  const contactId = to ?? (message.senderId ? ME : ANNA)
  const receiver = { messageId: id, listType: ListType.To, contactId, deliverTime: pending ? undefined : createdAt }
  const files = file
    ? [
        {
          messageId: id,
          id: `${id}-file`,
          type: 'image/png',
          name: file,
          size: 1,
          dir: '',
          hash: id,
          thumb: 0,
        } as FileRecord,
      ]
    : []
  // The first list would hold chat records; a page is read without them.
  await db.Message.create([], record, [receiver], files)
}

type Case = {
  title: string
  /** Newest first. */
  ids: string
  chat?: string
  /**
   * Only what differs from ALL. Without this field the page gets no filters, while `{}` asks for
   * it with every filter on; the two must show the same.
   */
  filters?: Partial<ChatFilters>
  period?: Period
  phrase?: string
  limit?: number
  offset?: number
}

/**
 * Missing here are `child`, which is hidden, `gone`, which is deleted, `elsewhere`, which isn't
 * for me, and the two messages exchanged with BEN.
 */
const CHAT = 'access missed call both invitation file unread reply out'

const CASES: Case[] = [
  { title: 'everything of a chat', ids: CHAT },
  { title: 'all filters on', filters: {}, ids: CHAT },
  { title: 'a second page', limit: 3, offset: 3, ids: 'both invitation file' },
  { title: 'another chat', chat: BEN, ids: 'fromBen toBen' },
  { title: 'a chat without messages', chat: '4', ids: '' },
  { title: 'my own chat', chat: ME, ids: `fromBen toBen ${CHAT}` },
  { title: 'the newest of all chats', chat: ME, limit: 1, ids: 'fromBen' },

  { title: 'an open period', period: { from: 0, to: null }, ids: CHAT },
  { title: 'a period', period: { from: timeOf('unread'), to: timeOf('both') }, ids: 'both invitation file unread' },
  { title: 'a period with an end', period: { from: null, to: timeOf('reply') }, ids: 'reply out' },

  { title: 'no incoming', filters: { incoming: false }, ids: 'invitation file out' },
  { title: 'no outgoing', filters: { outgoing: false }, ids: 'access missed call both unread reply' },
  { title: 'neither', filters: { incoming: false, outgoing: false }, ids: '' },
  { title: 'unread only', filters: { read: false }, ids: 'unread' },
  { title: 'unread of all chats', chat: ME, filters: { read: false }, ids: 'unread' },
  { title: 'open items', filters: { completed: false }, ids: 'access missed file' },
  { title: 'open items of all chats', chat: ME, filters: { completed: false }, ids: 'toBen access missed file' },
  { title: 'no kind at all', filters: { ...NO_QMAILS, ...ONLY_QMAILS }, ids: '' },
  { title: 'calls', filters: { ...NO_QMAILS, system: false }, ids: 'missed call' },
  { title: 'requests', filters: { ...NO_QMAILS, calls: false }, ids: 'access' },
  { title: 'qmails', filters: ONLY_QMAILS, ids: 'both invitation file unread reply out' },
  { title: 'files', filters: { ...ONLY_QMAILS, ...NO_QMAILS, attachments: true }, ids: 'both file' },
  { title: 'invitations', filters: { ...ONLY_QMAILS, ...NO_QMAILS, invitations: true }, ids: 'both invitation' },
  { title: 'files or invitations', filters: { ...ONLY_QMAILS, allQmails: false }, ids: 'both invitation file' },
  { title: 'no files', filters: { ...ONLY_QMAILS, attachments: false }, ids: 'invitation unread reply out' },
  { title: 'no invitations', filters: { ...ONLY_QMAILS, invitations: false }, ids: 'file unread reply out' },
  {
    title: 'plain qmails',
    filters: { ...ONLY_QMAILS, attachments: false, invitations: false },
    ids: 'unread reply out',
  },
  {
    title: 'filters and a period together',
    filters: { outgoing: false, calls: false },
    period: { from: timeOf('unread'), to: null },
    ids: 'access both unread',
  },

  { title: 'a word, also in what a reply links to', phrase: 'BLOOD', ids: 'reply out' },
  { title: 'a file name', phrase: 'x-ray', ids: 'file' },
  { title: 'the beginning of the last word', phrase: 'high press', ids: 'unread' },
  { title: 'not the beginning of another word', phrase: 'hig pressure', ids: '' },
  { title: 'words in another order', phrase: 'pressure blood', ids: '' },
  { title: 'words of my own chat', chat: ME, phrase: 'pressure', ids: 'fromBen both unread reply out' },
  { title: 'a phrase and filters', phrase: 'pressure', filters: { incoming: false }, ids: 'out' },
  { title: 'a quotation mark', phrase: 'said "high pressure"', ids: 'unread' },
  { title: 'a lone quotation mark', phrase: '"', ids: '' },
  { title: 'a null character', phrase: 'high\0press', ids: 'unread' },
  { title: 'search operators', phrase: 'high OR low', ids: '' },
  { title: 'SQL', phrase: `"); DROP TABLE Message; --`, ids: '' },
  { title: 'SQL as a chat', chat: `' OR 1 = 1 --`, ids: '' },
]

describe.each(TEST_ENGINES)('a page of messages $name', ({ start }) => {
  let engine: Awaited<ReturnType<typeof start>>
  beforeAll(async () => {
    engine = await start()
  })
  afterAll(() => engine.end())

  // The statement takes another road where there are many messages. Here they are hidden ones, so the pages are equal.
  describe.each([{ hidden: 0 }, { hidden: 600 }])('among $hidden hidden messages', ({ hidden }) => {
    let db: PrivateSQL
    beforeAll(async () => {
      db = (await openTestDatabase(engine.sqlite, ME)).db
      for (const [id, sample] of Object.entries(SAMPLES)) await store(db, id, timeOf(id), sample)
      // Deleted by the real method and not just left out, so that neither the pages nor the search
      // for "pressure", a word it held, may bring it back.
      await db.Message.delete(['gone'])
      // The phrases of all cases go into each hidden message. A search then matches hundreds of
      // them too, more than the 500 candidates up to which the statement looks them up one by one.
      // A case without a phrase adds only a space.
      const words = CASES.map(({ phrase }) => phrase).join(' ')
      const sample = { child: true, read: false, eHtml: words }
      // Dates run from 0 to 1797 in steps of three, so the hidden messages lie before, among and
      // after the samples at 1000 to 1013. Half of them come from ANNA and half from BEN.
      for (let i = 0; i < hidden; i++)
        await store(db, `hidden-${i}`, i * 3, { ...sample, senderId: i % 2 ? ANNA : BEN })
    })

    it.each(CASES)(
      'shows $title',
      async ({ ids, chat = ANNA, filters, period, phrase = '', limit = 30, offset = 0 }) => {
        // `{ read: false }` becomes ten filters of which nine are true. Undefined stays undefined,
        // which means no filtering.
        const chosen = filters && { ...ALL, ...filters }
        const page = await db.Message.read.page(chat, ME, limit, offset, phrase, period, chosen)
        expect(page.map(message => message.id).join(' ')).toBe(ids)
      },
    )
  })

  it('finds a phrase in the index alone: of a common word, the texts of half of all messages would be read', async () => {
    const { db } = await openTestDatabase(engine.sqlite, ME)
    for (const id of ['out', 'reply', 'file']) await store(db, id, timeOf(id), SAMPLES[id])
    // Every search text now bears a wrong id, while its row number still fits the message. A page
    // that went by the ids would miss `out`.
    await db.executeStatement('what stands beside the texts', { statement: "UPDATE MessageFts SET id = 'unread'" })
    const page = await db.Message.read.page(ANNA, ME, 30, 0, 'blood')
    // `out` holds the word itself, `reply` is found because it links to `out`, and `file` has
    // neither.
    expect(page.map(({ id }) => id)).toEqual(['reply', 'out'])
  })
})
