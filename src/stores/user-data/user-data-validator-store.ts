/*
 * Builds the checks that form fields run against the back end. The validate methods return an
 * object whose `validate` first settles what can be told without a request, then goes through
 * `ask`, which turns the reply into true, a message, or false. Requests need the rest data of
 * `_anonRlStore`; while that is absent, the user data store is asked for a captcha and the value
 * counts as invalid for now. Sharing one such store between owners is possible by passing it to
 * the constructor.
 */
import { type ApiResult, describeFailure, type RestData } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { EMAIL_PATTERN } from 'src/core/addresses/email-pattern'
import { composeMessage } from 'src/core/language/message-text'
import { AnonRlStore } from '../auth/anon-rl-store'
import type { RootStore } from '../root-store'
import type { UserDataStore } from './user-data-store'

/** True: valid. A message, or false where there is nothing to say: invalid. */
type Verdict = boolean | string
type Check = { validate: (value: string) => Promise<Verdict> }
type Question = (value: string, uuid: string | null, restData: RestData) => Promise<ApiResult>

const key = (name: string) => `forms.errors.${name}`

/** What only the back end knows of a field: whether somebody else has it, and whether it exists. */
export class UserDataValidatorStore extends BaseStore {
  readonly _anonRlStore: AnonRlStore

  constructor(
    root: RootStore,
    readonly _userDataStore: UserDataStore,
    private readonly given?: AnonRlStore,
  ) {
    super('UserDataValidator')
    this._anonRlStore = given ?? new AnonRlStore(root)
  }

  /** Who has closed the picture needs another one to go on. */
  private askForCaptcha(): Verdict {
    void this._userDataStore.requestCaptcha()
    return key('solve_captcha')
  }

  /** `no` is the message for a clear no. That there was no answer says nothing about the value. */
  private async ask(question: Question, value: string, answer: 'unique' | 'exists', no: string): Promise<Verdict> {
    const restData = this._anonRlStore.cAnonRlRestData
    if (!restData) return this.askForCaptcha()
    const result = await question(value, this._userDataStore.uuid, restData)
    // A refused response makes the field invalid without a message.
    if (!this._anonRlStore.validateRlResponse(result)) return false
    // Compared strictly, so a flag that is absent or anything but true counts as a no.
    if (result.success) return (result.data as Record<string, unknown>)[answer] === true || key(no)
    const [{ message, options }] = describeFailure(result)
    return options ? composeMessage(message, options as Record<string, string>) : message
  }

  @bind validateEmailUniqueAndExists(oldEmail?: string): Check {
    return {
      validate: async email => {
        // Comes before the local tests, so even a malformed address leads to the captcha first.
        if (!this._anonRlStore.oRlToken) return this.askForCaptcha()
        if (!EMAIL_PATTERN.test(email)) return key('invalid_email')
        if (oldEmail && email === oldEmail) return key('email_is_equal_to_old')
        const isUnique = await this.ask(RestApi.validationsCheckEmailUniqueness, email, 'unique', 'email_taken')
        // Whatever isn't true ends here, a message as well as false, and the domain is asked about
        // only for an address that is free.
        if (isUnique !== true) return isUnique
        const exists: Question = (value, _, restData) => RestApi.validationsValidateEmailDomain(value, restData)
        return this.ask(exists, email, 'exists', 'email_domain_does_not_exist')
      },
    }
  }

  @bind validateHomepageExists(): Check {
    const exists: Question = (value, _, restData) => RestApi.validationsValidateHomepageDomain(value, restData)
    return this.check('homePage', exists, 'exists', 'homepage_domain_does_not_exist')
  }

  @bind validateUniqueMobilePhone(): Check {
    return this.check('mobilePhone', RestApi.validationsCheckMobilePhoneUniqueness, 'unique', 'mobile_phone_taken')
  }

  @bind validateUniqueUsername(): Check {
    return this.check(null, RestApi.validationsCheckUsernameUniqueness, 'unique', 'username_taken')
  }

  /** What the account `field` holds already needs no question. */
  private check(
    field: 'homePage' | 'mobilePhone' | null,
    question: Question,
    answer: 'unique' | 'exists',
    no: string,
  ): Check {
    return {
      validate: async value => {
        const isKnown = field && this._userDataStore.isStored && value === this._userDataStore.formValues[field]
        // The order matters: an empty value is valid at once, then the stored one, and only the
        // rest costs a request. With `field` null, as for usernames, nothing counts as known.
        return !value || isKnown || this.ask(question, value, answer, no)
      },
    }
  }

  @bind override destroy() {
    // A store that was passed in belongs to whoever passed it; only the one made here ends with
    // this store.
    if (!this.given) this._anonRlStore.destroy()
    super.destroy()
  }
}
