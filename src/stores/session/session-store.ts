import { actionBound, observable, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base-store'
import { SITES } from 'src/core/build-config'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { bind, log } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import { type LocalEvent, LocalEvents } from 'src/core/local-events'
import { PanelId } from 'src/core/panel-id'
import { PushNotifications } from 'src/core/plugins/push-notifications'
import { isGuestId } from 'src/core/user-id'
import { AppFiles } from 'src/storage/files-api'
import type { PrivateSQL } from 'src/storage/private-sql'
import { getComInvitationUrl } from '../links/com-invitation'
import type { RootStore } from '../root-store'
import { SearchScope } from '../search/search-mode'
import { HaystackService } from '../settings/haystack-service'
import { endLogin } from './end-login'
import { addressToOpen } from './external-address'
import type { GuestData } from './session-account'
import { SessionServer } from './session-server'
import { DESTROY_ORDER, SESSION_STORES } from './session-stores'

const NEWS_CHECK_INTERVAL_MS = 21_600_000
const NEWS_FEED_FILE = 'news.json'
const GUEST_SESSION_CHECK_MS = 600_000
const GUEST_SESSION_WARNING_MS = 1_800_000
const TUTORIAL_LANGUAGES = ['en', 'de', 'ru', 'fr', 'es']

type NewsPrompt = { url: string; version: number }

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
}

/** One signed-in user on this device: their databases, their stores, their prompts. */
export class SessionStore extends SessionServer {
  readonly loginTime: number
  readonly firstLogin: boolean
  oAskSyncDevice: boolean
  guestSessionTimer: ReturnType<typeof setInterval> | null = null
  newsCheckInterval: ReturnType<typeof setInterval> | null = null

  /** The dialog that offers the apps to a browser user. */
  @observable accessor oAppModal = false
  @observableRef accessor oNewsPrompt: NewsPrompt | null = null
  @observable accessor oIntroPrompt = false

  constructor(options: SessionOptions) {
    const { root, userId, guestData, db, token, shouldRemoveDevice } = options
    super(root, userId, isGuestId(userId), guestData, db, token, shouldRemoveDevice)
    this.loginTime = options.loginTime
    this.firstLogin = options.firstLogin
    this.oAskSyncDevice = options.askSyncDevice
    for (const { field, make, when } of SESSION_STORES) {
      if (!when || when(this)) Object.assign(this, { [field]: make(this) })
    }
    this.listen()
  }

  private step(name: string) {
    globalThis.INIT_LOGGER?.log(`USER-${this.userId}-${name}`)
  }

  /** False when the account's profile could not be loaded; the reason has been reported. */
  @bind @log('initialize') async initialize(): Promise<boolean> {
    if (this.isGuest) {
      await this.db.Contact.createUpdate(this.cFormattedUserData!)
      this.step('saveGuestToDb')
    } else {
      const loaded = await this.updateUserData(true)
      this.step('updateUserData')
      if (!loaded) return false
    }
    await Promise.all([this.userSettingsStore.initSettingsFromStorage(), this.devicesStore?.initialize()])
    this.step('initSettings|initDevices')
    if (this.accessLost) return false

    this.startInBackground(
      this.isGuest ? undefined : this.contactBooksManagerStore.initialize(),
      this.contactsStore.initBlocks(),
      this.chatStore.updateUnreadMessages(),
      this.chatStore.getMessages(true),
      this.navigatorsStore?.initialize(),
      this.startDeliveries(),
    )
    if (this.isGuest) this.setupGuestSessionListener()
    this.dashboardSearch.setActiveScope(this.isGuest ? SearchScope.Directory : SearchScope.Chats)

    const invited = Boolean(this._root.oUrlParserManagerStore.oUrlComParserStore)
    if (!invited) this.startPrompts()
    const panels = this.userSettingsStore.oPanelsState
    if (Object.keys(panels).length) this.panelsStore.restorePanelsState(panels)
    else {
      this.panelsStore.showPanel(PanelId.Dialog)
      if (!invited) this.panelsStore.showPanel(PanelId.Home)
    }
    if (!this.userSettingsStore.oIndexedText) {
      // Without its index the search finds less; the next start tries again.
      await this.communicationStore.reindexMessages().catch(error => console.error('Search index:', error))
    }
    if (this._root.socketApi.oIsConnected) {
      this.startInBackground(this.registerOnSocket())
      this.step('registerOnSocket')
    }
    if (Environment.isMobileApp) {
      this.startInBackground(PushNotifications.updateLanguage({ language: this.userSettingsStore.oInterfaceLanguage }))
    }
    return !this.accessLost
  }

  /** Messages that the last run has left make new jobs: the old ones have to be known by then. */
  private async startDeliveries() {
    await this.jobsManagerStore.initializeFromDb().catch(error => console.error('Stored jobs:', error))
    await this.communicationStore.initialize()
  }

  /** These report their own failures, or none; they never stop the start. */
  private startInBackground(...steps: (Promise<unknown> | undefined)[]) {
    for (const step of steps) step?.catch(() => undefined)
  }

  private startPrompts() {
    const offerIntro = Environment.isWeb ? !localStorage.getItem('SkipIntro') : this.firstLogin
    void this.getNews().then(() => {
      if (offerIntro && !this.destroyed) this.setIntroPrompt(true)
    })
    this.newsCheckInterval = setInterval(() => void this.getNews(), NEWS_CHECK_INTERVAL_MS)
    this.setAppModal(Environment.isWeb)
  }

  @bind @log('getNews') async getNews(): Promise<void> {
    const informed = this.oUserRemoteData?.attributes.informed_news_version?.value
    if (typeof informed !== 'number') return
    try {
      const response = await fetch(`${SITES.news}/${NEWS_FEED_FILE}?v=${crypto.randomUUID()}`)
      const { news } = (await response.json()) as { news?: number }
      if (typeof news !== 'number' || news <= informed || this.destroyed) return
      this.setNewsPrompt({ url: `${SITES.news}/int/${news}.html`, version: news })
    } catch {
      // No news is no reason to bother anybody.
    }
  }

  @bind @log('resolveNewsPrompt', ['accepted']) async resolveNewsPrompt(accepted: boolean) {
    if (!this.oNewsPrompt) return
    const { url, version } = this.oNewsPrompt
    this.setNewsPrompt(null)
    if (accepted) this.startInBackground(this.openExternalUrl(url, true))
    const { success } = await RestApi.updateInformedNewsVersion(version, this.cPrivateRestData)
    const profile = this.oUserRemoteData
    if (!success || !profile) return
    const attributes = { ...profile.attributes, informed_news_version: { value: version, private: true } }
    this.setUserRemoteData({ ...profile, attributes })
  }

  @bind @log('confirmIntroPrompt') async confirmIntroPrompt() {
    this.setIntroPrompt(false)
    await this.openIntroVideo()
  }

  @bind @log('cancelIntroPrompt') cancelIntroPrompt() {
    this.setIntroPrompt(false)
  }

  private get tutorialSite() {
    const language = this.userSettingsStore.oInterfaceLanguage
    return `${SITES.tutorials}/${TUTORIAL_LANGUAGES.includes(language) ? language : 'en'}`
  }

  @bind @log('openIntroVideo') async openIntroVideo() {
    await this.openExternalUrl(`${this.tutorialSite}/files/10-first-steps.mp4`, true)
    if (Environment.isWeb) localStorage.setItem('SkipIntro', '1')
  }

  @bind @log('openTutorials') async openTutorials() {
    await this.openExternalUrl(`${this.tutorialSite}/videos.html`, true)
  }

  @bind @log('closeAppModal') closeAppModal() {
    this.setAppModal(false)
  }

  @bind @log('openExternalUrl', ['url']) async openExternalUrl(url: string, inTab = false): Promise<void> {
    const invitation = await getComInvitationUrl(url, this._root.settingsStore.cPublicRestData)
    if (invitation) return this._root.oUrlParserManagerStore.restart(invitation)
    const address = addressToOpen(url)
    if (!address) return
    const inWebApps = inTab || (Environment.isDesktopApp && this.userSettingsStore.oLinksInWebApps && !address.isMail)
    if (inWebApps && this.navigatorsStore) {
      this.navigatorsStore.createTab(address.href, false, inTab)
      this.panelsStore.showPanel(PanelId.WebApps)
    } else this._root.openExternalUrlInBrowser(address.href)
  }

  @bind @log('emitUserLocalEvent', ['event']) emitUserLocalEvent(event: LocalEvent) {
    LocalEvents.emit(event, this.userId)
  }

  @bind @log('setupGuestSessionListener') setupGuestSessionListener() {
    const check = () => {
      if (!this.guestData) return
      const left = this.guestData.expiration - Date.now()
      if (left <= 0) this.removeItself()
      else if (left <= GUEST_SESSION_WARNING_MS) {
        const options = { guestName: this.guestData.name }
        BaseStore.emitWarning({ id: this.userId, message: 'flash.guest_session_will_end', options, timeout: left })
      }
    }
    this.guestSessionTimer = setInterval(check, GUEST_SESSION_CHECK_MS)
  }

  /**
   * `forget`: this device no longer remembers the login. `logOut`: it ends on the server too. After a restart for an
   * update or a failed start, a saved login must still be good; browsers and guests have none that could come back.
   */
  // oxlint-disable-next-line typescript/no-misused-promises -- who ends a session waits until its databases are closed
  async destroy(forget = false, logOut = forget || this.isGuest || Environment.isWeb): Promise<void> {
    const restData = this.cPrivateRestData
    const { publicDb } = this._root
    super.destroy()
    const steps: (() => unknown)[] = [
      () => BaseStore.removeNotification(this.userId),
      () => clearInterval(this.newsCheckInterval ?? undefined),
      () => clearTimeout(this.waitingTurnCredentials.timeout),
      () => this.stopGuestRemoveTimer(),
      () =>
        forget &&
        !this.isGuest &&
        !Environment.isWeb &&
        HaystackService.update(publicDb, this.userId, null, { Token: null }),
      ...DESTROY_ORDER.map(field => () => this[field]?.destroy()),
      () => this.oRegisteredToSocket && this.send(CommonSocketMessage.LogoutOut),
      () => clearInterval(this.guestSessionTimer ?? undefined),
      () => logOut && this.startInBackground(endLogin(this.userId, restData)),
      // Nobody gets a guest's id again: what is left would lie on the device for ever.
      () => this.db.destroy(Environment.isWeb || this.isGuest),
      () => this.isGuest && AppFiles.cleanOldGuests(this.userId),
    ]
    for (const step of steps) {
      try {
        await step()
      } catch (error) {
        console.error('Session end:', error) // one failing step must not leave the databases open
      }
    }
  }

  @actionBound @log('setAppModal', ['value']) setAppModal(value: boolean) {
    this.oAppModal = value
  }
  @actionBound @log('setNewsPrompt', ['value']) setNewsPrompt(value: NewsPrompt | null) {
    this.oNewsPrompt = value
  }
  @actionBound @log('setIntroPrompt', ['value']) setIntroPrompt(value: boolean) {
    this.oIntroPrompt = value
  }
  @actionBound @log('setAskSyncDevice', ['value']) setAskSyncDevice(value: boolean) {
    this.oAskSyncDevice = value
  }
}
