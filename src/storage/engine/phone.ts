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

  const connect = async ({ database, upgrade, passphrase }: OpenOptions) => {
    // Known from before a reload of the page.
    await native.closeConnection({ database, readonly: false }).catch(ignore)
    await native.addUpgradeStatement({
      database,
      // The plugin stores the version after the step's own transaction: without this a step could run twice.
      upgrade: upgrade.map(({ toVersion, statements }) => ({
        toVersion,
        statements: [...statements, `PRAGMA user_version = ${toVersion}`],
      })),
    })
    await native.createConnection({
      database,
      version: upgrade[upgrade.length - 1].toVersion,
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
    executeSet: ({ database, set, transaction }) =>
      inOrder(async () => {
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
      }),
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
        await native.deleteDatabase({ database, readonly: false })
        await native.closeConnection({ database, readonly: false })
      }),
  }
}
