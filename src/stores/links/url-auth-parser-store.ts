import { computed, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { AuthMode } from '../auth/auth-mode'
import { AuthStore } from '../auth/auth-store'
import type { RootStore } from '../root-store'
import type { LinkParams } from './app-links'
import { AUTH_LINK_FIELDS, AuthLinkMode } from './link-fields'
import { UrlParserStore } from './url-parser-store'

/** A link to the registration: opens it, with what the inviter has said about the person. */
export class UrlAuthParserStore extends UrlParserStore {
  constructor(root: RootStore, params: LinkParams) {
    super(root, params, 'UrlAuthParser')
    this.setupReactions(
      reaction(() => [this.oValues, this._root.oAuthStore], this.openRegistration),
      reaction(
        () => this.cRateToken,
        token => void this.findAccount(token),
      ),
    )
    void this.parse()
  }

  @computed get cInviterId(): string | null {
    return (this.oValues?.i as string | undefined) || null
  }
  /** The link tells name and address of the person. */
  @computed get cHaveEntityInfo(): boolean {
    return Boolean(this.oValues?.em && this.oValues.fn && this.oValues.ln)
  }

  @bind @log() parse() {
    return this.read(AUTH_LINK_FIELDS)
  }

  @bind private openRegistration() {
    if (this.oValues?.a !== AuthLinkMode.Register) return
    const { oAuthStore, openAuth, sessionsStore, setAuthStore } = this._root
    if (oAuthStore) oAuthStore.setAuthMode(AuthMode.Register)
    // Both come back here with the new store. Any page can open a link: it takes no chat or call out of sight.
    else if (sessionsStore.cActiveSession) setAuthStore(new AuthStore(this._root))
    else openAuth()
  }

  @computed private get cRateToken() {
    return this._root.oAuthStore?.registerStore.oPart?._userDataValidatorStore._anonRlStore.oRlToken
  }

  /** Who followed the link before may have an account by now. */
  @bind private async findAccount(token: string | null | undefined) {
    const validator = this._root.oAuthStore?.registerStore.oPart?._userDataValidatorStore
    if (!token || !validator || !this.cHaveEntityInfo) return
    const verdict = await validator.validateEmailUniqueAndExists().validate(this.oValues!.em as string)
    if (verdict !== 'forms.errors.email_taken' || this.destroyed) return
    this.destroy()
    BaseStore.emitWarning({ message: 'content.descriptions.quick_invite_account_activated' })
    if (!this._root.oAuthStore) this._root.openAuth()
    this._root.oAuthStore?.setAuthMode(AuthMode.Login)
  }

  @bind @log() override destroy() {
    super.destroy()
    this._root.oUrlParserManagerStore.forget(this)
  }
}
