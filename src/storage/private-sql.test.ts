/*
 * Runs PrivateSQL against real SQLite for every engine in TEST_ENGINES: what is written comes back
 * unchanged, deletions take along what belongs to them, and heavy queries use their indexes. An
 * engine starts once for the whole block, while each test gets a database and a map of stored
 * files of its own, so no test depends on another. Builders such as `qmail`, `to` and `fileOf`
 * make records with defaults, and tests name just what matters to them. Some tests spy on the
 * methods of `db` to get at the statements and then ask SQLite for its plan.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { ComAccessStage, DeliverStatus, LastEventType, MessageType } from 'src/core/records/message-enums'
import { loadRegions } from 'src/core/places/places'
import { CallHistoryEventType, ConnectionType, Gender, ListType } from 'src/core/records/record-enums'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { TEST_ENGINES } from './engine/test-engines'
import { PrivateSQL } from './private-sql'
import type { FileRecord, FullContact, MessageReceiverRecord, MessageRecord, ShortContact } from './records'
import type { SQLStatement } from './sql-connection'
import { openTestDatabase } from './test-database'

const ME = '1000000000000001'
const ANNA = '2000000000000002'
/**
 * Goes through names, texts and addresses and must come back character by character. It holds a
 * quotation mark that would end an SQL string, a comment sign, a null character at which C strings
 * stop, a character of two UTF-16 units, the wildcards of LIKE and the mark of a placeholder.
 */
const HOSTILE = `Robert'); DROP TABLE Message; --"\u0000\u{1F600},%_?`

/**
 * The changes are spread last, so an explicit `eHtml: undefined` takes the default text away but
 * leaves the key in the object.
 */
const qmail = (id: string, changes: Partial<MessageRecord> = {}): MessageRecord => ({
  id,
  type: MessageType.Editor,
  createdAt: 1000,
  savedAt: 2000,
  draft: false,
  read: true,
  child: false,
  eHtml: `<p>text of ${id}</p>`,
  ...changes,
})

const to = (messageId: string, contactId = ANNA): MessageReceiverRecord => ({
  messageId,
  contactId,
  listType: ListType.To,
})

/**
 * Id and name derive from the hash. Records of two messages with the same hash have ids of their
 * own yet stand for one stored file, as with "shared" in the tests of deletion.
 */
const fileOf = (messageId: string, hash: string, changes: Partial<FileRecord> = {}): FileRecord => ({
  messageId,
  id: `${messageId}-${hash}`,
  type: 'application/dicom-zip',
  name: `${hash}.dcm`,
  size: 10,
  dir: '2026-12-31',
  hash,
  thumb: ThumbKind.Thumb,
  attachmentType: AttachmentType.MedicalImage,
  ...changes,
})

const SCAN = {
  patientName: 'Doe^Jane',
  patientBirthDate: 1,
  patientSex: 'F',
  studyId: 'study',
  studyDate: new Date(2024, 0, 4, 23).getTime(),
  studyClock: Date.UTC(2024, 0, 4, 23),
  studyDescription: 'Knee',
  seriesId: 'series',
  seriesDescription: 'Left',
  seriesNumber: '7',
  seriesLength: 20,
  seriesDate: new Date(2024, 0, 5).getTime(),
  seriesClock: Date.UTC(2024, 0, 5),
  modality: 'MR',
  sopClassId: '1.2.840.10008.5.1.4.1.1.4',
  sopClassType: SopClassType.Default,
  institutionName: HOSTILE,
  accessionNumber: 'A1',
}

const SHORT_CONTACT: ShortContact = {
  id: ANNA,
  updatedAt: 5,
  accountType: AccountType.BusinessUser,
  deleted: false,
  pushAvailable: true,
  name: HOSTILE,
  firstName: 'Anna',
  email: 'anna@example.org',
  gender: Gender.Female,
  countryName: 'Austria (Österreich)',
  city: 'Wien',
  localName: 'Annie',
}

const CONTACT: FullContact = {
  ...SHORT_CONTACT,
  country: 'AT',
  region: '9',
  regionName: 'Vienna (Wien)',
  additionalAddress: 'a1',
  additionalInfo: 'a2',
  characteristics: 'a3',
  court: 'a4',
  dob: 19700101,
  economySector1: '1',
  economySector2: '2',
  economySector3: '3',
  economySector1Name: 'Health care',
  economySector2Name: 'Dentists',
  economySector3Name: 'Orthodontists',
  homepage: 'https://example.org',
  imprint: 'a5',
  keywords: ['a', 'b'],
  mobilePhone: '49',
  phone: '43',
  position: 'a6',
  postalCode: '1010',
  publicEmail: 'office@example.org',
  registrationNumber: 'a7',
  salutation: 'a8',
  spokenLanguages: ['DE', 'en'],
  street: 'a9',
  title: 'Dr.',
  parentCompanyId: 'company',
  parentDepartmentId: 'department',
}

describe.each(TEST_ENGINES)('the main database $name', ({ start }) => {
  let engine: Awaited<ReturnType<typeof start>>
  let db: PrivateSQL
  let files: Map<string, ArrayBuffer>

  beforeAll(async () => {
    engine = await start()
  })
  afterAll(() => engine.end())
  beforeEach(async () => {
    ;({ db, files } = await openTestDatabase(engine.sqlite, ME))
  })

  // The name of a table can't be a placeholder, so it is put into the text; the callers pass fixed
  // names.
  const count = async (table: string) =>
    (await db.executeQuery('count', { statement: `SELECT count(*) AS count FROM ${table}` })).values[0].count
  // SQLite only describes here how it would run the statement and doesn't run it. The `detail` of
  // each row says SEARCH where an index narrows the rows and SCAN where all are walked through.
  const explain = async ({ statement, values }: SQLStatement) =>
    (await db.executeQuery('plan', { statement: `EXPLAIN QUERY PLAN ${statement}`, values })).values
  // My own id in place of a partner's means the messages of all chats, so a search isn't limited
  // to one of them.
  const search = async (phrase: string) => (await db.Message.read.page(ME, ME, 30, 0, phrase)).map(({ id }) => id)

  describe('gives back what it was given', () => {
    it('messages', async () => {
      // Has false values beside missing ones: `cDeclined: false` must not come back as undefined,
      // nor the missing text as null.
      const call = qmail('call', {
        type: MessageType.Call,
        senderId: ANNA,
        eHtml: undefined,
        read: false,
        draft: true,
        child: true,
        cCallId: 'call-id',
        cDuration: 7,
        cDeclined: false,
        cHistory: { [ANNA]: [{ type: CallHistoryEventType.Start, time: 1 }] },
      })
      const reply = qmail('reply', {
        eHtml: HOSTILE,
        linkedId: 'call',
        subtype: 1,
        eSize: 8,
        caStage: ComAccessStage.Accepted,
      })
      // One receiver is known by a contact id and the other by an email address alone; neither may
      // gain an empty field for what it lacks.
      const receivers = [
        {
          ...to('reply'),
          deliverTime: 1,
          deliverStatus: DeliverStatus.Delegated,
          duration: 2,
          connectionType: ConnectionType.Turn,
        },
        { messageId: 'reply', email: HOSTILE, listType: ListType.Bcc },
      ]
      const sent = [
        fileOf('reply', 'scan', { dicomMetadata: SCAN }),
        fileOf('reply', 'voice', {
          name: HOSTILE,
          type: 'audio/mp3',
          attachmentType: AttachmentType.Audio,
          thumb: ThumbKind.None,
          dir: '',
          info: { isAudioRecordedInQuorl: true },
        }),
      ]
      const chat = {
        contactId: ANNA,
        updatedAt: 9,
        lastEvent: { type: LastEventType.File, data: { count: 2 } } as const,
      }
      await db.Message.create([], call, [])
      await db.Message.create([chat], reply, receivers, sent)

      // toStrictEqual tells a key with undefined from a missing key. The call was built with
      // `eHtml: undefined`, so that key is taken off before the comparison.
      expect(await db.Message.read.single('call')).toStrictEqual(withoutEmpty(call))
      expect(await db.Message.read.single('reply')).toStrictEqual(reply)
      expect(await db.MessageReceiver.read.byMessageId('reply')).toStrictEqual(receivers)
      expect(await db.File.read.byMessageId('reply')).toStrictEqual(sent)
      expect(await db.File.read.single('reply-scan')).toStrictEqual(sent[0])
      expect(await db.File.read.byHash('voice')).toStrictEqual(sent[1])
      expect(await db.Chat.read.single(ANNA)).toStrictEqual(chat)
    })

    it('contacts, with pictures and parents', async () => {
      await loadRegions()
      const company: FullContact = { id: 'company', updatedAt: 1, accountType: AccountType.Company, name: 'Clinic' }
      await db.Contact.createUpdate({ ...company, parentCompanyId: ANNA }) // a loop must come to an end
      await db.Contact.createUpdate({ ...CONTACT, avatar: 'data:1' })
      // Null for the name means no change: the short contact below still has "Annie".
      await db.Contact.update.local(ANNA, null, 'data:2')
      const avatars = { avatar: 'data:1', localAvatar: 'data:2' }
      const full = await db.Contact.read.full(ANNA)
      expect(full).toEqual({ ...CONTACT, ...avatars, parentCompany: expect.anything() })
      expect(full?.parentCompany).toMatchObject(company)
      // The company names ANNA as its parent, and she names the company. Reading goes up one step
      // and stops there.
      expect(full?.parentCompany?.parentCompany).toBeUndefined()
      expect(await db.Contact.read.short(ANNA)).toStrictEqual({ ...SHORT_CONTACT, companyName: 'Clinic', ...avatars })
    })

    it('settings, blocks and contact books', async () => {
      await db.Setting.createUpdate('a', 1)
      await db.Setting.createUpdate('a', [HOSTILE])
      // Undefined is stored as well: the key stays in the map and differs from a setting that was
      // never written.
      await db.Setting.createUpdate('none', undefined)
      expect(await db.Setting.read.all()).toEqual(
        new Map<string, unknown>([
          ['a', [HOSTILE]],
          ['none', undefined],
        ]),
      )

      await db.Block.createUpdate(HOSTILE)
      await db.Block.createUpdate(HOSTILE)
      expect(await db.Block.read.all()).toEqual([HOSTILE])
      await db.Block.delete(HOSTILE)
      expect(await db.Block.read.exist(HOSTILE)).toBe(false)

      const book = { id: 'book', name: HOSTILE, icon: 3, position: 4 }
      await db.ContactBook.createUpdate({ ...book, name: 'old', icon: 1 })
      await db.ContactBook.createUpdate(book)
      expect(await db.ContactBook.read.all()).toEqual(new Map([['book', book]]))
      await db.ContactBookMember.create('book', ANNA)
      // The second insert is meant to fail. One call of console.error is silenced, later ones
      // print again.
      vi.spyOn(console, 'error').mockImplementationOnce(() => {})
      await expect(db.ContactBookMember.create('book', ANNA)).rejects.toThrow('UNIQUE')
      expect(await db.ContactBookMember.read.byContactBookId('book')).toEqual([ANNA])
      // The members go with their book, though nothing deletes them by name here.
      await db.ContactBook.delete('book')
      expect(await db.ContactBookMember.read.byContactBookId('book')).toEqual([])
    })
  })

  it('keeps a deletion and the local name when a profile is fetched again', async () => {
    await db.Contact.createUpdate(CONTACT)
    await db.Contact.update.deleted(ANNA)
    // A fetched profile knows nothing of what was set on this device: its `deleted: false` and
    // missing local name must not overwrite the stored ones, while the new first name must get
    // through.
    await db.Contact.createUpdate({ ...CONTACT, firstName: 'Anne', localName: undefined, deleted: false })
    expect(await db.Contact.read.short(ANNA)).toMatchObject({ deleted: true, localName: 'Annie', firstName: 'Anne' })
    await db.Contact.update.local(ANNA, null, null)
    expect(await db.Contact.read.local(ANNA)).toEqual({ localName: 'Annie' })
    // An empty string removes the local name, where null above left it as it was.
    await db.Contact.update.local(ANNA, '', null)
    expect(await db.Contact.read.local(ANNA)).toEqual({})
  })

  it('stores a message that arrives twice once', async () => {
    const receivers = [to('a'), { messageId: 'a', email: 'x@example.org', listType: ListType.Cc }]
    const scan = fileOf('a', 'scan', { dicomMetadata: SCAN })
    // The second round must add nothing: one message, two receivers, one file with its metadata
    // and one search text. The receiver with an email address has no contact id, so it has to be
    // recognised by the address.
    for (const eHtml of ['first', 'first']) await db.Message.create([], qmail('a', { eHtml }), receivers, [scan])
    expect(await Promise.all(['Message', 'MessageReceiver', 'File', 'DicomMetadata', 'MessageFts'].map(count))).toEqual(
      [1, 2, 1, 1, 1],
    )
  })

  it('makes the search index anew without doubles', async () => {
    for (let i = 0; i < 250; i++) {
      const id = `m${i}`
      // Eight messages at a time share a date; those from 96 to 103 all have 1012. A batch of a
      // hundred can therefore end in the middle of equal dates, where going on by the date alone
      // would skip some or take them twice. Only the first message has a file, whose name must be
      // found too.
      await db.Message.create([], qmail(id, { createdAt: 1000 + (i >> 3) }), [to(id)], i ? [] : [fileOf(id, 'knee')])
    }
    const transactions = vi.spyOn(db, 'executeTransaction')
    await db.Message.reindex.fts()
    // One transaction for each hundred, named after the messages done so far; the last holds the
    // remaining 50.
    expect(transactions.mock.calls.map(([name]) => name)).toEqual([
      'T Migrate FTS (100)',
      'T Migrate FTS (200)',
      'T Migrate FTS (250)',
    ])
    // A second run over a full index must replace the texts: 250 rows, not 500.
    await db.Message.reindex.fts()
    expect(await count('MessageFts')).toBe(250)
    expect(await search('text of m249')).toEqual(['m249'])
    expect(await search('knee.dcm')).toEqual(['m0'])
  })

  it('keeps search texts with their messages when the database is packed', async () => {
    for (const id of ['a', 'b', 'c']) await db.Message.create([], qmail(id), [to(id)])
    await db.Message.delete(['a'])
    // VACUUM may give new row numbers to a table without an integer primary key. Search texts are
    // tied to messages by that number, so after a shift the deletion of `b` could take away the
    // text of `c`.
    await db.executeStatement('pack', { statement: 'VACUUM' })
    await db.Message.delete(['b'])
    expect(await count('MessageFts')).toBe(1)
    expect(await search('text of c')).toEqual(['c'])
  })

  it('ignores a phrase where there is no search', async () => {
    // A second object on the same connections, with the search switched off. The count through
    // `db` therefore sees what this one wrote.
    const plain = new PrivateSQL(ME, db.db, db.jobs.db, { files: db.files, hasSearch: false })
    await plain.Message.create([], qmail('a'), [to('a')])
    await plain.Message.reindex.fts()
    expect(await count('MessageFts')).toBe(0)
    expect(await plain.Message.read.page(ANNA, ME, 30, 0, 'nothing like it')).toHaveLength(1)
  })

  describe('deleting a message', () => {
    beforeEach(async () => {
      // Each hash has a whole file in its dated folder and a segment, and a deletion has to find
      // both. "shared" belongs to `a` and `b`, "scan" to `a` alone.
      for (const name of ['2026-12-31/shared', '2026-12-31/scan', 'segments/scan/0', 'segments/shared/0'])
        files.set(name, new ArrayBuffer(1))
      const scan = fileOf('a', 'scan', { dicomMetadata: SCAN })
      await db.Message.create([], qmail('a', { eHtml: 'secret' }), [to('a')], [scan, fileOf('a', 'shared')])
      await db.Message.create([], qmail('b', { linkedId: 'a' }), [to('b')], [fileOf('b', 'shared')])
    })

    it('takes its content with it, and a file with the last message that has it', async () => {
      await db.Message.delete(['a'])
      expect([...files.keys()].sort()).toEqual(['2026-12-31/shared', 'segments/shared/0'])
      // Two messages are left because `b` links to `a`, whose row stays behind empty. The receiver
      // and the file that remain are those of `b`.
      expect(await Promise.all(['Message', 'MessageReceiver', 'File', 'DicomMetadata'].map(count))).toEqual([
        2, 1, 1, 0,
      ])
      expect(await search('secret')).toEqual([])
      await db.Message.delete(['b'])
      // With `b` goes the last link to `a`, so the empty row goes as well.
      expect(await Promise.all(['Message', 'MessageReceiver', 'File', 'MessageFts'].map(count))).toEqual([0, 0, 0, 0])
      expect(files.size).toBe(0)
    })

    // "answer>copy" answers the copy; copies came along with the message that quotes them.
    it.each([
      ['the last one that quotes it', 'answer>copy copy>older older', ['answer'], []],
      ['one of two that quote it', 'answer>copy other>copy copy>older older', ['answer'], ['copy', 'older', 'other']],
      ['both at once', 'answer>copy other>copy copy>older older', ['answer', 'other'], []],
      ['no copy but a message of its own', 'answer>question question', ['answer'], ['question']],
      ['messages that answer each other', 'left>right right>left', ['left', 'right'], []],
      ['one of these', 'left>right right>left', ['left'], ['left', 'right']],
    ])('takes along what was held for it: %s', async (_, links, deleted, kept) => {
      // Clears away the messages of beforeEach, so that only those of the case are counted.
      await db.Message.delete(['a', 'b'])
      for (const link of links.split(' ')) {
        // "copy>older" makes `copy` with a link to `older`; "older" alone has no link, and its
        // linkedId is undefined.
        const [id, linkedId] = link.split('>')
        const child = ['copy', 'older'].includes(id)
        await db.Message.create([], qmail(id, { linkedId, child }), [to(id)], [fileOf(id, id)])
      }
      await db.Message.delete(deleted)
      const stored = async (table: string, id: string) =>
        (await db.executeQuery(table, { statement: `SELECT ${id} AS id FROM ${table} ORDER BY ${id}` })).values.map(
          row => row.id,
        )
      expect(await stored('Message', 'id')).toEqual(kept)
      // An id that was deleted and yet kept is an empty row that something still links to. It must
      // have neither file nor search text, as `left` in the last case.
      const withFiles = kept.filter(id => !deleted.includes(id))
      expect(await stored('File', 'hash')).toEqual(withFiles)
      expect(await stored('MessageFts', 'id')).toEqual(withFiles)
    })

    it('leaves an empty row for messages that link to it', async () => {
      await db.Message.delete(['a'])
      // The dates of an emptied row are empty strings, which the type of the record doesn't allow;
      // hence the casts.
      expect(await db.Message.read.single('a')).toEqual(
        qmail('a', { type: MessageType.Deleted, createdAt: '' as never, savedAt: '' as never, eHtml: undefined }),
      )
      expect((await db.Message.read.page(ANNA, ME, 30, 0)).map(({ id }) => id)).toEqual(['b'])
      expect(await db.Message.read.countByChatId(ANNA, ME)).toBe(1)
      expect(await db.Message.read.countByChatId(ME, ME)).toBe(1)
      expect(await db.Message.read.idsByChat(ANNA)).toEqual([{ id: 'b', isShared: false }])
      expect(await search('secret')).toEqual([])

      const scan = fileOf('a', 'scan', { dicomMetadata: SCAN })
      // The deleted message arrives once more, perhaps with full content, and must stay deleted:
      // the one file counted is that of `b`, and no metadata or search text comes back.
      await db.Message.create([], qmail('a', { eHtml: 'secret' }), [to('a')], [scan])
      expect(await db.Message.read.idsByChat(ANNA)).toEqual([{ id: 'b', isShared: false }])
      expect(await Promise.all(['File', 'DicomMetadata'].map(count))).toEqual([1, 0])
      expect(await search('secret')).toEqual([])
    })

    it('loses nothing when it fails', async () => {
      // Lets the deletion break off inside the database, as a full disk would.
      const statement = `CREATE TRIGGER full BEFORE DELETE ON Message BEGIN SELECT RAISE(ABORT, 'disk full'); END`
      await db.executeStatement('trigger', { statement })
      const notice = vi.spyOn(console, 'error').mockImplementation(() => {})
      // Runs even if an expectation fails. The console is shared by all tests, unlike `db`, whose
      // spies vanish with it.
      onTestFinished(() => notice.mockRestore())
      await expect(db.Message.delete(['a', 'b'])).rejects.toThrow('disk full')
      // The stored files must outlive a failed deletion, as the rows that were rolled back still
      // name them.
      expect(files.size).toBe(4)
      expect(await db.File.read.byMessageId('a')).toHaveLength(2)
      // `b` doesn't hold the word itself; it is found through its link to `a`, so the link has
      // survived too.
      expect(await search('secret')).toEqual(['a', 'b'])
    })
  })

  it('knows what is unread, asked for and hidden', async () => {
    const from = (id: string, changes: Partial<MessageRecord>) =>
      db.Message.create([], qmail(id, { senderId: ANNA, read: false, ...changes }), [to(id, ME)])
    await from('a', {})
    await from('b', {})
    await from('request', { type: MessageType.ComAccess, caStage: ComAccessStage.New })
    await from('child', { child: true })
    await db.Message.create([], qmail('out', { read: false }), [to('out')])

    const { read, update } = db.Message
    // `a`, `b` and the request. The hidden child isn't counted, nor is my own message `out`,
    // although the list of ids in the next line holds `out`.
    expect(await read.countUnreadByChatId(ANNA)).toBe(3)
    expect(await read.unreadIdsByChatId(ANNA)).toEqual(expect.arrayContaining(['a', 'b', 'request', 'out']))
    expect(await read.hasComRequestByChatId(ANNA)).toBe(true)
    expect((await read.comRequest(ANNA))?.id).toBe('request')
    await update.caStageAccepted('request')
    expect(await read.hasComRequestByChatId(ANNA)).toBe(false)
    await update.readMultiple(['a', 'out'], true)
    // The accepted request is no longer among the unread ones either, without being marked by
    // itself.
    expect(await read.allUnreadIds()).toEqual(['b'])
    await update.disableChild('child')
    expect(await read.allUnreadIds()).toEqual(['b', 'child'])
    // The child counts as soon as it is no longer one: `a`, `b`, the request, `child` and `out`.
    expect(await read.countByChatId(ANNA, ME)).toBe(5)
  })

  it('marks all of one chat, or everything, and notes what the other devices have to hear', async () => {
    const from = (id: string, senderId: string, child?: boolean) =>
      db.Message.create([], qmail(id, { senderId, read: false, child }), [to(id, ME)])
    await from('a', ANNA)
    await from('b', 'ben')
    await from('child', ANNA, true)
    await db.Message.create([], qmail('out', { read: false }), [to('out')])
    const { read, update } = db.Message
    // Takes up to ten ids and deletes the notes up to `last`, so the next call gets only what was
    // noted since. Without ids there is nothing to delete.
    const takeNews = async () => {
      const { ids, last } = await db.ReadNews.read.next(10)
      if (ids.length) await db.ReadNews.delete(last)
      return ids.sort()
    }
    await update.readAll(ANNA)
    // My own message to ANNA belongs to her chat and is marked along with hers; that of Ben stays
    // unread.
    expect([await read.allUnreadIds(), await takeNews()]).toEqual([['b'], ['a', 'out']])
    await update.readAll()
    // The second call comes back empty, which shows that the first removed its notes.
    expect([await read.allUnreadIds(), await takeNews(), await takeNews()]).toEqual([[], ['b'], []])
    expect((await read.single('child'))?.read).toBe(false)
    // Once more with nothing left to mark, which must not fail.
    await update.readAll()
  })

  it('reads thousands of unread messages a part at a time, in their order', async () => {
    // One recursive statement in place of 24,000 single ones. Every twelfth row is read, which
    // leaves 22,000 unread. The date is -i, so "many 1" is the newest and comes first; "many
    // 24000" is read, which makes "many 23999" the last.
    await db.executeStatement('many', {
      statement: `INSERT INTO Message (id, type, createdAt, savedAt, draft, read)
        WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 24000)
        SELECT 'many ' || i, 'Editor', -i, 0, 0, i % 12 = 0 FROM n`,
    })
    const query = vi.spyOn(db, 'executeQuery')
    const ids = await db.Message.read.allUnreadIds()
    expect([ids.length, ids[0], ids.at(-1)]).toEqual([22_000, 'many 1', 'many 23999'])
    const answers = await Promise.all(query.mock.results.map(({ value }) => value))
    // If a single answer held all the ids, it would be at least as long as the whole list written
    // as JSON.
    const longest = Math.max(...answers.map(answer => JSON.stringify(answer).length))
    expect(longest).toBeLessThan(JSON.stringify(ids).length)
  })

  it('follows the delivery to a receiver', async () => {
    const mailed = { messageId: 'a', listType: ListType.To, email: 'gp@example.org' }
    await db.Message.create([], qmail('a'), [to('a'), to('a', 'ben'), mailed])
    const { read, update } = db.MessageReceiver
    // An email address can stand where a contact id does, for a receiver who has no other name.
    await update.deliverTime('a', mailed.email, 4)
    await update.statuses([
      { messageId: 'a', receiverId: ANNA, status: DeliverStatus.Failed },
      { messageId: 'a', receiverId: 'ben', status: DeliverStatus.Delegated },
    ])
    await update.deliverTime('a', ANNA, 5)
    await update.deliverTime('a', ANNA, 9) // once more by another device
    // Once delivered, a receiver stays delivered: the first time, 5, is kept against the later 9,
    // the earlier failure is gone, and this new one leaves no trace. Ben, without a delivery,
    // keeps his status.
    await update.statuses([{ messageId: 'a', receiverId: ANNA, status: DeliverStatus.Failed }])
    await update.connectionTypeAndDuration('a', ANNA, ConnectionType.Host, 6)
    expect(await read.byMessageId('a')).toStrictEqual([
      { ...to('a'), deliverTime: 5, duration: 6, connectionType: ConnectionType.Host },
      { ...to('a', 'ben'), deliverStatus: DeliverStatus.Delegated },
      { ...mailed, deliverTime: 4 },
    ])
    expect([await read.duration('a', ANNA), await read.duration('a', 'ben')]).toEqual([6, 0])
    await db.MessageReceiver.delete('a', ANNA)
    // The mailed receiver is still there but has no contact id, so it appears neither in this list
    // nor in the count below.
    expect(await read.contactsIdsByMessageId('a')).toEqual(['ben'])
    expect(await read.countByMessageId('a')).toBe(1)
  })

  it.each([ANNA, 'anna@example.com'])('finds one of thousands of receivers, %s, by the index', async id => {
    const transaction = vi.spyOn(db, 'executeTransaction')
    await db.MessageReceiver.update.statuses([{ messageId: 'a', receiverId: id, status: DeliverStatus.Failed }])
    // Takes the first statement of the list that was handed to the first transaction. No message
    // `a` exists, which doesn't matter, as only the plan is looked at.
    const [step] = await explain(transaction.mock.calls[0][1][0])
    // Both parts of the index must be used. With messageId alone, SQLite would walk through
    // thousands of receivers of one message; the expression lets an id and an email address be
    // found alike.
    expect(step.detail).toMatch(/uniq_index \(messageId=\? AND <expr>=\?/)
  })

  it.each([false, true])(
    'looks up the authors of many messages by their ids (only of read ones: %s)',
    async areRead => {
      const query = vi.spyOn(db, 'executeQuery')
      // The length of the list counts, not its content: with hundreds of ids and the added
      // condition on `read`, the search must still go by the id.
      await db.Message.read.authorsIds(Array(250).fill('a'), areRead)
      const [step] = await explain(query.mock.calls[0][1])
      expect(step.detail).toMatch(/^SEARCH Message .*\(id=\?\)/)
    },
  )

  it('looks for people whom nothing names without reading all messages', async () => {
    const query = vi.spyOn(db, 'executeQuery')
    await db.Contact.delete.allUnneeded([])
    const plan = await explain(query.mock.calls[0][1])
    const scans = plan.flatMap(({ detail }) => (/^SCAN Message/.test(detail) ? detail : []))
    // A scan is accepted over this index, but none over the table itself, and no second one.
    expect(scans).toEqual(['SCAN Message USING INDEX Message_conference_index'])
  })

  it('takes the preview of a chat from its newest message', async () => {
    const lastEvent = { type: LastEventType.Text, data: { text: 'old' } } as const
    const missed = qmail('missed', { type: MessageType.Call, senderId: ANNA, eHtml: undefined })
    await db.Message.create([{ contactId: ANNA, updatedAt: 1, lastEvent }], missed, [to('missed', ME)])
    // There is no chat with this id, and the update must not create one, as the list of chat ids
    // shows.
    await db.Chat.update.messagePreview('nobody', ME)
    await db.Chat.update.messagePreview(ANNA, ME)
    expect(await db.Chat.read.allContactsIds()).toEqual([ANNA])
    // A call from ANNA without a duration counts as missed. The chat takes its time from
    // `savedAt`, which is 2000, not from `createdAt`, which is 1000, and nothing of the old text
    // preview stays.
    expect(await db.Chat.read.single(ANNA)).toEqual({
      contactId: ANNA,
      updatedAt: 2000,
      lastEvent: { type: LastEventType.MissedCall },
    })
  })

  it('shows in the list of chats what comes while it looks for the newest message of one', async () => {
    const add = (id: string, savedAt: number) => {
      const lastEvent = { type: LastEventType.MissedCall } as const
      const message = qmail(id, { type: MessageType.Call, senderId: ANNA, createdAt: savedAt, savedAt })
      return db.Message.create([{ contactId: ANNA, updatedAt: savedAt, lastEvent }], message, [to(id, ME)])
    }
    await add('before', 1)
    // Not awaited on purpose: the next message is stored while this search is under way. If its
    // older result were written last, the chat would fall back to 1.
    const looking = db.Chat.update.messagePreview(ANNA, ME)
    await add('after', 2)
    await looking
    expect((await db.Chat.read.single(ANNA))?.updatedAt).toBe(2)
  })

  it('shows all its rows to the debug views', async () => {
    const empty = { Setting: [], Contact: [], ContactBook: [], ContactBookMember: [], Chat: [], Message: [] }
    const rest = { MessageReceiver: [], File: [], DicomMetadata: [], Jobs: [] }
    expect(await db.getFullDatabaseData()).toEqual({ ...empty, ...rest })
  })
})

/**
 * Stands after the tests that use it, which works because their bodies run once the whole module
 * has been evaluated. False, 0 and empty strings are kept; only undefined is dropped.
 */
const withoutEmpty = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))
