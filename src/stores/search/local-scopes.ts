import { computed } from 'mobx'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import type { SearchContact } from '../contacts/contacts-store'
import { getFilteredResults, getSearchText } from './filter-contacts'
import { CHATS_POST_FILTERS, CONTACTS_POST_FILTERS } from './post-filters'
import type { SearchManager } from './search-manager'
import { SearchScopeStore, toBadge } from './search-scope-store'

type Contacts = ReadonlyMap<string, SearchContact>

const NOBODY: Contacts = new Map()

/** Sorted and read before anybody types: then contacts are only left out. */
function sortContacts(contacts: Contacts, compare: (a: SearchContact, b: SearchContact) => number): Contacts {
  contacts.forEach(getSearchText)
  return new Map([...contacts].sort(([, a], [, b]) => compare(a, b)))
}

abstract class LocalScopeStore extends SearchScopeStore {
  protected filter(contacts: Contacts): Contacts {
    return getFilteredResults(contacts, this.cWords, this.cCleanFilters, this.oActivePostFilters)
  }

  protected get books() {
    return this.manager.mode.session?.contactBooksManagerStore
  }
}

export class SearchChats extends LocalScopeStore {
  readonly supportedPostFilters = CHATS_POST_FILTERS
  readonly cNoCriteria = false

  constructor(manager: SearchManager) {
    super('SearchChats', manager)
  }

  @computed private get cSortedChats(): Contacts {
    const getTime = ({ statuses }: SearchContact) => statuses?.updatedAt ?? 0
    return sortContacts(this.books?.oChats ?? NOBODY, (a, b) => getTime(b) - getTime(a))
  }

  @computed get cResults(): readonly ShortContact[] {
    return [...this.filter(this.cSortedChats).values()]
  }

  @computed get cResultsBadge(): string | null {
    return this.cHasCriteria ? toBadge(this.cResults.length) : null
  }

  @computed get cWarningBadge(): string | null {
    const chats = [...(this.books?.oChats.values() ?? [])]
    return toBadge(chats.reduce((sum, { statuses }) => sum + (statuses?.unreadCount ?? 0), 0))
  }
}

export class SearchContacts extends LocalScopeStore {
  readonly supportedPostFilters = CONTACTS_POST_FILTERS
  readonly cWarningBadge = null

  constructor(manager: SearchManager) {
    super('SearchContacts', manager)
  }

  @computed private get cSortedBooks(): ReadonlyMap<string, Contacts> {
    const { session } = this.manager.mode
    const lastNameIsFirst = session?.userSettingsStore.oLastNameIsFirst
    const { compare } = new Intl.Collator(session?.userSettingsStore.oInterfaceLanguage)
    const sortByName = (members: Contacts) => {
      const names = new Map(
        [...members.values()].map(member => [member, getContactFullName(member, false, lastNameIsFirst)]),
      )
      return sortContacts(members, (a, b) => compare(names.get(a)!, names.get(b)!))
    }
    return new Map((this.books?.cSortedContactBooks ?? []).map(book => [book.oData.id, sortByName(book.oMembers)]))
  }

  /** By the ids of the contact books, in their order. */
  @computed get cAllResults(): ReadonlyMap<string, Contacts> {
    return new Map([...this.cSortedBooks].map(([id, members]) => [id, this.filter(members)]))
  }

  @computed get cResults(): readonly ShortContact[] {
    return [...(this.cAllResults.get(this.books?.oActiveContactBookId ?? '')?.values() ?? [])]
  }

  @computed get cNoCriteria(): boolean {
    return !this.cHasCriteria
  }

  @computed get cResultsBadge(): string | null {
    if (this.cNoCriteria) return null
    return toBadge([...this.cAllResults.values()].reduce((sum, results) => sum + results.size, 0))
  }

  /** Opens the first contact book that holds a result; false when none does. */
  setContactBookWithResults(): boolean {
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
