/*
 * Lists the people of the company that the search mode names and turns two counts of the answer
 * into badges. Paging, dropping late answers and keeping a failure are inherited; this class
 * supplies the request, the adapter for a row and the condition for asking. The number of open
 * requests comes with a page, so it is stored and cleared together with the inherited state.
 */
import { actionBound, computed, observable } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { SearchedUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import { type RemoteQuery, RemoteScopeStore, SEARCH_PAGE_SIZE, type SearchPage } from './remote-scope-store'
import type { SearchManager } from './search-manager'
import { toBadge, USER_FILTER_FIELDS } from './search-scope-store'

type CompanyPage = SearchPage & { participation_requests?: number }

/** The people of one company, those included whom it hasn't accepted yet. */
export class SearchCompany extends RemoteScopeStore<CompanyPage> {
  readonly staticFilters: Readonly<Record<string, string>>
  readonly supportedUserFilters = [...USER_FILTER_FIELDS, 'departments']
  readonly cNoCriteria = false
  /** How many ask to belong to the company; null before a search. */
  @observable accessor oCompanyRequests: number | null = null

  constructor(manager: SearchManager) {
    super('SearchCompany', manager)
    const { company } = manager.mode
    this.staticFilters = {
      sort_by: 'name_sort',
      sort_order: 'asc',
      account_type: 'business',
      ...(company && { id: company.id }),
    }
  }

  @computed get cResultsBadge(): string | null {
    return this.cHasCriteria ? toBadge(this.oTotal) : null
  }

  @computed get cWarningBadge(): string | null {
    return toBadge(this.oCompanyRequests)
  }

  /**
   * While this is false, a fresh query still empties the list but sends nothing.
   */
  protected get isReady() {
    return Boolean(this.manager.mode.session && this.manager.mode.company)
  }

  protected fetchPage({ offset, words, filters, restData }: RemoteQuery) {
    return RestApi.searchUsersByCompany(SEARCH_PAGE_SIZE, offset, words, filters, restData)
  }

  protected adaptRow(row: SearchedUser) {
    return Adapters.Rest.getSearchedContact(row, true)
  }

  /**
   * A later page without the field sets the count back to null.
   */
  @actionBound protected override addPage(page: CompanyPage) {
    super.addPage(page)
    this.oCompanyRequests = page.participation_requests ?? null
  }

  /**
   * Runs before each fresh search, so the old count disappears along with the old rows.
   */
  @actionBound protected override reset() {
    super.reset()
    this.oCompanyRequests = null
  }
}
