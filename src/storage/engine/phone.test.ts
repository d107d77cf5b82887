import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite'
import { expect, it } from 'vitest'
import { createPhoneSQLite } from './phone'

const database = 'prod-service'
const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Setting (id TEXT)'] }]

/** The native plugin as far as its source tells how it behaves; `file` is the passphrase of the stored database. */
function fakeNative({ stored = '', file = '' } = {}) {
  const calls: [name: string, options: any][] = []
  const deleted: string[] = []
  const results: Record<string, (options: any) => unknown> = {
    checkEncryptionSecret({ passphrase }) {
      if (!stored) throw new Error('no passphrase stored')
      return { result: stored === passphrase }
    },
    clearEncryptionSecret: () => (stored = ''),
    setEncryptionSecret({ passphrase }) {
      stored = passphrase
      if (file && file !== stored) throw new Error(`State for: ${database} not correct`)
    },
    open() {
      if (file && file !== stored) throw new Error('file is not a database')
      file = stored
    },
    isDatabaseEncrypted() {
      if (file !== stored) throw new Error('Database unknown')
      return { result: true }
    },
    getUrl: () => ({ url: `file:///databases/${database}SQLite.db` }),
    executeSet({ set }) {
      if (set.some(({ statement }: { statement: string }) => statement === 'fails')) throw new Error('failed')
      return { changes: { changes: set.length } }
    },
    query: () => ({ values: [{ ios_columns: ['id'] }, { id: 'a' }] }),
  }
  const native = new Proxy({} as CapacitorSQLitePlugin, {
    get:
      (_, name: string) =>
      async (options: unknown): Promise<unknown> => {
        calls.push([name, options])
        return results[name]?.(options)
      },
  })
  const deleteFile = async (path: string) => {
    deleted.push(path)
    file = ''
  }
  const names = () => calls.map(([name]) => name)
  return { sqlite: createPhoneSQLite(native, deleteFile), calls, names, deleted, stored: () => stored }
}

it.each([
  { title: 'keeps the stored passphrase when it is the same', stored: 'one', file: 'one', replaced: 0, deleted: 0 },
  { title: 'stores the passphrase on a new device', stored: '', file: '', replaced: 1, deleted: 0 },
  { title: 'makes the database anew for another passphrase', stored: 'old', file: 'old', replaced: 1, deleted: 1 },
])('$title', async ({ stored, file, replaced, deleted }) => {
  const phone = fakeNative({ stored, file })
  await phone.sqlite.open({ database, upgrade, passphrase: 'one', renewUnreadable: true })
  expect(phone.names().filter(name => name === 'setEncryptionSecret')).toHaveLength(replaced)
  expect(phone.deleted).toHaveLength(deleted)
  expect(phone.stored()).toBe('one')
})

it('deletes no database because the keychain refuses', async () => {
  const native = new Proxy({} as CapacitorSQLitePlugin, {
    get: (_, name: string) => () => Promise.reject(new Error(`${name}: keychain is locked`)),
  })
  const deleted: string[] = []
  const sqlite = createPhoneSQLite(native, async path => void deleted.push(path))
  await expect(sqlite.open({ database, upgrade, passphrase: 'one', renewUnreadable: true })).rejects.toThrow('locked')
  expect(deleted).toEqual([])
})

it('stores the version within the step that reaches it', async () => {
  const phone = fakeNative()
  await phone.sqlite.open({ database, upgrade })
  const [, options] = phone.calls.find(([name]) => name === 'addUpgradeStatement')!
  expect(options.upgrade[0].statements).toEqual(['CREATE TABLE Setting (id TEXT)', 'PRAGMA user_version = 1'])
})

it('runs calls one after another and rolls a failed transaction back', async () => {
  const phone = fakeNative()
  const { sqlite } = phone
  const set = (statement: string, transaction: boolean) =>
    sqlite.executeSet({ database, set: [{ statement }], transaction })
  const failing = set('fails', true)
  const following = set('works', false)
  await expect(failing).rejects.toThrow('failed')
  expect(await following).toEqual({ changes: { changes: 1 } })
  expect(phone.names()).toEqual(['executeSet', 'rollbackTransaction', 'executeSet'])
  expect(phone.calls[2][1].set).toEqual([{ statement: 'works', values: [] }])
  expect(await sqlite.query({ database, statement: 'SELECT id FROM Setting' })).toEqual({ values: [{ id: 'a' }] })
})
