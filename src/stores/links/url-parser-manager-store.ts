import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { RootStore } from '../root-store'

/** What the link that opened the app asks for. No link is read yet: both parsers are always null. */
export class UrlParserManagerStore extends BaseStore {
  /** `cRequestName`: guests of this invitation choose their name. */
  readonly oUrlComParserStore: { readonly cRequestName: boolean; destroy(): void } | null = null
  readonly oUrlAuthParserStore: { destroy(): void } | null = null

  constructor(
    readonly _root: RootStore,
    readonly url: string,
  ) {
    super('UrlParserManager')
  }

  @bind @log('restart', ['url']) restart(url: string) {
    this.destroy()
    this._root.setUrlParserManagerStore(new UrlParserManagerStore(this._root, url))
  }
}
