/*
 * Holds one account while a form edits it, and turns it into the body of a request. Input replaces
 * whole objects and sets, and the reactions from the constructor draw the consequences: they load
 * the company's profile, keep privacy consistent and ask for a captcha. The account type steers
 * much of this, from default privacy to the names of the fields, and must be chosen before a
 * payload is made. Sending is left to subclasses, which get the body from `getMappedPayload`.
 * Whoever creates a store has to destroy it, as it owns several others.
 */
import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import type { Fields } from 'src/api/bodies'
import { type AccountField, COMPANY_FIELDS, UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { UserFields } from 'src/storage/adapters/general-settings'
import { getResizedImage } from 'src/storage/media/pictures'
import { reportFailure } from '../report-failure'
import type { RootStore } from '../root-store'
import { findAccountOption, ProfilePrivacy } from './account-options'
import { isHiddenByCompany } from './company-values'
import { filterFields, USER_FIELD_NAME_MAPS } from './field-names'
import { getDefaultFormValues, type UserField, type UserFormValues } from './form-values'
import type { AnonRlStore } from '../auth/anon-rl-store'
import type { SessionStore } from '../session/session-store'
import { EconomicSectorsStore } from './economic-sectors-store'
import type { AccountState } from './merge-changes'
import { createPayload } from './payload'
import { UserDataValidatorStore } from './user-data-validator-store'
import { UserProfileStore } from './user-profile-store'

const AVATAR_SIZE = 200
const AVATAR_QUALITY = 0.8

/** Blanks belong to a password only. */
const trimTexts = (values: Partial<UserFormValues>): Partial<UserFormValues> =>
  Object.fromEntries(
    Object.entries(values).map(([field, value]) => [
      field,
      typeof value === 'string' && field !== 'password' ? value.trim() : value,
    ]),
  )

/**
 * False for null as well, so before a type is chosen, `email` and `username` read the corporate
 * fields.
 */
const isPerson = (type: AccountType | null) => type === AccountType.Private || type === AccountType.BusinessUser

/** The account that a form is about: its values, who may see them, and how they are sent. */
export abstract class UserDataStore extends BaseStore {
  static readonly MAX_ASSIGNED_COMPANIES_AMOUNT = 1
  static readonly MAX_ASSIGNED_DEPARTMENTS_AMOUNT = 1

  readonly _userDataValidatorStore: UserDataValidatorStore
  readonly economicSectorsStore: EconomicSectorsStore
  /** Of somebody whom the form names. */
  readonly userProfileStore: UserProfileStore
  /** Of the company that the account belongs to. */
  readonly companyProfile: UserProfileStore

  @observable accessor processing = false
  /** The server's name for the account; a registration has it once it was sent. */
  @observable accessor uuid: string | null = null
  /**
   * Null until a type is chosen; there are no field settings and no default privacy without one.
   */
  @observable accessor accountType: AccountType | null = null
  /**
   * Watched by reference, like the members below: a change inside the object goes unnoticed, so it
   * has to be replaced by a new one.
   */
  @observableRef accessor formValues: UserFormValues = getDefaultFormValues()
  /**
   * Sent along with the field of the same name.
   */
  @observableRef accessor connectionIds: Partial<Record<UserField, string>> = {}
  @observableRef accessor privateFields: readonly UserField[] = []
  /**
   * Single fields that show the company's value now, whereas the switches below stand for whole
   * groups of fields.
   */
  @observableRef accessor useCompanyInfoFields: ReadonlySet<UserField> = new Set()
  /**
   * At first every group is switched on.
   */
  @observableRef accessor useCompanyInfoSlugs: ReadonlySet<UseCompanyInfoSlug> = new Set(
    Object.values(UseCompanyInfoSlug),
  )
  /** What the chosen type of account is for. */
  @observable accessor accountTypeModalIsVisible = false
  @observable accessor preventShowingMeAgainProp = false

  /** Who edits an account is signed in, and sees more; `anonRlStore` is theirs then, so that they solve one captcha. */
  constructor(
    readonly _root: RootStore,
    debugName = 'UserData',
    session?: SessionStore,
    anonRlStore?: AnonRlStore,
  ) {
    // The validator store has to exist before the reactions, since the one for the captcha reaches
    // through it.
    super(debugName)
    this.economicSectorsStore = new EconomicSectorsStore(_root)
    this.userProfileStore = new UserProfileStore(_root, session)
    this.companyProfile = new UserProfileStore(_root, session)
    this._userDataValidatorStore = new UserDataValidatorStore(_root, this, anonRlStore)
    // None of these runs at once; each waits for its first change. The company is watched by id,
    // so a new list with the same company doesn't load the profile again. `defaultPrivacyFields`
    // is a new array after each computation; without the structural comparison, equal settings
    // would undo the privacy a user has just chosen.
    this.setupReactions(
      reaction(() => this.formValues.company[0]?.id, this.followCompany),
      reaction(() => this.privateFields, this.hideRegion),
      reaction(() => this.isDepartmentSelected, this.checkPrivacy),
      reaction(() => this.defaultPrivacyFields, this.applyDefaultPrivacy, { equals: compareStructural }),
      reaction(() => this.accountType, this.askForCaptcha),
    )
  }

  /** The account exists: what it holds was checked before. */
  get isStored(): boolean {
    // While this is false, new default settings replace the private fields, and a cancelled
    // captcha can take the account type away.
    return false
  }
  /** The form has something to check as soon as it is shown. */
  get isExistingData(): boolean {
    return this.uuid !== null
  }
  /**
   * A department counts as having one itself, so it may keep the privacy option for department
   * members.
   */
  @computed get isDepartmentSelected(): boolean {
    return this.accountType === AccountType.Department || this.formValues.department.length > 0
  }
  /**
   * Persons and organisations keep their address in different fields; validation and sending can
   * ask here without knowing the type.
   */
  get email(): string {
    return isPerson(this.accountType) ? this.formValues.privateEmail : this.formValues.corporateEmail
  }
  get username(): string {
    return isPerson(this.accountType) ? this.formValues.userName : this.formValues.corporateUserName
  }

  /** For each field of the form: must it be filled, may its privacy be changed, is it private at first. */
  @computed get accountTypeFields(): UserFields | null {
    const type = this.accountType
    const fields = type && this._root.settingsStore.oGeneralSettings.usersFields[type]
    // Null also when the settings don't know the type; `defaultPrivacyFields` then comes out
    // empty.
    if (!fields) return null
    // The settings use the server's names, the form its own, so the map is turned round:
    // `first_name` leads back to `firstName`. A name that isn't in the map is kept.
    const names = new Map(Object.entries(USER_FIELD_NAME_MAPS[type] ?? {}).map(([field, name]) => [name, field]))
    return Object.fromEntries(Object.entries(fields).map(([name, access]) => [names.get(name) ?? name, access]))
  }
  /**
   * Also what `resetData` starts from.
   */
  @computed get defaultPrivacyFields(): readonly UserField[] {
    return Object.entries(this.accountTypeFields ?? {})
      .filter(([, access]) => access.private)
      .map(([field]) => field as UserField)
  }
  /**
   * Without a type, or for an unknown one, there is nothing to choose from.
   */
  get privacyOptions() {
    return findAccountOption(this.accountType)?.privacy ?? []
  }

  abstract sendForm(): Promise<unknown>

  /**
   * The store itself has the members of an `AccountState`, so it is the default. A merged state
   * can be sent instead; the account type and the app's own data still come from the store.
   */
  @bind protected async getMappedPayload(state: AccountState = this): Promise<Fields> {
    const { accountType } = this
    // Taken out before the wait for the picture: as changes replace these objects, what is typed
    // meanwhile doesn't slip into half of this payload.
    const { formValues: values, privateFields, connectionIds, useCompanyInfoFields, useCompanyInfoSlugs } = state
    const { settingsStore, oUrlParserManagerStore } = this._root
    // The type has to be chosen by now; the exclamation mark only quiets the compiler.
    const payload = createPayload({
      accountType: accountType!,
      values: { ...values, avatar: await this.drawAvatar(values.avatar) },
      privateFields,
      connectionIds,
      companyFields: useCompanyInfoFields,
      hiddenCompanyFields: new Set([...useCompanyInfoFields].filter(this.isHiddenByCompany)),
      companySlugs: useCompanyInfoSlugs,
      given: {
        locale: settingsStore.cInterfaceLanguage,
        termId: settingsStore.cTermsAndConditionsDocument?.id,
        privacyPolicyId: settingsStore.cPrivacyPolicyDocument?.id,
        formConfigurationId: settingsStore.oGeneralSettings.id,
        inviterId: oUrlParserManagerStore.oUrlAuthParserStore?.cInviterId,
      },
    })
    // `createPayload` writes the fields of the whole form; those that the type doesn't have are
    // dropped here.
    return filterFields(accountType!, payload)
  }

  /**
   * An account without a picture skips the drawing, and the empty text becomes an undefined value
   * in the payload.
   */
  protected async drawAvatar(avatar: string): Promise<string> {
    if (!avatar) return ''
    return getResizedImage(avatar, AVATAR_SIZE, 'image/jpeg', AVATAR_QUALITY)
  }

  /** Taken over from the company, which hides it. */
  @bind isHiddenByCompany(field: UserField): boolean {
    // The function of the same name judges by the company's profile; a field with the account's
    // own value is never hidden, whatever the company does.
    return (
      this.useCompanyInfoFields.has(field) && isHiddenByCompany(this.companyProfile.profile, this.accountType, field)
    )
  }

  /** The company's value is to stand here, and has yet to come. */
  awaitsCompany(field: AccountField): boolean {
    // Nothing to wait for without a company, or once its profile is there.
    if (!this.formValues.company.length || this.companyProfile.profile) return false
    // One switch that is on and covers the field is enough.
    return [...this.useCompanyInfoSlugs].some(slug => COMPANY_FIELDS[slug].includes(field))
  }

  /**
   * Runs when the first company's id changes, not awaited, so the form stays usable while the
   * profile loads. Without a company the old profile is closed, or its values would linger.
   */
  @bind private followCompany(id: string | undefined) {
    if (id) void this.companyProfile.openProfile(id)
    else this.companyProfile.closeProfile()
  }

  /** Nobody may guess a hidden country from its region. */
  @bind private hideRegion() {
    // Setting the region replaces `privateFields` and so starts this again; the second run ends in
    // `setFieldPrivacy`, which does nothing when the region is private already. Making the region
    // public while the country is private is undone in the same way.
    if (this.privateFields.includes('country')) this.setFieldPrivacy('region', true)
  }

  /**
   * With the last department gone, 'department members' would name nobody. The choice is emptied
   * rather than replaced, so the user has to make a new one.
   */
  @bind private checkPrivacy(isDepartmentSelected: boolean) {
    if (isDepartmentSelected || this.formValues.privacy !== ProfilePrivacy.DepartmentMembers) return
    this.submitFormValues({ privacy: '' })
  }

  /** New settings must not publish what the owner of an account keeps private. */
  @bind private applyDefaultPrivacy() {
    // For an account not yet stored, the defaults of a newly chosen type replace the whole list,
    // including what was set by hand.
    if (!this.isStored) this.setPrivateFields(this.defaultPrivacyFields)
  }

  /** The server asks for one before it answers anything about an account. */
  @bind private askForCaptcha(type: AccountType | null, before: AccountType | null) {
    // Only the step from no type to a type counts; changing from one type to another asks for
    // nothing new.
    if (type && !before) void this.requestCaptcha()
  }

  @bind @log() async requestCaptcha() {
    const { oRlToken, oRlCaptcha, oProcessing, requestCaptcha } = this._userDataValidatorStore._anonRlStore
    // Does nothing if there is a token, a captcha is waiting to be solved or a request is under
    // way, so repeated calls are harmless.
    if (oRlToken || oRlCaptcha || oProcessing) return
    const result = await requestCaptcha()
    reportFailure(result)
    // A failed request is treated like a cancelled one: a new form loses its type, and choosing
    // one again starts another attempt.
    if (!result.success) this.cancelCaptcha()
  }

  /** Without one there is no form: the type can be chosen again. What stands in a form already is kept. */
  @bind @log() cancelCaptcha() {
    // The token is read before the request is cancelled, so the check below goes by what was there
    // until then. The methods are taken out of their store here, which works only as long as they
    // are bound to it.
    const { oRlToken, cancelCaptchaRequest } = this._userDataValidatorStore._anonRlStore
    cancelCaptchaRequest()
    // Back to null, so that the next choice counts as a first one for `askForCaptcha`.
    if (!oRlToken && !this.isStored) this.setAccountType(null)
  }

  /**
   * Fields not named in `values` stay as they are. Texts lose their outer blanks: ' Kiel ' is kept
   * as 'Kiel', a password as it was typed.
   */
  @actionBound submitFormValues(values: Partial<UserFormValues>) {
    this.formValues = { ...this.formValues, ...trimTexts(values) }
  }

  @actionBound @log('field', 'isPrivate') setFieldPrivacy(field: UserField, isPrivate: boolean) {
    // Keeps a field from being listed twice, and ends the chain between this method and
    // `hideRegion`.
    if (this.privateFields.includes(field) === isPrivate) return
    this.privateFields = isPrivate
      ? [...this.privateFields, field]
      : this.privateFields.filter(other => other !== field)
  }

  /**
   * As text, the way the payload writes it.
   */
  getPrivacyValue = (field: UserField) => String(this.privateFields.includes(field))

  /**
   * Builds a new set, since changing the old one wouldn't be noticed. Fields that are in it
   * already do no harm.
   */
  @bind @log('fields') addUseCompanyInfoFields(fields: readonly UserField[]) {
    this.setUseCompanyInfoFields(new Set([...this.useCompanyInfoFields, ...fields]))
  }
  /**
   * Fields that aren't in the set are passed over.
   */
  @bind @log('fields') removeUseCompanyInfoFields(fields: readonly UserField[]) {
    this.setUseCompanyInfoFields(new Set([...this.useCompanyInfoFields].filter(field => !fields.includes(field))))
  }
  /**
   * Changes the switch alone; which fields then show the company's values is kept in
   * `useCompanyInfoFields`.
   */
  @bind @log('slug') addUseCompanyInfoSlug(slug: UseCompanyInfoSlug) {
    this.setUseCompanyInfoSlugs(new Set([...this.useCompanyInfoSlugs, slug]))
  }
  @bind @log('slug') removeUseCompanyInfoSlug(slug: UseCompanyInfoSlug) {
    this.setUseCompanyInfoSlugs(new Set([...this.useCompanyInfoSlugs].filter(other => other !== slug)))
  }

  /** Another account can be begun. */
  @actionBound @log() reset() {
    // The type has to be cleared before `resetData`, which reads the default privacy: without a
    // type that is an empty list, otherwise the old type's fields would remain private.
    this.companyProfile.closeProfile()
    this.accountType = null
    this.uuid = null
    this.resetData()
    this.setErrors(new Map())
  }

  /**
   * Keeps type and uuid, so the private fields return to the defaults of the current type. No
   * field or switch for the company's data is left on.
   */
  @actionBound @log() resetData() {
    this.formValues = getDefaultFormValues()
    this.privateFields = this.defaultPrivacyFields
    this.useCompanyInfoFields = new Set()
    this.useCompanyInfoSlugs = new Set()
  }

  /**
   * The stores made in the constructor belong to this one and end with it. One passed in, such as
   * `anonRlStore`, is left for its owner to destroy.
   */
  @bind override destroy() {
    this._userDataValidatorStore.destroy()
    this.economicSectorsStore.destroy()
    this.userProfileStore.destroy()
    this.companyProfile.destroy()
    super.destroy()
  }

  @actionBound @log('value') setProcessing(value: boolean) {
    this.processing = value
  }
  @actionBound @log('value') setUuid(value: string | null) {
    this.uuid = value
  }
  /**
   * More than a plain setter in effect: the reactions may ask for a captcha and replace the
   * private fields.
   */
  @actionBound @log('value') setAccountType(value: AccountType | null) {
    this.accountType = value
  }
  @actionBound @log('value') setAccountTypeModalIsVisible(value: boolean) {
    this.accountTypeModalIsVisible = value
  }
  @actionBound @log('value') setPreventShowingMeAgainProp(value: boolean) {
    this.preventShowingMeAgainProp = value
  }
  /**
   * Replaces the whole list. If the country is in it, `hideRegion` adds the region afterwards.
   */
  @actionBound @log('value') setPrivateFields(value: readonly UserField[]) {
    this.privateFields = value
  }
  /**
   * Expects a new set; handing back the current one after a change inside it would tell no
   * observer.
   */
  @actionBound @log() private setUseCompanyInfoFields(value: ReadonlySet<UserField>) {
    this.useCompanyInfoFields = value
  }
  @actionBound @log() private setUseCompanyInfoSlugs(value: ReadonlySet<UseCompanyInfoSlug>) {
    this.useCompanyInfoSlugs = value
  }
}
