/** Stand-ins for what a browser has for links between devices: two of them join once each has taken the other's word. */

import { Processor } from './test-processor'

/**
 * Each connection enters here when it is created and leaves when it closes. The key is the id that
 * its session descriptions carry, so one end finds the other without any network.
 */
const connections = new Map<string, TestPeerConnection>()

export class TestTrack extends EventTarget {
  readonly id = crypto.randomUUID()
  readyState = 'live'
  contentHint = ''
  constructor(readonly kind: string) {
    super()
  }
  getSettings = () => ({ width: 1280, height: 720 })
  stop() {
    this.readyState = 'ended'
  }
}

class TestChannel {
  readyState = 'connecting'
  other: TestChannel | null = null
  onopen: (() => void) | null = null
  onclose: (() => void) | null = null
  onmessage: ((event: { data: string }) => void) | null = null

  constructor(private readonly onItsDevice: ReturnType<typeof Processor.bind>) {}

  setState(state: string) {
    // Both ends may close the same channel, and a repeated state is dropped so that onclose runs
    // once.
    if (this.readyState === state) return
    this.readyState = state
    this.onItsDevice(() => (state === 'open' ? this.onopen?.() : this.onclose?.()))
  }
  /** Arrives also where the channel is closed right after it. */
  send(data: string) {
    // Taken now and not in the microtask, because close() sets the field to null at once. Before
    // the ends are joined there is no other, and the data is dropped.
    const { other } = this
    queueMicrotask(() => other?.onItsDevice(() => other.onmessage?.({ data })))
  }
  close() {
    this.setState('closed')
    const { other } = this
    this.other = null
    // A timer runs after the microtasks of send(), so what was sent last arrives before the other
    // end closes.
    setTimeout(() => other?.setState('closed'), 1)
  }
}

const readId = (sdp = '') => /fingerprint:(\S+)/.exec(sdp)?.[1] ?? ''

/** What a browser answers, later than it was asked. */
type Promised = <T>(create: () => T) => Promise<T>

function createTransceiver(kind: string, mid: string, promise: Promised) {
  const parameters = { encodings: [{}] }
  const sender = {
    track: null as TestTrack | null,
    // The caller gets a copy: a changed encoding counts only once it has gone through
    // setParameters.
    getParameters: () => structuredClone(parameters),
    setParameters: async (changed: typeof parameters) => void Object.assign(parameters, changed),
    replaceTrack: (track: TestTrack | null) => promise(() => void (sender.track = track)),
  }
  return { mid, direction: 'recvonly', sender, receiver: { track: new TestTrack(kind) } }
}

export class TestPeerConnection {
  static readonly all = connections
  readonly processor = Processor.current
  /**
   * Bound while the constructor runs, so handlers run on the device that created the connection,
   * even when the other end causes the event.
   */
  private readonly onItsDevice = Processor.bind()
  readonly id = crypto.randomUUID()
  connectionState = 'new'
  iceConnectionState = 'new'
  iceGatheringState = 'new'
  signalingState = 'stable'
  localDescription: RTCSessionDescriptionInit | null = null
  remoteDescription: RTCSessionDescriptionInit | null = null
  readonly candidates: RTCIceCandidateInit[] = []
  private readonly transceivers: ReturnType<typeof createTransceiver>[] = []
  private channel: TestChannel | null = null
  onconnectionstatechange: (() => void) | null = null
  onsignalingstatechange: (() => void) | null = null
  ondatachannel: ((event: { channel: TestChannel }) => void) | null = null
  onicecandidate: ((event: { candidate: unknown }) => void) | null = null

  constructor() {
    connections.set(this.id, this)
  }

  /** What is under way when the connection closes, no browser ever settles. */
  private readonly promise: Promised = async create => {
    // Closed beforehand, the call rejects; closed during the wait, it stays pending and the code
    // awaiting it never goes on. As create runs after the wait, what it throws is a rejection too.
    if (this.connectionState === 'closed') throw new Error('InvalidState')
    await new Promise(resolve => setTimeout(resolve, 1))
    return this.connectionState === 'closed' ? new Promise<never>(() => undefined) : create()
  }

  private describe = (type: RTCSdpType) => this.promise(() => ({ type, sdp: `a=fingerprint:${this.id}\n` }))
  createOffer = () => this.describe('offer')
  createAnswer = () => this.describe('answer')

  addTransceiver(kind: string) {
    // The mid is the count before the push, so four calls give "0" to "3" in that order.
    this.transceivers.push(createTransceiver(kind, String(this.transceivers.length), this.promise))
    return this.transceivers.at(-1)
  }
  getTransceivers = () => this.transceivers
  getStats = () => this.promise(() => new Map())
  setConfiguration() {}
  restartIce() {}

  createDataChannel() {
    // Only a connection that has made a channel itself can start a link; join() tells the two
    // roles apart by this field.
    return (this.channel = new TestChannel(this.onItsDevice))
  }

  setLocalDescription = (description: RTCSessionDescriptionInit) =>
    this.promise(() => {
      this.localDescription = description
      this.setSignaling(description.type === 'offer' ? 'have-local-offer' : 'stable')
      // The candidate follows in a later task, when code awaiting this call has already gone on.
      setTimeout(() =>
        this.onicecandidate?.({ candidate: { candidate: `of ${this.id}`, sdpMid: '0', sdpMLineIndex: 0 } }),
      )
      this.join()
    })

  setRemoteDescription = (description: RTCSessionDescriptionInit) =>
    this.promise(() => {
      if (description.type === 'answer' && this.signalingState !== 'have-local-offer') throw new Error('InvalidState')
      this.remoteDescription = description
      // The order gives the mids of STREAM_IDS: main audio "0" and video "1", sharing "2" and "3".
      // A later offer finds them there and adds none.
      if (description.type === 'offer' && !this.transceivers.length)
        for (const kind of ['audio', 'video', 'audio', 'video']) this.addTransceiver(kind)
      this.setSignaling(description.type === 'offer' ? 'have-remote-offer' : 'stable')
      this.join()
    })

  addIceCandidate = (candidate: RTCIceCandidateInit) =>
    this.promise(() => {
      // Candidates that come before the remote description are refused, so the caller has to keep
      // them until it is set.
      if (!this.remoteDescription) throw new Error('InvalidState')
      this.candidates.push(candidate)
      this.join()
    })

  private get peer() {
    return connections.get(readId(this.remoteDescription?.sdp))
  }

  /** Each has to know a way to the other. */
  private join() {
    const { peer } = this
    // Each remote description must name the other end, and offer and answer must be complete on
    // both. Every step that can fulfil the last condition calls join(), so it doesn't matter which
    // end finishes last.
    const areDescribed = peer?.peer === this && peer.signalingState === 'stable' && this.signalingState === 'stable'
    if (!peer || !areDescribed || !this.candidates.length || !peer.candidates.length) return
    const [from, to] = this.channel ? [this, peer] : [peer, this]
    // A late candidate or a new negotiation also gets here, and must not replace the channel of a
    // link that stands.
    if (from.connectionState === 'connected' || !from.channel) return
    to.channel = new TestChannel(to.onItsDevice)
    ;[from.channel.other, to.channel.other] = [to.channel, from.channel]
    for (const end of [from, to]) end.setState('connected')
    const { channel } = to
    // Announced before it opens, so that the receiver can set onopen in time. A sleeping device
    // keeps both steps in this order.
    to.onItsDevice(() => to.ondatachannel?.({ channel }))
    for (const end of [from, to]) end.channel!.setState('open')
  }

  private setSignaling(state: string) {
    this.signalingState = state
    this.onsignalingstatechange?.()
  }

  /** The device is out of reach for all others. */
  static breakLinksOf(processor: Processor) {
    // Goes through a copy, since the handlers may open or close connections meanwhile.
    for (const link of [...connections.values()]) {
      if (link.processor !== processor) continue
      // The check for "connected" keeps a link with both ends on this device from being reported
      // twice.
      for (const end of [link.peer, link]) if (end?.connectionState === 'connected') end.setState('disconnected')
    }
  }

  /** What the browser notices: a broken way is "disconnected". */
  setState(state: string) {
    this.connectionState = state
    // The state changes at once, but the handler waits while the device sleeps. After "connected"
    // and "disconnected" in one sleep it runs twice and reads "disconnected" both times.
    this.onItsDevice(() => this.onconnectionstatechange?.())
  }

  close() {
    // Set without the handler, as in browsers, where close() fires no such event. The other end
    // notices only that its channel closes.
    this.connectionState = 'closed'
    this.channel?.close()
    connections.delete(this.id)
  }
}
