import { actionBound, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import type { SessionStore } from '../session/session-store'
import { areMeant } from './meant-people'
import type { Participant } from './participants'

type Beginning = { ids: ReadonlySet<string>; people: readonly Participant[] }

const NOBODY: Beginning = { ids: new Set(), people: [] }

/**
 * For whom the message in the composer was begun, with its first letter, or from the drop of its first file or the start of a
 * recording on: what was meant for one patient must not go to another by mistake.
 */
export class DraftAddressees extends BaseStore {
  /** Nobody while nothing is written, or for nobody yet. Of a note to oneself there are ids, but no people. */
  @observableRef accessor oBegunFor = NOBODY
  /** Counts the messages that have gone, wherever to: what is asked about one of them is no answer for the next. */
  goneCount = 0
  /** The question whether the people who are chosen now are meant. */
  @observable accessor oIsAsked = false

  constructor(private readonly session: SessionStore) {
    super('DraftAddressees')
    const { chatStore, editorStore, selectionStore } = session
    this.setupReactions(
      reaction(
        // What is passed on is begun with nobody chosen: it is for the first who are.
        () => [
          this.isEmpty,
          editorStore.oContent,
          editorStore.oLoadingTasks,
          chatStore.oLinkedMessage && selectionStore.cChoice,
        ],
        () => this.note(),
      ),
      // What is asked names those who are chosen.
      reaction(
        () => [...selectionStore.cChoice.ids].join(),
        () => {
          this.answer(false)
          session.communicationStore.setToListWarning(false)
        },
      ),
    )
  }

  private get isEmpty() {
    const { chatStore, editorStore } = this.session
    const { cIsEmpty, cHasLoadingTasks, oActiveMediaRecorderType } = editorStore
    return cIsEmpty && !cHasLoadingTasks && !oActiveMediaRecorderType && !chatStore.oLinkedMessage
  }

  @actionBound private note() {
    if (this.isEmpty) {
      this.goneCount++
      this.oBegunFor = NOBODY
      this.oIsAsked = false
    } else if (!this.oBegunFor.ids.size) this.begin()
  }
  private begin() {
    const { cChoice, oParticipants } = this.session.selectionStore
    this.oBegunFor = { ids: cChoice.ids, people: [...oParticipants.values()] }
  }

  /** Asks, and says so, where others have taken the place of those for whom it was begun. Else it is theirs from now on. */
  @actionBound askWhetherMeant(): boolean {
    this.oIsAsked = !areMeant(this.oBegunFor.ids, this.session.selectionStore.cChoice)
    if (!this.oIsAsked && !this.isEmpty && this.session.selectionStore.cChoice.ids.size) this.begin()
    return this.oIsAsked
  }

  /** Who says yes has begun it anew for those who are chosen now. */
  @actionBound answer(isMeant: boolean) {
    this.oIsAsked = false
    if (isMeant) this.begin()
  }
}
