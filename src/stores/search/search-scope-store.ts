import { BaseStore } from 'src/core/base-store'
import type { ShortContact } from 'src/storage/records'
import type { PostFilter, PostFilterGroup } from './post-filters'

/** User filters by name; languages are a list of codes. */
export type UserFilters = Readonly<Record<string, string | readonly string[] | undefined>>

/** A scope that asks the back end. */
export type RemoteActions = { search(): Promise<void>; loadMore(): Promise<void>; reset(): void }

export declare abstract class SearchScopeStore extends BaseStore {
  readonly staticFilters: Readonly<Record<string, string>> | null
  readonly supportedUserFilters: readonly string[]
  readonly supportedPostFilters: ReadonlyMap<PostFilterGroup, readonly (readonly PostFilter[])[]> | null
  readonly actions?: RemoteActions
  oActivePostFilters: readonly PostFilter[]
  abstract readonly cResults: readonly ShortContact[]
  abstract readonly cResultsBadge: string | null
  abstract readonly cWarningBadge: string | null
  abstract readonly cNoCriteria: boolean
  togglePostFilter(filter: PostFilter): void
  removePostFilters(filters: readonly PostFilter[]): void
}
