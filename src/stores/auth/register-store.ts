import { actionBound, observable, reaction } from 'mobx'
import type { Fields } from 'src/api/bodies'
import { type ApiResult, describeFailure, isRetryable } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'
import { endUnusedLogin } from '../session/end-login'
import { UserDataStore } from '../user-data/user-data-store'
import { AuthMode } from './auth-mode'
import type { AuthStore } from './auth-store'

const REGISTRATION_GONE_CODE = 410

/** A new account, from its form to the mailed code; also the code for one that was registered earlier. */
export class RegisterStore extends UserDataStore {
  /** Names the account whose code is waited for, when it wasn't registered here. */
  @observable accessor activeUsername = ''
  /** The form was sent at least once. */
  @observable accessor submitted = false

  /** Something was typed and isn't sent. */
  @observable accessor isChanged = false
  /** Whoever turns to the sign-in would lose it, and is asked first. */
  @observable accessor asksToLeave = false
  /** Counts how often everything was begun anew: an answer to what was sent before concerns nobody. */
  private beginnings = 0
  /** The one whose code was sent without an answer, and perhaps taken. */
  private unanswered = -1

  constructor(
    root: RootStore,
    readonly _authStore: AuthStore,
  ) {
    super(root, 'Register')
    this.setupReactions(
      reaction(
        () => this.accountType,
        (_, before) => before && this.resetData(),
      ),
      reaction(() => _authStore.oAuthMode, this.leave),
    )
  }

  /** A registration outlives the step to its code and back. Who has the code is led there by logging in, too. */
  @bind private leave(mode: AuthMode) {
    if (mode !== AuthMode.Register && mode !== AuthMode.Confirm) this.reset()
  }

  get delayedConfirmationMode(): boolean {
    return this.activeUsername !== ''
  }
  override get email(): string {
    return this.delayedConfirmationMode ? '' : super.email
  }
  override get isExistingData(): boolean {
    return super.isExistingData || this.submitted
  }

  /** Its values were handed over before. */
  @bind @log() async sendForm(): Promise<void> {
    const { _anonRlStore } = this._userDataValidatorStore
    const access = _anonRlStore.cAnonRlRestData
    if (!access || this.processing || !this.accountType) return
    this.setErrors(new Map())
    this.setProcessing(true)
    this.setSubmitted(true)
    const { beginnings } = this
    const isWanted = () => beginnings === this.beginnings && !this.destroyed
    try {
      const payload = await this.getMappedPayload()
      if (!isWanted()) return
      const result = await this.register(payload)
      if (!isWanted() || !_anonRlStore.validateRlResponse(result)) return
      if (!result.success) return this.addErrors(describeFailure(result))
      this.setUuid(result.data.uuid)
      this.setActiveUsername('')
      this._authStore.setAuthMode(AuthMode.Confirm)
    } catch (error) {
      if (isWanted()) this.addError(describeException(error))
    } finally {
      if (isWanted()) this.setProcessing(false)
    }
  }

  private register(payload: Fields): Promise<ApiResult<{ uuid: string }>> {
    const { cAnonRlRestData, cPrivateAnonRlRestData } = this._userDataValidatorStore._anonRlStore
    const send = {
      [AccountType.Private]: RestApi.registerPrivateUser,
      [AccountType.Company]: RestApi.registerCompany,
      [AccountType.BusinessUser]: RestApi.registerBusinessUser,
      [AccountType.Department]: RestApi.registerDepartment,
    }[this.accountType as AccountType.Private]
    const isOfCompany = this.accountType === AccountType.BusinessUser || this.accountType === AccountType.Department
    // Whoever administers a company adds its accounts under their own name.
    const access = (isOfCompany && cPrivateAnonRlRestData) || cAnonRlRestData!
    return send(payload, this.uuid, this.formValues.cwc, access)
  }

  /** Whether the server accepted the code, and nothing else was begun meanwhile. */
  @bind @log() async sendVerificationCode(code: string): Promise<boolean> {
    if (this.processing || !(this.delayedConfirmationMode || this.email)) return false
    this.setErrors(new Map())
    this.setProcessing(true)
    const { beginnings } = this
    try {
      const { cPublicRestData } = this._root.settingsStore
      const result = await RestApi.sendVerificationCode(code, this.email, this.activeUsername, cPublicRestData)
      if (isRetryable(result)) this.unanswered = beginnings
      else if (result.code === REGISTRATION_GONE_CODE && this.unanswered === beginnings)
        result.errors = [{ message: 'content.descriptions.quick_invite_account_activated' }]
      if (beginnings !== this.beginnings) {
        // The account is there, but nobody waits for it any more.
        const { id, token } = (result.success && result.data) || {}
        if (id && token) void endUnusedLogin(id, token, cPublicRestData)
        return false
      }
      if (result.success) return await this.enter(result.data ?? {})
      reportFailure(result)
      if (result.code === REGISTRATION_GONE_CODE) {
        this._authStore.setAuthMode(AuthMode.Login)
        this.reset()
      }
      return false
    } finally {
      if (beginnings === this.beginnings) this.setProcessing(false)
    }
  }

  /** False when the registration was given up meanwhile. */
  private async enter({ id, token }: { id?: string; token?: string }): Promise<boolean> {
    const { sessionsStore, settingsStore, oUrlParserManagerStore } = this._root
    const { username } = this
    const { password } = this.formValues
    if (!id || !token) {
      if (this.delayedConfirmationMode) this.reset()
      return true
    }
    if (this.delayedConfirmationMode || this.destroyed) {
      // Who confirms an earlier registration signs in afterwards, with the password.
      void endUnusedLogin(id, token, settingsStore.cPublicRestData)
      this.reset()
      return true
    }
    oUrlParserManagerStore.oUrlAuthParserStore?.destroy()
    const { beginnings } = this
    const isGivenUp = () => beginnings !== this.beginnings
    const isWanted = () => !this.destroyed && !isGivenUp()
    // The account is there now: who can't get in here finds the sign-in form.
    await sessionsStore
      .createSession({ userId: id, token, username, password, firstLogin: true, isWanted })
      .catch(error => BaseStore.emitError(describeException(error)))
    return !isGivenUp()
  }

  @actionBound @log() override resetData() {
    super.resetData()
    this.submitted = false
    this.processing = false
    this.beginnings++
  }

  @actionBound @log() override reset() {
    super.reset()
    this.activeUsername = ''
  }

  @actionBound @log('value') setActiveUsername(value: string) {
    this.activeUsername = value
  }
  @actionBound @log('value') setIsChanged(value: boolean) {
    this.isChanged = value
    this.asksToLeave = false
  }
  @actionBound @log('value') setAsksToLeave(value: boolean) {
    this.asksToLeave = value
  }
  @actionBound @log('value') setSubmitted(value: boolean) {
    this.submitted = value
  }
}
