import type { SQLRow, SQLStatement, UpgradeStep } from '../sql-connection'

type Named = { database: string }

export type OpenOptions = Named & {
  upgrade: UpgradeStep[]
  /** 64 hexadecimal digits. A database opened without one is stored in clear. */
  passphrase?: string
  /** Replaces a database that cannot be read (made with another passphrase, or no database) by a new one. */
  renewUnreadable?: boolean
}

/**
 * SQLite as each platform offers it: a worker in the browser, the shell on the desktop, the native plugin on phones.
 * Calls run one after another in the order in which they were made; a set run as a transaction is one of them.
 */
export interface SQLitePlugin {
  /** Opens or creates the database and brings it to the last version of the upgrade list, or leaves it as it was. */
  open(options: OpenOptions): Promise<void>
  executeSet(options: Named & { set: SQLStatement[]; transaction: boolean }): Promise<{ changes: { changes: number } }>
  query(options: Named & SQLStatement): Promise<{ values: SQLRow[] }>
  close(options: Named): Promise<void>
  /** Closes the database if it is open, and deletes it if it is there. */
  deleteDatabase(options: Named): Promise<void>
}

const SQLITE_OPERATIONS = ['open', 'executeSet', 'query', 'close', 'deleteDatabase'] as const

/** One call of the plugin as a message, for a worker or a bridge in between. */
export type SQLiteCall = { operation: (typeof SQLITE_OPERATIONS)[number]; argument: unknown }

export function callSQLite(plugin: SQLitePlugin, { operation, argument }: SQLiteCall): Promise<unknown> {
  if (!SQLITE_OPERATIONS.includes(operation)) return Promise.reject(new Error(`Unknown SQLite operation ${operation}`))
  return plugin[operation](argument as never)
}

/** The plugin interface over anything that carries a call to the place where the databases are. */
export function remoteSQLite(call: (call: SQLiteCall) => Promise<unknown>): SQLitePlugin {
  return Object.fromEntries(
    SQLITE_OPERATIONS.map(operation => [operation, (argument: unknown) => call({ operation, argument })]),
  ) as unknown as SQLitePlugin
}
