import { BaseStore } from 'src/core/base-store'
import type { ContactBookData } from 'src/storage/records'
import type { SearchContact } from '../contacts/contacts-store'
import type { SessionStore } from '../session/session-store'
import type { ContactBookStore } from './contact-book-store'

/** A contact book as it travels to the user's other devices. */
export type SyncedContactBook = ContactBookData & { membersIds: string[] }

/** Ids of contacts whose chats came, changed or went. */
export type ContactChanges = { create?: readonly string[]; update?: readonly string[]; delete?: readonly string[] }

export declare class ContactBooksManager extends BaseStore {
  oChats: ReadonlyMap<string, SearchContact>
  oContactBooks: ReadonlyMap<string, ContactBookStore>
  oActiveContactBookId: string | null
  oEditContactBookId: string | true | null
  oDeleteContactBookId: string | null
  oShowSyncModal: boolean
  oDeleteContactId: string | null
  readonly cCanCreateContactBook: boolean
  readonly cSortedContactBooks: readonly ContactBookStore[]
  readonly cActiveContactBook: ContactBookStore | null
  constructor(session: SessionStore)
  initialize(): Promise<void>
  initializeChats(): Promise<void>
  initializeContactBooks(): Promise<void>
  create(icon: number, name: string): Promise<void>
  confirmEdit(icon: number, name: string): Promise<void>
  cancelEdit(): void
  confirmDelete(): Promise<void>
  cancelDelete(): void
  updatePosition(oldPosition: number, newPosition: number): Promise<void>
  replaceAll(contactBooks: Readonly<Record<string, SyncedContactBook>>): Promise<void>
  handleUpdatedContacts(changes?: ContactChanges): Promise<void>
  openSync(): void
  closeSync(): void
  setDeleteContactId(id: string | null): void
  confirmDeleteContactFromAll(): Promise<void>
  cancelDeleteContactFromAll(): void
  setActiveContactBookId(id: string | null): void
  setEditContactBookId(id: string | true | null): void
  setDeleteContactBookId(id: string | null): void
  static moveArrayElement<T>(list: readonly T[], from: number, to: number): T[]
}
