import { actionBound, computed, observable, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { CallNews } from 'src/api/call-payloads'
import { loseNothing, tellNoConnection } from 'src/api/socket-api'
import { CallSocketMessage, RemoteParticipantStatus, type ServerCall } from 'src/api/socket-messages'
import type { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { type FeedbackScore, StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { isLargerId } from 'src/core/accounts/user-id'
import { reportFailure } from '../report-failure'
import type { SessionStore } from '../session/session-store'
import { askPermission } from './ask-permission'
import { hasCompany, noteMissed } from './call-history'
import { CallStore } from './call-store'
import { findDeleted } from '../contacts/find-deleted'
import type { NewCall } from './new-call'
import { SessionsCallsStore } from './sessions-calls-store'

/** Waits until somebody has looked at the camera and the microphone; by then somebody else may be chosen. */
export type PreparingCall =
  | { out: true; withVideo: boolean; inviter?: string; ids: readonly string[] }
  | { out: false; withVideo: boolean; inCallId: string }

export type CallFeedback = ReturnType<typeof describeCall>

const CALL_FEEDBACK_MIN_DURATION_MS = 10_000

function describeCall(session: SessionStore, accountType: AccountType, startTime: number) {
  const { deviceId, kind, brand, model, platform, os, osVersion, browser, browserVersion, appVersion } = Environment
  const { countryName, city } = session.cFormattedUserData ?? {}
  return {
    accountType,
    appVersion,
    comment: '',
    startTime,
    endTime: Date.now(),
    instance: { deviceId, deviceType: deviceId, kind, brand, model, platform, os, osVersion, browser, browserVersion },
    location: { country: countryName ?? '', city: city ?? '' },
  }
}

/** What the user lets the others hear and see, or is about to. */
const readOwnMedia = ({ localStreams, processingAudio, processingVideo }: CallStore) => {
  const { oAudio, oVideo } = localStreams[StreamType.Main]
  return { withAudio: Boolean(oAudio) || processingAudio, withVideo: Boolean(oVideo) || processingVideo }
}

const isCallWith = ({ oParticipants }: CallStore, ids: readonly string[]) =>
  oParticipants.length === ids.length && oParticipants.every(({ userId }) => ids.includes(userId))

/** The calls of one user on this device. */
export class CallsManager extends BaseStore {
  @observableRef accessor oCalls: ReadonlyMap<string, CallStore> = new Map()
  @observableRef accessor oCallsFeedbacks: readonly CallFeedback[] = []
  /** The one that is on its way. */
  @observableRef accessor oSentFeedback: CallFeedback | null = null
  @observable accessor oShowCallerBoardModal = false
  @observableRef accessor oPreparingCall: PreparingCall | null = null
  @observable accessor oMakingCall = false
  /**
   * Declined without a connection, or taken and ended, they would ring again. Who is invited to the same call once more has
   * another one.
   */
  private readonly declinedRequests = new Set<string>()

  constructor(readonly _session: SessionStore) {
    super('CallsManager')
    _session._root.sessionsCallsStore ??= new SessionsCallsStore(_session._root)
  }

  @computed get cCallsList(): readonly CallStore[] {
    return [...this.oCalls.values()]
  }

  private get shared() {
    return this._session._root.sessionsCallsStore!
  }

  private refuse(callId: string, notAvailable?: true) {
    const payload = { callId, channel: this._session.userId, ...(notAvailable && { notAvailable }) }
    this._session.emitSocketMessage({ type: CallSocketMessage.DeclineOut, payload }, loseNothing)
  }

  private createCall(call: Omit<NewCall, 'root' | 'session'>): CallStore {
    const store = new CallStore({ ...call, root: this._session._root, session: this._session })
    this.setCallInCalls(store)
    return store
  }

  /** To whoever is chosen as addressee, or was before the devices were looked at: `prepared`. */
  @bind
  @log('withVideo', 'inviter', 'prepared')
  async makeCall(withVideo: boolean, inviter?: string, prepared?: readonly string[]): Promise<void> {
    const { shared, _session: session } = this
    if (shared.oProcessingCall) return
    if (!session.oRegisteredToSocket) return BaseStore.emitError({ message: 'flash.errors.no_connection' })
    const chosen = prepared ?? session.selectionStore.cContacts.map(({ id }) => id).filter(id => id !== session.userId)
    if (!prepared && !session.userSettingsStore.areDevicesReadyForCom())
      return this.setPreparingCall({ out: true, withVideo, inviter, ids: chosen })
    let ids: string[]
    shared.setProcessingCall(true)
    this.setMakingCall(true)
    try {
      const deleted = await findDeleted(session, chosen)
      if (this.destroyed) return
      ids = chosen.filter(id => !deleted.includes(id))
    } finally {
      shared.setProcessingCall(false)
      this.setMakingCall(false)
    }
    const known = ids.length ? this.cCallsList.find(call => isCallWith(call, ids)) : undefined
    if (known?.isRefused) known.closeCall()
    if (known && !known.destroyed) this.takeUp(known, withVideo)
    else if (ids.length) askPermission(session, ids, () => this.startCall(ids, withVideo, inviter))
  }

  /** Nobody needs a second call with the same people: pressed twice, or while they call here themselves. */
  private takeUp(call: CallStore, withVideo: boolean) {
    if (call.cIsIncoming) call.acceptCall(withVideo, false, true)
    else if (call.cIsHolded) call.resumeCall(withVideo)
    else this._session.panelsStore.showPanel(PanelId.ActiveCall)
  }

  private startCall(ids: string[], withVideo: boolean, inviter?: string) {
    const { userId, emitSocketMessage, chatStore, selectionStore, communicationStore } = this._session
    const callId = crypto.randomUUID()
    const payload = { participants: ids, channel: userId, callId }
    if (!emitSocketMessage({ type: CallSocketMessage.RequestOut, payload }, tellNoConnection)) return
    this.shared.cActiveCall?.holdCall()
    const participants = ids.map(quorlId => ({ quorlId, status: RemoteParticipantStatus.Requesting }))
    const call = this.createCall({ id: callId, remoteOwner: null, participants, inviter })
    void call.toggleMainLocalTrack('audio', true)
    if (withVideo) void call.toggleMainLocalTrack('video', true)
    void communicationStore.admit(ids) // they may call back
    if (!chatStore.oResults) selectionStore.activateBlankMode()
  }

  @bind @log() cancelPreparedCall() {
    this.setPreparingCall(null)
  }

  @bind @log() async resolvePreparedCall(): Promise<void> {
    const prepared = this.oPreparingCall
    this.setPreparingCall(null)
    if (prepared?.out) await this.makeCall(prepared.withVideo, prepared.inviter, prepared.ids)
    else if (prepared) this.oCalls.get(prepared.inCallId)?.acceptCall(prepared.withVideo, false, true)
  }

  @bind @log() closeCallsListModal() {
    this.setShowCallerBoardModal(false)
    this._session.panelsStore.showPanel(PanelId.CallerBoard)
  }

  @bind @log('payload', 'isListed') handleMessageRequestIn(
    payload: CallNews[CallSocketMessage.RequestIn],
    isListed = false,
  ) {
    const { callId, owner, requestId } = payload
    const participants = payload.participants.filter(({ quorlId }) => quorlId !== this._session.userId)
    const known = this.oCalls.get(callId)
    if (known) return known.actualizeParticipants(participants, owner)
    if (!participants.length) return
    if (this.declinedRequests.has(requestId)) return this.refuse(callId)
    const crossing = participants.length === 1 && this.findCallTo(owner)
    if (crossing && isLargerId(this._session.userId, owner)) return this.refuse(callId) // the other side takes this one
    if (!crossing && this.isBusy(owner)) {
      noteMissed(this._session, payload)
      return this.refuse(callId, true)
    }
    // Nobody rings twice at once: the newer call holds, also where the back end leaves both. Of those that it lists, all do:
    // somebody may lead two by now.
    const isReplaced = (older: CallStore) => !isListed && older.cIsIncoming && older.oRemoteOwner === owner
    for (const older of this.cCallsList) if (isReplaced(older)) older.resolveElsewhere()
    const call = this.createCall({ id: callId, remoteOwner: owner, participants, requestId })
    if (crossing) return this.takeInstead(crossing, call)
    const { desktopApi } = this._session._root
    desktopApi?.toggleFlashFrame(true).catch(() => undefined)
    if (this._session.userSettingsStore.oShowAppOnIncomingCall) desktopApi?.showApp().catch(() => undefined)
  }

  /** What the user in front of the screen has chosen holds for the calls of all. */
  private isBusy(callerId: string) {
    const settings = this._session._root.sessionsStore.cActiveSession?.userSettingsStore
    const { cActiveCall: call } = this.shared
    // One that was refused only says so for a moment; who calls again from another device has lost the first one.
    const hasCall = call && !call.isRefused && !isCallWith(call, [callerId])
    return settings?.oRejectCalls || (settings?.oBusyToneOnActiveCall && hasCall)
  }

  private findCallTo(userId: string) {
    const isRinging = (call: CallStore) => call.cIsCalling && !call.cIsHolded && !call.isRefused
    return this.cCallsList.find(call => isRinging(call) && isCallWith(call, [userId]))
  }

  /** Two people call one another at the same moment: both want to talk, so that one of the two calls is enough. */
  private takeInstead(own: CallStore, call: CallStore) {
    const { withAudio, withVideo } = readOwnMedia(own)
    own.resolvedOnAnotherDevices = true
    own.closeCall()
    call.acceptCall(withVideo, false, true)
    if (!withAudio) void call.toggleMainLocalTrack('audio', false)
  }

  @bind @log('payload') handleMessageMergedIn({ callId, newCall }: CallNews[CallSocketMessage.MergedIn]) {
    const merged = this.oCalls.get(callId)
    // Whoever has hung up the own call without a connection is not put back into it.
    const hasHungUp = newCall?.owner === this._session.userId && !this.oCalls.has(newCall.callId)
    if (!merged || hasHungUp) return
    const { cIsActive, oLocalAcceptTime, oHoldStartTime, inviter } = merged
    const { withAudio, withVideo } = readOwnMedia(merged)
    const isSharing = merged.localStreams[StreamType.Sharing].cIsActive
    // Who was away when the others agreed is told as if the other call were new.
    const target = newCall ? this.oCalls.get(newCall.callId) : merged.merging.cTarget
    merged.merged = true
    merged.closeCall(true)
    // Whoever has asked for it may have gone back to those who had to agree: the talk goes on with all of them.
    // Whoever was also asked into the other call, and has not answered yet, talks on there.
    if (cIsActive && (target?.cIsHolded || target?.cIsIncoming)) {
      if (target.cIsIncoming) target.acceptCall(withVideo, false, true)
      else target.resumeCall(withVideo)
      if (!withAudio) void target.toggleMainLocalTrack('audio', false)
      if (isSharing) target.showMessage('content.descriptions.sharing_stopped')
    }
    if (!newCall || target) return
    const own = newCall.users.find(({ quorlId }) => quorlId === this._session.userId)
    if (own?.status === RemoteParticipantStatus.Requesting) return // declined here a moment ago
    const participants = newCall.users.filter(({ quorlId }) => quorlId !== this._session.userId)
    const { owner, requestId } = newCall
    const call = this.createCall({ id: newCall.callId, remoteOwner: owner, participants, requestId, inviter })
    if (!cIsActive) {
      call.setHoldStartTime(oHoldStartTime ?? Date.now())
      this.shared.setSelectedHeldCallId(call.id)
    }
    call.setLocalAcceptTime(oLocalAcceptTime ?? Date.now())
    if (!cIsActive) return
    // Another permission would have to be asked for: whoever shows something has to begin anew.
    if (isSharing) call.showMessage('content.descriptions.sharing_stopped')
    if (withAudio) void call.toggleMainLocalTrack('audio', true)
    if (withVideo) void call.toggleMainLocalTrack('video', true)
  }

  /** What the server knows of this user's calls, each time that the connection to it is back. */
  @bind @log('serverCalls') actualizeActiveCalls(serverCalls: readonly ServerCall[]) {
    // What is over here keeps no line busy.
    for (const call of this.cCallsList) if (!this.isListed(call, serverCalls)) call.endAllParticipants()
    for (const { callId, owner, users, requestId } of serverCalls) {
      const own = users.find(({ quorlId }) => quorlId === this._session.userId)
      const call = this.oCalls.get(callId)
      if (!own) continue
      if (call) {
        call.confirmOwnStatus(own.status)
        call.actualizeParticipants(
          users.filter(user => user !== own),
          owner,
        )
        call.merging.repeatRequest()
      } else if (own.status === RemoteParticipantStatus.Requesting)
        this.handleMessageRequestIn({ callId, owner, requestId, participants: users }, true)
      else {
        const payload = { channel: this._session.userId, callId }
        this._session.emitSocketMessage({ type: CallSocketMessage.EndOut, payload }, loseNothing)
      }
    }
  }

  /** Whoever was away for too long and is invited anew has not accepted that. */
  private isListed({ id, requestId }: CallStore, serverCalls: readonly ServerCall[]) {
    const listed = serverCalls.find(({ callId }) => callId === id)
    const own = listed?.users.find(({ quorlId }) => quorlId === this._session.userId)
    return own && (own.status !== RemoteParticipantStatus.Requesting || listed?.requestId === requestId)
  }

  @bind @log() removeCallFromCalls(callId: string) {
    const call = this.oCalls.get(callId)
    if (!call) return
    if (call.localDeclined || (call.caller && call.isEndedHere)) this.declinedRequests.add(call.requestId)
    const prepared = this.oPreparingCall
    if (prepared && !prepared.out && prepared.inCallId === callId) this.cancelPreparedCall() // nobody is there any more
    this.setCalls(new Map([...this.oCalls].filter(([id]) => id !== callId)))
    const { oDisabledCallFeedback } = this._session.userSettingsStore
    const duration = call.oLocalAcceptTime === null ? 0 : Date.now() - call.oLocalAcceptTime
    const isLong = duration >= CALL_FEEDBACK_MIN_DURATION_MS
    const isWorthAsking = isLong && !call.merged && hasCompany(call.historyData, this._session.userId)
    if (isWorthAsking && !oDisabledCallFeedback) this.openCallFeedback(call)
  }

  @bind @log() openCallFeedback({ oLocalAcceptTime }: CallStore) {
    const { cFormattedUserData } = this._session
    if (!cFormattedUserData || oLocalAcceptTime === null) return
    const feedback = describeCall(this._session, cFormattedUserData.accountType, oLocalAcceptTime)
    this.setCallsFeedbacks([...this.oCallsFeedbacks, feedback])
  }

  /** Answers the oldest request; without data it is let go. */
  @bind @log() async resolveFeedback(data?: { comment: string; score: FeedbackScore }): Promise<void> {
    const [feedback] = this.oCallsFeedbacks
    const close = () => this.setCallsFeedbacks(this.oCallsFeedbacks.filter(other => other !== feedback))
    if (!feedback || !data) return close()
    if (feedback === this.oSentFeedback) return
    this.setSentFeedback(feedback)
    const form = { feedback: { ...feedback, ...data }, device_id: this._session.devicesStore?.cCurrentDevice?.deviceId }
    const result = await RestApi.sendFeedbackForm(form, this._session.cPrivateRestData)
    if (this.oSentFeedback === feedback) this.setSentFeedback(null)
    // What has broken the call may keep this back, too: nothing typed is lost by that.
    if (result.success) close()
    else if (this.oCallsFeedbacks.includes(feedback)) reportFailure(result)
  }

  @bind override destroy() {
    super.destroy()
    for (const call of this.cCallsList) call.closeCall()
  }

  @bind setCallInCalls(call: CallStore) {
    this.setCalls(new Map(this.oCalls).set(call.id, call))
  }
  @actionBound private setCalls(value: ReadonlyMap<string, CallStore>) {
    this.oCalls = value
  }
  @actionBound setCallsFeedbacks(value: readonly CallFeedback[]) {
    this.oCallsFeedbacks = value
  }
  @actionBound private setSentFeedback(value: CallFeedback | null) {
    this.oSentFeedback = value
  }
  @actionBound @log('value') setShowCallerBoardModal(value: boolean) {
    this.oShowCallerBoardModal = value
  }
  @actionBound @log('value') setPreparingCall(value: PreparingCall | null) {
    this.oPreparingCall = value
  }
  @actionBound @log('value') setMakingCall(value: boolean) {
    this.oMakingCall = value
  }
}
