import { readRow, type Sql, write } from './sql'

/** What was marked as read together with many others: the user's other devices are still to hear of it. */
export const readNewsTable = (sql: Sql) => ({
  read: {
    /** The oldest ones; none when nothing is left. They go with `delete`, up to the last of them. */
    next: async (limit: number): Promise<{ ids: string[]; last: number }> => {
      const rows = 'SELECT rowid AS number, id FROM ReadNews ORDER BY rowid LIMIT ?'
      const statement = `SELECT json_group_array(id) AS ids, max(number) AS last FROM (${rows})`
      const row = (await readRow(sql, 'PrivateSQL.ReadNews.read.next', statement, [limit]))!
      return { ids: JSON.parse(row.ids), last: row.last }
    },
  },
  delete: (last: number) => write(sql, 'PrivateSQL.ReadNews.delete', 'DELETE FROM ReadNews WHERE rowid <= ?', [last]),
})
