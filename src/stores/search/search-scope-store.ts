import { actionBound, compareStructural, computed, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import type { ShortContact } from 'src/storage/records'
import type { UserFilters } from './filter-contacts'
import type { PostFilter, PostFilters } from './post-filters'
import type { SearchManager } from './search-manager'

/** The filters that every scope supports. */
export const USER_FILTER_FIELDS: readonly string[] = [
  'region',
  'country',
  'city',
  'street',
  'postalCode',
  'firstName',
  'name',
  'spokenLanguages',
]

/** A scope that asks the back end. */
export type RemoteActions = { search(): Promise<void>; loadMore(): Promise<void>; reset(): void }

type SearchProgress = 'searching' | 'done'

export const toBadge = (count: number | null) => (count ? String(count) : null)

/** One source of contacts: it turns the manager's request into results. */
export abstract class SearchScopeStore extends BaseStore {
  /** Sent with each request of a remote scope. */
  readonly staticFilters: Readonly<Record<string, string>> | null = null
  readonly supportedUserFilters: readonly string[] = USER_FILTER_FIELDS
  readonly supportedPostFilters: PostFilters | null = null
  readonly actions?: RemoteActions
  @observableRef accessor oActivePostFilters: readonly PostFilter[] = []

  abstract readonly cResults: readonly ShortContact[]
  abstract readonly cResultsBadge: string | null
  abstract readonly cWarningBadge: string | null
  /** There is nothing yet to search by. */
  abstract readonly cNoCriteria: boolean

  constructor(
    debugName: string,
    protected readonly manager: SearchManager,
  ) {
    super(debugName)
  }

  get progress(): SearchProgress {
    return 'done'
  }

  /** Why the last question got no answer; what came before stays. */
  get failure(): ErrorEntry | null {
    return null
  }

  @computed({ equals: compareStructural }) get cCleanFilters(): UserFilters {
    return this.manager.getCleanUserFilters(this.supportedUserFilters)
  }

  /** The request changes once more when it is answered; its words don't. */
  @computed protected get cWords(): readonly string[] {
    return this.manager.oRequest.words
  }

  @computed protected get cHasCriteria(): boolean {
    return this.cWords.length > 0 || Object.keys(this.cCleanFilters).length > 0
  }

  @actionBound @log('filter') togglePostFilter(filter: PostFilter) {
    const others = this.oActivePostFilters.filter(active => active !== filter)
    const isActive = others.length < this.oActivePostFilters.length
    this.oActivePostFilters = isActive ? others : [...others, filter]
  }

  @actionBound @log('filters') removePostFilters(filters: readonly PostFilter[]) {
    this.oActivePostFilters = this.oActivePostFilters.filter(active => !filters.includes(active))
  }
}
