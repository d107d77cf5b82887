/*
 * Ends a guest's session in two ways: by a delayed removal that can still be called off, and by a
 * repeated look at the expiration in server time. Both lead to `removeItself`; the delayed one
 * reports the end first. `close` stops both timers.
 */
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { TimerRegistry } from 'src/core/time/timer-registry'
import { getServerTime } from '../server-time'
import type { SessionStore } from './session-store'

const GUEST_REMOVE_DELAY_MS = 120_000
const GUEST_SESSION_CHECK_MS = 600_000
const GUEST_SESSION_WARNING_MS = 1_800_000

/** A guest's session ends when its time is over, or when the server has not known it for a while. */
export class GuestTime {
  readonly _id = makeTraceId('GuestTime')
  guestSessionTimer: ReturnType<typeof setInterval> | null = null

  constructor(
    private readonly session: Pick<SessionStore, '_root' | 'userId' | 'guestData' | 'account' | 'removeItself'>,
  ) {}

  /** One for each guest: several may lose their registration together. */
  private get guestRemoveTimer() {
    return `GUEST_REMOVE_TIMER-${this.session.userId}`
  }

  @bind @log() startGuestRemoveTimer() {
    const end = () => {
      this.session.account.reportGuestEnd()
      this.session.removeItself()
    }
    // Two minutes, in which `stopGuestRemoveTimer` can still call it off under the same name.
    TimerRegistry.timeout(this.guestRemoveTimer, end, GUEST_REMOVE_DELAY_MS)
  }

  @bind @log() stopGuestRemoveTimer() {
    TimerRegistry.remove(this.guestRemoveTimer)
  }

  @bind @log() setupGuestSessionListener() {
    const check = () => {
      if (!this.session.guestData) return
      // With 20 minutes left, 1,200,000 ms is below the 1,800,000 of the warning, which then gets
      // those 20 minutes as its timeout.
      const left = this.session.guestData.expiration - getServerTime(this.session)
      if (left <= 0) this.session.removeItself()
      else if (left <= GUEST_SESSION_WARNING_MS) {
        const options = { guestName: this.session.guestData.name }
        BaseStore.emitWarning({
          id: this.session.userId,
          message: 'flash.guest_session_will_end',
          options,
          timeout: left,
        })
      }
    }
    // The first check comes after ten minutes, not at once. Set this up once per instance: `close`
    // clears just the timer stored here.
    this.guestSessionTimer = setInterval(check, GUEST_SESSION_CHECK_MS)
  }

  close() {
    this.stopGuestRemoveTimer()
    clearInterval(this.guestSessionTimer ?? undefined)
  }
}
