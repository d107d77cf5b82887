import { loseNothing } from 'src/api/socket-api'
import { CallSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base/base-store'
import { ParticipantStatus } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { readFingerprint } from '../transfer/negotiation'
import type { CallConnectionStore } from './call-connection-store'
import { fixFFsdp } from './fix-sdp'

const OFFER_RESEND_MS = 10_000

type Needs =
  | '_session'
  | 'callStore'
  | 'participantStore'
  | 'participantIsPolite'
  | 'peerConnection'
  | 'createPeerConnection'
  | 'closePeerConnection'
  | 'getRemoteTransceivers'

/**
 * How two sides agree on a link by SDP: always the same one offers, and the other answers. An offer or answer made with
 * another certificate belongs to another peer connection than the last one.
 */
export class CallNegotiation {
  readonly _id = makeTraceId('CallNegotiation')
  private localCandidates: RTCIceCandidate[] = []
  /** Came before the description that they belong to. */
  private earlyCandidates: RTCIceCandidateInit[] = []
  /** Came before this side was ready for a new link. */
  private earlyOffer: RTCSessionDescriptionInit | null = null
  /** The certificate of the offer that the present peer connection has taken. */
  private takenOffer: string | null = null
  private offerTimer: ReturnType<typeof setInterval> | undefined
  /**
   * Descriptions and candidates of one link are carried out one after the other, as they came. The next link has a
   * queue of its own: what is under way when a peer connection closes, no browser ever settles.
   */
  private steps: Promise<void> = Promise.resolve()

  constructor(private readonly link: Pick<CallConnectionStore, Needs>) {}

  /** There is a new peer connection. */
  begin() {
    const offer = this.earlyOffer
    this.earlyOffer = null
    if (offer) void this.answer(offer)
  }

  /** The peer connection is closed. */
  end() {
    clearInterval(this.offerTimer)
    this.steps = Promise.resolve()
    this.takenOffer = null
    this.localCandidates = []
    if (!this.earlyOffer) this.earlyCandidates = []
  }

  /** An offer for a link that nobody waits for any more must not be answered later. */
  forgetEarlyOffer() {
    this.earlyOffer = null
  }

  /** A step that fails keeps no later one from its turn, and none goes on for a peer connection that is closed. */
  private proceed(step: (connection: RTCPeerConnection, isCurrent: () => boolean) => Promise<void>): Promise<void> {
    const connection = this.link.peerConnection
    const isCurrent = () => connection === this.link.peerConnection
    this.steps = this.steps
      .then(() => (connection && isCurrent() ? step(connection, isCurrent) : undefined))
      .catch(error => console.warn('Call connection:', error))
    return this.steps
  }

  @bind requestOffer(): Promise<void> {
    clearInterval(this.offerTimer)
    return this.proceed(async (connection, isCurrent) => {
      const { type, sdp } = await connection.createOffer()
      if (!isCurrent()) return
      await connection.setLocalDescription({ type, sdp: Environment.isFirefox && sdp ? fixFFsdp(sdp) : sdp })
      if (!isCurrent()) return
      this.sendLocalDescription()
      this.offerTimer = setInterval(this.repeatOffer, OFFER_RESEND_MS)
    })
  }

  /** The other side may not have been there yet. */
  @bind private repeatOffer() {
    this.sendLocalDescription()
    this.localCandidates.forEach(this.sendLocalCandidate)
  }

  /** An offer is repeated until it is answered, and so is the answer. */
  @bind @log() private sendLocalDescription() {
    const { callStore, participantStore, peerConnection } = this.link
    if (!peerConnection?.localDescription) return
    const { type, sdp } = peerConnection.localDescription
    const fields = { participantId: participantStore.userId, description: { type, sdp } }
    callStore.send(CallSocketMessage.DescriptionOut, fields, loseNothing)
  }

  @bind handleLocalCandidate({ candidate }: { candidate: RTCIceCandidate | null }) {
    if (!candidate?.candidate) return
    this.localCandidates.push(candidate)
    this.sendLocalCandidate(candidate)
  }

  @bind @log('candidate') private sendLocalCandidate({ candidate, sdpMid, sdpMLineIndex }: RTCIceCandidate) {
    const { callStore, participantStore } = this.link
    const fields = { participantId: participantStore.userId, candidate: { candidate, sdpMid, sdpMLineIndex } }
    callStore.send(CallSocketMessage.IceOut, fields, loseNothing)
  }

  @bind @log('payload') handleMessageDescriptionIn({
    description,
  }: {
    description: RTCSessionDescriptionInit
  }): Promise<void> {
    const { participantIsPolite } = this.link
    if (description.type === 'answer' && participantIsPolite) return this.takeAnswer(description)
    if (description.type === 'offer' && !participantIsPolite) return this.takeOffer(description)
    return Promise.resolve()
  }

  private takeOffer(offer: RTCSessionDescriptionInit): Promise<void> {
    const { link, takenOffer } = this
    const { cStatus } = link.participantStore
    const isNew = readFingerprint(offer) !== takenOffer
    if (cStatus === ParticipantStatus.Negotiating) {
      if (!isNew) return this.proceed(async () => this.sendLocalDescription()) // the answer was lost
      if (link.peerConnection && !takenOffer) return this.answer(offer)
      this.keep(offer)
      link.createPeerConnection()
    } else if (cStatus === ParticipantStatus.Reconnecting) this.keep(offer)
    else if (cStatus === ParticipantStatus.Speaking && isNew) {
      // The other side has given this link up, and noticed that it is broken before this side did.
      this.keep(offer)
      link.closePeerConnection()
    }
    return this.steps
  }

  private keep(offer: RTCSessionDescriptionInit) {
    this.earlyOffer = offer
    this.earlyCandidates = []
  }

  private answer(offer: RTCSessionDescriptionInit): Promise<void> {
    this.takenOffer = readFingerprint(offer)
    return this.proceed(async (connection, isCurrent) => {
      await connection.setRemoteDescription(offer)
      if (isCurrent()) await this.addEarlyCandidates(connection)
      if (!isCurrent()) return
      this.link.getRemoteTransceivers()
      const answer = await connection.createAnswer()
      if (isCurrent()) await connection.setLocalDescription(answer)
      if (isCurrent()) this.sendLocalDescription()
    })
  }

  private takeAnswer(answer: RTCSessionDescriptionInit): Promise<void> {
    return this.proceed(async (connection, isCurrent) => {
      if (this.link.participantStore.cStatus !== ParticipantStatus.Negotiating) return
      const taken = connection.remoteDescription
      if (connection.signalingState === 'have-local-offer') {
        clearInterval(this.offerTimer)
        await connection.setRemoteDescription(answer)
        if (isCurrent()) await this.addEarlyCandidates(connection)
      } else if (taken && readFingerprint(taken) !== readFingerprint(answer)) {
        // The first answer was meant for an earlier offer: at the other end of this link there is nobody.
        this.link.createPeerConnection()
        void this.requestOffer()
      }
    })
  }

  private async addEarlyCandidates(connection: RTCPeerConnection) {
    for (const candidate of this.earlyCandidates.splice(0)) await this.addCandidate(connection, candidate)
  }

  /** One that is of no use here must not keep the others out. */
  private async addCandidate(connection: RTCPeerConnection, candidate: RTCIceCandidateInit) {
    await connection.addIceCandidate(candidate).catch(() => undefined)
  }

  @bind @log('payload') handleMessageIceIn({ candidate }: { candidate: RTCIceCandidateInit }): Promise<void> {
    if (!this.link.peerConnection) {
      if (this.earlyOffer) this.earlyCandidates.push(candidate)
      return Promise.resolve()
    }
    return this.proceed(async connection => {
      if (connection.remoteDescription) await this.addCandidate(connection, candidate)
      else this.earlyCandidates.push(candidate)
    })
  }
}
