import { actionBound, computed, observable, observableRef } from 'mobx'
import { fetchRemotePicture, hasPublicPicture } from 'src/api/remote-picture'
import { type ApiResult, describeFailure, type RestData } from 'src/api/rest-core'
import { bind } from 'src/core/base/decorators'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import type { SearchedUser } from 'src/core/records/remote-records'
import { validateUserId } from 'src/core/accounts/user-id'
import type { ShortContact } from 'src/storage/records'
import type { UserFilters } from './filter-contacts'
import { type RemoteActions, SearchScopeStore } from './search-scope-store'

export const SEARCH_PAGE_SIZE = 30
const KEPT_PICTURES = 200

export type SearchPage = { items: SearchedUser[]; total: number }
export type RemoteQuery = { offset: number; words: string; filters: Record<string, string>; restData: RestData }

const REMOTE_NAMES: Readonly<Record<string, string>> = {
  postalCode: 'postal_code',
  firstName: 'first_name',
  spokenLanguages: 'spoken_languages',
}

/** User filters as the back end reads them. */
export function adaptRemoteFilters(filters: UserFilters): Record<string, string> {
  const adapt = (name: string, value: UserFilters[string]) => {
    if (name === 'spokenLanguages') return Array.isArray(value) ? value.join(',') : ''
    return String(value ?? '')
  }
  return Object.fromEntries(
    Object.entries(filters).map(([name, value]) => [REMOTE_NAMES[name] ?? name, adapt(name, value)]),
  )
}

/** Pages through a search of the back end. Only the answer to the newest question counts. */
export abstract class RemoteScopeStore<Page extends SearchPage = SearchPage> extends SearchScopeStore {
  abstract override readonly staticFilters: Readonly<Record<string, string>>
  readonly actions: RemoteActions = {
    search: () => this.query(true),
    loadMore: () => this.query(false),
    reset: () => this.reset(),
  }

  @observable accessor oLoading = false
  /** As the back end counts them; null before a search. */
  @observable accessor oTotal: number | null = null
  @observableRef accessor oResults: readonly ShortContact[] = []
  @observableRef accessor oFailure: ErrorEntry | null = null

  @computed get cResults(): readonly ShortContact[] {
    return this.oResults
  }

  override get progress() {
    return this.oLoading ? 'searching' : 'done'
  }

  /** Nobody may conclude from an empty list that somebody doesn't exist. */
  override get failure() {
    return this.oFailure
  }

  private run = 0
  /** Rows that came, shown or not. */
  private received = 0
  private pictures = new Map<string, Promise<string | null>>()

  protected abstract fetchPage(query: RemoteQuery): Promise<ApiResult<Page>>
  protected abstract adaptRow(row: SearchedUser): ShortContact
  /** Whether there is somebody to ask for. */
  protected abstract get isReady(): boolean

  private async query(fresh: boolean): Promise<void> {
    if (fresh) this.reset()
    if (!this.isReady || (!fresh && (this.oLoading || this.received >= (this.oTotal ?? 0)))) return
    const run = ++this.run
    this.setLoading(true)
    const { mode, oRequest, _root } = this.manager
    const result = await this.fetchPage({
      offset: this.received,
      words: oRequest.words.join(' '),
      filters: { ...this.staticFilters, ...adaptRemoteFilters(this.cCleanFilters) },
      restData: mode.session?.cPrivateRestData ?? _root.settingsStore.cPublicRestData,
    })
    if (run !== this.run) return
    if (result.success) this.addPage(result.data)
    else this.fail(describeFailure(result)[0])
  }

  @actionBound protected addPage({ items, total }: Page) {
    this.received += items.length
    const known = new Set(this.oResults.map(({ id }) => id))
    // People who joined meanwhile move rows to the next page; a damaged id could name somebody else.
    const rows = items.filter(
      row => !known.has(row.quorl_id) && known.add(row.quorl_id) && validateUserId(row.quorl_id),
    )
    this.oResults = [...this.oResults, ...rows.map(row => ({ ...this.adaptRow(row), avatar: undefined }))]
    this.oTotal = items.length ? total : this.received // an empty page ends the list, whatever was counted before
    this.oLoading = false
    for (const row of rows) void this.loadPicture(row)
  }

  /** Names are shown at once, pictures as they come; the next search knows them already. */
  private async loadPicture({ quorl_id: id, avatar: url, account_type: type }: SearchedUser) {
    const { session } = this.manager.mode
    if (!url || !(session || hasPublicPicture(type))) return
    if (this.pictures.size > KEPT_PICTURES) this.pictures.clear()
    const picture = this.pictures.get(url) ?? fetchRemotePicture(url, id, session?.oToken)
    this.pictures.set(url, picture)
    const avatar = await picture
    if (avatar) this.setPicture(id, avatar)
    else this.pictures.delete(url)
  }

  @actionBound private setPicture(id: string, avatar: string) {
    if (!this.oResults.some(contact => contact.id === id)) return
    this.oResults = this.oResults.map(contact => (contact.id === id ? { ...contact, avatar } : contact))
  }

  @actionBound protected reset() {
    this.run++
    this.received = 0
    this.oLoading = false
    this.oFailure = null
    this.oTotal = null
    this.oResults = []
  }

  @actionBound private setLoading(value: boolean) {
    this.oLoading = value
    this.oFailure = null
  }

  @actionBound private fail(failure: ErrorEntry) {
    this.oLoading = false
    this.oFailure = failure
  }

  @bind override destroy() {
    this.run++
    this.pictures.clear()
    super.destroy()
  }
}
