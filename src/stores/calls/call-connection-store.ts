/*
 * Owns the RTCPeerConnection to one participant, together with its negotiation, its data channel
 * and the transceivers that carry the tracks. createPeerConnection closes what was there, builds a
 * new connection and begins the negotiation; closePeerConnection takes it all down and resets the
 * observed states. Events of the connection only trigger readStates, which copies the current
 * values into observables. Stats and sender settings arrive after a wait and are kept only if the
 * connection they belong to is still the current one.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { ParticipantStatus, StreamType } from 'src/core/records/call-enums'
import { ComposedStore } from 'src/core/base/composed-store'
import { getConnectionType } from 'src/core/webrtc/connection-type'
import { bind, log } from 'src/core/base/decorators'
import { buildCallIceConfig } from 'src/core/webrtc/ice-config'
import type { ConnectionType } from 'src/core/records/record-enums'
import { isLargerId } from 'src/core/accounts/user-id'
import type { SessionStore } from '../session/session-store'
import { CallChannel } from './call-channel'
import { CallNegotiation } from './call-negotiation'
import type { CallParticipantStore } from './call-participant-store'
import type { CallStore } from './call-store'
import { fixFFsdp } from './fix-sdp'
import { type CallStats, type CallTraffic, getTraffic, groupStats, withoutVideo } from './traffic'
import {
  addTransceivers,
  configureTransceivers,
  findTransceivers,
  setVideoLimit,
  type Transceivers,
} from './transceivers'
import type { VideoLimit } from './video-limits'

const CHANNEL_LABEL = 'main'
const FAILED_RETRY_MS = 5000
/** One of several ways to a server is closed: nothing to tell. */
const UNREACHED_SERVER = 701

type SendersSettings = Readonly<Record<StreamType, RTCRtpSendParameters | null>>

const NO_SETTINGS: SendersSettings = { [StreamType.Main]: null, [StreamType.Sharing]: null }

type Given = { session: SessionStore; call: CallStore; participant: CallParticipantStore }

/**
 * The link to one participant. It is never negotiated anew: tracks are put onto their places and taken off, and a link
 * that breaks is thrown away for a new one.
 */
export class CallConnectionStore extends ComposedStore<Given> {
  static readonly fixFFsdp = fixFFsdp

  /**
   * The fields are set from top to bottom after super() has run, so whatever reads _session,
   * participantStore, negotiation or channel has to stand below them.
   */
  readonly _session = this.given.session
  readonly callStore = this.given.call
  readonly participantStore = this.given.participant
  /** Of the two sides, this one makes the offers. */
  readonly participantIsPolite = isLargerId(this._session.userId, this.participantStore.userId)
  /** Another one for each peer connection. */
  pcId: string | null = null
  peerConnection: RTCPeerConnection | null = null
  transceivers: Transceivers | null = null
  prevStats: CallStats | null = null

  @observable accessor oConnectionState: RTCPeerConnectionState | null = null
  @observable accessor oSignalingState: RTCSignalingState | null = null
  @observable accessor oIceConnectionState: RTCIceConnectionState | null = null
  @observable accessor oIceGatheringState: RTCIceGatheringState | null = null
  @observable accessor oConnectionType: ConnectionType | null = null
  @observableRef accessor oStats: CallStats | null = null
  @observableRef accessor oVideoSendersSettings: SendersSettings = NO_SETTINGS

  private readonly negotiation = new CallNegotiation(this)
  readonly requestOffer = this.negotiation.requestOffer
  readonly handleMessageDescriptionIn = this.negotiation.handleMessageDescriptionIn
  readonly handleMessageIceIn = this.negotiation.handleMessageIceIn

  private readonly channel = new CallChannel(this)
  readonly sendLocalStream = this.channel.sendLocalStream
  readonly sendRemoteStreamsSizes = this.channel.sendRemoteStreamsSizes
  readonly sendHold = this.channel.sendHold
  readonly sendParticipantsProposal = this.channel.sendParticipantsProposal

  constructor(session: SessionStore, call: CallStore, participant: CallParticipantStore) {
    super(`CallConnection-${participant.userId.slice(0, 3)}`, { session, call, participant })
    // The type is looked up only when the link is connected and the data channel is open, and goes
    // back to null when either is lost.
    this.setupReactions(
      reaction(() => this.oConnectionState === 'connected' && this.oDataChannelIsOpened, this.updateConnectionType),
    )
  }

  get oDataChannelIsOpened() {
    return this.channel.oIsOpened
  }

  /**
   * The two descriptions are not observable. They are read again when one of the observed states
   * changes, as signalingState does when a first offer is set.
   */
  @computed get cPcState() {
    return {
      connectionState: this.oConnectionState,
      signalingState: this.oSignalingState,
      iceConnectionState: this.oIceConnectionState,
      iceGatheringState: this.oIceGatheringState,
      localDescription: this.peerConnection?.localDescription?.type ?? null,
      remoteDescription: this.peerConnection?.remoteDescription?.type ?? null,
    }
  }

  /**
   * prevStats is a plain field, so oStats is what triggers a new calculation. After readings A, B
   * and C this compares C with B; after A alone the previous one is null.
   */
  @computed get cTraffic(): CallTraffic {
    return getTraffic(this.oStats, this.prevStats)
  }

  private getConfig() {
    const { username, password } = this._session.userSettingsStore.oTurnCredentials ?? {}
    return buildCallIceConfig(this._session.userId, this.participantStore.userId, username, password)
  }

  @bind createPeerConnection() {
    // The connection below starts with the credentials known when getConfig runs;
    // handleTurnCredentialsChanged can put later ones onto it.
    this._session.actualizeTurnCredentials()
    this.closePeerConnection()
    const connection = new RTCPeerConnection(this.getConfig())
    this.peerConnection = connection
    this.pcId = crypto.randomUUID()
    connection.onconnectionstatechange = this.handleConnectionState
    connection.oniceconnectionstatechange = this.readStates
    connection.onsignalingstatechange = this.readStates
    connection.onicegatheringstatechange = this.readStates
    connection.onicecandidate = this.negotiation.handleLocalCandidate
    connection.onicecandidateerror = ({ errorCode, errorText, url }) => {
      if (errorCode !== UNREACHED_SERVER) console.warn(`Call connection: ${errorCode} ${errorText} ${url}`)
    }
    // Only the offering side adds transceivers and creates the data channel. The other side gets
    // both from the offer: the channel through ondatachannel, the transceivers through
    // getRemoteTransceivers.
    if (this.participantIsPolite) {
      this.transceivers = addTransceivers(connection)
      configureTransceivers(this.transceivers)
      this.channel.open(connection.createDataChannel(CHANNEL_LABEL))
    } else connection.ondatachannel = event => this.channel.open(event.channel)
    // A new connection fires no event for its initial states, so they are read by hand.
    this.readStates()
    this.negotiation.begin()
  }

  /** A link that did not come about is tried again, by the side that offers. */
  @bind private handleConnectionState() {
    this.readStates()
    const connection = this.peerConnection
    // Checked at once and again after five seconds. If connection A fails and B has replaced it by
    // then, or the link was closed, the comparison is false and the old timer changes nothing.
    const hasFailed = () => connection?.connectionState === 'failed' && connection === this.peerConnection
    if (!this.participantIsPolite || !hasFailed()) return
    setTimeout(() => {
      if (!hasFailed() || this.participantStore.cStatus !== ParticipantStatus.Negotiating) return
      this.createPeerConnection()
      void this.requestOffer()
    }, FAILED_RETRY_MS)
  }

  @bind @log() getRemoteTransceivers() {
    this.transceivers = this.peerConnection && findTransceivers(this.peerConnection)
    if (this.transceivers) configureTransceivers(this.transceivers)
  }

  @bind handleTurnCredentialsChanged() {
    // Changed servers count only for candidates gathered afterwards, hence the ICE restart in this
    // order. Without a connection there is nothing to do, as the next one reads the credentials in
    // getConfig.
    this.peerConnection?.setConfiguration(this.getConfig())
    this.peerConnection?.restartIce()
  }

  @bind async replaceTrack(type: StreamType, kind: 'audio' | 'video', enabled: boolean): Promise<void> {
    const { oAudio, oVideo } = this.callStore.localStreams[type]
    // null empties the sender, both when the kind is switched off and when it is wanted but no
    // local track exists yet.
    const track = (enabled && (kind === 'audio' ? oAudio : oVideo)?.track) || null
    const sender = this.transceivers?.[type][kind].sender
    // Before the transceivers are known nothing happens, so this has to be called again once they
    // are there. A track already in place is not set a second time.
    if (sender && sender.track !== track) await sender.replaceTrack(track)
  }

  @bind async updateVideoSenderLimit(type: StreamType, limit: VideoLimit): Promise<void> {
    const { transceivers } = this
    const settings = transceivers && (await setVideoLimit(transceivers[type].video.sender, limit))
    // The transceivers were remembered before the wait. If a new connection has come meanwhile,
    // these settings belong to an old sender and are dropped. The object is replaced as a whole
    // because only its reference is observed.
    if (settings && transceivers === this.transceivers)
      this.setVideoSendersSettings({ ...this.oVideoSendersSettings, [type]: settings })
  }

  @bind async getConnectionStats(): Promise<CallStats | null> {
    const connection = this.peerConnection
    const report = await connection?.getStats()
    // null means that there was no connection or that it was replaced while the report was
    // collected. Figures of two connections would make a meaningless difference in cTraffic.
    if (!report || connection !== this.peerConnection) return null
    const stats = groupStats(report)
    this.setStats(stats)
    return stats
  }

  @bind clearTrafficData(outbound: boolean, type: StreamType) {
    if (this.oStats) this.setStats(withoutVideo(this.oStats, outbound, type))
  }

  @bind @log('connected') updateConnectionType(connected: boolean) {
    this.setConnectionType(connected && this.peerConnection ? getConnectionType(this.peerConnection) : null)
  }

  @bind closePeerConnection() {
    const { peerConnection: connection, transceivers } = this
    if (!connection) return
    // The handlers go first, so that a late candidate or data channel of this connection is not
    // taken for one of the next.
    connection.onconnectionstatechange = connection.oniceconnectionstatechange = null
    connection.onsignalingstatechange = connection.onicegatheringstatechange = null
    connection.onicecandidate = connection.onicecandidateerror = connection.ondatachannel = null
    for (const { updateTracks } of Object.values(this.participantStore.remoteStreams)) updateTracks(null, null)
    // Emptying a sender does not stop its track, which still belongs to the local streams of the
    // call. The connection closes right after, so a rejection needs no answer.
    for (const { audio, video } of Object.values(transceivers ?? {}))
      for (const { sender } of [audio, video]) sender.replaceTrack(null).catch(() => undefined)
    this.channel.close()
    connection.close()
    // This has to come before forgetStates, whose readStates turns the four states into null only
    // when peerConnection is gone.
    this.peerConnection = this.pcId = this.transceivers = null
    this.negotiation.end()
    this.forgetStates()
  }

  /** At once: who follows the link sees it as it was, or closed. */
  @actionBound private forgetStates() {
    this.readStates()
    // channel.close has removed the handlers, so no event will reset this flag.
    this.channel.setIsOpened(false)
    this.oVideoSendersSettings = NO_SETTINGS
    this.oStats = this.prevStats = null
  }

  @actionBound private readStates() {
    const connection = this.peerConnection
    this.oConnectionState = connection?.connectionState ?? null
    this.oIceConnectionState = connection?.iceConnectionState ?? null
    this.oSignalingState = connection?.signalingState ?? null
    this.oIceGatheringState = connection?.iceGatheringState ?? null
  }

  @bind override destroy() {
    super.destroy()
    // Done here and not in closePeerConnection, because createPeerConnection runs that one too and
    // must not discard the offer on the way.
    this.negotiation.forgetEarlyOffer()
    this.closePeerConnection()
  }

  @actionBound setConnectionType(value: ConnectionType | null) {
    this.oConnectionType = value
  }
  @actionBound setStats(value: CallStats | null) {
    // The order matters: the current reading has to be moved to prevStats before it is
    // overwritten.
    this.prevStats = this.oStats
    this.oStats = value
  }
  @actionBound setVideoSendersSettings(value: SendersSettings) {
    this.oVideoSendersSettings = value
  }
}
