/*
 * Drives Connection and ConnectionsManager against a fake peer connection, with fake timers
 * standing in for real waiting. Each test builds its session through start, advances the clock so
 * that the code under test creates its peer connections, then reads FakePeerConnection.made and
 * the channel's sent list. Those peers change state only when a test calls connect or drains the
 * buffer by hand. The static made list is shared by the tests, so it is emptied before each one.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TurnCredentials } from 'src/api/socket-messages'
import type { SessionStore } from '../session/session-store'
import { Connection, type ConnectionSession } from './connection'
import { ConnectionsManager } from './connections-manager'
import { PeerMessageType } from './peer-messages'
import { getTransceiverId } from './transceiver-id'

const [ANNA, BEN] = ['2'.repeat(16), '1'.repeat(16)]

/** As much of a browser's peer connection as one end needs that offers and gives the channel. */
class FakePeerConnection {
  static made: FakePeerConnection[] = []
  connectionState = 'new'
  signalingState = 'stable'
  readonly sctp = { maxMessageSize: 262_144, transport: { iceTransport: {} } }
  localDescription: object | null = null
  onconnectionstatechange = () => {}
  readonly channel = {
    readyState: 'connecting',
    bufferedAmount: 0,
    sent: [] as (string | ArrayBuffer)[],
    onopen: () => {},
    onbufferedamountlow: () => {},
    send(frame: string | ArrayBuffer) {
      this.sent.push(frame)
      // Nothing drains this by itself. It grows until a test sets it to 0 and calls
      // onbufferedamountlow, which makes backpressure fully controllable. Strings count by length,
      // not by encoded bytes.
      this.bufferedAmount += typeof frame === 'string' ? frame.length : frame.byteLength
    },
    close() {},
  }

  constructor(readonly configuration: RTCConfiguration) {
    FakePeerConnection.made.push(this)
  }
  createDataChannel = () => this.channel
  setLocalDescription = async () => void (this.localDescription = { type: 'offer', sdp: '' })
  close() {}

  /**
   * Both states are set before either handler runs, so a handler that reads them finds the link
   * already up.
   */
  connect() {
    this.connectionState = 'connected'
    this.channel.readyState = 'open'
    this.onconnectionstatechange()
    this.channel.onopen()
  }
}

function start(oTurnCredentials: TurnCredentials | null, serverTimeDelta = 0) {
  // With deep off, only replacing the whole credentials object notifies observers; changing its
  // expireAt in place would not.
  const userSettingsStore = observable({ oTurnCredentials }, undefined, { deep: false })
  const emitSocketMessage = vi.fn()
  const session: ConnectionSession = {
    _root: { socketApi: { serverTimeDelta } },
    userId: ANNA,
    userSettingsStore,
    emitSocketMessage,
    actualizeTurnCredentials: () => undefined,
  }
  const owner = {
    id: getTransceiverId('', BEN),
    deviceId: '',
    userId: BEN,
    onConnectionMessage: vi.fn(),
    startIdleTimer: vi.fn(),
  }
  return { connection: new Connection(owner, session, true), userSettingsStore, emitSocketMessage }
}

/**
 * Computed on the real clock when the module loads. The fake clock starts from the real time, so
 * these stay valid for about 1,000 seconds in each test.
 */
const credentials = { username: 'name', password: 'word', expireAt: Date.now() + 1_000_000 }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('RTCPeerConnection', FakePeerConnection)
  FakePeerConnection.made = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// In the server clock case the delta of 2,000,000 ms outruns the 1,000,000 ms of validity, so
// credentials that look fresh locally count as expired. When none ever come, the offer still goes
// out after 2000 ms, with no relay server.
it.each<[string, TurnCredentials | null, cameAfter: number | null, madeAfter: number, servers: number, delta?: number]>(
  [
    ['are held', credentials, null, 0, 1],
    ['come late', null, 500, 500, 1],
    ['have expired and come anew', { ...credentials, expireAt: 0 }, 500, 500, 1],
    ['have expired by the server’s clock and come anew', credentials, 500, 500, 1, 2_000_000],
    ['never come', null, null, 2000, 0],
  ],
)(
  'the first offer goes out with the relay when its credentials %s',
  async (_case, held, cameAfter, madeAfter, servers, delta = 0) => {
    const { userSettingsStore, emitSocketMessage } = start(held, delta)
    // Shifted by delta so that the renewed credentials are valid on the server's clock too.
    const renewed = { ...credentials, expireAt: credentials.expireAt + delta }
    if (cameAfter) setTimeout(() => runInAction(() => (userSettingsStore.oTurnCredentials = renewed)), cameAfter)
    // Stops one millisecond short, so the checks on either side of the next step pin the moment of
    // creation. For 0 the wait is skipped, which shows that the constructor makes no peer
    // connection synchronously.
    if (madeAfter) await vi.advanceTimersByTimeAsync(madeAfter - 1)
    expect(FakePeerConnection.made).toHaveLength(0)
    await vi.advanceTimersByTimeAsync(1)
    expect(FakePeerConnection.made[0].configuration.iceServers).toHaveLength(servers)
    expect(emitSocketMessage).toHaveBeenCalledOnce()
  },
)

it('frames before the link are lost; later ones go in order, as fast as the channel takes them', async () => {
  const { connection } = start(credentials)
  const frame = (size: number) => connection.sendMessage(null, new ArrayBuffer(size))
  await vi.advanceTimersByTimeAsync(0)
  // Sent before connect, so this one-byte frame must be missing from the final list.
  frame(1)
  const [peer] = FakePeerConnection.made
  peer.connect()
  for (let i = 0; i < 40; i++) frame(16_384)
  frame(2)
  const { channel } = peer
  // 16 frames of 16,384 bytes make 262,144 buffered bytes, and there sending pauses. The other 25
  // frames wait for the buffer to drain.
  expect(channel.sent).toHaveLength(16)
  for (let rounds = 0; rounds < 5; rounds++) {
    channel.bufferedAmount = 0
    channel.onbufferedamountlow()
  }
  expect(channel.sent.map(item => (item as ArrayBuffer).byteLength)).toEqual([...Array(40).fill(16_384), 2])
})

it('a message that no channel can carry is refused, and holds up nothing', async () => {
  const { connection } = start(credentials)
  await vi.advanceTimersByTimeAsync(0)
  const [peer] = FakePeerConnection.made
  peer.connect()
  const send = (slice: string) =>
    connection.sendMessage({ comSessionId: '', type: PeerMessageType.MessageContentSlice, slice })
  // Each ü takes two bytes in UTF-8, so the slice alone fills the 262,144 byte maximum and the
  // rest of the message exceeds it. The same count of u is half that and passes, so the limit must
  // be measured in bytes, not characters.
  expect(() => send('ü'.repeat(131_072))).toThrow('MessageContentSlice is too large')
  send('u'.repeat(131_072))
  expect(peer.channel.sent).toHaveLength(1)
})

it('a thousand broken offers take up few connections, and hold up no good one', async () => {
  const { connection, userSettingsStore } = start(credentials)
  const jobsManagerStore = {} as { connectionsManager: ConnectionsManager }
  const session = { ...connection._session, userSettingsStore, jobsManagerStore }
  const manager = new ConnectionsManager(session as unknown as SessionStore)
  // The manager needs the session to be built and the session leads back to the manager, so the
  // link is closed afterwards.
  jobsManagerStore.connectionsManager = manager
  const offer = (userId: string, certificate: string) => {
    const description = { type: 'offer' as const, sdp: `a=fingerprint:${certificate}` }
    manager.handleMessageDescIn({ userId, deviceId: 'device', description })
  }
  await vi.advanceTimersByTimeAsync(0)
  // Drops the peer that start's own connection made, leaving only those that answer offers to be
  // counted.
  FakePeerConnection.made = []
  // The offers span 10 seconds of fake time, each with a different fingerprint, yet fewer than 20
  // may lead to a peer connection.
  for (let i = 0; i < 1000; i++) {
    offer(BEN, `broken ${i}`)
    await vi.advanceTimersByTimeAsync(10)
  }
  const count = () => FakePeerConnection.made.length
  const before = count()
  expect(before).toBeLessThan(20)
  // Another user's offer gets its connection without any wait, so the limit on BEN must not be
  // shared between users.
  offer('3'.repeat(16), 'good')
  await vi.advanceTimersByTimeAsync(0)
  expect(count()).toBe(before + 1)
  offer(BEN, 'good')
  // BEN's own good offer may be delayed by the flood before it, but by no more than 2000 ms.
  await vi.advanceTimersByTimeAsync(2000)
  expect(count()).toBe(before + 2)
  manager.destroy()
})
