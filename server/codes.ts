import type Database from 'better-sqlite3-multiple-ciphers'
import type { Mailbox } from './mailbox'
import { createCode, hashSecret, isSameSecret } from './secrets'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const MAX_TRIES = 5
const MAX_CODES_PER_HOUR = 20

/** What a code is good for, and for how long. */
const PURPOSES = {
  registration: { subject: 'Confirm your Quorl account', validFor: 24 * HOUR },
  signIn: { subject: 'Your sign-in code', validFor: 10 * MINUTE },
  unlock: { subject: 'Unlock your Quorl account', validFor: HOUR },
  password: { subject: 'Set a new password', validFor: HOUR },
  email: { subject: 'Confirm your new e-mail address', validFor: HOUR },
  disableTwoFactor: { subject: 'Switch off two-factor authentication', validFor: 10 * MINUTE },
  sync: { subject: 'Synchronise a device', validFor: 10 * MINUTE },
  block: { subject: 'Block a device', validFor: 10 * MINUTE },
  favorite: { subject: 'Choose your main device', validFor: 10 * MINUTE },
}
export type CodePurpose = keyof typeof PURPOSES
type CodeResult = 'right' | 'wrong' | 'renewed'

type Row = {
  hash: string | null
  address: string
  expiresAt: number
  tries: number
  issued: number
  issuedSince: number
}

/** Mailed codes: bound to an account and a purpose, good for one use, a while, and a few tries. */
export class Codes {
  constructor(
    private db: Database.Database,
    private mailbox: Mailbox,
    private now: () => number,
  ) {}

  private find(accountId: string, purpose: CodePurpose) {
    const find = this.db.prepare<[string, string], Row>('SELECT * FROM codes WHERE accountId = ? AND purpose = ?')
    return find.get(accountId, purpose)
  }

  isPending(accountId: string, purpose: CodePurpose) {
    const row = this.find(accountId, purpose)
    return !!row?.hash && row.expiresAt > this.now()
  }

  /** A new code replaces the old one. Past the hourly limit nothing is sent: else tries could be had without end. */
  send(accountId: string, purpose: CodePurpose, address: string): boolean {
    const now = this.now()
    const last = this.find(accountId, purpose)
    const { issued, issuedSince } = last && now - last.issuedSince < HOUR ? last : { issued: 0, issuedSince: now }
    if (issued >= MAX_CODES_PER_HOUR) return false

    const { subject, validFor } = PURPOSES[purpose]
    const code = createCode()
    this.db
      .prepare('INSERT OR REPLACE INTO codes VALUES (?, ?, ?, ?, ?, 0, ?, ?)')
      .run(accountId, purpose, hashSecret(accountId, purpose, code), address, now + validFor, issued + 1, issuedSince)
    const duration = validFor <= HOUR ? `${validFor / MINUTE} minutes` : `${validFor / HOUR} hours`
    this.mailbox.send({ to: address, subject, code, text: `Your code is ${code}. It is valid for ${duration}.` })
    return true
  }

  /** Spends the code when it is right. After too many wrong ones it is void, and a new one is on its way. */
  use(accountId: string, purpose: CodePurpose, code: string): CodeResult {
    const row = this.find(accountId, purpose)
    if (!row?.hash || row.expiresAt <= this.now()) return 'wrong'
    const isRight = isSameSecret(row.hash, hashSecret(accountId, purpose, code))
    const isSpent = isRight || row.tries + 1 >= MAX_TRIES
    this.db
      .prepare('UPDATE codes SET tries = tries + 1, hash = ? WHERE accountId = ? AND purpose = ?')
      .run(isSpent ? null : row.hash, accountId, purpose)
    if (isRight) return 'right'
    return isSpent && this.send(accountId, purpose, row.address) ? 'renewed' : 'wrong'
  }

  forget(accountId: string, purpose: CodePurpose) {
    this.db.prepare('UPDATE codes SET hash = NULL WHERE accountId = ? AND purpose = ?').run(accountId, purpose)
  }
}
