import { actionBound, observableRef, runInAction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'
import {
  AUTH_LINK_TYPE,
  COM_LINK_TYPE,
  getDecryptedParams,
  INVITE_LINK_CHANNEL,
  isAppLink,
  toDeepLink,
} from './app-links'
import type { UrlAuthParserStore } from './url-auth-parser-store'
import type { UrlComParserStore } from './url-com-parser-store'

const loadParsers = () => import('./parsers')

/** The link that opened the app, or that came while it ran. Each new link gets a manager of its own. */
export class UrlParserManagerStore extends BaseStore {
  /** Hears of the links that other tabs were opened with. */
  private readonly channel = Environment.isWeb ? new BroadcastChannel(INVITE_LINK_CHANNEL) : null
  /** Came while nobody saw this page. */
  private pendingUrl: string | null = null
  /** A phone hands over the link that has started the app while the app reads it by itself. */
  private reading?: Promise<void>

  @observableRef accessor oUrlComParserStore: UrlComParserStore | null = null
  @observableRef accessor oUrlAuthParserStore: UrlAuthParserStore | null = null

  constructor(
    readonly _root: RootStore,
    readonly url: string,
  ) {
    super('UrlParserManager')
    if (this.channel) {
      this.channel.onmessage = ({ data }: MessageEvent<unknown>) => this.receive(data)
      document.addEventListener('visibilitychange', this.handleVisibilityChange)
    }
  }

  get cMergedValidateErrors() {
    return [...(this.oUrlComParserStore?.oValidateErrors ?? []), ...(this.oUrlAuthParserStore?.oValidateErrors ?? [])]
  }

  /** Reads the link, once. Anything that is none is left alone. */
  @bind @log() initialize(): Promise<void> {
    return (this.reading ??= this.read())
  }

  private async read(): Promise<void> {
    const params = await getDecryptedParams(this.url, this._root.settingsStore.cPublicRestData)
    if (!params || this.destroyed) return
    const isInvitation = params.t === COM_LINK_TYPE
    const { UrlAuthParserStore, UrlComParserStore } = await loadParsers()
    if (this.destroyed) return
    runInAction(() => {
      if (isInvitation) this.oUrlComParserStore = new UrlComParserStore(this._root, params)
      else if (params.t === AUTH_LINK_TYPE) this.oUrlAuthParserStore = new UrlAuthParserStore(this._root, params)
    })
    if (Environment.isWeb && !(isInvitation && this._root.sessionsStore.cActiveSession))
      this._root.openInstalledApp(toDeepLink(this.url))
  }

  @bind @log() restart(url: string) {
    this.destroy()
    const next = new UrlParserManagerStore(this._root, url)
    this._root.setUrlParserManagerStore(next)
    next.initialize().catch(error => console.error('Link:', error))
  }

  /** Other pages of this origin may write here, too. */
  private receive(url: unknown) {
    if (typeof url !== 'string' || !isAppLink(url)) return
    if (document.visibilityState === 'visible') this.restart(url)
    else this.pendingUrl = url
  }

  @bind private handleVisibilityChange() {
    if (document.visibilityState === 'visible' && this.pendingUrl) this.restart(this.pendingUrl)
  }

  /** Nothing of the link is left; the next one is still heard of. */
  @bind @log() finish() {
    this.oUrlComParserStore?.destroy()
    this.oUrlAuthParserStore?.destroy()
  }

  @bind @log() override destroy() {
    super.destroy()
    this.channel?.close()
    document.removeEventListener('visibilitychange', this.handleVisibilityChange)
    this.finish()
  }

  /** For a parser that ends. */
  @actionBound forget(parser: UrlComParserStore | UrlAuthParserStore) {
    if (this.oUrlComParserStore === parser) this.oUrlComParserStore = null
    if (this.oUrlAuthParserStore === parser) this.oUrlAuthParserStore = null
  }
}
