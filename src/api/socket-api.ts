import { actionBound, observable, reaction } from 'mobx'
import type { ManagerOptions, Socket, SocketOptions } from 'socket.io-client'
import { BaseStore, type SocketSubscriber } from 'src/core/base/base-store'
import { DebugSection, report } from 'src/core/base/debug'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { DEFAULT_CHANNEL } from 'src/core/base/local-events'
import { pickRetryWait } from 'src/core/concurrency/retry-wait'
import { isRecord } from 'src/core/validation/is-record'
import type { News, NewsSubscription, Order } from './signals'
import { CommonSocketMessage } from './socket-messages'

/** What a sender does where the connection is closed: nothing that is sent is kept for later. */
export type WhenClosed = () => void
/** For what is said anew once the connection is back, or is of no use by then. */
export const loseNothing: WhenClosed = () => undefined
export const tellNoConnection: WhenClosed = () => BaseStore.emitError({ message: 'flash.errors.no_connection' })

type Callback = (payload: never) => unknown
type ConnectionOptions = Partial<ManagerOptions & SocketOptions>

export type SocketApiOptions = {
  createSocket?: (options: ConnectionOptions) => Socket | Promise<Socket>
  createSleepWorker?: () => Pick<Worker, 'addEventListener'>
  now?: () => number
  pickReconnectionPeriod?: (failures: number) => number
}

const SOCKET_RECONNECT_MIN_MS = 1000
const SOCKET_RECONNECT_MAX_MS = 5000
/** One-way delay assumed for a server message. */
const SERVER_TIME_LATENCY_MS = 50

/** A server that goes down again so soon can't bear those who come back. */
const SHORT_CONNECTION_MS = 10_000

/** A whole number of milliseconds, at first within the bounds, both included. */
export const pickReconnectionPeriod = (failures: number, random = Math.random): number =>
  pickRetryWait(failures, SOCKET_RECONNECT_MIN_MS, SOCKET_RECONNECT_MAX_MS - SOCKET_RECONNECT_MIN_MS + 1, random)

const YEAR = 365 * 86_400_000
/** A clock that has lost its time begins in 1970 again. What says that this one is further off is no server's time. */
const MAX_CLOCK_LAG_MS = 100 * YEAR
const MAX_CLOCK_LEAD_MS = 40 * YEAR

const createSocket = async (connection: ConnectionOptions) =>
  (await import('socket.io-client')).io(Environment.socketUrl, connection)

/** The one connection of this app instance to the signalling server, shared by all its sessions. */
export class SocketApi extends BaseStore implements SocketSubscriber<NewsSubscription> {
  readonly instanceId = crypto.randomUUID()
  /** Its program is fetched with the first attempt to connect, after what somebody sees first. */
  socket: Socket | null = null
  readonly sleepWorker: Pick<Worker, 'addEventListener'>
  reconnectionInterval: ReturnType<typeof setTimeout> | null = null
  readonly handlersMap = new Map<string, Map<string, Set<Callback>>>()
  /** Estimated server time minus local time, in milliseconds. */
  serverTimeDelta = 0

  @observable accessor oIsConnected = false
  /** Another app instance uses this device's id; only a reload of the app ends this. */
  @observable accessor oDeviceBlocked = false
  /** Outstanding requests to stay offline. */
  @observable accessor oOfflineRequired = 0

  private isConnecting = false
  private connectedAt = 0
  private failures = 0
  private readonly reportedCallbacks = new WeakSet<Callback>()
  private readonly now: () => number
  private readonly pickReconnectionPeriod: (failures: number) => number
  private readonly createSocket: NonNullable<SocketApiOptions['createSocket']>

  constructor(options: SocketApiOptions = {}) {
    super('SocketApi')
    this.now = options.now ?? Date.now
    this.pickReconnectionPeriod = options.pickReconnectionPeriod ?? pickReconnectionPeriod
    this.createSocket = options.createSocket ?? createSocket
    this.sleepWorker = options.createSleepWorker?.() ?? new Worker('/sleep-worker.js')

    this.sleepWorker.addEventListener('message', this.handleSleepWorkerMessage)

    this.setupReactions(
      reaction(() => this.oIsConnected, this.handleConnectionStateChanged, { fireImmediately: true }),
      reaction(
        () => this.oOfflineRequired > 0,
        isOffline => (isOffline ? this.disconnect() : this.connect()),
      ),
      () => globalThis.removeEventListener?.('online', this.handleNetworkBack),
    )
    globalThis.addEventListener?.('online', this.handleNetworkBack)
  }

  private async openSocket() {
    const socket = await this.createSocket({
      auth: send =>
        send({ instanceId: this.instanceId, deviceId: Environment.deviceId, platform: Environment.platform }),
      autoConnect: false,
      reconnection: false,
      forceNew: true,
      // Up at once where WebSockets pass; networks that block them still get the slow road.
      transports: ['websocket', 'polling'],
      tryAllTransports: true,
    })
    if (this.socket) return // an attempt that was given up meanwhile has opened one
    socket.onAny(this.handleAnyMessage)
    socket.on(CommonSocketMessage.BusyDevice, () => this.setDeviceBlocked(true))
    socket.on('connect', this.handleConnectedMessage)
    socket.on('connect_error', () => (this.isConnecting = false))
    socket.on('disconnect', this.handleDisconnectedMessage)
    this.socket = socket
    this.isConnecting = false
    this.connect()
  }

  @actionBound setIsConnected(value: boolean) {
    this.oIsConnected = value
  }

  @actionBound setDeviceBlocked(value: boolean) {
    this.oDeviceBlocked = value
  }

  @actionBound setOfflineRequired(value: number) {
    this.oOfflineRequired = value
  }

  /** Whether it has left. A line that hangs looks open for a while: what must arrive is compared at the registration. */
  @bind emit({ type, payload }: Order, whenClosed: WhenClosed): boolean {
    // Not kept: a call request of minutes ago must not ring after the reconnection.
    if (!this.socket?.connected) {
      whenClosed()
      return false
    }
    this.socket.emit(type, payload)
    report(DebugSection.SocketMessages, () => ({ isOut: true, name: type, value: payload }))
    return true
  }

  @bind subscribe(subscriptions: NewsSubscription[], channel = DEFAULT_CHANNEL) {
    for (const { type, callback } of subscriptions) {
      const channels = this.handlersMap.get(type) ?? new Map<string, Set<Callback>>()
      this.handlersMap.set(type, channels.set(channel, (channels.get(channel) ?? new Set()).add(callback)))
    }
  }

  @bind unsubscribe(subscriptions: NewsSubscription[], channel = DEFAULT_CHANNEL) {
    for (const { type, callback } of subscriptions) {
      const channels = this.handlersMap.get(type)
      const callbacks = channels?.get(channel)
      callbacks?.delete(callback)
      if (!callbacks?.size) channels?.delete(channel)
      if (!channels?.size) this.handlersMap.delete(type)
    }
  }

  /** Does nothing while somebody needs the app offline, or while an attempt is under way. */
  @bind connect() {
    if (this.oOfflineRequired > 0 || this.isConnecting || this.socket?.connected) return
    this.isConnecting = true
    if (this.socket) this.socket.connect()
    else {
      this.openSocket().catch(error => {
        this.isConnecting = false
        console.warn('The connection could not be opened:', error)
      })
    }
  }

  @bind disconnect() {
    this.isConnecting = false
    this.socket?.disconnect()
  }

  @bind incrementRequestOffline() {
    this.setOfflineRequired(this.oOfflineRequired + 1)
  }

  @bind decrementRequestOffline() {
    this.setOfflineRequired(Math.max(0, this.oOfflineRequired - 1))
  }

  @bind @log('connected') handleConnectionStateChanged(connected: boolean) {
    if (connected) this.connectedAt = this.now()
    else if (this.now() - this.connectedAt > SHORT_CONNECTION_MS) this.failures = 0
    this.awaitReconnection()
  }

  private awaitReconnection() {
    if (this.reconnectionInterval !== null) clearTimeout(this.reconnectionInterval)
    const tryAgain = () => {
      this.connect()
      this.awaitReconnection()
    }
    this.reconnectionInterval = this.oIsConnected
      ? null
      : setTimeout(tryAgain, this.pickReconnectionPeriod(this.failures++))
  }

  /** Of this device's own network, whose breaks say nothing of the server. */
  @bind handleNetworkBack() {
    if (this.oIsConnected) return
    this.failures = 0
    this.connect()
    this.awaitReconnection()
  }

  @bind handleAnyMessage(type: string, payload: unknown) {
    const content = payload ?? {}
    report(DebugSection.SocketMessages, () => ({ isOut: false, name: type, value: payload }))
    if (!isRecord(content)) return
    const { serverTime, channel } = content
    if (typeof serverTime === 'number' && serverTime) {
      const delta = serverTime + SERVER_TIME_LATENCY_MS - this.now()
      if (delta > -MAX_CLOCK_LEAD_MS && delta < MAX_CLOCK_LAG_MS) this.serverTimeDelta = delta
    }
    const callbacks = this.handlersMap.get(type)?.get(typeof channel === 'string' ? channel : DEFAULT_CHANNEL)
    for (const callback of callbacks ?? []) {
      try {
        const result = callback(content as never)
        if (result instanceof Promise) result.catch(error => this.reportFailure(type, callback, error))
      } catch (error) {
        this.reportFailure(type, callback, error)
      }
    }
  }

  @bind handleConnectedMessage() {
    this.isConnecting = false
    this.mark('--- CONNECTED ---')
    this.setIsConnected(true)
  }

  @bind handleDisconnectedMessage() {
    this.isConnecting = false
    // What Socket.IO kept at the moment of the loss must not go out later either.
    if (this.socket) this.socket.sendBuffer.length = 0
    this.setIsConnected(false)
    this.mark('--- DISCONNECTED ---')
  }

  @bind handleSleepWorkerMessage({ data }: MessageEvent<unknown>) {
    if (data !== 'wakeup') return
    this.disconnect()
    this.connect()
    this.mark('--- WAKEUP ---')
  }

  /** The same subscriptions, heard only when every test passes for the payload. */
  static withMiddlewares<T extends keyof News>(
    tests: ((payload: News[T]) => boolean)[],
    subscriptions: { type: T; callback: (payload: News[T]) => unknown }[],
  ) {
    if (!tests.length) return [...subscriptions]
    return subscriptions.map(({ type, callback }) => ({
      type,
      callback: (payload: News[T]) => tests.every(test => test(payload)) && callback(payload),
    }))
  }

  private mark(name: string) {
    report(DebugSection.SocketMessages, () => ({ isOut: false, name, value: null }))
  }

  private reportFailure(type: string, callback: Callback, error: unknown) {
    if (this.reportedCallbacks.has(callback)) return
    this.reportedCallbacks.add(callback)
    console.error(`A subscriber of "${type}" failed`, error)
  }
}
