import { DICOM_ZIP_MIME, ThumbKind } from 'src/core/media/file-types'
import { Adapters } from '../adapters'
import type { FileRecord } from '../records'
import type { SQLValue } from '../sql-connection'
import { readByKeys, readRow, readRows, type Sql, write } from './sql'

const { File } = Adapters.SQLite

/** Of a message that the same person wrote, or of the very same one. */
const SAME_AUTHOR = `(messageId = ? OR EXISTS (SELECT 1 FROM Message m JOIN Message o
  ON m.child IS NULL AND o.child IS NULL AND m.senderId IS o.senderId WHERE m.id = File.messageId AND o.id = ?))`

/** An archive of one image has the name of that image. */
const IS_ARCHIVE = `type = '${DICOM_ZIP_MIME}'`
/** Of a second row, whose table is named. */
export const isSameKind = (row: string) => `(${row}.${IS_ARCHIVE}) = (File.${IS_ARCHIVE})`

/**
 * What a person has shown to hold, or has got; the user holds everything. What others quote of them counts for nobody. Where
 * the user's own file has no preview, one that somebody sends back with it would stand in everybody's messages.
 */
const HELD_BY = `EXISTS (SELECT 1 FROM Message m WHERE m.id = File.messageId AND m.child IS NULL AND (
  ? IS NULL OR m.senderId = ? OR m.senderId IS NULL AND thumb = ${ThumbKind.Thumb} AND EXISTS (
    SELECT 1 FROM MessageReceiver r WHERE r.messageId = m.id AND r.contactId = ? AND r.deliverTime IS NOT NULL)))`

const OWN = `EXISTS (SELECT 1 FROM Message m WHERE m.id = File.messageId AND m.child IS NULL AND m.senderId IS NULL)`

const JOINED = 'SELECT * FROM File LEFT JOIN DicomMetadata ON fileId = id'

export function fileTable(sql: Sql) {
  const readFirst = async (name: string, condition: string, ...values: SQLValue[]): Promise<FileRecord | null> => {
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
        (
          await readRow(
            sql,
            'PrivateSQL.File.read.dirByHash',
            "SELECT dir FROM File WHERE hash = ? ORDER BY dir = '' LIMIT 1",
            [hash],
          )
        )?.dir ?? null,
      byHash: (hash: string) => readFirst('read.byHash', 'hash = ?', hash),
      /** Where the user's own messages have it. An archive of the same images can have another size. */
      ownDir: async ({ hash, size }: Pick<FileRecord, 'hash' | 'size'>): Promise<string | null> =>
        (await readFirst('read.ownDir', `hash = ? AND size = ? AND dir <> '' AND ${OWN}`, hash, size))?.dir ?? null,
      ofMessage: (messageId: string, hash: string) =>
        readFirst('read.ofMessage', 'messageId = ? AND hash = ?', messageId, hash),
      /** For a new message of this person; null stands for the user. */
      heldBy: (senderId: string | null, hash: string) =>
        readFirst('read.heldBy', `hash = ? AND dir <> '' AND ${HELD_BY}`, hash, senderId, senderId, senderId),
      /** Messages of other people have it too. */
      hasOtherAuthors: async ({ messageId, hash }: FileRecord): Promise<boolean> =>
        !!(await readFirst('read.hasOtherAuthors', `hash = ? AND NOT ${SAME_AUTHOR}`, hash, messageId, messageId)),
      /** Of all messages that have it there. */
      byPlace: async ({ dir, hash }: Pick<FileRecord, 'dir' | 'hash'>): Promise<FileRecord[]> =>
        (await readRows(sql, 'PrivateSQL.File.read.byPlace', `${JOINED} WHERE hash = ? AND dir = ?`, [hash, dir])).map(
          File.rowToObject,
        ),
      isInDir: async (hash: string, dir: string): Promise<boolean> =>
        !!(await readFirst('read.isInDir', 'hash = ? AND dir = ?', hash, dir)),
      /** Which of these contents messages have in this directory. */
      hashesInDir: async (dir: string, hashes: readonly string[]): Promise<Set<string>> => {
        const statement = 'SELECT hash FROM File WHERE hash IN (SELECT value FROM json_each(?)) AND dir = ?'
        const rows = await readRows(sql, 'PrivateSQL.File.read.hashesInDir', statement, [JSON.stringify(hashes), dir])
        return new Set(rows.map(({ hash }) => hash))
      },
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
    },
    update: {
      /** For all messages of the same author that wait for this content. */
      dir: ({ messageId, hash, type }: FileRecord, dir: string) =>
        write(
          sql,
          'PrivateSQL.File.update.dir',
          `UPDATE File SET dir = ? WHERE hash = ? AND dir = '' AND (${IS_ARCHIVE}) = ? AND ${SAME_AUTHOR}`,
          [dir, hash, type === DICOM_ZIP_MIME ? 1 : 0, messageId, messageId],
        ),
      previewIsHere: ({ hash }: FileRecord, dir: string) =>
        write(
          sql,
          'PrivateSQL.File.update.previewIsHere',
          `UPDATE File SET thumb = ${ThumbKind.Thumb} WHERE hash = ? AND dir = ? AND thumb = ${ThumbKind.Awaited}`,
          [hash, dir],
        ),
      /** Of what lies there, whatever was announced. */
      size: ({ hash, size }: FileRecord, dir: string) =>
        write(sql, 'PrivateSQL.File.update.size', 'UPDATE File SET size = ? WHERE hash = ? AND dir = ?', [
          size,
          hash,
          dir,
        ]),
    },
  }
}
