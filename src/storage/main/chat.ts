import { Adapters } from '../adapters'
import { insertRow } from '../adapters/columns'
import { buildLastEvent } from '../last-event'
import type { ChatRecord } from '../records'
import type { fileTable } from './file'
import type { messageTable } from './message'
import { readByKeys, readRow, readRows, type Sql, write } from './sql'

const { Chat } = Adapters.SQLite

export const upsertChat = (chat: ChatRecord) =>
  insertRow('Chat', Chat.objectToRow(chat), {
    onConflict: { key: 'contactId', update: ['updatedAt', 'lastEvent'] },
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
    },
    update: {
      /** Takes the preview from the chat's newest message; a chat without messages keeps its last one. */
      messagePreview: async (chatId: string, ownId: string) => {
        const message = await Message.read.lastByChatId(chatId, ownId)
        if (!message) return
        const files = await File.read.byMessageId(message.id)
        const lastEvent = buildLastEvent({ ...message, files })
        await createUpdate({ contactId: chatId, lastEvent, updatedAt: message.savedAt })
      },
    },
    delete: (id: string) => write(sql, 'PrivateSQL.Chat.delete', 'DELETE FROM Chat WHERE contactId = ?', [id]),
  }
}
