/*
 * Handles requests by which people read and change their own account, and by which companies
 * change or delete accounts that belong to them. Changes of e-mail address or password and the
 * deletion of the own account or a company first pass demandPassword, which counts wrong tries in
 * the account's details. A new address of one's own, and turning two-factor authentication off,
 * take effect only in a second request with a mailed code. Deleting a department or company also
 * settles what becomes of its people. The handlers rely on refuse, refuseFields and forbid not to
 * return.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { getRecord } from '../account-record'
import type { Account } from '../accounts'
import { forbid, refuse, refuseFields } from '../refusal'
import { checkPassword, hashPassword, verifyPassword } from '../secrets'
import type { Services } from '../services'
import { defineHandlers, SUCCESS } from './handler'
import { sendCode, spendCode } from './mailed-codes'
import { checkDepartment, checkEmail } from './registration'

/**
 * The third wrong password in a row sets the lock; the first two are answered as plain mistakes.
 */
const MAX_WRONG_PASSWORDS = 3
const LOCK_MS = 5 * 60_000

/** Asks for the password again before something that can't be undone. Wrong ones lock these changes for a while. */
async function demandPassword({ accounts, now }: Services, { id }: Account, password = '') {
  // An expired lock is lifted first, and this try then counts as the first of a new series, since
  // the count went back to zero when the lock was set. During a lock nothing is counted, so
  // further tries don't prolong it.
  const account = accounts.update(id, ({ details }) => {
    if (details.lockedAt && now() - details.lockedAt >= LOCK_MS) delete details.lockedAt
    // Counted before the slow part: parallel tries count too.
    if (!details.lockedAt) details.wrongPasswords++
  })
  // Both values are read before the wait below and so belong to this try, whatever parallel ones
  // do meanwhile. Of four sent at once the fourth gets the count 4 and is refused before its
  // password is compared.
  const { lockedAt, wrongPasswords } = account.details
  if (lockedAt || wrongPasswords > MAX_WRONG_PASSWORDS) refuse('flash.errors.changes_locked', 'locked')
  const isRight = await verifyPassword(password, account.password)
  if (!isRight && wrongPasswords < MAX_WRONG_PASSWORDS) refuse('forms.errors.wrong_password')
  // Reached with the right password or with the third wrong one. Both clear the count; the wrong
  // one also starts the lock.
  accounts.update(id, ({ details }) => {
    details.wrongPasswords = 0
    if (!isRight) details.lockedAt = now()
  })
  if (!isRight) refuse('flash.errors.changes_locked', 'locked')
}

const demandFreeEmail = (services: Services, email: string) => {
  const problem = checkEmail(services, email)
  if (problem) refuseFields({ email: problem })
}

/** The old address learns of it: the change may not be its owner's wish. */
function changeEmail(services: Services, { id, email: oldEmail }: Account, email: string, isProved: boolean) {
  // The old address was taken out of the account before the update below overwrites it, as the
  // mail has to go there.
  const { accounts, codes, mailbox } = services
  if (isProved) services.releaseInvitation(email)
  // Whoever still reads the old mailbox must not get in with what lies there.
  codes.forget(id)
  // An address set by the company is noted as unproved. One confirmed with a code clears that
  // note, and a change that was still waiting is dropped either way.
  accounts.update(id, changed => {
    changed.email = email
    delete changed.details.unconfirmedEmail
    changed.details.unprovedEmail = isProved ? undefined : email.trim()
  })
  mailbox.send({
    to: oldEmail!,
    subject: 'Your e-mail address was changed',
    text: `Your Quorl account now uses ${email}.`,
  })
}

export const accountHandlers = defineHandlers({
  'GET registered_accounts/me': ({ account, origin }, services) => ({
    data: getRecord(account, services.getSource(account, origin)),
  }),

  'GET registered_accounts/companies': ({ account, origin }, services) => {
    const source = services.getSource(account, origin)
    // Only a company sees how many people ask to join it; any other account gets 0 here, also one
    // that administers companies.
    return {
      data: {
        companies: source.listAdministered(account.id).map(company => getRecord(company, source, true)),
        own_participation_requests: account.type === AccountType.Company ? source.countRequests(account.id) : 0,
      },
    }
  },

  'PUT registered_accounts/informed_news_version': ({ account, body }, { accounts }) => {
    accounts.update(account.id, ({ details }) => (details.newsVersion = body.version))
    return SUCCESS
  },

  'PUT registered_accounts/change_own_email': async ({ account, body }, services) => {
    // The password comes first, so that only somebody who knows it learns whether an address is
    // taken.
    await demandPassword(services, account, body.password)
    demandFreeEmail(services, body.email)
    // If sending is refused, no address is left waiting for a code that doesn't exist.
    sendCode(services, account, 'email', body.email)
    services.accounts.update(account.id, ({ details }) => (details.unconfirmedEmail = body.email))
    return SUCCESS
  },

  'PUT registered_accounts/:id/change_email': async ({ account, params, body }, services) => {
    const target = services.accounts.find(params.id)
    // Whoever has the address can set a new password: only the company itself can, and only for its own people.
    if (!target?.details.isMember || target.companyId !== account.id) return forbid()
    // This is the password of the company that acts, not that of the person whose address changes.
    await demandPassword(services, account, body.password)
    demandFreeEmail(services, body.email)
    // Nobody is found by an address that isn't proved, but of two colleagues only one could set a new password.
    const address = body.email.trim().toLowerCase()
    const hasIt = ({ id, email }: Account) => id !== target.id && email?.toLowerCase() === address
    if (services.listMembers(account.id).some(hasIt)) refuseFields({ email: 'forms.errors.email_taken' })
    changeEmail(services, target, body.email, false)
    return SUCCESS
  },

  'PUT registered_accounts/confirm_email_change': ({ account, body }, services) => {
    // Compared before the code is spent, so that a mistyped address doesn't use it up. It also
    // refuses a second confirmation, because the first one removed the waiting address.
    if (account.details.unconfirmedEmail !== body.email) refuse('forms.errors.wrong_email')
    spendCode(services, account, 'email', body.code)
    // Checked again, since somebody else may have taken the address after the code was sent.
    demandFreeEmail(services, body.email)
    changeEmail(services, account, body.email, true)
    return SUCCESS
  },

  'DELETE registered_accounts/delete_unconfirmed_email': ({ account }, { accounts, codes }) => {
    codes.forget(account.id, 'email')
    accounts.update(account.id, ({ details }) => delete details.unconfirmedEmail)
    return SUCCESS
  },

  'PUT registered_accounts/change_password': async ({ account, session, body }, services) => {
    await demandPassword(services, account, body.current_password)
    const problem = checkPassword(body.password)
    if (problem) refuseFields({ password: problem })
    // Hashed before the update, whose callback can't wait for it.
    const password = await hashPassword(body.password)
    services.accounts.update(account.id, changed => (changed.password = password))
    // Whoever knew the old password is out; this device stays.
    for (const { deviceId } of services.devices.list(account.id))
      if (deviceId !== session.deviceId) services.signalling.logOut(account.id, deviceId)
    services.tokens.endOthers(session)
    return SUCCESS
  },

  'PUT registered_accounts/:id/nullify': async ({ account, params, body: { deletion } }, services) => {
    const target = services.accounts.find(params.id)
    const isOwn = params.id === account.id
    // Unknown, already deleted and foreign accounts get the same answer, so it doesn't tell which
    // of these is the case.
    if (!target || target.status === 'deleted' || !(isOwn || mayDelete(services, account, target))) return forbid()
    // An administrator needs no password to delete a member or a department, but does for the
    // whole company. It is the password of whoever asks, not of the target.
    if (isOwn || target.type === AccountType.Company) await demandPassword(services, account, deletion.password)
    // Before the deletion, because a missing or unsuitable new department refuses the request, and
    // then nothing may have happened yet.
    if (target.type === AccountType.Department) releaseMembers(services, account, target, deletion)
    // Whoever deletes the own account gets no mail about it from here; others are told the given
    // reason or the default one.
    if (isOwn) services.deleteAccount(target)
    else deleteForOwner(services, target, deletion.deletion_reason || 'An administrator of your company deleted it.')
    if (target.type === AccountType.Company) releaseCompany(services, target)
    return SUCCESS
  },

  'PUT registered_accounts/update_field': ({ account, body }, { accounts, signalling }) => {
    accounts.update(account.id, ({ details }) => {
      details.asksForConsent = body.account.communication_with_consent
    })
    signalling.accountChanged(account.id)
    return SUCCESS
  },

  'PUT registered_accounts/update_2fa': ({ account, body }, services) => {
    // Without a type this only mails a code. Two-factor authentication stays on until that code is
    // confirmed.
    if (!body.type) return sendCode(services, account, 'disableTwoFactor')
    services.accounts.update(account.id, ({ details }) => (details.twoFactor = true))
    return SUCCESS
  },

  'PUT registered_accounts/confirm_disable_2fa': ({ account, body }, services) => {
    spendCode(services, account, 'disableTwoFactor', body.code)
    services.accounts.update(account.id, ({ details }) => (details.twoFactor = false))
    return SUCCESS
  },

  'PUT registered_accounts/:id/update_legal_agreements': ({ account, params, body }, { accounts }) => {
    if (params.id !== account.id) forbid()
    accounts.update(account.id, ({ details }) => {
      // Null withdraws the agreement; any other id is kept as a string, whatever type the request
      // used.
      details.termId = body.term_id === null ? undefined : String(body.term_id)
      details.policyId = body.privacy_policy_id === null ? undefined : String(body.privacy_policy_id)
    })
    return SUCCESS
  },
})

/** Whoever has lost an account without having asked for that learns why. */
function deleteForOwner(services: Services, account: Account, reason: string) {
  services.mailbox.send({ to: account.email!, subject: 'Your Quorl account was deleted', text: reason })
  services.deleteAccount(account)
}

/** People who ask to join with an account that they already had keep it, whatever the company thinks of them. */
const mayDelete = ({ administers }: Services, actor: Account, target: Account) =>
  administers(actor, target) &&
  (target.type === AccountType.Company || target.status === 'requested' || target.details.isMember)

/**
 * With company_reassign people stay without a department, with reassign they move to
 * department_quorl_id, and with delete their accounts end.
 */
type Deletion = { action_on_delete?: 'company_reassign' | 'reassign' | 'delete'; department_quorl_id?: string }

/** What becomes of a department's people. Without an answer they stay with the company. */
function releaseMembers(services: Services, actor: Account, { id, companyId }: Account, deletion: Deletion) {
  const { action_on_delete = 'company_reassign', department_quorl_id } = deletion
  const members = services.listMembers(companyId!).filter(({ departmentId }) => departmentId === id)
  const heir = (action_on_delete === 'reassign' && department_quorl_id) || null
  // The new department must be given, must not be the one that is going, and must pass
  // checkDepartment for the same company. This is settled before the loop, so that a refusal moves
  // nobody.
  if (action_on_delete === 'reassign' && (!heir || heir === id || checkDepartment(services, companyId!, heir)))
    refuse('forms.errors.department_id_blank')
  for (const member of members) {
    // With delete, somebody who joined with an account of their own fails mayDelete and takes the
    // other branch. The heir is null then, so they stay with the company without a department.
    if (action_on_delete === 'delete' && mayDelete(services, actor, member))
      deleteForOwner(services, member, 'It was deleted together with your department.')
    else services.accounts.update(member.id, changed => (changed.departmentId = heir))
  }
}

/** Departments end with their company. People keep their accounts, also those whom it hasn't accepted yet. */
function releaseCompany(services: Services, { id, details }: Account) {
  const { accounts, mailbox } = services
  const company = details.fields.name ?? 'Your company'
  // Holds departments and people alike, as both carry the company's id.
  for (const member of accounts.list({ companyId: id })) {
    const isPending = member.status === 'pending'
    if (member.type === AccountType.Department) {
      // Dropped without a mail, since its address has not been confirmed.
      if (isPending) accounts.drop(member.id)
      else deleteForOwner(services, member, `${company} has left Quorl, with all its departments.`)
      continue
    }
    // Somebody whose request was still open becomes active, as no company is left to decide about
    // it. A pending registration keeps its status and still needs its code.
    accounts.update(member.id, changed => {
      changed.companyId = changed.departmentId = null
      if (!isPending) changed.status = 'active'
    })
    // A registration that waits for its code may name an address that is somebody else's.
    if (isPending) continue
    mailbox.send({
      to: member.email!,
      subject: `${company} has left Quorl`,
      text: `You keep your account, which no longer belongs to a company. You can log in as ${member.username}.`,
    })
  }
}
