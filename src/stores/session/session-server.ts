import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { CallSocketMessage, CommonSocketMessage, ConnectionSocketMessage } from 'src/api/socket-messages'
import type { RetryOptions, RestData } from 'src/api/rest-core'
import { describeFailure } from 'src/api/rest-core'
import { fetchRemotePicture } from 'src/api/remote-picture'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/account-types'
import { BaseStore, type SocketSubscription } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { TimerRegistry } from 'src/core/timer-registry'
import { Adapters } from 'src/storage/adapters'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { RemoteUser } from 'src/core/remote-records'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import { HaystackService } from '../settings/haystack-service'
import type { SessionStores } from './session-stores'

const DELETED_ACCOUNT_CODE = 410
const TURN_CREDENTIALS_WAIT_MS = 10_000
const GUEST_REMOVE_DELAY_MS = 120_000

export type GuestData = { uuid: string /** Milliseconds time. */; expiration: number; name: string }

export type CompanyAdmin = {
  setCompanies(companies: ShortContact[]): void
  oActiveCompany: { company: ShortContact; searchStore: { searchAllScopes(): Promise<void> } } | null
  destroy(): void
}

type StatusMessage = { userId: string; status: boolean }

export interface SessionServer extends SessionStores {}

/** The server side of a session: its access, its registration, the messages it hears, its own profile. */
export abstract class SessionServer extends BaseStore {
  wasRegisteredOnSocket = false
  waitingTurnCredentials: { status: boolean; timeout?: ReturnType<typeof setTimeout> } = { status: false }
  /** The server refused this session's access; its saved token is worthless. */
  accessLost = false
  private registrationRun = 0

  @observable accessor oToken: string
  @observableRef accessor oUserRemoteData: RemoteUser | null = null
  @observable accessor oRegisteredToSocket = false
  @observable accessor oShouldRemoveDevice: boolean
  @observableRef accessor oCompanyAdmin: CompanyAdmin | null = null

  constructor(
    readonly _root: RootStore,
    readonly userId: string,
    readonly isGuest: boolean,
    readonly guestData: GuestData | null,
    readonly db: PrivateSQL,
    token: string,
    shouldRemoveDevice: boolean,
  ) {
    super(`Session-${userId.slice(0, 3)}`)
    this.oToken = token
    this.oShouldRemoveDevice = shouldRemoveDevice
  }

  protected listen() {
    const { socketApi } = this._root
    this.setupReactions(
      reaction(() => [this.oUserRemoteData, this.userSettingsStore.oInitialized], this.handleUserRemoteDataUpdated),
      reaction(
        () => socketApi.oIsConnected,
        connected => void this.handleSocketConnectedChanged(connected),
      ),
      reaction(() => this.oRegisteredToSocket, this.handleSocketRegisteredChanged),
      reaction(
        () => this.oShouldRemoveDevice,
        () => void this.registerOnSocket(),
      ),
    )
    const on = (type: string, callback: SocketSubscription['callback']): SocketSubscription => ({ type, callback })
    this.setupSocketMessages(
      socketApi,
      this.userId,
      on(CommonSocketMessage.RegisteredSessionIn, this.handleMessageRegisteredSessionIn),
      on(CommonSocketMessage.TurnCredentialsUpdatedIn, this.handleMessageTurnCredentialsUpdatedIn),
      on(CommonSocketMessage.UserStatusIn, this.handleMessageUserStatusIn),
      on(CommonSocketMessage.ComStatusIn, this.handleMessageComStatusIn),
      on(CommonSocketMessage.ActiveDeviceStatusIn, this.handleMessageActiveDeviceStatusIn),
      on(CommonSocketMessage.IntDeviceStatusIn, ({ deviceId, status }) =>
        this.devicesStore?.updateDeviceStatus(deviceId, status),
      ),
      on(CommonSocketMessage.DevicesUpdatedIn, () => void this.devicesStore?.getDevices()),
      on(CommonSocketMessage.AdministratorUpdatedIn, this.handleMessageAdministratorUpdatedIn),
      on(CommonSocketMessage.RequestComIn, this.handleMessageRequestComIn),
      on(ConnectionSocketMessage.DescIn, payload =>
        this.jobsManagerStore?.connectionsManager.handleMessageDescIn(payload),
      ),
      on(ConnectionSocketMessage.IceIn, payload =>
        this.jobsManagerStore?.connectionsManager.handleMessageIceIn(payload),
      ),
      on(CallSocketMessage.RequestIn, payload => this.callManagerStore?.handleMessageRequestIn(payload)),
      on(CallSocketMessage.MergedIn, payload => this.callManagerStore?.handleMessageMergedIn(payload)),
    )
  }

  @computed get cPrivateRestData(): RestData {
    return {
      ...this._root.settingsStore.cPublicRestData,
      type: 'Private',
      access: { token: this.oToken, getNewToken: this.refreshToken, handleNoAccess: this.handleNoAccess },
    } as RestData
  }

  @computed get cFormattedUserData(): ShortContact | null {
    if (this.isGuest) {
      const name = this.guestData?.name ?? ''
      return { id: this.userId, updatedAt: Date.now(), accountType: AccountType.Guest, name }
    }
    return this.oUserRemoteData ? Adapters.Rest.getContact(this.oUserRemoteData) : null
  }

  @bind @log('emitSocketMessage', ['message']) emitSocketMessage(message: { type: string; payload: object }) {
    this._root.socketApi.emit(message)
  }

  private send(type: string, payload: object = {}) {
    this.emitSocketMessage({ type, payload: { channel: this.userId, ...payload } })
  }

  private get shouldRegister() {
    return !this.destroyed && !this.oShouldRemoveDevice
  }

  /** Confirms the token until the server takes it; "c:rsi" on the socket then completes the registration. */
  @bind @log('registerOnSocket') async registerOnSocket(): Promise<void> {
    if (!this.shouldRegister) return
    const run = ++this.registrationRun // a newer confirmation takes over from one that is still trying
    const isCurrent = () => run === this.registrationRun && this.shouldRegister
    const retry: RetryOptions = {
      retries: Number.POSITIVE_INFINITY,
      delayMs: 5000,
      jitterMs: 1000,
      statuses: [408, 425, 429],
      shouldContinue: isCurrent,
    }
    const restData: RestData = { ...this.cPrivateRestData, retry }
    if (this.isGuest) {
      const { success, errors } = await RestApi.confirmGuestToken(this.userId, restData)
      if (isCurrent() && !success) for (const error of errors) BaseStore.emitError(error)
      return
    }
    const push = (await this.devicesStore?.getToken()) ?? null
    const { success, errors } = await RestApi.confirmToken(
      this.userId,
      push?.token ?? null,
      push?.oldToken ?? null,
      push?.voipToken ?? null,
      push?.oldVoipToken ?? null,
      restData,
    )
    if (!isCurrent()) return
    if (!success) for (const error of errors) BaseStore.emitError(error)
    else if (push) await this.devicesStore?.tokenUpdatedOnBackend(push.token, push.voipToken)
  }

  @bind @log('handleSocketConnectedChanged', ['connected']) async handleSocketConnectedChanged(connected: boolean) {
    if (!connected) return this.setRegisteredToSocket(false)
    await this.registerOnSocket()
    globalThis.INIT_LOGGER?.log(`USER-${this.userId}-ONLINE`)
  }

  @bind @log('handleSocketRegisteredChanged', ['registered']) handleSocketRegisteredChanged(registered: boolean) {
    const stores = [this.usersStatusesStore, this.comStatusesStore, this.activeDeviceStatusesStore]
    for (const store of stores) {
      if (registered) store.refreshAllSubscriptions()
      else store.resetAllStatuses()
    }
    if (!this.isGuest) return
    if (registered) this.stopGuestRemoveTimer()
    else this.startGuestRemoveTimer()
  }

  private get guestRemoveTimer() {
    return `GUEST_REMOVE_TIMER-${this.userId}`
  }

  @bind @log('startGuestRemoveTimer') startGuestRemoveTimer() {
    const remove = () => void this._root.sessionsStore.removeSession(this.userId)
    TimerRegistry.timeout(this.guestRemoveTimer, remove, GUEST_REMOVE_DELAY_MS)
  }

  @bind @log('stopGuestRemoveTimer') stopGuestRemoveTimer() {
    TimerRegistry.remove(this.guestRemoveTimer)
  }

  @bind @log('handleMessageRegisteredSessionIn', ['payload']) async handleMessageRegisteredSessionIn(payload: {
    calls?: unknown[]
    intDevices?: string[]
    requests?: string[]
    blocksVersion?: number
  }) {
    this.callManagerStore?.actualizeActiveCalls(payload.calls ?? [])
    this.setRegisteredToSocket(true)
    this.devicesStore?.setOnlineDevices(payload.intDevices ?? [])
    await this.communicationStore?.updateComRequests(payload.requests ?? [])
    this.wasRegisteredOnSocket = true
    if ((payload.blocksVersion ?? 0) > this.userSettingsStore.oBlocksVersion)
      this.send(CommonSocketMessage.GetBlocksOut)
    this.actualizeTurnCredentials()
  }

  @bind @log('actualizeTurnCredentials') actualizeTurnCredentials() {
    if (this.waitingTurnCredentials.status) return
    const credentials = this.userSettingsStore.oTurnCredentials
    if (credentials && Date.now() < credentials.expireAt) return
    const timeout = setTimeout(() => (this.waitingTurnCredentials = { status: false }), TURN_CREDENTIALS_WAIT_MS)
    this.waitingTurnCredentials = { status: true, timeout }
    this.send(CommonSocketMessage.GetTurnCredentialsOut)
  }

  @bind @log('handleMessageTurnCredentialsUpdatedIn') handleMessageTurnCredentialsUpdatedIn(payload: {
    username: string
    password: string
    expireAt: number
  }) {
    const { username, password, expireAt } = payload
    this.userSettingsStore.setTurnCredentials({ username, password, expireAt })
    clearTimeout(this.waitingTurnCredentials.timeout)
    this.waitingTurnCredentials = { status: false }
    for (const call of this.callManagerStore?.oCalls.values() ?? []) {
      for (const participant of call.oParticipants) participant.connection.handleTurnCredentialsChanged()
    }
  }

  @bind @log('handleMessageUserStatusIn', ['payload']) handleMessageUserStatusIn({ userId, status }: StatusMessage) {
    this.usersStatusesStore.updateStatus(userId, status)
  }

  @bind @log('handleMessageComStatusIn', ['payload']) handleMessageComStatusIn({ userId, status }: StatusMessage) {
    this.comStatusesStore.updateStatus(userId, status)
  }

  @bind @log('handleMessageActiveDeviceStatusIn', ['payload']) handleMessageActiveDeviceStatusIn(payload: {
    userId: string
    deviceId: string | null
  }) {
    this.activeDeviceStatusesStore.updateStatus(payload.userId, payload.deviceId)
  }

  @bind @log('handleMessageRequestComIn', ['payload']) handleMessageRequestComIn({
    fromUserId,
  }: {
    fromUserId: string
  }) {
    if (!this.oRegisteredToSocket) return
    this.communicationStore?.updateComRequests([fromUserId]).catch(() => undefined)
  }

  private whileRegistered(type: string, userId: string) {
    if (this.oRegisteredToSocket) this.send(type, { userId })
  }

  @bind @log('handleSubscribeUserStatus', ['userId']) handleSubscribeUserStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.SubscribeUserStatusOut, userId)
  }
  @bind @log('handleUnsubscribeUserStatus', ['userId']) handleUnsubscribeUserStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.UnsubscribeUserStatusOut, userId)
  }
  @bind @log('handleSubscribeComStatus', ['userId']) handleSubscribeComStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.SubscribeComStatusOut, userId)
  }
  @bind @log('handleUnsubscribeComStatus', ['userId']) handleUnsubscribeComStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.UnsubscribeComStatusOut, userId)
  }
  @bind @log('handleSubscribeActiveDeviceStatus', ['userId']) handleSubscribeActiveDeviceStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.SubscribeActiveDeviceStatusOut, userId)
  }
  @bind @log('handleUnsubscribeActiveDeviceStatus', ['userId']) handleUnsubscribeActiveDeviceStatus(userId: string) {
    this.whileRegistered(CommonSocketMessage.UnsubscribeActiveDeviceStatusOut, userId)
  }

  /** The token to use from now on: a new one, or the old one when the server gives none. */
  @bind async refreshToken(): Promise<string> {
    const { success, data } = await RestApi.refreshToken(this.cPrivateRestData)
    if (success && data?.token && !this.destroyed) {
      HaystackService.update(this._root.publicDb, this.userId, null, { Token: data.token }).catch(() => undefined)
      this.setToken(data.token)
    }
    return success && data?.token ? data.token : this.oToken
  }

  @bind @log('handleNoAccess') handleNoAccess() {
    this.accessLost = true
    void this._root.sessionsStore.removeSession(this.userId)
  }

  /** Loads the own profile. False when it can't be had; the reason has been reported. */
  @bind @log('updateUserData', ['initial']) async updateUserData(initial = false): Promise<boolean> {
    const result = await RestApi.getMyProfile(this.cPrivateRestData)
    if (this.destroyed) return false
    if (result.code === DELETED_ACCOUNT_CODE) {
      if (initial) HaystackService.delete(this._root.publicDb, this.userId).catch(() => undefined)
      else void this._root.sessionsStore.removeSession(this.userId)
    }
    if (!result.success || !result.data) {
      if (initial) for (const error of describeFailure(result)) BaseStore.emitError(error)
      return false
    }
    const profile = result.data as RemoteUser
    await this.loadAvatars(profile)
    await this.contactsStore?.getRemoteContact(profile)
    if (this.destroyed) return false
    this.setUserRemoteData(profile)
    return true
  }

  /** Replaces the addresses of the pictures in a profile by the pictures themselves. */
  private async loadAvatars(profile: RemoteUser) {
    const { companies, admins, avatar } = profile.attributes
    const people = [
      { id: this.userId, avatar },
      ...(companies?.value ?? []).map(({ id, attributes }) => ({ id, avatar: attributes.avatar })),
      ...(admins?.value ?? []).map(({ data }) => ({ id: data.id, avatar: data.attributes.avatar })),
    ]
    await Promise.all(
      people.map(async ({ id, avatar }) => {
        if (avatar?.value) avatar.value = await fetchRemotePicture(avatar.value, id, this.oToken)
      }),
    )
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

  private get isCompany() {
    return this.oUserRemoteData?.type === 'company'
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
    if (!success || !data) return errors.forEach(BaseStore.emitError)
    const companies: RemoteUser[] = data.companies ?? []
    await Promise.all(
      companies.map(async ({ id, attributes: { avatar } }) => {
        if (avatar?.value) avatar.value = await fetchRemotePicture(avatar.value, id, this.oToken)
      }),
    )
    if (this.destroyed) return
    this.updateCompanyAdmin(companies, this.isCompany ? data.own_participation_requests : undefined)
    const active = this.oCompanyAdmin?.oActiveCompany
    if (active?.company.id === payload.updatedCompanyId) active.searchStore.searchAllScopes().catch(() => undefined)
  }

  @actionBound @log('setToken') setToken(value: string) {
    this.oToken = value
  }
  @actionBound @log('setUserRemoteData', ['value']) setUserRemoteData(value: RemoteUser | null) {
    this.oUserRemoteData = value
  }
  @actionBound @log('setRegisteredToSocket', ['value']) setRegisteredToSocket(value: boolean) {
    this.oRegisteredToSocket = value
  }
  @actionBound @log('setShouldRemoveDevice', ['value']) setShouldRemoveDevice(value: boolean) {
    this.oShouldRemoveDevice = value
  }
  @actionBound @log('setCompanyAdmin') setCompanyAdmin(value: CompanyAdmin | null) {
    this.oCompanyAdmin = value
  }
}
