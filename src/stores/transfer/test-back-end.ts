/*
 * Plays the server side for whole apps under test: it keeps the devices of accounts, knows who is
 * online, passes on presence and collects mails. An app reaches it in two ways, by signals through
 * its TestSocket and by requests in place of fetch. A connected socket counts as online only once
 * its app has confirmed its token by a request. From then on, each change of devices or presence
 * runs through one refresh, which tells every online socket what has changed for those it watches.
 * Answers to the app go out in a microtask, within the process of the receiving device.
 */
import { observable, runInAction } from 'mobx'
import { CommonSocketMessage } from 'src/api/socket-messages'
import type { NewsSubscription } from 'src/api/signals'
import { codeOf, DEVICE_TYPE_CODES, DeviceType } from 'src/core/device/device-facts'
import { type Process, runIn } from './test-clock'

type Role = { type: DeviceType; isSyncEnabled: boolean; isBlocked: boolean }
type Request = { method: string; path: string; query: URLSearchParams; body: any; userId: string; deviceId: string }
export type Mail = {
  userId: string
  text: string
  to: string[]
  attachments: { name: string; file: string }[]
  linked?: { email_text: string }
}

/** What is told of somebody: whether they are online, may be written to, and by which device they are reached. */
type Kind = 'user' | 'com' | 'device'
const WATCHED: Record<string, Kind> = {
  [CommonSocketMessage.SubscribeUserStatusOut]: 'user',
  [CommonSocketMessage.SubscribeComStatusOut]: 'com',
  [CommonSocketMessage.SubscribeActiveDeviceStatusOut]: 'device',
}
const UNWATCHED: Record<string, Kind> = {
  [CommonSocketMessage.UnsubscribeUserStatusOut]: 'user',
  [CommonSocketMessage.UnsubscribeComStatusOut]: 'com',
  [CommonSocketMessage.UnsubscribeActiveDeviceStatusOut]: 'device',
}
/**
 * The device status carries its value in another field than the other two, so tellStatus takes the
 * field's name from here.
 */
const TOLD = {
  user: { type: CommonSocketMessage.UserStatusIn, field: 'status' },
  com: { type: CommonSocketMessage.ComStatusIn, field: 'status' },
  device: { type: CommonSocketMessage.ActiveDeviceStatusIn, field: 'deviceId' },
}

/** One app's connection to the signalling server. */
export class TestSocket {
  /**
   * Observable, so that MobX reactions which read oIsConnected run again when the line breaks or
   * returns.
   */
  private readonly state = observable({ isConnected: false })
  private readonly subscriptions = new Set<NewsSubscription>()
  /** What was told last of everybody who is watched. */
  readonly watched = new Map<string, unknown>()
  readonly instanceId = crypto.randomUUID()
  readonly serverTimeDelta = 0
  readonly oDeviceBlocked = false

  constructor(
    private readonly backEnd: TestBackEnd,
    readonly process: Process,
    readonly userId: string,
  ) {}

  get oIsConnected() {
    return this.state.isConnected
  }
  setIsConnected(value: boolean) {
    // Clearing on every change means that an app has to subscribe again after a reconnect; until
    // then refresh has nothing to tell it.
    this.watched.clear()
    runIn(this.process, () => runInAction(() => (this.state.isConnected = value)))
  }

  /**
   * A set keeps objects by identity: the same subscription added twice is called once, and only
   * the very same object can remove it.
   */
  subscribe = (added: NewsSubscription[]) => added.forEach(item => this.subscriptions.add(item))
  unsubscribe = (gone: NewsSubscription[]) => gone.forEach(item => this.subscriptions.delete(item))
  incrementRequestOffline = () => undefined
  decrementRequestOffline = () => undefined
  emit = ({ type, payload }: { type: string; payload: object }) => {
    // What is sent while offline is dropped, not kept for later.
    if (this.oIsConnected && !this.process.isOver) this.backEnd.hear(this, type, payload as { userId: string })
  }

  /** Later, as over a network. */
  tell(type: string, payload: object) {
    queueMicrotask(() => {
      // Checked at delivery, not when tell is called: a socket that disconnects in between hears
      // nothing.
      if (!this.oIsConnected || this.process.isOver) return
      runIn(this.process, () => {
        // Goes over a copy, because a callback may subscribe or unsubscribe, and a set would also
        // visit items that are added during the loop.
        for (const { type: own, callback } of [...this.subscriptions]) if (own === type) callback(payload as never)
      })
    })
  }
}

/** The back end as far as messages need it: accounts with their devices, presence, and mails. */
export class TestBackEnd {
  readonly roles = new Map<string, Map<string, Role>>()
  readonly mails: Mail[] = []
  private readonly online = new Set<TestSocket>()
  /** Milliseconds that a request takes; nothing when no answer comes. */
  answer: (path: string, bytes: number, deviceId: string) => number | undefined = () => 0

  addDevice(userId: string, deviceId: string, role: Role) {
    this.roles.set(userId, (this.roles.get(userId) ?? new Map<string, Role>()).set(deviceId, role))
    this.tellDevices(userId)
  }

  /**
   * Null removes the device. The account must exist already, but changes to an unknown device do
   * nothing beyond telling the others.
   */
  changeDevice(userId: string, deviceId: string, changes: Partial<Role> | null) {
    const devices = this.roles.get(userId)!
    const before = devices.get(deviceId)
    if (changes && before) devices.set(deviceId, { ...before, ...changes })
    else devices.delete(deviceId)
    this.tellDevices(userId)
  }

  isFavorite = (userId: string, deviceId: string) =>
    this.roles.get(userId)?.get(deviceId)?.type === DeviceType.UserAssignedFavorite

  chooseFavorite(userId: string, deviceId: string) {
    // Every other device goes back to Normal, so an account has one favorite at most. Setting keys
    // that a map already has doesn't disturb the loop over it.
    const devices = this.roles.get(userId)!
    for (const [id, role] of devices)
      devices.set(id, { ...role, type: id === deviceId ? DeviceType.UserAssignedFavorite : DeviceType.Normal })
    this.tellDevices(userId)
  }

  private tellDevices(userId: string) {
    for (const socket of this.online)
      if (socket.userId === userId) socket.tell(CommonSocketMessage.DevicesUpdatedIn, {})
    // Also needed without a change of presence: a new favorite can alter by which device a user is
    // reached.
    this.refresh()
  }

  private listOnline = (userId: string) =>
    [...this.online].filter(socket => socket.userId === userId).map(({ process }) => process.deviceId)

  private register(socket: TestSocket) {
    if (!socket.oIsConnected) return
    const { userId, process } = socket
    // Removing before adding moves the socket to the end of the set, whose order readStatus relies
    // on. With A and B online, A registering again gives B, A, and A is then the latest.
    this.online.delete(socket)
    this.online.add(socket)
    // Read after the socket was added, so the list includes the device itself.
    const intDevices = this.listOnline(userId)
    socket.tell(CommonSocketMessage.RegisteredSessionIn, { calls: [], intDevices, requests: [], blocksVersion: 0 })
    this.tellOwn(socket, process.deviceId, true)
    this.refresh()
  }

  private tellOwn(from: TestSocket, deviceId: string, status: boolean) {
    for (const socket of this.online)
      if (socket !== from && socket.userId === from.userId)
        socket.tell(CommonSocketMessage.IntDeviceStatusIn, { deviceId, status })
  }

  leave(socket: TestSocket) {
    // A second call does nothing, so a device may be killed after it has disconnected without its
    // end being told twice.
    if (!this.online.delete(socket)) return
    this.tellOwn(socket, socket.process.deviceId, false)
    this.refresh()
  }

  private readStatus(kind: Kind, userId: string) {
    const devices = this.listOnline(userId)
    if (kind === 'user') return devices.length > 0
    if (kind === 'com') return true
    const favorite = devices.find(id => this.isFavorite(userId, id))
    // The favorite wins if it is online, otherwise the device that registered last; null when
    // nobody is there.
    return favorite ?? devices.at(-1) ?? null
  }

  private refresh() {
    for (const socket of this.online) for (const key of socket.watched.keys()) this.tellStatus(socket, key)
  }

  private tellStatus(socket: TestSocket, key: string) {
    const [kind, userId] = key.split(' ') as [Kind, string]
    const status = this.readStatus(kind, userId)
    // Only changes are told, so refresh can run over everything after any event without repeating
    // old news.
    if (socket.watched.get(key) === status) return
    socket.watched.set(key, status)
    const { type, field } = TOLD[kind]
    socket.tell(type, { userId, [field]: status })
  }

  hear(socket: TestSocket, type: string, { userId }: { userId: string }) {
    if (WATCHED[type]) {
      const key = `${WATCHED[type]} ${userId}`
      // Undefined equals none of the statuses, not even null, so a new watcher gets a first answer
      // in any case, also for a user who is offline.
      socket.watched.set(key, undefined)
      this.tellStatus(socket, key)
    } else if (UNWATCHED[type]) socket.watched.delete(`${UNWATCHED[type]} ${userId}`)
  }

  /** In place of the network's `fetch`. */
  async request(
    sockets: ReadonlyMap<string, TestSocket>,
    address: string,
    { method = 'GET', headers, body: text = '' }: { method?: string; headers?: HeadersInit; body?: string },
  ) {
    const { pathname, searchParams } = new URL(address)
    const path = pathname.replace('/api/', '')
    // The token is the user's id and the device's id with a space between, as AppDevice builds it.
    const [userId, deviceId] = (new Headers(headers).get('Authentication-Token') ?? '').split(' ')
    const wait = this.answer(path, text.length, deviceId)
    if (wait) await new Promise(resolve => setTimeout(resolve, wait))
    // Thrown before handle is reached, so an unanswered request leaves no trace: no mail is stored
    // and nobody is registered.
    if (wait === undefined) throw new TypeError('No answer')
    const body = text ? JSON.parse(text) : undefined
    const request = { method, path, query: searchParams, body, userId, deviceId }
    // Handled after the wait, so the effects of a slow request also come late. The sockets are
    // those that ran when it was sent; register checks again whether the socket is connected.
    const data = this.handle(request, sockets.get(deviceId))
    return { ok: true, status: 200, text: async () => JSON.stringify({ data }) }
  }

  private handle({ method, path, query, body, userId }: Request, socket?: TestSocket): unknown {
    const profile = (id: string) => ({ id, type: 'private_user', attributes: { name: { value: `Name ${id}` } } })
    switch (`${method} ${path}`) {
      case 'GET registered_accounts/me':
        return profile(userId)
      case 'GET registered_accounts/profile':
        return profile(query.get('quorl_id')!)
      case 'GET devices':
        return Array.from(this.roles.get(userId) ?? [], ([id, { type, isSyncEnabled, isBlocked }]) => ({
          ...{ device_id: id, name: id, notification_status: 1, country: 'Germany', city: '', kind: 1, os: 1 },
          ...{ device_type: codeOf(DEVICE_TYPE_CODES, type), browser_name: null, last_online_check: Date.now() },
          ...{ is_sync_enabled: isSyncEnabled, is_blocked: isBlocked },
        }))
      case 'POST registered_accounts/confirm_token':
        if (socket) this.register(socket)
        return {}
      case 'POST v2/qmails/bulk_send': {
        // One list in the order to, cc, bcc; a test can't tell from it which kind a receiver was.
        // All three must be present in the body.
        const to = [body.to, body.cc, body.bcc].flatMap(({ emails }) => emails)
        this.mails.push({
          userId,
          text: body.email_text,
          to,
          attachments: body.attachments,
          linked: body.linked_message,
        })
        return {}
      }
      default:
        // Whatever isn't modelled succeeds with an empty result: a list for reads and for the
        // check of deleted accounts, an object for the rest.
        return method === 'GET' || path.endsWith('check_deleted_accounts') ? [] : {}
    }
  }
}
