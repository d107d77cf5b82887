/*
 * Works out what one account may learn of another and shapes it either as a nested record or as a
 * flat search row. The answer depends on the actor in the source. Both getRecord and getSearchRow
 * take the workplace from getShownCompany and the profile from getVisibleFields; these in turn
 * rest on seesAll, for insiders, and on isOpenTo, for the privacy setting. No account is changed
 * here.
 */
import { ACCOUNT_FIELDS, COMPANY_FIELDS, UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { getCountryName } from 'src/core/places/places'
import { type Account, administers, type Details, isProfileField, PROFILE_FIELDS, type ProfileField } from './accounts'
import { getSectorName } from './economy-sectors'

/** Where records look things up, and for whom they are made. */
export type RecordSource = {
  /**
   * Null fails both seesAll and isColleague, so such a reader gets only what an account without a
   * privacy restriction shows.
   */
  actor: Account | null
  find(id: string): Account | null
  listAdministered(id: string): Account[]
  listDocuments(id: string): { id: string; name: string }[]
  countRequests(companyId: string): number
  isPushAvailable(id: string): boolean
  getFileUrl(fileId: string): string
}
/**
 * An insider gets the value together with private: true; for others a private profile field holds
 * null, the two names excepted.
 */
type Attribute = { value: unknown; private: boolean }

/**
 * These pass the filter in getVisibleFields whatever the privacy setting or the private fields
 * say, so even a hidden account is shown by name.
 */
const NAMES = new Set<string>(['name', 'first_name'])

/** Anybody can name a company as his own: he belongs to it once it has accepted him. */
const companyOf = ({ id, type, companyId, details }: Account) =>
  type === AccountType.Company ? id : details.isMember ? companyId : null

/** Anybody in a company can name a department as his own: he belongs to it once the company has saved that. */
const departmentOf = ({ id, type, departmentId, details }: Account) =>
  type === AccountType.Department ? id : details.choseDepartment ? null : departmentId

/** The account itself and its administrators see everything. */
export const seesAll = (actor: Account | null, account: Account, find: RecordSource['find']) =>
  !!actor && (actor.id === account.id || administers(actor, account, find))

/**
 * The account must have a company of its own, or two accounts without one would match on null. A
 * company is a colleague of its members, since companyOf gives its own id.
 */
const isColleague = (actor: Account | null, account: Account) =>
  !!actor && !!companyOf(account) && companyOf(actor) === companyOf(account)

/** What the account chose under "privacy". */
export function isOpenTo(actor: Account | null, account: Account): boolean {
  // A missing or unknown setting falls to the default, which is open to everybody.
  switch (account.details.fields.privacy) {
    case 'hidden':
      return false
    case 'company_members':
      return isColleague(actor, account)
    case 'department_members':
      // Colleagues without a department must not match on null either. The actor can't be null
      // after isColleague has said yes.
      return isColleague(actor, account) && !!departmentOf(account) && departmentOf(actor!) === departmentOf(account)
    default:
      return true
  }
}

/** Where an account says that it works. Others learn of it once the company has agreed, if the account is open to them. */
export function getShownCompany(account: Account, { actor, find }: Pick<RecordSource, 'actor' | 'find'>) {
  const { companyId, departmentId, details } = account
  const isInsider = seesAll(actor, account, find)
  // A claim that the company hasn't accepted stays among insiders: others get null for company,
  // department and name.
  const isShown = isInsider || (details.isMember && isOpenTo(actor, account))
  const company = isShown && companyId ? find(companyId) : null
  // If find doesn't know the company, its id is still returned and only the name is null.
  return {
    companyId: isShown ? companyId : null,
    departmentId: isInsider ? departmentId : isShown ? departmentOf(account) : null,
    companyName: company?.details.fields.name ?? null,
  }
}

/** What an account takes over follows its company: a clinic that moves has moved for everybody in it. */
function getFields({ companyId, details }: Account, find: RecordSource['find']): Details['fields'] {
  // Without a company, or with nothing taken over, the account's own fields stand.
  const company = companyId && details.usedCompanyData.length ? find(companyId)?.details : null
  if (!company) return details.fields
  // Each slug leads to field names and these to the server's names; the filter drops what is kept
  // outside the profile fields, such as the e-mail.
  const taken = details.usedCompanyData
    .flatMap(slug => COMPANY_FIELDS[slug].map(name => ACCOUNT_FIELDS[name].server))
    .filter(isProfileField)
  // A field that the company keeps private becomes undefined, and the spread below still writes
  // it: the account's own older value is replaced, not shown in its stead.
  const read = (name: ProfileField) => (company.privateFields.includes(name) ? undefined : company.fields[name])
  return { ...details.fields, ...Object.fromEntries(taken.map(name => [name, read(name)])) }
}

/** The fields that the actor may read; nothing else of a profile may be shown or searched. */
export function getVisibleFields(account: Account, { actor, find }: Pick<RecordSource, 'actor' | 'find'>) {
  const isInsider = seesAll(actor, account, find)
  const isOpen = isInsider || isOpenTo(actor, account)
  const { privateFields } = account.details
  // Values are taken over before the filter runs, so the account's own private fields cover the
  // company's values as well.
  const fields = getFields(account, find)
  return Object.fromEntries(
    Object.entries(fields).filter(
      ([name]) => NAMES.has(name) || isInsider || (isOpen && !privateFields.includes(name)),
    ),
  ) as Partial<Record<ProfileField, string>>
}

/**
 * The last character of the field's name becomes the connection_id: a name ending in "2" gives
 * "2". Without an id the result is null, as Number('') would be 0.
 */
const getSector = (field: string, id: string | undefined) =>
  id ? { id: Number(id), name: getSectorName(Number(id)), connection_id: field.at(-1) } : null

/**
 * Grows in layers: everybody gets the first attributes, insiders more, and only a record that
 * isn't nested gets admins and companies. Without isNested, two accounts that administer each
 * other would be unfolded without end.
 */
export function getRecord(account: Account, source: RecordSource, isNested = false) {
  const { actor, find, getFileUrl } = source
  const { id, type, details } = account
  const { companyId, departmentId, companyName } = getShownCompany(account, source)
  const isInsider = seesAll(actor, account, find)
  const fields = getVisibleFields(account, source)
  const isPrivate = (name: string) => details.privateFields.includes(name)
  const open = (value: unknown): Attribute => ({ value, private: false })
  const closed = (value: unknown): Attribute => ({ value, private: true })

  // Each profile field gets an entry, with null where it is empty or withheld, so the shape is the
  // same for every reader.
  const attributes: Record<string, unknown> = Object.fromEntries(
    PROFILE_FIELDS.map(name => {
      const value = name.startsWith('economy_sector') ? getSector(name, fields[name]) : fields[name]
      return [name, { value: value ?? null, private: isPrivate(name) }]
    }),
  )
  // The e-mail isn't among the profile fields, so getVisibleFields doesn't cover it and the rule
  // is applied here again.
  const showsEmail = isInsider || (isOpenTo(actor, account) && !isPrivate('email'))
  Object.assign(attributes, {
    avatar: open(details.avatar ? getFileUrl(details.avatar) : null),
    email: { value: showsEmail ? account.email : null, private: isPrivate('email') },
    country_name: { value: getCountryName(fields.country ?? '') ?? null, private: isPrivate('country') },
    company_name: open(companyName),
    company_id: open(companyId),
    department_id: open(departmentId),
    push_available: open(source.isPushAvailable(id)),
  })
  if (!isInsider) return { id, type, attributes }

  // The actor stays the same, so rights are worked out anew for each nested account: its private
  // fields appear only if the actor is an insider there too.
  const nested = (other: Account) => getRecord(other, source, true)
  Object.assign(attributes, {
    uuid: account.uuid,
    username: closed(account.username),
    inviter_id: closed(details.inviterId ?? null),
    communication_with_consent: closed(details.asksForConsent),
    term_id: closed(details.termId ?? null),
    privacy_policy_id: closed(details.policyId ?? null),
    attachments: {
      value: source
        .listDocuments(id)
        .map(file => ({ id: file.id, file: getFileUrl(file.id), original_filename: file.name })),
      private: isPrivate('attachments'),
    },
    ...Object.fromEntries(
      Object.values(UseCompanyInfoSlug).map(flag => [flag, closed(details.usedCompanyData.includes(flag))]),
    ),
  })
  // A bare number, not a pair of value and private like the other attributes.
  if (type === AccountType.Company) attributes.participation_requests = source.countRequests(id)
  if (isNested) return { id, type, attributes }

  // Ids that find doesn't know vanish through the empty array; erased accounts are still found, so
  // they are sorted out by status.
  const admins = details.admins.flatMap(adminId => find(adminId) ?? []).filter(admin => admin.status !== 'deleted')
  attributes.admins = closed(admins.map(admin => ({ connection_id: admin.id, data: nested(admin) })))
  // For the owner alone: administrators pass the insider check above but not this one.
  if (actor?.id === id)
    Object.assign(attributes, {
      two_factor_auth: closed(details.twoFactor),
      informed_news_version: closed(details.newsVersion),
      unconfirmed_email: closed(details.unconfirmedEmail ?? null),
      locked_for_pass_email_change_at: closed(details.lockedAt ? new Date(details.lockedAt).toISOString() : null),
      companies: closed(source.listAdministered(id).map(nested)),
    })
  return { id, type, attributes }
}

/**
 * A name lands in either name or guest_name, never in both. Others than insiders get no companyId
 * until the company has accepted the account, so only insiders can see "unverified".
 */
export function getSearchRow(account: Account, source: RecordSource) {
  const { id, type, details } = account
  const { companyId, companyName } = getShownCompany(account, source)
  const fields = getVisibleFields(account, source)
  const isGuest = type === AccountType.Guest
  return {
    quorl_id: id,
    account_type: type,
    company_name: companyName,
    country_code: fields.country ?? null,
    city: fields.city ?? null,
    avatar: details.avatar ? source.getFileUrl(details.avatar) : null,
    first_name: fields.first_name ?? null,
    name: isGuest ? null : (fields.name ?? null),
    guest_name: isGuest ? (fields.name ?? null) : null,
    gender: fields.gender ?? null,
    push_available: source.isPushAvailable(id),
    status: companyId && !details.isMember ? 'unverified' : 'verified',
  }
}
