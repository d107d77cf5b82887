/*
 * Runs the signalling server on a free port and drives it with real socket clients, so that a test
 * sees what a device would see. startServer gives each test a server, a database in memory and two
 * sets that change what the directory answers while the server runs. An App collects whatever it
 * hears: hear takes one message out, rest empties the remainder, and an empty rest shows that
 * nothing else came. That only counts after settle, because a message may still be on its way.
 */
import { createHmac, randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import Database from 'better-sqlite3-multiple-ciphers'
import { type Socket, io } from 'socket.io-client'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { CommonSocketMessage } from 'src/api/socket-messages'
import type { Signalling } from '../contract'
import { createSignalling } from '.'

const [ALICE, BOB, CAROL] = ['1111111111111111', '2222222222222222', '3333333333333333']
/**
 * The server hands this on as it is: the first test finds the same object in the greeting c:aui.
 */
const VERSIONS = { min: '1.0.0', minSilent: '1.0.0', max: '1.171.0', gsVersion: 1, tpVersion: 2, vtVersion: 3 }
const OFFER = { type: 'offer', sdp: 'v=0' }

type Payload = Record<string, unknown>

/**
 * Run backwards after each test, so the apps disconnect before the server they were opened on
 * closes. The splice empties the list, and the next test starts with none.
 */
const ends: (() => unknown)[] = []
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end()
})

/** One device with the users signed in on it. */
class App {
  /**
   * In order of arrival, which hear relies on to take the oldest match first.
   */
  readonly heard: [type: string, payload: Payload][] = []
  readonly socket: Socket

  /**
   * Both ids are random unless given. A known device id with a new instance id makes a second app
   * on the same device; both ids known make the same app coming back.
   */
  constructor(
    port: number,
    readonly signalling: Signalling,
    readonly deviceId = randomUUID() as string,
    readonly instanceId = randomUUID() as string,
  ) {
    const auth = { instanceId, deviceId, platform: 'Web' }
    // Without forceNew, apps with the same address could share one connection. Without
    // reconnection, a socket that the server drops stays dropped, where a test can see it.
    this.socket = io(`http://localhost:${port}`, { auth, forceNew: true, reconnection: false })
    // Listens before the connection stands, so that the greeting can't be missed.
    this.socket.onAny((type: string, payload: Payload) => this.heard.push([type, payload]))
    ends.push(() => this.socket.disconnect())
  }

  /** The first message of this type not taken yet, without the fields that every message carries. */
  async hear(type: string, channel?: string): Promise<Payload> {
    // Looks every 5 ms, and fails the test after two seconds without a match.
    const index = await vi.waitUntil(
      () => {
        // Left out, the channel is undefined and matches only messages that carry none, such as
        // c:aui or c:li.
        const found = this.heard.findIndex(([name, payload]) => name === type && payload.channel === channel)
        // Wrapped in an object because a match at index 0 is falsy by itself and would keep the
        // wait going.
        return found >= 0 && { found }
      },
      { timeout: 2000, interval: 5 },
    )
    // Taking the message out lets a second hear of the same type find the next one, and keeps it
    // out of rest.
    const [[, { channel: _channel, serverTime, ...payload }]] = this.heard.splice(index.found, 1)
    if (typeof serverTime !== 'number') throw new Error(`${type} tells no server time`)
    return payload
  }

  /** What the REST side does once it has accepted the token of a user of this app. */
  confirm(userId: string) {
    // Goes to the server object directly, not through the socket. The result says whether the
    // session was accepted.
    return this.signalling.registerSession(userId, this.deviceId, this.instanceId)
  }

  /**
   * The payload is spread last, so a channel in it would replace the one given.
   */
  send(channel: string, type: string, payload: Payload = {}) {
    this.socket.emit(type, { channel, ...payload })
  }

  /** The server has dealt with all that this app sent, and this app has heard all that the server sent. */
  async settle(channel: string) {
    // A socket keeps its order: the answer comes behind all that the server sent this app before.
    // It covers this app alone, so where one app writes to another, settle the sender first and
    // then the receiver. The user must be signed in here, or no answer comes and hear times out.
    this.send(channel, 'c:gbo')
    await this.hear('c:gbi', channel)
  }

  /** The types heard and not taken since; presence aside. */
  rest() {
    // Empties the list too: a second call tells only what came after the first.
    return this.heard.splice(0).map(([type]) => type)
  }
}

/**
 * Handing over the database of an earlier server plays a restart: what was stored is there, what
 * was in memory is gone.
 */
async function startServer(data = new Database(':memory:')) {
  const http = createServer().listen(0)
  await once(http, 'listening')
  const careful = new Set<string>()
  const expected = new Set<string>()
  const signalling = createSignalling(
    http,
    {
      // Both sets are read at each question, so a test may change them after the server has
      // started.
      wantsToBeAsked: userId => careful.has(userId),
      isExpected: userId => expected.has(userId),
      versions: () => VERSIONS,
      // Takes the last of the online devices, or null when there is none.
      activeDevice: (_userId, online) => online.at(-1) ?? null,
    },
    { data, turnSecret: 'secret', lifeSignMs: 100 },
  )
  ends.push(() => signalling.close())
  const { port } = http.address() as AddressInfo

  // Waits for the connection only. The greeting c:aui is left for the test, and shows up in rest
  // if nobody takes it.
  const open = async (...identity: [deviceId?: string, instanceId?: string]) => {
    const app = new App(port, signalling, ...identity)
    await once(app.socket as never, 'connect')
    return app
  }
  // Takes the greeting and the first c:rsi out, so that a test starts with an empty list. An app
  // of the same user that was there before hears c:idsui about this one, which the test has to
  // take itself.
  const signIn = async (userId: string) => {
    const app = await open()
    await app.hear('c:aui')
    expect(app.confirm(userId)).toBe(true)
    await app.hear('c:rsi', userId)
    return app
  }
  return { signalling, careful, expected, data, open, signIn }
}

describe('registration', () => {
  it('ties users to the device that confirmed, and tells their other devices', async () => {
    const { signalling, open, signIn } = await startServer()
    // A device without a connection can't be given a session.
    expect(signalling.registerSession(ALICE, 'not-connected', randomUUID())).toBe(false)
    const phone = await signIn(ALICE)
    const desk = await open()
    expect(await desk.hear('c:aui')).toEqual(VERSIONS)
    desk.confirm(ALICE)
    // One device may carry several users: Bob joins Alice on the desk.
    desk.confirm(BOB)
    const online = [phone.deviceId, desk.deviceId]
    // The devices stand in the order of their sign-in, the own one included.
    expect(await desk.hear('c:rsi', ALICE)).toEqual({ calls: [], intDevices: online, requests: [], blocksVersion: 0 })
    expect(await desk.hear('c:rsi', BOB)).toMatchObject({ intDevices: [desk.deviceId] })
    expect(await phone.hear('c:idsui', ALICE)).toEqual({ deviceId: desk.deviceId, status: true })

    // Ends the sessions of both users on the desk. Alice stays online through her phone, while Bob
    // had no other device.
    signalling.dropSockets(desk.deviceId)
    expect(await phone.hear('c:idsui', ALICE)).toEqual({ deviceId: desk.deviceId, status: false })
    expect([signalling.isOnline(ALICE), signalling.isOnline(ALICE, desk.deviceId), signalling.isOnline(BOB)]).toEqual([
      true,
      false,
      false,
    ])

    signalling.logOut(ALICE)
    // Comes without a channel, so the user is named in the payload.
    expect(await phone.hear('c:li')).toEqual({ userId: ALICE })
    expect(signalling.isOnline(ALICE)).toBe(false)
  })

  it('goes by the app that confirmed: who names its device id hears nothing, and keeps nobody out', async () => {
    const { signalling, open, signIn } = await startServer()
    const alice = await signIn(ALICE)
    // Has Alice's device id but an instance id of its own.
    const stranger = await open(alice.deviceId)
    alice.socket.disconnect()
    await vi.waitUntil(() => !signalling.isOnline(ALICE))
    // The stranger's socket with this device id is still open, yet it doesn't count for the app
    // that left.
    expect(alice.confirm(ALICE)).toBe(false)
    expect(stranger.confirm(BOB)).toBe(true)

    // With both ids the same, Alice's app gets its session back while the stranger is still
    // connected.
    const back = await open(alice.deviceId, alice.instanceId)
    expect(back.confirm(ALICE)).toBe(true)
    await back.hear('c:rsi', ALICE)
    signalling.sendToUser(ALICE, CommonSocketMessage.DevicesUpdatedIn, {})
    await back.hear('c:dui', ALICE)
    await stranger.settle(BOB)
    // The c:dui sent to Alice is missing here: it went to her app, not to everything under her
    // device id.
    expect(stranger.rest()).toEqual(['c:aui', 'c:rsi'])
    expect(back.rest()).toEqual(['c:aui'])
  })

  it('of a user at two apps with one device id stays with the first, unless that is gone without a word', async () => {
    const { signalling, open, signIn } = await startServer()
    const first = await signIn(ALICE)
    const second = await open(first.deviceId)
    // Evaluated from left to right: Bob is free and gets in, then Alice is refused because the
    // first app holds her.
    expect([second.confirm(BOB), second.confirm(ALICE)]).toEqual([true, false])
    await second.hear('c:bd')
    // The refusal cost the second app all it had: Bob, accepted a moment ago, is offline, and
    // neither user can be confirmed there again.
    expect([second.confirm(ALICE), second.confirm(BOB), signalling.isOnline(BOB)]).toEqual([false, false, false])

    // The device has lost its power: nothing answers behind its socket.
    const { engine } = first.socket.io as unknown as { engine: { _sendPacket(type: string): void } }
    // The client now sends nothing, not even a close, so the server can learn of the loss only
    // from answers that stay out. The short lifeSignMs in startServer keeps that wait brief.
    engine._sendPacket = () => undefined
    const restarted = await open(first.deviceId)
    // Tries again and again: the answer is false until the server has given up the first app.
    await vi.waitUntil(() => restarted.confirm(ALICE))
    await restarted.hear('c:rsi', ALICE)
  })

  it('ends when the same app connects anew, though its old socket still looks open', async () => {
    const { signalling, open, signIn } = await startServer()
    const before = await signIn(ALICE)
    const back = await open(before.deviceId, before.instanceId)
    await back.hear('c:aui')
    // The new connection alone ends the old session. It isn't carried over, so the app has to be
    // confirmed once more.
    expect(signalling.isOnline(ALICE)).toBe(false)
    expect(back.confirm(ALICE)).toBe(true)
  })

  it('is what a message is judged by: foreign channels and malformed payloads do nothing', async () => {
    const { signalling, signIn } = await startServer()
    const [alice, bob] = [await signIn(ALICE), await signIn(BOB)]
    // On Alice's channel this would have made her block Carol. It counts as foreign, as does the
    // offer after it: two in all.
    bob.send(ALICE, 'c:ub', { userId: CAROL, status: true })
    bob.send(ALICE, 'ctn:do', { userId: ALICE, deviceId: alice.deviceId, description: OFFER })
    // Five payloads: three that are no objects with fields, one without its fields, one with
    // fields of the wrong type. With the unknown type sent next, that makes the six malformed ones
    // counted below.
    const malformed: unknown[] = [null, 'text', [], { channel: BOB }, { channel: BOB, userId: {}, status: 'yes' }]
    for (const payload of malformed) bob.socket.emit('c:ub', payload)
    // Every plain object inherits a property of this name, so a careless lookup by type would find
    // something to call.
    bob.send(BOB, 'constructor')
    await bob.settle(BOB)
    alice.send(ALICE, 'c:gbo')
    // Version 0 shows that Bob's c:ub left Alice's list untouched.
    expect(await alice.hear('c:gbi', ALICE)).toEqual({ version: 0, blocks: [] })
    expect([...alice.rest(), ...bob.rest()]).toEqual([])
    expect(signalling.publicState()).toMatchObject({ refused: { foreignChannel: 2, malformed: 6, notPermitted: 0 } })

    // Listens before sending, since the server may cut the connection at once.
    const closed = once(bob.socket as never, 'disconnect')
    // More than the server takes in one message: it closes the socket instead of passing the offer
    // on.
    const sdp = 'x'.repeat(300_000)
    bob.send(BOB, 'ctn:do', { userId: ALICE, deviceId: alice.deviceId, description: { ...OFFER, sdp } })
    await closed
    await alice.settle(ALICE)
    expect(alice.rest()).toEqual([])
  })
})

describe('between users', () => {
  it('presence is answered at once for every id, then told on change, until nobody asks any more', async () => {
    const { signalling, signIn } = await startServer()
    const alice = await signIn(ALICE)
    // Somebody offline, Alice herself and an id that nobody has signed in with: each gets an
    // answer, in the order asked.
    for (const userId of [BOB, ALICE, '99999999999999999999']) alice.send(ALICE, 'c:suso', { userId })
    expect(await alice.hear('c:usi', ALICE)).toEqual({ userId: BOB, status: false })
    expect(await alice.hear('c:usi', ALICE)).toEqual({ userId: ALICE, status: true })
    expect(await alice.hear('c:usi', ALICE)).toEqual({ userId: '99999999999999999999', status: false })
    const bob = await signIn(BOB)
    expect(await alice.hear('c:usi', ALICE)).toEqual({ userId: BOB, status: true })
    alice.send(ALICE, 'c:uuso', { userId: BOB })
    // Two sockets have no order between them. Without this wait the server could handle Bob's
    // logout before Alice's c:uuso, and she would rightly hear of it.
    await alice.settle(ALICE)
    bob.send(BOB, 'c:lo')
    await vi.waitUntil(() => !signalling.isOnline(BOB))
    await alice.settle(ALICE)
    expect(alice.rest()).toEqual([])
  })

  it('a relay names its true sender whatever the payload claims, and reaches one device only', async () => {
    const { signIn } = await startServer()
    const [alice, bob, bobsPhone, carol] = [
      await signIn(ALICE),
      await signIn(BOB),
      await signIn(BOB),
      await signIn(CAROL),
    ]
    // Bob's first device hears of his second; taken out here so that it doesn't stand in the way
    // later.
    await bob.hear('c:idsui', BOB)
    // Sent along with the offer. The exact comparison below fails if any of these fields gets
    // through or replaces the sender.
    const claim = { fromUserId: CAROL, senderId: CAROL, fromDeviceId: carol.deviceId }
    alice.send(ALICE, 'ctn:do', { userId: BOB, deviceId: bob.deviceId, description: OFFER, ...claim })
    alice.send(ALICE, 'ctn:io', { userId: BOB, deviceId: bob.deviceId, candidate: { candidate: 'c', sdpMid: '0' } })
    const sender = { userId: ALICE, deviceId: alice.deviceId }
    expect(await bob.hear('ctn:di', BOB)).toEqual({ ...sender, description: OFFER })
    expect(await bob.hear('ctn:ii', BOB)).toEqual({ ...sender, candidate: { candidate: 'c', sdpMid: '0' } })
    // Bob's other device and Carol must have heard nothing, though one shares his user id and the
    // other was named as the sender.
    for (const [app, userId] of [[bobsPhone, BOB] as const, [carol, CAROL] as const]) {
      await app.settle(userId)
      expect(app.rest()).toEqual([])
    }
  })

  it('who must be accepted first gets nothing through but the request and answers', async () => {
    const { signalling, careful, signIn } = await startServer()
    careful.add(BOB)
    const [alice, bob] = [await signIn(ALICE), await signIn(BOB)]
    // Sent three times in all: dropped at first, then let through once Bob has written to Alice.
    const offer = () => alice.send(ALICE, 'ctn:do', { userId: BOB, deviceId: bob.deviceId, description: OFFER })
    alice.send(ALICE, 'c:scso', { userId: BOB })
    alice.send(ALICE, 'c:sadso', { userId: BOB })
    expect(await alice.hear('c:csi', ALICE)).toEqual({ userId: BOB, status: false })
    expect(await alice.hear('c:adsi', ALICE)).toEqual({ userId: BOB, deviceId: null })
    offer()
    // First Alice, so that the server has dealt with her offer; then Bob, so that he would have
    // heard it.
    await alice.settle(ALICE)
    await bob.settle(BOB)
    expect(bob.rest()).toEqual([])

    // Bob himself writes to Alice: what she answers gets back.
    bob.send(BOB, 'ctn:do', { userId: ALICE, deviceId: alice.deviceId, description: OFFER })
    await alice.hear('ctn:di', ALICE)
    offer()
    await bob.hear('ctn:di', BOB)

    signalling.requestCommunication(ALICE, BOB)
    // A second request while the first is open stays silent. The empty rest at the end would show
    // another c:rci.
    signalling.requestCommunication(ALICE, BOB)
    expect(await bob.hear('c:rci', BOB)).toEqual({ fromUserId: ALICE })
    // Confirming again brings a new c:rsi, which lists the request still waiting for an answer.
    bob.confirm(BOB)
    expect(await bob.hear('c:rsi', BOB)).toMatchObject({ requests: [ALICE] })
    bob.send(BOB, 'c:rco', { userId: ALICE, answer: true })
    // Alice asked for both values earlier, so the changes reach her unasked.
    expect(await alice.hear('c:csi', ALICE)).toEqual({ userId: BOB, status: true })
    expect(await alice.hear('c:adsi', ALICE)).toEqual({ userId: BOB, deviceId: bob.deviceId })
    expect(bob.rest()).toEqual([])
  })

  it('who wrote to somebody before they registered is asked about at their first sign-in, if they want that', async () => {
    const { signalling, careful, expected, signIn } = await startServer()
    // Bob has no session yet, and the directory merely says that he is expected. That is enough
    // for the request to be kept.
    expected.add(BOB)
    signalling.requestCommunication(ALICE, BOB)
    expected.clear()
    const bob = await signIn(BOB)
    bob.confirm(BOB)
    // The request is held back while Bob doesn't want to be asked, but it isn't lost: the next
    // sign-in after he changes his mind lists it.
    expect(await bob.hear('c:rsi', BOB)).toMatchObject({ requests: [] })
    careful.add(BOB)
    bob.confirm(BOB)
    expect(await bob.hear('c:rsi', BOB)).toMatchObject({ requests: [ALICE] })
  })

  it('whoever is forgotten leaves no list of others, and who watches everybody sees so many only', async () => {
    const { data, signalling, signIn } = await startServer()
    const alice = await signIn(ALICE)
    // Leaves something to clear away: two blocks here and one permission in the next line.
    for (const userId of [BOB, CAROL]) alice.send(ALICE, 'c:ub', { userId, status: true })
    alice.send(ALICE, 'c:rco', { userId: BOB, answer: true })
    // The ids run up from 2000000000000000, all different. Of the 50,100 the first 50,000 are
    // watched and the last hundred are ignored.
    for (let i = 0; i < 50_100; i++) alice.send(ALICE, 'c:suso', { userId: String(2e15 + i) })
    await alice.settle(ALICE)
    expect(signalling.publicState()).toMatchObject({ watched: 50_000 })
    signalling.forget(ALICE)
    // Reads the tables directly, since no message would tell of rows left behind.
    const count = (table: string) => data.prepare(`SELECT count(*) FROM signalling_${table}`).pluck().get()
    expect([count('relations'), count('blocks_versions')]).toEqual([0, 0])
  })

  it('a block cuts both directions, hides the blocker and outlives a restart', async () => {
    const { data, signalling, signIn } = await startServer()
    const [alice, bob, bobsPhone] = [await signIn(ALICE), await signIn(BOB), await signIn(BOB)]
    await bob.hear('c:idsui', BOB)
    for (const type of ['c:suso', 'c:scso', 'c:sadso']) alice.send(ALICE, type, { userId: BOB })
    // The first answers to the three questions are thrown away, so that what is heard below comes
    // from the block.
    await alice.settle(ALICE)
    alice.rest()
    bob.send(BOB, 'c:ub', { userId: ALICE, status: true })
    // The device that set the block hears of it like the other one, with the version raised from 0
    // to 1.
    for (const app of [bob, bobsPhone])
      expect(await app.hear('c:ubi', BOB)).toEqual({ version: 1, blocks: { [ALICE]: true } })
    // Bob is still online. To Alice he looks like somebody who has left, with no word of a block.
    expect(await alice.hear('c:usi', ALICE)).toEqual({ userId: BOB, status: false })
    expect(await alice.hear('c:csi', ALICE)).toEqual({ userId: BOB, status: false })
    expect(await alice.hear('c:adsi', ALICE)).toEqual({ userId: BOB, deviceId: null })

    alice.send(ALICE, 'ctn:do', { userId: BOB, deviceId: bob.deviceId, description: OFFER })
    bob.send(BOB, 'ctn:do', { userId: ALICE, deviceId: alice.deviceId, description: OFFER })
    signalling.requestCommunication(ALICE, BOB)
    // Three waits for two directions: Alice's offer is dealt with, then Bob would have heard it
    // and his own is dealt with, then Alice would have heard his.
    await alice.settle(ALICE)
    await bob.settle(BOB)
    await alice.settle(ALICE)
    expect([...alice.rest(), ...bob.rest()]).toEqual([])

    // A second server on the same database. Version and block must come from there, as nothing
    // else is shared.
    const restarted = await (await startServer(data)).signIn(BOB)
    restarted.send(BOB, 'c:gbo')
    // The full list is an array of ids, while a change, as in c:ubi above, is an object with a
    // flag for each id.
    expect(await restarted.hear('c:gbi', BOB)).toEqual({ version: 1, blocks: [ALICE] })
  })
})

it('TURN credentials are those that a server with the same secret accepts', async () => {
  const { signIn } = await startServer()
  const alice = await signIn(ALICE)
  alice.send(ALICE, 'c:gtco')
  const { username, password, expireAt } = await alice.hear('c:tcui', ALICE)
  // expireAt is in milliseconds, the name holds whole seconds: 1700000000500 gives 1700000000,
  // then a colon and the user id.
  expect(username).toBe(`${Math.floor(Number(expireAt) / 1000)}:${ALICE}`)
  // Worked out here on its own from the shared secret, the way a TURN server does it, so no list
  // of users is needed there.
  expect(password).toBe(createHmac('sha1', 'secret').update(String(username)).digest('base64'))
  expect(Number(expireAt)).toBeGreaterThan(Date.now())
})

it('a call of two people runs from request to end, and a third one notices nothing', async () => {
  const { signalling, careful, signIn } = await startServer()
  const [alice, bob, bobsPhone, carol] = [
    await signIn(ALICE),
    await signIn(BOB),
    await signIn(BOB),
    await signIn(CAROL),
  ]
  await bob.hear('c:idsui', BOB)
  const callId = randomUUID()
  alice.send(ALICE, 'cl:ro', { participants: [BOB], callId })
  // It rings on both of Bob's devices, and the caller already counts as speaking.
  for (const app of [bob, bobsPhone])
    expect(await app.hear('cl:ri', BOB)).toMatchObject({
      callId,
      owner: ALICE,
      participants: [
        { quorlId: ALICE, status: 'Speaking' },
        { quorlId: BOB, status: 'Requesting' },
      ],
    })
  bob.send(BOB, 'cl:ao', { callId, hold: false })
  expect(await alice.hear('cl:ai', ALICE)).toEqual({ callId, participantId: BOB })
  // The device that didn't answer is told, so that it can stop offering the call.
  expect(await bobsPhone.hear('cl:aei', BOB)).toEqual({ callId })

  alice.send(ALICE, 'cl:deo', { callId, participantId: BOB, description: OFFER })
  // The field changes its meaning on the way: the sender names the receiver in participantId, the
  // receiver finds the sender there.
  expect(await bob.hear('cl:dei', BOB)).toEqual({ callId, participantId: ALICE, description: OFFER })
  bob.send(BOB, 'cl:io', { callId, participantId: ALICE, candidate: { candidate: 'c', sdpMid: '0', sdpMLineIndex: 0 } })
  expect(await alice.hear('cl:ii', ALICE)).toMatchObject({ callId, participantId: BOB })

  // Carol knows the call id but isn't in the call. Her description and her attempt to end it must
  // both come to nothing.
  carol.send(CAROL, 'cl:deo', { callId, participantId: BOB, description: OFFER })
  carol.send(CAROL, 'cl:eo', { callId })
  // Makes sure that the server has dealt with Carol's messages before Alice ends the call;
  // otherwise Carol's attempt might pass unnoticed behind it.
  await carol.settle(CAROL)

  alice.send(ALICE, 'cl:eo', { callId })
  expect(await bob.hear('cl:ei', BOB)).toEqual({ callId })
  await bobsPhone.settle(BOB)
  expect(signalling.publicState()).toMatchObject({ calls: 0 })
  expect([alice, bob, bobsPhone, carol].flatMap(app => app.rest())).toEqual([])

  // Without consent nothing rings, but the other one learns who called.
  careful.add(CAROL)
  alice.send(ALICE, 'cl:ro', { participants: [CAROL], callId: randomUUID() })
  expect(await alice.hear('cl:nri', ALICE)).toMatchObject({ participantId: CAROL })
  await carol.hear('c:rci', CAROL)
  await carol.settle(CAROL)
  // No cl:ri has come: the request to communicate was all that Carol heard.
  expect(carol.rest()).toEqual([])
})
