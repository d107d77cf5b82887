/*
 * Keeps settings as rows of JSON text, written one by one and read back together as a map.
 */
import { readJson } from '../read-json'
import { readRows, type Sql, write } from './sql'

export const settingTable = (sql: Sql) => ({
  createUpdate: (key: string, value: unknown) => {
    const statement = 'INSERT INTO Setting VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET value = excluded.value'
    // Wrapped, since JSON.stringify(undefined) gives no text, while { value: undefined } gives
    // '{}'.
    return write(sql, 'PrivateSQL.Setting.createUpdate', statement, [key, JSON.stringify({ value })])
  },
  read: {
    all: async (): Promise<Map<string, any>> => {
      const rows = await readRows(sql, 'PrivateSQL.Setting.read.all', 'SELECT * FROM Setting')
      return new Map(rows.map(({ id, value }) => [id, readJson(value)?.value]))
    },
  },
})
