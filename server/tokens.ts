import { randomUUID } from 'node:crypto'
import type Database from 'better-sqlite3-multiple-ciphers'
import { createToken, hashSecret } from './secrets'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** Requests that were under way with the old token may still ask for a new one. */
const REFRESH_GRACE_MS = 5 * MINUTE

/** The device as it described itself at sign-in. */
export type DeviceDescriptor = {
  device_id: string
  name: string
  kind: number
  os: number
  browserName: number | null
}

export type Session = {
  hash: string
  accountId: string
  deviceId: string
  device: DeviceDescriptor | null
  expiresAt: number
  refreshUntil: number
  /** Shared by all tokens that one sign-in was given, one after the other. */
  loginId: string
}
type Row = Omit<Session, 'device'> & { device: string | null }

export const GUEST_SESSION_MS = DAY

/** Session tokens; the database holds only their hashes. */
export class Tokens {
  constructor(
    private db: Database.Database,
    private now: () => number,
  ) {}

  private insert(session: Omit<Session, 'hash'>) {
    const token = createToken()
    this.db
      .prepare('INSERT INTO tokens VALUES (@hash, @accountId, @deviceId, @device, @expiresAt, @refreshUntil, @loginId)')
      .run({ ...session, hash: hashSecret(token), device: session.device && JSON.stringify(session.device) })
    return token
  }

  create(accountId: string, device: DeviceDescriptor, loginId: string = randomUUID()): string {
    const [expiresAt, refreshUntil] = [this.now() + DAY, this.now() + 60 * DAY]
    return this.insert({ accountId, deviceId: device.device_id, device, expiresAt, refreshUntil, loginId })
  }

  createForGuest(accountId: string, deviceId: string): string {
    const expiresAt = this.now() + GUEST_SESSION_MS
    return this.insert({ accountId, deviceId, device: null, expiresAt, refreshUntil: expiresAt, loginId: randomUUID() })
  }

  find(token: string): Session | null {
    const row = this.db.prepare<[string], Row>('SELECT * FROM tokens WHERE hash = ?').get(hashSecret(token))
    if (!row || row.refreshUntil <= this.now()) return null
    return { ...row, device: row.device && JSON.parse(row.device) }
  }

  isExpired = ({ expiresAt }: Session) => expiresAt <= this.now()

  refresh(token: string): string | null {
    const session = this.find(token)
    if (!session?.device) return null
    const now = this.now()
    this.db
      .prepare('UPDATE tokens SET expiresAt = MIN(expiresAt, ?), refreshUntil = MIN(refreshUntil, ?) WHERE hash = ?')
      .run(now, now + REFRESH_GRACE_MS, session.hash)
    return this.create(session.accountId, session.device, session.loginId)
  }

  expire(accountId: string) {
    this.db.prepare('UPDATE tokens SET expiresAt = ? WHERE accountId = ?').run(this.now(), accountId)
  }

  /** With those that it replaced: they could still be exchanged for a new one. */
  end({ accountId, loginId }: Session) {
    this.db.prepare('DELETE FROM tokens WHERE accountId = ? AND loginId = ?').run(accountId, loginId)
  }

  /** All of the account, or of one device of it. */
  endAll(accountId: string, deviceId: string | null = null) {
    this.db
      .prepare('DELETE FROM tokens WHERE accountId = ? AND (? IS NULL OR deviceId = ?)')
      .run(accountId, deviceId, deviceId)
  }

  /** Goes by the sign-in: others learn the id of a device, and may have signed in with it. */
  endOthers({ accountId, loginId }: Session) {
    this.db.prepare('DELETE FROM tokens WHERE accountId = ? AND loginId <> ?').run(accountId, loginId)
  }

  has(accountId: string, deviceId: string): boolean {
    const find = this.db.prepare('SELECT 1 FROM tokens WHERE accountId = ? AND deviceId = ? AND refreshUntil > ?')
    return find.get(accountId, deviceId, this.now()) !== undefined
  }

  sweep() {
    this.db.prepare('DELETE FROM tokens WHERE refreshUntil <= ?').run(this.now())
  }
}
