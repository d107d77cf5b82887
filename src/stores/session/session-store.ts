import { actionBound, compareStructural, reaction } from 'mobx'
import { makeOrder, type News, type NewsSubscription, type Order, type Orders } from 'src/api/signals'
import { loseNothing, type WhenClosed } from 'src/api/socket-api'
import { CallSocketMessage, CommonSocketMessage, ConnectionSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { ComposedStore } from 'src/core/base/composed-store'
import { debugTraces } from 'src/core/base/debug'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { guestName } from 'src/core/accounts/guest-name'
import { type LocalEvent, LocalEvents } from 'src/core/base/local-events'
import { stopIdleWorkers } from 'src/core/loading/work-beside'
import { PanelId } from 'src/core/base/panel-id'
import { PushNotifications } from 'src/core/plugins/push-notifications'
import { isGuestId } from 'src/core/accounts/user-id'
import { AppFiles } from 'src/storage/files-api'
import type { PrivateSQL } from 'src/storage/private-sql'
import { deleteStrayFiles } from '../communication/stray-files'
import { checkLeftFiles } from '../transfer/left-files'
import { AUTH_LINK_TYPE, getDecryptedParams, getFollowableUrl, isAppLink } from '../links/app-links'
import { forgetWebData } from '../web-apps/web-data'
import { webLogins } from '../web-apps/web-logins'
import type { RootStore } from '../root-store'
import { SearchScope } from '../search/search-mode'
import { HaystackService } from '../settings/haystack-service'
import { AdministeredCompanies } from './administered-companies'
import { endLogin } from './end-login'
import { addressToOpen } from './external-address'
import { GuestTime } from './guest-time'
import { Presence } from './presence'
import { Profiles } from './profiles'
import { SessionAccount } from './session-account'
import { SessionPrompts } from './session-prompts'
import { END_ORDER, makeSessionStores, type SessionStores } from './session-stores'
import { SocketRegistration } from './socket-registration'
import { TurnAccess } from './turn-access'
import { noteEnd } from './waiting-ends'

export type GuestData = {
  uuid: string
  /** Milliseconds time. */
  expiration: number
  name: string
}

type SessionOptions = {
  loginTime: number
  userId: string
  token: string
  shouldRemoveDevice: boolean
  askSyncDevice: boolean
  root: RootStore
  db: PrivateSQL
  guestData: GuestData | null
  firstLogin: boolean
  isRepeated?: boolean
}

/** The stores come from their table, once the session itself stands. */
const SessionBase = ComposedStore as unknown as abstract new (
  debugName: string,
  given: SessionOptions,
) => ComposedStore<SessionOptions> & SessionStores

/** One signed-in user on this device: their databases, their stores, their prompts. */
export class SessionStore extends SessionBase {
  readonly _root = this.given.root
  readonly db = this.given.db
  readonly userId = this.given.userId
  readonly isGuest = isGuestId(this.given.userId)
  readonly guestData = this.given.guestData
  readonly loginTime = this.given.loginTime
  readonly firstLogin = this.given.firstLogin
  oAskSyncDevice = this.given.askSyncDevice
  /** The account was deleted, here or elsewhere: nobody will ever open again what is stored here. */
  wasDeleted = false
  /** Until then nobody knows whether it was. Who deletes the account is also signed out, which may arrive first. */
  deletionAnswer: Promise<unknown> | null = null

  readonly account = new SessionAccount(this, this.given.token)
  readonly refreshToken = this.account.refreshToken
  readonly handleNoAccess = this.account.handleNoAccess
  readonly updateUserData = this.account.updateUserData
  readonly setToken = this.account.setToken
  readonly setUserRemoteData = this.account.setUserRemoteData

  private readonly companies = new AdministeredCompanies(this, this.account)
  readonly updateCompanyAdmin = this.companies.updateCompanyAdmin
  readonly handleMessageAdministratorUpdatedIn = this.companies.handleMessageAdministratorUpdatedIn
  readonly setCompanyAdmin = this.companies.setCompanyAdmin

  readonly profiles = new Profiles(this)
  readonly openMyProfile = this.profiles.openMyProfile
  readonly closeMyProfile = this.profiles.closeMyProfile
  readonly openViewProfile = this.profiles.openViewProfile
  readonly closeViewProfile = this.profiles.closeViewProfile

  private readonly turn = new TurnAccess(this)
  readonly actualizeTurnCredentials = this.turn.actualizeTurnCredentials
  readonly handleMessageTurnCredentialsUpdatedIn = this.turn.handleMessageTurnCredentialsUpdatedIn

  private readonly registration = new SocketRegistration(this, this.turn, this.given.shouldRemoveDevice)
  readonly registerOnSocket = this.registration.registerOnSocket
  readonly handleSocketConnectedChanged = this.registration.handleSocketConnectedChanged
  readonly handleShouldRemoveDeviceChanged = this.registration.handleShouldRemoveDeviceChanged
  readonly handleMessageRegisteredSessionIn = this.registration.handleMessageRegisteredSessionIn
  readonly setRegisteredToSocket = this.registration.setRegisteredToSocket
  readonly setShouldRemoveDevice = this.registration.setShouldRemoveDevice

  private readonly presence = new Presence(this)
  readonly handleMessageUserStatusIn = this.presence.handleMessageUserStatusIn
  readonly handleMessageComStatusIn = this.presence.handleMessageComStatusIn
  readonly handleMessageActiveDeviceStatusIn = this.presence.handleMessageActiveDeviceStatusIn
  readonly handleMessageIntDeviceStatusIn = this.presence.handleMessageIntDeviceStatusIn
  readonly handleMessageDevicesUpdatedIn = this.presence.handleMessageDevicesUpdatedIn
  readonly handleSubscribeUserStatus = this.presence.handleSubscribeUserStatus
  readonly handleUnsubscribeUserStatus = this.presence.handleUnsubscribeUserStatus
  readonly handleSubscribeComStatus = this.presence.handleSubscribeComStatus
  readonly handleUnsubscribeComStatus = this.presence.handleUnsubscribeComStatus
  readonly handleSubscribeActiveDeviceStatus = this.presence.handleSubscribeActiveDeviceStatus
  readonly handleUnsubscribeActiveDeviceStatus = this.presence.handleUnsubscribeActiveDeviceStatus

  private readonly guestTime = new GuestTime(this)
  readonly setupGuestSessionListener = this.guestTime.setupGuestSessionListener
  readonly startGuestRemoveTimer = this.guestTime.startGuestRemoveTimer
  readonly stopGuestRemoveTimer = this.guestTime.stopGuestRemoveTimer

  private readonly prompts = new SessionPrompts(this)
  readonly getNews = this.prompts.getNews
  readonly resolveNewsPrompt = this.prompts.resolveNewsPrompt
  readonly confirmIntroPrompt = this.prompts.confirmIntroPrompt
  readonly cancelIntroPrompt = this.prompts.cancelIntroPrompt
  readonly openIntroVideo = this.prompts.openIntroVideo
  readonly openTutorials = this.prompts.openTutorials
  readonly closeAppModal = this.prompts.closeAppModal
  readonly setAppModal = this.prompts.setAppModal
  readonly setNewsPrompt = this.prompts.setNewsPrompt
  readonly setIntroPrompt = this.prompts.setIntroPrompt

  constructor(options: SessionOptions) {
    super(`Session-${options.userId.slice(0, 3)}`, options)
    makeSessionStores(this)
    this.listen()
  }

  get oToken() {
    return this.account.oToken
  }
  get oUserRemoteData() {
    return this.account.oUserRemoteData
  }
  get cPrivateRestData() {
    return this.account.cPrivateRestData
  }
  get cFormattedUserData() {
    return this.account.cFormattedUserData
  }
  get oCompanyAdmin() {
    return this.companies.oCompanyAdmin
  }
  get oMyProfile() {
    return this.profiles.oMyProfile
  }
  get oViewProfile() {
    return this.profiles.oViewProfile
  }
  get waitingTurnCredentials() {
    return this.turn.waitingTurnCredentials
  }
  get oRegisteredToSocket() {
    return this.registration.oRegisteredToSocket
  }
  get oShouldRemoveDevice() {
    return this.registration.oShouldRemoveDevice
  }
  get wasRegisteredOnSocket() {
    return this.registration.wasRegisteredOnSocket
  }
  get guestSessionTimer() {
    return this.guestTime.guestSessionTimer
  }
  get oAppModal() {
    return this.prompts.oAppModal
  }
  get oNewsPrompt() {
    return this.prompts.oNewsPrompt
  }
  get oIntroPrompt() {
    return this.prompts.oIntroPrompt
  }
  get newsCheckInterval() {
    return this.prompts.newsCheckInterval
  }

  /** Once all stores are there. */
  private listen() {
    const { socketApi } = this._root
    this.setupReactions(
      reaction(() => [this.oUserRemoteData, this.userSettingsStore.oInitialized], this.handleUserRemoteDataUpdated, {
        equals: compareStructural,
      }),
      reaction(
        () => socketApi.oIsConnected,
        connected => void this.handleSocketConnectedChanged(connected),
      ),
      reaction(() => this.oRegisteredToSocket, this.handleSocketRegisteredChanged),
      reaction(
        () => this.oShouldRemoveDevice,
        () => void this.handleShouldRemoveDeviceChanged(),
      ),
    )
    const subscriptions: NewsSubscription[] = [
      { type: CommonSocketMessage.RegisteredSessionIn, callback: this.handleMessageRegisteredSessionIn },
      { type: CommonSocketMessage.TurnCredentialsUpdatedIn, callback: this.handleMessageTurnCredentialsUpdatedIn },
      { type: CommonSocketMessage.UserStatusIn, callback: this.handleMessageUserStatusIn },
      { type: CommonSocketMessage.ComStatusIn, callback: this.handleMessageComStatusIn },
      { type: CommonSocketMessage.ActiveDeviceStatusIn, callback: this.handleMessageActiveDeviceStatusIn },
      { type: CommonSocketMessage.IntDeviceStatusIn, callback: this.handleMessageIntDeviceStatusIn },
      { type: CommonSocketMessage.DevicesUpdatedIn, callback: this.handleMessageDevicesUpdatedIn },
      { type: CommonSocketMessage.AdministratorUpdatedIn, callback: this.handleMessageAdministratorUpdatedIn },
      { type: CommonSocketMessage.RequestComIn, callback: this.handleMessageRequestComIn },
      {
        type: ConnectionSocketMessage.DescIn,
        callback: message => this.jobsManagerStore.connectionsManager.handleMessageDescIn(message),
      },
      {
        type: ConnectionSocketMessage.IceIn,
        callback: message => this.jobsManagerStore.connectionsManager.handleMessageIceIn(message),
      },
      { type: CallSocketMessage.RequestIn, callback: message => this.callManagerStore.handleMessageRequestIn(message) },
      { type: CallSocketMessage.MergedIn, callback: message => this.callManagerStore.handleMessageMergedIn(message) },
    ]
    this.setupSocketMessages(socketApi, this.userId, ...subscriptions)
  }

  /** The back end drops what comes from a session that it doesn't know yet: until then, the connection is closed. */
  @bind @log('message') emitSocketMessage(message: Order, whenClosed: WhenClosed): boolean {
    if (this.registration.isKnown) return this._root.socketApi.emit(message, whenClosed)
    whenClosed()
    return false
  }

  send<T extends CommonSocketMessage & keyof Orders>(
    type: T,
    whenClosed: WhenClosed,
    payload: Omit<Orders[T], 'channel'>,
  ) {
    return this.emitSocketMessage(makeOrder(type, { channel: this.userId }, payload), whenClosed)
  }

  /** Late answers to a session that has ended must not end the next one of the same user. */
  removeItself() {
    if (!this.destroyed) void this._root.sessionsStore.removeSession(this.userId, false, this)
  }

  @bind @log() handleUserRemoteDataUpdated() {
    const settings = this.userSettingsStore
    const profile = this.oUserRemoteData
    if (!profile || !settings.oInitialized) return
    const { attributes } = profile
    settings.setCommunicationWithConsent(Boolean(attributes.communication_with_consent?.value))
    settings.setPrivacyPolicyId(attributes.privacy_policy_id?.value || null)
    settings.setTermsAndConditionsId(attributes.term_id?.value || null)
    settings.setTwoFactorAuth(Boolean(attributes.two_factor_auth?.value))
    this.companies.updateFromProfile(profile)
  }

  @bind @log('registered') handleSocketRegisteredChanged(registered: boolean) {
    this.presence.handleRegistration(registered)
    if (!this.isGuest) return
    if (registered) this.stopGuestRemoveTimer()
    else this.startGuestRemoveTimer()
  }

  @bind @log('payload') handleMessageRequestComIn(payload: News[CommonSocketMessage.RequestComIn]) {
    if (!this.oRegisteredToSocket) return
    this.communicationStore.updateComRequests([payload.fromUserId]).catch(() => undefined)
  }

  private step(name: string) {
    globalThis.INIT_LOGGER?.log(`USER-${this.userId}-${name}`)
  }

  /** False when the account's profile could not be loaded; the reason has been reported. */
  @bind @log() async initialize(): Promise<boolean> {
    if (this.isGuest) {
      guestName.forget()
      await this.db.Contact.createUpdate(this.cFormattedUserData!)
      this.step('saveGuestToDb')
    } else {
      const loaded = await this.updateUserData(true, this.given.isRepeated)
      this.step('updateUserData')
      if (!loaded) return false
    }
    await Promise.all([this.userSettingsStore.initSettingsFromStorage(), this.devicesStore?.initialize()])
    this.step('initSettings|initDevices')
    if (this.account.accessLost) return false

    const deliveries = this.startDeliveries().catch(error => console.error('What is to leave waits:', error))
    this.startInBackground(
      this.isGuest ? undefined : this.contactBooksManagerStore.initialize(deliveries),
      this.contactsStore.initBlocks(),
      deliveries.then(() => this.chatStore.updateUnreadMessages()),
      this.chatStore.getMessages(true),
      this.navigatorsStore.initialize(),
      deliveries.then(() => this.tidy()),
    )
    if (this.isGuest) this.setupGuestSessionListener()
    this.dashboardSearch.setActiveScope(this.isGuest ? SearchScope.Directory : SearchScope.Chats)

    const invited = Boolean(this._root.oUrlParserManagerStore.oUrlComParserStore)
    if (!invited) this.prompts.start()
    const panels = this.userSettingsStore.oPanelsState
    if (Object.keys(panels).length) this.panelsStore.restorePanelsState(panels)
    else {
      this.panelsStore.showPanel(PanelId.Dialog)
      if (!invited) this.panelsStore.showPanel(PanelId.Home)
    }
    // Whoever signs in beside a colleague who talks is seen and heard, too.
    if (this._root.sessionsCallsStore?.cActiveCall) this.panelsStore.showPanel(PanelId.ActiveCall)
    if (!this.userSettingsStore.oIndexedText) {
      // Without its index the search finds less; the next start tries again.
      await this.communicationStore.reindexMessages().catch(error => console.error('Search index:', error))
    }
    if (this._root.socketApi.oIsConnected) {
      this.startInBackground(this.registerOnSocket())
      this.step('registerOnSocket')
    } else this._root.socketApi.connect() // the back end has just answered: nobody waits for the next attempt
    if (Environment.isMobileApp) {
      this.startInBackground(PushNotifications.updateLanguage({ language: this.userSettingsStore.oInterfaceLanguage }))
    }
    return !this.account.accessLost
  }

  /** Messages that the last run has left make new jobs: the old ones have to be known by then. */
  private async startDeliveries() {
    await this.jobsManagerStore.initializeFromDb().catch(error => console.error('Stored jobs:', error))
    await this.communicationStore.initialize()
  }

  private async tidy() {
    await this.editorStore._editorFilesStore.clearTrash() // of a message that was being written when the app ended
    if (!Environment.isWeb) {
      await checkLeftFiles(this).catch(error => console.error('Files that were not checked:', error))
      await deleteStrayFiles(this.db, this.communicationStore.incomingFiles).catch(error =>
        console.error('Stray files:', error),
      )
      await this.contactsStore.forgetUnneeded().catch(error => console.error('People whom nothing names:', error))
    }
  }

  /** These report their own failures, or none; they never stop the start. */
  private startInBackground(...steps: (Promise<unknown> | undefined)[]) {
    for (const step of steps) step?.catch(() => undefined)
  }

  /** `tabName`: without one, a tab in a browser is called by its address. */
  @bind @log('url') async openExternalUrl(url: string, inTab = false, tabName?: string): Promise<void> {
    // Browsers open a window only while the press that asked for it lasts: nothing else may wait for an answer.
    if (isAppLink(url)) {
      const { cPublicRestData } = this._root.settingsStore
      const link = await getFollowableUrl(url, cPublicRestData)
      const isSignUp = link && (await getDecryptedParams(url, cPublicRestData))?.t === AUTH_LINK_TYPE
      // It may wait in the header already.
      if (isSignUp && this._root.oAuthStore) this.panelsStore.showPanel(PanelId.Auth)
      else if (isSignUp) this._root.openAuth()
      if (link) return this._root.oUrlParserManagerStore.restart(link)
    }
    const address = addressToOpen(url)
    if (!address) return
    const isPage = /^https?:/i.test(address)
    const inWebApps = inTab || (Environment.isDesktopApp && this.userSettingsStore.oLinksInWebApps && isPage)
    if (inWebApps) {
      const page = tabName ? { id: crypto.randomUUID(), url: address, name: tabName } : address
      this.navigatorsStore.createTab(page, false, inTab)
      this.panelsStore.showPanel(PanelId.WebApps)
    } else this._root.openExternalUrlInBrowser(address)
  }

  @bind @log('event') emitUserLocalEvent(event: LocalEvent) {
    LocalEvents.emit(event, this.userId)
  }

  /**
   * `forget`: this device no longer remembers the login. `logOut`: it ends on the server too. After a restart for an
   * update or a failed start, a saved login must still be good; browsers and guests have none that could come back.
   *
   * Of a deleted account first all data go, then the saved login, by which the next start finds what is left of them; only
   * then is it told.
   */
  // oxlint-disable-next-line typescript/no-misused-promises -- who ends a session waits until its databases are closed
  async destroy(forget = false, logOut = forget || this.isGuest || Environment.isWeb): Promise<void> {
    const restData = this.cPrivateRestData
    const { publicDb } = this._root
    super.destroy()
    const clearDebugViews = () => debugTraces.forEach(clear => clear())
    let isWhole = true
    /** Nobody will ever open again what is stored here. */
    const isOver = () => this.isGuest || this.wasDeleted
    const isRemembered = !this.isGuest && !Environment.isWeb
    const forgetLogin = () => isRemembered && HaystackService.update(publicDb, this.userId, null, { Token: null })
    /** Nobody waits for the server's answer. */
    let tellEnd = (): unknown => this.wasDeleted || this.startInBackground(endLogin(this.userId, restData))
    const steps: (() => unknown)[] = [
      // What is seen goes first: the next user is there already.
      () => BaseStore.removeNotification(this.userId),
      clearDebugViews,
      () => this.callManagerStore.destroy(), // nobody is heard and seen while the rest takes its time
      () => this.prompts.close(),
      () => this.turn.close(),
      () => this.guestTime.close(),
      () => this.profiles.close(),
      // First: an app that ends before the rest is done tells the server with its next start.
      async () => {
        if (logOut && isRemembered)
          tellEnd = await noteEnd(this._root.sessionsStore, this.userId, restData.access!.token)
      },
      () => forget && forgetLogin(),
      ...END_ORDER.map(field => () => this[field]?.destroy()),
      // Of what was being written nobody will ever find the files again.
      () => !Environment.isWeb && this.editorStore._editorFilesStore.clearTrash(),
      () => this.oRegisteredToSocket && this.send(CommonSocketMessage.LogoutOut, loseNothing, {}),
      () => this.deletionAnswer, // the back end may be slow: by now nothing arrives here any more
      () => !forget && this.wasDeleted && forgetLogin(),
      () => logOut && tellEnd(),
      () => isOver() && forgetWebData(this.userId),
      () => this.db.destroy(Environment.isWeb || isOver()),
      () => this._root.sessionsStore.oSessions.size || stopIdleWorkers(),
      // By the folder, which may be gone already, the next start finds what is left.
      () => this.isGuest && (isWhole ? AppFiles.cleanOldGuests(this.userId) : AppFiles.createUserDir(this.userId)),
      () => isWhole && this.wasDeleted && !Environment.isWeb && HaystackService.delete(publicDb, this.userId),
      clearDebugViews, // the end is collected, too
    ]
    for (const step of steps) {
      try {
        await step()
      } catch (error) {
        isWhole = false
        console.error('Session end:', error) // one failing step must not leave the databases open
      }
    }
    this.account.reportDeletion()
    if (forget) this.startInBackground(webLogins.end(this._root))
  }

  @actionBound @log('value') setAskSyncDevice(value: boolean) {
    this.oAskSyncDevice = value
  }
}
