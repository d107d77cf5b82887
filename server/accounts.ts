import { randomInt, randomUUID } from 'node:crypto'
import type Database from 'better-sqlite3-multiple-ciphers'
import {
  ACCOUNT_FIELD_NAMES,
  ACCOUNT_FIELDS,
  type ServerName,
  type UseCompanyInfoSlug,
} from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { appendCheckDigit, GUEST_ID_LENGTH, USER_ID_LENGTH } from 'src/core/accounts/user-id'

/**
 * invited: an id reserved for whoever proves to have the address in `details.invitedEmail`. pending: the mailed code is
 * missing. requested: a company must agree first. deleted: only the id is left, so that others learn of it.
 */
type AccountStatus = 'invited' | 'pending' | 'requested' | 'active' | 'deleted'

/** Whom the account belongs to, who administers it, how its owner signs in, and its files. */
const BESIDE = [
  'admins',
  'attachments',
  'avatar',
  'company_id',
  'department_id',
  'email',
  'password',
  'username',
] as const

/** The values of a profile that are kept as they were sent. */
export type ProfileField = Exclude<ServerName, (typeof BESIDE)[number]>
export const isProfileField = (name: ServerName): name is ProfileField => !(BESIDE as readonly string[]).includes(name)
const SERVER_NAMES = ACCOUNT_FIELD_NAMES.map(name => ACCOUNT_FIELDS[name].server)
export const PROFILE_FIELDS = [...new Set(SERVER_NAMES.filter(isProfileField))]

export type Details = {
  fields: Partial<Record<ProfileField, string>>
  /** Names of fields, "email" and "attachments" among them, that only the account and its administrators see. */
  privateFields: string[]
  avatar?: string
  /** Whoever administers this company or department, besides itself. */
  admins: string[]
  /** The company has accepted this account. */
  isMember: boolean
  /** The department is the account's own choice; its company hasn't saved that yet. */
  choseDepartment?: boolean
  usedCompanyData: UseCompanyInfoSlug[]
  asksForConsent: boolean
  twoFactor: boolean
  wasSignedIn: boolean
  newsVersion: number
  termId?: string
  policyId?: string
  inviterId?: string
  invitedEmail?: string
  unconfirmedEmail?: string
  /** The account's address as its company has set it: others rely on it only once a mailed code was entered. */
  unprovedEmail?: string
  wrongPasswords: number
  /** E-mail and password can't be changed for a while after this moment. */
  lockedAt?: number
  maxDevices: number
}

export type Account = {
  id: string
  uuid: string
  type: AccountType
  status: AccountStatus
  username: string | null
  email: string | null
  password: string | null
  companyId: string | null
  departmentId: string | null
  createdAt: number
  details: Details
}

type NewAccount = Partial<Omit<Account, 'details'>> & { details?: Partial<Details> }
type Row = Omit<Account, 'details'> & { details: string }

export const DEFAULT_DETAILS: Readonly<Details> = {
  fields: {},
  privateFields: [],
  admins: [],
  isMember: false,
  usedCompanyData: [],
  asksForConsent: false,
  twoFactor: false,
  wasSignedIn: false,
  newsVersion: 0,
  wrongPasswords: 0,
  maxDevices: 10,
}

const createId = (length: number) =>
  appendCheckDigit(String(randomInt(1, 10)) + Array.from({ length: length - 2 }, () => String(randomInt(10))).join(''))

/** Nobody is found by an address that they have not proved, nor keeps it from others: it stands in no column. */
function read(row: Row | undefined): Account | null {
  if (!row) return null
  const details: Details = JSON.parse(row.details)
  return { ...row, email: row.email ?? details.unprovedEmail ?? null, details }
}

export class Accounts {
  constructor(
    private db: Database.Database,
    private now: () => number,
  ) {}

  create(type: AccountType, status: AccountStatus, account: NewAccount = {}): Account {
    const created: Account = {
      id: createId(type === AccountType.Guest ? GUEST_ID_LENGTH : USER_ID_LENGTH),
      uuid: randomUUID(),
      type,
      status,
      username: null,
      email: null,
      password: null,
      companyId: null,
      departmentId: null,
      createdAt: this.now(),
      ...account,
      details: { ...DEFAULT_DETAILS, ...account.details },
    }
    this.db
      .prepare(
        `INSERT INTO accounts VALUES
          (@id, @uuid, @type, @status, @username, @email, @password, @companyId, @departmentId, @createdAt, @details)`,
      )
      .run({ ...created, details: JSON.stringify(created.details) })
    return created
  }

  private findBy(column: 'id' | 'uuid' | 'username' | 'email', value: string) {
    return read(this.db.prepare<[string], Row>(`SELECT * FROM accounts WHERE ${column} = ?`).get(value))
  }
  find = (id: string) => this.findBy('id', id)
  findByUuid = (uuid: string) => this.findBy('uuid', uuid)
  findByUsername = (username: string) => this.findBy('username', username.trim())
  /** Whoever has proved the address, or is about to. */
  findByEmail = (email: string) => this.findBy('email', email.trim())

  /** Whose mails go there. Several may have it: one has only begun to register, another one was given it. */
  findByMailbox(email: string, status: Account['status']): Account | null {
    const owner = this.findByEmail(email)
    if (owner?.status === status) return owner
    const find = this.db.prepare<[string, string], Row>(
      `SELECT * FROM accounts WHERE status = ? AND json_extract(details, '$.unprovedEmail') = ? COLLATE NOCASE`,
    )
    return read(find.get(status, email.trim()))
  }

  findInvited(email: string) {
    const find = this.db.prepare<[string], Row>(
      `SELECT * FROM accounts WHERE status = 'invited' AND json_extract(details, '$.invitedEmail') = ? COLLATE NOCASE`,
    )
    return read(find.get(email.trim()))
  }

  /** Whoever has proved the address gets the id that others have written to. */
  acceptInvitation(account: Account): Account {
    const invited = this.findInvited(account.email!)
    if (!invited) return account
    return this.db.transaction(() => {
      this.drop(invited.id)
      for (const [table, column] of [
        ['accounts', 'id'],
        ['files', 'accountId'],
      ])
        this.db.prepare(`UPDATE ${table} SET ${column} = ? WHERE ${column} = ?`).run(invited.id, account.id)
      return this.update(invited.id, ({ details }) => (details.inviterId ??= invited.details.inviterId))
    })()
  }

  listByMobilePhone(phone: string): Account[] {
    const find = this.db.prepare<[string], Row>(
      `SELECT * FROM accounts WHERE json_extract(details, '$.fields.mobile_phone') = ?`,
    )
    return find.all(phone).map(row => read(row)!)
  }

  list(where: AccountStatus | { companyId: string } | { type: AccountType }): Account[] {
    const [column, value] = typeof where === 'string' ? ['status', where] : Object.entries(where)[0]
    const rows = this.db.prepare<[string], Row>(`SELECT * FROM accounts WHERE ${column} = ?`).all(value)
    return rows.map(row => read(row)!).filter(({ status }) => status !== 'deleted')
  }

  /** Changes the account as it stands now, not as it was before the caller waited for something. */
  update(id: string, change: (account: Account) => void): Account {
    return this.db.transaction(() => {
      const account = this.find(id)
      if (!account) throw new Error(`No account ${id}`)
      change(account)
      this.db
        .prepare(
          `UPDATE accounts SET type = @type, status = @status, username = @username, email = @email,
            password = @password, companyId = @companyId, departmentId = @departmentId, createdAt = @createdAt,
            details = @details
          WHERE id = @id`,
        )
        .run({
          ...account,
          email: account.details.unprovedEmail ? null : account.email,
          details: JSON.stringify(account.details),
        })
      return account
    })()
  }

  /** Forgets the person; the id stays known as deleted. */
  erase(id: string) {
    this.db.transaction(() => {
      this.update(id, account => {
        account.status = 'deleted'
        account.username = account.email = account.password = account.companyId = account.departmentId = null
        account.details = DEFAULT_DETAILS
      })
      for (const table of ['devices', 'files', 'feedbacks'])
        this.db.prepare(`DELETE FROM ${table} WHERE accountId = ?`).run(id)
      // Their counts stay for a day: who begins anew gets no new tries.
      this.db.prepare('UPDATE codes SET hash = NULL WHERE accountId = ?').run(id)
    })()
  }

  /** A registration that ended before it began leaves nothing behind. */
  drop(id: string) {
    this.erase(id)
    this.db.prepare('DELETE FROM accounts WHERE id = ?').run(id)
  }
}

/** The company itself, and whom it named, look after the company and everybody who belongs or asks to belong to it. */
export function administers(actor: Account, target: Account, find: (id: string) => Account | null): boolean {
  if (actor.id === target.id) return false
  if (target.details.admins.includes(actor.id)) return true
  const company = target.companyId ? find(target.companyId) : null
  return !!company && (company.id === actor.id || company.details.admins.includes(actor.id))
}
