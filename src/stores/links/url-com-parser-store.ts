import { actionBound, compareStructural, computed, observableRef, reaction } from 'mobx'
import { bind, log } from 'src/core/base/decorators'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { type LinkParams, tellWhoFollows } from './app-links'
import { generateSuffix } from './guest-name'
import { COM_LINK_FIELDS, OWN_LINK, type LinkValues, type UrlValidateError } from './link-fields'
import { UrlParserStore } from './url-parser-store'

const wrong = (message: string): UrlValidateError => ({ error: { message } })

/** The inviter whom somebody is asked about. */
type Asked = { session: SessionStore; contact: ShortContact }

/** Whoever writes to somebody else must not find another chat in its place. */
function isBusyElsewhere({ session: { selectionStore, editorStore }, contact }: Asked): boolean {
  const { cActiveContact, cParticipantsCount, oSelfMode } = selectionStore
  return cActiveContact?.id !== contact.id && (cParticipantsCount > 0 || oSelfMode || !editorStore.cIsEmpty)
}

/** An invitation to a talk: leads who follows it to the person who sent it. */
export class UrlComParserStore extends UrlParserStore {
  /** The inviter is called once the user agrees. */
  @observableRef accessor oAskedCall: Asked | null = null
  /** Their chat opens once the user agrees. */
  @observableRef accessor oAskedChat: Asked | null = null
  /** The inviter has been chosen, or is not to be: whoever talks to others since stays there. */
  private isMet = false
  /** The inviter has been called, or is not to be. */
  private isSettled = false
  private stopWaiting: () => void = () => undefined
  /** Any page can forward to a link: who was signed in before has not asked for it. */
  private readonly signedInBefore = this._root.sessionsStore.cActiveSession

  constructor(root: RootStore, params: LinkParams) {
    super(root, params, 'UrlComParser')
    this.setupReactions(
      reaction(
        () => this.cCanMeet,
        canMeet => void this.meetInviter(canMeet),
      ),
      reaction(() => this.cEntry, this.enterAsGuest, { equals: compareStructural }),
      reaction(
        () => this.cIsCalledAnyway,
        isCalled => {
          if (!isCalled) return
          this.isMet = true
          void this.answerCall(false)
        },
      ),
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
      ...(v || a || c ? [] : [wrong('forms.errors.protocol_one_must_true')]),
      ...(i !== undefined && i === me ? [wrong(OWN_LINK)] : []),
    ]
  }

  @computed private get cCanMeet(): boolean {
    return Boolean(this.oValues && this._root.sessionsStore.cActiveSession?.oRegisteredToSocket)
  }

  /** Once: a connection that is back leads nobody away from another chat. */
  @bind private async meetInviter(canMeet: boolean) {
    const session = this._root.sessionsStore.cActiveSession
    const inviter = this.cInviter
    const isOver = () => this.isMet || this.oAskedCall !== null || this.oAskedChat !== null
    if (!canMeet || !session || !inviter || inviter === session.userId || isOver()) return
    try {
      const asked = { session, contact: await session.contactsStore.getShortContact(inviter) }
      if (this.destroyed || session.destroyed || isOver()) return
      if (session !== this.signedInBefore || !isBusyElsewhere(asked)) await this.openChat(asked)
      else if (this.cHasCall) await this.askWhetherToCall(asked)
      else this.setAskedChat(asked)
    } catch (error) {
      this.isMet = false // the next connection tries again
      console.error('Invitation:', error)
    }
  }

  private async openChat(asked: Asked) {
    const { callManagerStore, selectionStore } = asked.session
    // It would ring whoever is chosen by then.
    if (callManagerStore.oPreparingCall?.out && selectionStore.cActiveContact?.id !== asked.contact.id)
      callManagerStore.cancelPreparedCall()
    await this.choose(asked)
    if (!this.cHasCall || this.destroyed || asked.session.destroyed || this.isSettled) return
    await this.askWhetherToCall(asked)
  }

  /** The inviter hears who follows their link only when that is wanted. */
  private async choose({ session, contact }: Asked) {
    const { url } = this._root.oUrlParserManagerStore
    const telling = this.isMet ? undefined : tellWhoFollows(url, session.cPrivateRestData)
    this.isMet = true
    await Promise.all([telling, session.selectionStore.activateContactMode(contact, true)])
  }

  @bind @log('isWanted') async answerChat(isWanted: boolean): Promise<void> {
    const asked = this.oAskedChat
    this.setAskedChat(null)
    if (asked && isWanted) await this.choose(asked)
    this.isMet = true
  }

  private async askWhetherToCall(call: Asked) {
    this.setAskedCall(call)
    if (call.session.isGuest && call.session !== this.signedInBefore) await this.answerCall(true)
  }

  /** Some people are asked first, also about those who follow their own links: their answer comes after the call. */
  private callOnceAllowed(call: Asked) {
    const { session, contact } = call
    let isAwaited = false
    this.stopWaiting()
    const hear = (_id: string, isAllowed: boolean) => {
      if (!session.oRegisteredToSocket) return // nothing is known then
      if (isAllowed) this.stopWaiting()
      if (isAllowed && isAwaited && !session.callManagerStore.cCallsList.length) void this.askWhetherToCall(call)
      isAwaited = !isAllowed
    }
    this.stopWaiting = () => session.comStatusesStore.unsubscribe(contact.id, hear)
    session.comStatusesStore.subscribe(contact.id, hear)
  }

  /** Calls the one who was asked about, whoever has been chosen since. */
  @bind @log('isWanted') async answerCall(isWanted: boolean): Promise<void> {
    if (!this.oAskedCall) return
    const call = this.oAskedCall
    const { session, contact } = call
    const isChosen = () => session.selectionStore.cActiveContact?.id === contact.id
    this.isSettled = true
    this.setAskedCall(null)
    // Who doesn't want to call may still want to write.
    if (!isWanted && !this.isMet && this.cHasQmail) return this.setAskedChat(call)
    if (!isWanted) return void (this.isMet = true)
    if (!isChosen() || !this.isMet) await this.choose(call)
    if (!isChosen() || this.destroyed || session.destroyed) return
    this.callOnceAllowed(call)
    await session.callManagerStore.makeCall(this.cHasVideo, contact.id)
  }

  /** They have found one another without the link. */
  @computed private get cIsCalledAnyway(): boolean {
    const { session, contact } = this.oAskedCall ?? {}
    const calls = session?.callManagerStore.cCallsList ?? []
    return calls.some(({ oParticipants }) => oParticipants.some(({ userId }) => userId === contact?.id))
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
    this.stopWaiting()
    this._root.oUrlParserManagerStore.forget(this)
  }

  @actionBound private setAskedCall(value: Asked | null) {
    this.oAskedCall = value
  }
  @actionBound private setAskedChat(value: Asked | null) {
    this.oAskedChat = value
  }
}
