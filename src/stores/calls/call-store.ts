/*
 * Holds one call from its first ring to its end and joins the helpers that do the work: own media,
 * the choice of the large picture, members, merging and CPU monitoring. Actions of the user change
 * observable fields here and are told to the server by `send`; news from the server arrives
 * through the handlers registered at the end of the constructor. The status is derived from the
 * participants, and once it is Finished a reaction closes the call. Every way out leads to
 * `destroy`, which runs its steps once and in a fixed order. Accept and hold times are the source
 * for what counts as incoming, held or active, and for the history segments.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import type { CallOrders } from 'src/api/call-payloads'
import { makeOrder, type Orders } from 'src/api/signals'
import { loseNothing, type WhenClosed } from 'src/api/socket-api'
import { type CallParticipantEntry, CallSocketMessage as M, RemoteParticipantStatus } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { CallStatus, ParticipantStatus, StreamType } from 'src/core/records/call-enums'
import { ComposedStore } from 'src/core/base/composed-store'
import { bind, log, logAs } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { PushNotifications } from 'src/core/plugins/push-notifications'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import type { CallHistory } from 'src/storage/records'
import { SoundName } from '../media/sounds'
import { addHistorySegment, noteCall, watchSleep } from './call-history'
import { limitCall } from './call-limits'
import { CallMembers } from './call-members'
import { CallMerge } from './call-merge'
import { readNewsOf } from './call-news'
import { CallParticipantStore } from './call-participant-store'
import { CallStreamStore } from './call-stream-store'
import { FullView } from './full-view'
import { MultiPeerCpuMonitor } from './multi-peer-cpu-monitor'
import type { NewCall } from './new-call'
import { OwnMedia } from './own-media'
import { getCallStatus } from './participant-status'

const NOT_AVAILABLE_CLOSE_DELAY_MS = 3000
const EXISTING_CALL_ON_HOLD_NOTICE_MS = 5000

const { Main, Sharing } = StreamType

/**
 * What a caller still has to supply: `send` adds the channel and the call id to every order
 * itself.
 */
type Fields<T extends keyof CallOrders> = Omit<Orders[T], 'channel' | 'callId'>

/** One call as this user has it: who takes part, what is sent, and since when. */
export class CallStore extends ComposedStore<NewCall> {
  /**
   * Field initializers run after `super` and before the rest of the constructor, so `given` is
   * there already, but each field may use only those declared above it.
   */
  readonly _root = this.given.root
  readonly _session = this.given.session
  readonly id = this.given.id
  readonly requestId = this.given.requestId ?? ''
  readonly inviter = this.given.inviter ?? null
  /** Null: this user. Somebody else may lead the call later. */
  readonly caller = this.given.remoteOwner
  /**
   * Starts with an empty list for this user, to which `addLocalHistorySegment` adds each start and
   * stop.
   */
  readonly historyData: CallHistory = { [this._session.userId]: [] }
  readonly localStreams: Readonly<Record<StreamType, CallStreamStore>> = {
    [Main]: new CallStreamStore(Main, this._session, this),
    [Sharing]: new CallStreamStore(Sharing, this._session, this),
  }
  localDeclined = false
  /** It was declined by itself: nobody here has seen it. */
  isMissed = false
  resolvedOnAnotherDevices = false
  merged = false
  /** The user has hung up, and needn't be told why the call is over. */
  isEndedHere = false
  /** It is over, and only says so for another moment. */
  isRefused = false
  /**
   * Set only while a refused call lingers; `destroy` clears it, so a call closed earlier isn't
   * closed again by the timer.
   */
  private closeTimer: ReturnType<typeof setTimeout> | undefined

  /**
   * Null means that this user leads the call. It starts like `caller` but follows
   * `handleNewOwner`, while `caller` keeps who began it.
   */
  @observable accessor oRemoteOwner = this.given.remoteOwner
  /**
   * Only the reference is observed. A change must go through `setParticipants` with a new array; a
   * `push` would go unnoticed by `cStatus` and all that depends on it.
   */
  @observableRef accessor oParticipants: readonly CallParticipantStore[] = []
  /**
   * Null as long as the call hasn't been taken here. For a call made by this user the constructor
   * sets it at once.
   */
  @observable accessor oLocalAcceptTime: number | null = null
  @observable accessor oHoldStartTime: number | null = null
  /** It would have ended while this device slept. What has become of it, the back end says. */
  @observable accessor oIsOverdue = false
  @observable accessor oShowDesktopSources = false
  @observable accessor oMuteHoldSound = false

  readonly cpuMonitor = new MultiPeerCpuMonitor(this)

  /**
   * The helper is built first and its methods are then offered under the names of the call. Called
   * this way, `this` would be the call and not the helper, so a method that uses `this` has to be
   * bound there. The same holds for the other helpers below.
   */
  readonly media = new OwnMedia(this)
  readonly showMessage = this.media.showMessage
  readonly toggleMainLocalTrack = this.media.toggleMainLocalTrack
  readonly removeLocalStreams = this.media.removeLocalStreams
  readonly showSharingSources = this.media.showSharingSources
  readonly startScreensharing = this.media.startScreensharing
  readonly stopScreensharing = this.media.stopScreensharing

  private readonly fullView = new FullView(this)
  readonly setSelectedStream = this.fullView.setSelectedStream
  readonly autoSelectStream = this.fullView.autoSelectStream
  readonly toggleSelectedStream = this.fullView.toggleSelectedStream

  readonly members = new CallMembers(this)
  readonly kickParticipant = this.members.kickParticipant
  readonly requestRemoveParticipantTrack = this.members.requestRemoveParticipantTrack
  readonly requestRemoveParticipantStream = this.members.requestRemoveParticipantStream
  readonly requestSwitchOwner = this.members.requestSwitchOwner
  readonly openCallSearch = this.members.openCallSearch
  readonly closeCallSearch = this.members.closeCallSearch
  readonly inviteParticipants = this.members.inviteParticipants
  readonly proposeNewParticipants = this.members.proposeNewParticipants
  readonly resolveParticipantsProposals = this.members.resolveParticipantsProposals

  readonly merging = new CallMerge(this)
  readonly requestMergeCall = this.merging.requestMergeCall
  readonly confirmMerge = this.merging.confirmMerge
  readonly handleMergeDeclined = this.merging.handleMergeDeclined

  constructor(given: NewCall) {
    super(`Call-${given.id}`, given)
    const { userSettingsStore } = this._session
    // Who calls has accepted from the start. This happens before the reactions exist, and they
    // don't run for values already there, so the first history segment has to be added by hand.
    if (!this.oRemoteOwner) this.setLocalAcceptTime(Date.now())
    if (!this.oRemoteOwner) this.addLocalHistorySegment(CallHistoryEventType.Start)
    // By the time that a link is built, the relay has to be open to this device.
    this._session.actualizeTurnCredentials()
    // The people are set before the reactions are, so that the status is first read with them in
    // place: an empty list would count as Finished.
    this.setParticipants(given.participants.map(this.createParticipant))
    const [first] = this.oParticipants
    if (userSettingsStore.oVideoConferenceSpotlightMode && first)
      this.setSelectedStream({ participantId: first.userId, streamType: Main })
    // A reaction runs on later changes only, not for the value it starts with. A call taken and
    // held at once gets a Stop from the hold and no Start from the acceptance, as `cIsHolded` is
    // already true by then; the Start follows with the resume.
    this.setupReactions(
      reaction(() => this.cStatus, this.handleStatusChange),
      reaction(
        () => this.oLocalAcceptTime,
        time => time !== null && !this.cIsHolded && this.addLocalHistorySegment(CallHistoryEventType.Start),
      ),
      reaction(
        () => this.cIsHolded,
        isHeld => this.addLocalHistorySegment(isHeld ? CallHistoryEventType.Stop : CallHistoryEventType.Start),
      ),
      this.media.followSettings(),
      ...limitCall(this),
      watchSleep(this.historyData),
    )
    // Comes last, because the handlers work with the participants and helpers set up above.
    this.setupSocketMessages(this._root.socketApi, this._session.userId, ...readNewsOf(this))
  }

  /**
   * These are getters and not copies like the methods above: each read reaches the helper's
   * current value, and MobX can track it. A field would keep the value from construction.
   */
  get oSelectedStream() {
    return this.fullView.oSelectedStream
  }
  get lastSelectedStream() {
    return this.fullView.lastSelectedStream
  }
  get cAllGridSources() {
    return this.fullView.cAllGridSources
  }
  get cAllMiniaturesSources() {
    return this.fullView.cAllMiniaturesSources
  }
  get cActiveStream() {
    return this.fullView.cActiveStream
  }
  get oSearchStore() {
    return this.members.oSearchStore
  }
  get oProposeList() {
    return this.members.oProposeList
  }
  get oMergeRequested() {
    return this.merging.oMergeRequested
  }
  get oMergeDeclined() {
    return this.merging.oMergeDeclined
  }
  get oMessage() {
    return this.media.oMessage
  }
  get oMessageTitle() {
    return this.media.oMessageTitle
  }
  get processingAudio() {
    return this.media.processingAudio
  }
  get processingVideo() {
    return this.media.processingVideo
  }

  /**
   * Any change of one participant's status is weighed again here. This is how the end of the last
   * person reaches `handleStatusChange` and closes the call.
   */
  @computed get cStatus(): CallStatus {
    return getCallStatus(this.oParticipants.map(({ cStatus }) => cStatus))
  }
  @computed get cIsHolded(): boolean {
    return this.oHoldStartTime !== null
  }
  @computed get cIsIncoming(): boolean {
    return this.oRemoteOwner !== null && this.oLocalAcceptTime === null
  }
  /**
   * Needs acceptance, no own hold and somebody left. A ringing incoming call isn't active, nor is
   * one that was taken and put on hold.
   */
  @computed get cIsActive(): boolean {
    return this.oLocalAcceptTime !== null && !this.cIsHolded && this.cStatus !== CallStatus.Finished
  }
  /**
   * True only while nobody has answered: one participant with another status is enough to end it.
   * `every` is also true for an empty list.
   */
  @computed get cIsCalling(): boolean {
    const isRinging = ({ cStatus }: CallParticipantStore) => cStatus === ParticipantStatus.RemoteAccepting
    return !this.oRemoteOwner && this.oParticipants.every(isRinging)
  }
  @computed get cStreamsAreActual(): boolean {
    return !this.destroyed && this.cStatus !== CallStatus.LocalHolding && this.cStatus !== CallStatus.Finished
  }

  /**
   * `whenClosed` says what becomes of the order if the socket isn't open, so each caller has to
   * decide how much its loss would matter. The result is passed on from the session.
   */
  send<T extends keyof CallOrders>(type: T, fields: Fields<T>, whenClosed: WhenClosed): boolean {
    const order = makeOrder(type, { channel: this._session.userId, callId: this.id }, fields)
    return this._session.emitSocketMessage(order, whenClosed)
  }

  /** The state of this call here: the next registration compares it, and says it again. */
  private tell<T extends M.AcceptOut | M.DeclineOut | M.HoldOut | M.ResumeOut | M.EndOut>(type: T, fields: Fields<T>) {
    this.send(type, fields, loseNothing)
  }

  @bind private createParticipant(entry: CallParticipantEntry) {
    return new CallParticipantStore(this._root, this._session, this, entry)
  }

  /**
   * Looked up at each use. The assertion relies on this store being there as long as a call
   * exists.
   */
  private get calls() {
    return this._root.sessionsCallsStore!
  }

  private clearPushNotifications() {
    if (Environment.isMobileApp) PushNotifications.clearNotifications().catch(() => undefined)
  }

  /** `hold`: it is taken, and waits at once. */
  @bind @log('withVideo', 'hold', 'skipDeviceCheck') acceptCall(
    withVideo: boolean,
    hold = false,
    skipDeviceCheck = false,
  ) {
    // A second press, a call that is over, and another call just being taken all end here, before
    // anything is told or changed.
    if (this.oLocalAcceptTime !== null || this.destroyed || this.calls.oProcessingCall) return
    const { userSettingsStore, callManagerStore } = this._session
    // Nothing has been sent yet at this point, so the call goes on ringing while the user prepares
    // the devices. Holding needs no devices and passes by; so does a caller that sets
    // `skipDeviceCheck`.
    if (!skipDeviceCheck && !hold && !userSettingsStore.areDevicesReadyForCom())
      return callManagerStore.setPreparingCall({ out: false, withVideo, inCallId: this.id })
    // Blocks a further `acceptCall` on any call that shares this store. The `finally` below lifts
    // the block even if a step throws; otherwise no call could be taken any more.
    this.calls.setProcessingCall(true)
    try {
      this.clearPushNotifications()
      // The hold comes before the accept time is set, so the history reaction finds the call held
      // and adds no Start.
      if (hold) this.holdCall()
      else {
        // Not awaited: the acceptance goes out without waiting for the microphone or the camera.
        void this.toggleMainLocalTrack('audio', true)
        if (withVideo) void this.toggleMainLocalTrack('video', true)
        this._root.closeMainMenu()
        // This call has no accept time yet and so isn't active itself, which leaves the other one
        // to be found and held.
        this.holdActiveCall()
        callManagerStore.setShowCallerBoardModal(false)
      }
      this.tell(M.AcceptOut, { hold })
      this.setLocalAcceptTime(Date.now())
    } finally {
      this.calls.setProcessingCall(false)
    }
  }

  /**
   * Keeps two calls from being active together. Does nothing if there is no active call or it is
   * this one, so it can be called without checking first.
   */
  private holdActiveCall() {
    const { cActiveCall } = this.calls
    if (!cActiveCall || cActiveCall === this) return
    cActiveCall.holdCall()
    BaseStore.emitWarning({
      message: 'content.labels.existing_call_on_hold',
      flash: true,
      timeout: EXISTING_CALL_ON_HOLD_NOTICE_MS,
    })
  }

  /**
   * The flags and the order to the server come before the participants are ended, because ending
   * them turns the status to Finished and closes the call. That path runs with
   * `preventSendMessage`, so no EndOut follows the DeclineOut.
   */
  @bind @log('isMissed') declineCall(isMissed = false) {
    this.localDeclined = true
    this.isMissed = isMissed
    this.clearPushNotifications()
    this.tell(M.DeclineOut, isMissed ? { notAvailable: true } : {})
    this.endAllParticipants()
  }

  /**
   * The hold is told twice, to the server and directly over each participant's link, so the others
   * learn of it even while the socket is closed. Setting the start time makes the history reaction
   * add a Stop. A repeated hold returns early and keeps the first time.
   */
  @bind @log() holdCall() {
    if (this.cIsHolded) return
    this.tell(M.HoldOut, {})
    for (const { connection } of this.oParticipants) connection.sendHold()
    this.calls.setSelectedHeldCallId(this.id)
    this.setHoldStartTime(Date.now())
    this.removeLocalStreams()
    this.calls.showPanel(PanelId.CallerBoard)
  }

  /**
   * Another active call is held first, while this one is still on hold and can't be mistaken for
   * it. The microphone is asked for again in any case, since holding removed the local streams;
   * the camera only with `withVideo`.
   */
  @bind @log('withVideo') resumeCall(withVideo: boolean) {
    if (!this.cIsHolded) return
    this.holdActiveCall()
    this.setHoldStartTime(null)
    this.tell(M.ResumeOut, {})
    void this.toggleMainLocalTrack('audio', true)
    if (withVideo) void this.toggleMainLocalTrack('video', true)
  }

  /**
   * By default the user hangs up: the server is told and the call is destroyed at once. With
   * `preventSendMessage` the end is already known, so nothing is sent. With `notAvailable` the
   * call stays for a moment to say why it failed.
   */
  @bind
  @log('preventSendMessage', 'payload')
  closeCall(preventSendMessage = false, payload?: { notAvailable?: boolean }) {
    if (this.destroyed) return
    this.isEndedHere = !preventSendMessage
    if (this.isEndedHere) this.tell(M.EndOut, {})
    if (!payload?.notAvailable) return this.destroy()
    // From here the call is over but still listed: the dial tone gives way to the NotAvailable
    // sound, and after 3000 milliseconds the timer destroys the call.
    this.isRefused = true
    for (const participant of this.oParticipants) participant.setIsOnline(false)
    const { soundsStore } = this._root
    soundsStore.stopSound(SoundName.DialTone)
    soundsStore.playSound(SoundName.NotAvailable, this._session.userSettingsStore.cSingleDeviceSoundConfig)
    this.closeTimer = setTimeout(this.destroy, NOT_AVAILABLE_CLOSE_DELAY_MS)
  }

  @bind findParticipant(userId: string): CallParticipantStore | undefined {
    return this.oParticipants.find(participant => participant.userId === userId)
  }

  @bind @log('entry') addParticipant(entry: CallParticipantEntry) {
    // Somebody already listed isn't added twice, and this user is never a participant of their own
    // call.
    if (this.findParticipant(entry.quorlId) || entry.quorlId === this._session.userId) return
    this.members.welcome(entry.quorlId)
    this.setParticipants([...this.oParticipants, this.createParticipant(entry)])
  }

  /**
   * Marks the person as ended but leaves them in the list, so `findParticipant` still finds them.
   * An unknown id is ignored.
   */
  @bind @log('userId') endParticipant(userId: string) {
    this.findParticipant(userId)?.setEnded(true)
  }

  @bind endAllParticipants() {
    for (const participant of this.oParticipants) participant.setEnded(true)
  }

  /** Away for too long. The server may still wait for them where this device doesn't. */
  @bind @log('userId') giveUpParticipant(userId: string) {
    // Read before the participant is ended, since that may close the whole call if nobody else is
    // left.
    const { cIsLedHere } = this.members
    this.endParticipant(userId) // first: of whom somebody removes, nothing is told
    if (cIsLedHere) this.kickParticipant(userId)
  }

  /**
   * What was pressed without a connection is said again, also where the server has heard of nothing: the others may have
   * been told over their links that the call is held.
   */
  @bind @log('status') confirmOwnStatus(status: RemoteParticipantStatus) {
    // Not taken yet, so there is no own state to confirm.
    if (this.oLocalAcceptTime === null) return
    // Requesting means that the server doesn't know of the acceptance, so it is repeated together
    // with the hold. In any other state the hold or the resume is enough.
    if (status === RemoteParticipantStatus.Requesting) this.tell(M.AcceptOut, { hold: this.cIsHolded })
    else this.tell(this.cIsHolded ? M.HoldOut : M.ResumeOut, {})
  }

  /** After a lost connection the server tells who is in the call now. */
  @bind @log('entries') actualizeParticipants(entries: readonly CallParticipantEntry[], owner: string) {
    for (const participant of this.oParticipants) {
      const entry = entries.find(({ quorlId }) => quorlId === participant.userId)
      if (entry) participant.actualizeStatus(entry.status)
    }
    // The listed people are handed over before the owner is looked at, because `handleNewOwner`
    // accepts somebody else only if `findParticipant` knows them.
    entries.forEach(this.members.takeListed)
    this.members.setSuccessor(null) // who leads the call is known again
    // A null owner stands for this user, so it is replaced by the own id before the comparison.
    if (owner !== (this.oRemoteOwner ?? this._session.userId)) this.handleNewOwner(owner)
    // The missing ones are ended last. Were the old people ended before the new ones were taken
    // up, the call could for a moment have nobody left and close itself.
    for (const { userId } of this.oParticipants) {
      if (!entries.some(({ quorlId }) => quorlId === userId)) this.endParticipant(userId)
    }
  }

  /** Another device of this user has taken or declined the call: nothing of it is noted here. */
  @bind @log() resolveElsewhere() {
    // Set before the participants are ended, because that may already run `destroy` and with it
    // `noteCall`.
    this.resolvedOnAnotherDevices = true
    this.endAllParticipants()
  }

  /**
   * An id that belongs neither to this user nor to a known participant leaves the owner as it was.
   */
  @actionBound @log('newOwner') handleNewOwner(newOwner: string) {
    this.members.setSuccessor(null)
    if (newOwner === this._session.userId) {
      this.setRemoteOwner(null)
      this.showMessage('content.descriptions.new_call_owner')
    } else if (this.findParticipant(newOwner)) this.setRemoteOwner(newOwner)
  }

  @bind toggleHoldSound() {
    this.setMuteHoldSound(!this.oMuteHoldSound)
  }

  @bind @logAs('chatParticipants') openChatWithParticipants() {
    const { selectionStore, panelsStore, userId } = this._session
    this._root.sessionsStore.setActiveSessionId(userId)
    selectionStore.setupContacts(this.oParticipants.map(({ cContact }) => cContact))
    panelsStore.showPanel(PanelId.Dialog)
  }

  /**
   * Passes true because the end came from the participants: no EndOut is sent, and `isEndedHere`
   * becomes false.
   */
  @bind private handleStatusChange(status: CallStatus) {
    if (status === CallStatus.Finished) this.closeCall(true)
  }

  private addLocalHistorySegment(type: CallHistoryEventType) {
    addHistorySegment(this.historyData, this._session.userId, type)
  }

  @bind @log() override destroy() {
    // A hang-up, the timer and a finished status can all arrive here, also from within the steps
    // below, where ending the participants changes the status. Only the first call goes on.
    if (this.destroyed) return
    super.destroy()
    this.cpuMonitor.destroy()
    this.closeCallSearch()
    clearTimeout(this.closeTimer)
    const { soundsStore, desktopApi } = this._root
    soundsStore.playSound(SoundName.HangUp, this._session.userSettingsStore.cSingleDeviceSoundConfig)
    this.endAllParticipants()
    // Receives the whole call, so it runs after everybody has been ended and before the media, the
    // streams and the entry in the list of calls are gone.
    noteCall(this)
    this.media.close()
    for (const stream of Object.values(this.localStreams)) stream.destroy()
    this._session.callManagerStore.removeCallFromCalls(this.id)
    desktopApi?.toggleFlashFrame(false).catch(() => undefined)
    // Comes last, since it may remove the session that the steps above still use.
    this.leaveInvitation()
  }

  /** Whom a link let in only for this call has no more to do here. An account of their own stays signed in. */
  private leaveInvitation() {
    const invitation = this._root.oUrlParserManagerStore.oUrlComParserStore
    if (this.merged) return // what it has become a part of goes on
    if (this.inviter && this._session.isGuest && invitation?.oValues && !invitation.cHasQmail)
      this._session.removeItself()
  }

  @actionBound setParticipants(value: readonly CallParticipantStore[]) {
    this.oParticipants = value
  }
  @actionBound @log('value') setRemoteOwner(value: string | null) {
    this.oRemoteOwner = value
  }
  @actionBound @log('value') setLocalAcceptTime(value: number | null) {
    this.oLocalAcceptTime = value
  }
  @actionBound @log('value') setHoldStartTime(value: number | null) {
    this.oHoldStartTime = value
  }
  @actionBound @log('value') setIsOverdue(value: boolean) {
    this.oIsOverdue = value
  }
  @actionBound @log('value') setShowDesktopSources(value: boolean) {
    this.oShowDesktopSources = value
  }
  @actionBound @log('value') setMuteHoldSound(value: boolean) {
    this.oMuteHoldSound = value
  }
}
