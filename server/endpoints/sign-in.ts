/*
 * Handles the way into and out of an account: captcha, login, mailed codes, help with a lost
 * password or a lock, renewal and logout. Logins pass through authenticate, which counts failures
 * and checks the account's state, and then signIn, which places the device and creates the token;
 * with two factors a mailed code comes between them. The handlers keep no state of their own, so
 * what one call leaves for the next lives in the services. Refusals end a call by throwing, and
 * the code after them relies on that.
 */
import { AccountType } from 'src/core/accounts/account-types'
import type { Account } from '../accounts'
import { isFavorite } from '../devices'
import { forbid, refuse, refuseFields, Refusal } from '../refusal'
import { checkPassword, hashPassword, verifyPassword } from '../secrets'
import type { Services } from '../services'
import type { DeviceDescriptor, Session } from '../tokens'
import { registerDevice } from './devices'
import { defineHandlers, SUCCESS } from './handler'
import { refuseMoreCodes, spendCode } from './mailed-codes'

/** Checks name and password for a call without a session. The failure is counted before the slow part: parallel tries count too. */
async function authenticate(services: Services, username: string, password: string): Promise<Account> {
  const { accounts, codes, failures } = services
  const found = accounts.findByUsername(username)
  // Comes before the check of the password, so the right one is refused as well while the lock
  // holds. The lock goes by the typed name and gives the same answer without an account. A code is
  // mailed if none is pending, so repeated tries do not send more.
  if (failures.isLocked(username)) {
    if (found?.email && !codes.isPending(found.id, 'unlock')) codes.send(found.id, 'unlock', found.email)
    refuse('forms.errors.account_might_locked', 'locked')
  }
  failures.add(username)
  // An unknown name is checked against null and ends as wrong credentials, like a wrong password.
  // That result is tested first below, so `found!` is not reached without an account.
  const isRight = await verifyPassword(password, found?.password ?? null)
  // Its password or the address for its codes may have been changed meanwhile.
  const account = found && accounts.find(found.id)
  if (!isRight || account?.password !== found!.password) refuse('flash.errors.wrong_credentials', 'wrong_credentials')
  // Takes back the failure counted above, so right logins do not add up to a lock. The state of
  // the account is looked at afterwards: just those who know the password learn that it is pending
  // or not approved.
  failures.clear(username)
  if (account!.status === 'pending') {
    if (!codes.isPending(account!.id, 'registration')) codes.send(account!.id, 'registration', account!.email!)
    refuse('This account is not confirmed yet.', 'pending')
  }
  if (account!.status === 'requested') refuse('flash.errors.not_approved_yet')
  return account!
}

/** Opens a session. A device without a place in the account's list gets one once another is removed. */
export function signIn(services: Services, account: Account, device: DeviceDescriptor) {
  const { accounts, devices, tokens } = services
  // Must be read before registerDevice adds the device, or a new device would look known and
  // ask_sync_device would be false for it.
  const known = devices.find(account.id, device.device_id)
  if (known?.isBlocked) refuse('flash.errors.device_blocked')
  // Leaves out the device itself: whether to offer syncing depends on the others. A new laptop
  // beside a phone with syncing enabled gets ask_sync_device true, a laptop already in the list
  // gets false.
  const others = devices.list(account.id).filter(({ deviceId }) => deviceId !== device.device_id)
  const mustRemove = !known && !devices.hasRoom(account.id, account.details.maxDevices)
  if (!mustRemove) registerDevice(services, account, device)
  // Changes the stored account, while first_login below is still read from the object passed in.
  // It is true at the first login because that object keeps its old value.
  accounts.update(account.id, ({ details }) => (details.wasSignedIn = true))
  return {
    data: {
      token: tokens.create(account.id, device),
      id: account.id,
      should_remove_device: mustRemove,
      ask_sync_device: !known && others.some(other => other.isSyncEnabled || isFavorite(other)),
      first_login: !account.details.wasSignedIn,
    },
  }
}

type Confirmation = { device_id: string; instance_id: string }

/**
 * Ties a connected socket to its session. The ids in the body must be those of the session, so a
 * token cannot register another account or device.
 */
function confirmSession(
  services: Services,
  account: Account,
  session: Session,
  id: string,
  { device_id: deviceId, instance_id: instanceId }: Confirmation,
) {
  if (id !== account.id || deviceId !== session.deviceId) forbid()
  // A browser that slept may have lost its place in the list meanwhile.
  if (session.device) registerDevice(services, account, session.device)
  // Too early: the app tries again until its socket is there.
  if (!services.signalling.registerSession(id, deviceId, instanceId))
    throw new Refusal(425, { message: 'This device is not connected yet.' })
}

export const signInHandlers = defineHandlers({
  'POST anon_rl/create_captcha': ({ origin }, { captchas }) => {
    const id = captchas.create()
    // The answer stays on the server; the client gets the id and a picture to work it out from.
    return { data: { id, captcha_image_url: `${origin}/captcha/${id}.svg` } }
  },

  'POST anon_rl/confirm_captcha': ({ body }, { captchas }) => {
    // A wrong answer gets 400 while another try is left. Any other result gets 410, and the client
    // has to ask for a new captcha.
    const result = captchas.solve(body.id, body.captcha_answer)
    if (result !== 'right')
      throw new Refusal(result === 'wrong' ? 400 : 410, { message: 'flash.errors.wrong_captcha_answer' })
    return { data: { token: captchas.createRateToken() } }
  },

  'POST login': async ({ body }, services) => {
    const account = await authenticate(services, body.username, body.password)
    if (!account.details.twoFactor) return signIn(services, account, body.device)
    // send gives a false result once the limit of codes is reached. Then a code that is still
    // pending keeps the login going, and without one the call is refused.
    const { codes } = services
    // Past the limit the last code still counts.
    if (!codes.send(account.id, 'signIn', account.email!) && !codes.isPending(account.id, 'signIn')) refuseMoreCodes()
    return { data: { code_required: true } }
  },

  'POST verify_2fa': async ({ body }, services) => {
    // The login left no session behind, so name and password are checked again. This comes before
    // the code is spent: a wrong password does not cost the code.
    const account = await authenticate(services, body.username, body.password)
    spendCode(services, account, 'signIn', body.code)
    return signIn(services, account, body.device)
  },

  /** Says the same for addresses and names that nobody has. */
  'POST registered_accounts/login_help': async ({ body }, services) => {
    const { accounts, codes, failures, mailbox, tokens } = services
    const { attributes } = body.data
    // An address is looked up among accounts of one status. Just the request for a new
    // confirmation code concerns pending ones.
    const status = attributes.action === 'reset_confirmation_code' ? 'pending' : 'active'
    const account =
      'email' in attributes
        ? accounts.findByMailbox(attributes.email, status)
        : accounts.findByUsername(attributes.username)
    const isActive = account?.status === 'active'

    // Cases that send mail fall through to the same success whether or not they found an account.
    // Those that take a code answer success false both for a wrong code and for a missing account.
    switch (attributes.action) {
      case 'username_forgotten':
        if (isActive)
          mailbox.sendRarely('username', {
            to: account.email!,
            subject: 'Your Quorl username',
            text: `Your username is ${account.username}.`,
          })
        break
      case 'password_forgotten':
        if (isActive) codes.send(account.id, 'password', account.email!)
        break
      case 'reset_confirmation_code':
        if (account?.status === 'pending') codes.send(account.id, 'registration', account.email!)
        break
      case 'reset_unlock_code':
        if (isActive && failures.isLocked(account.username!)) codes.send(account.id, 'unlock', account.email!)
        break
      case 'unlock': {
        // The order matters: a code is used only once an active account is known.
        if (!isActive || codes.use(account.id, 'unlock', attributes.code) !== 'right') return { success: false }
        failures.clear(attributes.username)
        break
      }
      case 'password_reset': {
        // Looks at the new password before the account counts, so a bad one is refused alike for
        // known and unknown addresses, and no code is spent on it.
        const problem = checkPassword(attributes.password)
        if (problem) refuseFields({ password: problem })
        // Hashed before the code is used: nothing is awaited between spending the code and storing
        // the password. Unknown addresses take this step as well.
        const password = await hashPassword(attributes.password)
        if (!isActive || codes.use(account.id, 'password', attributes.code) !== 'right') return { success: false }
        accounts.update(account.id, changed => (changed.password = password))
        // Whoever knew the old password is out.
        tokens.endAll(account.id)
        services.signalling.logOut(account.id)
        // A code from the mailbox proves enough to lift a lock caused by wrong passwords.
        failures.clear(account.username!)
      }
    }
    return SUCCESS
  },

  'POST :locale/sessions/refresh_token': ({ body }, { tokens }) => {
    // A session that has expired can still be refreshed here; without a new token the client has
    // to log in again.
    const token = tokens.refresh(body.token)
    if (!token) throw new Refusal(401, { message: 'This session has ended.' })
    return { data: { token } }
  },

  'POST registered_accounts/confirm_token': ({ account, session, body }, services) => {
    confirmSession(services, account, session, body.id, body)
    // Sets the flag when either kind of token is sent. A call without them leaves it as it was.
    if (body.token || body.voip_token) services.devices.change(account.id, body.device_id, { hasPush: true })
    return SUCCESS
  },

  'POST guest_accounts/confirm_token': ({ account, session, body }, services) => {
    confirmSession(services, account, session, body.quorl_id, body)
    return SUCCESS
  },

  'POST registered_accounts/logout': ({ account, session, body }, services) => {
    const { devices, tokens, signalling } = services
    if (body.quorl_id !== account.id) forbid()
    // Must come before the next check, which would otherwise find this very session and leave the
    // device connected.
    tokens.end(session)
    // The same page may have signed in again already.
    if (tokens.has(account.id, session.deviceId)) return SUCCESS
    signalling.logOut(account.id, session.deviceId)
    // Devices with a browser name lose their place in the list at logout and the others are told;
    // the rest stay listed.
    if (session.device?.browserName != null) {
      devices.remove(account.id, session.deviceId)
      services.tellDevicesChanged(account.id)
    }
    return SUCCESS
  },

  'GET guest_accounts/logout': ({ account, query }, services) => {
    // The type is checked too because this logout deletes the whole account, which must not happen
    // to a registered one.
    if (query.quorl_id !== account.id || account.type !== AccountType.Guest) forbid()
    services.deleteAccount(account)
    return SUCCESS
  },
})
