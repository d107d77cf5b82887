import { readJson } from '../read-json'
import { readRows, type Sql } from './sql'

/** What waits for something, such as the network, each thing in a row of its own: none has to write down the others again. */
export const waitingTable = (sql: Sql, table: 'OutgoingQmail' | 'QmailNotice' | 'BridgeSending') => ({
  createDelete: async (added: Iterable<readonly [id: string, value: unknown]>, goneIds: Iterable<string> = []) => {
    const create = `INSERT INTO ${table} VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET value = excluded.value`
    await sql.executeTransaction(`PrivateSQL.${table}.createDelete`, [
      ...Array.from(added, ([id, value]) => ({ statement: create, values: [id, JSON.stringify(value)] })),
      ...Array.from(goneIds, id => ({ statement: `DELETE FROM ${table} WHERE id = ?`, values: [id] })),
    ])
  },
  read: {
    /** The oldest first. */
    all: async (): Promise<Map<string, any>> => {
      const rows = await readRows(sql, `PrivateSQL.${table}.read.all`, `SELECT * FROM ${table} ORDER BY rowid`)
      return new Map(
        rows.flatMap(({ id, value }) => {
          const read = readJson(value)
          return read ? [[id, read]] : []
        }),
      )
    },
  },
})
