import { actionBound, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import type { SessionStore } from '../session/session-store'
import type { Participant } from './participants'

/** For whom the text in the composer was begun: what was meant for one patient must not go to another by mistake. */
export class DraftAddressees extends BaseStore {
  /** Nobody while nothing is written, or for nobody yet. A note to oneself is for nobody else. */
  @observableRef accessor oBegunFor: ReadonlyMap<string, Participant> = new Map()
  @observable private accessor oIsNote = false
  /** The question whether the people who are chosen now are meant. */
  @observable accessor oIsAsked = false

  constructor(private readonly session: SessionStore) {
    super('DraftAddressees')
    const { editorStore } = session
    this.setupReactions(reaction(() => (editorStore.cIsEmpty ? null : editorStore.oContent), this.noteText))
  }

  private get current() {
    return this.session.selectionStore.oParticipants
  }

  @actionBound private noteText(text: string | null) {
    if (text === null) this.forget()
    else if (!this.oBegunFor.size && !this.oIsNote) this.begin()
  }
  private begin() {
    this.oBegunFor = this.current
    this.oIsNote = this.session.selectionStore.oSelfMode
  }
  private forget() {
    this.oBegunFor = new Map()
    this.oIsNote = false
    this.oIsAsked = false
  }

  /** Asks, and says so, where nobody for whom the text was begun is still among the addressees. */
  @actionBound askWhetherMeant(): boolean {
    const isBegun = this.oIsNote || this.oBegunFor.size > 0
    const isForSomebodyElse = this.current.size > 0 && ![...this.current.keys()].some(id => this.oBegunFor.has(id))
    this.oIsAsked = isBegun && isForSomebodyElse
    return this.oIsAsked
  }

  /** Who says yes has begun it anew for those who are chosen now. */
  @actionBound answer(isMeant: boolean) {
    this.oIsAsked = false
    if (isMeant) this.begin()
  }
}
