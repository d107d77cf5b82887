import { readJson } from '../read-json'
import type { SQLStatement } from '../sql-connection'
import { readRows, type Sql, write } from './sql'

export const upsertSetting = (key: string, value: unknown): SQLStatement => ({
  statement: 'INSERT INTO Setting VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET value = excluded.value',
  values: [key, JSON.stringify({ value })],
})

export const settingTable = (sql: Sql) => ({
  createUpdate: async (key: string, value: unknown) => {
    await sql.executeStatement('PrivateSQL.Setting.createUpdate', upsertSetting(key, value))
  },
  delete: (keys: readonly string[]) =>
    write(sql, 'PrivateSQL.Setting.delete', 'DELETE FROM Setting WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(keys),
    ]),
  read: {
    all: async (): Promise<Map<string, any>> => {
      const rows = await readRows(sql, 'PrivateSQL.Setting.read.all', 'SELECT * FROM Setting')
      return new Map(rows.map(({ id, value }) => [id, readJson(value)?.value]))
    },
  },
})
