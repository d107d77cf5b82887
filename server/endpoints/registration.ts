import { AccountType } from 'src/core/account-types'
import { type Account, DEFAULT_DETAILS } from '../accounts'
import { ECONOMY_SECTORS } from '../economy-sectors'
import { applyProfileForm, getRawText, getText, type ProfileForm } from '../profile-form'
import { forbid, refuse, refuseFields, Refusal } from '../refusal'
import { checkPassword, hashPassword, isSameSecret } from '../secrets'
import type { Services } from '../services'
import { defineHandlers, SUCCESS } from './handler'
import { sendCode, spendCode } from './mailed-codes'
import { signIn } from './sign-in'

const EMAIL = /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/

/** As the shipped settings say. */
const MAX_ADMINS = 6

type Consent = { communication_with_consent: boolean }

/** An account that only waits for its owner, or for the one who registers now, keeps nobody out. */
const isTaken = (found: Account | null, uuid?: string | null) =>
  found !== null && found.status !== 'invited' && found.uuid !== uuid

export function checkEmail({ accounts }: Services, email: string, uuid?: string): string | null {
  if (!EMAIL.test(email)) return 'forms.errors.invalid_email'
  return isTaken(accounts.findByEmail(email), uuid) ? 'forms.errors.email_taken' : null
}

function checkUsername({ accounts }: Services, username: string, uuid?: string): string | null {
  if (!username) return 'forms.errors.username_blank'
  return isTaken(accounts.findByUsername(username), uuid) ? 'forms.errors.username_taken' : null
}

function checkMobilePhone({ accounts }: Services, form: ProfileForm, uuid = ''): string | null {
  const phone = getText(form, 'mobile_phone')
  return phone && accounts.hasMobilePhone(phone, uuid) ? 'forms.errors.mobile_phone_taken' : null
}

const isOfCompany = (type: AccountType) => type === AccountType.BusinessUser || type === AccountType.Department

function checkCompany({ accounts }: Services, type: AccountType, companyId: string): string | null {
  if (!isOfCompany(type)) return null
  const company = accounts.find(companyId)
  return company?.type === AccountType.Company && company.status === 'active'
    ? null
    : 'forms.errors.company_must_be_selected'
}

export function checkDepartment({ accounts }: Services, companyId: string, departmentId: string): string | null {
  if (!departmentId) return null
  const department = accounts.find(departmentId)
  return department?.type === AccountType.Department && department.companyId === companyId
    ? null
    : 'forms.errors.department_id_blank'
}

/** People only, who can be asked what they have done. `before`: who administers the company already. */
function checkAdmins(
  { accounts }: Services,
  type: AccountType,
  { admins }: ProfileForm,
  before: readonly string[] = [],
): string | null {
  if (type !== AccountType.Company || !Array.isArray(admins)) return null
  const changes = admins as { value?: string; _destroy?: boolean }[]
  const [removed, named] = [true, false].map(isRemoval =>
    changes.filter(({ _destroy }) => Boolean(_destroy) === isRemoval).map(({ value = '' }) => value),
  )
  const isPerson = (id: string) => {
    const found = accounts.find(id)
    return found?.status === 'active' && (found.type === AccountType.Private || found.type === AccountType.BusinessUser)
  }
  const remaining = before.filter(id => !removed.includes(id) && isPerson(id))
  return new Set([...remaining, ...named]).size <= MAX_ADMINS && named.every(isPerson)
    ? null
    : 'forms.errors.admins_must_be_selected'
}

const refuseProblems = (problems: Record<string, string | null>) => {
  const found = Object.entries(problems).filter((problem): problem is [string, string] => problem[1] !== null)
  if (found.length) refuseFields(Object.fromEntries(found))
}

async function register(
  services: Services,
  type: AccountType,
  form: ProfileForm,
  uuid: string | null,
  consent: Consent,
) {
  const { accounts, files } = services
  services.dropExpiredRegistrations()
  const pending = uuid ? accounts.findByUuid(uuid) : null
  const earlier = pending?.status === 'pending' ? pending : null
  const [email, username, companyId, departmentId] = ['email', 'username', 'company_id', 'department_id'].map(name =>
    getText(form, name),
  )
  // Not trimmed: blanks belong to a password.
  const password = getRawText(form, 'password')
  refuseProblems({
    email: checkEmail(services, email, earlier?.uuid),
    username: checkUsername(services, username, earlier?.uuid),
    password: checkPassword(password),
    mobile_phone: checkMobilePhone(services, form, earlier?.uuid),
    company_id: checkCompany(services, type, companyId),
    department_id: checkDepartment(services, companyId, departmentId),
    admins: checkAdmins(services, type, form),
  })

  const hash = await hashPassword(password)
  return services.db.transaction(() => {
    // Somebody else may have taken the names while the password was being hashed.
    refuseProblems({
      email: checkEmail(services, email, earlier?.uuid),
      username: checkUsername(services, username, earlier?.uuid),
    })
    const invited = accounts.findByEmail(email)
    const { id } = earlier ?? invited ?? accounts.create(type, 'pending')
    if (earlier && invited && invited.id !== earlier.id) accounts.drop(invited.id)
    // Whoever corrects the form sends all of it again.
    files.removeAll(id)
    const account = accounts.update(id, changed => {
      changed.details = structuredClone({ ...DEFAULT_DETAILS, inviterId: changed.details.inviterId })
      Object.assign(changed, { type, status: 'pending', email, username, password: hash, createdAt: services.now() })
      changed.companyId = isOfCompany(type) ? companyId : null
      changed.departmentId = (isOfCompany(type) && departmentId) || null
      applyProfileForm(changed, form, files)
      Object.assign(changed.details, {
        asksForConsent: consent.communication_with_consent,
        termId: getText(form, 'term_id') || undefined,
        policyId: getText(form, 'privacy_policy_id') || undefined,
        // A link may name anybody, and text that is nobody.
        inviterId: accounts.find(getText(form, 'inviter_id'))?.id ?? changed.details.inviterId,
      })
    })
    sendCode(services, account, 'registration')
    return { data: { uuid: account.uuid } }
  })()
}

/** The name that somebody signs in with stays as it is: the form only shows it. */
function update(
  services: Services,
  type: AccountType,
  actor: Account,
  uuid: string,
  form: ProfileForm,
  consent: Consent,
) {
  const { accounts, files, mailbox } = services
  const target = accounts.findByUuid(uuid)
  // Accepting somebody must not take the place of the code that proves whose address it is.
  if (target?.type !== type || target.status === 'deleted' || target.status === 'pending')
    return refuse('forms.errors.user_not_found')
  const isAdministrator = services.administers(actor, target)
  if (!isAdministrator && actor.id !== target.id) forbid()

  const companyId = isOfCompany(type) ? getText(form, 'company_id') || target.companyId! : null
  // Nobody is given to a company that they haven't asked.
  if (companyId !== target.companyId && actor.id !== target.id) forbid()
  const departmentId = form.department_id === undefined ? target.departmentId : getText(form, 'department_id') || null
  refuseProblems({
    mobile_phone: checkMobilePhone(services, form, target.uuid),
    company_id: companyId === target.companyId ? null : checkCompany(services, type, companyId!),
    department_id: checkDepartment(services, companyId ?? '', departmentId ?? ''),
    admins: checkAdmins(services, type, form, target.details.admins),
  })

  const account = accounts.update(target.id, changed => {
    Object.assign(changed, { companyId, departmentId })
    applyProfileForm(changed, form, files)
    changed.details.asksForConsent = consent.communication_with_consent
    // Only the company decides who belongs to it; its administrator accepts by saving.
    if (companyId !== target.companyId) changed.details.isMember = false
    const company = companyId && accounts.find(companyId)
    if (company && (company.id === actor.id || company.details.admins.includes(actor.id))) {
      changed.details.isMember = true
      changed.status = 'active'
    }
  })
  if (target.status === 'requested' && account.status === 'active')
    mailbox.send({
      to: account.email!,
      subject: 'Welcome to Quorl',
      text: `Your company has accepted your account. You can now sign in as ${account.username}.`,
    })
  services.signalling.accountChanged(account.id)
  for (const id of new Set([target.companyId, companyId])) services.tellAdministrators(id)
  if (type === AccountType.Company) services.tellAdministrators(account.id, target.details.admins)
  return SUCCESS
}

function decline(services: Services, type: AccountType, actor: Account, uuid: string) {
  const { accounts, mailbox } = services
  const target = accounts.findByUuid(uuid)
  if (target?.type !== type || target.status === 'deleted' || target.status === 'pending')
    return refuse('forms.errors.user_not_found')
  if (!services.administers(actor, target)) forbid()
  if (target.details.isMember) refuse('flash.errors.already_approved')
  const { companyId } = target
  mailbox.send({
    to: target.email!,
    subject: 'Your request was declined',
    text: 'The company you named does not know your account. Please ask its administrator.',
  })
  if (target.status === 'requested') services.deleteAccount(target)
  else {
    accounts.update(target.id, changed => (changed.companyId = changed.departmentId = null))
    services.tellAdministrators(companyId)
  }
  return SUCCESS
}

export const registrationHandlers = defineHandlers({
  'POST private_users': ({ body }, services) =>
    register(services, AccountType.Private, body.private_user, body.uuid, body),
  'POST companies': ({ body }, services) => register(services, AccountType.Company, body.company, body.uuid, body),
  'POST business_users': ({ body }, services) =>
    register(services, AccountType.BusinessUser, body.business_user, body.uuid, body),
  'POST departments': ({ body }, services) =>
    register(services, AccountType.Department, body.department, body.uuid, body),

  'POST registered_accounts/confirm': ({ body }, services) => {
    if (!body) return refuse('forms.errors.v_code_required')
    const { accounts } = services
    services.dropExpiredRegistrations()
    const pending = 'email' in body ? accounts.findByEmail(body.email) : accounts.findByUsername(body.username)
    if (pending?.status !== 'pending') throw new Refusal(410, { message: 'flash.errors.registration_expired' })
    spendCode(services, pending, 'registration', body.code)

    const status = isOfCompany(pending.type) ? 'requested' : 'active'
    const account = accounts.update(pending.id, changed => {
      changed.status = status
      changed.details.newsVersion = services.newsVersion()
    })
    services.failures.clear(account.username!)
    if (status === 'active') return signIn(services, account, body.device)
    services.tellAdministrators(account.companyId)
    return SUCCESS
  },

  /** For who began it, and so knows its id, or who gets the mails. Others don't even learn whether there is one. */
  'DELETE registered_accounts/destroy_unconfirmed': ({ query: { email, uuid, code } }, { accounts, codes }) => {
    const account = accounts.findByEmail(email)
    if (account?.status !== 'pending') return forbid()
    const isBeginner = isSameSecret(account.uuid, uuid ?? '')
    if (!isBeginner && !(code && codes.use(account.id, 'registration', code) === 'right')) forbid()
    accounts.drop(account.id)
    return SUCCESS
  },

  'GET economy_sectors': () => ({ data: ECONOMY_SECTORS }),

  'PUT private_users/:uuid': ({ account, params, body }, services) =>
    update(services, AccountType.Private, account, params.uuid, body.private_user, body),
  'PUT business_users/:uuid': ({ account, params, body }, services) =>
    update(services, AccountType.BusinessUser, account, params.uuid, body.business_user, body),
  'PUT departments/:uuid': ({ account, params, body }, services) =>
    update(services, AccountType.Department, account, params.uuid, body.department, body),
  'PUT companies/:uuid': ({ account, params, body }, services) =>
    update(services, AccountType.Company, account, params.uuid, body.company, body),
  'PUT business_users/:uuid/decline': ({ account, params }, services) =>
    decline(services, AccountType.BusinessUser, account, params.uuid),
  'PUT departments/:uuid/decline': ({ account, params }, services) =>
    decline(services, AccountType.Department, account, params.uuid),

  'GET validations/check_email_uniqueness': ({ query }, { accounts }) => ({
    data: { unique: !isTaken(accounts.findByEmail(query.email), query.uuid) },
  }),
  'GET validations/check_mobile_uniqueness': ({ query }, { accounts }) => ({
    data: { unique: !accounts.hasMobilePhone(query.mobile_phone, query.uuid) },
  }),
  'GET validations/check_username_uniqueness': ({ query }, { accounts }) => ({
    data: { unique: !isTaken(accounts.findByUsername(query.username), query.uuid) },
  }),
  'GET validations/validate_email_domain': ({ query }) => ({ data: { exists: domainExists(query.email) } }),
  'GET validations/validate_homepage_domain': ({ query }) => ({ data: { exists: domainExists(query.homepage) } }),
})

/** Asks no name server: every sound name counts, except those under ".invalid", which are set aside for this. */
const domainExists = (address: string) => {
  const domain = address
    .trim()
    .replace(/^https?:\/\/|^.*@/i, '')
    .split(/[/?#:]/)[0]
  return /^([\p{L}\p{N}-]+\.)+\p{L}[\p{L}\p{N}-]+$/u.test(domain) && !/\.invalid$/i.test(domain)
}
