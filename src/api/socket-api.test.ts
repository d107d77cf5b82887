/*
 * Checks SocketApi against a real socket.io server on a local port where the connection matters,
 * and by handing it messages directly where only their distribution does. The helpers start
 * servers and clients and leave their clean-up in `ends`, which runs after each test, last started
 * first. Clients try again every few milliseconds, and a plain event target takes the place of the
 * sleep worker, so a test can wake the device itself. The waiting times of the real app are tested
 * apart, by numbers alone.
 */
import { EventEmitter, once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import { Server } from 'socket.io'
import { io } from 'socket.io-client'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { appDebug } from 'src/core/base/debug'
import type { NewsSubscription, Order } from './signals'
import { SocketApi, type SocketApiOptions, pickReconnectionPeriod } from './socket-api'
import { CallSocketMessage } from './socket-messages'

/**
 * Milliseconds between two attempts; the pauses below are multiples of it, so they scale along
 * when it changes.
 */
const PERIOD = 20
const request = (callId: string): Order => ({
  type: CallSocketMessage.RequestOut,
  payload: { channel: '1', callId, participants: [] },
})
/** A server may send anything. */
const hear = (type: string, callback: (payload: any) => unknown) => ({ type, callback }) as NewsSubscription
const ends: (() => unknown)[] = []

afterEach(async () => {
  // Emptying the list first keeps a clean-up from running again after the next test. Each is
  // awaited before the next begins.
  for (const end of ends.splice(0).reverse()) await end()
  delete appDebug.SocketMessages
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Port 0 lets the system pick a free one. The port returned can be passed in again to restart a
 * server at the same address.
 */
async function startServer(port = 0) {
  const http = createServer().listen(port)
  await once(http, 'listening')
  const server = new Server(http)
  const stop = () => server.close()
  ends.push(stop)
  return { server, stop, port: (http.address() as AddressInfo).port }
}

/**
 * The given options come last and replace the defaults. Tests that need no server pass port 1 and
 * call the api directly.
 */
function startClient(port: number, options: SocketApiOptions = {}) {
  const sleepWorker = new EventTarget()
  const api = new SocketApi({
    createSocket: connection => io(`http://localhost:${port}`, connection),
    createSleepWorker: () => sleepWorker as Worker,
    pickReconnectionPeriod: () => PERIOD,
    ...options,
  })
  api.connect()
  ends.push(() => {
    api.destroy()
    if (api.reconnectionInterval) clearInterval(api.reconnectionInterval)
    api.disconnect()
  })
  const wake = (data: string) => sleepWorker.dispatchEvent(new MessageEvent('message', { data }))
  // A function rather than a promise, since a test may wait for several connections in turn.
  return { api, wake, connected: () => vi.waitFor(() => expect(api.oIsConnected).toBe(true), 3000) }
}

describe('the connection', () => {
  it('comes up when the server does, and again after the server was restarted', async () => {
    // Started and stopped only to get a port number on which nothing listens for now.
    const { port, stop } = await startServer()
    await stop()
    const { api, connected } = startClient(port)
    await pause(5 * PERIOD)
    expect(api.oIsConnected).toBe(false)

    const first = await startServer(port)
    await connected()
    await first.stop()
    await vi.waitFor(() => expect(api.oIsConnected).toBe(false))

    const { server } = await startServer(port)
    // Has to listen before the client is awaited, or the event could be over by then.
    const handshake = once(server, 'connection')
    await connected()
    expect((await handshake)[0].handshake.auth).toMatchObject({ instanceId: api.instanceId, platform: 'Web' })
  })

  it('stays down while anybody needs the app offline, a wake-up included', async () => {
    const { port, server } = await startServer()
    const { api, wake, connected } = startClient(port)
    await connected()
    const connections = vi.fn<() => void>()
    // Added after the first connection, so any call would be an unwanted reconnection.
    server.on('connection', connections)
    api.incrementRequestOffline()
    api.incrementRequestOffline()
    expect(api.oIsConnected).toBe(false)
    // Two asked for offline and one has withdrawn, so the count is still 1, and neither a wake-up
    // nor a direct call may connect.
    api.decrementRequestOffline()
    wake('wakeup')
    api.connect()
    await pause(15 * PERIOD)
    expect(api.oIsConnected).toBe(false)
    expect(connections).not.toHaveBeenCalled()
    api.decrementRequestOffline()
    await connected()
    // One withdrawal too many must leave the count at 0; below that, a later request for offline
    // would have no effect.
    api.decrementRequestOffline()
    expect(api.oOfflineRequired).toBe(0)
  })

  it('is renewed after the device slept, and left alone otherwise', async () => {
    const { port, server } = await startServer()
    const connections = vi.fn<() => void>()
    server.on('connection', connections)
    const { api, wake, connected } = startClient(port)
    await connected()
    // Read out now, because each connection gets an id of its own and the comparison needs the
    // former one.
    const { id } = api.socket!
    wake('ok')
    expect(api.oIsConnected).toBe(true)
    wake('wakeup')
    // The old connection is dropped at once, without waiting for it to be found dead.
    expect(api.oIsConnected).toBe(false)
    await connected()
    expect(api.socket!.id).not.toBe(id)
    expect(connections).toHaveBeenCalledTimes(2)
  })

  it('asks once while the server takes its time to let it in', async () => {
    const { port, server } = await startServer()
    const joined = vi.fn<() => void>()
    server.use((_socket, next) => {
      joined()
      // Admission takes 120 ms, six times the period after which a client would try again; the
      // attempt under way must hold the next ones back.
      setTimeout(next, 6 * PERIOD)
    })
    await startClient(port).connected()
    expect(joined).toHaveBeenCalledTimes(1)
  })

  it('drops what is sent while it is down, and says so', async () => {
    const { port, stop } = await startServer()
    await stop()
    const { api, connected } = startClient(port)
    const whenClosed = vi.fn<() => void>()
    // The elements are evaluated in order, so the count is read after the call: nothing was sent
    // and the callback has already run once.
    expect([api.emit(request('old'), whenClosed), whenClosed.mock.calls.length]).toEqual([false, 1])
    const { server } = await startServer(port)
    const heard: unknown[] = []
    server.on('connection', socket => socket.onAny((...message) => heard.push(message)))
    await connected()
    expect(api.emit(request('new'), whenClosed)).toBe(true)
    // A message kept back while the connection was down would arrive ahead of the new one; the
    // exact list rules that out.
    await vi.waitFor(() => expect(heard).toEqual([['cl:ro', request('new').payload]]))
  })

  it('is tried again after 1 to 5 seconds at first, and up to a minute later in the end', () => {
    // The lowest, middle and highest random value show the range of the wait in seconds. It starts
    // at 1, and its width doubles from 4 up to 60: four failures would give 64, are held at 60,
    // and the middle is 1 + 30 = 31. A thousand failures must not overflow.
    const pickAll = (failures: number) =>
      [0, 0.5, 0.99999].map(value => Math.round(pickReconnectionPeriod(failures, () => value) / 1000))
    expect([0, 1, 4, 1000].map(pickAll)).toEqual([
      [1, 3, 5],
      [1, 5, 9],
      [1, 31, 61],
      [1, 31, 61],
    ])
  })

  it('is asked for less often with each failure, until the network is back or the server holds for a while', async () => {
    vi.useFakeTimers()
    const waits: number[] = []
    const nothing = () => undefined
    // A single emitter plays every socket; the test itself says when it connects and disconnects.
    const socket = Object.assign(new EventEmitter(), { connect: nothing, disconnect: nothing, onAny: nothing })
    const { api } = startClient(1, {
      createSocket: () => Object.assign(socket, { sendBuffer: [] }) as never,
      // Notes the number of failures it is asked with and always answers one second, so the notes
      // tell the state of the count.
      pickReconnectionPeriod: failures => (waits.push(failures), 1000),
    })
    await vi.advanceTimersByTimeAsync(3500)
    // Asked at 0, 1, 2 and 3 seconds.
    expect(waits.splice(0)).toEqual([0, 1, 2, 3])
    const hold = async (period: number) => {
      socket.emit('connect')
      await vi.advanceTimersByTimeAsync(period)
      socket.emit('disconnect')
      return waits.splice(0)
    }
    // A connection that broke after 5 seconds counts as one more failure, while one that held for
    // 15 seconds starts the count afresh.
    expect(await hold(5000)).toEqual([4])
    expect(await hold(15_000)).toEqual([0])
    await vi.advanceTimersByTimeAsync(2500)
    expect(waits.splice(0)).toEqual([1, 2])
    api.handleNetworkBack()
    // No time passes between the two lines: the return of the network resets the count and asks at
    // once.
    expect(waits.splice(0)).toEqual([0])
  })

  it('lets a server get up again that 100,000 devices wait for', () => {
    const CLIENTS = 10_000 // of which each stands for ten
    const attempts = Array.from({ length: 11 }, () => 0)
    for (let client = 0; client < CLIENTS; client++) {
      // Follows one client through ten minutes in which no attempt succeeds, so its failures only
      // grow.
      for (let time = 0, failures = 0; ; ) {
        time += pickReconnectionPeriod(failures++)
        if (time >= 600_000) break
        // Each attempt stands for ten devices and is spread over the 60 seconds of its minute, so
        // an entry is the average number of attempts per second.
        attempts[Math.floor(time / 60_000)] += 100_000 / CLIENTS / 60
      }
    }
    expect(attempts[0]).toBeLessThan(10_000)
    // By the third minute most waits have reached their full range of 1 to 61 seconds, 31 on
    // average; 100,000 / 31 is about 3200 attempts per second.
    expect(Math.max(...attempts.slice(2))).toBeLessThan(4000)
  })
})

describe('a message', () => {
  const alice = '1111111111111111'
  const bob = '2222222222222222'

  it('reaches the subscribers of its own type and channel only', async () => {
    const { port, server } = await startServer()
    const { api, connected } = startClient(port)
    const heard: string[] = []
    const shared = (payload: { n: number }) => heard.push(`shared ${payload.n}`)
    for (const channel of [alice, bob, undefined]) {
      const own = (payload: { n: number }) => heard.push(`${channel ?? 'main'} ${payload.n}`)
      api.subscribe([hear('c:usi', own)], channel)
    }
    api.subscribe([hear('c:usi', shared)], alice)
    api.subscribe([hear('c:usi', shared)], bob)
    await connected()
    server.emit('c:usi', { channel: alice, n: 1 })
    // A channel that comes as a number matches no user's subscription and goes to the subscribers
    // without a channel, as "main 2" below shows.
    server.emit('c:usi', { channel: Number(bob), n: 2 })
    server.emit('cl:usi', { channel: alice, n: 3 })
    server.emit('c:usi', { n: 4 })
    // A new object with the same callback: a subscription is found by its function, not by the
    // object that carried it.
    api.unsubscribe([hear('c:usi', shared)], bob)
    server.emit('c:usi', { channel: bob, n: 5 })
    // Messages arrive in the order sent, so once the last is here, those missing from the list
    // were really not delivered.
    await vi.waitFor(() => expect(heard).toContain(`${bob} 5`))
    expect(heard).toEqual([`${alice} 1`, 'shared 1', 'main 2', 'main 4', `${bob} 5`])
  })

  it('of a wrong shape or with a failing subscriber stops nobody else', async () => {
    const { api } = startClient(1)
    const failures = vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const heard: unknown[] = []
    // Throws when there is no user id. It is subscribed once directly and once as an async
    // function, so that it fails both by throwing and by a rejected promise, ahead of the
    // subscriber that must still be served.
    const failing = ({ userId }: { userId: { length: number } }) => userId.length
    api.subscribe([
      hear('c:li', failing),
      hear('c:li', async payload => failing(payload)),
      hear('c:li', payload => heard.push(payload)),
    ])
    for (const payload of ['text', ['array'], 7, true]) api.handleAnyMessage('c:li', payload)
    // Both names exist on every plain object by inheritance, so a careless lookup would find
    // something that is no subscription.
    api.handleAnyMessage('constructor', { channel: '__proto__' })
    expect(heard).toEqual([])
    // A message without content reaches its subscribers as an empty object, which lets them
    // destructure it.
    api.handleAnyMessage('c:li', null)
    api.handleAnyMessage('c:li', { userId: null })
    expect(heard).toEqual([{}, { userId: null }])
    await vi.waitFor(() => expect(failures).toHaveBeenCalledTimes(2))
  })

  it('tells the server time, and passes its secrets to no debug log', () => {
    const { api } = startClient(1, { now: () => 10_000 })
    const records: unknown[] = []
    appDebug.SocketMessages = record => records.push(record)
    api.handleAnyMessage('c:tcui', { serverTime: 9050, username: 'u', password: 'p' })
    // 9050 - 10,000 is -950, and the expected value is the full hundred -900.
    expect(api.serverTimeDelta).toBe(-900)
    // None of these may move the difference: zero, a text, and two numbers outside the range of a
    // Date, which ends at 8.64e15 on either side.
    api.handleAnyMessage('c:dui', { serverTime: 0 })
    api.handleAnyMessage('c:dui', { serverTime: 'soon' })
    api.handleAnyMessage('c:dui', { serverTime: 1e16 })
    api.handleAnyMessage('c:dui', { serverTime: -1e300 })
    expect(api.serverTimeDelta).toBe(-900)
    expect(records[0]).toEqual({
      isOut: false,
      name: 'c:tcui',
      value: { serverTime: 9050, username: 'u', password: '***' },
    })
  })

  it('passes the tests before its subscriber, in order', () => {
    const seen: string[] = []
    const heard = vi.fn<(payload: object) => void>()
    // Notes that it ran before it gives its verdict, so `seen` shows which tests were reached.
    const isCall = ({ callId }: { callId: string }) => (seen.push('call'), callId === 'x')
    const isNoted = ({ notAvailable = false }) => (seen.push('noted'), notAvailable)
    const [wrapped] = SocketApi.withMiddlewares([isCall, isNoted], [{ type: CallSocketMessage.EndIn, callback: heard }])
    // The first payload fails the first test, so the second isn't asked; the next passes one and
    // fails the other; only the last gets through to the subscriber.
    for (const payload of [{ callId: 'y' }, { callId: 'x' }, { callId: 'x', notAvailable: true }])
      wrapped.callback(payload)
    expect(heard.mock.calls).toEqual([[{ callId: 'x', notAvailable: true }]])
    expect(seen).toEqual(['call', 'call', 'noted', 'call', 'noted'])
    // Without tests the callback comes back as the same function, not wrapped.
    expect(SocketApi.withMiddlewares([], [{ type: CallSocketMessage.EndIn, callback: heard }])[0].callback).toBe(heard)
  })
})

it('the busy flag survives reconnections', async () => {
  const { port, server } = await startServer()
  // Only the first connection is told, so after the wake-up the flag can come from nowhere but the
  // client's own memory.
  server.once('connection', socket => socket.emit('c:bd'))
  const { api, wake, connected } = startClient(port)
  await vi.waitFor(() => expect(api.oDeviceBlocked).toBe(true))
  wake('wakeup')
  await connected()
  expect(api.oDeviceBlocked).toBe(true)
})
