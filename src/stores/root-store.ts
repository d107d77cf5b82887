import { App } from '@capacitor/app'
import { actionBound, observable, observableRef } from 'mobx'
import { SocketApi } from 'src/api/socket-api'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { type DesktopApi, desktopApi } from 'src/core/desktop/desktop-api'
import { Environment } from 'src/core/environment/environment'
import { FetchedPart } from 'src/core/loading/fetched-part'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { PanelId } from 'src/core/base/panel-id'
import { NativeUtils } from 'src/core/plugins/native-utils'
import { ThemeStore } from 'src/core/theme/theme-store'
import type { PublicSQL } from 'src/storage/public-sql'
import { AuthStore } from './auth/auth-store'
import type { SessionsCallsStore } from './calls/sessions-calls-store'
import { UrlParserManagerStore } from './links/url-parser-manager-store'
import type { keepsWindow } from './losses'
import { InputDevicesStore } from './media/input-devices-store'
import { SoundsStore } from './media/sounds-store'
import { NotificationsStore } from './notifications-store'
import { SessionsStore } from './sessions-store'
import type { SavedLogins } from './settings/haystack-service'
import { SettingsStore } from './settings/settings-store'
import type { IframeQidoComStore } from './study-search/iframe-qido-com-store'
import { UpdatesStore } from './updates-store'

/** A link that takes longer shows its screen later. */
const LINK_PATIENCE_MS = 3000

/** The whole state of a running app. Built once; later stores read earlier ones while they are built. */
export class RootStore extends BaseStore {
  readonly desktopApi: DesktopApi | null
  readonly notificationsStore: NotificationsStore
  readonly socketApi: SocketApi
  readonly updatesStore: UpdatesStore
  readonly sessionsStore: SessionsStore
  readonly themeStore: ThemeStore
  readonly settingsStore: SettingsStore
  readonly soundsStore: SoundsStore
  readonly inputDevicesStore: InputDevicesStore

  @observableRef accessor oUrlParserManagerStore: UrlParserManagerStore
  /** There while the sign-in panel is open. */
  @observableRef accessor oAuthStore: AuthStore | null = null
  @observable accessor oWindowIsFocused = false
  @observable accessor oMainMenu = false
  /** The window of the desktop app is being closed, and something would be lost. */
  @observable accessor oQuitPrompt = false
  /** Comes with the first session. */
  sessionsCallsStore?: SessionsCallsStore
  /** Comes with the first session. */
  iframeQidoComStore?: IframeQidoComStore
  /** Fetched by those who want to see inside. */
  private readonly debug = new FetchedPart(async () => new (await import('./debug/debug-store')).DebugStore(this))
  /** Only the desktop app asks for it before its window closes. */
  private keepsWindow?: typeof keepsWindow
  /** The one warm-up of peer connections of this process has started. */
  rtcWarmUp = false

  constructor(
    readonly publicDb: PublicSQL,
    readonly debugState: boolean,
  ) {
    super('Root')
    this.desktopApi = Environment.isDesktopApp ? desktopApi : null
    this.notificationsStore = new NotificationsStore()
    this.socketApi = new SocketApi()
    this.updatesStore = new UpdatesStore(this)
    this.sessionsStore = new SessionsStore(this)
    this.themeStore = new ThemeStore()
    this.settingsStore = new SettingsStore(this)
    this.soundsStore = new SoundsStore(this)
    this.inputDevicesStore = new InputDevicesStore(this)
    this.oUrlParserManagerStore = new UrlParserManagerStore(this, location.href)
    this.desktopApi?.on.protocolUrl(({ protocolURL }) => this.oUrlParserManagerStore.restart(protocolURL))
  }

  @bind @log() async initialize() {
    const step = (name: string) => globalThis.INIT_LOGGER?.log(name)
    // A page that has the focus from the start is not told so.
    this.setWindowIsFocused(document.hasFocus())
    window.addEventListener('focus', () => this.setWindowIsFocused(true))
    window.addEventListener('blur', () => this.setWindowIsFocused(false))
    document.addEventListener('keydown', ({ ctrlKey, altKey, key }) => {
      if (ctrlKey && altKey && key === 'g') this.toggleDebugger()
    })
    this.startAskingBeforeUnload()
    if (Environment.isDesktopApp) this.keepsWindow = (await import('./losses')).keepsWindow
    if (Environment.isMobileApp) {
      App.addListener('appUrlOpen', ({ url }) => this.oUrlParserManagerStore.restart(url)).catch(() => undefined)
    }
    if (Environment.isIosApp) NativeUtils.addListener('iosBackGesture', this.handleBack).catch(() => undefined)
    if (Environment.isAndroidApp) App.addListener('backButton', this.handleBack).catch(() => undefined)
    if (Environment.isMobileApp) {
      await this.initPushNotifications()
      step('initPushNotifications')
    }
    // Sound and devices may fail: people can still read and write.
    await this.soundsStore.initialize().catch(error => console.error('Sounds:', error))
    step('soundsStore.initialize')
    // Some systems take seconds to name their devices. Only a session asks for them, never the sign-in form.
    const devices = this.inputDevicesStore
      .initialize()
      .catch(error => console.error('Input devices:', error))
      .then(() => step('inputDevicesStore.initialize'))
    if (Environment.isAndroidApp) {
      const { BackgroundModeService } = await import('./background-mode-service')
      await BackgroundModeService.initialize().catch(error => console.error('Background mode:', error))
      step('BackgroundModeService.initialize')
    }
    // Who follows a link sees first where it leads, not the sign-in form.
    const link = this.oUrlParserManagerStore.initialize().catch(error => console.error('Link:', error))
    const linkOrPatience = Promise.race([link, new Promise(resolve => setTimeout(resolve, LINK_PATIENCE_MS))])
    if (Environment.isWeb) {
      await Promise.all([this.settingsStore.initialize(), linkOrPatience])
      step('settingsStore.initialize')
    } else {
      this.sessionsStore.forgetGuests().catch(error => console.error('Guests of earlier runs:', error))
      const [savedLogins] = await Promise.all([this.readSavedLogins(), this.settingsStore.initialize(), devices])
      step('read Haystacks and settingsStore.initialize')
      await this.sessionsStore.restoreSessions(savedLogins)
    }
    if (!this.sessionsStore.cActiveSession) this.openAuth()
    this.desktopApi?.rootStoreInitialized().catch(() => undefined)
  }

  async readSavedLogins(): Promise<SavedLogins | null> {
    try {
      const logins = await this.publicDb.Setting.read.single('Haystacks')
      return logins && typeof logins === 'object' ? (logins as SavedLogins) : null
    } catch (error) {
      console.error('Saved logins:', error)
      return null
    }
  }

  /** The browser puts its own question. A desktop window stays open without a word: there the app has to ask. */
  @bind private askBeforeUnload(event: BeforeUnloadEvent) {
    if (Environment.isDesktopApp && !this.keepsWindow?.(this)) return
    event.preventDefault()
    event.returnValue = true // what older browsers go by
  }

  @bind startAskingBeforeUnload() {
    if (Environment.isWeb || Environment.isDesktopApp) window.addEventListener('beforeunload', this.askBeforeUnload)
  }

  /** Before the app itself reloads the page, or closes the window. */
  @bind stopAskingBeforeUnload() {
    window.removeEventListener('beforeunload', this.askBeforeUnload)
  }

  @bind @log() async initPushNotifications() {
    const { preparePushes } = await import('./prepare-pushes')
    await preparePushes()
  }

  get debugStore() {
    return this.debug.oPart
  }
  @bind toggleDebugger() {
    this.debug.use().then(
      store => store.toggleDebugger(),
      error => console.error('Debug views:', error),
    )
  }

  @bind @log() openAuth() {
    this.closeAuth()
    this.setAuthStore(new AuthStore(this))
    this.sessionsStore.cActiveSession?.panelsStore.showPanel(PanelId.Auth)
  }

  @bind @log() closeAuth() {
    this.oAuthStore?.destroy()
    this.setAuthStore(null)
  }

  /** Of who has closed it, or has logged in: a link to the registration doesn't bring it back. */
  @bind @log() leaveAuth() {
    this.oUrlParserManagerStore.oUrlAuthParserStore?.destroy()
    this.closeAuth()
  }

  @bind @log() openMainMenu() {
    this.setMainMenu(true)
  }

  @bind @log() closeMainMenu() {
    this.setMainMenu(false)
  }

  /** Addresses come from messages and files: only harmless kinds are opened, without access back to this page. */
  @bind @log('url') openExternalUrlInBrowser(url: string) {
    if (!isOpenableUrl(url)) return
    if (this.desktopApi) this.desktopApi.openURL(url).catch(() => undefined)
    else window.open(url, '_blank', 'noopener,noreferrer')
  }

  /** Where no installed app takes the address, nothing happens: nobody is asked about leaving this page. */
  @bind @log('url') openInstalledApp(url: string) {
    window.removeEventListener('beforeunload', this.askBeforeUnload)
    window.open(url, '_self')
    setTimeout(() => window.addEventListener('beforeunload', this.askBeforeUnload))
  }

  @bind @log() async quitApp() {
    this.stopAskingBeforeUnload()
    if (this.desktopApi) await this.desktopApi.quit()
    else if (Environment.isAndroidApp) await NativeUtils.exitApp()
  }

  @bind @log() handleBack() {
    if (this.oMainMenu) return this.closeMainMenu()
    const panels = this.sessionsStore.cActiveSession?.panelsStore
    if (panels?.oVisiblePanels.size === 1 && !panels.oVisiblePanels.has(PanelId.Home)) panels.showPanel(PanelId.Home)
  }

  @actionBound @log() setUrlParserManagerStore(value: UrlParserManagerStore) {
    this.oUrlParserManagerStore = value
  }
  @actionBound @log() setAuthStore(value: AuthStore | null) {
    this.oAuthStore = value
  }
  @actionBound @log('value') setWindowIsFocused(value: boolean) {
    this.oWindowIsFocused = value
  }
  @actionBound @log('value') setQuitPrompt(value: boolean) {
    this.oQuitPrompt = value
  }
  @actionBound @log('value') setMainMenu(value: boolean) {
    this.oMainMenu = value
  }
}
