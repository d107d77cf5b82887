import type Database from 'better-sqlite3-multiple-ciphers'
import type { Mailbox } from './mailbox'
import { createCode, hashSecret, isSameSecret } from './secrets'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const MAX_TRIES = 5
/** Until a right one is entered, or the period of the purpose is over: else tries could be had without end. */
const MAX_CODES = 5

type Purpose = { subject: string; validFor: number; period: number }

/** What a code is good for, and for how long. Those that open nothing by themselves may soon be asked for again. */
const PURPOSES = {
  registration: { subject: 'Confirm your Quorl account', validFor: DAY, period: DAY },
  signIn: { subject: 'Your login code', validFor: 10 * MINUTE, period: HOUR },
  unlock: { subject: 'Unlock your Quorl account', validFor: HOUR, period: 10 * MINUTE },
  password: { subject: 'Set a new password', validFor: HOUR, period: DAY },
  email: { subject: 'Confirm your new e-mail address', validFor: HOUR, period: DAY },
  disableTwoFactor: { subject: 'Turn off two-factor authentication', validFor: 10 * MINUTE, period: DAY },
  sync: { subject: 'Synchronise a device', validFor: 10 * MINUTE, period: DAY },
  block: { subject: 'Block a device', validFor: 10 * MINUTE, period: DAY },
  favorite: { subject: 'Choose your favourite device', validFor: 10 * MINUTE, period: DAY },
} satisfies Record<string, Purpose>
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
    /** Whoever has a code reads the mails that come to the address. */
    private onProof: (accountId: string, address: string) => void,
  ) {}

  private find(accountId: string, purpose: CodePurpose) {
    const find = this.db.prepare<[string, string], Row>('SELECT * FROM codes WHERE accountId = ? AND purpose = ?')
    return find.get(accountId, purpose)
  }

  isPending(accountId: string, purpose: CodePurpose) {
    const row = this.find(accountId, purpose)
    return !!row?.hash && row.expiresAt > this.now()
  }

  /** Counts go with the address too: a registration that is given up and begun anew brings no new tries. */
  private findCount(accountId: string, purpose: CodePurpose, address: string, since: number) {
    const counts = this.db.prepare<[object], Pick<Row, 'issued' | 'issuedSince'>>(
      `SELECT issued, issuedSince FROM codes WHERE accountId = @accountId AND purpose = @purpose
        UNION SELECT issued, issuedSince FROM codes WHERE address = @address COLLATE NOCASE AND purpose = @purpose
        ORDER BY issued DESC`,
    )
    return counts.all({ accountId, purpose, address }).find(({ issuedSince }) => issuedSince > since)
  }

  /** A new code replaces the old one. Past the limit nothing is sent, and the last code stays as it is. */
  send(accountId: string, purpose: CodePurpose, address: string): boolean {
    const now = this.now()
    const { subject, validFor, period } = PURPOSES[purpose]
    const count = this.findCount(accountId, purpose, address, now - period)
    const { issued, issuedSince } = count ?? { issued: 0, issuedSince: now }
    if (issued >= MAX_CODES) return false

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
    if (!row?.hash) return 'wrong'
    // An expired one counts like any wrong one: whoever goes on trying it gets a new one, too.
    const isRight = row.expiresAt > this.now() && isSameSecret(row.hash, hashSecret(accountId, purpose, code))
    const isSpent = isRight || row.tries + 1 >= MAX_TRIES
    this.db
      .prepare('UPDATE codes SET tries = tries + 1, hash = ?, issued = ? WHERE accountId = ? AND purpose = ?')
      .run(isSpent ? null : row.hash, isRight ? 0 : row.issued, accountId, purpose)
    if (isRight) {
      this.onProof(accountId, row.address)
      return 'right'
    }
    return isSpent && this.send(accountId, purpose, row.address) ? 'renewed' : 'wrong'
  }

  /** The codes of one purpose, or all that the account was sent. */
  forget(accountId: string, purpose: CodePurpose | null = null) {
    this.db
      .prepare('UPDATE codes SET hash = NULL WHERE accountId = ? AND (? IS NULL OR purpose = ?)')
      .run(accountId, purpose, purpose)
  }

  /** Clears away what neither opens nor limits anything any more. */
  sweep() {
    const now = this.now()
    this.db.prepare('DELETE FROM codes WHERE expiresAt <= ? AND issuedSince <= ?').run(now, now - DAY)
  }
}
