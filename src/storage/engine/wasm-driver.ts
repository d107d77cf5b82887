import sqlite3InitModule, { type Database } from '@sqlite.org/sqlite-wasm'
import type { SQLRow } from '../sql-connection'
import type { SQLiteDriver } from './engine'

/** SQLite in memory. A closed database stays until it is deleted, as a file would. */
export async function createWasmDriver(): Promise<SQLiteDriver> {
  const quiet = () => {}
  // Otherwise every failing statement is printed as well as thrown.
  Object.assign(globalThis, { sqlite3ApiConfig: { warn: quiet } })
  const sqlite3 = await (sqlite3InitModule as (options: object) => ReturnType<typeof sqlite3InitModule>)({
    printErr: quiet,
  })
  const files = new Map<string, Database>()
  return {
    open(name) {
      const db = files.get(name) ?? new sqlite3.oo1.DB(':memory:', 'c')
      files.set(name, db)
      return {
        prepare(text) {
          const statement = db.prepare(text)
          return {
            run(values) {
              try {
                if (values.length) statement.bind(values.map(value => value ?? null))
                const rows: SQLRow[] = []
                // Asked for whole rows, sqlite-wasm would decode each column's name again in each of them.
                let names: string[] | undefined
                while (statement.step()) {
                  const row: SQLRow = {}
                  const cells = statement.get([])
                  names ??= statement.getColumnNames()
                  for (let i = 0; i < cells.length; i++) row[names[i]] = cells[i]
                  rows.push(row)
                }
                return rows
              } finally {
                statement.reset(true)
              }
            },
            finalize: () => statement.finalize(),
          }
        },
        totalChanges: () => db.changes(true),
        close: quiet,
      }
    },
    delete(name) {
      files.get(name)?.close()
      files.delete(name)
    },
    isUnreadable: () => false,
  }
}
