/*
 * Runs the phone wrapper on a simulated plugin for both systems, with files in a temporary
 * directory, and checks what is left after a full disk, a refused commit, a changed passphrase or
 * an unreadable file. Notes are written and read back through the wrapper itself, so its queue and
 * its error handling take part. The last test uses a plugin that rejects every call.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite'
import { describe, expect, it, onTestFinished } from 'vitest'
import { createPhonePlugin } from '../../../shell/sqlite/test-phone-plugin'
import { createPhoneSQLite } from './phone'

const database = 'prod-service'
const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Note (text TEXT)'] }]

describe.each(['android', 'ios'] as const)('the databases of a phone with %s', system => {
  function start() {
    const directory = mkdtempSync(join(tmpdir(), 'phone-'))
    const phone = createPhonePlugin({ system, directory })
    onTestFinished(() => {
      phone.end()
      rmSync(directory, { recursive: true })
    })
    const sqlite = createPhoneSQLite(phone.plugin, phone.deleteFile)
    return {
      ...phone,
      sqlite,
      write: (...notes: string[]) =>
        sqlite.executeSet({
          database,
          set: notes.map(note => ({ statement: 'INSERT INTO Note VALUES (?)', values: [note] })),
          transaction: true,
        }),
      read: async () =>
        (await sqlite.query({ database, statement: 'SELECT text FROM Note' })).values.map(({ text }) => text),
    }
  }

  it('stay whole when there is no room for what an update does to them', async () => {
    const phone = start()
    await phone.sqlite.open({ database, upgrade })
    const notes = Array.from({ length: 100 }, (_, i) => `${i} ${'x'.repeat(1000)}`)
    await phone.write(...notes)
    phone.setFull(true)
    // Adding a column rewrites no rows, but the copy needs new pages for about 100 kB of notes, so
    // the upgrade fails after its first statement has already run.
    const statements = ['ALTER TABLE Note ADD COLUMN author TEXT', 'CREATE TABLE Copy AS SELECT * FROM Note']
    const next = [...upgrade, { toVersion: 2, statements }]
    await expect(phone.sqlite.open({ database, upgrade: next })).rejects.toThrow(/full/)
    phone.setFull(false)
    // Starts from version 1 again. Had the failed attempt left its column behind, adding it a
    // second time would be an error.
    await phone.sqlite.open({ database, upgrade: next })
    expect(await phone.read()).toEqual(notes)
  })

  it('take in nothing of a transaction that fails at its very end', async () => {
    const phone = start()
    // Deferred, so that the insert itself succeeds and the missing author is noticed only at the
    // commit.
    const author = 'author TEXT REFERENCES Author DEFERRABLE INITIALLY DEFERRED'
    const statements = ['CREATE TABLE Author (name TEXT PRIMARY KEY)', `ALTER TABLE Note ADD COLUMN ${author}`]
    await phone.sqlite.open({ database, upgrade: [...upgrade, { toVersion: 2, statements }] })
    await phone.sqlite.query({ database, statement: 'PRAGMA foreign_keys = ON' })
    const add = (values: (string | null)[]) =>
      phone.sqlite.executeSet({
        database,
        set: [{ statement: 'INSERT INTO Note VALUES (?, ?)', values }],
        transaction: true,
      })
    await expect(add(['lost', 'nobody'])).rejects.toThrow('FOREIGN KEY')
    // A null refers to no author and passes. Were the failed transaction still open, this one
    // could not start cleanly, or "lost" might be committed along with it.
    await add(['kept', null])
    expect(await phone.read()).toEqual(['kept'])
  })

  it.each([
    { title: 'are opened again with the passphrase that is stored', next: 'one', kept: ['secret'], stored: 1 },
    { title: 'are made anew for another passphrase', next: 'two', kept: [], stored: 2 },
  ])('$title', async ({ next, kept, stored }) => {
    const phone = start()
    await phone.sqlite.open({ database, upgrade, passphrase: 'one', renewUnreadable: true })
    await phone.write('secret')
    // The same passphrase passes the wrapper's check and is not stored again, hence 1. With "two"
    // it is stored a second time, the file made with "one" no longer opens, and renewUnreadable
    // lets an empty database replace it.
    await phone.sqlite.open({ database, upgrade, passphrase: next, renewUnreadable: true })
    expect(await phone.read()).toEqual(kept)
    expect(phone.calls.filter(name => name === 'setEncryptionSecret')).toHaveLength(stored)
  })

  it('are deleted also where nobody can read them', async () => {
    const phone = start()
    await phone.sqlite.open({ database, upgrade })
    const { url } = await phone.plugin.getUrl({ database, readonly: false })
    const path = url!.replace('file://', '')
    await phone.sqlite.close({ database })
    // Overwrites the header too, so the file is no SQLite database any more. The plugin's own
    // deletion, which opens the database first, then fails, and the wrapper has to remove the file
    // by its path.
    writeFileSync(path, 'The nodule grows. '.repeat(1000))
    await phone.sqlite.deleteDatabase({ database })
    expect(existsSync(path)).toBe(false)
    // The name must be usable again: the new file starts at version 0, so the upgrade creates an
    // empty Note table.
    await phone.sqlite.open({ database, upgrade })
    expect(await phone.read()).toEqual([])
  })
})

it('deletes no database because the keychain refuses', async () => {
  // Any method asked for rejects with its own name in the message. A failed check counts as
  // "passphrase not held", and the clearing that follows rejects as well, which ends the opening
  // before a connection is tried.
  const native = new Proxy({} as CapacitorSQLitePlugin, {
    get: (_, name: string) => () => Promise.reject(new Error(`${name}: keychain is locked`)),
  })
  const deleted: string[] = []
  const sqlite = createPhoneSQLite(native, async path => void deleted.push(path))
  // Renewal is allowed here on purpose: even then an error from the keychain must not count as an
  // unreadable database.
  await expect(sqlite.open({ database, upgrade, passphrase: 'one', renewUnreadable: true })).rejects.toThrow('locked')
  expect(deleted).toEqual([])
})
