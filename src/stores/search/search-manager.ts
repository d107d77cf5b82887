/*
 * Takes one search box from the typed phrase to the list on display. New words wait for a quiet
 * time and new filters don't; both end in searchAllScopes, which publishes a numbered request
 * before it asks the scopes. Remote scopes are searched while a remote one is active and otherwise
 * reset. Once the request is ready, a dashboard whose active list is empty moves to another scope
 * and remembers the place it left. Emptying the phrase returns there, unless a scope has been
 * chosen in between.
 */
import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { RootStore } from '../root-store'
import { getUniqWords, type UserFilters } from './filter-contacts'
import { SearchChats, SearchContacts, SearchFolders } from './local-scopes'
import { SearchCompany } from './search-company'
import { SearchDirectory } from './search-directory'
import { type SearchMode, SearchModeType, SearchScope } from './search-mode'
import type { SearchScopeStore } from './search-scope-store'

/** The first scope is active at the start. */
const SEARCH_MODES: Readonly<Record<SearchModeType, readonly SearchScope[]>> = {
  [SearchModeType.AssignAdmin]: [SearchScope.Directory],
  [SearchModeType.AssignCompany]: [SearchScope.Directory],
  [SearchModeType.AssignDepartment]: [SearchScope.Directory],
  [SearchModeType.DashboardUser]: [SearchScope.Chats, SearchScope.Folders, SearchScope.Contacts, SearchScope.Directory],
  [SearchModeType.DashboardGuest]: [SearchScope.Chats, SearchScope.Directory],
  [SearchModeType.CompanyAdmin]: [SearchScope.Company],
}

type SearchRequest = {
  /**
   * Rises by one with every search, so a search that resumes after waiting can tell whether it is
   * still the newest.
   */
  id: number
  /**
   * The words last searched for; during the quiet time they lag behind those in the box.
   */
  words: readonly string[]
  userFilters: UserFilters
  /** False while the remote scopes search. */
  ready: boolean
}

const SCOPES: Readonly<Record<SearchScope, new (manager: SearchManager) => SearchScopeStore>> = {
  [SearchScope.Chats]: SearchChats,
  [SearchScope.Folders]: SearchFolders,
  [SearchScope.Contacts]: SearchContacts,
  [SearchScope.Directory]: SearchDirectory,
  [SearchScope.Company]: SearchCompany,
}

/**
 * The modes with more than one scope, the only ones where switching makes sense.
 */
const DASHBOARD_MODES = [SearchModeType.DashboardUser, SearchModeType.DashboardGuest]

/**
 * An empty string and an empty list both have length 0 and count as no value.
 */
const hasValue = (value: UserFilters[string]) => Boolean(value?.length)

/** What a key in the search box does with the first who is found. */
export type FirstFound = 'open' | 'focus'

/** One search box: its phrase and filters become a request that every scope answers. */
export class SearchManager extends BaseStore {
  readonly scopes: ReadonlyMap<SearchScope, SearchScopeStore>
  private quietTimer: ReturnType<typeof setTimeout> | undefined
  /** What was open before the search has led elsewhere. */
  private left: { scope: SearchScope; bookId?: string | null } | null = null

  @observable accessor oActiveScope: SearchScope
  @observable accessor oPhrase = ''
  @observableRef accessor oUserFilters: UserFilters = {}
  @observableRef accessor oRequest: SearchRequest = { id: 0, words: [], userFilters: {}, ready: true }
  @observable accessor oShowFiltersModal = false
  /** Waits until the list answers what stands in the box. */
  @observable accessor oFirstFound: FirstFound | null = null
  /** How often somebody had to be looked for: the caret belongs into the box then. */
  @observable accessor oPhraseRequests = 0
  /** Results are picked as several addressees. */
  @observable accessor oMultiselection = false

  constructor(
    readonly mode: SearchMode,
    readonly _root: RootStore,
  ) {
    super('SearchManager')
    const scopes = SEARCH_MODES[mode.type]
    // The active scope isn't set yet while the scopes are built, so their constructors can use
    // mode and _root but not cActiveScope.
    this.scopes = new Map(scopes.map(scope => [scope, new SCOPES[scope](this)]))
    this.oActiveScope = scopes[0]
    const quietTime = _root.settingsStore.oGeneralSettings.globalAutoSearchStartsAfter
    // Words are compared by content: going from 'Anna' to 'Anna anna' leaves the one word 'anna'
    // and starts no timer.
    this.setupReactions(
      reaction(
        () => this.cUniqWords,
        () => {
          clearTimeout(this.quietTimer)
          this.quietTimer = setTimeout(() => void this.searchAllScopes(), quietTime)
        },
        { equals: compareStructural },
      ),
      reaction(
        () => this.oUserFilters,
        () => void this.searchAllScopes(),
        { equals: compareStructural },
      ),
      reaction(() => this.oActiveScope, this.handleScopeOpened),
    )
    // Reactions don't fire for the values they start with, so lists that need no phrase would stay
    // empty without this call.
    void this.searchAllScopes()
  }

  @computed get cActiveScope(): SearchScopeStore {
    return this.scopes.get(this.oActiveScope)!
  }

  @computed get cUniqWords(): readonly string[] {
    return getUniqWords(this.oPhrase)
  }

  @computed get cIsAnswered(): boolean {
    // Ready alone isn't enough: until the quiet time is over, the previous request is still ready
    // but has other words.
    return this.oRequest.ready && compareStructural(this.oRequest.words, this.cUniqWords)
  }

  /** Nobody who stood there for an earlier phrase is taken. */
  @bind @log('how') takeFirst(how: FirstFound | null) {
    this.setFirstFound(how)
    // If the words already match, the request under way or finished will do, and no second one is
    // sent.
    if (how && !compareStructural(this.oRequest.words, this.cUniqWords)) void this.searchAllScopes()
  }

  @bind @log() async searchAllScopes(): Promise<void> {
    // After a direct call the waiting timer would repeat the same search.
    clearTimeout(this.quietTimer)
    const id = this.oRequest.id + 1
    // Has to come before the scopes are asked, since the remote query takes its words from
    // oRequest.
    this.setRequest({ id, words: this.cUniqWords, userFilters: this.oUserFilters, ready: false })
    const isRemote = Boolean(this.cActiveScope.actions)
    const remote = [...this.scopes.values()].flatMap(({ actions }) => actions ?? [])
    // The reset also discards answers still on their way and sets the directory's total to null,
    // which handleScopeOpened takes as the sign to search.
    if (isRemote) await Promise.all(remote.map(({ search }) => search()))
    else for (const { reset } of remote) reset()
    if (this.oRequest.id !== id || this.destroyed) return // a newer request decides what is shown
    this.setRequest({ ...this.oRequest, ready: true })
    this.autoSelectScopeWithResults()
  }

  /** Nobody should look at an empty list while another one holds who is searched. */
  @actionBound @log() autoSelectScopeWithResults() {
    const { mode } = this
    const hasCriteria = this.oPhrase !== '' || Object.keys(this.oUserFilters).length > 0
    if (!DASHBOARD_MODES.includes(mode.type) || !mode.session || !hasCriteria) return
    if (this.cActiveScope.cResults.length) return

    // Read before anything is opened, because setActiveScope clears this.left. A place remembered
    // from an earlier jump wins, so several jumps still lead back to the first one.
    const left = this.left ?? this.getPlace()
    this.openScopeWithResults()
    // If nothing has moved, as when the directory was open already, there is nothing to return to.
    this.left = compareStructural(this.getPlace(), left) ? null : left
  }

  private getPlace() {
    return { scope: this.oActiveScope, bookId: this.mode.session?.contactBooksManagerStore?.oActiveContactBookId }
  }

  private openScopeWithResults() {
    const { oActiveScope, scopes } = this
    const contacts = scopes.get(SearchScope.Contacts) as SearchContacts | undefined
    // With the contacts open, another book with results comes before the chats. From elsewhere the
    // chats come first, and the directory is the last resort.
    if (oActiveScope === SearchScope.Contacts && contacts?.setContactBookWithResults()) return
    if (scopes.get(SearchScope.Chats)?.cResults.length) this.setActiveScope(SearchScope.Chats)
    else if (oActiveScope !== SearchScope.Contacts && contacts?.setContactBookWithResults())
      this.setActiveScope(SearchScope.Contacts)
    else this.setActiveScope(SearchScope.Directory)
  }

  /** While another scope was open, the directory was not asked. */
  @bind private handleScopeOpened(scope: SearchScope) {
    const directory = this.scopes.get(SearchScope.Directory)
    if (scope !== SearchScope.Directory || !DASHBOARD_MODES.includes(this.mode.type)) return
    // The total is null after a reset or a failure, so reopening asks again, while a list that was
    // answered or is loading is left alone.
    if (directory instanceof SearchDirectory && directory.oTotal === null && !directory.oLoading)
      void directory.actions.search()
  }

  getCleanUserFilters(names: readonly string[]): UserFilters {
    // Reads the filters of the request, not those just edited, so they belong to the same search
    // as the words.
    const { userFilters } = this.oRequest
    return Object.fromEntries(
      Object.entries(userFilters).filter(([name, value]) => names.includes(name) && hasValue(value)),
    )
  }

  @actionBound @log('values') closeFiltersModal(values?: UserFilters) {
    // Merges into a new object; the property is tracked by reference, so changing it in place
    // would start no search.
    if (values) this.oUserFilters = { ...this.oUserFilters, ...values }
    this.oShowFiltersModal = false
  }

  /** A region means nothing without its country. */
  @actionBound @log('name') removeFilter(name: string) {
    if (!hasValue(this.oUserFilters[name])) return
    const removed = name === 'country' ? ['country', 'region'] : [name]
    this.oUserFilters = Object.fromEntries(
      Object.entries(this.oUserFilters).filter(([filter]) => !removed.includes(filter)),
    )
  }

  @actionBound @log('name', 'value') removeValueFromFilter(name: string, value: string) {
    // A filter with a single value isn't a list and stays untouched.
    const values = this.oUserFilters[name]
    if (!Array.isArray(values)) return
    this.oUserFilters = { ...this.oUserFilters, [name]: values.filter(item => item !== value) }
  }

  /** Who has found somebody, or gives up, is back where the search began. */
  @actionBound @log('value') setPhrase(value: string) {
    this.oPhrase = value
    this.oFirstFound = null
    if (value || !this.left) return
    // Both parts are taken out first, because setActiveScope forgets the remembered place.
    const { scope, bookId } = this.left
    this.setActiveScope(scope)
    if (bookId) this.mode.session?.contactBooksManagerStore?.setActiveContactBookId(bookId)
  }
  @actionBound @log('value') setActiveScope(value: SearchScope) {
    // Even choosing the scope that is already open counts as a decision, so clearing the phrase
    // later leads nowhere else.
    this.left = null
    this.oActiveScope = value
  }
  @actionBound @log('value') setFirstFound(value: FirstFound | null) {
    this.oFirstFound = value
  }
  @actionBound @log() requestPhrase() {
    this.oPhraseRequests++
  }
  @actionBound private setRequest(value: SearchRequest) {
    this.oRequest = value
  }
  @actionBound @log() openFiltersModal() {
    this.oShowFiltersModal = true
  }
  @actionBound @log() enableMultiselection() {
    this.oMultiselection = true
  }
  @actionBound @log() disableMultiselection() {
    this.oMultiselection = false
  }

  @bind override destroy() {
    // A timer left running would start a search on scopes that are already destroyed.
    clearTimeout(this.quietTimer)
    for (const scope of this.scopes.values()) scope.destroy()
    super.destroy()
  }
}
