import type { SQLRow, SQLStatement, SQLValue, UpgradeStep } from '../sql-connection'
import type { OpenOptions, SQLitePlugin } from './plugin'

/** What the engine needs of a SQLite library. Everything runs at once and to its end, so calls never mix. */
export interface SQLiteDriver {
  open(database: string, passphrase?: string): DriverDatabase
  delete(database: string): void
  /** Whether opening failed because the content is no database, or one of another passphrase. */
  isUnreadable(error: unknown): boolean
}

interface DriverDatabase {
  prepare(statement: string): DriverStatement
  /** The number of rows changed since it was opened. */
  totalChanges(): number
  close(): void
}

interface DriverStatement {
  run(values: SQLValue[]): SQLRow[]
  finalize(): void
}

const MAX_PREPARED = 300

class OpenDatabase {
  private readonly prepared = new Map<string, DriverStatement>()

  constructor(
    readonly db: DriverDatabase,
    readonly passphrase?: string,
  ) {}

  run({ statement, values = [] }: SQLStatement): SQLRow[] {
    let prepared = this.prepared.get(statement)
    if (!prepared) {
      if (this.prepared.size >= MAX_PREPARED) this.finalize()
      this.prepared.set(statement, (prepared = this.db.prepare(statement)))
    }
    return prepared.run(values)
  }

  transaction(begin: 'BEGIN' | 'BEGIN IMMEDIATE', work: () => void) {
    this.run({ statement: begin })
    try {
      work()
      this.run({ statement: 'COMMIT' })
    } catch (error) {
      try {
        this.run({ statement: 'ROLLBACK' })
      } catch {
        // SQLite has rolled back by itself, as it does when the disk is full
      }
      throw error
    }
  }

  /** All steps in one transaction: a failing one leaves the database at the version that it had. */
  upgrade(upgrade: UpgradeStep[]) {
    const [{ user_version: version }] = this.run({ statement: 'PRAGMA user_version' })
    const steps = upgrade.filter(step => step.toVersion > version)
    if (!steps.length) return
    // Not "immediate", which would write the first page before the first step can choose the kind of auto_vacuum.
    this.transaction('BEGIN', () => {
      for (const { toVersion, statements } of steps)
        for (const statement of [...statements, `PRAGMA user_version = ${toVersion}`]) this.run({ statement })
    })
  }

  close() {
    this.finalize()
    this.db.close()
  }

  private finalize() {
    for (const statement of this.prepared.values()) statement.finalize()
    this.prepared.clear()
  }
}

export function createEngine(driver: SQLiteDriver): SQLitePlugin {
  const databases = new Map<string, OpenDatabase>()

  const opened = (name: string) => {
    const database = databases.get(name)
    if (!database) throw new Error(`Database ${name} is not open`)
    return database
  }

  const close = (name: string) => {
    const database = databases.get(name)
    databases.delete(name)
    database?.close()
  }

  const open = ({ database: name, upgrade, passphrase }: OpenOptions) => {
    const known = databases.get(name)
    // A page that was reloaded finds its databases still open.
    if (known && known.passphrase === passphrase) return known.upgrade(upgrade)
    close(name)
    const database = new OpenDatabase(driver.open(name, passphrase), passphrase)
    try {
      database.run({ statement: 'PRAGMA foreign_keys = OFF' }) // contacts may name companies that are not stored here
      database.upgrade(upgrade)
    } catch (error) {
      database.close()
      throw error
    }
    databases.set(name, database)
  }

  return {
    open: async options => {
      try {
        open(options)
      } catch (error) {
        if (!driver.isUnreadable(error)) throw error
        if (!options.renewUnreadable) throw new Error(`Database ${options.database} cannot be read`, { cause: error })
        driver.delete(options.database)
        open(options)
      }
    },
    executeSet: async ({ database: name, set, transaction }) => {
      const database = opened(name)
      const before = database.db.totalChanges()
      const all = () => set.forEach(statement => database.run(statement))
      if (transaction) database.transaction('BEGIN IMMEDIATE', all)
      else all()
      return { changes: { changes: database.db.totalChanges() - before } }
    },
    query: async ({ database, ...statement }) => ({ values: opened(database).run(statement) }),
    close: async ({ database }) => close(database),
    deleteDatabase: async ({ database }) => {
      close(database)
      driver.delete(database)
    },
  }
}
