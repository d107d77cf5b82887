import { actionBound, computed, observable, observableRef, reaction, when } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { validateUserId } from 'src/core/accounts/user-id'
import type { ContactBookData } from 'src/storage/records'
import type { SearchContact } from '../contacts/contacts-store'
import type { SessionStore } from '../session/session-store'
import { ContactBookStore } from './contact-book-store'
import { LoadedContacts } from './loaded-contacts'

/** Icon n is drawn by the style class "cb-icon-n". */
export const CONTACT_BOOK_ICONS_COUNT = 78
const MAX_CONTACT_BOOKS = 7

const FIRST_CHATS = 50

/** Thousands of messages may come at once, and each tells of its chat. */
const GATHERING_MS = 100

const DEFAULT_CONTACT_BOOKS = [
  { name: 'Business', icon: 77 },
  { name: 'Private', icon: 76 },
  { name: 'Medical', icon: 78 },
]

/** A contact book as it travels to the user's other devices. */
export type SyncedContactBook = ContactBookData & { membersIds: string[] }

/** Ids of contacts whose chats came, changed or went, or where only the number of unread messages is another one. */
export type ContactChanges = {
  create?: readonly string[]
  update?: readonly string[]
  delete?: readonly string[]
  read?: readonly string[] | 'all'
}

/** The later one holds where both name somebody. */
function joinChanges(first: ContactChanges, next: ContactChanges): ContactChanges {
  const created = new Set(next.create)
  const deleted = new Set(next.delete)
  return {
    create: [...new Set([...(first.create ?? []).filter(id => !deleted.has(id)), ...created])],
    update: [...new Set([...(first.update ?? []), ...(next.update ?? [])])],
    delete: [...new Set([...(first.delete ?? []).filter(id => !created.has(id)), ...deleted])],
    read: first.read === 'all' || next.read === 'all' ? 'all' : [...(first.read ?? []), ...(next.read ?? [])],
  }
}

/** The contact books of a user, and everybody whom the user has a chat with. */
export class ContactBooksManager extends BaseStore {
  @observableRef accessor oContactBooks: ReadonlyMap<string, ContactBookStore> = new Map()
  @observable accessor oActiveContactBookId: string | null = null
  /** True while a new book is being named. */
  @observable accessor oEditContactBookId: string | true | null = null
  /** These two wait for a confirmation. */
  @observable accessor oDeleteContactBookId: string | null = null
  @observable accessor oDeleteContactId: string | null = null
  @observable accessor oShowSyncModal = false

  private readonly chats: LoadedContacts
  private readonly changes = new KeyedQueue()
  /** What has changed since the last reading, while that was just now. */
  private gathered: { changes: ContactChanges; end: Promise<void> } | null = null
  private lastReading = 0

  constructor(readonly _session: SessionStore) {
    super('ContactBooksManager')
    this.chats = new LoadedContacts(_session.contactsStore)
    this.setupReactions(
      reaction(
        () => (this.cActiveContactBook ? null : this.cSortedContactBooks[0]?.oData.id),
        firstId => firstId && this.setActiveContactBookId(firstId),
      ),
    )
  }

  get oChats(): ReadonlyMap<string, SearchContact> {
    return this.chats.contacts
  }

  @computed get cCanCreateContactBook(): boolean {
    return this.oContactBooks.size < MAX_CONTACT_BOOKS
  }

  @computed get cSortedContactBooks(): readonly ContactBookStore[] {
    return [...this.oContactBooks.values()].sort((a, b) => a.oData.position - b.oData.position)
  }

  @computed get cActiveContactBook(): ContactBookStore | null {
    return this.oContactBooks.get(this.oActiveContactBookId ?? '') ?? null
  }

  private get table() {
    return this._session.db.ContactBook
  }

  /** `deliveries`: settles when messages leave. */
  @bind @log() async initialize(deliveries?: Promise<void>): Promise<void> {
    await Promise.all([this.initializeChats(deliveries), this.initializeContactBooks()])
  }

  @bind @log() async initializeChats(deliveries?: Promise<void>): Promise<void> {
    const { allContactsIds } = this._session.db.Chat.read
    // Neither what is seen first nor what is to leave waits for thousands of others.
    if (!this.oChats.size) await this.chats.load((await allContactsIds()).slice(0, FIRST_CHATS))
    await deliveries
    await this.chats.reset(await allContactsIds()) // others may have come and gone by now
  }

  @bind @log() initializeContactBooks(): Promise<void> {
    return this.inTurn(this.loadBooks)
  }

  /** Books come and go one change at a time, so that none is shown that the database doesn't hold. */
  private inTurn(work: () => Promise<void>) {
    return this.changes.run('', async () => {
      if (!this.destroyed) await work()
    })
  }

  @bind private async loadBooks() {
    const stored = await this.table.read.all()
    this.showBooks([...stored.values()].map(data => new ContactBookStore(data, this._session)))
    if (!stored.size) for (const { icon, name } of DEFAULT_CONTACT_BOOKS) await this.addBook(icon, name)
  }

  private async addBook(icon: number, name: string) {
    if (!this.cCanCreateContactBook) return
    const data: ContactBookData = { id: crypto.randomUUID(), name, icon, position: this.oContactBooks.size }
    await this.table.createUpdate(data)
    this.showBooks([...this.oContactBooks.values(), new ContactBookStore(data, this._session)])
  }

  @actionBound private showBooks(books: ContactBookStore[]) {
    for (const book of this.oContactBooks.values()) if (!books.includes(book)) book.destroy()
    this.oContactBooks = new Map(books.map(book => [book.oData.id, book]))
  }

  @bind @log('icon', 'name') async create(icon: number, name: string): Promise<void> {
    await this.inTurn(() => this.addBook(icon, name))
    this.cancelEdit()
  }

  @bind @log('icon', 'name') async confirmEdit(icon: number, name: string): Promise<void> {
    const id = this.oEditContactBookId
    this.cancelEdit()
    if (id === true) await this.create(icon, name)
    else if (id) await this.oContactBooks.get(id)?.update(icon, name)
  }

  @bind @log() cancelEdit() {
    this.setEditContactBookId(null)
  }

  @bind @log() async confirmDelete(): Promise<void> {
    const id = this.oDeleteContactBookId
    if (!id) return
    this.cancelDelete()
    await this.inTurn(async () => {
      await this.table.delete(id)
      const left = this.cSortedContactBooks.filter(({ oData }) => oData.id !== id)
      this.showBooks(left)
      await this.number(left)
    })
  }

  @bind @log() cancelDelete() {
    this.setDeleteContactBookId(null)
  }

  @bind @log('oldPosition', 'newPosition') async updatePosition(
    oldPosition: number,
    newPosition: number,
  ): Promise<void> {
    if (oldPosition === newPosition) return
    await this.number(ContactBooksManager.moveArrayElement(this.cSortedContactBooks, oldPosition, newPosition))
  }

  private async number(books: readonly ContactBookStore[]) {
    await Promise.all(books.map(async (book, i) => book.oData.position !== i && book.move(i)))
  }

  /** Takes over the books of another device, all of them or none. Members not known yet are fetched afterwards. */
  @bind @log('contactBooks') replaceAll(contactBooks: Readonly<Record<string, SyncedContactBook>>): Promise<void> {
    return this.inTurn(async () => {
      const received = Object.values(contactBooks).map(book => ({
        ...book,
        membersIds: [...new Set(book.membersIds)].filter(validateUserId),
      }))
      await this.table.replaceAll(received)
      // Before the new ones are read: what the old ones still wrote would be missing there.
      for (const book of this.oContactBooks.values()) book.destroy()
      await this.loadBooks()
    })
  }

  /** Reads anew what is shown of these contacts. What follows quickly is read together. */
  @bind @log('changes') handleUpdatedContacts(changes: ContactChanges): Promise<void> {
    if (this.gathered) {
      this.gathered.changes = joinChanges(this.gathered.changes, changes)
      return this.gathered.end
    }
    const wait = this.lastReading + GATHERING_MS - Date.now()
    if (wait <= 0 || wait > GATHERING_MS) return this.readChanges(changes)
    const end = new Promise(resolve => setTimeout(resolve, wait)).then(() => {
      const gathered = this.gathered!
      this.gathered = null
      return this.destroyed ? undefined : this.readChanges(gathered.changes)
    })
    this.gathered = { changes, end }
    return end
  }

  private async readChanges(changes: ContactChanges) {
    this.lastReading = Date.now()
    const books = [...this.oContactBooks.values()]
    const { create = [], update = [], delete: deleted = [], read = [] } = changes
    this.chats.remove(deleted)
    const changed = [...create, ...update.filter(this.chats.has)].filter(id => !deleted.includes(id))
    const everybody = [...create, ...update, ...deleted]
    // Where messages were only read, the database counts before it tells other devices of thousands of them.
    if (everybody.length)
      await Promise.all([this.chats.load(changed), ...books.map(book => book.updateContacts(everybody))])
    await Promise.all([this.chats, ...books.map(({ members }) => members)].map(list => list.countUnread(read)))
  }

  @bind @log() openSync() {
    this.setShowSyncModal(true)
  }
  @bind @log() closeSync() {
    this.setShowSyncModal(false)
  }

  /** For contacts that are dropped on a book, one quickly after the other: a book that is just changing is waited for. */
  @bind @log('id', 'contactId') async addMember(id: string, contactId: string): Promise<void> {
    const book = this.oContactBooks.get(id)
    if (!book || contactId === this._session.userId) return
    while (book.oBusy) await when(() => !book.oBusy)
    if (!book.oMembers.has(contactId)) await book.createMember(contactId)
  }

  /** A book that is just changing is waited for: the contact has to leave all of them. */
  @bind @log() async confirmDeleteContactFromAll(): Promise<void> {
    const id = this.oDeleteContactId
    if (!id) return
    const books = [...this.oContactBooks.values()].map(async book => {
      while (book.oBusy) await when(() => !book.oBusy)
      await book.deleteMember(id)
    })
    await Promise.all(books)
    this.cancelDeleteContactFromAll()
  }

  @bind @log() cancelDeleteContactFromAll() {
    this.setDeleteContactId(null)
  }

  @bind override destroy() {
    for (const book of this.oContactBooks.values()) book.destroy()
    super.destroy()
  }

  @actionBound @log('id') setActiveContactBookId(id: string | null) {
    this.oActiveContactBookId = id
  }
  @actionBound @log('id') setEditContactBookId(id: string | true | null) {
    this.oEditContactBookId = id
  }
  @actionBound @log('id') setDeleteContactBookId(id: string | null) {
    this.oDeleteContactBookId = id
  }
  @actionBound @log('id') setDeleteContactId(id: string | null) {
    this.oDeleteContactId = id
  }
  @actionBound @log('value') setShowSyncModal(value: boolean) {
    this.oShowSyncModal = value
  }

  static moveArrayElement<T>(list: readonly T[], from: number, to: number): T[] {
    const others = list.filter((_, index) => index !== from)
    return [...others.slice(0, to), list[from], ...others.slice(to)]
  }
}
