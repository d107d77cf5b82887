import { actionBound, compareShallow, computed, observable, reaction } from 'mobx'
import { pickReconnectionPeriod } from 'src/api/socket-api'
import { BaseStore } from 'src/core/base/base-store'
import { CallStatus, StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { PanelId } from 'src/core/base/panel-id'
import { PushNotifications } from 'src/core/plugins/push-notifications'
import { HELD_SOUND_BY_LANGUAGE, SoundName } from '../media/sounds'
import type { RootStore } from '../root-store'
import type { CallFeedback, CallsManager } from './calls-manager'
import type { CallStore } from './call-store'

/** Who waits because the others hold the call, and what they hear meanwhile. */
type Waiting = { call: CallStore | null; music: SoundName | undefined }

/** There is one microphone, one loudspeaker and one screen for the calls of all who are signed in. */
export class SessionsCallsStore extends BaseStore {
  /** A call is being made or accepted; another one has to wait for the next press. */
  @observable accessor oProcessingCall = false
  @observable accessor oSelectedHeldCallId: string | null = null
  @observable accessor oSelectedIncomingCallId: string | null = null
  private reconnecting: ReturnType<typeof setInterval> | undefined

  constructor(readonly _root: RootStore) {
    super('SessionsCalls')
    this.setupReactions(
      reaction(() => this.cHasIncomingCall && this.cCanPlayRing, this.playRing),
      reaction(() => this.cHasOutgoingRequestingCall, this.playDialTone),
      reaction(() => ({ call: this.cWaitingCall, music: this.cHeldSound }), this.playHeldSound, {
        equals: compareShallow,
      }),
      reaction(() => this.cActiveCall, this.showActiveCall),
      reaction(() => this.cHeldCalls, this.selectHeldCall, { equals: compareShallow }),
      reaction(() => this.cIncomingCalls, this.showIncomingCalls, { equals: compareShallow }),
      reaction(() => this.cCalls.length > 0 && !_root.socketApi.oIsConnected, this.hurryBack),
    )
    // Who closes the window has hung up: nobody should wait for a connection that won't come back.
    window.addEventListener('pagehide', this.endAll)
    if (!Environment.isIosApp) return
    PushNotifications.addListener('callNotificationDestroyed', () =>
      this.playRing(this.cHasIncomingCall && this.cCanPlayRing),
    ).catch(() => undefined)
  }

  @bind private endAll() {
    for (const call of this.cCalls) if (!call.cIsIncoming) call.closeCall()
  }

  /** Who is away for a minute is out of the call: others may wait for longer and longer between their attempts. */
  @bind private hurryBack(isWanted: boolean) {
    clearInterval(this.reconnecting)
    this.reconnecting = isWanted ? setInterval(this._root.socketApi.connect, pickReconnectionPeriod(0)) : undefined
  }

  private get active() {
    return this._root.sessionsStore.cActiveSession
  }
  private get sessions() {
    return [...this._root.sessionsStore.oSessions.values()]
  }

  @computed get cCalls(): readonly CallStore[] {
    return this.sessions.flatMap(({ callManagerStore }) => callManagerStore.cCallsList)
  }
  @computed get cActiveCall(): CallStore | null {
    return this.cCalls.find(({ cIsActive }) => cIsActive) ?? null
  }
  /** Others see what this screen shows, notices of the system included. */
  @computed get cIsScreenShown(): boolean {
    return this.cCalls.some(({ localStreams }) => localStreams[StreamType.Sharing].cIsActive)
  }
  @computed get cHeldCalls(): readonly CallStore[] {
    return this.cCalls.filter(({ cStatus }) => cStatus === CallStatus.LocalHolding)
  }
  @computed get cIncomingCalls(): readonly CallStore[] {
    return this.cCalls.filter(({ cIsIncoming, oIsOverdue }) => cIsIncoming && !oIsOverdue)
  }
  @computed get cHasIncomingCall(): boolean {
    return this.cIncomingCalls.length > 0
  }
  @computed get cCanPlayRing(): boolean {
    return !this.cActiveCall || Boolean(this.active?.userSettingsStore.oRingDuringActiveCall)
  }
  @computed get cHasOutgoingRequestingCall(): boolean {
    return Boolean(this.cActiveCall?.cIsCalling)
  }
  /** The others hold it. */
  @computed private get cWaitingCall(): CallStore | null {
    return this.cActiveCall?.cStatus === CallStatus.RemoteHolding ? this.cActiveCall : null
  }
  @computed private get cHeldSound(): SoundName | undefined {
    const call = this.cWaitingCall
    const isWanted = call && !call.oMuteHoldSound && call._session.panelsStore.oVisiblePanels.has(PanelId.ActiveCall)
    return isWanted && this.active
      ? HELD_SOUND_BY_LANGUAGE[this.active.userSettingsStore.oInterfaceLanguage]
      : undefined
  }
  /** Whose call waits until somebody has looked at the devices. */
  @computed get cPreparing(): CallsManager | null {
    return this.sessions.find(session => session.callManagerStore.oPreparingCall)?.callManagerStore ?? null
  }
  @computed get cCallFeedback(): { dispatcherStore: CallsManager; feedback: CallFeedback } | null {
    const dispatcherStore = this.sessions.find(
      ({ callManagerStore }) => callManagerStore.oCallsFeedbacks.length,
    )?.callManagerStore
    return dispatcherStore ? { dispatcherStore, feedback: dispatcherStore.oCallsFeedbacks[0] } : null
  }

  @bind private playRing(isWanted: boolean) {
    const settings = this.active?.userSettingsStore
    if (isWanted && settings) this._root.soundsStore.playSound(SoundName.Ring, settings.cMultiDeviceSoundConfig)
    else this._root.soundsStore.stopSound(SoundName.Ring)
  }

  @bind private playDialTone(isWanted: boolean) {
    const settings = this.active?.userSettingsStore
    if (isWanted && settings) this._root.soundsStore.playSound(SoundName.DialTone, settings.cSingleDeviceSoundConfig)
    else this._root.soundsStore.stopSound(SoundName.DialTone)
  }

  @bind private playHeldSound({ call, music }: Waiting, before?: Waiting) {
    const { playSound, stopSound } = this._root.soundsStore
    const outputs = this.active?.userSettingsStore.cSingleDeviceSoundConfig
    if (before?.music && before.music !== music) stopSound(before.music)
    if (!outputs) return
    if (music && music !== before?.music) playSound(music, outputs)
    // Where no music ends, something else has to say that one is heard and seen again.
    const isTakenUp = !call && before?.call && before.call === this.cActiveCall
    if (isTakenUp && !before.music) playSound(SoundName.MessageIn, outputs)
  }

  /** Whoever the window shows now: it may be somebody else's call. */
  @bind showPanel(panel: PanelId.ActiveCall | PanelId.CallerBoard) {
    for (const { panelsStore } of this.sessions) panelsStore.showPanel(panel)
  }

  @bind private showActiveCall(call: CallStore | null, before?: CallStore | null) {
    // Whoever still waits when a call is over must not be forgotten.
    if (!call && !before?.cIsHolded && this.cHeldCalls.length) this.showPanel(PanelId.CallerBoard)
    if (!call) return
    this.showPanel(PanelId.ActiveCall)
    for (const { panelsStore, userSettingsStore } of this.sessions) {
      if (userSettingsStore.oDisplayMeetingFullscreen && panelsStore.cAvailableSlots > 1)
        panelsStore.setFullscreenPanel(PanelId.ActiveCall)
    }
  }

  /** One of those that wait can always be answered at once. */
  @bind private selectHeldCall(calls: readonly CallStore[]) {
    if (!calls.some(({ id }) => id === this.oSelectedHeldCallId)) this.setSelectedHeldCallId(calls[0]?.id ?? null)
  }

  /** The board opens for each call that comes, also while an older one still rings unanswered. */
  @bind private showIncomingCalls(calls: readonly CallStore[], before: readonly CallStore[] = []) {
    if (!calls.some(({ id }) => id === this.oSelectedIncomingCallId))
      this.setSelectedIncomingCallId(calls[0]?.id ?? null)
    if (calls.length && calls.every(call => before.includes(call))) return
    for (const { panelsStore, callManagerStore } of this.sessions)
      callManagerStore.setShowCallerBoardModal(calls.length > 0 && !panelsStore.isInSight(PanelId.CallerBoard))
  }

  @actionBound @log('value') setProcessingCall(value: boolean) {
    this.oProcessingCall = value
  }
  @actionBound @log('value') setSelectedHeldCallId(value: string | null) {
    this.oSelectedHeldCallId = value
  }
  @actionBound @log('value') setSelectedIncomingCallId(value: string | null) {
    this.oSelectedIncomingCallId = value
  }
}
