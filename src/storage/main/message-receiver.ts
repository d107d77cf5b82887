/*
 * Reads and writes the rows that tell, for each receiver of a message, when it was delivered, how
 * the delivery stands and what came of a call. Statements about one receiver end in `whereOne`,
 * which takes a contact id or a mail address. Single and batched changes of a delivery share
 * `statusUpdate` and `timeUpdate`, so the same precedence holds in both: a known delivery time
 * beats any status. Readers for several messages pass their ids as one JSON array.
 */
import type { DeliverStatus } from 'src/core/records/message-enums'
import type { ConnectionType } from 'src/core/records/record-enums'
import { Adapters } from '../adapters'
import type { MessageReceiverRecord } from '../records'
import type { SQLStatement, SQLValue } from '../sql-connection'
import { readRow, readRows, type Sql } from './sql'

const { MessageReceiver } = Adapters.SQLite

type EmailDelivery = Pick<MessageReceiverRecord, 'deliverTime' | 'deliverStatus'>

/**
 * A receiver is named by the id of a contact, or by a mail address. In the words of the index: a message may have
 * thousands of them.
 */
const whereOne = (receiverId: string) =>
  `WHERE messageId = ? AND ifnull(contactId, '') = ${receiverId.includes('@') ? "'' AND ifnull(email, '') = ?" : '?'}`

/**
 * With a `deliverTime` the change is a delivery, and `deliverStatus` is not looked at. Without one
 * the status is written, null clearing it.
 */
export type ReceiverChange = { receiverId: string; deliverStatus: DeliverStatus | null; deliverTime?: number }

/** Whoever has the message keeps it, whatever becomes of later deliveries. */
const statusUpdate = (messageId: string, contactId: string, status: DeliverStatus | null): SQLStatement => ({
  statement: `UPDATE MessageReceiver SET status = ? ${whereOne(contactId)} AND deliverTime IS NULL`,
  values: [status, messageId, contactId],
})

export function messageReceiverTable(sql: Sql) {
  // `values` fill the question marks in the order of the text: first those of SET, then message
  // and receiver, because `whereOne` stands at the end.
  const execute = async (name: string, statement: string, ...values: SQLValue[]) => {
    await sql.executeStatement(`PrivateSQL.MessageReceiver.${name}`, { statement, values })
  }

  /** Of several deliveries the first one counts. */
  const timeUpdate = (messageId: string, contactId: string, time: number): SQLStatement => ({
    statement: `UPDATE MessageReceiver SET deliverTime = min(?, ifnull(deliverTime, ?)), status = NULL ${whereOne(contactId)}`,
    values: [time, time, messageId, contactId],
  })

  const byMessageId = async (messageId: string): Promise<MessageReceiverRecord[]> =>
    (
      await readRows(
        sql,
        'PrivateSQL.MessageReceiver.read.byMessageId',
        'SELECT * FROM MessageReceiver WHERE messageId = ? ORDER BY rowid',
        [messageId],
      )
    ).map(MessageReceiver.rowToObject)

  return {
    read: {
      // 0 stands for a missing row as well as for one without a duration; `answered` does tell
      // NULL from 0.
      duration: async (messageId: string, contactId: string): Promise<number> =>
        (
          await readRow(
            sql,
            'PrivateSQL.MessageReceiver.read.duration',
            `SELECT duration FROM MessageReceiver ${whereOne(contactId)}`,
            [messageId, contactId],
          )
        )?.duration ?? 0,
      // `count(contactId)` passes over NULL: of two contacts and one receiver with a mail address
      // only, it makes 2.
      countByMessageId: async (messageId: string): Promise<number> =>
        (
          await readRow(
            sql,
            'PrivateSQL.MessageReceiver.read.countByMessageId',
            'SELECT count(contactId) AS count FROM MessageReceiver WHERE messageId = ?',
            [messageId],
          )
        )?.count ?? 0,
      // Receivers without a contact id drop out, since `flatMap` flattens the empty array to
      // nothing.
      contactsIdsByMessageId: async (messageId: string): Promise<string[]> =>
        (await byMessageId(messageId)).flatMap(({ contactId }) => contactId ?? []),
      byMessageId,
      /** Of several messages, by message. */
      byMessagesIds: async (messagesIds: readonly string[]): Promise<Map<string, MessageReceiverRecord[]>> => {
        // Each id that was asked for gets a list beforehand, so a message without receivers yields
        // an empty one rather than undefined.
        const receivers = new Map(messagesIds.map((id): [string, MessageReceiverRecord[]] => [id, []]))
        const statement = 'SELECT * FROM MessageReceiver WHERE messageId IN (SELECT value FROM json_each(?))'
        // One bound value for the whole list: the number of ids cannot run into SQLite's limit on
        // parameters.
        const values = [JSON.stringify(messagesIds)]
        const rows = await readRows(sql, 'PrivateSQL.MessageReceiver.read.byMessagesIds', statement, values)
        for (const row of rows) receivers.get(row.messageId)?.push(MessageReceiver.rowToObject(row))
        return receivers
      },
      /** Message and receiver of each delivery that was given up. */
      failed: async (messagesIds: readonly string[]): Promise<Set<string>> => {
        const statement = `SELECT messageId, contactId FROM MessageReceiver
          WHERE messageId IN (SELECT value FROM json_each(?)) AND status = 'Failed'`
        const rows = await readRows(sql, 'PrivateSQL.MessageReceiver.read.failed', statement, [
          JSON.stringify(messagesIds),
        ])
        // Message `m1` and contact `c2` give `m1-c2`. Whoever looks up a pair has to join it the
        // same way; `answered` uses the same form.
        return new Set(rows.map(({ messageId, contactId }) => `${messageId}-${contactId}`))
      },
      /** Those of the messages that the user has written, and that somebody still waits for; `alsoIds`: or that are among these. */
      awaited: async (messagesIds: readonly string[], alsoIds: readonly string[], ownId: string): Promise<string[]> => {
        // CROSS JOIN makes SQLite start from the receivers of the listed messages and look up each
        // message by its id. `ifnull` on the status is needed because NULL NOT IN (...) is NULL,
        // and a row with neither time nor status would be lost. `alsoIds` lifts only the condition
        // on the delivery: such a message must still be among `messagesIds`, be the user's own and
        // have a receiver other than the user.
        const statement = `SELECT DISTINCT r.messageId FROM MessageReceiver r CROSS JOIN Message m ON m.id = r.messageId
          WHERE r.messageId IN (SELECT value FROM json_each(?)) AND ifnull(r.contactId, r.email) <> ?
            AND m.senderId IS NULL AND m.type = 'Editor' AND m.child IS NULL
            AND (r.deliverTime IS NULL AND ifnull(r.status, '') NOT IN ('Failed', 'Unknown')
              OR m.id IN (SELECT value FROM json_each(?)))`
        const values = [JSON.stringify(messagesIds), ownId, JSON.stringify(alsoIds)]
        return (await readRows(sql, 'PrivateSQL.MessageReceiver.read.awaited', statement, values)).map(
          ({ messageId }) => messageId,
        )
      },
      /** Message and receiver for whoever has an answer, or at least all but what they themselves have written. */
      answered: async (messagesIds: readonly string[]): Promise<Set<string>> => {
        // The message has to link to one that this very receiver wrote. `=` never matches NULL, so
        // a linked message of the user does not count, nor does a deleted one, whose tombstone has
        // lost its sender.
        const statement = `SELECT r.messageId, r.contactId FROM MessageReceiver r JOIN Message m ON m.id = r.messageId
          JOIN Message linked ON linked.id = m.linkedId AND linked.senderId = r.contactId
          WHERE r.messageId IN (SELECT value FROM json_each(?)) AND r.duration IS NOT NULL`
        const rows = await readRows(sql, 'PrivateSQL.MessageReceiver.read.answered', statement, [
          JSON.stringify(messagesIds),
        ])
        return new Set(rows.map(({ messageId, contactId }) => `${messageId}-${contactId}`))
      },
      /** By message. */
      contactsIds: async (messagesIds: readonly string[]): Promise<Map<string, Set<string>>> => {
        // The ids of a message come as one JSON text, in one row instead of one for each receiver.
        // A message without receivers has no entry here, unlike in `byMessagesIds`.
        const statement = `SELECT messageId, json_group_array(contactId) AS contactsIds FROM MessageReceiver
          WHERE messageId IN (SELECT value FROM json_each(?)) GROUP BY messageId`
        const values = [JSON.stringify(messagesIds)]
        const rows = await readRows(sql, 'PrivateSQL.MessageReceiver.read.contactsIds', statement, values)
        return new Map(rows.map(({ messageId, contactsIds }) => [messageId, new Set(JSON.parse(contactsIds))]))
      },
    },
    update: {
      // Replaces both values, so a null type erases an earlier one. Even a duration of 0 is not
      // NULL and meets that condition of `answered`.
      connectionTypeAndDuration: (
        messageId: string,
        contactId: string,
        connectionType: ConnectionType | null,
        duration: number,
      ) =>
        execute(
          'update.connectionTypeAndDuration',
          `UPDATE MessageReceiver SET connectionType = ?, duration = ? ${whereOne(contactId)}`,
          connectionType,
          duration,
          messageId,
          contactId,
        ),
      // The time is passed twice because SQLite's `min` gives NULL as soon as one argument is
      // NULL. A first report of 900 is stored as min(900, 900); a later 1000 leaves 900, an
      // earlier 800 replaces it. Each report clears the status, so a failure noted before
      // disappears.
      deliverTime: async (messageId: string, contactId: string, time: number) => {
        await sql.executeStatement(
          'PrivateSQL.MessageReceiver.update.deliverTime',
          timeUpdate(messageId, contactId, time),
        )
      },
      /** All that are reached by mail: they get it in one go. */
      emails: (messageId: string, { deliverTime, deliverStatus }: EmailDelivery) =>
        execute(
          'update.emails',
          'UPDATE MessageReceiver SET deliverTime = ?, status = ? WHERE messageId = ? AND email IS NOT NULL',
          deliverTime ?? null,
          deliverStatus ?? null,
          messageId,
        ),
      // All changes are stored or none. Compared with undefined, so a time of 0 would still be a
      // delivery. For one receiver the order does not matter: 'Failed' and then 900 ends with 900
      // and no status, and after 900 a 'Failed' finds no row without a time.
      several: async (messageId: string, changes: readonly ReceiverChange[]) => {
        await sql.executeTransaction(
          'T PrivateSQL.MessageReceiver.update.several',
          changes.map(({ receiverId, deliverStatus, deliverTime }) =>
            deliverTime === undefined
              ? statusUpdate(messageId, receiverId, deliverStatus)
              : timeUpdate(messageId, receiverId, deliverTime),
          ),
        )
      },
      // Changes nothing once a delivery time is there. Null takes back a failure, and `awaited`
      // can then list the message again.
      status: async (messageId: string, contactId: string, status: DeliverStatus | null) => {
        await sql.executeStatement(
          'PrivateSQL.MessageReceiver.update.status',
          statusUpdate(messageId, contactId, status),
        )
      },
      statuses: async (list: { messageId: string; receiverId: string; status: DeliverStatus | null }[]) => {
        // Nothing to write, so no transaction is opened.
        if (!list.length) return
        await sql.executeTransaction(
          'T PrivateSQL.MessageReceiver.update.status',
          list.map(({ messageId, receiverId, status }) => statusUpdate(messageId, receiverId, status)),
        )
      },
    },
    // Takes a contact id or a mail address and leaves the message's other receivers alone; where
    // no row matches, nothing happens.
    delete: (messageId: string, contactId: string) =>
      execute('delete.single', `DELETE FROM MessageReceiver ${whereOne(contactId)}`, messageId, contactId),
  }
}
