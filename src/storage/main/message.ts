import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { Adapters } from '../adapters'
import { insertRow } from '../adapters/columns'
import type { FilesApi } from '../files-api'
import { getMessagePage, type PageRequest } from '../message-page'
import type {
  ChatFilters,
  ChatRecord,
  FileRecord,
  MessageReceiverRecord,
  MessageRecord,
  Period,
  TextName,
} from '../records'
import { getSearchText } from '../search-text'
import type { SQLStatement, SQLValue } from '../sql-connection'
import { CHATS_IDS, upsertChat } from './chat'
import { type fileTable, isSameKind } from './file'
import { messageDeletion } from './message-deletion'
import { readByKeys, readRows, type Sql, write } from './sql'
import { IS_UNREAD, UNREAD_INDEX } from './unread'

const Tables = Adapters.SQLite

/** How a note to oneself would look if somebody else had sent it. */
export type MessageTwin = { message: MessageRecord; files: readonly FileRecord[] }

const REINDEX_PAGE = 100

/** Over the years there may be 100,000 unread ones. So many rows are looked through at once: others have a turn in between. */
const READ_PART = 20_000
const MARK_PART = 50_000
const UNREAD_TABLE = `Message AS m ${UNREAD_INDEX}`
const UNREAD = `${UNREAD_TABLE} WHERE ${IS_UNREAD}`

/** The partner's messages, and the user's own that went to the partner. */
const OF_CHAT = `(m.senderId = ? OR
  +m.senderId IS NULL AND m.id IN (SELECT messageId FROM MessageReceiver WHERE contactId = ?))`

/** There are few requests, while one sender may have written thousands of messages. */
const IS_REQUEST = 'type = ? AND +senderId = ? AND caStage = ?'

const HAS_RECEIVER = 'EXISTS (SELECT 1 FROM MessageReceiver r WHERE r.messageId = m.id AND r.contactId = ?)'

/** The search row bears the number of its message's row: neither writing nor deleting it has to look for it. */
const indexText = (id: string, text: string): SQLStatement => ({
  statement: `INSERT OR REPLACE INTO MessageFts (rowid, id, text)
    SELECT rowid, id, ? FROM Message WHERE id = ? AND type = 'Editor'`,
  values: [text, id],
})

/** All devices of a user note the same call: where one of them has missed it, another one may have taken it. */
const DELETE_MISSED = "DELETE FROM Message WHERE id = ? AND type = 'Call' AND cDuration IS NULL"

const updateRead = (id: string, read: boolean): SQLStatement => ({
  statement: 'UPDATE Message SET read = ? WHERE id = ?',
  values: [read ? 1 : 0, id],
})

/** A content that its author has brought already: it may not have been here when the message was announced. */
const locateFile = ({ id, hash }: FileRecord, senderId: string | undefined): SQLStatement => ({
  statement: `UPDATE File SET dir = ifnull((SELECT f.dir FROM File f JOIN Message m ON m.id = f.messageId
    WHERE f.hash = ? AND f.dir <> '' AND ${isSameKind('f')} AND m.child IS NULL AND m.senderId IS ? LIMIT 1), '')
    WHERE id = ? AND dir = ''`,
  values: [hash, senderId ?? null, id],
})

type Database = Sql & { readonly files: FilesApi; readonly hasSearch: boolean; emptyLog(): Promise<void> }

export function messageTable(sql: Database, File: ReturnType<typeof fileTable>) {
  const readAll = (name: string, statement: string, ...values: SQLValue[]) =>
    readRows(sql, `PrivateSQL.Message.${name}`, statement, values)

  const readOne = async (name: string, statement: string, ...values: SQLValue[]) =>
    (await readAll(name, `${statement} LIMIT 1`, ...values))[0]

  const readMessage = async (name: string, condition: string, ...values: SQLValue[]): Promise<MessageRecord | null> => {
    const row = await readOne(name, `SELECT * FROM Message WHERE ${condition}`, ...values)
    return row ? Tables.Message.rowToObject(row) : null
  }

  const listUnreadParts = async (size: number): Promise<[first: number, last: number][]> => {
    const edges = `SELECT min(m.rowid) AS first, max(m.rowid) AS last FROM ${UNREAD}`
    const { first, last } = await readOne('read.unreadEdges', edges)
    const count = first === null ? 0 : Math.ceil((last + 1 - first) / size)
    return Array.from({ length: count }, (_, i) => {
      const start = first + i * size
      return [start, Math.min(last, start + size - 1)]
    })
  }

  /** As one text: a row for each would take longer than finding them. */
  const readUnreadIds = async (name: string, condition: string, ...values: SQLValue[]): Promise<string[]> => {
    const ids = `SELECT id FROM ${UNREAD} AND ${condition} ORDER BY m.rowid`
    return JSON.parse((await readOne(name, `SELECT json_group_array(id) AS ids FROM (${ids})`, ...values)).ids)
  }

  const readPage = async (name: string, request: PageRequest): Promise<MessageRecord[]> => {
    const phrase = sql.hasSearch ? request.phrase : ''
    const { statement, values } = getMessagePage({ ...request, phrase })
    return (await readAll(name, statement, ...(values ?? []))).map(Tables.Message.rowToObject)
  }

  const { deleteMessages, deleteUnusedContents, holdContents } = messageDeletion(sql)

  const deleteRows = (id: string): SQLStatement[] =>
    [
      'DELETE FROM DicomMetadata WHERE fileId IN (SELECT id FROM File WHERE messageId = ?)',
      'DELETE FROM File WHERE messageId = ?',
      'DELETE FROM MessageReceiver WHERE messageId = ?',
      ...(sql.hasSearch ? ['DELETE FROM MessageFts WHERE rowid = (SELECT rowid FROM Message WHERE id = ?)'] : []),
      'DELETE FROM Message WHERE id = ?',
    ].map(statement => ({ statement, values: [id] }))

  const insertMessage = (
    message: MessageRecord,
    receivers: readonly MessageReceiverRecord[],
    files: readonly FileRecord[],
  ): SQLStatement[] => {
    const { id, type, eHtml, cDuration, child } = message
    // A deleted message that arrives again stays deleted, with all that belonged to it.
    const unless = { query: `SELECT 1 FROM Message WHERE id = ? AND type = 'Deleted'`, value: id }
    const insert = (table: string, row: Record<string, SQLValue>) => insertRow(table, row, { orIgnore: true, unless })
    return [
      ...(type === MessageType.Call && cDuration && !child ? [{ statement: DELETE_MISSED, values: [id] }] : []),
      insert('Message', Tables.Message.objectToRow(message)),
      ...receivers.map(receiver => insert('MessageReceiver', Tables.MessageReceiver.objectToRow(receiver))),
      ...files.map(file => insert('File', Tables.File.objectToRow(file))),
      ...(message.child ? [] : files.filter(({ dir }) => !dir).map(file => locateFile(file, message.senderId))),
      ...files.flatMap(({ id: fileId, dicomMetadata }) =>
        dicomMetadata ? insert('DicomMetadata', Tables.DicomMetadata.objectToRow(fileId, dicomMetadata)) : [],
      ),
      ...(sql.hasSearch && type === MessageType.Editor && eHtml
        ? [indexText(id, getSearchText(eHtml, files.map(file => file.name).join(' | ')))]
        : []),
    ]
  }

  const update = (name: string, assignments: string, id: string) =>
    write(sql, `PrivateSQL.Message.update.${name}`, `UPDATE Message SET ${assignments} WHERE id = ?`, [id])

  return {
    /**
     * Stores a message with everything that belongs to it, or nothing. What is there already stays as it is; only a missed
     * call gives way to the talk, and a copy that another message brought along as its linked one when `replacesQuotation`
     * is set.
     */
    create: async (
      chats: readonly ChatRecord[],
      message: MessageRecord,
      receivers: readonly MessageReceiverRecord[],
      files: readonly FileRecord[] = [],
      replacesQuotation = false,
      twin: MessageTwin | null = null,
    ) => {
      const { id } = message
      const replaced = replacesQuotation ? await File.read.byMessageId(id) : []
      await sql.executeTransaction('[Message, ...]', [
        ...(replacesQuotation ? deleteRows(id) : []),
        ...chats.map(upsertChat),
        ...insertMessage(message, receivers, files),
        ...(twin ? insertMessage(twin.message, [], twin.files) : []),
      ])
      await deleteUnusedContents(replaced)
    },

    reindex: {
      /** Makes the search index anew, a few messages at a time. */
      fts: async () => {
        if (!sql.hasSearch) return
        await write(sql, 'PrivateSQL.Message.reindex.clear', 'DELETE FROM MessageFts', [])
        let count = 0
        let last: SQLValue[] = [Number.MAX_SAFE_INTEGER, Number.MAX_SAFE_INTEGER, 0]
        for (;;) {
          // Goes on behind the last message rather than at an offset: messages may arrive meanwhile.
          const page = await readAll(
            'read.qmailsPage',
            `SELECT rowid AS number, id, createdAt, eHtml,
              (SELECT group_concat(name, ' | ') FROM File WHERE messageId = m.id) AS names
            FROM Message m WHERE type = 'Editor' AND createdAt <= ? AND (createdAt < ? OR rowid > ?)
            ORDER BY createdAt DESC, rowid LIMIT ${REINDEX_PAGE}`,
            ...last,
          )
          if (!page.length) return sql.emptyLog()
          count += page.length
          const { createdAt, number } = page[page.length - 1]
          last = [createdAt, createdAt, number]
          await sql.executeTransaction(
            `T Migrate FTS (${count})`,
            page.map(({ id, eHtml, names }) => indexText(id, getSearchText(eHtml ?? '', names ?? ''))),
          )
        }
      },
    },

    read: {
      comRequest: (senderId: string) =>
        readMessage('read.comRequest', IS_REQUEST, MessageType.ComAccess, senderId, ComAccessStage.New),
      single: (id: string) => readMessage('read.single', 'id = ?', id),
      singleSender: async (id: string): Promise<string | null> =>
        (await readOne('read.singleSender', 'SELECT senderId FROM Message WHERE id = ?', id))?.senderId ?? null,
      countByChatId: async (chatId: string, ownId: string): Promise<number> => {
        const count = `SELECT count(*) AS count FROM Message m WHERE +m.type <> 'Deleted' AND +m.child IS NULL AND`
        const row =
          chatId === ownId
            ? await readOne('read.count', `${count} (m.senderId IS NULL OR ${HAS_RECEIVER})`, ownId)
            : await readOne(
                'read.countByChatId',
                `${count} ${OF_CHAT} AND (m.senderId IS NULL OR ${HAS_RECEIVER})`,
                chatId,
                chatId,
                ownId,
              )
        return row?.count ?? 0
      },
      lastByChatId: async (chatId: string, ownId: string): Promise<MessageRecord | null> =>
        (await readPage('read.chatPage', { chatId, ownId, limit: 1, offset: 0 }))[0] ?? null,
      /** The newest first. The user's own ones may be shared with other receivers. */
      idsByChat: async (chatId: string): Promise<{ id: string; isShared: boolean }[]> => {
        const count = '(SELECT count(contactId) FROM MessageReceiver WHERE messageId = m.id)'
        const statement = `SELECT m.id, m.senderId IS NULL AND ${count} > 1 AS isShared
          FROM Message m WHERE +m.child IS NULL AND ${OF_CHAT} ORDER BY m.rowid DESC`
        const rows = await readAll('read.idsByChatId', statement, chatId, chatId)
        return rows.map(({ id, isShared }) => ({ id, isShared: !!isShared }))
      },
      chatsIds: async (ids: readonly string[]): Promise<string[]> =>
        (await readAll('read.chatsIds', CHATS_IDS, JSON.stringify(ids))).flatMap(({ id }) => id ?? []),
      unreadIdsByChatId: (chatId: string) => readUnreadIds('read.unreadIdsByChatId', OF_CHAT, chatId, chatId),
      countUnreadByChatId: async (chatId: string): Promise<number> =>
        (await readOne('read.unreadBySenderId', `SELECT count(*) AS count FROM ${UNREAD} AND senderId = ?`, chatId))
          ?.count ?? 0,
      hasComRequestByChatId: async (chatId: string): Promise<boolean> =>
        !!(await readOne(
          'read.unresolvedRequestBySenderId',
          `SELECT id FROM Message WHERE ${IS_REQUEST}`,
          MessageType.ComAccess,
          chatId,
          ComAccessStage.New,
        )),
      /** Only of those who have written something unread. Without `sendersIds`, of everybody. */
      unreadCounts: async (sendersIds?: readonly string[]): Promise<Map<string, number>> => {
        const count = (condition: string) =>
          `SELECT senderId, count(*) AS count FROM ${UNREAD} AND ${condition} GROUP BY senderId`
        const name = 'read.unreadCounts'
        const rows = sendersIds
          ? await readByKeys(sql, `PrivateSQL.Message.${name}`, sendersIds, places => count(`senderId IN (${places})`))
          : await readAll(name, count('senderId IS NOT NULL'))
        return new Map(rows.map(({ senderId, count }) => [senderId, count]))
      },
      /** Which of these wait for an answer to their request. */
      requesters: async (sendersIds: readonly string[]): Promise<Set<string>> => {
        const rows = await readByKeys(
          sql,
          'PrivateSQL.Message.read.requesters',
          sendersIds,
          places => `SELECT DISTINCT senderId FROM Message
            WHERE type = '${MessageType.ComAccess}' AND +senderId IN (${places}) AND caStage = '${ComAccessStage.New}'`,
        )
        return new Set(rows.map(({ senderId }) => senderId))
      },
      allRequesters: async (): Promise<string[]> => {
        const statement = 'SELECT DISTINCT senderId FROM Message WHERE type = ? AND caStage = ?'
        const rows = await readAll('read.allRequesters', statement, MessageType.ComAccess, ComAccessStage.New)
        return rows.map(({ senderId }) => senderId)
      },
      allUnreadIds: async (): Promise<string[]> => {
        const parts: string[][] = []
        for (const part of await listUnreadParts(READ_PART))
          parts.push(await readUnreadIds('read.allUnreadIds', 'm.rowid BETWEEN ? AND ?', ...part))
        return parts.flat()
      },
      /** Who wrote the messages that link to this one; null for the user. */
      linkersIds: async (id: string): Promise<(string | null)[]> =>
        (await readAll('read.linkersIds', 'SELECT DISTINCT senderId FROM Message WHERE linkedId = ?', id)).map(
          row => row.senderId,
        ),
      /** The messages that have brought these along. */
      carriersIds: async (ids: readonly string[]): Promise<string[]> => {
        const rows = await readByKeys(
          sql,
          'PrivateSQL.Message.read.carriersIds',
          ids,
          places => `SELECT o.id FROM Message m JOIN Message o ON o.linkedId = m.id
            WHERE m.id IN (${places}) AND m.child IS NOT NULL AND o.child IS NULL`,
        )
        return rows.map(({ id }) => id)
      },
      /** Which texts those mean that link to this id. */
      linkedTexts: async (id: string): Promise<TextName[]> => {
        const sql = 'SELECT DISTINCT linked FROM Message WHERE linkedId = ? AND linked IS NOT NULL'
        return (await readAll('read.linkedTexts', sql, id)).map(({ linked }) => JSON.parse(linked))
      },
      page: (
        chatId: string,
        ownId: string,
        limit: number,
        offset: number,
        phrase?: string,
        period?: Period,
        filters?: ChatFilters,
        oldestFirst?: boolean,
      ) => readPage('read.page', { chatId, ownId, limit, offset, phrase, period, filters, oldestFirst }),
      /**
       * By message, null for the user. Deleted ones, and copies that came with others, have none; nor have unread ones where
       * only those that `areRead` are asked for.
       */
      authorsIds: async (ids: readonly string[], areRead = false): Promise<Map<string, string | null>> => {
        const condition = `type <> 'Deleted' AND +child IS NULL${areRead ? ' AND +read = 1' : ''}`
        const rows = await readByKeys(
          sql,
          'PrivateSQL.Message.read.authorsIds',
          ids,
          places => `SELECT id, senderId FROM Message WHERE id IN (${places}) AND ${condition}`,
        )
        return new Map(rows.map(({ id, senderId }) => [id, senderId]))
      },
      /** Those of the messages that invite somebody. */
      invitationsIds: async (ids: readonly string[]): Promise<Set<string>> => {
        const rows = await readByKeys(
          sql,
          'PrivateSQL.Message.read.invitationsIds',
          ids,
          places => `SELECT id FROM Message WHERE id IN (${places}) AND subtype = 1`,
        )
        return new Set(rows.map(({ id }) => id))
      },
      hasAnyRow: async (): Promise<boolean> => !!(await readOne('read.hasAnyRow', 'SELECT id FROM Message')),
    },

    update: {
      read: async (id: string, read: boolean) => {
        await sql.executeStatement('PrivateSQL.Message.update.read', updateRead(id, read))
      },
      readMultiple: async (ids: readonly string[], read: boolean) => {
        if (!ids.length) return
        const statement = 'UPDATE Message SET read = ? WHERE id IN (SELECT value FROM json_each(?)) AND read <> ?'
        const values = [read ? 1 : 0, JSON.stringify(ids), read ? 1 : 0]
        await sql.executeTransaction('T PrivateSQL.Message.update.read', [{ statement, values }])
      },
      /**
       * All that is unread, or all of one chat. Each part notes as well that the user's other devices have to hear of it. No
       * ids leave the database: passing 100,000 takes longer than marking them. Without FAIL, SQLite would copy each page to
       * undo a single statement; the transaction undoes both.
       */
      readAll: async (chatId?: string) => {
        const condition = `${IS_UNREAD} AND m.rowid BETWEEN ? AND ?${chatId ? ` AND ${OF_CHAT}` : ''}`
        for (const part of await listUnreadParts(MARK_PART)) {
          const values = chatId ? [...part, chatId, chatId] : part
          await sql.executeTransaction('T PrivateSQL.Message.update.readAll', [
            { statement: `INSERT OR FAIL INTO ReadNews SELECT id FROM ${UNREAD_TABLE} WHERE ${condition}`, values },
            { statement: `UPDATE OR FAIL ${UNREAD_TABLE} SET read = 1 WHERE ${condition}`, values },
          ])
        }
      },
      linkedId: (id: string, linkedId: string) =>
        write(sql, 'PrivateSQL.Message.update.linkedId', 'UPDATE Message SET linkedId = ? WHERE id = ?', [
          linkedId,
          id,
        ]),
      /** The message arrived on its own: from now on lists and counts show it. */
      disableChild: (id: string) => update('disableChild', 'child = NULL', id),
      caStageAccepted: (id: string) => update('comAccept', "read = 1, caStage = 'Accepted'", id),
    },

    delete: deleteMessages,
    holdContents,
    deleteUnusedContents,
  }
}
