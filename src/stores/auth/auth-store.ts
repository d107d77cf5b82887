import { actionBound, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { FetchedPart } from 'src/core/loading/fetched-part'
import type { RootStore } from '../root-store'
import type { SearchManager } from '../search/search-manager'
import type { SearchMode } from '../search/search-mode'
import { AuthMode } from './auth-mode'
import { LoginStore } from './login-store'

/** The state of the sign-in panel. */
export class AuthStore extends BaseStore {
  readonly loginStore: LoginStore
  /** Comes when somebody registers, or has to confirm it. */
  readonly registerStore = new FetchedPart(async () => {
    const { RegisterStore } = await import('./register-store')
    return new RegisterStore(this._root, this)
  })
  /** Comes when somebody can't log in. */
  readonly supportStore = new FetchedPart(async () => {
    const { SupportStore } = await import('./support-store')
    return new SupportStore(this._root)
  })

  @observable accessor oAuthMode = AuthMode.Login
  /** Of the picker that is open: a form asks for a company, a department or administrators. */
  @observableRef accessor oSearch: SearchManager | null = null

  constructor(readonly _root: RootStore) {
    super('AuthStore')
    this.loginStore = new LoginStore(_root, this)
    this.setupReactions(
      reaction(() => this.oAuthMode, this.leaveMode),
      reaction(() => _root.sessionsStore.cActiveSession, this.closeSearch),
    )
  }

  @bind private leaveMode(_: AuthMode, left: AuthMode) {
    if (left === AuthMode.Support) this.supportStore.oPart?.reset()
  }

  /** Nobody loses a form that is half filled by a touch beside it. */
  @bind @log('mode') chooseMode(mode: AuthMode) {
    const registration = this.registerStore.oPart
    if (mode === AuthMode.Login && registration?.isChanged) registration.setAsksToLeave(true)
    else this.setAuthMode(mode)
  }

  @actionBound @log('mode') setAuthMode(mode: AuthMode) {
    this.oAuthMode = mode
  }

  @bind @log('mode') async openSearch(mode: SearchMode) {
    const { SearchManager } = await import('../search/search-manager')
    if (this.destroyed) return
    this.closeSearch()
    const session = this._root.sessionsStore.cActiveSession ?? undefined
    this.setSearch(new SearchManager({ ...mode, session }, this._root))
  }

  @bind @log() closeSearch() {
    this.oSearch?.destroy()
    this.setSearch(null)
  }

  @actionBound @log() setSearch(search: SearchManager | null) {
    this.oSearch = search
  }

  @bind override destroy() {
    this.closeSearch()
    this.registerStore.close()
    this.loginStore.destroy()
    this.supportStore.close()
    super.destroy()
  }
}
