import { actionBound, computed, observableRef, reaction, when } from 'mobx'
import { makeOrder, type Orders } from 'src/api/signals'
import { loseNothing } from 'src/api/socket-api'
import { ConnectionSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { getConnectionType } from 'src/core/webrtc/connection-type'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { buildQmailIceConfig } from 'src/core/webrtc/ice-config'
import { Pace } from 'src/core/concurrency/pace'
import type { ConnectionType } from 'src/core/records/record-enums'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import type { Bytes, Link, LinkOwner } from './link'
import { judgeDescription, readFingerprint } from './negotiation'
import { DATA_CHANNEL_SLICE_SIZE, type PeerMessage } from './peer-messages'
import { getTransceiverId } from './transceiver-id'

const DATA_CHANNEL_LABEL = 'channel'
const DATA_CHANNEL_MAX_BUFFERED = 262_144 - DATA_CHANNEL_SLICE_SIZE
const DATA_CHANNEL_LOW_THRESHOLD = DATA_CHANNEL_MAX_BUFFERED / 2
/** How long a link waits for the relay's credentials when none are held; without them only direct ways are found. */
const CREDENTIALS_WAIT_MS = 2000

/**
 * Connections that others ask for. Browsers open a few hundred, count closed ones for minutes, and then nobody gets one:
 * whoever asks for ever more waits, and has one for the last time that they asked.
 */
const OFFERED = new Pace(10, 2000)

/** In bytes of UTF-8, of which a character takes three at most. */
const isLonger = (text: string, limit: number) =>
  text.length * 3 > limit && new TextEncoder().encode(text).length > limit

/** What a connection needs of the session that it serves. */
export type ConnectionSession = Pick<SessionStore, 'userId' | 'emitSocketMessage' | 'actualizeTurnCredentials'> & {
  _root: Parameters<typeof getServerTime>[0]['_root']
  userSettingsStore: Pick<SessionStore['userSettingsStore'], 'oTurnCredentials'>
}

/** For the debug views. */
export type ConnectionState = Readonly<{
  connectionState: string
  dataChannelState: string | null
  localDescription: boolean
  remoteDescription: boolean
  localCandidates: readonly RTCIceCandidate[]
  remoteCandidates: readonly RTCIceCandidateInit[]
}>

/** A data channel to one device of one user, negotiated through the signalling server. */
export class Connection extends BaseStore implements Link {
  /** The two ends always differ in this: the one on which it holds gives the channel, and its offer stands. */
  readonly participantIsPolite: boolean
  peerConnection: RTCPeerConnection | null = null
  dataChannel: RTCDataChannel | null = null
  private knownConnectionType: ConnectionType | null = null
  readonly messagesQueue: (string | Bytes)[] = []
  /** Gathered before the other side could know what they belong to; null from then on. */
  localCandidatesCache: RTCIceCandidate[] | null = []
  /** Came before the description that they belong to. */
  private readonly earlyCandidates: RTCIceCandidateInit[] = []
  private awaitsAnswer: boolean
  private peerFingerprint: string | null = null
  /** Negotiation is a sequence: each step waits for the one before. */
  private steps: Promise<void> = Promise.resolve()

  @observableRef accessor oState: ConnectionState = {
    connectionState: 'new',
    dataChannelState: null,
    localDescription: false,
    remoteDescription: false,
    localCandidates: [],
    remoteCandidates: [],
  }

  constructor(
    readonly _owner: LinkOwner,
    readonly _session: ConnectionSession,
    start: boolean,
  ) {
    super('Connection')
    this.participantIsPolite = getTransceiverId(Environment.deviceId, _session.userId) > _owner.id
    this.awaitsAnswer = start
    this.setupReactions(reaction(() => this.cConnected, this.noteConnectionType))
    if (!start) void this.proceed(this.awaitTurn)
    void this.proceed(this.open)
    if (start) void this.proceed(this.start)
  }

  @computed get cConnected(): boolean {
    return this.oState.connectionState === 'connected' && this.oState.dataChannelState === 'open'
  }

  get lastConnectionType(): ConnectionType | null {
    return this.noteConnectionType()
  }

  /** Again and again: at first a browser may not know the address behind which it found the other side. */
  @bind private noteConnectionType() {
    const type = this.peerConnection && getConnectionType(this.peerConnection)
    this.knownConnectionType = type ?? this.knownConnectionType
    return this.knownConnectionType
  }

  /** A step that fails is no end: the transceiver's time-out is. */
  private proceed(step: () => void | Promise<void>): Promise<void> {
    this.steps = this.steps.then(() => (this.destroyed ? undefined : step())).catch(() => undefined)
    return this.steps
  }

  @bind private async awaitTurn(): Promise<void> {
    const wait = OFFERED.take(this._owner.userId)
    if (!wait) return
    await new Promise(resolve => setTimeout(resolve, wait))
    if (!this.destroyed) await this.awaitTurn()
  }

  @bind private async open() {
    const { userSettingsStore } = this._session
    this._session.actualizeTurnCredentials()
    const areHeld = () => (userSettingsStore.oTurnCredentials?.expireAt ?? 0) > getServerTime(this._session)
    if (!areHeld()) await when(areHeld, { timeout: CREDENTIALS_WAIT_MS }).catch(() => undefined)
    if (!this.destroyed) this.createPeerConnection()
  }

  private createPeerConnection() {
    const { userId, userSettingsStore } = this._session
    const { username, password } = userSettingsStore.oTurnCredentials ?? {}
    const connection = new RTCPeerConnection(buildQmailIceConfig(userId, this._owner.userId, username, password))
    this.peerConnection = connection
    connection.onconnectionstatechange = () => this.updateState({ connectionState: connection.connectionState })
    connection.onicecandidate = ({ candidate }) => candidate && this.handleLocalCandidate(candidate)
    // Both sides make a channel, so that either one's offer has room for it; one of the two is used.
    const channel = connection.createDataChannel(DATA_CHANNEL_LABEL)
    if (this.participantIsPolite) this.setupDataChannel(channel)
    else connection.ondatachannel = event => this.dataChannel ?? this.setupDataChannel(event.channel)
  }

  private setupDataChannel(channel: RTCDataChannel) {
    const updateState = () => this.updateState({ dataChannelState: channel.readyState })
    this.dataChannel = channel
    channel.binaryType = 'arraybuffer'
    channel.bufferedAmountLowThreshold = DATA_CHANNEL_LOW_THRESHOLD
    channel.onmessage = ({ data }) => this._owner.onConnectionMessage(data)
    channel.onbufferedamountlow = () => {
      this._owner.startIdleTimer()
      this.flush()
    }
    channel.onopen = updateState
    channel.onclosing = updateState
    channel.onclose = updateState
    updateState()
  }

  /** Makes and sends the offer, unless one of the other side came first. */
  @bind @log() async start() {
    if (!this.awaitsAnswer) return
    this.updateState({ localCandidates: [], remoteCandidates: [] })
    await this.describeItself()
  }

  private async describeItself() {
    await this.peerConnection!.setLocalDescription()
    this.updateState({ localDescription: true })
    this.sendLocalDescription()
  }

  @bind private sendLocalDescription() {
    const description = this.peerConnection?.localDescription
    if (description) this.signal(ConnectionSocketMessage.DescOut, { description })
  }

  private signal<T extends ConnectionSocketMessage & keyof Orders>(
    type: T,
    content: Omit<Orders[T], 'channel' | 'deviceId' | 'userId'>,
  ) {
    const { deviceId, userId } = this._owner
    const order = makeOrder(type, { channel: this._session.userId, deviceId, userId }, content)
    this._session.emitSocketMessage(order, loseNothing) // a link that doesn't come about is tried anew
  }

  private handleLocalCandidate(candidate: RTCIceCandidate) {
    this.updateState({ localCandidates: [...this.oState.localCandidates, candidate] })
    if (this.localCandidatesCache) this.localCandidatesCache.push(candidate)
    else this.sendLocalCandidate(candidate)
  }

  @bind private sendLocalCandidate(candidate: RTCIceCandidate) {
    this.signal(ConnectionSocketMessage.IceOut, { candidate: candidate.toJSON() })
  }

  isForsaken(offer: RTCSessionDescriptionInit): boolean {
    if (offer.type !== 'offer' || this.awaitsAnswer || !this.peerFingerprint) return false
    return readFingerprint(offer) !== this.peerFingerprint
  }

  /** Judged on arrival, so that what comes next is judged by it; carried out in its turn. */
  @bind @log() onRemoteDescription(description: RTCSessionDescriptionInit): Promise<void> {
    const { awaitsAnswer, participantIsPolite: prevails } = this
    const verdict = judgeDescription({ awaitsAnswer, prevails }, description)
    if (verdict === 'drop') return Promise.resolve()
    if (verdict === 'repeatOffer') return this.proceed(this.sendLocalDescription)
    this.awaitsAnswer = false
    this.peerFingerprint = readFingerprint(description)
    return this.proceed(() => this.applyDescription(description))
  }

  private async applyDescription(description: RTCSessionDescriptionInit) {
    if (description.type === 'offer' && this.peerConnection!.signalingState !== 'stable') {
      // The own offer gives way. Taken back, it would now and then leave Chromium without any candidate.
      this.closePeerConnection()
      this.localCandidatesCache = []
      this.updateState({ localCandidates: [] })
      this.createPeerConnection()
    }
    await this.peerConnection!.setRemoteDescription(description)
    this.updateState({ remoteDescription: true })
    if (description.type === 'offer') await this.describeItself()
    const gathered = this.localCandidatesCache ?? []
    this.localCandidatesCache = null
    gathered.forEach(this.sendLocalCandidate)
    for (const candidate of this.earlyCandidates.splice(0)) await this.addCandidate(candidate)
  }

  @bind onRemoteCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    return this.proceed(async () => {
      this.updateState({ remoteCandidates: [...this.oState.remoteCandidates, candidate] })
      if (this.peerConnection?.remoteDescription) await this.addCandidate(candidate)
      else this.earlyCandidates.push(candidate)
    })
  }

  /** One that is of no use here must not keep the others out. */
  private async addCandidate(candidate: RTCIceCandidateInit) {
    await this.peerConnection?.addIceCandidate(candidate).catch(() => undefined)
  }

  /** Throws when no channel could carry the message, now or later. */
  @bind sendMessage(message: PeerMessage | null, binary?: Bytes) {
    const frame = message ? JSON.stringify(message) : binary
    if (!this.cConnected || !frame) return
    if (typeof frame === 'string' && isLonger(frame, this.peerConnection?.sctp?.maxMessageSize || Infinity))
      throw new RangeError(`${message!.type} is too large`)
    this.messagesQueue.push(frame)
    this.flush()
  }

  @bind flush() {
    const channel = this.dataChannel
    while (channel && this.cConnected && this.messagesQueue.length) {
      if (channel.bufferedAmount > DATA_CHANNEL_MAX_BUFFERED) return
      try {
        const frame = this.messagesQueue.shift()!
        channel.send(frame as string)
        this._owner.startIdleTimer(frame)
      } catch (error) {
        console.error('A frame could not be sent', error) // what waits behind it may pass
      }
    }
  }

  private closePeerConnection() {
    const { peerConnection, dataChannel } = this
    if (dataChannel) {
      for (const event of ['onmessage', 'onbufferedamountlow', 'onopen', 'onclosing', 'onclose'] as const)
        dataChannel[event] = null
      dataChannel.close()
    }
    if (peerConnection) {
      for (const event of ['onconnectionstatechange', 'onicecandidate', 'ondatachannel'] as const)
        peerConnection[event] = null
      peerConnection.close()
    }
    this.dataChannel = null
  }

  @bind override destroy() {
    if (this.destroyed) return
    super.destroy()
    this.noteConnectionType()
    this.closePeerConnection()
    this.messagesQueue.length = 0
  }

  @actionBound @log('changes') updateState(changes: Partial<ConnectionState>) {
    this.oState = { ...this.oState, ...changes }
  }
}
