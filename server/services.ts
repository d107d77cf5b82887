/*
 * Creates the server's stores and registries once, around one database, one clock and one
 * signalling object, and adds the steps that touch several of them. A change goes to the store
 * first and to signalling afterwards, so whoever reacts to a message can already read the new
 * state. Company notices are addressed by looking up the company's current administrators at the
 * moment of telling. Expired registrations, unused devices and absent guests are cleared by the
 * sweep, which somebody else has to call, since no timer is started here.
 */
import type Database from 'better-sqlite3-multiple-ciphers'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { AccountType } from 'src/core/accounts/account-types'
import type { RecordSource } from './account-record'
import { type Account, Accounts, administers } from './accounts'
import { Captchas } from './captchas'
import { Codes } from './codes'
import type { Signalling } from './contract'
import { Devices } from './devices'
import { Files } from './files'
import { Guests } from './guests'
import { LoginFailures } from './login-failures'
import { Mailbox } from './mailbox'
import { Tokens } from './tokens'

/** How long a registration waits for its code. */
const REGISTRATION_MS = 24 * 60 * 60_000

export type Push = { userId: string; deviceId?: string; count: number }

type Options = {
  db: Database.Database
  signalling: Signalling
  now: () => number
  newsVersion(): number
}

/** Everything a call may need, and the few steps that always belong together. */
export class Services {
  readonly db: Database.Database
  readonly signalling: Signalling
  readonly now: () => number
  readonly newsVersion: () => number
  readonly mailbox: Mailbox
  readonly accounts: Accounts
  readonly codes: Codes
  readonly tokens: Tokens
  readonly devices: Devices
  readonly files: Files
  readonly captchas: Captchas
  readonly guests: Guests
  readonly failures: LoginFailures
  /** What a push service would have been asked to deliver, newest first. */
  pushes: Push[] = []

  constructor({ db, signalling, now, newsVersion }: Options) {
    this.db = db
    this.signalling = signalling
    this.now = now
    this.newsVersion = newsVersion
    this.mailbox = new Mailbox(now)
    this.accounts = new Accounts(db, now)
    // The callback is wrapped in an arrow function so that `this` stays bound. It works on
    // `accounts`, which is set just before.
    this.codes = new Codes(db, this.mailbox, now, (id, address) => this.proveEmail(id, address))
    this.tokens = new Tokens(db, now)
    this.devices = new Devices(db, now)
    this.files = new Files(db)
    this.captchas = new Captchas(now)
    this.guests = new Guests(now)
    this.failures = new LoginFailures(db)
  }

  /** Records as `actor` may see them; `origin` is where the app reaches this server. */
  getSource(actor: Account | null, origin: string): RecordSource {
    const { accounts, devices, files } = this
    return {
      actor,
      find: accounts.find,
      // Administrators are noted in the company and not in the person, so this direction takes a
      // pass over the companies.
      listAdministered: id =>
        accounts.list({ type: AccountType.Company }).filter(({ details }) => details.admins.includes(id)),
      listDocuments: id => files.listDocuments(id),
      countRequests: companyId => this.listRequests(companyId).length,
      // Both conditions must hold for the same device: a blocked one with push beside an unblocked
      // one without it gives false.
      isPushAvailable: id => devices.list(id).some(({ hasPush, isBlocked }) => hasPush && !isBlocked),
      getFileUrl: fileId => `${origin}/avatars/${fileId}`,
    }
  }

  /**
   * Other states, such as 'pending' or 'deleted', don't count as members here.
   */
  listMembers = (companyId: string) =>
    this.accounts.list({ companyId }).filter(({ status }) => status === 'active' || status === 'requested')

  /**
   * The status is not looked at again, so an active account without `isMember` counts as a request
   * as well.
   */
  listRequests = (companyId: string) => this.listMembers(companyId).filter(({ details }) => !details.isMember)

  administers = (actor: Account, target: Account) => administers(actor, target, this.accounts.find)

  tellDevicesChanged(userId: string) {
    this.signalling.sendToUser(userId, CommonSocketMessage.DevicesUpdatedIn, {})
    this.signalling.accountChanged(userId)
  }

  /** `former`: who looked after the company until now learns of the end, too. */
  tellAdministrators(companyId: string | null, former: readonly string[] = []) {
    const company = companyId && this.accounts.find(companyId)
    if (!company) return
    // With a deleted company only `former` is left to be told. The set below keeps somebody who is
    // in both lists from hearing it twice.
    const current = company.status === 'deleted' ? [] : [company.id, ...company.details.admins]
    for (const id of new Set([...current, ...former]))
      this.signalling.sendToUser(id, CommonSocketMessage.AdministratorUpdatedIn, { updatedCompanyId: company.id })
  }

  private proveEmail(id: string, address: string) {
    const { accounts } = this
    // An unknown account, or one with nothing to prove, gives undefined here, which equals no
    // address. Upper and lower case make no difference.
    const isNews = accounts.find(id)?.details.unprovedEmail?.toLowerCase() === address.toLowerCase()
    if (!isNews || accounts.findByEmail(address)) return
    // The invited account gives up the address before this one drops its mark and counts as its
    // proved holder.
    this.releaseInvitation(address)
    accounts.update(id, ({ details }) => delete details.unprovedEmail)
  }

  /** Whoever has written to the reserved id learns that nobody will ever have it. */
  releaseInvitation(email: string) {
    const invited = this.accounts.findInvited(email)
    if (invited) this.deleteAccount(invited)
  }

  /** The account is gone for everybody. Its tokens stay: they are how its devices learn of it. */
  deleteAccount(account: Account) {
    this.accounts.erase(account.id)
    this.signalling.logOut(account.id)
    this.signalling.forget(account.id)
    this.tellAdministrators(account.companyId)
    // The company is looked up again after it was erased, so its former administrators hear of
    // this only if `find` still returns the record.
    if (account.type === AccountType.Company) this.tellAdministrators(account.id, account.details.admins)
  }

  endDevice(accountId: string, deviceId: string) {
    // The tokens end before the device is logged out, so it can't come back with them in between.
    this.tokens.endAll(accountId, deviceId)
    this.signalling.logOut(accountId, deviceId)
  }

  dropExpiredRegistrations() {
    for (const { id, createdAt } of this.accounts.list('pending'))
      if (this.now() - createdAt > REGISTRATION_MS) this.accounts.drop(id)
  }

  /** Clears away what nobody will come back for. */
  sweep() {
    this.tokens.sweep()
    this.codes.sweep()
    this.dropExpiredRegistrations()
    // A device that is online is reported as such to the sweep. Each account it returns is told
    // once that its devices have changed.
    for (const accountId of this.devices.sweep((id, deviceId) => this.signalling.isOnline(id, deviceId)))
      this.tellDevicesChanged(accountId)
    for (const guest of this.accounts.list({ type: AccountType.Guest }))
      if (!this.guests.isPresent(guest, this.signalling.isOnline(guest.id))) this.deleteAccount(guest)
  }
}
