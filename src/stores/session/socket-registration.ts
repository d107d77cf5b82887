import { actionBound, observable } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import type { RestData, RetryOptions } from 'src/api/rest-core'
import { loseNothing } from 'src/api/socket-api'
import type { News } from 'src/api/signals'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { SessionStore } from './session-store'
import type { TurnAccess } from './turn-access'

/** Repeated for ever, until the session ends or a newer call takes over; only a refusal is an answer. */
export const SOCKET_REGISTRATION_RETRY = {
  retries: Number.POSITIVE_INFINITY,
  delayMs: 5000,
  jitterMs: 1000,
  statuses: [408, 425, 429],
} satisfies RetryOptions

type Needs =
  | '_root'
  | 'userId'
  | 'isGuest'
  | 'destroyed'
  | 'cPrivateRestData'
  | 'userSettingsStore'
  | 'devicesStore'
  | 'communicationStore'
  | 'callManagerStore'
  | 'contactsStore'
  | 'send'

/** A session counts as online once the server on the other end of the socket knows it. */
export class SocketRegistration {
  readonly _id = makeTraceId('SocketRegistration')
  wasRegisteredOnSocket = false
  /** The server hears this session. Its stores are told only once they agree with what the server says of them. */
  isKnown = false
  private registrationRun = 0

  @observable accessor oRegisteredToSocket = false
  /** Another device of the account must be removed first; until then nothing is registered. */
  @observable accessor oShouldRemoveDevice: boolean

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly turn: TurnAccess,
    shouldRemoveDevice: boolean,
  ) {
    this.oShouldRemoveDevice = shouldRemoveDevice
  }

  private get shouldRegister() {
    const { oIsConnected, oDeviceBlocked } = this.session._root.socketApi
    return !this.session.destroyed && !this.oShouldRemoveDevice && oIsConnected && !oDeviceBlocked
  }

  /** Confirms the token until the server takes it; "c:rsi" on the socket that is up then completes the registration. */
  @bind @log() async registerOnSocket(): Promise<void> {
    if (!this.shouldRegister) return
    const run = ++this.registrationRun // a newer confirmation takes over from one that is still trying
    const isCurrent = () => run === this.registrationRun && this.shouldRegister
    const retry = { ...SOCKET_REGISTRATION_RETRY, shouldContinue: isCurrent }
    const { instanceId } = this.session._root.socketApi
    const { success, errors } = await this.confirmToken(
      { ...this.session.cPrivateRestData, instanceId, retry },
      isCurrent,
    )
    if (!success && isCurrent()) errors.forEach(BaseStore.emitError)
  }

  private async confirmToken(restData: RestData, isCurrent: () => boolean) {
    if (this.session.isGuest) return RestApi.confirmGuestToken(this.session.userId, restData)
    // Who can't be reached by push messages can still use the app.
    const push = (await this.session.devicesStore?.getToken().catch(() => null)) ?? null
    const { token = null, oldToken = null, voipToken = null, oldVoipToken = null } = push ?? {}
    const result = await RestApi.confirmToken(this.session.userId, token, oldToken, voipToken, oldVoipToken, restData)
    if (result.success && push && isCurrent()) await this.session.devicesStore?.tokenUpdatedOnBackend(token, voipToken)
    return result
  }

  @bind @log('connected') async handleSocketConnectedChanged(connected: boolean) {
    if (!connected) {
      this.isKnown = false
      return this.setRegisteredToSocket(false)
    }
    await this.registerOnSocket()
    globalThis.INIT_LOGGER?.log(`USER-${this.session.userId}-ONLINE`)
  }

  @bind @log() async handleShouldRemoveDeviceChanged() {
    await this.registerOnSocket()
  }

  @bind @log('payload') async handleMessageRegisteredSessionIn(payload: News[CommonSocketMessage.RegisteredSessionIn]) {
    const isBack = !this.isKnown
    this.isKnown = true
    // Confirmed twice, the server has missed nothing; only its list has: what began here while that was on its way.
    if (isBack) this.session.callManagerStore.actualizeActiveCalls(payload.calls)
    this.setRegisteredToSocket(true)
    this.session.contactsStore.repeatWantedBlocks()
    this.session.devicesStore?.setOnlineDevices(payload.intDevices)
    await this.session.communicationStore.settleComRequests(payload.requests).catch(() => undefined)
    if (this.session.destroyed) return
    this.wasRegisteredOnSocket = true
    if (payload.blocksVersion > this.session.userSettingsStore.oBlocksVersion)
      this.session.send(CommonSocketMessage.GetBlocksOut, loseNothing, {})
    this.turn.actualizeTurnCredentials()
  }

  @actionBound @log('value') setRegisteredToSocket(value: boolean) {
    this.oRegisteredToSocket = value
  }
  @actionBound @log('value') setShouldRemoveDevice(value: boolean) {
    this.oShouldRemoveDevice = value
  }
}
