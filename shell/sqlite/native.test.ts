/*
 * Tests the SQLite engine on real files, in a new temporary directory for each test. `start`
 * creates engines and notes them, so that the hook can end them before the directory goes. `store`
 * and `readAll` work through the engine, while many checks read the files themselves. A crash
 * needs `killWhileWriting`, which runs the engine in another process, since a kill would otherwise
 * take the tests along.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { OpenOptions, SQLitePlugin } from 'src/storage/engine/plugin'
import { createNativeEngine } from './index'

const database = 'notes'
/**
 * The schema at version 1; a test of upgrades appends a step to version 2.
 */
const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Note (id INTEGER PRIMARY KEY, text TEXT)'] }]
/** Writes without an end, so that whoever kills the process does it in the middle. */
const ENDLESS = `INSERT INTO Note (text) WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n)
  SELECT hex(randomblob(2000)) FROM n`

let directory: string
let engines: ReturnType<typeof createNativeEngine>[]

beforeEach(() => {
  directory = mkdtempSync(join(tmpdir(), 'native-'))
  engines = []
})
afterEach(async () => {
  // An engine that its test has already ended may be ended again: its promise has resolved by
  // then.
  await Promise.all(engines.map(engine => engine.end()))
  rmSync(directory, { recursive: true })
})

const start = () => {
  const engine = createNativeEngine({ directory })
  engines.push(engine)
  return engine
}

const store = (engine: SQLitePlugin, text: string) =>
  engine.executeSet({
    database,
    set: [{ statement: 'INSERT INTO Note (text) VALUES (?)', values: [text] }],
    transaction: true,
  })

const readAll = async (engine: SQLitePlugin) =>
  (await engine.query({ database, statement: 'SELECT text FROM Note' })).values.map(row => row.text)

const readVersion = async (engine: SQLitePlugin) =>
  (await engine.query({ database, statement: 'PRAGMA user_version' })).values[0].user_version

/** Runs the calls in a process of its own and kills it once megabytes of the endless write are on the disk. */
async function killWhileWriting(options: OpenOptions, endless: boolean) {
  // Values are pasted in as source text, so paths, options and SQL go through `JSON.stringify` to
  // stay valid literals. The relative import resolves against the working directory, which has to
  // be the root of the project.
  const script = `
    import { createEngine } from 'src/storage/engine/engine'
    import { createNativeDriver } from './shell/sqlite/native-driver'
    const engine = createEngine(createNativeDriver(${JSON.stringify(directory)}))
    await engine.open(${JSON.stringify(options)})
    if (${endless})
      await engine.executeSet({ database: '${database}', set: [{ statement: ${JSON.stringify(ENDLESS)} }], transaction: true })`
  const args = ['--import', 'tsx', '--input-type=module', '--eval', script]
  const child = spawn(process.execPath, args, { stdio: ['ignore', 'ignore', 'inherit'] })
  const exited = new Promise(resolve => child.once('exit', (code, signal) => resolve(signal ?? code)))
  // Until a transaction is committed its pages are only in the log, which counts as 0 bytes before
  // it exists.
  const written = () => statSync(join(directory, `${database}.db-wal`), { throwIfNoEntry: false })?.size ?? 0
  // Also stops when the child ends by itself, or a failed script would leave the test waiting.
  while (child.exitCode === null && written() < 5_000_000) await new Promise(resolve => setTimeout(resolve, 20))
  child.kill('SIGKILL')
  // A child that ended by itself gives its exit code here instead, so the test fails rather than
  // pass without a kill.
  expect(await exited).toBe('SIGKILL')
}

it('keeps everything stored before when the process is killed within a transaction', async () => {
  const before = start()
  await before.open({ database, upgrade })
  await store(before, 'kept')
  await before.end()
  await killWhileWriting({ database, upgrade }, true)
  const after = start()
  await after.open({ database, upgrade })
  // The log has no commit for the endless insert, so none of its rows may appear.
  expect(await readAll(after)).toEqual(['kept'])
  await store(after, 'later')
  expect(await readAll(after)).toEqual(['kept', 'later'])
  expect((await after.query({ database, statement: 'PRAGMA integrity_check' })).values).toEqual([
    { integrity_check: 'ok' },
  ])
})

it('repeats an upgrade in which the process was killed', async () => {
  const before = start()
  await before.open({ database, upgrade })
  await store(before, 'kept')
  await before.end()
  const next = { toVersion: 2, statements: ['ALTER TABLE Note ADD COLUMN author TEXT'] }
  // The endless insert follows the new column, so the kill comes when the column has been added
  // but the step isn't finished.
  const step = { ...next, statements: [...next.statements, ENDLESS] }
  // Opening alone never ends here, because the upgrade contains the endless insert.
  await killWhileWriting({ database, upgrade: [...upgrade, step] }, false)
  const after = start()
  await after.open({ database, upgrade })
  expect(await readVersion(after)).toBe(1)
  // Had the killed attempt left its column behind, adding `author` again would fail as a
  // duplicate.
  await after.open({ database, upgrade: [...upgrade, next] })
  expect(await readVersion(after)).toBe(2)
  expect(await readAll(after)).toEqual(['kept'])
})

it('takes no room for opening and reading, which a full disk would not give', async () => {
  const sizeOnDisk = () => readdirSync(directory).reduce((sum, file) => sum + statSync(join(directory, file)).size, 0)
  const before = start()
  await before.open({ database, upgrade })
  await store(before, 'kept')
  await before.end()
  const size = sizeOnDisk()
  const after = start()
  await after.open({ database, upgrade })
  expect(await readAll(after)).toEqual(['kept'])
  // Measured while the engine is still open, so a log with anything in it would count too.
  expect(sizeOnDisk()).toBe(size)
})

it('leaves a file alone that is no database', async () => {
  const path = join(directory, `${database}.db`)
  // 19 characters 500 times make 9,500 bytes, well beyond the 100 bytes of an SQLite header.
  const content = 'no database at all '.repeat(500)
  writeFileSync(path, content)
  const engine = start()
  await expect(engine.open({ database, upgrade })).rejects.toThrow(`Database ${database} cannot be read`)
  expect(readFileSync(path, 'utf8')).toBe(content)
  // The failure concerns one file; the same engine must still open others.
  await engine.open({ database: 'other', upgrade })
})

it('opens a database only with its passphrase, and replaces it only when told to', async () => {
  // 64 lower-case hex digits, the only form of passphrase the driver accepts.
  const passphrase = 'ab'.repeat(32)
  const other = 'cd'.repeat(32)
  const first = start()
  await first.open({ database, upgrade, passphrase })
  await store(first, 'secret text')
  await first.end()
  // As latin1 each byte is one character, so text is found anywhere in a binary file. A plain
  // database would begin with "SQLite format".
  expect(readFileSync(join(directory, `${database}.db`), 'latin1')).not.toMatch(/SQLite format|secret text/)

  const second = start()
  await expect(second.open({ database, upgrade, passphrase: other })).rejects.toThrow('cannot be read')
  await expect(second.open({ database, upgrade })).rejects.toThrow('cannot be read')
  // With the right passphrase the file is readable, so permission to renew it must change nothing;
  // with the other one below, an empty database takes its place.
  await second.open({ database, upgrade, passphrase, renewUnreadable: true })
  expect(await readAll(second)).toEqual(['secret text'])
  await second.open({ database, upgrade, passphrase: other, renewUnreadable: true })
  expect(await readAll(second)).toEqual([])
})

it('finishes every write before it ends, and says so afterwards', async () => {
  const engine = createNativeEngine({ directory })
  // Nothing is awaited: opening, 50 writes and the end are asked for in this order, and the end
  // must wait for all before it.
  void engine.open({ database, upgrade })
  const writes = Array.from({ length: 50 }, (_, i) => store(engine, `${i}`))
  await Promise.all([engine.end(), ...writes])
  await expect(store(engine, 'too late')).rejects.toThrow('The databases have stopped')
  const next = start()
  await next.open({ database, upgrade })
  expect(await readAll(next)).toHaveLength(50)
})

// The name becomes part of a file's path, where a separator would lead to another directory.
it.each(['../notes', 'a/b'])('refuses the name %j', async name => {
  await expect(start().open({ database: name, upgrade })).rejects.toThrow(/not allowed/)
})

it('what was deleted is gone from the file', async () => {
  const engine = start()
  await engine.open({ database, upgrade })
  // The row to delete lies between two that stay, so its page remains in use and the text has to
  // be overwritten there.
  for (const text of ['a', 'The nodule grows', 'b']) await store(engine, text)
  const statement = "DELETE FROM Note WHERE text LIKE 'The%'"
  await engine.executeSet({ database, set: [{ statement }], transaction: true })
  // Before closing, the deletion may be only in the log and not yet in the database file.
  await engine.close({ database })
  expect(readFileSync(join(directory, `${database}.db`), 'latin1').includes('nodule')).toBe(false)
})

it('a long log ends while nobody writes, and all of it is in the database', async () => {
  const engine = start()
  await engine.open({ database, upgrade })
  const sizeOfLog = () => statSync(join(directory, `${database}.db-wal`)).size
  // 5 characters a million times are 5 MB: above the driver's `LONG_LOG` of 4,000,000 bytes, but
  // far fewer than `MAX_LOG_PAGES`. So only the timer that runs after a pause in writing can empty
  // this log.
  await store(engine, 'long '.repeat(1_000_000))
  expect(sizeOfLog()).toBeGreaterThan(5_000_000)
  // The driver waits `PAUSE_MS`, one second, after the last write; its checkpoint then cuts the
  // log to 0 bytes but leaves the file, so `statSync` still finds it.
  await expect.poll(sizeOfLog, { timeout: 10_000 }).toBe(0)
  expect(readFileSync(join(directory, `${database}.db`), 'latin1')).toContain('long long')
})
