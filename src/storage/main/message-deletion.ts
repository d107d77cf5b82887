import type { FilesApi } from '../files-api'
import type { SQLStatement, SQLValue } from '../sql-connection'
import { FORGET_EVENTS } from './chat'
import { type Content, HeldContents } from './held-contents'
import { readRows, type Sql } from './sql'

/** The members of a JSON array: one statement does for any number of messages. */
const LIST = '(SELECT value FROM json_each(?))'

/** Only the columns that others ask for keep their value. */
const TOMBSTONE = `UPDATE Message SET type = 'Deleted', senderId = NULL, createdAt = '', savedAt = '', draft = 0,
  read = 1, eHtml = NULL, cDuration = NULL, cDeclined = NULL, cHistory = NULL, caStage = NULL, linked = NULL
  WHERE id IN ${LIST}`

/** A copy that came along with another message, or the empty place of a deleted one: nothing without the others. */
const isHeld = (row: string) => `(${row}.type = 'Deleted' OR ${row}.child IS NOT NULL)`

/** Deleted messages, what was held for them, what was held for that, and so on. */
const CHAIN = `WITH RECURSIVE Chain (id) AS (${LIST.slice(1, -1)}
    UNION SELECT linked.id FROM Chain c CROSS JOIN Message m ON m.id = c.id
      CROSS JOIN Message linked ON linked.id = m.linkedId AND ${isHeld('linked')})
  SELECT m.id, m.rowid AS number FROM Chain c CROSS JOIN Message m ON m.id = c.id`

/** Of such a chain all that no other message leads to, be it by way of members of the chain. */
const DELETE_UNNEEDED = `DELETE FROM Message AS gone WHERE (${isHeld('gone')} OR id IN ${LIST}) AND id IN (
  WITH RECURSIVE
    Chain (id) AS MATERIALIZED ${LIST},
    Needed (id) AS (
      SELECT c.id FROM Chain c
        WHERE EXISTS (SELECT 1 FROM Message m WHERE m.linkedId = c.id AND m.id NOT IN (SELECT id FROM Chain))
      UNION SELECT m.linkedId FROM Needed n CROSS JOIN Message m ON m.id = n.id
        WHERE m.linkedId IN (SELECT id FROM Chain))
  SELECT id FROM Chain WHERE id NOT IN (SELECT id FROM Needed))`

const isGone = (column: string) => `NOT EXISTS (SELECT 1 FROM Message m WHERE m.${column} AND m.type <> 'Deleted')`

const FILES = `FROM File WHERE messageId IN ${LIST} AND ${isGone('id = messageId')}`

/** What hangs on messages. A search row bears the number of its message's row. */
const DELETE_REST = [
  `DELETE FROM DicomMetadata WHERE fileId IN (SELECT id ${FILES})`,
  `DELETE ${FILES}`,
  `DELETE FROM MessageReceiver WHERE messageId IN ${LIST} AND ${isGone('id = messageId')}`,
]
const DELETE_TEXTS = `DELETE FROM MessageFts WHERE rowid IN ${LIST} AND ${isGone('rowid = MessageFts.rowid')}`

export function messageDeletion(sql: Sql & { readonly files: FilesApi; readonly hasSearch: boolean }) {
  const readAll = (name: string, statement: string, ...values: SQLValue[]) =>
    readRows(sql, `PrivateSQL.Message.delete.${name}`, statement, values)

  /** Deletes those of these contents that belong to no message any more. */
  const deleteUnusedContents = async (contents: readonly Content[]) => {
    const asked = held.leaveOut(contents)
    if (!asked.length) return
    const list = JSON.stringify(asked.map(({ hash }) => hash))
    const used = await readAll('usedContents', `SELECT DISTINCT hash, dir FROM File WHERE hash IN ${LIST}`, list)
    const free = held.leaveOut(asked) // a message may have claimed some while the database was asked
    const hashes = new Set(free.map(({ hash }) => hash))
    const unused = new Map(free.map(({ hash, dir }) => [`${dir}/${hash}`, { hash, dir }]))
    for (const { hash, dir } of used) {
      hashes.delete(hash)
      unused.delete(`${dir}/${hash}`)
    }
    const byDir = new Map<string, string[]>()
    for (const { hash, dir } of unused.values()) if (!byDir.get(dir)?.push(hash)) byDir.set(dir, [hash])
    const deleted = [...unused.values()].map(({ hash }) => hash)
    await held.whileDeleting([...new Set([...deleted, ...hashes])], () =>
      Promise.all([
        ...Array.from(byDir, ([dir, names]) => dir && sql.files.deleteFile(dir, ...names)),
        ...Array.from(hashes, hash => sql.files.deleteSegments(hash)),
      ]),
    )
  }
  const held = new HeldContents(deleteUnusedContents)

  return {
    deleteUnusedContents,
    /** For a new message, from when its contents are looked for until it is stored. Call the result then. */
    holdContents: (hashes: Iterable<string>) => held.hold(hashes),

    /**
     * Deletes messages with all that belongs to them, at once or not at all. An empty row stays of those that other
     * messages link to, as long as there are such. The files go last: a failing transaction must not leave a message
     * without its content.
     */
    deleteMessages: async (ids: readonly string[]) => {
      const asked = JSON.stringify(ids)
      const rows = await readAll('chain', CHAIN, asked)
      const chain = JSON.stringify(rows.map(({ id }) => id))
      const numbers = JSON.stringify(rows.map(({ number }) => number))
      const contents = await readAll('contents', `SELECT hash, dir FROM File WHERE messageId IN ${LIST}`, chain)
      const statements: SQLStatement[] = [
        { statement: FORGET_EVENTS, values: [asked] },
        { statement: DELETE_UNNEEDED, values: [asked, chain] },
        { statement: TOMBSTONE, values: [asked] },
        ...DELETE_REST.map(statement => ({ statement, values: [chain] })),
        ...(sql.hasSearch ? [{ statement: DELETE_TEXTS, values: [numbers] }] : []),
      ]
      await sql.executeTransaction('[PrivateSQL.Message.delete, ...]', statements)
      await deleteUnusedContents(contents as Content[])
    },
  }
}
