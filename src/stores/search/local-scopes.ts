/*
 * Supplies the search tabs with results that are already on the device. Contacts are kept sorted
 * independently of the phrase; a search makes a filtered map, and `pick` uses it to leave contacts
 * out of the sorted list. Chats go by time and come from one map, contacts go by name within each
 * contact book. MobX recomputes the getters when the observables they read change.
 */
import { computed } from 'mobx'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import type { SearchContact } from '../contacts/contacts-store'
import { ContactOrder } from './contact-order'
import { getFilteredResults, getSearchText } from './filter-contacts'
import { CHATS_POST_FILTERS, CONTACTS_POST_FILTERS } from './post-filters'
import type { SearchManager } from './search-manager'
import { SearchScopeStore, toBadge } from './search-scope-store'

type Contacts = ReadonlyMap<string, SearchContact>

/**
 * One shared map, because `ContactOrder` recognises its contacts by identity and would start over
 * with each new empty map.
 */
const NOBODY: Contacts = new Map()

/**
 * Chats without a time count as 0 and go behind those with one.
 */
const getTime = ({ statuses }: SearchContact) => statuses?.updatedAt ?? 0
const compareTimes = (a: SearchContact, b: SearchContact) => getTime(b) - getTime(a)

abstract class LocalScopeStore extends SearchScopeStore {
  protected filter(contacts: Contacts): Contacts {
    return getFilteredResults(contacts, this.cWords, this.cCleanFilters, this.oActivePostFilters)
  }

  /** Sorted and read before anybody types: then contacts are only left out. */
  protected pick(results: Contacts, all: Contacts, sorted: readonly SearchContact[]): readonly SearchContact[] {
    // Without criteria `filter` returns the very map it was given, so identity tells that nobody
    // was left out. Otherwise the ids are looked up, which needs maps keyed by contact id.
    return results === all ? sorted : sorted.filter(({ id }) => results.has(id))
  }

  protected get books() {
    return this.manager.mode.session?.contactBooksManagerStore
  }
}

export class SearchChats extends LocalScopeStore {
  readonly supportedPostFilters = CHATS_POST_FILTERS
  readonly cNoCriteria = false
  private readonly order = new ContactOrder()

  constructor(manager: SearchManager) {
    super('SearchChats', manager)
  }

  private get chats() {
    return this.books?.oChats ?? NOBODY
  }

  @computed private get cSortedChats(): readonly SearchContact[] {
    // `compareTimes` has to stay the same function between calls, or the whole order is built
    // anew. `getSearchText` is passed to fill its cache for new and changed contacts.
    return this.order.sort(this.chats, compareTimes, getSearchText)
  }

  @computed get cResults(): readonly ShortContact[] {
    return this.pick(this.filter(this.chats), this.chats, this.cSortedChats)
  }

  @computed get cResultsBadge(): string | null {
    return this.cHasCriteria ? toBadge(this.cResults.length) : null
  }

  /** The order counts as it sorts, and nobody can observe it: the sorted chats tell when it has changed. */
  @computed get cWarningBadge(): string | null {
    // Reading the sorted chats first is what brings `unreadCount` up to date. A changed contact
    // gives a new array even if it keeps its place, so the badge follows.
    return this.cSortedChats.length ? toBadge(this.order.unreadCount) : null
  }
}

export class SearchContacts extends LocalScopeStore {
  readonly supportedPostFilters = CONTACTS_POST_FILTERS
  readonly cWarningBadge = null
  /**
   * One order for each book: a shared one would start over whenever another book is shown.
   */
  private readonly orders = new Map<string, ContactOrder>()

  constructor(manager: SearchManager) {
    super('SearchContacts', manager)
  }

  /**
   * The function stays the same until the session, the name order or the language changes. A new
   * one comes with an empty cache of names and makes each book sort anew.
   */
  @computed private get cCompareNames() {
    const { session } = this.manager.mode
    const lastNameIsFirst = session?.userSettingsStore.oLastNameIsFirst
    const { compare } = new Intl.Collator(session?.userSettingsStore.oInterfaceLanguage)
    const names = new WeakMap<SearchContact, string>()
    const getName = (contact: SearchContact) => {
      // Sorting asks for a name many times, so it is made once for each contact object; a replaced
      // contact gets a new one.
      const name = names.get(contact) ?? getContactFullName(contact, false, lastNameIsFirst)
      names.set(contact, name)
      return name
    }
    return (a: SearchContact, b: SearchContact) => compare(getName(a), getName(b))
  }

  private sortBook(id: string, members: Contacts) {
    const order = this.orders.get(id) ?? new ContactOrder()
    this.orders.set(id, order)
    return order.sort(members, this.cCompareNames, getSearchText)
  }

  /** By the ids of the contact books, in their order. */
  @computed get cAllResults(): ReadonlyMap<string, Contacts> {
    // All books are filtered, not just the active one: the badge and `setContactBookWithResults`
    // need them.
    return new Map((this.books?.cSortedContactBooks ?? []).map(book => [book.oData.id, this.filter(book.oMembers)]))
  }

  @computed get cResults(): readonly ShortContact[] {
    const id = this.books?.oActiveContactBookId ?? ''
    const members = this.books?.cSortedContactBooks.find(book => book.oData.id === id)?.oMembers
    const results = this.cAllResults.get(id)
    // Only the active book is sorted; if it isn't among the books, the list is empty.
    return members && results ? this.pick(results, members, this.sortBook(id, members)) : []
  }

  @computed get cNoCriteria(): boolean {
    return !this.cHasCriteria
  }

  @computed get cResultsBadge(): string | null {
    if (this.cNoCriteria) return null
    // Counts per book: a contact found in two books counts twice.
    return toBadge([...this.cAllResults.values()].reduce((sum, results) => sum + results.size, 0))
  }

  /** Opens the first contact book that holds a result; false when none does. */
  setContactBookWithResults(): boolean {
    // The map keeps the order of the books, so the first match is the topmost. Without a match
    // `id` is undefined and the active book stays.
    const [id] = [...this.cAllResults].find(([, results]) => results.size) ?? []
    if (id) this.books?.setActiveContactBookId(id)
    return Boolean(id)
  }
}

/** Folders of messages are still to come; their tab is there already. */
export class SearchFolders extends SearchScopeStore {
  readonly cResults = []
  readonly cResultsBadge = null
  readonly cWarningBadge = null
  readonly cNoCriteria = false

  constructor(manager: SearchManager) {
    super('SearchFolders', manager)
  }
}
