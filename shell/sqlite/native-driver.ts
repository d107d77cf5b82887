import { mkdirSync, rmSync, statSync } from 'node:fs'
import Database from 'better-sqlite3-multiple-ciphers'
import { joinPath } from 'src/core/addresses/path-part'
import type { SQLiteDriver } from 'src/storage/engine/engine'

const HEX_KEY = /^[0-9a-f]{64}$/

const PAUSE_MS = 1000
const LONG_LOG = 4_000_000
/** So many pages at the latest: somebody may write without a pause. */
const MAX_LOG_PAGES = 25_000

/** SQLite on files of one directory. */
export function createNativeDriver(directory: string): SQLiteDriver {
  mkdirSync(directory, { recursive: true })
  const fileOf = (name: string) => joinPath(directory, `${name}.db`)
  return {
    open(name, passphrase) {
      if (passphrase !== undefined && !HEX_KEY.test(passphrase)) throw new Error('Passphrase not allowed')
      const db = new Database(fileOf(name))
      try {
        if (passphrase !== undefined) {
          db.pragma(`cipher = 'sqlcipher'`)
          db.pragma('legacy = 4')
          db.pragma(`key = '${passphrase}'`)
        }
        // Nobody else has this file open. Without the file by which processes would share it, it opens on a full disk too.
        db.pragma('locking_mode = EXCLUSIVE')
        // Too late once the journal mode is written; and on an old file it would write, which a full disk refuses.
        if (!db.pragma('page_count', { simple: true })) db.pragma('auto_vacuum = FULL')
        db.pragma('journal_mode = WAL')
        db.pragma('secure_delete = ON') // a deleted message can't be read in the file either
        db.pragma('synchronous = FULL') // what was reported as stored outlives a power cut
        db.pragma(`wal_autocheckpoint = ${MAX_LOG_PAGES}`)
      } catch (error) {
        db.close()
        throw error
      }
      const totalChanges = db.prepare('SELECT total_changes()').pluck()
      /** From the log, where it is safe, into the database: nobody waits until all is written a second time. */
      const takeOver = () => {
        try {
          if ((statSync(`${fileOf(name)}-wal`, { throwIfNoEntry: false })?.size ?? 0) > LONG_LOG)
            db.pragma('wal_checkpoint(TRUNCATE)')
        } catch (error) {
          console.error('The log of the database stays', error) // a full disk: until the next time
        }
      }
      const pause = setTimeout(takeOver, PAUSE_MS).unref()
      return {
        prepare(text) {
          const statement = db.prepare(text)
          return {
            run(values) {
              // A plain number is bound as a float, which a text column would keep as "5.0".
              const bound = values.map(value =>
                Number.isSafeInteger(value) ? BigInt(value as number) : (value ?? null),
              )
              if (statement.reader) return statement.all(...bound) as Record<string, unknown>[]
              statement.run(...bound)
              pause.refresh()
              return []
            },
            finalize() {},
          }
        },
        totalChanges: () => totalChanges.get() as number,
        close: () => {
          clearTimeout(pause)
          db.close()
        },
      }
    },
    delete(name) {
      for (const ending of ['', '-wal', '-shm', '-journal']) rmSync(fileOf(name) + ending, { force: true })
    },
    isUnreadable: error => /^SQLITE_(NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? ''),
  }
}
