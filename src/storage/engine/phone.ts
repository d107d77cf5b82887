import { CapacitorSQLite, type CapacitorSQLitePlugin } from '@capacitor-community/sqlite'
import { Filesystem } from '@capacitor/filesystem'
import type { SQLRow } from '../sql-connection'
import type { OpenOptions, SQLitePlugin } from './plugin'

const ignore = () => undefined

/** The native plugin of the phone apps, with its peculiarities kept in here. */
export function createPhoneSQLite(
  native: CapacitorSQLitePlugin = CapacitorSQLite,
  deleteFile = (path: string) => Filesystem.deleteFile({ path }),
): SQLitePlugin {
  let last: Promise<unknown> = Promise.resolve()
  const inOrder = <T>(call: () => Promise<T>): Promise<T> => {
    const result = last.then(call)
    last = result.catch(ignore)
    return result
  }

  const holdsPassphrase = (passphrase: string) =>
    native.checkEncryptionSecret({ passphrase }).then(
      ({ result }) => !!result,
      () => false,
    )

  /** The plugin keeps one passphrase for the device. Checking it closes all databases: only done at start-up. */
  const setPassphrase = async (passphrase: string) => {
    if (await holdsPassphrase(passphrase)) return
    await native.clearEncryptionSecret()
    try {
      await native.setEncryptionSecret({ passphrase })
    } catch (error) {
      // It fails after storing the passphrase when it finds a database made with another one. If it did not store it
      // (the keychain is locked), no database may be judged by it.
      if (!(await holdsPassphrase(passphrase))) throw error
    }
  }

  const executeSet: SQLitePlugin['executeSet'] = async ({ database, set, transaction }) => {
    if (!set.length) return { changes: { changes: 0 } }
    try {
      const { changes } = await native.executeSet({
        database,
        set: set.map(({ statement, values = [] }) => ({ statement, values })),
        transaction,
        readonly: false,
        returnMode: 'no',
      })
      return { changes: { changes: changes?.changes ?? 0 } }
    } catch (error) {
      // On iOS a transaction whose commit failed is still open, and would take in what comes next.
      if (transaction) await native.rollbackTransaction({ database }).catch(ignore)
      throw error
    }
  }

  /**
   * All steps in one transaction: a failing one leaves the database at the version that it had. The plugin's own upgrades
   * refuse or drop deletions, and where room is short Android puts half a copy in the place of the database.
   */
  const runUpgrade = async ({ database, upgrade }: OpenOptions) => {
    const { version = 0 } = await native.getVersion({ database, readonly: false })
    const steps = upgrade.filter(({ toVersion }) => toVersion > version)
    if (!version) {
      // Too late once a transaction has begun. Android has made a table of its own by now, hence the second one.
      const statements = 'PRAGMA auto_vacuum = FULL;\nVACUUM;'
      await native.execute({ database, statements, transaction: false, readonly: false })
    }
    const set = steps.flatMap(({ toVersion, statements }) => [...statements, `PRAGMA user_version = ${toVersion}`])
    await executeSet({ database, set: set.map(statement => ({ statement })), transaction: true })
  }

  const connect = async (options: OpenOptions) => {
    const { database, passphrase } = options
    // Known from before a reload of the page.
    await native.closeConnection({ database, readonly: false }).catch(ignore)
    await native.createConnection({
      database,
      version: 1, // only read beside upgrades of the plugin's own
      encrypted: passphrase !== undefined,
      mode: passphrase === undefined ? 'no-encryption' : 'secret',
      readonly: false,
    })
    await native.open({ database, readonly: false })
    await native.execute({ database, statements: 'PRAGMA foreign_keys = OFF;', transaction: false, readonly: false })
    // What is deleted can't be read in the file either. It answers a row, which only queries may.
    await native
      .query({ database, statement: 'PRAGMA secure_delete = ON', values: [], readonly: false })
      .catch(error => console.error('Deleted rows may still be read in the file', error)) // no reason not to open it
    await runUpgrade(options)
  }

  /** Whether the file is there but opens with no passphrase that the plugin knows, or is not encrypted at all. */
  const isUnreadable = (database: string) =>
    native.isDatabaseEncrypted({ database }).then(
      ({ result }) => !result,
      error => /unknown/i.test(String(error?.message ?? error)),
    )

  return {
    open: options =>
      inOrder(async () => {
        const { database, passphrase, renewUnreadable } = options
        if (passphrase !== undefined) await setPassphrase(passphrase)
        try {
          await connect(options)
        } catch (error) {
          if (!renewUnreadable || !(await isUnreadable(database))) throw error
          // The plugin opens a database before it deletes it, which is what fails here.
          const { url } = await native.getUrl({ database, readonly: false })
          await deleteFile(url!)
          await connect(options)
        }
      }),
    executeSet: options => inOrder(() => executeSet(options)),
    query: ({ database, statement, values = [] }) =>
      inOrder(async () => {
        const rows: SQLRow[] = (await native.query({ database, statement, values, readonly: false })).values ?? []
        return { values: rows[0]?.ios_columns ? rows.slice(1) : rows } // iOS lists the columns first
      }),
    close: ({ database }) => inOrder(() => native.closeConnection({ database, readonly: false })),
    deleteDatabase: ({ database }) =>
      inOrder(async () => {
        // It deletes only what it has a connection to.
        const connection = { database, version: 1, encrypted: false, mode: 'no-encryption', readonly: false }
        await native.createConnection(connection).catch(ignore)
        await native.deleteDatabase({ database, readonly: false }).catch(async () => {
          // It opens a database before it deletes it: one that nobody can read would stay for ever.
          const { url } = await native.getUrl({ database, readonly: false })
          await deleteFile(url!)
          for (const ending of ['-journal', '-wal']) await deleteFile(url! + ending).catch(ignore)
        })
        await native.closeConnection({ database, readonly: false })
      }),
  }
}
