/*
 * Searches the directory for people, companies or departments, depending on the search mode. The
 * constructor fixes the filters that follow from the mode, and the inherited query merges them
 * with those of the user. Whether the phrase is long enough decides both what counts as a
 * criterion and whether a request is sent.
 */
import { computed } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { SearchedUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import { type RemoteQuery, RemoteScopeStore, SEARCH_PAGE_SIZE } from './remote-scope-store'
import type { SearchManager } from './search-manager'
import { SearchModeType } from './search-mode'

/** A shorter word alone would find half the world. */
const MIN_SEARCH_WORD_LENGTH = 2

const ACCOUNT_TYPES: Partial<Record<SearchModeType, string>> = {
  [SearchModeType.AssignCompany]: 'company',
  [SearchModeType.AssignDepartment]: 'department',
}

/** Everybody who wants to be found. */
export class SearchDirectory extends RemoteScopeStore {
  readonly staticFilters: Readonly<Record<string, string>>
  readonly cResultsBadge = null
  readonly cWarningBadge = null

  /**
   * Modes missing from ACCOUNT_TYPES ask for 'all'. Only a search for departments is narrowed to a
   * company.
   */
  constructor(manager: SearchManager) {
    super('SearchDirectory', manager)
    const { type, company } = manager.mode
    this.staticFilters = {
      sort_by: 'name_sort',
      sort_order: 'asc',
      account_type: ACCOUNT_TYPES[type] ?? 'all',
      ...(type === SearchModeType.AssignDepartment && company && { company_quorl_id: company.id }),
    }
  }

  @computed get cNoCriteria(): boolean {
    // The departments of one company are few.
    if (this.manager.mode.type === SearchModeType.AssignDepartment) return false
    // No words, or the single word 'a', count as no criteria; the words 'a' and 'b' together are
    // enough.
    const [word = '', ...others] = this.cWords
    return !others.length && word.length < MIN_SEARCH_WORD_LENGTH
  }

  protected get isReady() {
    return !this.cNoCriteria
  }

  protected fetchPage({ offset, words, filters, restData }: RemoteQuery) {
    return RestApi.searchUsers(SEARCH_PAGE_SIZE, offset, words, this.manager.mode.type, filters, restData)
  }

  protected adaptRow(row: SearchedUser) {
    return Adapters.Rest.getSearchedContact(row)
  }
}
