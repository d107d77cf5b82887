import { compareStructural, computed, reaction } from 'mobx'
import { bind, log } from 'src/core/decorators'
import type { RootStore } from '../root-store'
import type { LinkParams } from './app-links'
import { generateSuffix } from './guest-name'
import { COM_LINK_FIELDS, type LinkValues, type UrlValidateError } from './link-fields'
import { UrlParserStore } from './url-parser-store'

const wrong = (message: string): UrlValidateError => ({ error: { message: `forms.errors.${message}` } })

/** An invitation to a talk: leads who follows it to the person who sent it. */
export class UrlComParserStore extends UrlParserStore {
  private hasCalled = false

  constructor(root: RootStore, params: LinkParams) {
    super(root, params, 'UrlComParser')
    this.setupReactions(
      reaction(
        () => this.cCanMeet,
        canMeet => void this.meetInviter(canMeet),
      ),
      reaction(() => this.cEntry, this.enterAsGuest, { equals: compareStructural }),
    )
    void this.parse()
  }

  @computed get cRequestName(): boolean {
    return this.oValues?.re === true
  }
  @computed get cHasQmail(): boolean {
    return this.oValues?.c === true
  }
  @computed get cHasAudio(): boolean {
    return this.oValues?.a === true
  }
  @computed get cHasVideo(): boolean {
    return this.oValues?.v === true
  }
  @computed get cHasCall(): boolean {
    return this.cHasAudio || this.cHasVideo
  }
  @computed get cInviter(): string | undefined {
    return this.oValues?.i as string | undefined
  }

  @bind @log() parse() {
    return this.read(COM_LINK_FIELDS)
  }

  protected override findErrors({ v, a, c, i }: LinkValues): UrlValidateError[] {
    const me = this._root.sessionsStore.cActiveSession?.userId
    return [
      ...(v || a || c ? [] : [wrong('protocol_one_must_true')]),
      ...(i !== undefined && i === me ? [wrong('receiver_id_is_me')] : []),
    ]
  }

  @computed private get cCanMeet(): boolean {
    return Boolean(this.oValues && this._root.sessionsStore.cActiveSession?.oRegisteredToSocket)
  }

  /** Again after each broken connection, but only one call is placed without being asked for. */
  @bind private async meetInviter(canMeet: boolean) {
    const session = this._root.sessionsStore.cActiveSession
    const inviter = this.cInviter
    if (!canMeet || !session || !inviter || inviter === session.userId || this.hasCalled) return
    try {
      const contact = await session.contactsStore.getShortContact(inviter)
      if (this.destroyed || session.destroyed) return
      await session.selectionStore.activateContactMode(contact, true)
      if (!this.cHasCall || this.destroyed || this.hasCalled) return
      this.hasCalled = true
      await session.callManagerStore.makeCall(this.cHasVideo, inviter)
    } catch (error) {
      console.error('Invitation:', error)
    }
  }

  @computed private get cEntry() {
    const { oAuthStore, sessionsStore } = this._root
    return {
      isRead: this.oValues !== null,
      canEnter: Boolean(oAuthStore),
      isSignedIn: Boolean(sessionsStore.cActiveSession),
    }
  }

  /** Who needn't say a name enters under a made-up one. After a session has ended nobody enters by themselves. */
  @bind private enterAsGuest(entry: UrlComParserStore['cEntry'], before: UrlComParserStore['cEntry']) {
    if (!entry.isRead || !entry.canEnter || entry.isSignedIn || before.isSignedIn || this.cRequestName) return
    void this._root.oAuthStore?.loginStore.openGuestCaptcha(Date.now() + generateSuffix())
  }

  @bind @log() override destroy() {
    super.destroy()
    this._root.oUrlParserManagerStore.forget(this)
  }
}
