/*
 * Carries an account from its first form through the mailed code to later changes, and answers the
 * checks a form needs while it is filled in. The kinds of account share `register` and `update`,
 * which get the type handed in. Small check functions return a message key or null, and the
 * problems found are refused together. A new account is 'pending' until its code is spent, then
 * 'active', or 'requested' if it belongs to a company, until an administrator of that company
 * saves or declines it.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { type Account, DEFAULT_DETAILS } from '../accounts'
import { ECONOMY_SECTORS } from '../economy-sectors'
import { applyProfileForm, getRawText, getText, type ProfileForm } from '../profile-form'
import { forbid, refuse, refuseFields, Refusal } from '../refusal'
import { checkPassword, hashPassword, isSameSecret, verifyPassword } from '../secrets'
import type { Services } from '../services'
import { defineHandlers, SUCCESS } from './handler'
import { sendCode, spendCode } from './mailed-codes'
import { signIn } from './sign-in'

const EMAIL = /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/

/** As the shipped settings say. */
const MAX_ADMINS = 6

type Consent = { communication_with_consent: boolean }

export const isEmail = (text: string) => EMAIL.test(text)

/** `own`: the ids of whoever asks, whose names are theirs already. */
const isTaken = (found: Account | null, own: readonly string[] = []) => found !== null && !own.includes(found.id)

/**
 * Gives a message key, or null if the address may be used. Without `own`, whoever is found counts
 * as a holder, even a registration that still waits for its code.
 */
export function checkEmail({ accounts }: Services, email: string, own?: readonly string[]): string | null {
  if (!isEmail(email)) return 'forms.errors.invalid_email'
  return isTaken(accounts.findByEmail(email), own) ? 'forms.errors.email_taken' : null
}

function checkUsername({ accounts }: Services, username: string, own?: readonly string[]): string | null {
  if (!username) return 'forms.errors.username_blank'
  return isTaken(accounts.findByUsername(username), own) ? 'forms.errors.username_taken' : null
}

/**
 * A form without a number passes. Several accounts can be found for one number, and a single one
 * outside `own` is enough to refuse it.
 */
function checkMobilePhone({ accounts }: Services, form: ProfileForm, own: readonly string[]): string | null {
  const phone = getText(form, 'mobile_phone')
  return phone && accounts.listByMobilePhone(phone).some(found => isTaken(found, own))
    ? 'forms.errors.mobile_phone_taken'
    : null
}

/** Who types a name isn't known yet: a registration without its code may be their own, which only its password tells. */
const isFree = (found: Account | null, uuid: string) => !found || found.status === 'pending' || found.uuid === uuid

const isOfCompany = (type: AccountType) => type === AccountType.BusinessUser || type === AccountType.Department

/**
 * Other types pass whatever the form says, since `register` and `update` then store no company.
 * The company must be active, so one that is itself still unconfirmed can't be chosen.
 */
function checkCompany({ accounts }: Services, type: AccountType, companyId: string): string | null {
  if (!isOfCompany(type)) return null
  const company = accounts.find(companyId)
  return company?.type === AccountType.Company && company.status === 'active'
    ? null
    : 'forms.errors.company_must_be_selected'
}

/**
 * Choosing no department is allowed. A chosen one must belong to the same company as the form
 * names, or an account could end up in one company and in a department of another.
 */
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
  // Without a list in the form there is nothing to change, so the administrators there are aren't
  // checked again.
  if (type !== AccountType.Company || !Array.isArray(admins)) return null
  const changes = admins as { value?: string; _destroy?: boolean }[]
  // Entries marked with `_destroy` are removals, the others are named as administrators. The
  // result has the same order as [true, false], so removals come first.
  const [removed, named] = [true, false].map(isRemoval =>
    changes.filter(({ _destroy }) => Boolean(_destroy) === isRemoval).map(({ value = '' }) => value),
  )
  const isPerson = (id: string) => {
    const found = accounts.find(id)
    return found?.status === 'active' && (found.type === AccountType.Private || found.type === AccountType.BusinessUser)
  }
  // Former administrators who are no longer active people take up no place. The set below counts
  // somebody once who is both there and named again: with a and b before, a removed, and b and c
  // named, b and c remain, which makes 2.
  const remaining = before.filter(id => !removed.includes(id) && isPerson(id))
  return new Set([...remaining, ...named]).size <= MAX_ADMINS && named.every(isPerson)
    ? null
    : 'forms.errors.admins_must_be_selected'
}

/**
 * Returns quietly if every value is null; otherwise one refusal names all the fields at once, so
 * the form can mark them together.
 */
const refuseProblems = (problems: Record<string, string | null>) => {
  const found = Object.entries(problems).filter((problem): problem is [string, string] => problem[1] !== null)
  if (found.length) refuseFields(Object.fromEntries(found))
}

/**
 * Registrations of these names that were left before their code, by whoever knows their password. With another one, the
 * code would open an account to whoever had begun it. Counted as tries to sign in, since they are as good.
 */
async function findOwnLeft(
  { accounts, failures }: Services,
  { email, username, password, uuid }: Record<'email' | 'username' | 'password', string> & { uuid: string | null },
) {
  // Keyed by id, since email and username may lead to the same account, which must cost only one
  // try.
  const left = new Map<string, Account>()
  // The registration that the request names by its uuid is left out here; `register` takes it up
  // as `earlier`.
  for (const found of [accounts.findByEmail(email), accounts.findByUsername(username)])
    if (found?.status === 'pending' && found.uuid !== uuid) left.set(found.id, found)
  const own: Account[] = []
  for (const account of left.values()) {
    const name = account.username!
    // A locked name is skipped, not refused here: its registration stays outside the own ones, so
    // the later check reports the name or address as taken.
    if (failures.isLocked(name)) continue
    // Counted before the slow comparison, not after it. Otherwise many requests at once could all
    // pass `isLocked` while none of them had been counted yet. A right password clears the count
    // again.
    failures.add(name)
    if (!(await verifyPassword(password, account.password))) continue
    failures.clear(name)
    own.push(account)
  }
  return own
}

async function register(
  services: Services,
  type: AccountType,
  form: ProfileForm,
  uuid: string | null,
  consent: Consent,
) {
  const { accounts, files } = services
  // Comes first, so that names held only by expired registrations are free for the checks below.
  services.dropExpiredRegistrations()
  const [email, username, companyId, departmentId] = ['email', 'username', 'company_id', 'department_id'].map(name =>
    getText(form, name),
  )
  // Not trimmed: blanks belong to a password.
  const password = getRawText(form, 'password')
  const ownLeft = await findOwnLeft(services, { email, username, password, uuid })
  // Runs twice: before the hashing, so that a bad form costs no hash, and again in the
  // transaction, where its result is used. It looks the accounts up anew each time and relies only
  // on the ids and password hashes proved before.
  const check = () => {
    const known = uuid ? accounts.findByUuid(uuid) : null
    // A uuid whose account has been confirmed gives no `earlier`. Its names then count as taken,
    // and a form sent late can't overwrite the active account.
    const earlier = known?.status === 'pending' ? known : null
    const left = ownLeft.filter(({ id, password: proved }) => {
      const current = accounts.find(id)
      // The hash must still be the one that was compared: if the registration has been sent again
      // with another password meanwhile, the proof no longer holds and its names count as taken.
      return current?.status === 'pending' && current.password === proved
    })
    const own = [...left, ...(earlier ? [earlier] : [])].map(({ id }) => id)
    refuseProblems({
      email: checkEmail(services, email, own),
      username: checkUsername(services, username, own),
      password: checkPassword(password),
      mobile_phone: checkMobilePhone(services, form, own),
      company_id: checkCompany(services, type, companyId),
      department_id: checkDepartment(services, companyId, departmentId),
      admins: checkAdmins(services, type, form),
    })
    return { earlier, left }
  }

  check()
  const hash = await hashPassword(password)
  // Nothing is awaited in here, so no other request can slip in between the second check and the
  // writes; that is why the hash is made outside. A refusal thrown inside, such as the one for too
  // many codes, also undoes the dropped and created accounts.
  return services.db.transaction(() => {
    // While the password was being hashed, names may have been taken, and registrations confirmed.
    const { earlier, left } = check()
    // Whoever began one of these must not be able to change what the new code opens.
    for (const { id } of left) accounts.drop(id)
    // An earlier registration keeps its id and uuid, so whoever corrects the form can go on with
    // the uuid they have.
    const { id } = earlier ?? accounts.create(type, 'pending')
    // Whoever corrects the form sends all of it again.
    files.removeAll(id)
    const account = accounts.update(id, changed => {
      // A fresh copy, because the details are written to below: without it, one registration would
      // change the defaults for all that follow. It also clears what an earlier form had left.
      changed.details = structuredClone(DEFAULT_DETAILS)
      // The type is set as well, since the earlier registration may have been begun as another
      // kind of account.
      Object.assign(changed, { type, status: 'pending', email, username, password: hash, createdAt: services.now() })
      changed.companyId = isOfCompany(type) ? companyId : null
      changed.departmentId = (isOfCompany(type) && departmentId) || null
      applyProfileForm(changed, form, files)
      Object.assign(changed.details, {
        asksForConsent: consent.communication_with_consent,
        choseDepartment: changed.departmentId !== null,
        termId: getText(form, 'term_id') || undefined,
        policyId: getText(form, 'privacy_policy_id') || undefined,
        // A link may name anybody, and text that is nobody.
        inviterId: accounts.find(getText(form, 'inviter_id'))?.id,
      })
    })
    // Takes the updated account, so after a corrected form the code goes to the new address.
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
  // Only the owner and whoever administers the account may save it; the lines below narrow further
  // what each of them may change.
  if (!isAdministrator && actor.id !== target.id) forbid()

  // A blank or absent company keeps the present one, so this form can move an account to another
  // company but not take it out of one.
  const companyId = isOfCompany(type) ? getText(form, 'company_id') || target.companyId! : null
  // Nobody is given to a company that they haven't asked.
  if (companyId !== target.companyId && actor.id !== target.id) forbid()
  // An absent field keeps the department, while one that is sent blank clears it.
  const departmentId = form.department_id === undefined ? target.departmentId : getText(form, 'department_id') || null
  refuseProblems({
    mobile_phone: checkMobilePhone(services, form, [target.id]),
    company_id: companyId === target.companyId ? null : checkCompany(services, type, companyId!),
    department_id: checkDepartment(services, companyId ?? '', departmentId ?? ''),
    admins: checkAdmins(services, type, form, target.details.admins),
  })

  const account = accounts.update(target.id, changed => {
    Object.assign(changed, { companyId, departmentId })
    applyProfileForm(changed, form, files)
    const { details } = changed
    // An administrator decides on the account, not on who may write to its owner.
    if (actor.id === target.id) details.asksForConsent = consent.communication_with_consent
    // Only the company decides who belongs to it, and where; its administrator accepts by saving.
    if (companyId !== target.companyId) details.isMember = false
    if (companyId !== target.companyId || departmentId !== target.departmentId) details.choseDepartment = true
    const company = companyId && accounts.find(companyId)
    // `company` is the one chosen in this form, so administering only the former company accepts
    // nobody. Saving as its administrator also turns 'requested' into 'active'.
    if (company && (company.id === actor.id || company.details.admins.includes(actor.id))) {
      details.isMember = true
      changed.status = 'active'
      // A department that the form doesn't name hasn't been seen by whoever saves it.
      if (form.department_id !== undefined) details.choseDepartment = false
    }
  })
  // Compares the status before the update with the one after it, so the mail goes out once, on
  // approval, and not on later saves.
  if (target.status === 'requested' && account.status === 'active')
    mailbox.send({
      to: account.email!,
      subject: 'Welcome to Quorl',
      text: `Your company has approved your account. You can now log in as ${account.username}.`,
    })
  services.signalling.accountChanged(account.id)
  // Both the former and the new company hear of a move; if the company is unchanged, the set
  // leaves one call.
  for (const id of new Set([target.companyId, companyId])) services.tellAdministrators(id)
  // The former administrators are passed along, because the updated account no longer lists those
  // who were just removed.
  if (type === AccountType.Company) services.tellAdministrators(account.id, target.details.admins)
  return SUCCESS
}

function decline(services: Services, type: AccountType, actor: Account, uuid: string) {
  const { accounts, mailbox } = services
  const target = accounts.findByUuid(uuid)
  if (target?.type !== type || target.status === 'deleted' || target.status === 'pending')
    return refuse('forms.errors.user_not_found')
  if (!services.administers(actor, target)) forbid()
  // Declining is for requests only: a member who has been accepted can't be put out this way.
  if (target.details.isMember) refuse('flash.errors.already_approved')
  // Read before the update below clears it, since the company's administrators are told
  // afterwards.
  const { companyId } = target
  // Sent while the account is still there, as the next step may delete it.
  mailbox.send({
    to: target.email!,
    subject: 'Your request was declined',
    text: 'The company you named does not know your account. Please ask its administrator.',
  })
  // A 'requested' account has never been opened and goes as a whole. One that was active before it
  // named the company only loses company and department, and stays usable.
  if (target.status === 'requested') services.deleteAccount(target)
  else {
    accounts.update(target.id, changed => (changed.companyId = changed.departmentId = null))
    services.tellAdministrators(companyId)
  }
  return SUCCESS
}

/**
 * The whole body is also passed as the consent, because `communication_with_consent` stands beside
 * the profile form and not in it.
 */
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
    // An unknown name, an expired registration and an account that is already confirmed all get
    // this same answer.
    if (pending?.status !== 'pending') throw new Refusal(410, { message: 'flash.errors.registration_expired' })
    // Throws unless the code is right, so nothing below runs, and nothing is changed, on a wrong
    // one.
    spendCode(services, pending, 'registration', body.code)

    // Its company may have left meanwhile.
    const status = pending.companyId ? 'requested' : 'active'
    // The account to go on with is the one that `acceptInvitation` returns, so its id is used here
    // and not that of `pending`.
    const account = accounts.update(accounts.acceptInvitation(pending).id, changed => {
      changed.status = status
      changed.details.newsVersion = services.newsVersion()
    })
    services.failures.clear(account.username!)
    // An active account is signed in at once. A requested one gets no session: its company's
    // administrators are told instead, and it waits for them.
    if (status === 'active') return signIn(services, account, body.device)
    services.tellAdministrators(account.companyId)
    return SUCCESS
  },

  /** For who began it, and so knows its id, or who gets the mails. Others don't even learn whether there is one. */
  'DELETE registered_accounts/destroy_unconfirmed': ({ query: { email, uuid, code } }, { accounts, codes }) => {
    const account = accounts.findByEmail(email)
    // The same refusal as for a wrong proof below, so the answer doesn't tell whether the address
    // is registered.
    if (account?.status !== 'pending') return forbid()
    const isBeginner = isSameSecret(account.uuid, uuid ?? '')
    // The code is tried only if the uuid proves nothing, so whoever began the registration needs
    // none and spends none.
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
    data: { unique: isFree(accounts.findByEmail(query.email), query.uuid) },
  }),
  'GET validations/check_mobile_uniqueness': ({ query }, { accounts }) => ({
    data: { unique: accounts.listByMobilePhone(query.mobile_phone).every(found => isFree(found, query.uuid)) },
  }),
  'GET validations/check_username_uniqueness': ({ query }, { accounts }) => ({
    data: { unique: isFree(accounts.findByUsername(query.username), query.uuid) },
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
