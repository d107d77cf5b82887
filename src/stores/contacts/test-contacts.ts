/*
 * Sets up contacts for tests: ids with a check digit, small profiles, and a session on a test
 * database with the profile request mocked. The mock looks into `profiles` at each call, so a test
 * can change an answer after the start. Both stores hold the one session object, which gains its
 * members step by step.
 */
import { vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import type { RemoteUser } from 'src/core/records/remote-records'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import type { SQLitePlugin } from 'src/storage/engine/plugin'
import { openTestDatabase } from 'src/storage/test-database'
import { ContactBooksManager } from '../contact-books/contact-books-manager'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession } from '../settings/test-settings'
import { ContactsStore } from './contacts-store'

/** A valid account id for each number. */
export const makeId = (count: number) => appendCheckDigit(String(200_000_000_000_000 + count))

export const [ANNA, BEN, CLARA, CLINIC] = [1, 2, 3, 4].map(makeId)

/**
 * `attributes` is spread last, so a `name` given there replaces the default.
 */
export const makeProfile = (id: string, attributes: RemoteUser['attributes'] = {}): RemoteUser => ({
  id,
  type: AccountType.Private,
  attributes: { name: { value: `Name ${id}` }, ...attributes },
})

/** A session with a real database, whose back end answers with the given profiles or status codes. */
export async function startContacts(sqlite: SQLitePlugin) {
  const { root, receive } = createTestRoot()
  const { db } = await openTestDatabase(sqlite, 'me')
  const profiles = new Map<string, RemoteUser | number>()
  const getUserProfile = vi.spyOn(RestApi, 'getUserProfile').mockImplementation(async id => {
    // An id without an entry still gets a profile; a number makes the request fail with that code.
    const answer = profiles.get(id) ?? makeProfile(id)
    return typeof answer === 'number'
      ? { success: false, code: answer, errors: [] }
      : { success: true, code: 200, data: answer, errors: [] }
  })
  const sent: { type: string; payload: object }[] = []
  const session = Object.assign(createTestSession(root, db), {
    oToken: 'token',
    // `push` returns the new length, at least 1, so every message counts as sent.
    emitSocketMessage: (message: (typeof sent)[number]) => sent.push(message) > 0,
  })
  // With no statuses, `getRemoteDeletedContactsIds` takes nobody for online and asks for every
  // valid id.
  Object.assign(session, { usersStatusesStore: { statuses: new Map() } })
  const contactsStore = new ContactsStore(root, session as unknown as SessionStore)
  Object.assign(session, { contactsStore })
  const books = new ContactBooksManager(session as unknown as SessionStore)
  // Until this is set, `notifyBooks` skips the books through its optional chaining.
  Object.assign(session, { contactBooksManagerStore: books })
  return { session, db, contactsStore, books, profiles, getUserProfile, receive, sent }
}

export type TestContacts = Awaited<ReturnType<typeof startContacts>>
