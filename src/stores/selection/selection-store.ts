/*
 * Keeps the addressees as one map from id to participant, beside the single and self flags that
 * tell which kind of chat is open. Lists, counts, the active contact and the current choice are
 * computed from that state, and edits put another map in its place. Work that has to wait first
 * takes a check from `beginChoice` and gives up when a newer choice has overtaken it. Reactions
 * set up in the constructor keep the search, the online status of a guest and the active list in
 * step with the map.
 */
import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log, logAs } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import {
  buildParticipants,
  findDragTarget,
  moveInLists,
  type ParticipantDrag,
  type Participants,
  sortIntoLists,
} from './participant-lists'
import type { Choice } from './meant-people'
import { LIST_TYPES, type Participant, ParticipantType, type ParticipantsLists } from './participants'

/**
 * Shared by every state without participants, so it must stay empty: edits copy the current map
 * before they change it. Setting it again while it is already in place counts as no change, and no
 * reaction runs.
 */
const NOBODY: Participants = new Map()

/**
 * A pair for the `Map` constructor. The key is the contact's id, so the same contact entered twice
 * ends as one entry, the later one.
 */
const makeContactEntry = (
  contact: ShortContact,
  listType: ListType,
  order: number,
  invitee = false,
): [string, Participant] => [
  contact.id,
  { type: ParticipantType.Contact, id: contact.id, contact, listType, order, invitee },
]

/** The addressees of the message being written, and through them the chat that is open. */
export class SelectionStore extends BaseStore {
  /** The list that takes contacts picked from a search. */
  @observable accessor oActiveListType = ListType.To
  /** A chat with one contact or with oneself, or none; else a message to several. */
  @observable accessor oSingleMode = true
  /**
   * While this is set, `cChoice` names the user's own id and doesn't look at the map.
   * `activateSelfMode` leaves the map empty, so a count of zero doesn't yet mean that nobody is
   * addressed.
   */
  @observable accessor oSelfMode = false
  /** Replaced as a whole: whoever reads it at the press of a button keeps what was shown then. */
  @observableRef accessor oParticipants: Participants = NOBODY
  /**
   * Watched by reference: to open or close one field, the whole record is copied and set anew.
   * Writing into it would notify nobody.
   */
  @observableRef accessor oShowCreateEmail: Readonly<Record<ListType, boolean>> = {
    [ListType.To]: false,
    [ListType.Cc]: false,
    [ListType.Bcc]: false,
  }
  @observable accessor oShowAllParticipants = false
  /** See `Choice`. */
  @observableRef private accessor oAdded: ReadonlySet<string> = new Set()
  /**
   * Set to null once no guest is the active contact; true and false come from the status
   * subscription.
   */
  @observable accessor oActiveGuestContactOnline: boolean | null = null

  /**
   * Numbers the choices in the order in which they are begun. `oLastReplacement` holds the number
   * of the latest one that replaces.
   */
  private choices = 0
  /** Another one whenever others take the place of whoever was chosen. */
  @observable accessor oLastReplacement = 0

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('SelectionStore')
    // None of these runs at the start, just after a change. The last one builds a new array at
    // each evaluation, so without the structural comparison it would fire even when its contents
    // are the same.
    this.setupReactions(
      reaction(() => this.cParticipantsCount, this.handleCountChanged),
      reaction(() => this.cActiveGuestId, this.handleActiveGuestChanged),
      reaction(
        () => [this.oActiveListType, this.cActiveListParticipantsIds, _session.userSettingsStore.oSelectedListTypes],
        this.handleActiveListChanged,
        { equals: compareStructural },
      ),
    )
  }

  /** By which whatever is begun remembers for whom it is. */
  @computed get cChoice(): Choice {
    // `keys()` gives an iterator that can be read once. The set made from it can be kept and asked
    // repeatedly, and later edits of the selection don't reach it.
    const ids = this.oSelfMode ? [this._session.userId] : this.oParticipants.keys()
    return { ids: new Set(ids), added: this.oAdded }
  }
  /**
   * In the order of the map's entries, not by their `order` field. Email participants yield an
   * empty array, which `flatMap` drops.
   */
  @computed get cContacts(): readonly ShortContact[] {
    return [...this.oParticipants.values()].flatMap(item => (item.type === ParticipantType.Contact ? item.contact : []))
  }
  @computed get cContactsCount(): number {
    return this.cContacts.length
  }
  @computed get cHasInvitee(): boolean {
    return [...this.oParticipants.values()].some(item => item.type === ParticipantType.Contact && item.invitee)
  }
  @computed get cHasServiceContacts(): boolean {
    return this.cContacts.some(({ id }) => Environment.serviceContactsIds.includes(id))
  }
  /**
   * Whatever is no contact counts as an email here; a further type of participant would use up the
   * email limit as well.
   */
  @computed get cEmailsCount(): number {
    return this.cParticipantsCount - this.cContactsCount
  }
  @computed get cParticipantsCount(): number {
    return this.oParticipants.size
  }
  @computed get cActiveListParticipantsIds(): readonly string[] {
    return [...this.oParticipants.values()].flatMap(item => (item.listType === this.oActiveListType ? item.id : []))
  }
  @computed get cOrderedParticipantsMap(): Readonly<Record<ListType, readonly Participant[]>> {
    return sortIntoLists(this.oParticipants)
  }
  /**
   * The index in these arrays is counted from zero; `handleDragEnd` turns it into an order that
   * starts at one.
   */
  @computed get cOrderedParticipantsIdsMap(): Readonly<Record<ListType, readonly string[]>> {
    const ids = LIST_TYPES.map(listType => [listType, this.cOrderedParticipantsMap[listType].map(({ id }) => id)])
    return Object.fromEntries(ids)
  }
  private get maxEmails() {
    return this._root.settingsStore.oGeneralSettings.maxEmailParticipants
  }
  /**
   * True at the limit itself: with a maximum of 5, the fifth address still goes in and the sixth
   * is refused.
   */
  @computed get cIsMaxEmailsReached(): boolean {
    return this.cEmailsCount >= this.maxEmails
  }
  /**
   * Null for a note to oneself, a blank message, an email address and a message to several. The
   * mode counts, not the number: one contact left in a message to several is no active contact.
   */
  @computed get cActiveContact(): ShortContact | null {
    const [first] = this.oParticipants.values()
    return this.oSingleMode && first?.type === ParticipantType.Contact ? first.contact : null
  }
  /**
   * The id, not the contact: `updateContact` puts a new object in place, and the guest's
   * subscription must not be renewed for that.
   */
  @computed private get cActiveGuestId(): string | null {
    return this.cActiveContact?.accountType === AccountType.Guest ? this.cActiveContact.id : null
  }

  /**
   * Contacts are looked up and stored before they are chosen, and that may take a while. Tells afterwards whether the choice still
   * holds: a newer one must never be undone, or a message would go to somebody else than it shows.
   */
  @actionBound beginChoice(replaces: boolean): () => boolean {
    const choice = ++this.choices
    if (replaces) this.oLastReplacement = choice
    // A replacing choice holds until any other begins, an adding one until a later replacement.
    // Say 4 replaces and 5 adds: 4 has lapsed, 5 holds. If 6 adds too, both 5 and 6 hold; if 7
    // replaces, its number is above both and they lapse.
    return () => !this.destroyed && (replaces ? this.choices === choice : this.oLastReplacement <= choice)
  }

  /**
   * One action for all four values, so that reactions see the finished state and not, say, the new
   * mode with the old people. Without `added`, the set of those added by hand starts empty.
   */
  @actionBound private replace(
    participants: Participants,
    mode: { single: boolean; self: boolean },
    added: ReadonlySet<string> = new Set(),
  ) {
    this.setSelfMode(mode.self)
    this.setSingleMode(mode.single)
    this.oAdded = added
    this.setParticipants(participants)
  }

  /** Whoever is added by themselves to those who are chosen; several at once are a group of their own. */
  private listAdded(...ids: readonly string[]): ReadonlySet<string> {
    // Compares with the participants as they are now, so it has to run before the new map is set.
    // With `a` chosen, `b` alone joins the set; `b` and `c` together, or `a` again, leave it as it
    // was.
    const isByHand = ids.length === 1 && !this.oParticipants.has(ids[0])
    return isByHand ? new Set(this.oAdded).add(ids[0]) : this.oAdded
  }

  @bind
  @logAs('activateContact', 'contact')
  async activateContactMode(contact: ShortContact, invitee = false): Promise<void> {
    // Who finds themselves in the directory writes a note, not a message that nobody could deliver.
    if (contact.id === this._session.userId) return this.activateSelfMode()
    // Begun before the wait, so the order of the calls decides and not that of the saves. If one
    // contact is picked and then another, a slow save of the first ends at the check below and the
    // second stays.
    const isCurrent = this.beginChoice(true)
    await this._session.contactsStore.saveListedContact(contact)
    if (!isCurrent()) return
    // Order 0 is enough for the first: `getLastOrder` then gives 0, and whoever is added next gets
    // 1.
    this.replace(new Map([makeContactEntry(contact, ListType.To, 0, invitee)]), { single: true, self: false })
    this._session.panelsStore.showPanel(PanelId.Dialog)
    // Not awaited: the chat is shown at once, and an account found to be gone is marked later.
    void this.renew([contact])
  }

  @actionBound @logAs('activateSelfModeFromAvatar') activateSelfMode() {
    // Nothing is awaited here, so the returned check isn't needed. The call still matters: it
    // makes additions and replacements that are waiting for storage lapse.
    this.beginChoice(true)
    this.replace(NOBODY, { single: true, self: true })
    this.setActiveListType(ListType.To)
    this._session.panelsStore.showPanel(PanelId.Dialog)
  }

  /**
   * Also reached when the last participant is removed. An addition still waiting at that moment is
   * dropped with the rest.
   */
  @actionBound @log() activateBlankMode() {
    this.beginChoice(true)
    this.replace(NOBODY, { single: true, self: false })
    this.setActiveListType(ListType.To)
  }

  /** Not one action: the search leaves its multiple selection when the old contact goes, and must take it up again. */
  @bind @log('contact') async toggleContactParticipant(contact: ShortContact): Promise<void> {
    // Every message is kept anyway; a copy to the device that sends it would wait for ever.
    if (contact.id === this._session.userId) return this.oParticipants.size ? undefined : this.activateSelfMode()
    const existing = this.oParticipants.get(contact.id)
    // The contact whose chat is open isn't removed: they stay as the first addressee of a message
    // to several.
    if (this.oSingleMode && existing) return this.setSingleMode(false)
    if (this.oSingleMode && this.cContacts.length) {
      // Removing the only participant passes through `activateBlankMode`, which also makes To the
      // active list again before the new contact is added below.
      this.removeParticipant(this.cContacts[0].id)
      this._session.dashboardSearch?.enableMultiselection()
    }
    // Somebody in another list isn't removed but goes on to the call below, which overwrites their
    // entry. In a message to several with To active, a contact in Cc first moves to To, and a
    // second toggle removes them.
    if (existing?.listType === this.oActiveListType) return this.removeParticipant(contact.id)
    await this.addContactParticipants([contact], this.oActiveListType, false, false)
  }

  /**
   * The default for `isCurrent` is evaluated at the call, before anything is awaited. A caller
   * that has waited already can pass the check it got at its own start, so that its earlier place
   * in the order counts.
   */
  @bind
  @log('contacts', 'listType', 'self', 'single')
  async addContactParticipants(
    contacts: readonly ShortContact[],
    listType: ListType,
    self: boolean,
    single: boolean,
    isCurrent = this.beginChoice(single),
  ): Promise<void> {
    for (const contact of contacts) await this._session.contactsStore.saveListedContact(contact)
    if (!isCurrent()) return
    // Read after the wait, so that those who joined meanwhile are counted. If the last order in
    // the list is 4, two new contacts get 5 and 6; a replacement starts at 1.
    const first = single ? 0 : this.getLastOrder(listType)
    const entries = contacts.map((contact, i) => makeContactEntry(contact, listType, first + i + 1))
    const participants = new Map([...(single ? NOBODY : this.oParticipants), ...entries])
    // Must come before `replace`: afterwards the new ids would be in the map and no longer pass as
    // added.
    const added = single ? undefined : this.listAdded(...contacts.map(({ id }) => id))
    this.replace(participants, { single, self }, added)
    void this.renew(contacts)
  }

  /** The list was old: whose account is gone by now is marked, so that nobody writes to them, and named to the user. */
  private async renew(contacts: readonly ShortContact[]) {
    const { saveContact, getShortContact } = this._session.contactsStore
    const readDeleted = async ({ id }: ShortContact) => {
      await saveContact(id, true)
      return (await getShortContact(id)).deleted
    }
    for (const contact of contacts.filter(({ deleted }) => !deleted)) {
      // A failed lookup counts as not gone: without an answer nobody is marked as deleted.
      const isGone = await readDeleted(contact).catch(() => false)
      // Looked up again after the wait, as the contact may have been removed or moved since.
      // Building on this entry keeps their present list and order.
      const chosen = this.oParticipants.get(contact.id)
      if (!isGone || chosen?.type !== ParticipantType.Contact || this.destroyed) continue
      const entry = { ...chosen, contact: { ...chosen.contact, deleted: true } }
      this.setParticipants(new Map(this.oParticipants).set(contact.id, entry))
      await this._session.chatStore.openDeletedUsersModal([contact.id])
    }
  }

  @actionBound @log('listType', 'email') addEmailParticipant(listType: ListType, email: string) {
    this.beginChoice(false)
    this.setSelfMode(false)
    // Stands before the steps that close the field and leave the single mode, so at the limit the
    // field stays open and the participants stay as they are.
    if (this.cIsMaxEmailsReached) return this.reportEmailLimit()
    const order = this.getLastOrder(listType) + 1
    this.setSingleMode(false)
    this.closeCreateEmail(listType)
    // Before `setParticipants`, or the address would already be in the map and not count as added
    // by hand.
    this.oAdded = this.listAdded(email)
    const participant = { type: ParticipantType.Email as const, id: email, email, listType, order }
    // The address is the key, so entering it again makes no second entry but moves the first to
    // the end of the given list.
    this.setParticipants(new Map(this.oParticipants).set(email, participant))
  }

  /** Who was removed has left a gap: the length of a list is no place at its end. */
  private getLastOrder(listType: ListType) {
    // Relies on `sortIntoLists` placing the highest order last. With orders 1, 2, 3 and the second
    // removed, the next is 4, where the length would give 3 again. An empty list gives 0, so its
    // first entry gets 1.
    return this.cOrderedParticipantsMap[listType].at(-1)?.order ?? 0
  }

  private reportEmailLimit() {
    BaseStore.emitError({ message: 'flash.errors.max_email_participants', options: { max: this.maxEmails } })
  }

  @actionBound @log('contacts') setupLists(lists: ParticipantsLists) {
    this.beginChoice(true)
    // Counted over all lists together: one person in Cc alone is a single chat too, while empty
    // lists are not.
    const single = Object.values(lists).flat().length === 1
    this.replace(buildParticipants(lists), { single, self: false })
    // `handleCountChanged` turns this on from two contacts up; one contact with one email address
    // depends on this call.
    if (!single) this._session.dashboardSearch?.enableMultiselection()
  }

  @actionBound @log('contacts') setupContacts(contacts: readonly ShortContact[]) {
    const items = contacts.map(contact => ({
      type: ParticipantType.Contact as const,
      id: contact.id,
      contact,
      invitee: false,
    }))
    this.setupLists({ [ListType.To]: items })
  }

  @actionBound @log('id') removeParticipant(id: string) {
    const others = new Map(this.oParticipants)
    // An unknown id ends here, before anything is set, so waiting choices aren't disturbed either.
    if (!others.delete(id)) return
    if (others.size) this.setParticipants(others)
    else this.activateBlankMode()
  }

  /** Shows a list, for this message and the next ones. */
  @actionBound @log('listType') addSelectedListType(listType: ListType) {
    const { oSelectedListTypes, setSelectedListTypes } = this._session.userSettingsStore
    // Has to share one action with the last step: in between, the list is active but not yet
    // shown, and `handleActiveListChanged` would send an empty one back to To.
    this.setActiveListType(listType)
    this.setSingleMode(false)
    this._session.dashboardSearch?.enableMultiselection()
    if (!oSelectedListTypes.includes(listType)) setSelectedListTypes([...oSelectedListTypes, listType])
  }

  @actionBound @log('listType') removeSelectedListType(listType: ListType) {
    const { oSelectedListTypes, setSelectedListTypes } = this._session.userSettingsStore
    if (!oSelectedListTypes.includes(listType)) return
    if (this.oActiveListType === listType) this.setActiveListType(ListType.To)
    setSelectedListTypes(oSelectedListTypes.filter(selected => selected !== listType))
    // Whoever is in the hidden list leaves the message with it.
    this.setParticipants(new Map([...this.oParticipants].filter(([, item]) => item.listType !== listType)))
  }

  @bind @log('listType') toggleSelectedListType(listType: ListType) {
    const isSelected = this._session.userSettingsStore.oSelectedListTypes.includes(listType)
    if (isSelected) this.removeSelectedListType(listType)
    else this.addSelectedListType(listType)
  }

  /** Between lists a participant moves while it is dragged; within its list, when it is dropped. */
  @bind @log() handleDragOver(event: ParticipantDrag) {
    const target = findDragTarget(this.oParticipants, event)
    if (target) this.moveParticipant(event.active.id, target.listType, target.order)
  }

  @bind @log() handleDragEnd(draggedId: string, hoveredId: string) {
    const listType = this.oParticipants.get(draggedId)?.listType
    // `indexOf` counts from zero, orders from one: dropped on the third entry, index 2, the
    // participant gets order 3. If the hovered one isn't in the same list, the result is -1 and
    // nothing moves.
    const place = listType ? this.cOrderedParticipantsIdsMap[listType].indexOf(hoveredId) : -1
    if (listType && place >= 0) this.moveParticipant(draggedId, listType, place + 1)
  }

  @actionBound
  @log('participantId', 'listType', 'newOrder')
  moveParticipant(participantId: string, listType: ListType, newOrder: number) {
    this.setParticipants(moveInLists(this.oParticipants, participantId, listType, newOrder))
  }

  @bind private handleCountChanged(count: number) {
    const search = this._session.dashboardSearch
    // The count includes email addresses, but it takes two contacts to turn the multiple selection
    // on. With just one participant it stays as it is.
    if (!count && search?.oMultiselection) search.disableMultiselection()
    else if (this.cContactsCount > 1) search?.enableMultiselection()
  }

  @bind private handleActiveGuestChanged(id: string | null, previousId: string | null | undefined) {
    const { usersStatusesStore } = this._session
    if (previousId) usersStatusesStore.unsubscribe(previousId, this.handleActiveContactOnlineStatusChange)
    if (id) usersStatusesStore.subscribe(id, this.handleActiveContactOnlineStatusChange)
    else this.setActiveGuestContactOnline(null)
  }

  @bind handleActiveContactOnlineStatusChange(id: string, online: boolean) {
    // A report about a guest who is no longer the active one is ignored.
    if (id === this.cActiveGuestId) this.setActiveGuestContactOnline(online)
  }

  @bind private handleActiveListChanged() {
    // An active list that isn't shown is kept as long as somebody is in it; once it is empty, To
    // takes over.
    const isShown = this._session.userSettingsStore.oSelectedListTypes.includes(this.oActiveListType)
    if (!isShown && !this.cActiveListParticipantsIds.length) this.setActiveListType(ListType.To)
  }

  @actionBound @log() openAllParticipants() {
    this.setShowAllParticipants(true)
  }
  @actionBound @log() closeAllParticipants() {
    this.setShowAllParticipants(false)
  }
  @actionBound @log('listType') openCreateEmail(listType: ListType) {
    if (this.cIsMaxEmailsReached) this.reportEmailLimit()
    else this.setShowCreateEmail({ ...this.oShowCreateEmail, [listType]: true })
  }
  @actionBound @log('listType') closeCreateEmail(listType: ListType) {
    this.setShowCreateEmail({ ...this.oShowCreateEmail, [listType]: false })
  }

  @actionBound @log('value') setActiveListType(value: ListType) {
    this.oActiveListType = value
  }
  @actionBound @log('value') setSingleMode(value: boolean) {
    this.oSingleMode = value
  }
  @actionBound @log('value') setSelfMode(value: boolean) {
    this.oSelfMode = value
  }
  /** Somebody has a new name while a message to them is written. */
  @bind @log() updateContact(contact: ShortContact) {
    const chosen = this.oParticipants.get(contact.id)
    if (chosen?.type !== ParticipantType.Contact) return
    // Just the contact is exchanged; list, order and the invitee mark stay.
    this.setParticipants(new Map(this.oParticipants).set(contact.id, { ...chosen, contact }))
  }

  /**
   * The methods of this class change the map through here. It has to be another map each time, as
   * changes inside the old one would go unnoticed.
   */
  @actionBound @log('value') setParticipants(value: Participants) {
    this.oParticipants = value
  }
  @actionBound @log('value') setShowAllParticipants(value: boolean) {
    this.oShowAllParticipants = value
  }
  @actionBound @log('value') setActiveGuestContactOnline(value: boolean | null) {
    this.oActiveGuestContactOnline = value
  }
  @actionBound @log('value') setShowCreateEmail(value: Readonly<Record<ListType, boolean>>) {
    this.oShowCreateEmail = value
  }
}
