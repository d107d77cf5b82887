/*
 * Stores contact books and, in a second table of pairs, the contacts that each one holds. Books
 * pass through the adapter on their way to rows and back, while members are plain ids. What
 * changes both tables runs in one transaction, where members are deleted before their books and
 * inserted after them, because each pair refers to its book.
 */
import { Adapters } from '../adapters'
import { insertRow } from '../adapters/columns'
import type { ContactBookData } from '../records'
import { readRows, type Sql, write } from './sql'

const { ContactBook } = Adapters.SQLite

export const contactBookTable = (sql: Sql) => ({
  createUpdate: async (book: ContactBookData) => {
    // The id decides: a new one adds a book, a known one gets these three values and keeps its
    // members.
    const onConflict = { key: 'id', update: ['name', 'icon', 'position'] }
    await sql.executeStatement(
      'PrivateSQL.ContactBook.createUpdate',
      insertRow('ContactBook', ContactBook.objectToRow(book), { onConflict }),
    )
  },
  read: {
    all: async (): Promise<Map<string, ContactBookData>> => {
      // Read without an order, so whoever shows the books has to sort them by position.
      const rows = await readRows(sql, 'PrivateSQL.ContactBook.read.all', 'SELECT * FROM ContactBook')
      return new Map(rows.map(row => [row.id, ContactBook.rowToObject(row)]))
    },
  },
  /** Leaves out a book that is gone. */
  update: ({ id, name, icon, position }: ContactBookData) =>
    write(
      sql,
      'PrivateSQL.ContactBook.update',
      'UPDATE ContactBook SET name = ?, icon = ?, position = ? WHERE id = ?',
      [name, icon, position, id],
    ),
  /** These books with their members take the place of all others, or nothing changes. */
  replaceAll: async (books: (ContactBookData & { membersIds: string[] })[]) => {
    // The old rows go first, so that books can come back under the same ids. A contact named twice
    // in one book breaks the unique index and with it the whole replacement. An empty list leaves
    // no books.
    await sql.executeTransaction('PrivateSQL.ContactBook.replaceAll', [
      { statement: 'DELETE FROM ContactBookMember' },
      { statement: 'DELETE FROM ContactBook' },
      ...books.flatMap(({ membersIds, ...book }) => [
        insertRow('ContactBook', ContactBook.objectToRow(book)),
        ...membersIds.map(id => insertRow('ContactBookMember', { contactBookId: book.id, contactId: id })),
      ]),
    ])
  },
  // The foreign key has no cascade, so the members need a statement of their own.
  delete: async (id: string) => {
    await sql.executeTransaction(
      '[PrivateSQL.ContactBookMember.delete.byContactBookId, PrivateSQL.ContactBook.delete]',
      [
        { statement: 'DELETE FROM ContactBookMember WHERE contactBookId = ?', values: [id] },
        { statement: 'DELETE FROM ContactBook WHERE id = ?', values: [id] },
      ],
    )
  },
})

export const contactBookMemberTable = (sql: Sql) => ({
  /** Fails when the book holds the contact already. */
  create: (bookId: string, contactId: string) =>
    write(sql, 'PrivateSQL.ContactBookMember.create', 'INSERT INTO ContactBookMember VALUES (?, ?)', [
      bookId,
      contactId,
    ]),
  read: {
    // Empty for a book without members and also for an unknown one.
    byContactBookId: async (bookId: string): Promise<string[]> => {
      const rows = await readRows(
        sql,
        'PrivateSQL.ContactBookMember.read.byContactBookId',
        'SELECT contactId FROM ContactBookMember WHERE contactBookId = ?',
        [bookId],
      )
      return rows.map(row => row.contactId)
    },
  },
  delete: {
    single: (bookId: string, contactId: string) =>
      write(
        sql,
        'PrivateSQL.ContactBookMember.delete.single',
        'DELETE FROM ContactBookMember WHERE contactBookId = ? AND contactId = ?',
        [bookId, contactId],
      ),
  },
})
