import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { debounce } from 'src/core/concurrency/debounce'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { onFirstTouch } from 'src/core/loading/program-parts'
import { TimerRegistry } from 'src/core/time/timer-registry'
import { DatabaseService } from 'src/storage/database-service'
import { AppFiles } from 'src/storage/files-api'
import type { RootStore } from './root-store'
import { SearchScope } from './search/search-mode'
import { getServerTime } from './server-time'
import { endUnusedLogin } from './session/end-login'
import type { GuestData } from './session/session-store'
import type { SessionStore } from './session/session-store'
import type { SavedLogins } from './settings/haystack-service'
import type { showUnreadBadge } from './unread-badge'

const SESSION_EXPIRATION_CHECK_MS = 600_000
const UNREAD_BADGE_DELAY_MS = 300

const loadSessionStore = () => import('./session/session-store')
/** Saved logins exist in the apps only. */
const loadHaystackService = async () => (await import('./settings/haystack-service')).HaystackService

/** The folder that is watched for other medical software is chosen in the settings. */
const BRIDGE_FOLDER_TEXTS: Record<string, TextKey> = {
  'flash.errors.path_gone': 'flash.errors.dicom_bridge_location_not_found',
  'flash.errors.no_access': 'flash.errors.dicom_bridge_location_permission',
}

export type NewSession = {
  userId: string
  token: string
  /** Milliseconds time; now when absent. */
  loginTime?: number | null
  shouldRemoveDevice?: boolean
  askSyncDevice?: boolean
  /** The typed credentials of this login. */
  username?: string | null
  password?: string | null
  guestData?: GuestData | null
  /** From a saved login: doesn't become active by itself. */
  restoration?: boolean
  /** Tried again by itself: why it fails has been told. */
  isRepeated?: boolean
  /** Whether the person still waits for this session; one that nobody waits for ends before it opens. */
  isWanted?: () => boolean
  firstLogin?: boolean
}

/** The users signed in on this app instance, side by side, one of them active. */
export class SessionsStore extends BaseStore {
  @observableRef accessor oSessions: ReadonlyMap<string, SessionStore> = new Map()
  @observable accessor oActiveSessionId: string | null = null
  /** Fetches what shows a session; nobody gets in before it is there. */
  prepareWindow: () => Promise<unknown> = async () => undefined
  /** So many are just being signed out. Whoever ends the app waits for them: until then, their saved logins are good. */
  @observable accessor oEnding = 0
  /** Users whose saved login could not be restored yet. */
  readonly missing = new Set<string>()
  /** Loaded once: each message that is read calls it. */
  private showUnreadBadge?: typeof showUnreadBadge
  /** Work on one user's session runs one after the other, so that no two ever hold the same databases. */
  private readonly queue = new KeyedQueue()

  constructor(readonly _root: RootStore) {
    super('Sessions')
    const { desktopApi, socketApi } = _root
    if (desktopApi) {
      const update = debounce(() => void this.handleUnreadCountChanged().catch(() => undefined), UNREAD_BADGE_DELAY_MS)
      this.setupReactions(
        reaction(() => this.cUnreadMessagesCount, update),
        update.cancel,
      )
      this.listenToShell(desktopApi)
    }
    onFirstTouch(() => Promise.all([loadSessionStore(), this.prepareWindow()]))
    if (!Environment.isWeb) this.setupReactions(reaction(() => this.cActiveSession, this.handleLastActiveUserChanged))
    TimerRegistry.interval(
      'SESSION_EXPIRATION_CHECKING_INTERVAL',
      this.removeExpiredGuests,
      SESSION_EXPIRATION_CHECK_MS,
    )
    this.setupSocketMessages(socketApi, undefined, {
      type: CommonSocketMessage.LogoutIn,
      callback: ({ userId }: { userId: string }) => {
        this.oSessions.get(userId)?.account.handleLogoutIn()
        void this.removeSession(userId)
      },
    })
  }

  @computed get cActiveSession(): SessionStore | null {
    return (this.oActiveSessionId && this.oSessions.get(this.oActiveSessionId)) || null
  }

  @computed get cHasSingleSession(): boolean {
    return this.oSessions.size === 1
  }

  @computed get cUnreadMessagesCount(): number {
    let count = 0
    for (const session of this.oSessions.values()) count += session.chatStore.oUnreadMessages.length
    return count
  }

  private listenToShell({ on }: NonNullable<RootStore['desktopApi']>) {
    on.openChat(({ channel, chatId }) => {
      const session = this.oSessions.get(channel)
      if (!session) return
      this.setActiveSessionId(channel)
      session.dashboardSearch.setActiveScope(SearchScope.Chats)
      this.openChat(session, chatId).catch(() => undefined)
    })
    on.externalUrl(({ url }) => void this.cActiveSession?.openExternalUrl(url).catch(() => undefined))
    const addFile = (type: 'InboxAuto' | 'InboxManual') => (file: { fileName: string; path: string }) =>
      this.cActiveSession?.dicomBridgeStore?.addToMessageQueue(file.fileName, { type, ...file })
    const addError = ({ message }: { message: string }) => {
      this.cActiveSession?.dicomBridgeStore?.addToMessageQueue(crypto.randomUUID(), { type: 'Error', message })
      const entry = describeException(message)
      BaseStore.emitError({ message: BRIDGE_FOLDER_TEXTS[entry.message] ?? entry.message })
    }
    on.addDicomBridgeInboxAutoFile(addFile('InboxAuto'))
    on.addDicomBridgeInboxManualFile(addFile('InboxManual'))
    on.dicomBridgeInboxAutoWatcherError(addError)
    on.dicomBridgeInboxManualWatcherError(addError)
  }

  /** False when the session could not be started; the reason has been reported. Its login has ended then. */
  @bind @log('options') createSession(options: NewSession): Promise<boolean> {
    return this.queue.run(options.userId, () => this.startSession(options))
  }

  private async startSession(options: NewSession): Promise<boolean> {
    const { userId, token, username, password, restoration = false, isWanted = () => true } = options
    const running = this.oSessions.get(userId)
    if (running && (restoration || running.oToken === token)) {
      if (!restoration) this.activate(userId)
      return true
    }
    if (!isWanted()) {
      if (!restoration) this.endUnused(userId, token) // a saved login stays good: it is tried again
      return false
    }
    if (running) {
      // The password was typed a moment ago: of both logins this one is known to be good.
      this.endUnused(userId, running.oToken)
      running.setToken(token)
      this.saveLogin(running, options).catch(() => undefined)
      this.activate(userId)
      return true
    }
    const session = await this.openSession(options).catch(error => {
      if (!restoration) this.endUnused(userId, token)
      throw error
    })
    const ready = await session.initialize().catch(error => {
      if (!options.isRepeated) BaseStore.emitError(describeException(error))
      return false
    })
    if (!ready || !isWanted()) {
      // An older saved login of somebody who has just typed a password is still good, the new login is of no use.
      await session.destroy(restoration && session.account.accessLost, !restoration)
      return false
    }
    if (username && password) session.userSettingsStore.assignDefaultTheme()
    this.saveLogin(session, options).catch(() => undefined)
    // Who comes back by a saved login joins in silence, unless everybody else has gone and the sign-in form is open.
    const isNext = !restoration || (!this.cActiveSession && this._root.oAuthStore)
    this.setSessions(new Map(this.oSessions).set(userId, session))
    if (isNext) this.activate(userId, restoration)
    return true
  }

  private endUnused(userId: string, token: string) {
    void endUnusedLogin(userId, token, this._root.settingsStore.cPublicRestData)
  }

  private async saveLogin(session: SessionStore, { username, password }: NewSession) {
    const { userId, isGuest, oToken: token, loginTime } = session
    if (!username || !password || isGuest || Environment.isWeb) return
    const login = { username, password, token, loginTime }
    const service = await loadHaystackService()
    await service.update(this._root.publicDb, userId, login)
  }

  /** With its databases, which only it can close. */
  private async openSession(options: NewSession): Promise<SessionStore> {
    const { userId, token, guestData = null } = options
    const step = (name: string) => globalThis.INIT_LOGGER?.log(`USER-${userId}-${name}`)
    const [{ SessionStore }] = await Promise.all([loadSessionStore(), this.prepareWindow()])
    await AppFiles.createUserDir(userId)
    step('createUserDir')
    const db = await DatabaseService.openPrivateDb(userId)
    step('openPrivateDb')
    try {
      return new SessionStore({
        loginTime: options.loginTime || Date.now(),
        userId,
        token,
        shouldRemoveDevice: options.shouldRemoveDevice ?? false,
        askSyncDevice: options.askSyncDevice ?? false,
        root: this._root,
        db,
        guestData,
        firstLogin: options.firstLogin ?? false,
        isRepeated: options.isRepeated,
      })
    } catch (error) {
      await db.destroy(Environment.isWeb) // nobody else could
      throw error
    }
  }

  /** A link to the registration outlasts the return of those who were signed in when it started the app. */
  private activate(userId: string, restoration = false) {
    this.setActiveSessionId(userId)
    if (restoration) this._root.closeAuth()
    else this._root.leaveAuth()
  }

  /**
   * `forUpdate` keeps the saved login good, so that the session is back after the restart. With `only`, another session
   * that the same user has opened since stays.
   */
  @bind @log('id', 'forUpdate') removeSession(id: string, forUpdate = false, only?: object): Promise<void> {
    return this.queue.run(id, async () => {
      const session = this.oSessions.get(id)
      if (!session || (only && only !== session)) return
      this.setEnding(this.oEnding + 1)
      try {
        const sessions = new Map(this.oSessions)
        sessions.delete(id)
        this.setSessions(sessions)
        if (id === this.oActiveSessionId) {
          // At once: the sign-in form would take its guest in again, and whoever follows another one later is somebody else.
          this._root.oUrlParserManagerStore.oUrlComParserStore?.destroy()
          this.chooseActiveSession()
        }
        if (!sessions.size) {
          session.account.clearNotices()
          this._root.closeMainMenu() // the next user hasn't opened it
          this._root.openAuth() // nobody has to look at an empty window until the databases are closed
        }
        await session.destroy(!forUpdate)
      } finally {
        this.setEnding(this.oEnding - 1)
      }
    })
  }

  @bind @log() async removeAllSessions(forUpdate = false) {
    this.missing.clear()
    const forgetOthers = async () => {
      if (!forUpdate && !Environment.isWeb) await (await import('./session/restoring')).forgetSavedLogins(this)
    }
    this.setEnding(this.oEnding + 1) // an update that waits for an end waits for the last one
    try {
      const forgotten = forgetOthers() // somebody may close the app as soon as the window is empty
      // All at once: a guest's studies take a while to delete. Those that are still starting end as soon as they are there.
      const ids = new Set([...this.oSessions.keys(), ...this.queue.keys])
      await Promise.all(Array.from(ids, id => this.removeSession(id, forUpdate)))
      await forgotten
      await forgetOthers() // who was just starting has saved a new one
    } finally {
      this.setEnding(this.oEnding - 1)
    }
  }

  @bind private removeExpiredGuests() {
    for (const { userId, guestData } of this.oSessions.values()) {
      if (guestData && guestData.expiration < getServerTime(this)) this.removeSession(userId).catch(() => undefined)
    }
  }

  @bind @log() chooseActiveSession() {
    if (this.cActiveSession) return
    let latest: SessionStore | undefined
    for (const session of this.oSessions.values()) {
      if (!latest || session.loginTime > latest.loginTime) latest = session
    }
    if (latest) this.setActiveSessionId(latest.userId)
  }

  /** Apps only, like the next one. */
  @bind @log() async restoreSessions(savedLogins: SavedLogins | null) {
    await (await import('./session/restoring')).restoreSessions(this, savedLogins)
  }

  @bind
  @log('userId', 'haystackString')
  async restoreSessionFromHaystack(userId: string, haystackString: string) {
    await (await import('./session/restoring')).restoreLogin(this, userId, haystackString)
  }

  /** Also of who had signed out here before. */
  async forgetDeletedAccounts(userIds: string[]) {
    const { findDeletedAccounts, forgetAccount } = await import('./session/deleted-accounts')
    const deletedIds = await findDeletedAccounts(userIds, this._root.settingsStore.cPublicRestData)
    await this.forgetEach(deletedIds, id => forgetAccount(id, this._root))
  }

  /** What guests have stored whose session ended with the app. */
  @bind @log() async forgetGuests() {
    const { findLeftGuests, forgetGuest } = await import('./session/deleted-accounts')
    await this.forgetEach(await findLeftGuests(), async id => this.oSessions.has(id) || (await forgetGuest(id)))
  }

  /** One whose data can't be deleted keeps those of nobody else here; the next start tries again. */
  private async forgetEach(ids: readonly string[], forget: (id: string) => Promise<unknown>) {
    for (const id of ids) {
      await this.queue.run(id, () => forget(id)).catch(error => console.error(`What ${id} has stored stays:`, error))
    }
  }

  @bind @log() async handleUnreadCountChanged() {
    this.showUnreadBadge ??= (await import('./unread-badge')).showUnreadBadge
    await this.showUnreadBadge(this.cUnreadMessagesCount, this._root)
  }

  @bind @log() handleLastActiveUserChanged(session: SessionStore | null) {
    if (this._root.updatesStore.oUpdateAccepted) return
    this._root.settingsStore.setPublicLastActiveUser(session?.userId ?? null)
  }

  @bind @log() reportImprovement() {
    return this.openActiveSessionChat(this._root.settingsStore.oGeneralSettings.reportImprovementQuorlId)
  }
  @bind @log() reportProblem() {
    return this.openActiveSessionChat(this._root.settingsStore.oGeneralSettings.reportProblemQuorlId)
  }
  @bind @log() reportAbuse() {
    return this.openActiveSessionChat(this._root.settingsStore.oGeneralSettings.reportAbuseQuorlId)
  }

  async openActiveSessionChat(userId: string) {
    const session = this.cActiveSession
    if (!session || !userId) return
    this._root.closeMainMenu()
    await this.openChat(session, userId)
  }

  private async openChat({ contactsStore, selectionStore }: SessionStore, userId: string) {
    const contact = await contactsStore.getShortContact(userId)
    if (contact) await selectionStore.activateContactMode(contact)
  }

  @actionBound @log('value') setActiveSessionId(value: string | null) {
    if (value && value !== this.oActiveSessionId) this._root.closeAuth() // it stands beside whoever has opened it
    this.oActiveSessionId = value
  }
  @actionBound @log('value') setEnding(value: number) {
    this.oEnding = value
  }
  @actionBound @log() setSessions(value: ReadonlyMap<string, SessionStore>) {
    this.oSessions = value
  }
}
