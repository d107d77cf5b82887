import { actionBound, computed, observableRef, reaction, runInAction } from 'mobx'
import { MessageType } from 'src/core/records/message-enums'
import {
  type ContactItem,
  type EmailItem,
  LIST_TYPES,
  type ParticipantsLists,
  ParticipantType,
} from '../selection/participants'
import type { SessionStore } from '../session/session-store'
import type { OutgoingQmail } from './outbox'
import { getSelectionData, hasSameAddressees, type SelectionData } from './selection-data'

/**
 * Messages that could not be stored. The composer takes each back as soon as it can't get mixed up with another one;
 * until then the chat names them. Nothing of them leaves unless somebody sends it again.
 */
export class ReturnedQmails {
  /** Oldest first. */
  @observableRef accessor oQmails: readonly OutgoingQmail[] = []
  /** The composer has it, and loses it with the end of the app: so it stays stored until it is sent or cleared. */
  @observableRef accessor oInComposer: OutgoingQmail | null = null

  constructor(private readonly session: SessionStore) {}

  react() {
    const { session } = this
    return [
      reaction(
        () => this.cReturnable,
        qmail => {
          if (qmail) this.giveBack(qmail).catch(error => console.error('A message was not given back', error))
        },
      ),
      reaction(
        () => this.oInComposer && session.editorStore.cIsEmpty,
        isCleared => isCleared && this.setInComposer(null),
      ),
    ]
  }

  @computed get cStored(): readonly OutgoingQmail[] {
    return this.oInComposer ? [...this.oQmails, this.oInComposer] : this.oQmails
  }

  /**
   * The composer may have it back: it is empty, and its addressees are the same or nobody is chosen. So nothing that
   * somebody is writing, answering or passing on can go to the wrong person.
   */
  @computed get cReturnable(): OutgoingQmail | null {
    if (!this.oQmails.length) return null
    const { chatStore, editorStore, selectionStore } = this.session
    const { cIsEmpty, cHasLoadingTasks, oActiveMediaRecorderType } = editorStore
    if (!cIsEmpty || cHasLoadingTasks || oActiveMediaRecorderType || chatStore.oLinkedMessage) return null
    const current = getSelectionData(selectionStore.oParticipants.values())
    const isReturnable = (qmail: OutgoingQmail) =>
      this.isNobodyChosen || hasSameAddressees(qmail.selectionData, current)
    return this.oQmails.find(isReturnable) ?? null
  }

  private get isNobodyChosen() {
    const { oSelfMode, oParticipants } = this.session.selectionStore
    return !oSelfMode && !oParticipants.size
  }

  @actionBound add(qmails: readonly OutgoingQmail[]) {
    this.oQmails = [...this.oQmails, ...qmails]
  }

  @actionBound setInComposer(qmail: OutgoingQmail | null) {
    this.oInComposer = qmail
  }

  /** Goes to the people of this message, which the composer then has back. Asks before it clears what is written there. */
  async open({ selectionData }: OutgoingQmail): Promise<void> {
    const { chatStore, editorStore } = this.session
    const lists = await this.getParticipants(selectionData)
    if (!editorStore.cIsEmpty && !(await editorStore.resetWithWarn())) return
    this.choose(lists)
    chatStore.unlinkMessage() // it comes back with its own quotation, or with none
  }

  private choose(lists: ParticipantsLists) {
    const { selectionStore } = this.session
    if (Object.values(lists).some(list => list.length)) selectionStore.setupLists(lists)
    else selectionStore.activateSelfMode()
  }

  private async giveBack(qmail: OutgoingQmail) {
    const { chatStore, db, editorStore } = this.session
    const lists = await this.getParticipants(qmail.selectionData)
    const linked = qmail.linkedId ? await db.Message.read.single(qmail.linkedId) : null
    if (this.cReturnable !== qmail) return
    runInAction(() => {
      this.oQmails = this.oQmails.filter(({ id }) => id !== qmail.id)
      this.oInComposer = qmail
      if (this.isNobodyChosen) this.choose(lists)
      editorStore.restore(qmail.content, qmail.urlToFileInput)
      if (linked && linked.type !== MessageType.Deleted) chatStore.linkMessage(linked)
    })
  }

  async getParticipants({ contactsIdsLists, emailsLists }: SelectionData): Promise<ParticipantsLists> {
    const getContact = async (id: string): Promise<ContactItem> => {
      const contact = await this.session.contactsStore.getShortContact(id)
      return { type: ParticipantType.Contact, id, contact, invitee: false }
    }
    const getEmail = (email: string): EmailItem => ({ type: ParticipantType.Email, id: email, email })
    const lists = LIST_TYPES.map(async listType => {
      const contacts = await Promise.all((contactsIdsLists.get(listType) ?? []).map(getContact))
      return [listType, [...contacts, ...(emailsLists.get(listType) ?? []).map(getEmail)]] as const
    })
    return Object.fromEntries(await Promise.all(lists))
  }
}
