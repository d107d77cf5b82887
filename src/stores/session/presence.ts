/*
 * Stands between the socket and the status stores. Incoming messages are passed to the store they
 * concern, and requests to watch somebody or stop watching go out as orders, provided the session
 * is registered. When the registration changes, the stores either renew their subscriptions or
 * forget what they knew, which makes up for orders that were dropped in between.
 */
import { loseNothing } from 'src/api/socket-api'
import type { News, Orders } from 'src/api/signals'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { SessionStore } from './session-store'

/** What needs no more than somebody's id: whoever is watched, or no longer. */
type Watching = CommonSocketMessage &
  { [T in keyof Orders]: { channel: string; userId: string } extends Orders[T] ? T : never }[keyof Orders]
/**
 * The members of the session that are used here; a further one has to be added before the code
 * below compiles.
 */
type Needs =
  | 'oRegisteredToSocket'
  | 'usersStatusesStore'
  | 'comStatusesStore'
  | 'activeDeviceStatusesStore'
  | 'devicesStore'
  | 'send'

/** Who is online, and who may be written to: asks the server about those who are watched, and tells their stores. */
export class Presence {
  readonly _id = makeTraceId('Presence')

  constructor(private readonly session: Pick<SessionStore, Needs>) {}

  /** Nothing is known while the server doesn't know the session. */
  handleRegistration(registered: boolean) {
    for (const store of [
      this.session.usersStatusesStore,
      this.session.comStatusesStore,
      this.session.activeDeviceStatusesStore,
    ]) {
      // Old statuses are reset rather than kept, since no changes are reported while the session
      // is unregistered.
      if (registered) store.refreshAllSubscriptions()
      else store.resetAllStatuses()
    }
  }

  @bind @log('payload') handleMessageUserStatusIn(payload: News[CommonSocketMessage.UserStatusIn]) {
    this.session.usersStatusesStore.updateStatus(payload.userId, payload.status)
  }
  @bind @log('payload') handleMessageComStatusIn(payload: News[CommonSocketMessage.ComStatusIn]) {
    this.session.comStatusesStore.updateStatus(payload.userId, payload.status)
  }
  /**
   * Unlike the two above, this passes on a device's id, not a status.
   */
  @bind @log('payload') handleMessageActiveDeviceStatusIn(payload: News[CommonSocketMessage.ActiveDeviceStatusIn]) {
    this.session.activeDeviceStatusesStore.updateStatus(payload.userId, payload.deviceId)
  }
  /**
   * The session may have no devices store; the message is then ignored.
   */
  @bind @log('payload') handleMessageIntDeviceStatusIn(payload: News[CommonSocketMessage.IntDeviceStatusIn]) {
    this.session.devicesStore?.updateDeviceStatus(payload.deviceId, payload.status)
  }
  @bind @log() handleMessageDevicesUpdatedIn() {
    // The message brings no data, so the devices are fetched anew. If that fails, the error is
    // dropped here.
    this.session.devicesStore?.getDevices().catch(() => undefined)
  }
  /** Nothing is kept for later: the registration subscribes again whoever is still watched. */
  private sendRegistered(type: Watching, userId: string) {
    // `Watching` admits just those orders for which a channel and a user id are enough, so one
    // that needs more doesn't compile here.
    if (this.session.oRegisteredToSocket) this.session.send(type, loseNothing, { userId })
  }

  /**
   * This and the handlers below differ in the order they send. They are bound, so they can be
   * handed over as plain callbacks.
   */
  @bind @log('userId') handleSubscribeUserStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeUserStatusOut, userId)
  }
  @bind @log('userId') handleUnsubscribeUserStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeUserStatusOut, userId)
  }
  @bind @log('userId') handleSubscribeComStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeComStatusOut, userId)
  }
  @bind @log('userId') handleUnsubscribeComStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeComStatusOut, userId)
  }
  @bind @log('userId') handleSubscribeActiveDeviceStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeActiveDeviceStatusOut, userId)
  }
  @bind @log('userId') handleUnsubscribeActiveDeviceStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeActiveDeviceStatusOut, userId)
  }
}
