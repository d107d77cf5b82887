/*
 * Keeps a session registered on the socket and passes the messages for its user on to the stores
 * concerned. A socket that comes up, or a change of oShouldRemoveDevice, leads to
 * registerOnSocket(), which confirms the token over REST; the message that the server then sends
 * on the socket sets oRegisteredToSocket. A reaction to that flag refreshes the status stores, and
 * a lost connection clears the flag and resets them. Subscriptions are sent only while the flag is
 * set. A guest who loses the registration is removed after a delay unless it returns in time.
 */
import { actionBound, compareStructural, observable, reaction } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { RestData, RetryOptions } from 'src/api/rest-core'
import {
  CallSocketMessage,
  CommonSocketMessage,
  type CommonSocketPayloads,
  ConnectionSocketMessage,
} from 'src/api/socket-messages'
import { BaseStore, type SocketSubscription } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { TimerRegistry } from 'src/core/timer-registry'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { RootStore } from '../root-store'
import { type GuestData, SessionAccount } from './session-account'

/** Repeated for ever, until the session ends or a newer call takes over; only a refusal is an answer. */
export const SOCKET_REGISTRATION_RETRY = {
  retries: Number.POSITIVE_INFINITY,
  delayMs: 5000,
  jitterMs: 1000,
  statuses: [408, 425, 429],
} satisfies RetryOptions
/**
 * How long an unanswered request for credentials holds back the next one.
 */
const TURN_CREDENTIALS_WAIT_MS = 10_000
/**
 * Two minutes for a guest to be registered again.
 */
const GUEST_REMOVE_DELAY_MS = 120_000

type Payload<T extends keyof CommonSocketPayloads> = CommonSocketPayloads[T]

/** The server side of a session: its registration on the socket, and the messages that it hears there. */
export abstract class SessionServer extends SessionAccount {
  /**
   * Stays true when the connection is lost, unlike oRegisteredToSocket: it tells that a
   * registration was completed at least once.
   */
  wasRegisteredOnSocket = false
  /**
   * The status is true while a request for credentials is out; the timeout ends that state if no
   * answer comes.
   */
  waitingTurnCredentials: { status: boolean; timeout?: ReturnType<typeof setTimeout> } = { status: false }
  /**
   * The number of the latest confirmation; a run that holds a lower one has been overtaken.
   */
  private registrationRun = 0

  @observable accessor oRegisteredToSocket = false
  /** Another device of the account must be removed first; until then nothing is registered. */
  @observable accessor oShouldRemoveDevice: boolean

  constructor(
    root: RootStore,
    userId: string,
    isGuest: boolean,
    guestData: GuestData | null,
    db: PrivateSQL,
    token: string,
    shouldRemoveDevice: boolean,
  ) {
    super(root, userId, isGuest, guestData, db, token)
    this.oShouldRemoveDevice = shouldRemoveDevice
  }

  /** Once all stores are there. */
  protected listen() {
    const { socketApi } = this._root
    // A reaction runs its effect on a change, not for the value it finds: a socket that is already
    // up at this point sets off no registration from here. The first reaction builds a new array
    // each time, which would count as a change without the structural comparison.
    this.setupReactions(
      reaction(() => [this.oUserRemoteData, this.userSettingsStore.oInitialized], this.handleUserRemoteDataUpdated, {
        equals: compareStructural,
      }),
      reaction(
        () => socketApi.oIsConnected,
        connected => void this.handleSocketConnectedChanged(connected),
      ),
      reaction(() => this.oRegisteredToSocket, this.handleSocketRegisteredChanged),
      reaction(
        () => this.oShouldRemoveDevice,
        () => void this.handleShouldRemoveDeviceChanged(),
      ),
    )
    // The handlers written as arrow functions look up their store when a message arrives, not now.
    // While there is no callManagerStore, call messages are dropped.
    const handlers: [type: string, callback: SocketSubscription['callback']][] = [
      [CommonSocketMessage.RegisteredSessionIn, this.handleMessageRegisteredSessionIn],
      [CommonSocketMessage.TurnCredentialsUpdatedIn, this.handleMessageTurnCredentialsUpdatedIn],
      [CommonSocketMessage.UserStatusIn, this.handleMessageUserStatusIn],
      [CommonSocketMessage.ComStatusIn, this.handleMessageComStatusIn],
      [CommonSocketMessage.ActiveDeviceStatusIn, this.handleMessageActiveDeviceStatusIn],
      [CommonSocketMessage.IntDeviceStatusIn, this.handleMessageIntDeviceStatusIn],
      [CommonSocketMessage.DevicesUpdatedIn, this.handleMessageDevicesUpdatedIn],
      [CommonSocketMessage.AdministratorUpdatedIn, this.handleMessageAdministratorUpdatedIn],
      [CommonSocketMessage.RequestComIn, this.handleMessageRequestComIn],
      [ConnectionSocketMessage.DescIn, message => this.connectionsManager.handleMessageDescIn(message)],
      [ConnectionSocketMessage.IceIn, message => this.connectionsManager.handleMessageIceIn(message)],
      [CallSocketMessage.RequestIn, message => this.callManagerStore?.handleMessageRequestIn(message)],
      [CallSocketMessage.MergedIn, message => this.callManagerStore?.handleMessageMergedIn(message)],
    ]
    this.setupSocketMessages(socketApi, this.userId, ...handlers.map(([type, callback]) => ({ type, callback })))
  }

  private get connectionsManager() {
    return this.jobsManagerStore.connectionsManager
  }

  @bind @log('emitSocketMessage', ['message']) emitSocketMessage(message: { type: string; payload: object }) {
    this._root.socketApi.emit(message)
  }

  protected send(type: CommonSocketMessage, payload: object = {}) {
    // The payload is spread last, so one with a channel of its own would replace the user's.
    this.emitSocketMessage({ type, payload: { channel: this.userId, ...payload } })
  }

  /**
   * Asked when a registration begins and again while it is being retried, so that a session that
   * ends, a socket that goes down or a device that gets blocked in between also ends the attempts.
   */
  private get shouldRegister() {
    const { oIsConnected, oDeviceBlocked } = this._root.socketApi
    return !this.destroyed && !this.oShouldRemoveDevice && oIsConnected && !oDeviceBlocked
  }

  /** Confirms the token until the server takes it; "c:rsi" on the socket that is up then completes the registration. */
  @bind @log('registerOnSocket') async registerOnSocket(): Promise<void> {
    if (!this.shouldRegister) return
    const run = ++this.registrationRun // a newer confirmation takes over from one that is still trying
    // If the connection drops and returns while run 1 is still trying, the new call makes the
    // counter 2. Run 1 then fails this test, stops trying and reports no errors, while run 2 goes
    // on.
    const isCurrent = () => run === this.registrationRun && this.shouldRegister
    const retry = { ...SOCKET_REGISTRATION_RETRY, shouldContinue: isCurrent }
    const { instanceId } = this._root.socketApi
    const { success, errors } = await this.confirmToken({ ...this.cPrivateRestData, instanceId, retry }, isCurrent)
    if (!success && isCurrent()) errors.forEach(BaseStore.emitError)
  }

  private async confirmToken(restData: RestData, isCurrent: () => boolean) {
    if (this.isGuest) return RestApi.confirmGuestToken(this.userId, restData)
    // Who can't be reached by push messages can still use the app.
    const push = (await this.devicesStore?.getToken().catch(() => null)) ?? null
    // Without a push result all four are null, and the token is confirmed all the same.
    const { token = null, oldToken = null, voipToken = null, oldVoipToken = null } = push ?? {}
    const result = await RestApi.confirmToken(this.userId, token, oldToken, voipToken, oldVoipToken, restData)
    // Noted only after the server has taken the tokens, and not by a run that has been overtaken.
    // Without a push result there is nothing to note.
    if (result.success && push && isCurrent()) await this.devicesStore?.tokenUpdatedOnBackend(token, voipToken)
    return result
  }

  @bind @log('handleSocketConnectedChanged', ['connected']) async handleSocketConnectedChanged(connected: boolean) {
    // A registration doesn't outlive its connection. The flag rises again only with the server's
    // message, not with the connection itself.
    if (!connected) return this.setRegisteredToSocket(false)
    await this.registerOnSocket()
    globalThis.INIT_LOGGER?.log(`USER-${this.userId}-ONLINE`)
  }

  @bind @log('handleShouldRemoveDeviceChanged') async handleShouldRemoveDeviceChanged() {
    // Runs for a change in either direction; while a device still has to be removed,
    // registerOnSocket() returns at once.
    await this.registerOnSocket()
  }

  @bind @log('handleSocketRegisteredChanged', ['registered']) handleSocketRegisteredChanged(registered: boolean) {
    // Without a registration no updates can be expected, so the known statuses are reset rather
    // than left to grow old. Once it is back, the stores subscribe again.
    for (const store of [this.usersStatusesStore, this.comStatusesStore, this.activeDeviceStatusesStore]) {
      if (registered) store.refreshAllSubscriptions()
      else store.resetAllStatuses()
    }
    if (!this.isGuest) return
    if (registered) this.stopGuestRemoveTimer()
    else this.startGuestRemoveTimer()
  }

  /** One for each guest: several may lose their registration together. */
  private get guestRemoveTimer() {
    return `GUEST_REMOVE_TIMER-${this.userId}`
  }

  @bind @log('startGuestRemoveTimer') startGuestRemoveTimer() {
    TimerRegistry.timeout(this.guestRemoveTimer, () => this.removeItself(), GUEST_REMOVE_DELAY_MS)
  }

  @bind @log('stopGuestRemoveTimer') stopGuestRemoveTimer() {
    TimerRegistry.remove(this.guestRemoveTimer)
  }

  @bind @log('handleMessageRegisteredSessionIn', ['payload']) async handleMessageRegisteredSessionIn(
    payload: Payload<CommonSocketMessage.RegisteredSessionIn>,
  ) {
    this.callManagerStore?.actualizeActiveCalls(payload.calls)
    // If the flag was false, its reaction runs before the next line: the status stores are
    // refreshed and a guest's timer is stopped. The calls have been brought up to date by then.
    this.setRegisteredToSocket(true)
    this.devicesStore?.setOnlineDevices(payload.intDevices)
    // A failure here must not keep the registration from being completed below.
    await this.communicationStore.updateComRequests(payload.requests).catch(() => undefined)
    // The session may have ended during the wait; nothing more may be sent for it then.
    if (this.destroyed) return
    this.wasRegisteredOnSocket = true
    // With version 4 here and 5 in the payload the blocks are requested; with 5 on both sides
    // nothing is sent.
    if (payload.blocksVersion > this.userSettingsStore.oBlocksVersion) this.send(CommonSocketMessage.GetBlocksOut)
    this.actualizeTurnCredentials()
  }

  @bind @log('actualizeTurnCredentials') actualizeTurnCredentials() {
    // One request at a time: whoever calls while an answer is awaited gets no second one.
    if (this.waitingTurnCredentials.status) return
    const credentials = this.userSettingsStore.oTurnCredentials
    // At the very moment of expireAt the credentials already count as expired. Missing ones are
    // requested, too.
    if (credentials && Date.now() < credentials.expireAt) return
    // When the time is up, nothing is sent again by itself; only the next call may ask once more.
    const timeout = setTimeout(() => (this.waitingTurnCredentials = { status: false }), TURN_CREDENTIALS_WAIT_MS)
    this.waitingTurnCredentials = { status: true, timeout }
    this.send(CommonSocketMessage.GetTurnCredentialsOut)
  }

  @bind @log('handleMessageTurnCredentialsUpdatedIn', ['payload']) handleMessageTurnCredentialsUpdatedIn({
    username,
    password,
    expireAt,
  }: Payload<CommonSocketMessage.TurnCredentialsUpdatedIn>) {
    // Stored before the connections are told below, so that the new credentials are in place when
    // they react.
    this.userSettingsStore.setTurnCredentials({ username, password, expireAt })
    // Left running, this timer could later end the waiting state of a newer request. Credentials
    // that come unasked have no timer, which does no harm.
    clearTimeout(this.waitingTurnCredentials.timeout)
    this.waitingTurnCredentials = { status: false }
    for (const call of this.callManagerStore?.oCalls.values() ?? []) {
      for (const participant of call.oParticipants) participant.connection.handleTurnCredentialsChanged()
    }
  }

  @bind @log('handleMessageUserStatusIn', ['payload']) handleMessageUserStatusIn(
    payload: Payload<CommonSocketMessage.UserStatusIn>,
  ) {
    this.usersStatusesStore.updateStatus(payload.userId, payload.status)
  }
  @bind @log('handleMessageComStatusIn', ['payload']) handleMessageComStatusIn(
    payload: Payload<CommonSocketMessage.ComStatusIn>,
  ) {
    this.comStatusesStore.updateStatus(payload.userId, payload.status)
  }
  @bind @log('handleMessageActiveDeviceStatusIn', ['payload']) handleMessageActiveDeviceStatusIn(
    payload: Payload<CommonSocketMessage.ActiveDeviceStatusIn>,
  ) {
    this.activeDeviceStatusesStore.updateStatus(payload.userId, payload.deviceId)
  }
  @bind @log('handleMessageIntDeviceStatusIn', ['payload']) handleMessageIntDeviceStatusIn(
    payload: Payload<CommonSocketMessage.IntDeviceStatusIn>,
  ) {
    this.devicesStore?.updateDeviceStatus(payload.deviceId, payload.status)
  }
  @bind @log('handleMessageDevicesUpdatedIn') handleMessageDevicesUpdatedIn() {
    // Only the arrival of the message counts: the devices are loaded anew, and a failed load is
    // passed over in silence.
    this.devicesStore?.getDevices().catch(() => undefined)
  }
  @bind @log('handleMessageRequestComIn', ['payload']) handleMessageRequestComIn(
    payload: Payload<CommonSocketMessage.RequestComIn>,
  ) {
    // Before the registration is complete, requests are left to handleMessageRegisteredSessionIn,
    // which passes on those listed in its payload.
    if (!this.oRegisteredToSocket) return
    this.communicationStore.updateComRequests([payload.fromUserId]).catch(() => undefined)
  }

  /** Nothing is kept for later: the registration subscribes again whoever is still watched. */
  private sendRegistered(type: CommonSocketMessage, userId: string) {
    if (this.oRegisteredToSocket) this.send(type, { userId })
  }

  @bind @log('handleSubscribeUserStatus', ['userId']) handleSubscribeUserStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeUserStatusOut, userId)
  }
  @bind @log('handleUnsubscribeUserStatus', ['userId']) handleUnsubscribeUserStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeUserStatusOut, userId)
  }
  @bind @log('handleSubscribeComStatus', ['userId']) handleSubscribeComStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeComStatusOut, userId)
  }
  @bind @log('handleUnsubscribeComStatus', ['userId']) handleUnsubscribeComStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeComStatusOut, userId)
  }
  @bind @log('handleSubscribeActiveDeviceStatus', ['userId']) handleSubscribeActiveDeviceStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.SubscribeActiveDeviceStatusOut, userId)
  }
  @bind @log('handleUnsubscribeActiveDeviceStatus', ['userId']) handleUnsubscribeActiveDeviceStatus(userId: string) {
    this.sendRegistered(CommonSocketMessage.UnsubscribeActiveDeviceStatusOut, userId)
  }

  /**
   * Setting the value that is already there sets off no reaction: neither the statuses nor a
   * guest's timer are touched.
   */
  @actionBound @log('setRegisteredToSocket', ['value']) setRegisteredToSocket(value: boolean) {
    this.oRegisteredToSocket = value
  }
  /**
   * Through the reaction in listen(), a change to false starts the registration that was held back
   * until then.
   */
  @actionBound @log('setShouldRemoveDevice', ['value']) setShouldRemoveDevice(value: boolean) {
    this.oShouldRemoveDevice = value
  }
}
