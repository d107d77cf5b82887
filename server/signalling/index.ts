/*
 * Runs signalling on an existing HTTP server: app instances connect over Socket.IO, users get
 * sessions on those connections, and their messages are checked and passed on. A new connection
 * has no session, so its messages are refused until registerSession has been called for the user
 * they name. Sessions are held both per connection and in `users`; registerSession fills the two
 * and endSession empties them. Call messages go through calls.apply and deliverCalls, the others
 * to `handlers`. Code that changes presence, blocks or consent must refresh the watchers
 * afterwards.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import type { Server as HttpServer } from 'node:http'
import type Database from 'better-sqlite3-multiple-ciphers'
import { Server, type Socket } from 'socket.io'
import type { News, NewsContent } from 'src/api/signals'
import { CommonSocketMessage, ConnectionSocketMessage } from 'src/api/socket-messages'
import type { Directory, Signalling } from '../contract'
import { type CallType, createCalls } from './calls'
import { Handshake, INCOMING, type Incoming, type IncomingType } from './incoming'
import type { Device, Outgoing } from './outgoing'
import { createRelations } from './relations'
import { type Status, type StatusKind, createWatchers } from './watchers'

type SignallingOptions = {
  /** Keeps blocks, consents and open requests, in tables of its own. */
  data: Database.Database
  /** Shared with the relay; who has credentials made from it may use that. */
  turnSecret?: string
  /** How long an app instance may take to show a sign of life when its user confirms at another one. */
  lifeSignMs?: number
}

/**
 * One running app. Several users can be registered on it. Anybody may name any device id when connecting: what is sent
 * to a user goes only where that user has confirmed.
 */
type Connection = {
  socket: Socket
  instanceId: string
  deviceId: string
  /**
   * Keyed by user id. The same Session objects are in `users`, so both maps have to change
   * together.
   */
  sessions: Map<string, Session>
  /** A user of it is at another app with the same device id. */
  isBusy: boolean
}

/** A user on a device. `contacted`: whom this session addressed, who may therefore answer it. */
type Session = { userId: string; connection: Connection; contacted: WeakSet<Session> }

const TURN_CREDENTIALS_MS = 12 * 60 * 60 * 1000
const MAX_MESSAGE_BYTES = 256 * 1024
const CALLS_CHECK_MS = 1000

/**
 * Whatever createCalls doesn't take. Handlers maps over it, so a new type in INCOMING that is no
 * CallType needs a handler before this compiles.
 */
type OwnType = Exclude<IncomingType, CallType>
type Handlers = { [T in OwnType]: (session: Session, payload: Incoming<T>) => void }

/** Call it once the HTTP server has its own request listener: from then on, /socket.io is answered here alone. */
export function createSignalling(httpServer: HttpServer, directory: Directory, options: SignallingOptions): Signalling {
  // Without a turnSecret, a random one is made at each start; credentials are still handed out
  // then, but a relay accepts them only if it has the same secret.
  const { data, turnSecret = randomBytes(32).toString('hex'), lifeSignMs = 3000 } = options
  const relations = createRelations(data)
  const instances = new Map<string, Connection>()
  /** User id, then device id. */
  const users = new Map<string, Map<string, Session>>()
  // Counted by reason: unknown type or failed schema, a channel without session on that
  // connection, and an action that isn't permitted. They are kept in memory and start at zero.
  const refused = { malformed: 0, foreignChannel: 0, notPermitted: 0 }

  // Engine.IO closes a connection that sends a larger message, so such a message doesn't get as
  // far as `handle`.
  const io = new Server(httpServer, { serveClient: false, maxHttpBufferSize: MAX_MESSAGE_BYTES })

  const onlineDevices = (userId: string) => [...(users.get(userId)?.keys() ?? [])]

  // A block in either direction outweighs earlier consent. The consent that counts is the
  // receiver's: if B wants to be asked, A may write once B has accepted A, while B writing to A
  // depends on A's own setting.
  const mayWrite = (fromId: string, toId: string) =>
    fromId === toId ||
    (!relations.eitherBlocks(fromId, toId) &&
      (!directory.wantsToBeAsked(toId) || relations.has(toId, 'accepted', fromId)))

  // The channel tells an app with several users which of them is meant. It and serverTime follow
  // the spread, so a payload can't replace them.
  const emit = <T extends keyof News>(session: Session, type: T, payload: NewsContent<T>) =>
    session.connection.socket.emit(type as string, { ...payload, channel: session.userId, serverTime: Date.now() })

  // Reaches registered devices only. For a user without any, the loop doesn't run and nothing is
  // kept for later.
  const sendToUser = <T extends keyof News>(
    userId: string,
    type: T,
    payload: NewsContent<T>,
    exceptDeviceId?: string,
  ) => {
    for (const [deviceId, session] of users.get(userId) ?? []) {
      if (deviceId !== exceptDeviceId) emit(session, type, payload)
    }
  }

  // Someone the target has blocked sees the target as offline. For the device kind, missing
  // permission and a target without sessions both give null, so the viewer can't tell them apart.
  const statusOf = (kind: StatusKind, { userId }: Session, targetId: string): Status => {
    if (kind === 'user') return users.has(targetId) && !relations.has(targetId, 'blocked', userId)
    const isPermitted = mayWrite(userId, targetId)
    if (kind === 'com') return isPermitted
    return isPermitted && users.has(targetId) ? directory.activeDevice(targetId, onlineDevices(targetId)) : null
  }
  const watchers = createWatchers<Session>(statusOf, (session, kind, userId, status) => {
    // The user and com kinds are always boolean, so any other value, null included, belongs to the
    // active device.
    if (typeof status !== 'boolean')
      emit(session, CommonSocketMessage.ActiveDeviceStatusIn, { userId, deviceId: status })
    else if (kind === 'user') emit(session, CommonSocketMessage.UserStatusIn, { userId, status })
    else emit(session, CommonSocketMessage.ComStatusIn, { userId, status })
  })

  const requestCommunication = (fromUserId: string, userId: string) => {
    // A request that is still open isn't announced again: calling three times in a row stores one
    // row and sends one message.
    const isSettled = relations.has(userId, 'asked', fromUserId) || relations.eitherBlocks(userId, fromUserId)
    // Where writing is permitted there is nothing to ask, unless the directory says that the user
    // is expected.
    if (isSettled || (mayWrite(fromUserId, userId) && !directory.isExpected(userId))) return
    // Stored before sending, because the user may have no session now. The request is then found
    // in the `requests` that registerSession sends, provided writing still isn't permitted.
    relations.ask(userId, fromUserId)
    sendToUser(userId, CommonSocketMessage.RequestComIn, { fromUserId })
  }

  const accept = (userId: string, otherId: string) => {
    relations.accept(userId, otherId)
    // Consent changes what statusOf returns to those who watch this user.
    watchers.refresh(userId)
  }

  const calls = createCalls({
    // Needs presence as well as permission, so a permitted user without a session counts as not
    // reached.
    reaches: (fromId, toId) => users.has(toId) && mayWrite(fromId, toId),
    isOnline: userId => users.has(userId),
    newId: randomUUID,
    now: Date.now,
  })
  const deliverCalls = (messages: Outgoing[]) => {
    for (const { userId, deviceId, exceptDeviceId, type, payload } of messages) {
      // Empty in two cases: deviceId is null, which means all devices of the user, or the named
      // device isn't registered now. The second case drops the message instead of spreading it to
      // the user's other devices.
      const session = deviceId && users.get(userId)?.get(deviceId)
      if (session) emit(session, type, payload)
      else if (!deviceId) sendToUser(userId, type, payload, exceptDeviceId)
    }
  }
  const callsCheck = setInterval(() => deliverCalls(calls.expire()), CALLS_CHECK_MS)
  // This timer alone doesn't keep the process running.
  callsCheck.unref()

  /** A signed-out user leaves the calls of that device; one whose connection broke may come back to them. */
  const endSession = (session: Session, isSignedOut: boolean) => {
    const { userId, connection } = session
    const device: Device = { userId, deviceId: connection.deviceId }
    // Leaves both maps before anything is sent: the status message below then goes only to the
    // user's remaining devices, and refresh works from who is still there.
    connection.sessions.delete(userId)
    users.get(userId)?.delete(device.deviceId)
    // users.has stands for "online" throughout, so an empty inner map would leave the user looking
    // present.
    if (!users.get(userId)?.size) users.delete(userId)
    watchers.forget(session)
    if (isSignedOut) deliverCalls(calls.leaveAll(device))
    else calls.suspend(device)
    sendToUser(userId, CommonSocketMessage.IntDeviceStatusIn, { deviceId: device.deviceId, status: false })
    watchers.refresh(userId)
  }

  const closeConnection = (connection: Connection) => {
    // After a reconnect the entry already belongs to the new connection. Without the comparison,
    // closing the old one would remove its successor.
    if (instances.get(connection.instanceId) === connection) instances.delete(connection.instanceId)
    for (const session of [...connection.sessions.values()]) endSession(session, false)
  }

  /** A device that lost power or network leaves a socket behind that looks open for a while. */
  const askForLife = ({ socket: { conn } }: Connection, done: (isAlive: boolean) => void) => {
    // The first of heartbeat, close and timeout wins and removes the other two, so `done` runs
    // once. The timer shares onClose, so silence counts as no longer alive.
    const settle = (isAlive: boolean) => {
      clearTimeout(timer)
      conn.off('heartbeat', onHeartbeat)
      conn.off('close', onClose)
      done(isAlive)
    }
    // Engine.IO emits heartbeat when the pong to a ping arrives.
    const onHeartbeat = () => settle(true)
    const onClose = () => settle(false)
    const timer = setTimeout(onClose, lifeSignMs)
    conn.on('heartbeat', onHeartbeat)
    conn.on('close', onClose)
    // Socket.IO's regular ping, only sooner than its turn; it has no public name.
    ;(conn as unknown as { sendPacket(type: string): void }).sendPacket('ping')
  }

  /** Two apps must not work on one user's databases: the first one stays, if it is still there. */
  const settleRivalry = ({ userId, connection }: Session, rival: Connection) =>
    askForLife(connection, isAlive => {
      // Disconnecting leads to closeConnection, which frees the user and device. The rival isn't
      // registered by this; that takes another registerSession call.
      if (!isAlive) connection.socket.disconnect(true)
      // The user may also have left the first app while the answer was awaited; then there is no
      // conflict any more.
      if (!isAlive || !connection.sessions.has(userId)) return
      // Never set back on this connection: registerSession refuses it until the app connects anew.
      // All users of the rival lose their sessions, not just the disputed one.
      rival.isBusy = true
      for (const session of [...rival.sessions.values()]) endSession(session, false)
      rival.socket.emit(CommonSocketMessage.BusyDevice, { serverTime: Date.now() })
    })

  const registerSession = (userId: string, deviceId: string, instanceId: string) => {
    const connection = instances.get(instanceId)
    // An instance that isn't connected gives undefined, which differs from the device id, so the
    // same test refuses it.
    if (connection?.deviceId !== deviceId || connection.isBusy) return false
    const known = users.get(userId)?.get(deviceId)
    // The answer is false at once, while the check of the first app may take up to lifeSignMs.
    // With the default, an app that has gone silent is dropped after 3 seconds, and a later
    // attempt can succeed.
    if (known && known.connection !== connection) {
      settleRivalry(known, connection)
      return false
    }
    // Registering again on the same connection keeps the session and its `contacted`. The app gets
    // its state anew, but the user's other devices aren't told a second time.
    const session = known ?? { userId, connection, contacted: new WeakSet<Session>() }
    connection.sessions.set(userId, session)
    users.set(userId, (users.get(userId) ?? new Map<string, Session>()).set(deviceId, session))
    // Has to follow the entry in `users`, since deliverCalls and the isOnline given to createCalls
    // both look there.
    deliverCalls(calls.resume({ userId, deviceId }))
    emit(session, CommonSocketMessage.RegisteredSessionIn, {
      calls: calls.listFor({ userId, deviceId }),
      intDevices: onlineDevices(userId),
      // Who asked before the user had registered may need no answer.
      requests: relations.list(userId, 'asked').filter(fromUserId => !mayWrite(fromUserId, userId)),
      blocksVersion: relations.blocksVersion(userId),
    })
    if (!known) {
      sendToUser(userId, CommonSocketMessage.IntDeviceStatusIn, { deviceId, status: true }, deviceId)
      watchers.refresh(userId)
    }
    return true
  }

  /** Between two devices of different users: only where writing is permitted, or as an answer to who was. */
  const relay = <T extends ConnectionSocketMessage & keyof News>(
    session: Session,
    type: T,
    userId: string,
    deviceId: string,
    content: Omit<NewsContent<T>, 'userId' | 'deviceId'>,
  ) => {
    // A device that isn't registered gets nothing, and this isn't counted as refused.
    const target = users.get(userId)?.get(deviceId)
    if (!target) return
    // Example: A may write to B, but A wants to be asked and hasn't accepted B. A's offer puts B's
    // session into A's `contacted`, and so B's answer passes the test below. As sessions are the
    // keys, this ends when either side gets a new one; a block ends it at once.
    if (mayWrite(session.userId, userId)) session.contacted.add(target)
    else if (relations.eitherBlocks(session.userId, userId) || !target.contacted.has(session)) {
      refused.notPermitted++
      return
    }
    // Incoming, these two fields name the receiver; outgoing, they name the sender.
    const from = { userId: session.userId, deviceId: session.connection.deviceId }
    emit(target, type, { ...from, ...content } as unknown as NewsContent<T>)
  }

  const handlers: Handlers = {
    [CommonSocketMessage.LogoutOut]: session => endSession(session, true),
    [CommonSocketMessage.GetBlocksOut]: session => {
      const { userId } = session
      const blocks = relations.list(userId, 'blocked')
      emit(session, CommonSocketMessage.BlocksIn, { version: relations.blocksVersion(userId), blocks })
    },
    [CommonSocketMessage.UpdateBlockOut]: ({ userId }, { userId: otherId, status }) => {
      relations.block(userId, otherId, status)
      // Read after the change, so that the version sent already includes it. The device that asked
      // gets the message too.
      const version = relations.blocksVersion(userId)
      sendToUser(userId, CommonSocketMessage.UpdatedBlocksIn, { version, blocks: { [otherId]: status } })
      // Both users are refreshed because a block stops writing in both directions.
      watchers.refresh(userId)
      watchers.refresh(otherId)
    },
    [CommonSocketMessage.SubscribeUserStatusOut]: (session, { userId }) => watchers.watch(session, 'user', userId),
    [CommonSocketMessage.UnsubscribeUserStatusOut]: (session, { userId }) => watchers.unwatch(session, 'user', userId),
    [CommonSocketMessage.SubscribeComStatusOut]: (session, { userId }) => watchers.watch(session, 'com', userId),
    [CommonSocketMessage.UnsubscribeComStatusOut]: (session, { userId }) => watchers.unwatch(session, 'com', userId),
    [CommonSocketMessage.SubscribeActiveDeviceStatusOut]: (session, { userId }) =>
      watchers.watch(session, 'device', userId),
    [CommonSocketMessage.UnsubscribeActiveDeviceStatusOut]: (session, { userId }) =>
      watchers.unwatch(session, 'device', userId),
    [CommonSocketMessage.GetTurnCredentialsOut]: session => {
      // Time-limited TURN credentials: the relay can verify them from the shared secret without a
      // lookup. The username carries the expiry in seconds, the app gets it in milliseconds:
      // issued at 1,700,000,000,000, expireAt is 1,700,043,200,000 and the username begins with
      // 1700043200.
      const expireAt = Date.now() + TURN_CREDENTIALS_MS
      const username = `${Math.floor(expireAt / 1000)}:${session.userId}`
      const password = createHmac('sha1', turnSecret).update(username).digest('base64')
      emit(session, CommonSocketMessage.TurnCredentialsUpdatedIn, { username, password, expireAt })
    },
    // The schema admits only `answer: true`, so the message itself is the consent.
    [CommonSocketMessage.RequestComOut]: ({ userId }, { userId: otherId }) => accept(userId, otherId),
    [ConnectionSocketMessage.DescOut]: (session, { userId, deviceId, description }) =>
      relay(session, ConnectionSocketMessage.DescIn, userId, deviceId, { description }),
    [ConnectionSocketMessage.IceOut]: (session, { userId, deviceId, candidate }) =>
      relay(session, ConnectionSocketMessage.IceIn, userId, deviceId, { candidate }),
  }

  const isOwnType = (type: IncomingType): type is OwnType => Object.hasOwn(handlers, type)

  const handle = (connection: Connection, type: string, payload: unknown) => {
    // Without hasOwn, a type such as "constructor" would find an inherited function that has no
    // safeParse.
    const parsed = Object.hasOwn(INCOMING, type) && INCOMING[type as IncomingType].safeParse(payload)
    if (!parsed || !parsed.success) {
      refused.malformed++
      return
    }
    // The channel is the sender's claim. It counts only if that user has a session on this very
    // connection.
    const session = connection.sessions.get(parsed.data.channel)
    if (!session) {
      refused.foreignChannel++
      return
    }
    const known = type as IncomingType
    if (isOwnType(known)) {
      ;(handlers[known] as (session: Session, payload: unknown) => void)(session, parsed.data)
      return
    }
    const call = parsed.data as Incoming<CallType>
    // Consent may be missing: then the call doesn't ring, but the other one learns of the wish.
    if ('participants' in call) for (const userId of call.participants) requestCommunication(session.userId, userId)
    if ('newParticipant' in call) requestCommunication(session.userId, call.newParticipant)
    const messages = calls.apply({ userId: session.userId, deviceId: connection.deviceId }, known as CallType, call)
    // An empty array is truthy and means success with nothing to send; only a missing result
    // counts as refused.
    if (messages) deliverCalls(messages)
    else refused.notPermitted++
  }

  // A valid handshake leaves `error` undefined, which lets the socket in. This runs before the
  // connection event, so the parse there works on data that has already passed.
  io.use((socket, next) => next(Handshake.safeParse(socket.handshake.auth).error && new Error('Invalid handshake')))

  io.on('connection', socket => {
    const { instanceId, deviceId } = Handshake.parse(socket.handshake.auth)
    const before = instances.get(instanceId)
    const connection: Connection = { socket, instanceId, deviceId, sessions: new Map(), isBusy: false }
    // Replaced before the old connection is closed, so that closeConnection leaves the new entry
    // alone. The old sessions end here at once; the disconnect event that follows finds none left.
    instances.set(instanceId, connection)
    if (before) {
      closeConnection(before)
      before.socket.disconnect(true)
    }
    socket.on('disconnect', () => closeConnection(connection))
    socket.onAny((type: string, payload: unknown) => {
      // A failure costs only this message: the socket stays open and the next one is handled.
      try {
        handle(connection, type, payload)
      } catch (error) {
        console.error(`Signalling message ${type} failed`, error)
      }
    })
    socket.emit(CommonSocketMessage.AppUpdateIn, { ...directory.versions(), serverTime: Date.now() })
  })

  return {
    registerSession,
    forget: relations.forget,
    sendToUser,
    requestCommunication,
    accept,
    mayWrite,
    accountChanged: watchers.refresh,
    // Goes to every connected app, even one without a session, and therefore carries no channel.
    broadcast: (type, payload) => io.emit(type, { ...payload, serverTime: Date.now() }),
    isOnline: (userId, deviceId) => (deviceId ? !!users.get(userId)?.has(deviceId) : users.has(userId)),
    logOut(userId, deviceId) {
      for (const session of [...(users.get(userId)?.values() ?? [])]) {
        if (deviceId && session.connection.deviceId !== deviceId) continue
        // Sent before the session ends and without a channel. The socket stays open, as other
        // users may be registered on it.
        session.connection.socket.emit(CommonSocketMessage.LogoutIn, { userId, serverTime: Date.now() })
        endSession(session, true)
      }
    },
    dropSockets(deviceId) {
      // Closes the transport instead of disconnecting the socket: by default a Socket.IO client
      // reconnects by itself after the former, but not after the latter. Calls are suspended, not
      // left.
      for (const socket of io.sockets.sockets.values())
        if (!deviceId || socket.handshake.auth.deviceId === deviceId) socket.conn.close()
    },
    // Holds counts only, no ids; `refused` is copied so that a caller can't alter the counters.
    publicState: () => ({
      instances: instances.size,
      users: users.size,
      watched: watchers.size,
      calls: calls.size,
      busyDevices: [...instances.values()].filter(({ isBusy }) => isBusy).length,
      refused: { ...refused },
    }),
    async close() {
      clearInterval(callsCheck)
      // This also closes the HTTP server that Socket.IO is attached to.
      await io.close()
    },
  }
}
