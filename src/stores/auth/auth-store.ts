import { actionBound, observable, reaction } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { RootStore } from '../root-store'
import { AuthMode } from './auth-mode'
import { LoginStore } from './login-store'
import { RegisterStore } from './register-store'
import { SupportStore } from './support-store'

/** The state of the sign-in panel. */
export class AuthStore extends BaseStore {
  readonly loginStore: LoginStore
  readonly registerStore: RegisterStore
  readonly supportStore: SupportStore

  @observable accessor oAuthMode = AuthMode.Login

  constructor(readonly _root: RootStore) {
    super('AuthStore')
    this.loginStore = new LoginStore(_root, this)
    this.registerStore = new RegisterStore(_root, this)
    this.supportStore = new SupportStore(_root)
    this.setupReactions(reaction(() => this.oAuthMode, this.leaveMode))
  }

  /** A registration outlives the step to its confirmation and back. */
  @bind private leaveMode(mode: AuthMode, left: AuthMode) {
    if (left === AuthMode.Support) this.supportStore.reset()
    if (left === AuthMode.Register && mode !== AuthMode.Confirm) this.registerStore.reset()
  }

  @actionBound @log('setAuthMode', ['mode']) setAuthMode(mode: AuthMode) {
    this.oAuthMode = mode
  }

  @bind override destroy() {
    for (const store of [this.loginStore, this.registerStore, this.supportStore]) store.destroy()
    super.destroy()
  }
}
