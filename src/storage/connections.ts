import type { OpenOptions, SQLitePlugin } from './engine/plugin'
import type { SQLConnection } from './sql-connection'

/**
 * The open databases of this app. One that is opened twice (a user who signs in again while the old session still
 * ends) is closed or deleted only by the last who lets it go.
 */
export class Connections {
  private readonly holders = new Map<string, number>()

  constructor(private readonly sqlite: SQLitePlugin) {}

  /** One that nobody has open, and that need not be readable. */
  delete(database: string): Promise<void> {
    return this.sqlite.deleteDatabase({ database })
  }

  async open(options: OpenOptions): Promise<SQLConnection> {
    const { sqlite, holders } = this
    const { database } = options
    holders.set(database, (holders.get(database) ?? 0) + 1)
    let held = true
    /** Whether nobody holds the database any longer. */
    const release = () => {
      if (held) holders.set(database, holders.get(database)! - 1)
      held = false
      return !holders.get(database)
    }
    const whileHeld = async <T>(call: () => Promise<T>) => {
      if (!held) throw new Error(`Database ${database} is closed`)
      return call()
    }
    try {
      await sqlite.open(options)
    } catch (error) {
      if (release()) await sqlite.close({ database }).catch(() => {}) // left open by an older holder
      throw error
    }
    return {
      name: database,
      runSet: (set, transaction) => whileHeld(() => sqlite.executeSet({ database, set, transaction })),
      query: statement => whileHeld(() => sqlite.query({ database, ...statement })),
      close: async () => {
        if (held && release()) await sqlite.close({ database })
      },
      delete: async () => {
        if (release()) await sqlite.deleteDatabase({ database })
      },
    }
  }
}
