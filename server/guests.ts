import { randomUUID } from 'node:crypto'
import type { Account } from './accounts'
import { RATE_TOKEN_MS, RATE_TOKEN_USES } from './captchas'
import { GUEST_SESSION_MS } from './tokens'

const MINUTE = 60_000
const RESERVATION_MS = 15 * MINUTE
/** The app ends a guest's session after two minutes without connection. */
const ABSENCE_MS = 5 * MINUTE

type Reservation = { uuid: string; username: string; captchaId: string; expiresAt: number }

/** Names held while their captcha is being solved, and when each guest was last there. */
export class Guests {
  private reservations = new Map<string, Reservation>()
  private seenAt = new Map<string, number>()
  private mails = new Map<string, { count: number; since: number }>()

  constructor(private now: () => number) {}

  private sweep() {
    for (const [uuid, { expiresAt }] of this.reservations) if (expiresAt <= this.now()) this.reservations.delete(uuid)
  }

  find(uuid: string): Reservation | null {
    this.sweep()
    return this.reservations.get(uuid) ?? null
  }

  isReserved(username: string, exceptUuid?: string | null) {
    this.sweep()
    const held = [...this.reservations.values()].filter(({ uuid }) => uuid !== exceptUuid)
    return held.some(reservation => reservation.username.toLowerCase() === username.toLowerCase())
  }

  reserve(username: string, captchaId: string, uuid: string = randomUUID()): Reservation {
    const reservation = { uuid, username, captchaId, expiresAt: this.now() + RESERVATION_MS }
    this.reservations.set(uuid, reservation)
    return reservation
  }

  release(uuid: string) {
    this.reservations.delete(uuid)
  }

  /** Guests have no account that could be closed: the picture that they solved is good for so many mails as requests. */
  mayMail(id: string, count: number): boolean {
    const now = this.now()
    for (const [guest, { since }] of this.mails) if (now - since >= RATE_TOKEN_MS) this.mails.delete(guest)
    const sent = this.mails.get(id) ?? { count: 0, since: now }
    sent.count += count
    this.mails.set(id, sent)
    return sent.count <= RATE_TOKEN_USES
  }

  isPresent({ id, createdAt }: Account, isOnline: boolean): boolean {
    const now = this.now()
    if (isOnline || !this.seenAt.has(id)) this.seenAt.set(id, now)
    const isPresent = now - createdAt < GUEST_SESSION_MS && now - this.seenAt.get(id)! < ABSENCE_MS
    if (!isPresent) this.seenAt.delete(id)
    return isPresent
  }
}
