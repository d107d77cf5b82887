/*
 * Decides when a session shows its news, introduction and app dialogs, and carries out the
 * answers. start() asks for news at once and then at a fixed interval; an answer is stored on the
 * server and the profile loaded again, so that the next check compares with the newer version. The
 * introduction film opens in a tab that is closed when a call begins. close() ends both the
 * interval and the wait for that call.
 */
import { actionBound, observable, observableRef, when } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { makeTraceId } from 'src/core/base/base-store'
import { SITES } from 'src/core/environment/build-config'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { translate } from 'src/core/language/i18n'
import { rememberHere } from './remember-here'
import { isWebview } from '../web-apps/navigators-store'
import type { SessionStore } from './session-store'

/**
 * 21,600,000 ms are six hours.
 */
const NEWS_CHECK_INTERVAL_MS = 21_600_000
const NEWS_FEED_FILE = 'news.json'
const TUTORIAL_LANGUAGES = ['en', 'de', 'ru', 'fr', 'es']

type NewsPrompt = { url: string; version: number }
type Needs =
  | '_root'
  | 'navigatorsStore'
  | 'panelsStore'
  | 'firstLogin'
  | 'destroyed'
  | 'oUserRemoteData'
  | 'updateUserData'
  | 'cPrivateRestData'
  | 'userSettingsStore'
  | 'openExternalUrl'

/** What a session offers by itself: news, the introduction, the apps. */
export class SessionPrompts {
  readonly _id = makeTraceId('SessionPrompts')
  newsCheckInterval: ReturnType<typeof setInterval> | null = null
  /**
   * Does nothing until a film has been opened, so that it can be called without a check.
   */
  private stopWaiting = () => {}

  /** The dialog that offers the apps to a browser user. */
  @observable accessor oAppModal = false
  @observableRef accessor oNewsPrompt: NewsPrompt | null = null
  @observable accessor oIntroPrompt = false

  constructor(private readonly session: Pick<SessionStore, Needs>) {}

  start() {
    const offerIntro = Environment.isWeb ? !localStorage.getItem('SkipIntro') : this.session.firstLogin
    // The introduction comes after the first news check, whatever that finds: getNews() swallows a
    // failed request, so this step is reached even then.
    void this.getNews().then(() => {
      if (offerIntro && !this.session.destroyed) this.setIntroPrompt(true)
    })
    this.newsCheckInterval = setInterval(() => void this.getNews(), NEWS_CHECK_INTERVAL_MS)
    this.setAppModal(Environment.isWeb)
  }

  @bind @log() async getNews(): Promise<void> {
    const informed = this.session.oUserRemoteData?.attributes.informed_news_version?.value
    // Without a loaded profile there is no version to compare with, and nothing is requested.
    if (typeof informed !== 'number') return
    try {
      // The random value makes each address new, so that no cache answers with an old feed.
      const response = await fetch(`${SITES.news}/${NEWS_FEED_FILE}?v=${crypto.randomUUID()}`)
      const { news } = (await response.json()) as { news?: number }
      // With 7 as the informed version, a feed that says 7 or less shows nothing, and 8 opens the
      // dialog.
      if (typeof news !== 'number' || news <= informed || this.session.destroyed) return
      this.setNewsPrompt({ url: `${SITES.news}/int/${news}.html`, version: news })
    } catch {
      // No news is no reason to bother anybody.
    }
  }

  @bind @log('accepted') async resolveNewsPrompt(accepted: boolean) {
    if (!this.oNewsPrompt) return
    const { url, version } = this.oNewsPrompt
    // Closed before the request goes out, so that a second click finds no prompt and returns
    // above.
    this.setNewsPrompt(null)
    if (accepted) this.session.openExternalUrl(url, true).catch(() => undefined)
    // Sent after a refusal, too. If it fails, the profile keeps the old version and a later check
    // offers the same news again.
    const { success } = await RestApi.updateInformedNewsVersion(version, this.session.cPrivateRestData)
    // Settings may have been changed since the profile was loaded.
    if (success) await this.session.updateUserData()
  }

  @bind @log() async confirmIntroPrompt() {
    this.setIntroPrompt(false)
    await this.openIntroVideo()
  }

  @bind @log() cancelIntroPrompt() {
    this.setIntroPrompt(false)
  }

  private get tutorialSite() {
    const language = this.session.userSettingsStore.oInterfaceLanguage
    return `${SITES.tutorials}/${TUTORIAL_LANGUAGES.includes(language) ? language : 'en'}`
  }

  @bind @log() async openIntroVideo() {
    const { openExternalUrl, navigatorsStore, panelsStore, _root: root } = this.session
    const film = `${this.tutorialSite}/files/10-first-steps.mp4`
    await openExternalUrl(film, true, translate('buttons.first_steps'))
    if (Environment.isWeb) rememberHere('SkipIntro', '1')
    // Read after the film has been opened: the tab that is active now is taken for the film's.
    const id = navigatorsStore.oActiveTabId
    const before = root.sessionsCallsStore?.cActiveCall
    const isStillThere = () => {
      const tab = navigatorsStore.oTabs.find(other => other.id === id) ?? null
      return !isWebview(tab) || !tab.oState.url || tab.oState.url === film
    }
    // A call that begins needs the room beside it, unless the tab shows something else by then. Where one panel fills the
    // window, nothing is in its way.
    this.stopWaiting()
    // Fires once at most. A call that was already active when the film opened equals "before" and
    // doesn't count; only a different one closes the tab.
    this.stopWaiting = when(
      () => {
        const call = root.sessionsCallsStore?.cActiveCall
        return Boolean(call) && call !== before && panelsStore.cAvailableSlots > 1
      },
      () => id && isStillThere() && navigatorsStore.closeTab(id),
    )
  }

  @bind @log() async openTutorials() {
    await this.session.openExternalUrl(`${this.tutorialSite}/videos.html`, true, translate('buttons.first_steps'))
  }

  @bind @log() closeAppModal() {
    this.setAppModal(false)
  }

  close() {
    // An undefined timer is ignored, so close() may come before start().
    clearInterval(this.newsCheckInterval ?? undefined)
    this.stopWaiting()
  }

  @actionBound @log('value') setAppModal(value: boolean) {
    this.oAppModal = value
  }
  @actionBound @log('value') setNewsPrompt(value: NewsPrompt | null) {
    this.oNewsPrompt = value
  }
  @actionBound @log('value') setIntroPrompt(value: boolean) {
    this.oIntroPrompt = value
  }
}
