import { actionBound, observable } from 'mobx'
import { vi } from 'vitest'
import { ConnectionType } from 'src/core/records/record-enums'
import type { SessionStore } from '../session/session-store'
import type { Bytes, Link, LinkOwner } from './link'
import type { PeerMessage } from './peer-messages'
import { Transceiver } from './transceiver'

/** A frame on its way. `number` counts all frames of the network, from 0. */
export type TestFrame = {
  readonly number: number
  readonly data: string | ArrayBuffer
  readonly from: TestLink
  readonly to: TestLink
}

class TestLink implements Link {
  @observable accessor cConnected = false
  lastConnectionType: ConnectionType | null = null
  other: TestLink | null = null

  constructor(
    readonly owner: LinkOwner,
    readonly session: SessionStore,
    private readonly network: TestNetwork,
  ) {}

  /** Its other end has gone without a word. */
  get isStranded(): boolean {
    return this.cConnected && !this.other
  }

  @actionBound setConnected(value: boolean) {
    this.cConnected = value
    if (value) this.lastConnectionType = ConnectionType.Host
  }

  sendMessage(message: PeerMessage | null, binary?: Bytes) {
    const data = message ? JSON.stringify(message) : binary && new Uint8Array(binary).slice().buffer
    if (!data || !this.cConnected || !this.other) return
    this.network.send(data, this, this.other)
  }

  isForsaken = () => false
  onRemoteDescription = () => Promise.resolve()
  onRemoteCandidate = () => Promise.resolve()

  /** Both ends notice, the other one later: within this one's step its own would begin in the wrong app. */
  destroy() {
    const { other } = this
    this.other = null
    this.network.forget(this)
    this.network.runAs(this.session, () => this.setConnected(false))
    if (!other) return
    other.other = null
    queueMicrotask(() => other.destroy())
  }
}

/**
 * Joins the sessions of one test process without a network. Every frame goes through `carry`, which a test replaces to
 * delay, drop, reorder or forge what it likes:
 *
 *     const network = new TestNetwork()
 *     network.join(session, 'device id')          // each side
 *     network.carry = (frame, deliver) => (frame.number === 7 ? network.cut() : deliver())
 */
export class TestNetwork {
  readonly frames: TestFrame[] = []
  private readonly sessions: { session: SessionStore; deviceId: string }[] = []
  private readonly links = new Set<TestLink>()

  constructor() {
    vi.spyOn(Transceiver, 'createLink').mockImplementation((owner, session, start) => {
      const link = new TestLink(owner, session, this)
      this.links.add(link)
      if (start) queueMicrotask(() => this.connect(link, session))
      return link
    })
  }

  /** Each side does what follows from the network's news by itself. */
  runAs: (session: SessionStore, work: () => void) => void = (_session, work) => work()

  /** Called for each frame; `deliver` hands it over, or other data in its place. Cut links deliver nothing. */
  carry: (frame: TestFrame, deliver: (data?: string | ArrayBuffer) => void) => void = (_frame, deliver) => deliver()

  /** Makes a session reachable at this device id. Its `jobsManagerStore.connectionsManager` answers. */
  join(session: SessionStore, deviceId: string) {
    this.sessions.push({ session, deviceId })
  }

  leave(session: SessionStore) {
    this.sessions.splice(0, Infinity, ...this.sessions.filter(entry => entry.session !== session))
  }

  forget(link: TestLink) {
    this.links.delete(link)
  }

  /** The links of one session break. */
  cutOff(session: SessionStore) {
    for (const link of [...this.links]) if (link.session === session) link.destroy()
  }

  /** The same, but only the other ends notice. */
  strand(session: SessionStore) {
    for (const link of [...this.links]) {
      const { other } = link
      if (link.session !== session || !other) continue
      link.other = other.other = null
      other.destroy()
    }
  }

  cutStranded(session: SessionStore) {
    for (const link of [...this.links]) if (link.session === session && link.isStranded) link.destroy()
  }

  /** Every link breaks. */
  cut() {
    const links = [...this.links]
    this.links.clear() // before: whoever loses a link may make the next one at once
    for (const link of links) link.destroy()
  }

  send(data: string | ArrayBuffer, from: TestLink, to: TestLink) {
    const frame = { number: this.frames.length, data, from, to }
    this.frames.push(frame)
    this.carry(frame, (changed = data) => {
      // Later, as on a real channel: the sender's own step ends first.
      queueMicrotask(() => {
        if (from.other !== to) return
        this.runAs(from.session, () => from.owner.startIdleTimer(data))
        this.runAs(to.session, () => to.owner.onConnectionMessage(changed))
      })
    })
  }

  private connect(link: TestLink, session: SessionStore) {
    const { deviceId, userId } = link.owner
    const from = this.sessions.find(entry => entry.session === session)
    const to = this.sessions.find(entry => entry.deviceId === deviceId && entry.session.userId === userId)
    if (!from || !to || !this.links.has(link)) return
    this.runAs(to.session, () => {
      const { connectionsManager } = to.session.jobsManagerStore
      const answer = () =>
        connectionsManager.getOrCreateTransceiver(from.deviceId, session.userId, false).connection as TestLink
      // Whoever asks anew has lost the link before.
      if (answer().isStranded) answer().destroy()
      const answering = answer()
      if (answering.other) return
      link.other = answering
      answering.other = link
      answering.setConnected(true)
    })
    if (link.other) this.runAs(session, () => link.setConnected(true))
  }
}
