import { actionBound, computed, observable, observableRef } from 'mobx'
import { fetchRemotePicture } from 'src/api/remote-picture'
import { RestApi } from 'src/api/rest-api'
import { type RestData, describeFailure } from 'src/api/rest-core'
import { AccountType } from 'src/core/account-types'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { type ErrorEntry, ErrorQueue } from 'src/core/error-queues'
import type { RemoteUser } from 'src/core/remote-records'
import { Adapters } from 'src/storage/adapters'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import { HaystackService } from '../settings/haystack-service'
import type { SessionStores } from './session-stores'

const NO_ACCESS_CODE = 401
const DELETED_ACCOUNT_CODE = 410

export type GuestData = {
  uuid: string
  /** Milliseconds time. */
  expiration: number
  name: string
}

/** What the app asks of the administration of companies. */
type CompanyAdmin = {
  setCompanies(companies: ShortContact[]): void
  oActiveCompany: { company: ShortContact; searchStore: { searchAllScopes(): Promise<void> } } | null
  readonly oShowUiPanel: boolean
  readonly oActiveChildAccount: object | null
  readonly cTotalParticipationRequestsCount: number
  openCompanyAdmin(): unknown
  destroy(): void
}

/** Profiles come with panels of their own; until then there is nothing to open. */
type Profiles = {
  readonly oMyProfile?: object | null
  readonly oViewProfile?: object | null
  openMyProfile?(): unknown
  openViewProfile?(userId: string): void
}

/** The stores come from their table, once the session itself stands. */
const SessionBase = BaseStore as unknown as abstract new (debugName: string) => BaseStore & SessionStores & Profiles

/** The account behind a session: its access to the back end, its own profile, the companies that it administers. */
export abstract class SessionAccount extends SessionBase {
  /** The server refused this session's access; its saved token is worthless. */
  accessLost = false

  @observable accessor oToken: string
  @observableRef accessor oUserRemoteData: RemoteUser | null = null
  @observableRef accessor oCompanyAdmin: CompanyAdmin | null = null

  constructor(
    readonly _root: RootStore,
    readonly userId: string,
    readonly isGuest: boolean,
    readonly guestData: GuestData | null,
    readonly db: PrivateSQL,
    token: string,
  ) {
    super(`Session-${userId.slice(0, 3)}`)
    this.oToken = token
  }

  @computed get cPrivateRestData(): RestData {
    const token = this.oToken
    // A late refusal of a token that has been replaced says nothing about the one in use.
    const handleNoAccess = () => token === this.oToken && this.handleNoAccess()
    return {
      ...this._root.settingsStore.cPublicRestData,
      type: 'Private',
      access: { token, getNewToken: this.refreshToken, handleNoAccess },
    }
  }

  @computed get cFormattedUserData(): ShortContact | null {
    if (this.isGuest) {
      const name = this.guestData?.name ?? ''
      return { id: this.userId, updatedAt: Date.now(), accountType: AccountType.Guest, name }
    }
    return this.oUserRemoteData ? Adapters.Rest.getContact(this.oUserRemoteData) : null
  }

  private get isCompany() {
    return this.oUserRemoteData?.type === AccountType.Company
  }

  /** The token to use from now on: a new one, or the old one when the server gives none. */
  @bind @log('refreshToken') async refreshToken(): Promise<string> {
    const before = this.oToken
    const { success, code, data } = await RestApi.refreshToken(this.cPrivateRestData)
    if (this.oToken !== before) return this.oToken // its user has signed in anew meanwhile
    if (code === NO_ACCESS_CODE) this.handleNoAccess()
    if (!success) return this.oToken
    // A session that has ended needs it for its last call only: saved, it would bring a forgotten login back.
    if (!this.destroyed) {
      HaystackService.update(this._root.publicDb, this.userId, null, { Token: data.token }).catch(() => undefined)
      this.setToken(data.token)
    }
    return data.token
  }

  @bind @log('handleNoAccess') handleNoAccess() {
    if (!this.destroyed) this.reportOnce([{ message: 'flash.errors.session_ended' }])
    this.accessLost = true
    this.removeItself()
  }

  /** Late answers to a session that has ended must not end the next one of the same user. */
  protected removeItself() {
    if (!this.destroyed) void this._root.sessionsStore.removeSession(this.userId, false, this)
  }

  /** Loads the own profile. False when it can't be had; at the start of a session, the reason has been reported. */
  @bind @log('updateUserData', ['initial']) async updateUserData(initial = false): Promise<boolean> {
    const result = await RestApi.getMyProfile(this.cPrivateRestData)
    if (this.destroyed) return false
    if (result.code === DELETED_ACCOUNT_CODE) {
      if (initial) HaystackService.delete(this._root.publicDb, this.userId).catch(() => undefined)
      else this.removeItself()
    }
    if (!result.success) {
      if (initial && !this.accessLost) this.reportOnce(describeFailure(result))
      return false
    }
    const profile = result.data
    const { avatar, companies, admins } = profile.attributes
    await Promise.all([
      this.loadPicture(this.userId, avatar),
      this.loadCompanyPictures(companies?.value),
      ...(admins?.value ?? []).map(({ data }) => this.loadPicture(data.id, data.attributes.avatar)),
    ])
    await this.contactsStore.getRemoteContact(profile)
    if (this.destroyed) return false
    this.setUserRemoteData(profile)
    return true
  }

  /** Several saved logins that fail for one reason are no reason for several messages. */
  private reportOnce(errors: ErrorEntry[]) {
    const shown = this._root.notificationsStore.errors.get(ErrorQueue.Modal) ?? []
    for (const error of errors) {
      if (!shown.some(({ message }) => message === error.message)) BaseStore.emitError(error)
    }
  }

  /** Puts the picture itself in the place of its address; one that can't be had now leaves the last one. */
  private async loadPicture(id: string, avatar?: { value: string | null }) {
    if (!avatar?.value) return
    const picture = await fetchRemotePicture(avatar.value, id, this.oToken)
    avatar.value = picture ?? (this.destroyed ? null : ((await this.db.Contact.read.short(id))?.avatar ?? null))
  }

  private loadCompanyPictures(companies?: RemoteUser[] | null) {
    return Promise.all((companies ?? []).map(({ id, attributes }) => this.loadPicture(id, attributes.avatar)))
  }

  @bind @log('handleUserRemoteDataUpdated') handleUserRemoteDataUpdated() {
    const settings = this.userSettingsStore
    if (!this.oUserRemoteData || !settings.oInitialized) return
    const { attributes } = this.oUserRemoteData
    settings.setCommunicationWithConsent(Boolean(attributes.communication_with_consent?.value))
    settings.setPrivacyPolicyId(attributes.privacy_policy_id?.value || null)
    settings.setTermsAndConditionsId(attributes.term_id?.value || null)
    settings.setTwoFactorAuth(Boolean(attributes.two_factor_auth?.value))
    this.updateCompanyAdmin(
      attributes.companies?.value ?? [],
      this.isCompany ? attributes.participation_requests : undefined,
    )
  }

  @bind @log('updateCompanyAdmin') updateCompanyAdmin(companies: RemoteUser[], ownCompanyRequestsCount?: number) {
    const list = companies.map(company => Adapters.Rest.getContact(company, true))
    if (this.isCompany && this.cFormattedUserData) {
      list.unshift({ ...this.cFormattedUserData, statuses: { participationRequestsCount: ownCompanyRequestsCount } })
    }
    if (!list.length) {
      this.oCompanyAdmin?.destroy()
      this.setCompanyAdmin(null)
    } else if (this.oCompanyAdmin) this.oCompanyAdmin.setCompanies(list)
    else this.setCompanyAdmin(this.makeCompanyAdmin(list))
  }

  /** Nothing until the administration panels bring their store. */
  protected makeCompanyAdmin(_companies: ShortContact[]): CompanyAdmin | null {
    return null
  }

  @bind @log('handleMessageAdministratorUpdatedIn', ['payload']) async handleMessageAdministratorUpdatedIn(payload: {
    updatedCompanyId: string
  }) {
    const { success, data, errors } = await RestApi.getMyCompanies(this.cPrivateRestData)
    if (this.destroyed) return
    if (!success) return errors.forEach(BaseStore.emitError)
    await this.loadCompanyPictures(data.companies)
    if (this.destroyed) return
    this.updateCompanyAdmin(data.companies, this.isCompany ? data.own_participation_requests : undefined)
    const active = this.oCompanyAdmin?.oActiveCompany
    if (active && active.company.id === payload.updatedCompanyId)
      active.searchStore.searchAllScopes().catch(() => undefined)
  }

  @actionBound @log('setToken') setToken(value: string) {
    this.oToken = value
  }
  @actionBound @log('setUserRemoteData', ['value']) setUserRemoteData(value: RemoteUser | null) {
    this.oUserRemoteData = value
  }
  @actionBound @log('setCompanyAdmin') setCompanyAdmin(value: CompanyAdmin | null) {
    this.oCompanyAdmin = value
  }
}
