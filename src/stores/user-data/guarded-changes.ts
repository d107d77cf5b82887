import { actionBound, observable, observableRef } from 'mobx'
import { type ApiResult, describeFailure } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import { HaystackService } from '../settings/haystack-service'
import type { EditProfileStore } from './edit-profile-store'

export enum GuardedField {
  Email = 'email',
  Password = 'password',
}

type NewEmail = { email: string; password: string }
type NewPassword = { current_password: string; password: string }

/** The e-mail address and the password: what opens an account is changed in a dialog, and only with a password. */
export class GuardedChanges {
  readonly _id = makeTraceId('GuardedChanges')
  @observable accessor oField: GuardedField | null = null
  @observable accessor fieldUpdating = false
  /** Counts once its code is entered. */
  @observable accessor unconfirmedEmail: string | null = null
  /** Why the last request changed nothing. */
  @observableRef accessor oRefusal: ErrorEntry | null = null

  constructor(private readonly store: EditProfileStore) {}

  @actionBound @log('field') open(field: GuardedField) {
    this.oRefusal = null
    this.oField = field
  }
  /** Not before the answer: whoever has left would take a refused change for done, and a done one for cancelled. */
  @actionBound @log() close() {
    if (this.fieldUpdating) return
    this.oRefusal = null
    this.oField = null
  }

  /** True when the server has done what was asked. */
  private async ask(request: () => Promise<ApiResult>): Promise<boolean> {
    if (this.fieldUpdating) return false
    this.setRefusal(null)
    this.setFieldUpdating(true)
    const result = await request()
    this.setFieldUpdating(false)
    if (this.store.destroyed) return false
    if (!result.success) {
      this.store._userDataValidatorStore._anonRlStore.validateRlResponse(result)
      this.store.lock.checkAnswer(result)
      this.setRefusal(describeFailure(result)[0])
    }
    return result.success
  }

  /** Mails a code to the new address. */
  @bind @log('form') async editOwnEmail(form: NewEmail) {
    const access = this.store.getRatedAccess()
    if (access && (await this.ask(() => RestApi.updateOwnEmail(form, access)))) this.setUnconfirmedEmail(form.email)
  }

  /** Of somebody in the company: the new address counts at once. */
  @bind @log('form') async editUserEmail(form: NewEmail) {
    const access = this.store.getRatedAccess()
    if (access && (await this.ask(() => RestApi.updateUserEmail(form, this.store.quorlId, access))))
      this.finish(form.email)
  }

  @bind @log() async sendEmailConfirmation(code: string) {
    const access = this.store.getRatedAccess()
    const email = this.unconfirmedEmail
    if (access && email && (await this.ask(() => RestApi.confirmUpdateUserEmail({ email, code }, access))))
      this.finish(email)
  }

  /** Takes the new address back. */
  @bind @log() async sendWrongEmail() {
    const email = this.unconfirmedEmail
    const { cPrivateRestData } = this.store._session
    if (email && (await this.ask(() => RestApi.resetUnconfirmedUserEmail({ email }, cPrivateRestData)))) this.finish()
  }

  @bind @log('form') async editPassword(form: NewPassword) {
    const { userId, cPrivateRestData, _root } = this.store._session
    if (!(await this.ask(() => RestApi.updateUserPassword(form, cPrivateRestData)))) return
    this.finish()
    // Else this device would forget who is signed in.
    await HaystackService.update(_root.publicDb, userId, null, { Password: form.password })
  }

  @actionBound private finish(newEmail?: string) {
    if (newEmail) this.store.setEmail(newEmail)
    this.unconfirmedEmail = null
    this.close()
  }

  @actionBound @log('value') setFieldUpdating(value: boolean) {
    this.fieldUpdating = value
  }
  @actionBound @log('value') setUnconfirmedEmail(value: string | null) {
    this.unconfirmedEmail = value
  }
  @actionBound @log('value') setRefusal(value: ErrorEntry | null) {
    this.oRefusal = value
  }
}
