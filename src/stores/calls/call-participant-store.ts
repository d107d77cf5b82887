/*
 * Follows one other person through a call, from the first ring to the note in the chat. Messages
 * of the server, presence and the state of the link change a few observables, from which `cStatus`
 * is computed. A reaction passes each new status to `effects`, which open or close the peer
 * connection or finish the participant. Finishing destroys the store, which tells the user why the
 * person is gone, releases what belongs to it and, where this side led the call, notes it.
 * Handlers therefore change the observables and leave the link to the status.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import type { CallNews } from 'src/api/call-payloads'
import { loseNothing } from 'src/api/socket-api'
import { type CallParticipantEntry, CallSocketMessage, RemoteParticipantStatus } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { CallResponse, MERGE_ANSWER_MS, ParticipantStatus, StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import type { KeyUnder, TextKey } from 'src/core/language/i18n'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { CallConnectionStore } from './call-connection-store'
import { addHistorySegment, noteCall } from './call-history'
import type { CallStore } from './call-store'
import { createNameless, getCallerContact } from './caller-contact'
import { CallStreamStore } from './call-stream-store'
import { lowerLevels, raiseLevels } from './cpu-levels'
import { tellEndOfCall } from './end-notice'
import { getParticipantStatus } from './participant-status'
import { StreamsController } from './streams-controller'

/** Somebody wants this call to go on within another one. */
export type MergeRequest = {
  callId: string
  /** Whoever asks comes first. */
  participants: readonly ShortContact[]
}

/** What a tile shows; the user's own streams have no participant. */
export type CallSource = {
  id: string
  callStreamType: StreamType
  callStream: CallStreamStore
  participant?: CallParticipantStore
}

const JOINED_MESSAGE_MS = 3000
const CPU_LIMITS_RESET_MS = 60_000
/** A link that has been sought for longer is missed by those who talk. */
const LINK_LOSS_MS = 10_000

const { Main, Sharing } = StreamType

/** The server's view of somebody: the answer, and whether the call is held there. */
const REMOTE_STATES: Readonly<Record<RemoteParticipantStatus, [response: CallResponse | null, isHeld: boolean]>> = {
  [RemoteParticipantStatus.Requesting]: [null, false],
  [RemoteParticipantStatus.Speaking]: [CallResponse.Accepted, false],
  [RemoteParticipantStatus.Reconnecting]: [CallResponse.Accepted, false],
  [RemoteParticipantStatus.Holding]: [CallResponse.Accepted, true],
}

/**
 * One other person in a call. Its status follows from what is known, and each change of it opens, replaces or closes the
 * link to that person.
 */
export class CallParticipantStore extends BaseStore {
  readonly userId: string
  readonly remoteStreams: Readonly<Record<StreamType, CallStreamStore>>
  readonly connection: CallConnectionStore
  readonly streamsControllers: Readonly<Record<StreamType, StreamsController>>
  /** Only who leads a call brings others into it. */
  private readonly isCalledFromHere: boolean
  /** Some people want to be asked before anybody calls them. */
  private isPermitted = true
  /** Since when the two devices have been trying to reach one another. */
  private seekingSince: number | null = null
  /**
   * `destroy` clears these four timers by name, so a further one has to be added there as well.
   */
  private hideMessageTimeout: ReturnType<typeof setTimeout> | undefined
  private reconnectionTimeout: ReturnType<typeof setTimeout> | undefined
  private resetCpuLimitTimer: ReturnType<typeof setTimeout> | undefined
  private mergeTimeout: ReturnType<typeof setTimeout> | undefined

  /**
   * Null while the contact is loading and also when it could not be loaded; `cContact` then stands
   * in with a nameless one.
   */
  @observableRef accessor oParticipantData: ShortContact | null = null
  @observable accessor oJoinedMessage = false
  /** Null until the server has told. */
  @observable accessor oIsOnline: boolean | null = null
  /**
   * Null means that no answer has come yet, which is why it is compared with undefined where a
   * status is unknown.
   */
  @observable accessor oCallResponse: CallResponse | null = null
  @observable accessor oIsHeld = false
  @observable accessor oEnded = false
  @observableRef accessor oMergeRequestedCall: MergeRequest | null = null

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
    readonly callStore: CallStore,
    entry: CallParticipantEntry,
  ) {
    super(`CallParticipant-${entry.quorlId.slice(0, 3)}`)
    this.userId = entry.quorlId
    // Fixed on arrival: the owner can change later, but the note in the chat remains the task of
    // the side that led the call then.
    this.isCalledFromHere = !callStore.oRemoteOwner
    // Segments from an earlier stay in the same call are kept.
    callStore.historyData[this.userId] ??= []
    const createStream = (type: StreamType) => new CallStreamStore(type, _session, callStore, this)
    this.remoteStreams = { [Main]: createStream(Main), [Sharing]: createStream(Sharing) }
    this.connection = new CallConnectionStore(_session, callStore, this)
    // Stands only if `entry.status` has no entry in `REMOTE_STATES`; otherwise the next line
    // overwrites it.
    if (callStore.oRemoteOwner === this.userId) this.setCallResponse(CallResponse.Accepted)
    // Comes before the reactions are set up, so `handleResponse` does not see this first answer.
    // The beginning of the talk is written to the history by `actualizeStatus` itself.
    this.actualizeStatus(entry.status)
    const createController = (type: StreamType) => new StreamsController(callStore.localStreams[type], this, callStore)
    this.streamsControllers = { [Main]: createController(Main), [Sharing]: createController(Sharing) }
    this.setupReactions(
      reaction(() => this.cStatus, this.handleStatusChange),
      reaction(() => [_session.oRegisteredToSocket, this.oIsOnline === true].join(), this.handlePresence),
      reaction(() => this.oCallResponse, this.handleResponse),
      reaction(
        () => this.oIsHeld,
        isHeld => this.addHistorySegment(isHeld ? CallHistoryEventType.Stop : CallHistoryEventType.Start),
      ),
      reaction(() => callStore.cpuMonitor.oNoOverload, this.handleCpu),
    )
    _session.usersStatusesStore.subscribe(this.userId, this.handleOnline)
    // The answer comes before the one to the call itself.
    _session.comStatusesStore.subscribe(this.userId, this.handlePermission)
    void this.loadContact()
    // Reactions report changes only, so the first status is carried out by hand. It comes last
    // because its effect may use or destroy the connection, the streams and the controllers made
    // above.
    this.handleStatusChange(this.cStatus)
  }

  private async loadContact() {
    const contact = await this._session.contactsStore.getShortContact(this.userId).catch(() => null)
    if (contact) this._session.selectionStore.updateContact(contact) // may be chosen without a name
    // The participant may have left while the contact was being fetched.
    if (!this.destroyed) this.setParticipantData(contact)
  }

  /** Nobody rings without a name, however slow the back end tells it. */
  @computed get cContact(): ShortContact {
    return this.oParticipantData ?? createNameless(this.userId)
  }

  @bind private handlePermission(_userId: string, isPermitted: boolean) {
    // Changes no status; it only helps `findReason` to explain why somebody was not reached.
    this.isPermitted = isPermitted
  }

  @bind private handleOnline(_userId: string, isOnline: boolean) {
    this.setIsOnline(isOnline)
  }

  /** Both sides can be reached through the server. */
  @computed private get cIsPresent(): boolean {
    // Null counts as not present here, while `cStatus` takes somebody for away only when the
    // server has said so.
    return this._session.oRegisteredToSocket && this.oIsOnline === true
  }

  /**
   * A connected link is not enough: the data channel has to be open, too. The loss of this side's
   * own registration makes the other person count as away, just as their going offline does.
   */
  @computed get cStatus(): ParticipantStatus {
    const { oConnectionState, oDataChannelIsOpened } = this.connection
    return getParticipantStatus({
      response: this.oCallResponse,
      hasEnded: this.oEnded,
      isHeldHere: this.callStore.cIsHolded,
      isHeldThere: this.oIsHeld,
      isConnected: oConnectionState === 'connected' && oDataChannelIsOpened,
      isAcceptedHere: this.callStore.oLocalAcceptTime !== null,
      isAway: this.oIsOnline === false || !this._session.oRegisteredToSocket,
    })
  }

  /** What its tile says. */
  @computed get cMessage(): TextKey | null {
    // While the presence is still unknown, the tile says that it is ringing.
    if (this.cStatus === ParticipantStatus.RemoteAccepting)
      return this.oIsOnline === false ? 'content.descriptions.not_available' : 'content.descriptions.ringing'
    if (this.cStatus === ParticipantStatus.RemoteHolding) return 'content.out_of_call'
    if (this.oJoinedMessage) return 'content.descriptions.user_resumed'
    if (this.cStatus === ParticipantStatus.Negotiating) return 'content.descriptions.connecting'
    return this.cStatus === ParticipantStatus.Reconnecting ? 'content.descriptions.reconnecting' : null
  }

  /**
   * The main tile is there even without a picture, the one for sharing only while something is
   * shared.
   */
  @computed get cSources(): readonly CallSource[] {
    return [Main, Sharing]
      .filter(type => type === Main || this.remoteStreams[type].cIsActive)
      .map(type => ({
        id: `${this.userId}-${type}`,
        callStreamType: type,
        participant: this,
        callStream: this.remoteStreams[type],
      }))
  }

  @bind private handleStatusChange(status: ParticipantStatus) {
    const isSeeking = status === ParticipantStatus.Negotiating || status === ParticipantStatus.Reconnecting
    // Moving between negotiating and reconnecting keeps the first time, so a link sought for 4 s
    // in one and 7 s in the other counts as 11 s. Any other status clears it, except the finished
    // one: `findReason` still needs the time then.
    if (status !== ParticipantStatus.Finished) this.seekingSince = isSeeking ? (this.seekingSince ?? Date.now()) : null
    this.effects[status]?.()
  }

  /**
   * Has to stand above `effects`, whose initializer reads it; fields are set in the order in which
   * they are written.
   */
  private readonly close = () => this.connection.closePeerConnection()

  /**
   * A status without an entry, such as `RemoteAccepting`, leaves the link as it is.
   */
  private readonly effects: Partial<Record<ParticipantStatus, () => void>> = {
    [ParticipantStatus.Speaking]: () => {
      this.setJoinedMessage(true)
      // Without this, the timer of an earlier join would hide the new message too soon.
      clearTimeout(this.hideMessageTimeout)
      this.hideMessageTimeout = setTimeout(() => this.setJoinedMessage(false), JOINED_MESSAGE_MS)
    },
    [ParticipantStatus.Negotiating]: () => {
      // The connection has to be there before the offer is requested, because the request is bound
      // to the peer connection of that moment. Only the polite side offers; the other one waits
      // for the offer, so that the two never cross.
      this.connection.createPeerConnection()
      if (this.connection.participantIsPolite) void this.connection.requestOffer()
    },
    [ParticipantStatus.Reconnecting]: this.close,
    [ParticipantStatus.LocalHolding]: this.close,
    [ParticipantStatus.RemoteHolding]: this.close,
    [ParticipantStatus.Finished]: () => {
      // Destroyed while still in the list: `findReason` counts the participants and expects this
      // one among them.
      this.destroy()
      this.callStore.setParticipants(this.callStore.oParticipants.filter(participant => participant !== this))
    },
  }

  /** Who stays away too long is out of the call. */
  @bind private handlePresence() {
    // Being present again stops the countdown. Clearing the field matters as much as clearing the
    // timer, since a leftover value would keep the next absence from starting one.
    if (this.cIsPresent) {
      clearTimeout(this.reconnectionTimeout)
      this.reconnectionTimeout = undefined
    }
    // A running countdown is not started anew: if the own connection goes first and the other
    // person goes offline later, the time counts from the first loss.
    if (this.cIsPresent || this.reconnectionTimeout) return
    const { reconnectionTime } = this._root.settingsStore.oGeneralSettings
    this.reconnectionTimeout = setTimeout(() => this.callStore.giveUpParticipant(this.userId), reconnectionTime)
  }

  @bind private handleResponse(response: CallResponse | null) {
    if (response !== CallResponse.Accepted) return
    this.addHistorySegment(CallHistoryEventType.Start)
    // Where this person is the call's inviter, the lead is passed to them as soon as they have
    // accepted.
    if (this.callStore.inviter === this.userId) this.callStore.requestSwitchOwner(this.userId)
  }

  private addHistorySegment(type: CallHistoryEventType) {
    addHistorySegment(this.callStore.historyData, this.userId, type)
  }

  /** What the server says of this person, now or when the connection to it is back. */
  @actionBound @log('status') actualizeStatus(status: RemoteParticipantStatus) {
    const [response, isHeld] = REMOTE_STATES[status] ?? []
    // Undefined means that the status is not in the table. Null has to go through, as it stands
    // for somebody who has not answered yet.
    if (response === undefined) return
    const isTalking = response === CallResponse.Accepted && !isHeld
    // Written directly, because the reactions stay silent when the values are the same as before
    // the connection was lost. The history may have got a stop meanwhile, as after a sleep of the
    // device. A second start in a row is ignored.
    if (isTalking) this.addHistorySegment(CallHistoryEventType.Start)
    this.setCallResponse(response)
    this.setIsHeld(isHeld)
  }

  @bind handleMessageNotReachedIn() {
    this.setCallResponse(CallResponse.NotReached)
  }
  @bind handleMessageDeclineIn() {
    this.setCallResponse(CallResponse.Declined)
  }
  @bind handleMessageAcceptIn() {
    this.setCallResponse(CallResponse.Accepted)
  }
  @actionBound handleMessageHoldIn() {
    // Who holds a call must have taken it, so a missing answer is filled in, while a known one is
    // kept. Both changes happen in one action, and the status is not acted on in between.
    this.setCallResponse(this.oCallResponse ?? CallResponse.Accepted)
    this.setIsHeld(true)
  }
  @bind handleMessageResumeIn() {
    this.setIsHeld(false)
  }
  @bind handleMessageDescriptionIn(payload: CallNews[CallSocketMessage.DescriptionIn]) {
    return this.connection.handleMessageDescriptionIn(payload)
  }
  @bind handleMessageIceIn(payload: CallNews[CallSocketMessage.IceIn]) {
    return this.connection.handleMessageIceIn(payload)
  }

  @bind
  @log('payload')
  async handleMessageRequestMergeIn(payload: CallNews[CallSocketMessage.RequestMergeIn]): Promise<void> {
    const ids = [this.userId, ...payload.targetCallParticipants]
    const participants = await Promise.all(ids.map(id => getCallerContact(this._session, id)))
    // The lookups can outlast the participant, and a timer set now would no longer be cleared by
    // `destroy`.
    if (this.destroyed) return
    this.setMergeRequestedCall({ callId: payload.targetCallId, participants })
    // Whoever agrees much later would walk into a talk that nobody expects them in any more.
    clearTimeout(this.mergeTimeout)
    // A repeated question starts the time to answer afresh.
    this.mergeTimeout = setTimeout(this.declineMerge, MERGE_ANSWER_MS)
  }

  @bind @log() declineMerge() {
    const request = this.oMergeRequestedCall
    // The timer may fire after the request was answered; there is nothing left to decline then.
    if (!request) return
    // Without an answer the question comes back with the connection.
    this.callStore.send(CallSocketMessage.DeclineMergeOut, { targetCallId: request.callId }, loseNothing)
    this.setMergeRequestedCall(null)
  }

  /** `counter`: looks in a row without overload. */
  @actionBound @log('counter') handleCpu(counter: number) {
    const { remoteStreams, callStore } = this
    const { [Main]: main, [Sharing]: sharing } = this.streamsControllers
    // A counter of zero means overload and lowers the levels; any other number lets them rise.
    const change = counter ? raiseLevels : lowerLevels
    // Sending and receiving are weighed apart, each by the streams that really have a picture: the
    // local ones here, the remote ones below.
    const sent = change({
      main: { level: main.oLocalCpu, limit: main.localCpuLimit },
      sharing: { level: sharing.oLocalCpu, limit: sharing.localCpuLimit },
      hasMain: Boolean(callStore.localStreams[Main].oVideo),
      hasSharing: Boolean(callStore.localStreams[Sharing].oVideo),
    })
    const received = change({
      main: { level: main.oRemoteCpu, limit: main.remoteCpuLimit },
      sharing: { level: sharing.oRemoteCpu, limit: sharing.remoteCpuLimit },
      hasMain: Boolean(remoteStreams[Main].oVideo),
      hasSharing: Boolean(remoteStreams[Sharing].oVideo),
    })
    main.applyCpuLevels(sent.main, received.main)
    sharing.applyCpuLevels(sent.sharing, received.sharing)
    if (counter) return
    clearTimeout(this.resetCpuLimitTimer)
    // Each reported overload puts the reset off: with reports at 0 s and at 40 s, the limits fall
    // away at 100 s.
    this.resetCpuLimitTimer = setTimeout(() => {
      main.resetCpuLimits()
      sharing.resetCpuLimits()
    }, CPU_LIMITS_RESET_MS)
  }

  @bind @log() override destroy() {
    // The finished status destroys the participant, and others may do so too; a second run would
    // tell the reason and note the call twice.
    if (this.destroyed) return
    this.tellReason()
    super.destroy()
    // Has to come before the note at the end, which hands on this same history and would otherwise
    // lack the end of the talk.
    this.addHistorySegment(CallHistoryEventType.Stop)
    this._session.usersStatusesStore.unsubscribe(this.userId, this.handleOnline)
    this._session.comStatusesStore.unsubscribe(this.userId, this.handlePermission)
    this.connection.destroy()
    for (const type of [Main, Sharing]) {
      this.streamsControllers[type].destroy()
      this.remoteStreams[type].destroy()
    }
    const { hideMessageTimeout, reconnectionTimeout, resetCpuLimitTimer, mergeTimeout } = this
    for (const timer of [hideMessageTimeout, reconnectionTimeout, resetCpuLimitTimer, mergeTimeout]) clearTimeout(timer)
    const hasDeclined = this.oCallResponse === CallResponse.Declined
    if (this.isCalledFromHere) noteCall(this.callStore, { userId: this.userId, hasDeclined })
  }

  /** Why this person is gone, where nobody has seen them leave. */
  private findReason(): KeyUnder<'flash.warnings.participant'> | 'call_lost' | null {
    // Goes from the most certain cause to the least: what the server has answered comes first,
    // then the state of the two connections.
    if (this.oCallResponse === CallResponse.NotReached) {
      // Whoever is called once more, with others or into another call, rings there only.
      const { cCallsList } = this._session.callManagerStore
      // Calls in which this person does not take part give undefined, which matches no status.
      const statuses = cCallsList.map(call => call.findParticipant(this.userId)?.cStatus)
      if (statuses.includes(ParticipantStatus.RemoteAccepting)) return null
      if (this.isCalledFromHere && !this.isPermitted) return 'not_permitted'
      return this.oIsOnline ? 'declined' : 'not_reached' // who is there has let it ring
    }
    if (this.oCallResponse === CallResponse.Declined || this.callStore.isRefused) return 'declined'
    const { oRegisteredToSocket } = this._session
    // Who is online may be so on another device.
    const isLost = this.seekingSince !== null && Date.now() - this.seekingSince > LINK_LOSS_MS
    // With both sides registered, only a long search for the link counts as a loss: after 12 s the
    // person is reported as lost, after 4 s nothing is said.
    if (oRegisteredToSocket && this.oIsOnline) return isLost ? 'lost' : null
    // This participant is still in the list, so fewer than two means that nobody else is left and
    // the whole call is gone.
    if (!oRegisteredToSocket && this.callStore.oParticipants.length < 2) return 'call_lost'
    if (!this.oCallResponse) return 'not_reached'
    return oRegisteredToSocket ? 'lost' : null // the others go on
  }

  private tellReason() {
    const { isEndedHere, oLocalAcceptTime, merged, resolvedOnAnotherDevices, members } = this.callStore
    const reason = this.findReason()
    const isOwnWish = isEndedHere || members.removed.has(this.userId)
    // Nothing is told when the user ended the call or removed the person, never accepted the call,
    // or when it goes on elsewhere, merged or on another device.
    if (!reason || isOwnWish || oLocalAcceptTime === null || merged || resolvedOnAnotherDevices) return
    const message =
      reason === 'call_lost' ? 'flash.warnings.call_lost' : (`flash.warnings.participant_${reason}` as const)
    const options = { name: getContactFullName(this.cContact, false, this._session.userSettingsStore.oLastNameIsFirst) }
    tellEndOfCall(message, options)
  }

  @actionBound @log('value') setParticipantData(value: ShortContact | null) {
    this.oParticipantData = value
  }
  @actionBound @log('value') setIsOnline(value: boolean) {
    this.oIsOnline = value
  }
  @actionBound @log('value') setJoinedMessage(value: boolean) {
    this.oJoinedMessage = value
  }
  @actionBound @log('value') setEnded(value: boolean) {
    this.oEnded = value
  }
  @actionBound @log('value') setMergeRequestedCall(value: MergeRequest | null) {
    this.oMergeRequestedCall = value
  }
  @actionBound @log('value') setIsHeld(value: boolean) {
    this.oIsHeld = value
  }
  @actionBound @log('value') setCallResponse(value: CallResponse | null) {
    this.oCallResponse = value
  }
}
