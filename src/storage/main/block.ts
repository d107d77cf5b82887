/*
 * Keeps a set of ids in the Block table. Adding one twice or deleting an absent one changes
 * nothing, and reads answer with a boolean or plain ids.
 */
import { readRow, readRows, type Sql, write } from './sql'

export const blockTable = (sql: Sql) => ({
  createUpdate: (id: string) =>
    write(sql, 'PrivateSQL.Block.createUpdate', 'INSERT OR IGNORE INTO Block VALUES (?)', [id]),
  read: {
    exist: async (id: string): Promise<boolean> =>
      !!(await readRow(sql, 'PrivateSQL.Block.read.single', 'SELECT id FROM Block WHERE id = ?', [id])),
    all: async (): Promise<string[]> =>
      (await readRows(sql, 'Block.query.all', 'SELECT id FROM Block')).map(row => row.id),
  },
  delete: (id: string) => write(sql, 'PrivateSQL.Block.delete', 'DELETE FROM Block WHERE id = ?', [id]),
})
