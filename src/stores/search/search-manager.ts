import { BaseStore } from 'src/core/base-store'
import type { RootStore } from '../root-store'
import type { SearchMode, SearchScope } from './search-mode'
import type { SearchScopeStore, UserFilters } from './search-scope-store'

export type SearchRequest = {
  id: number
  words: readonly string[]
  userFilters: UserFilters
  /** False while the remote scopes search. */
  ready: boolean
}

export declare class SearchManager extends BaseStore {
  readonly mode: SearchMode
  readonly scopes: ReadonlyMap<SearchScope, SearchScopeStore>
  oActiveScope: SearchScope
  oPhrase: string
  oUserFilters: UserFilters
  oRequest: SearchRequest
  oShowFiltersModal: boolean
  oMultiselection: boolean
  readonly cActiveScope: SearchScopeStore
  readonly cUniqWords: readonly string[]
  constructor(mode: SearchMode, root: RootStore)
  setPhrase(value: string): void
  setActiveScope(value: SearchScope): void
  searchAllScopes(): Promise<void>
  autoSelectScopeWithResults(): void
  openFiltersModal(): void
  closeFiltersModal(values?: UserFilters): void
  removeFilter(name: string): void
  removeValueFromFilter(name: string, value: string): void
  enableMultiselection(): void
  disableMultiselection(): void
  getCleanUserFilters(names: readonly string[]): UserFilters
}
