import { Adapters } from '../adapters'
import type { FileRecord } from '../records'
import { readByKeys, readRow, readRows, type Sql, write } from './sql'

const { File } = Adapters.SQLite

const JOINED = 'SELECT * FROM File LEFT JOIN DicomMetadata ON fileId = id'

export function fileTable(sql: Sql) {
  const readFirst = async (name: string, condition: string, ...values: string[]): Promise<FileRecord | null> => {
    const row = await readRow(sql, `PrivateSQL.File.${name}`, `${JOINED} WHERE ${condition} LIMIT 1`, values)
    return row ? File.rowToObject(row) : null
  }

  return {
    read: {
      single: (id: string) => readFirst('read.single', 'id = ?', id),
      byMessageId: async (messageId: string): Promise<FileRecord[]> =>
        (
          await readRows(sql, 'PrivateSQL.File.read.byMessageId', `${JOINED} WHERE messageId = ? ORDER BY File.rowid`, [
            messageId,
          ])
        ).map(File.rowToObject),
      dirByHash: async (hash: string): Promise<string | null> =>
        (await readRow(sql, 'PrivateSQL.File.read.dirByHash', 'SELECT dir FROM File WHERE hash = ? LIMIT 1', [hash]))
          ?.dir ?? null,
      byHash: (hash: string) => readFirst('read.byHash', 'hash = ?', hash),
      ofMessage: (messageId: string, hash: string) =>
        readFirst('read.ofMessage', 'messageId = ? AND hash = ?', messageId, hash),
      /** Which of these ids files of other messages have. */
      takenIds: async (ids: readonly string[], messageId: string): Promise<Set<string>> => {
        const rows = await readByKeys(
          sql,
          'PrivateSQL.File.read.takenIds',
          ids,
          places => `SELECT id, messageId FROM File WHERE id IN (${places})`,
        )
        return new Set(rows.flatMap(row => (row.messageId === messageId ? [] : row.id)))
      },
      messagesIdsByHash: async (hash: string): Promise<string[]> => {
        const rows = await readRows(
          sql,
          'PrivateSQL.File.read.messagesIdsByHash',
          'SELECT messageId FROM File WHERE hash = ?',
          [hash],
        )
        return rows.map(row => row.messageId)
      },
    },
    update: {
      dirByHash: (hash: string, dir: string) =>
        write(sql, 'PrivateSQL.File.update.dirByHash', 'UPDATE File SET dir = ? WHERE hash = ?', [dir, hash]),
    },
  }
}
