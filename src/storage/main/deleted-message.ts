import type { SQLStatement } from '../sql-connection'
import { readRow, readRows, type Sql, write } from './sql'

/** A message that the user has deleted: its id here, the one that all devices know it by, and who has written it. */
export type DeletedMessage = { messageId: string; wireId: string; authorId: string }

/** What waits for being sent of a message goes with it: nobody may find the one without the other. */
export const markDeleted = (messages: readonly DeletedMessage[], deletedAt: number): SQLStatement[] => {
  const list = JSON.stringify(messages)
  const forget = (table: string) => ({
    statement: `DELETE FROM ${table} WHERE id IN (SELECT json_extract(value, '$.messageId') FROM json_each(?))`,
    values: [list],
  })
  return [
    {
      statement: `INSERT INTO DeletedMessage SELECT json_extract(value, '$.messageId'), json_extract(value, '$.wireId'),
        json_extract(value, '$.authorId'), ? FROM json_each(?)`,
      values: [deletedAt, list],
    },
    forget('OutgoingQmail'),
    forget('QmailNotice'),
  ]
}

export const deletedMessageTable = (sql: Sql) => ({
  create: async (marks: SQLStatement[]) => {
    await sql.executeTransaction('PrivateSQL.DeletedMessage.create', marks)
  },
  read: {
    /** Without an author: of anybody. The oldest marks name none, and hold for everybody. */
    exists: async (wireId: string, authorId: string | null = null): Promise<boolean> => {
      const statement = `SELECT 1 FROM DeletedMessage
        WHERE wireId = ? AND (? IS NULL OR authorId IS NULL OR authorId = ?) LIMIT 1`
      return !!(await readRow(sql, 'PrivateSQL.DeletedMessage.read.exists', statement, [wireId, authorId, authorId]))
    },
    authorId: async (wireId: string, messageId: string): Promise<string | null> => {
      const statement = 'SELECT authorId FROM DeletedMessage WHERE wireId = ? AND messageId = ? LIMIT 1'
      const row = await readRow(sql, 'PrivateSQL.DeletedMessage.read.authorId', statement, [wireId, messageId])
      return row?.authorId ?? null
    },
    /** Messages that are still there. */
    unfinished: async (ownId: string): Promise<string[]> => {
      const statement = `SELECT DISTINCT m.id FROM DeletedMessage d CROSS JOIN Message m ON m.id = d.messageId
        WHERE m.type <> 'Deleted' AND +m.child IS NULL AND ifnull(m.senderId, ?) = d.authorId`
      return (await readRows(sql, 'PrivateSQL.DeletedMessage.read.unfinished', statement, [ownId])).map(({ id }) => id)
    },
  },
  delete: (wireId: string, authorId: string) =>
    write(sql, 'PrivateSQL.DeletedMessage.delete', 'DELETE FROM DeletedMessage WHERE wireId = ? AND authorId = ?', [
      wireId,
      authorId,
    ]),
})
