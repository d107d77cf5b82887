import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { RootStore } from '../root-store'

/** A link that invites to a talk. */
type ComInvitation = {
  /** Guests of this invitation choose their name. */
  readonly cRequestName: boolean
  // What the inviting user takes from the guest.
  readonly cHasVideo: boolean
  readonly cHasAudio: boolean
  readonly cHasQmail: boolean
  /** Id of the inviting user. */
  readonly cInviter: string
  destroy(): void
}

/** What the link that opened the app asks for. No link is read yet: both parsers are always null. */
export class UrlParserManagerStore extends BaseStore {
  readonly oUrlComParserStore: ComInvitation | null = null
  readonly oUrlAuthParserStore: { destroy(): void } | null = null

  constructor(
    readonly _root: RootStore,
    readonly url: string,
  ) {
    super('UrlParserManager')
  }

  @bind @log('url') restart(url: string) {
    this.destroy()
    this._root.setUrlParserManagerStore(new UrlParserManagerStore(this._root, url))
  }
}
