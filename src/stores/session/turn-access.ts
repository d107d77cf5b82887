/*
 * Keeps the credentials for the relay current, with one request under way at a time.
 * `actualizeTurnCredentials` asks over the socket when there are none or they have expired; the
 * answer goes to the user's settings and on to the connections of running calls. The wait ends
 * with the answer, with a message that could not be sent, or after ten seconds.
 */
import type { News } from 'src/api/signals'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { getServerTime } from '../server-time'
import type { SessionStore } from './session-store'

const TURN_CREDENTIALS_WAIT_MS = 10_000

/** Access to the relay, over which devices talk that can't reach each other directly. */
export class TurnAccess {
  readonly _id = makeTraceId('TurnAccess')
  waitingTurnCredentials: { status: boolean; timeout?: ReturnType<typeof setTimeout> } = { status: false }

  constructor(
    private readonly session: Pick<SessionStore, '_root' | 'userSettingsStore' | 'callManagerStore' | 'send'>,
  ) {}

  @bind @log() actualizeTurnCredentials() {
    if (this.waitingTurnCredentials.status) return
    const credentials = this.session.userSettingsStore.oTurnCredentials
    if (credentials && getServerTime(this.session) < credentials.expireAt) return
    const timeout = setTimeout(this.stopWaiting, TURN_CREDENTIALS_WAIT_MS)
    // Set before `send`, which may call `stopWaiting` at once. The other way round, the flag would
    // stay up until the timeout though nothing had been sent.
    this.waitingTurnCredentials = { status: true, timeout }
    this.session.send(CommonSocketMessage.GetTurnCredentialsOut, this.stopWaiting, {})
  }

  @bind private stopWaiting() {
    // Otherwise the timer of an answered request could cut a later wait short.
    clearTimeout(this.waitingTurnCredentials.timeout)
    this.waitingTurnCredentials = { status: false }
  }

  @bind @log('payload') handleMessageTurnCredentialsUpdatedIn({
    username,
    password,
    expireAt,
  }: News[CommonSocketMessage.TurnCredentialsUpdatedIn]) {
    this.session.userSettingsStore.setTurnCredentials({ username, password, expireAt })
    this.stopWaiting()
    for (const call of this.session.callManagerStore.oCalls.values()) {
      for (const participant of call.oParticipants) participant.connection.handleTurnCredentialsChanged()
    }
  }

  close() {
    clearTimeout(this.waitingTurnCredentials.timeout)
  }
}
