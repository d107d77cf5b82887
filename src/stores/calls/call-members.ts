/*
 * Keeps the rules on who may bring people into a call or remove them, depending on whether this
 * side leads it. The leader invites and removes through the server. Anybody else sends proposals
 * over the direct connection to the owner, where they gather in a list until they are confirmed or
 * dropped, and confirming leads back into the normal invitation. Several methods wait for lookups,
 * during which members, owner and call can change, so they check their conditions again
 * afterwards.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import { loseNothing, tellNoConnection } from 'src/api/socket-api'
import { type CallParticipantEntry, CallSocketMessage, RemoteParticipantStatus } from 'src/api/socket-messages'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { ParticipantStatus, type StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import { SearchManager } from '../search/search-manager'
import { SearchModeType } from '../search/search-mode'
import { askPermission } from './ask-permission'
import type { CallStore } from './call-store'
import { getCallerContact } from './caller-contact'
import { findDeleted } from '../contacts/find-deleted'

const PROPOSAL_SENT_NOTICE_MS = 3000
/** However many members propose whomever, the owner's list stays one that can be read. */
const MAX_PROPOSALS = 100

type Needs =
  | '_root'
  | '_session'
  | 'oRemoteOwner'
  | 'oParticipants'
  | 'cStreamsAreActual'
  | 'send'
  | 'addParticipant'
  | 'endParticipant'

/** Who is in a call: its owner decides, and the others propose. */
export class CallMembers {
  readonly _id = makeTraceId('CallMembers')

  /**
   * Made by `openCallSearch` and destroyed by `closeCallSearch`; null means that no search is
   * open.
   */
  @observableRef accessor oSearchStore: SearchManager | null = null
  /** Whom others want in the call; only its owner is told. */
  @observableRef accessor oProposeList: readonly ShortContact[] = []
  /** Removed without a connection, they would come back with it. */
  readonly removed = new Set<string>()
  /** Proposed people who are being looked up: others can name them faster than they are found. */
  private readonly sought = new Set<string>()

  /** Whom the user has made the owner; the back end has still to agree. */
  @observable private accessor oSuccessor: string | null = null

  constructor(private readonly call: Pick<CallStore, Needs>) {}

  /** Who has handed a call over decides nothing any more: the others would not hear of it. */
  @computed get cIsLedHere(): boolean {
    // A successor counts only while they are in the call. If they leave before the back end has
    // agreed, this side leads again without any reset.
    return !this.call.oRemoteOwner && !(this.oSuccessor && this.isParticipant(this.oSuccessor))
  }

  private isParticipant(id: string) {
    return this.call.oParticipants.some(({ userId }) => userId === id)
  }

  @bind @log('participantId') kickParticipant(participantId: string) {
    if (!this.cIsLedHere) return
    // Noted before the participant is ended, because the participant's store looks here when it is
    // destroyed and then tells no reason for the departure.
    this.removed.add(participantId)
    this.call.send(CallSocketMessage.RemoveParticipantOut, { participantId }, loseNothing)
    this.call.endParticipant(participantId)
  }

  /** What was decided about somebody before they came (back) concerns the last time. */
  @bind welcome(id: string) {
    // Otherwise somebody who was removed and later invited again would be thrown out by
    // `takeListed` after the next lost connection.
    this.removed.delete(id)
    if (this.oSuccessor === id) this.setSuccessor(null)
  }

  /** Whom the server lists after a lost connection. */
  @bind takeListed(entry: CallParticipantEntry) {
    // The server can still list somebody whose removal it has not heard of. The removal is then
    // sent again instead of showing the person once more.
    if (this.cIsLedHere && this.removed.has(entry.quorlId)) this.kickParticipant(entry.quorlId)
    else this.call.addParticipant(entry)
  }

  @bind
  @log('participantId', 'streamType', 'trackType')
  requestRemoveParticipantTrack(participantId: string, streamType: StreamType, trackType: 'audio') {
    const fields = { streamId: streamType, trackType, participantId }
    this.call.send(CallSocketMessage.RequestRemoveTrackOut, fields, tellNoConnection)
  }

  @bind
  @log('participantId', 'streamType')
  requestRemoveParticipantStream(participantId: string, streamType: StreamType) {
    const fields = { participantId, streamId: streamType }
    this.call.send(CallSocketMessage.RequestRemoveStreamOut, fields, tellNoConnection)
  }

  @bind @log('newOwner') requestSwitchOwner(newOwner: string) {
    // If the request cannot be sent, this side stays the leader and keeps its proposals.
    if (!this.call.send(CallSocketMessage.SwitchOwnerOut, { newOwner }, tellNoConnection)) return
    this.setSuccessor(newOwner)
    this.setProposeList([])
  }

  @bind @log() openCallSearch() {
    // A second manager would take the place of the first, which then nobody could destroy.
    if (this.oSearchStore) return
    const { _session: session, _root } = this.call
    const type = session.isGuest ? SearchModeType.DashboardGuest : SearchModeType.DashboardUser
    this.setSearchStore(new SearchManager({ type, session }, _root))
  }

  @bind @log() closeCallSearch() {
    this.oSearchStore?.destroy()
    this.setSearchStore(null)
  }

  @bind @log('participantIds') async inviteParticipants(participantIds: readonly string[]): Promise<void> {
    // Doubles and present members go first: for a, a and b, with b already in the call, only a is
    // looked up.
    const newcomers = [...new Set(participantIds)].filter(id => !this.isParticipant(id))
    if (!newcomers.length) return
    const deleted = await findDeleted(this.call._session, newcomers)
    // Somebody may have joined during the lookup, so membership is checked a second time.
    const ids = newcomers.filter(id => !deleted.includes(id) && !this.isParticipant(id))
    if (!ids.length || !this.call.cStreamsAreActual) return
    // Asked after the lookup, so that whoever leads the call now decides between proposing and
    // inviting.
    if (this.call.oRemoteOwner) return this.propose(ids)
    askPermission(this.call._session, ids, () => this.invite(ids))
  }

  private invite(ids: readonly string[]) {
    for (const newParticipant of ids) {
      // The first message that cannot be sent ends the round: those before it stay added, and the
      // rest are neither added nor admitted.
      if (!this.call.send(CallSocketMessage.InviteParticipantOut, { newParticipant }, tellNoConnection)) return
      this.call.addParticipant({ quorlId: newParticipant, status: RemoteParticipantStatus.Requesting })
    }
    void this.call._session.communicationStore.admit(ids)
  }

  private propose(ids: string[]) {
    const owner = this.call.oParticipants.find(({ userId }) => userId === this.call.oRemoteOwner)
    if (!owner) return
    // The proposal travels over the link to the owner and not through the server, so it needs an
    // owner to whom that link stands.
    if (owner.cStatus !== ParticipantStatus.Speaking) {
      const name = getContactFullName(owner.cContact, false, this.call._session.userSettingsStore.oLastNameIsFirst)
      return BaseStore.emitWarning({
        message: 'flash.warnings.participant_not_reached',
        options: { name },
        flash: true,
      })
    }
    owner.connection.sendParticipantsProposal(ids)
    BaseStore.emitWarning({
      message: 'content.descriptions.sent_proposal',
      flash: true,
      timeout: PROPOSAL_SENT_NOTICE_MS,
    })
  }

  /** Comes from another member. */
  @bind @log('participantIds') async proposeNewParticipants(participantIds: readonly string[]): Promise<void> {
    // Only the leading side keeps a list; a proposal that reaches anybody else is dropped.
    if (this.call.oRemoteOwner) return
    const isNew = (id: string) => !this.isParticipant(id) && !this.oProposeList.some(contact => contact.id === id)
    // People being looked up take up places, too. With 95 on the list and 3 being sought, 100 - 95
    // - 3 leaves room for 2 more, and further ids are dropped. `Math.max` keeps a negative number
    // from cutting from the end instead.
    const ids = [...new Set(participantIds)]
      .filter(id => isNew(id) && !this.sought.has(id) && id !== this.call._session.userId)
      .slice(0, Math.max(0, MAX_PROPOSALS - this.oProposeList.length - this.sought.size)) // nobody else is looked up
    for (const id of ids) this.sought.add(id)
    const contacts = await Promise.all(ids.map(id => getCallerContact(this.call._session, id)))
    for (const id of ids) this.sought.delete(id)
    // Some may have joined or been listed while their contacts were fetched.
    const added = contacts.filter(({ id }) => isNew(id))
    // The leadership may have passed on during the lookup, and the list would then belong to
    // somebody else.
    if (!added.length || this.call.oRemoteOwner || !this.call.cStreamsAreActual) return
    this.setProposeList([...this.oProposeList, ...added].slice(0, MAX_PROPOSALS))
    this.openCallSearch()
  }

  /** One, or all of them. */
  @bind
  @log('contactId', 'confirm')
  async resolveParticipantsProposals(contactId: string | null, confirm: boolean): Promise<void> {
    // Read before the list is shortened; with null, the next line would otherwise leave no ids to
    // invite.
    const ids = contactId ? [contactId] : this.oProposeList.map(({ id }) => id)
    this.setProposeList(this.oProposeList.filter(({ id }) => !ids.includes(id)))
    if (!this.oProposeList.length) this.closeCallSearch()
    // The ids pass through all checks of an invitation again, as a proposed person may have joined
    // or been deleted since.
    if (confirm) await this.inviteParticipants(ids)
  }

  @actionBound @log('value') setSearchStore(value: SearchManager | null) {
    this.oSearchStore = value
  }
  @actionBound @log('value') setSuccessor(value: string | null) {
    this.oSuccessor = value
  }
  @actionBound @log('value') setProposeList(value: readonly ShortContact[]) {
    this.oProposeList = value
  }
}
