import { Adapters } from '../adapters'
import { insertRow } from '../adapters/columns'
import { buildLastEvent } from '../last-event'
import type { ChatRecord } from '../records'
import type { SQLStatement } from '../sql-connection'
import type { fileTable } from './file'
import type { messageTable } from './message'
import { readByKeys, readRow, readRows, type Sql } from './sql'

const { Chat } = Adapters.SQLite

export const upsertChat = (chat: ChatRecord) =>
  insertRow('Chat', Chat.objectToRow(chat), {
    onConflict: { key: 'contactId', update: ['updatedAt', 'lastEvent'] },
  })

/** The partners in whose chats these messages stand: a JSON array. */
export const CHATS_IDS = `SELECT DISTINCT ifnull(m.senderId, r.contactId) AS id
  FROM Message m LEFT JOIN MessageReceiver r ON r.messageId = m.id
  WHERE m.id IN (SELECT value FROM json_each(?)) AND +m.child IS NULL`

/** Deleted messages take along what a chat shows of them. Until somebody looks for its newest message, it shows nothing. */
export const FORGET_EVENTS = `UPDATE Chat SET lastEvent = 'null' WHERE contactId IN (${CHATS_IDS})`

const deleteChat = (id: string): SQLStatement => ({
  statement: 'DELETE FROM Chat WHERE contactId = ?',
  values: [id],
})

export function chatTable(sql: Sql, Message: ReturnType<typeof messageTable>, File: ReturnType<typeof fileTable>) {
  const createUpdate = async (chat: ChatRecord) => {
    await sql.executeStatement('PrivateSQL.Chat.createUpdate', upsertChat(chat))
  }
  return {
    createUpdate,
    read: {
      single: async (id: string): Promise<ChatRecord | null> => {
        const row = await readRow(sql, 'PrivateSQL.Chat.read.single', 'SELECT * FROM Chat WHERE contactId = ?', [id])
        return row ? Chat.rowToObject(row) : null
      },
      many: async (ids: readonly string[]): Promise<Map<string, ChatRecord>> => {
        const rows = await readByKeys(
          sql,
          'PrivateSQL.Chat.read.many',
          ids,
          places => `SELECT * FROM Chat WHERE contactId IN (${places})`,
        )
        return new Map(rows.map(row => [row.contactId, Chat.rowToObject(row)]))
      },
      /** Those with the newest events first. */
      allContactsIds: async (): Promise<string[]> => {
        const statement = 'SELECT contactId FROM Chat ORDER BY updatedAt DESC'
        return (await readRows(sql, 'PrivateSQL.Chat.read.allContactsIds', statement)).map(row => row.contactId)
      },
      /** Whose messages were deleted when the app ended. */
      idsWithoutEvent: async (): Promise<string[]> => {
        const statement = "SELECT contactId FROM Chat WHERE lastEvent = 'null'"
        return (await readRows(sql, 'PrivateSQL.Chat.read.idsWithoutEvent', statement)).map(row => row.contactId)
      },
    },
    update: {
      /** Takes the preview from the chat's newest message. False for a chat without messages: it keeps its last one. */
      messagePreview: async (chatId: string, ownId: string): Promise<boolean> => {
        const readNewest = () => Message.read.lastByChatId(chatId, ownId)
        let message = await readNewest()
        while (message) {
          const { id, savedAt } = message
          const lastEvent = buildLastEvent({ ...message, files: await File.read.byMessageId(id) })
          await createUpdate({ contactId: chatId, lastEvent, updatedAt: savedAt })
          message = await readNewest()
          if (message?.id === id) return true // else another one has come or gone meanwhile
        }
        return false
      },
    },
    delete: async (id: string) => {
      await sql.executeStatement('PrivateSQL.Chat.delete', deleteChat(id))
    },
    /** Messages that others received too leave only this chat. `marks` names those that are deleted from now on. */
    deleteHistory: async (id: string, sharedIds: readonly string[], marks: readonly SQLStatement[]) => {
      const leave = 'DELETE FROM MessageReceiver WHERE contactId = ? AND messageId IN (SELECT value FROM json_each(?))'
      await sql.executeTransaction('[PrivateSQL.Chat.delete, ...]', [
        ...marks,
        { statement: leave, values: [id, JSON.stringify(sharedIds)] },
        deleteChat(id),
      ])
    },
  }
}
