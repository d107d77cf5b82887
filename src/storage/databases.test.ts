import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { appDebug } from 'src/core/base/debug'
import { LastEventType } from 'src/core/records/message-enums'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { BaseSQL } from './base-sql'
import { Connections } from './connections'
import { TEST_ENGINES } from './engine/test-engines'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { PRIVATE_DB_SCHEMA } from './main-schema'
import { createMemorySettings } from './memory-settings'
import { PUBLIC_DB_SCHEMA, PublicSQL } from './public-sql'
import type { SQLConnection, UpgradeStep } from './sql-connection'
import { openTestDatabase } from './test-database'

/**
 * The primary key matters: inserting an id twice is how the cases below make a write fail.
 */
const NOTES: UpgradeStep[] = [{ toVersion: 1, statements: ['CREATE TABLE Note (id TEXT PRIMARY KEY, text TEXT)'] }]

const addNote = (id: string, text = '') => ({ statement: 'INSERT INTO Note VALUES (?, ?)', values: [id, text] })

const rowsOf = async (db: SQLConnection, statement: string) => (await db.query({ statement })).values

const noteIds = async (db: SQLConnection) => (await rowsOf(db, 'SELECT id FROM Note ORDER BY id')).map(row => row.id)

/**
 * SQLite leaves this number to the application; the upgrade is expected to store the toVersion of
 * its last step in it.
 */
const versionOf = async (db: SQLConnection) => (await rowsOf(db, 'PRAGMA user_version'))[0].user_version

/** What people are told while the test runs. */
function collectNotices() {
  // Returned while still empty; it fills as errors are emitted.
  const notices: string[] = []
  const subscription = {
    type: LocalEventType.Error as const,
    callback: ({ payload }: { payload: { error: { message: string } } }) => void notices.push(payload.error.message),
  }
  LocalEvents.subscribe(subscription)
  // Failed writes are logged as well. The mock keeps them out of the output, and its calls can be
  // examined until the test ends.
  const console = vi.spyOn(globalThis.console, 'error').mockImplementation(() => {})
  onTestFinished(() => {
    LocalEvents.unsubscribe(subscription)
    console.mockRestore()
  })
  return notices
}

it('that the disk is full is told once, though nothing can be written, and without what was to be', async () => {
  // BaseSQL measures its silence with Date.now(), which stands still here until the test moves it.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const notices = collectNotices()
  let isFull = true
  const sql = new BaseSQL({
    ...createMemorySettings('full'),
    // The first value is the id of the note. Only the one named 'small' can be written while the
    // disk is full.
    runSet: async ([{ values }]) => {
      if (isFull && values?.[0] !== 'small') throw new Error('database or disk is full')
    },
  })
  const write = () => expect(sql.executeStatement('note', addNote('The nodule grows'))).rejects.toThrow('full')
  await write()
  // A success ends the silence only if it is at least as large as the write that failed. This id
  // has 5 characters against 16 in the failed one, so the next failure stays untold.
  await sql.executeStatement('note', addNote('small')) // still finds a place
  await write()
  expect(notices).toEqual(['flash.errors.disk_full'])
  // Exactly the length of the pause: silence holds only while the time is below its end, so the
  // next failure is told again.
  vi.advanceTimersByTime(86_400_000)
  await write()
  expect(notices).toHaveLength(2)
  isFull = false
  // With 19 characters in the id against 16, this write is large enough to end the silence. The
  // failure after it is therefore told though no time has passed.
  await sql.executeStatement('note', addNote('There is room again'))
  isFull = true
  await write()
  expect(notices).toHaveLength(3)
  // The log may hold the text of the statement but not its values, which are what people write.
  const logged = JSON.stringify(vi.mocked(console.error).mock.calls)
  expect([logged.includes('INSERT'), logged.includes('nodule')]).toEqual([true, false])
})

describe.each([...TEST_ENGINES, { name: 'without SQLite', start: null }])('the public database $name', ({ start }) => {
  it('stores settings', async () => {
    const engine = await start?.()
    onTestFinished(() => engine?.end())
    const db = engine
      ? await new Connections(engine.sqlite).open({ database: 'public', upgrade: PUBLIC_DB_SCHEMA })
      : createMemorySettings('public')
    const { Setting } = new PublicSQL(db)
    // A setting that was never stored reads as null, one stored as undefined reads as undefined:
    // its JSON is an object without a value.
    expect(await Setting.read.single('Number')).toBeNull()
    await Setting.createUpdate('Number', 4)
    await Setting.createUpdate('Number', 5)
    await Setting.createUpdate('Nothing', undefined)
    expect(await Setting.read.single('Number')).toBe(5)
    expect(await Setting.read.single('Nothing')).toBeUndefined()
    // Writing the number twice leaves one row with the later value.
    expect(await Setting.read.all()).toEqual([
      { id: 'Number', value: '{"value":5}' },
      { id: 'Nothing', value: '{}' },
    ])
  })
})

describe.each(TEST_ENGINES)('databases $name', ({ name, start }) => {
  let engine: Awaited<ReturnType<typeof start>>
  let connections: Connections
  // Counts on through all cases of an engine, so none meets the tables of another unless it passes
  // a name.
  let count = 0

  beforeAll(async () => {
    engine = await start()
    connections = new Connections(engine.sqlite)
  })
  afterAll(() => engine.end())

  const open = (upgrade = NOTES, database = `test-${++count}`) => connections.open({ database, upgrade })

  // The numbers are columns per table. For messages, receivers, files, metadata and jobs they
  // equal the stored members of the maps in adapters/tables: a file has 11 members, 2 of them not
  // stored, which leaves 9. A member added there needs a schema step and a new number here.
  it.each([
    { schema: PRIVATE_DB_SCHEMA.withSearch, version: 23, columns: { Contact: 40, Message: 18, MessageReceiver: 8 } },
    { schema: PRIVATE_DB_SCHEMA.withoutSearch, version: 23, columns: { File: 9, DicomMetadata: 18, MessageFts: 1 } },
    { schema: JOBS_DB_SCHEMA, version: 9, columns: { Job: 16 } },
    { schema: PUBLIC_DB_SCHEMA, version: 1, columns: { Setting: 2 } },
  ])('makes a new database of version $version', async ({ schema, version, columns }) => {
    const db = await open(schema)
    expect(await versionOf(db)).toBe(version)
    const counts = Object.keys(columns).map(async table => [
      table,
      (await rowsOf(db, `PRAGMA table_info(${table})`)).length,
    ])
    expect(Object.fromEntries(await Promise.all(counts))).toEqual(columns)
    // 1 is full auto-vacuum, where freed pages leave the file at each commit.
    expect(await rowsOf(db, 'PRAGMA auto_vacuum')).toEqual([{ auto_vacuum: 1 }])
    // Foreign keys are not enforced, so no deletion cascades to other tables.
    expect(await rowsOf(db, 'PRAGMA foreign_keys')).toEqual([{ foreign_keys: 0 }])
  })

  it('runs only the steps above the stored version', async () => {
    const schema = PRIVATE_DB_SCHEMA.withSearch
    const old = await open(schema.filter(step => step.toVersion <= 9))
    await old.runSet([{ statement: `INSERT INTO Block VALUES ('1')` }], false)
    await old.close()
    // The steps up to 9 are replaced by text that is no SQL, so opening would fail if one of them
    // ran again.
    const db = await open(
      schema.map(step => (step.toVersion <= 9 ? { ...step, statements: ['no statement'] } : step)),
      old.name,
    )
    expect(await versionOf(db)).toBe(23)
    expect(await rowsOf(db, 'SELECT * FROM Block')).toEqual([{ id: '1' }])
    expect(await rowsOf(db, 'PRAGMA table_info(Message)')).toHaveLength(18)
  })

  it.each(PRIVATE_DB_SCHEMA.withoutSearch.map(({ toVersion }) => toVersion).filter(version => version < 15))(
    'carries the lists in the settings of version %i over into their tables',
    async version => {
      const schema = PRIVATE_DB_SCHEMA.withoutSearch
      const old = await open(schema.filter(step => step.toVersion <= version))
      const settings = {
        UserBlocksVersion: 7,
        // Earlier versions named no author, or put them before the id.
        DeletedMessages: { oldest: 1, '2000000000000002_bound': 2 },
        'DeletedMessages-a': {
          time: 3,
          messages: [
            ['new', '2'],
            ['2_taken', '2'],
          ],
        },
        'DeletedMessages-b': { time: 4, messages: [] },
        OutgoingQmails: [
          { id: 'z', content: 'first' },
          { id: 'a', content: 'second' },
        ],
        QmailNotices: { sent: ['1', '2'] },
      }
      // Settings are stored as JSON with the content under the key value, so the lists are wrapped
      // in the same way.
      const rows = Object.entries(settings).map(([id, value]) => [id, JSON.stringify({ value })])
      const insert = (values: (string | null)[]) => ({ statement: 'INSERT INTO Setting VALUES (?, ?)', values })
      // One list is cut off in the middle of its JSON and one is null: neither may stop the
      // upgrade.
      await old.runSet([...rows, ['DeletedMessages-c', '{"value":'], ['DeletedMessages-d', null]].map(insert), true)
      await old.close()

      const db = await open(schema, old.name)
      // The key '2000000000000002_bound' is split into author and id, and 'bound' serves as
      // message id too. In the later form the author stands beside the id, so '2_taken' stays the
      // message id and only the wire id loses its prefix. Sorting by wire id settles the order of
      // the two deleted at 3.
      expect(await rowsOf(db, 'SELECT * FROM DeletedMessage ORDER BY deletedAt, wireId')).toEqual([
        { messageId: 'oldest', wireId: 'oldest', authorId: null, deletedAt: 1 },
        { messageId: 'bound', wireId: 'bound', authorId: '2000000000000002', deletedAt: 2 },
        { messageId: 'new', wireId: 'new', authorId: '2', deletedAt: 3 },
        { messageId: '2_taken', wireId: 'taken', authorId: '2', deletedAt: 3 },
      ])
      // By rowid, 'z' comes before 'a': the messages keep the order of the list and are not sorted
      // by id.
      expect(await rowsOf(db, 'SELECT * FROM OutgoingQmail ORDER BY rowid')).toEqual(
        settings.OutgoingQmails.map(qmail => ({ id: qmail.id, value: JSON.stringify(qmail) })),
      )
      expect(await rowsOf(db, 'SELECT * FROM QmailNotice')).toEqual([{ id: 'sent', value: '["1","2"]' }])
      // The lists are gone from the settings, the empty and the damaged ones included, while an
      // ordinary setting stays.
      expect(await rowsOf(db, 'SELECT * FROM Setting')).toEqual([{ id: 'UserBlocksVersion', value: '{"value":7}' }])
    },
  )

  it('keeps the old version when a step fails', async () => {
    const old = await open()
    await old.runSet([addNote('kept')], false)
    await old.close()
    const good = { toVersion: 2, statements: ['ALTER TABLE Note ADD COLUMN author TEXT'] }
    // The first statement works and the second fails, so the step breaks off halfway.
    const bad = { toVersion: 3, statements: ['CREATE TABLE Half (id TEXT)', 'ALTER TABLE Missing ADD COLUMN a TEXT'] }
    await expect(open([...NOTES, good, bad], old.name)).rejects.toThrow('no such table: Missing')
    const db = await open(NOTES, old.name)
    expect(await versionOf(db)).toBe(1)
    // Step 2 was good, yet its column author is missing as well: the steps of one upgrade are
    // undone together.
    expect(await rowsOf(db, 'SELECT * FROM Note')).toEqual([{ id: 'kept', text: '' }])
    // The name is still held by db, so this also upgrades a database that is already open.
    const upgraded = await open([...NOTES, good], old.name)
    expect(await versionOf(upgraded)).toBe(2)
  })

  it('runs calls in order, and a failing transaction takes nothing else with it', async () => {
    const notices = collectNotices()
    const sql = new BaseSQL(await open())
    const settled: string[] = []
    const follow = (name: string, call: Promise<unknown>) =>
      call.then(
        () => settled.push(name),
        () => settled.push(`${name} failed`),
      )
    // All five calls start without waiting for one another, so their order is up to the
    // connection.
    await Promise.all([
      follow('first', sql.executeTransaction('first', [addNote('a'), addNote('b')])),
      follow('second', sql.executeTransaction('second', [addNote('c'), addNote('a')])),
      follow('single', sql.executeStatement('single', addNote('d'))),
      follow('third', sql.executeTransaction('third', [addNote('e')])),
      expect(sql.executeQuery('query', { statement: 'SELECT * FROM Missing' })).rejects.toThrow('no such table'),
    ])
    expect(settled).toEqual(['first', 'second failed', 'single', 'third'])
    // The second transaction fails at 'a', which exists already, and takes its own 'c' back; 'd',
    // asked for after it, stays.
    expect(await noteIds(sql.db)).toEqual(['a', 'b', 'd', 'e'])
    // One notice for two failures: queries don't pass through write, so theirs reaches only the
    // caller.
    expect(notices).toEqual(['flash.errors.something_went_wrong'])
    // Calls are counted when they start, failed ones included: four writes and one query.
    expect(sql.counter).toBe(5)
  })

  it('gives back values as they were', async () => {
    const db = await open()
    // Texts that look like JSON, SQL or a number must come back unchanged, and the empty one must
    // not become null.
    const values = ['[1, 2]', `O'Neil "; DROP TABLE Note; --`, 'Grüße 👩‍⚕️', '5.0', '']
    // The column has the type TEXT, so SQLite turns the number 1.5 into the text '1.5'.
    await db.runSet(values.map((value, i) => addNote(`${i}`, value)).concat(addNote('number', 1.5 as never)), true)
    await db.runSet([{ statement: 'INSERT INTO Note VALUES (?, ?)', values: [1767225600000, null] }], false)
    expect(await rowsOf(db, 'SELECT * FROM Note ORDER BY rowid')).toEqual([
      ...values.map((text, i) => ({ id: `${i}`, text })),
      { id: 'number', text: '1.5' },
      // Their plugin binds every number as a float: no column of texts may get one.
      { id: name === 'on an iPhone' ? '1767225600000.0' : '1767225600000', text: null },
    ])
  })

  it('keeps what was stored when the disk is full', async () => {
    const db = await open()
    await db.runSet([addNote('kept')], true)
    const [{ page_count: pages }] = await rowsOf(db, 'PRAGMA page_count')
    // Leaves two pages to grow. With pages of 4096 bytes, for example, the large text would need
    // 25.
    await rowsOf(db, `PRAGMA max_page_count = ${pages + 2}`)
    const large = 'x'.repeat(100_000)
    // The small note goes first and would fit alone; it must vanish with the transaction.
    await expect(db.runSet([addNote('small'), addNote('large', large)], true)).rejects.toThrow(/full/)
    await expect(db.runSet([addNote('large', large)], false)).rejects.toThrow(/full/)
    expect(await noteIds(db)).toEqual(['kept'])
    // The same connection has to be usable again as soon as there is room.
    await rowsOf(db, 'PRAGMA max_page_count = 100000')
    await db.runSet([addNote('later', large)], true)
    expect(await noteIds(db)).toEqual(['kept', 'later'])
  })

  it('does what was asked before closing, and refuses the rest', async () => {
    const db = await open()
    const writes = [addNote('a'), addNote('b')].map(statement => db.runSet([statement], true))
    // close gives up its hold before it waits for anything, so the write below is refused though
    // the earlier ones may still be running.
    const closing = db.close()
    await expect(db.runSet([addNote('c')], true)).rejects.toThrow('is closed')
    // The second close finds nothing held and does nothing.
    await Promise.all([...writes, closing, db.close()])
    expect(await noteIds(await open(NOTES, db.name))).toEqual(['a', 'b'])
  })

  it('serves the same user while an older session still ends', async () => {
    const older = await open()
    await older.runSet([addNote('a')], true)
    // open raises the number of holders to 2 before delete lowers it to 1, so the database is not
    // deleted.
    const [newer] = await Promise.all([open(NOTES, older.name), older.delete()])
    await newer.runSet([addNote('b')], true)
    expect(await noteIds(newer)).toEqual(['a', 'b'])

    // Now the other way round: the last holder lets go first, so the file is deleted and the one
    // opened after it is empty.
    const [, fresh] = await Promise.all([newer.delete(), open(NOTES, older.name)])
    await fresh.runSet([addNote('c')], true)
    expect(await noteIds(fresh)).toEqual(['c'])
    await fresh.close()
    // This session let go long ago, so the count is not lowered again. As fresh has closed, nobody
    // holds the database, and the deletion goes through.
    await older.delete()
    expect(await noteIds(await open(NOTES, older.name))).toEqual([])
  })

  it('names a setting that is damaged and reads the others', async () => {
    const sql = new PublicSQL(await open(PUBLIC_DB_SCHEMA))
    await sql.Setting.createUpdate('Good', [1])
    // JSON that breaks off, JSON that is null instead of an object, and no text at all.
    for (const text of ['{"value":', 'null', null]) {
      const statement = 'INSERT OR REPLACE INTO Setting VALUES (?, ?)'
      await sql.executeStatement('damage', { statement, values: ['Bad', text] })
      await expect(sql.Setting.read.single('Bad')).rejects.toThrow('The stored setting Bad cannot be read')
    }
    expect(await sql.Setting.read.single('Good')).toEqual([1])
    // Reading all gives the raw rows here, so the damaged one is among them.
    expect(await sql.Setting.read.all()).toHaveLength(2)
    await sql.Setting.createUpdate('Bad', 'mended')
    expect(await sql.Setting.read.single('Bad')).toBe('mended')
  })

  it('reads everything around a damaged value', async () => {
    const { db } = await openTestDatabase(engine.sqlite, '1')
    const damaged = vi.spyOn(console, 'error').mockImplementation(() => {})
    onTestFinished(() => damaged.mockRestore())
    await db.Setting.createUpdate('Good', 1)
    const lastEvent = { type: LastEventType.Text as const, data: { text: 'Hello' } }
    for (const contactId of ['good', 'bad']) await db.Chat.createUpdate({ contactId, updatedAt: 1, lastEvent })
    // Written past the tables, which would store valid JSON.
    await db.executeTransaction('damage', [
      { statement: `INSERT INTO Setting VALUES ('Bad', '{"value"')` },
      { statement: `UPDATE Chat SET lastEvent = '{' WHERE contactId = 'bad'` },
    ])
    const settings = await db.Setting.read.all()
    expect([settings.get('Good'), settings.get('Bad')]).toEqual([1, undefined])
    expect(await db.Chat.read.single('good')).toEqual({ contactId: 'good', updatedAt: 1, lastEvent })
    // The chat itself is kept and loses only the member that cannot be read.
    expect(await db.Chat.read.single('bad')).toEqual({ contactId: 'bad', updatedAt: 1 })
    // Once for the setting and once for the chat.
    expect(damaged).toHaveBeenCalledTimes(2)
  })

  it('tells the debug views of each call while they collect', async () => {
    collectNotices()
    const sql = new BaseSQL(await open())
    // Nobody collects yet, but the call is counted, so the ids below begin with 2.
    await sql.executeStatement('unseen', addNote('a'))
    const records: { id: string; isQuery: boolean; name: string }[] = []
    appDebug.SQLStatements = record => void records.push(record)
    onTestFinished(() => {
      delete appDebug.SQLStatements
    })
    await sql.executeTransaction('write', [addNote('b')])
    await sql.executeStatement('twice', addNote('b')).catch(() => {})
    await sql.executeQuery('read', { statement: 'SELECT 1' })
    const { dbName } = sql
    // The write named 'twice' repeats the id 'b' and fails, so it has a record of its start and
    // none of its end.
    expect(records.map(({ id, isQuery, name }) => [id, isQuery, name])).toEqual([
      [`${dbName}-2⏩`, false, 'write'],
      [`${dbName}-2✅`, false, 'write'],
      [`${dbName}-3⏩`, false, 'twice'],
      [`${dbName}-4➡️`, true, 'read'],
      [`${dbName}-4🟢`, true, 'read'],
    ])
  })
})
