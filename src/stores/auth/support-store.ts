import { actionBound, observable } from 'mobx'
import type { LoginHelp } from 'src/api/bodies'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'

export const LoginHelpAction = {
  ForgotUsername: 'username_forgotten',
  ForgotPassword: 'password_forgotten',
  PasswordReset: 'password_reset',
  ResetConfirmationCode: 'reset_confirmation_code',
  ResetUnlockCode: 'reset_unlock_code',
  UnlockAccount: 'unlock',
} as const satisfies Record<string, LoginHelp['action']>
export type LoginHelpAction = LoginHelp['action']

export enum SupportStep {
  ProblemSelect,
  ForgotUsername,
  ResetPasswordChange,
  ResetUnlockCode,
  ResetConfirmationCode,
  UnlockAccount,
}

const STEPS: Partial<Record<LoginHelpAction, SupportStep>> = {
  [LoginHelpAction.ForgotUsername]: SupportStep.ForgotUsername,
  [LoginHelpAction.ForgotPassword]: SupportStep.ResetPasswordChange,
  [LoginHelpAction.ResetConfirmationCode]: SupportStep.ResetConfirmationCode,
  [LoginHelpAction.ResetUnlockCode]: SupportStep.ResetUnlockCode,
  [LoginHelpAction.UnlockAccount]: SupportStep.UnlockAccount,
}

/** One more wrong code than this, and the back end mails a new one. */
const MAX_SUPPORT_CODE_FAILURES = 3

/** Help for people who can't log in, and the unlocking of their accounts. */
export class SupportStore extends BaseStore {
  @observable accessor step = SupportStep.ProblemSelect
  @observable accessor email = ''
  @observable accessor processing = false
  @observable accessor oLockedAccountUsername: string | null = null
  passwordChangeRequestCount = 0
  unlockAccountRequestCount = 0
  /** Counts how often somebody has left: what is answered later is nobody's step. */
  private visits = 0

  constructor(readonly _root: RootStore) {
    super('Support')
  }

  /** An account that a login found locked waits for its code, or has just got it. */
  get isUnlocking(): boolean {
    return this.oLockedAccountUsername !== null || this.step === SupportStep.UnlockAccount
  }

  private ask(attributes: LoginHelp) {
    return RestApi.authHelp(attributes, this._root.settingsStore.cPublicRestData)
  }

  /** Says what is wrong and gives the next count. */
  private reportWrongCode(count: number): number {
    const isLast = count > MAX_SUPPORT_CODE_FAILURES
    BaseStore.emitError({
      message: `flash.errors.${isLast ? 'code_too_many_request_new_sent' : 'confirmation_code_invalid'}`,
    })
    return isLast ? 0 : count + 1
  }

  @bind
  @log('action', 'email', 'username', 'code')
  async sendRequest(action: LoginHelpAction, email = '', username = '', code = '') {
    if (this.processing) return // a second click would mail a second code, and the first be worthless
    this.setProcessing(true)
    const { visits } = this
    const result = await this.ask({
      ...(email && { email }),
      ...(code && { code }),
      ...(username && { username }),
      action,
    })
    if (visits !== this.visits) return
    this.setEmail(email)
    if (!result.success) reportFailure(result)
    else if (action === LoginHelpAction.UnlockAccount && !result.data.success) {
      this.unlockAccountRequestCount = this.reportWrongCode(this.unlockAccountRequestCount)
    } else {
      if (action === LoginHelpAction.UnlockAccount) this.unlockAccountRequestCount = 0
      const step = STEPS[action]
      if (step === undefined) BaseStore.emitError({ message: 'Login problem cannot be processed' })
      else this.setStep(step)
    }
    this.setProcessing(false)
  }

  /** True when the back end accepted the new password. */
  @bind
  @log('code', 'password')
  async sendChangePasswordRequest(code: string, password: string): Promise<boolean> {
    if (this.processing) return false
    this.setProcessing(true)
    const { visits } = this
    const result = await this.ask({ code, email: this.email, password, action: LoginHelpAction.PasswordReset })
    const isAccepted = result.success && result.data.success
    if (visits !== this.visits) return isAccepted
    if (isAccepted) this.passwordChangeRequestCount = 0
    // Nobody has found the code wrong.
    else if (!result.success) reportFailure(result)
    else this.passwordChangeRequestCount = this.reportWrongCode(this.passwordChangeRequestCount)
    this.setProcessing(false)
    return isAccepted
  }

  @bind @log() abortAuthRequest() {
    this.setStep(SupportStep.ProblemSelect)
  }

  /** The locked user name stays. */
  @actionBound @log() reset() {
    this.visits++
    this.processing = false
    this.passwordChangeRequestCount = 0
    this.unlockAccountRequestCount = 0
    this.step = SupportStep.ProblemSelect
    this.email = ''
  }

  @actionBound @log('username') setLockedAccountUsername(username: string | null) {
    this.oLockedAccountUsername = username
  }
  @actionBound @log('value') setStep(value: SupportStep) {
    this.step = value
  }
  @actionBound @log('value') setEmail(value: string) {
    this.email = value
  }
  @actionBound @log('value') setProcessing(value: boolean) {
    this.processing = value
  }
}
