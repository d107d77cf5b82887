import { actionBound, computed, observable } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { endUnusedLogin } from '../session/end-login'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'
import { AuthMode } from './auth-mode'
import type { AuthStore } from './auth-store'

const REGISTRATION_GONE_CODE = 410

/** The confirmation of an account that was registered earlier. */
export class RegisterStore extends BaseStore {
  /** One of both names the account whose code is waited for. */
  @observable accessor activeEmail = ''
  @observable accessor activeUsername = ''
  @observable accessor processing = false

  constructor(
    readonly _root: RootStore,
    readonly _authStore: AuthStore,
  ) {
    super('Register')
  }

  @computed get delayedConfirmationMode(): boolean {
    return Boolean(this.activeUsername || this.activeEmail)
  }

  /** Whether the server accepted the code. */
  @bind @log() async sendVerificationCode(code: string): Promise<boolean> {
    if (this.processing || !this.delayedConfirmationMode) return false
    this.setErrors(new Map())
    this.setProcessing(true)
    const { cPublicRestData } = this._root.settingsStore
    const result = await RestApi.sendVerificationCode(code, this.activeEmail, this.activeUsername, cPublicRestData)
    if (result.success) {
      // Who confirms an earlier registration signs in afterwards, with the password.
      const { id, token } = result.data ?? {}
      if (id && token) void endUnusedLogin(id, token, cPublicRestData)
      this.reset()
    } else {
      if (result.code === REGISTRATION_GONE_CODE) {
        this._authStore.setAuthMode(AuthMode.Login)
        this.reset()
      }
      reportFailure(result)
    }
    this.setProcessing(false)
    return result.success
  }

  @actionBound @log() reset() {
    this.activeEmail = ''
    this.activeUsername = ''
  }

  @actionBound @log('value') setActiveEmail(value: string) {
    this.activeEmail = value
  }
  @actionBound @log('value') setActiveUsername(value: string) {
    this.activeUsername = value
  }
  @actionBound @log('value') setProcessing(value: boolean) {
    this.processing = value
  }
}
