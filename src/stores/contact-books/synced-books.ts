import { validateUserId } from 'src/core/user-id'
import type { ContactBookData } from 'src/storage/records'

/** A contact book as it travels to the user's other devices. */
export type SyncedContactBook = ContactBookData & { membersIds: string[] }

const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0

/** What another device has sent, by the books' ids. It replaces everything here: one damaged book refuses them all. */
export function readSyncedBooks(books: Readonly<Record<string, SyncedContactBook>>): SyncedContactBook[] {
  return Object.entries(books).map(([id, { name, icon, position, membersIds }]) => {
    if (!id || typeof name !== 'string' || !isCount(icon) || !isCount(position) || !Array.isArray(membersIds))
      throw new Error(`Contact book ${id} can't be read`)
    return { id, name, icon, position, membersIds: [...new Set(membersIds)].filter(validateUserId) }
  })
}
