/*
 * Drives the real `AuthStore` and `RegisterStore` against a test server, with a hand-made root
 * whose `createSession` is a mock. The usual path is `begin`, which picks an account type and
 * solves its captcha, then `submitFormValues`, `sendForm`, and `sendVerificationCode` with the
 * code read from the server. Stores, mock and messages are new for each test, but the server runs
 * through them all and keeps its accounts and its list of requests. Tests that register therefore
 * use a name of their own.
 */
import { readFileSync } from 'node:fs'
import { AccountType } from 'src/core/accounts/account-types'
import { getGeneralSettings, type GeneralSettingsDocument } from 'src/storage/adapters/general-settings'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startTestServer, type TestServer } from '../../../server/test-client'
import type { RootStore } from '../root-store'
import type { NewSession } from '../sessions-store'
import { AuthMode } from './auth-mode'
import type { AuthStore } from './auth-store'
import type { RegisterStore } from './register-store'

const PASSWORD = 'Quiet-Harbour-77'
/**
 * The settings the app itself ships, so the stores work with its real limits.
 */
const settings = new URL('../../../public/localSettings/general_settings.json', import.meta.url)

let server: TestServer
/**
 * Only a type here. The module is imported in `beforeAll`, once the server's address is known.
 */
let modules: typeof import('./auth-store')
const createSession = vi.fn<(session: NewSession) => Promise<boolean>>()
/**
 * Messages sent out as global error events. Errors that stay with the form are read from
 * `store.firstError`.
 */
const told: string[] = []
let auth: AuthStore
let store: RegisterStore

beforeAll(async () => {
  server = await startTestServer()
  // Has to precede the imports below, so that the address is there however early a module reads
  // it.
  vi.stubEnv('VITE_API', `${server.url}/api/`)
  const { Environment } = await import('src/core/environment/environment')
  const { LocalEvents, LocalEventType } = await import('src/core/base/local-events')
  await Environment.setDeviceId(
    async () => null,
    async () => undefined,
  )
  LocalEvents.subscribe({
    type: LocalEventType.Error,
    callback: event => void told.push((event as { payload: { error: { message: string } } }).payload.error.message),
  })
  modules = await import('./auth-store')
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await server.stop()
})

beforeEach(async () => {
  // Emptied in place, because the subscription made once in `beforeAll` goes on pushing into this
  // same array.
  told.length = 0
  // The reset also drops what an earlier test made the mock do, such as rejecting.
  createSession.mockReset().mockResolvedValue(true)
  // Holds just what the stores touch in these tests. The cast below hides gaps from the type
  // checker, so a store that starts to use more of the root fails at run time.
  const root = {
    settingsStore: {
      cPublicRestData: { type: 'Public', locale: 'en' },
      cInterfaceLanguage: 'en',
      oGeneralSettings: getGeneralSettings(JSON.parse(readFileSync(settings, 'utf8')) as GeneralSettingsDocument),
    },
    sessionsStore: { cActiveSession: null, createSession },
    oUrlParserManagerStore: { oUrlComParserStore: null, oUrlAuthParserStore: null },
  }
  auth = new modules.AuthStore(root as unknown as RootStore)
  store = await auth.registerStore.use()
})

/**
 * Counts since the server started, not since the test began.
 */
const countRequests = async (path: string) => {
  const requests: { path: string }[] = await server.control('GET requests')
  return requests.filter(request => request.path === `/api/${path}`).length
}

async function begin(type: AccountType) {
  store.setAccountType(type)
  const { _anonRlStore } = store._userDataValidatorStore
  // Choosing a type doesn't wait for the picture, so the test has to.
  await expect.poll(() => _anonRlStore.oRlCaptcha).not.toBeNull()
  await _anonRlStore.confirmCaptcha((await server.control('GET captcha')).answer)
}

const person = (name: string) => ({
  firstName: 'Hanna',
  lastName: 'Weber',
  userName: `${name}.weber`,
  privateEmail: `${name}@clinic.example`,
  password: PASSWORD,
  country: 'DE',
})

it('the first type asks for one captcha; another type begins with what is private there', async () => {
  // Other tests leave requests on the server, so the number is compared with this one.
  const before = await countRequests('anon_rl/create_captcha')
  await begin(AccountType.Private)
  expect(store.privateFields).toContain('privateEmail')
  store.submitFormValues(person('x'))
  store.setFieldPrivacy('country', true)
  expect(store.privateFields).toContain('region')
  // Region follows country: while the country is private, making the region public has no effect.
  store.setFieldPrivacy('region', false)
  expect(store.privateFields).toContain('region')

  store.setAccountType(AccountType.Company)
  expect([store.formValues.firstName, store.privateFields.includes('region')]).toEqual(['', false])
  expect(store.privateFields).toContain('corporateEmail')
  // Two types were chosen but one captcha was asked for: the token won for the first serves the
  // second.
  expect(await countRequests('anon_rl/create_captcha')).toBe(before + 1)
})

it('who has closed the captcha while another picture was on its way gets one with the next choice', async () => {
  const { _anonRlStore } = store._userDataValidatorStore
  store.setAccountType(AccountType.Private)
  await expect.poll(() => _anonRlStore.oRlCaptcha).not.toBeNull()
  // The delay keeps the second picture on its way while the captcha is closed and the type chosen
  // again.
  await server.control('POST answer', { path: '/api/anon_rl/create_captcha', delayMs: 100 })
  const late = _anonRlStore.requestCaptcha()
  store.cancelCaptcha()
  store.setAccountType(AccountType.Private)
  // This answer is dropped, since the picture it was to replace is gone. What the poll finds next
  // comes from the new choice.
  await late
  await expect.poll(() => _anonRlStore.oRlCaptcha).not.toBeNull()
})

it('a form sent twice is one account, and its code signs in', async () => {
  await begin(AccountType.Private)
  store.submitFormValues(person('twice'))
  // The second call starts before the first has an answer, as with a double click.
  await Promise.all([store.sendForm(), store.sendForm()])
  // An absolute count: it holds because no test above this one sends a registration. One placed
  // before it would raise the number.
  expect([auth.oAuthMode, await countRequests('private_users')]).toEqual([AuthMode.Confirm, 1])
  const { uuid } = store
  // Going back to correct a name keeps the registration: the `uuid` stays the same, and the spaces
  // around the name are cut off.
  auth.setAuthMode(AuthMode.Register)
  store.submitFormValues({ lastName: ' Wagner ' })
  await store.sendForm()
  expect([store.uuid, store.formValues.lastName]).toEqual([uuid, 'Wagner'])

  expect(await store.sendVerificationCode(await server.newestCode())).toBe(true)
  // Comparing the whole list of calls also proves that there was just one.
  expect(createSession.mock.calls).toEqual([
    [expect.objectContaining({ username: 'twice.weber', password: PASSWORD, firstLogin: true })],
  ])
})

it.each([
  ['given up', () => store.reset()],
  ['given up for another type of account', () => store.setAccountType(AccountType.Company)],
])('the answer to a registration that was %s leads nowhere, and holds up no other one', async (_name, giveUp) => {
  const { RestApi } = await import('src/api/rest-api')
  const send = vi.spyOn(RestApi, 'registerPrivateUser')
  // A late answer that still counted would move the panel from here to `Confirm`.
  auth.setAuthMode(AuthMode.Register)
  await begin(AccountType.Private)
  store.submitFormValues(person('hasty'))
  await server.control('POST answer', { path: '/api/private_users', delayMs: 100 })
  const sent = store.sendForm()
  // Giving up earlier would test a form that was not sent yet. The spy lets the call through and
  // only shows when it happens.
  await vi.waitUntil(() => send.mock.calls.length)
  giveUp()
  // Read before the answer arrives: giving up has to free the form at once, not when the old
  // request ends.
  const isBusy = store.processing
  await sent
  expect([isBusy, auth.oAuthMode, store.uuid]).toEqual([false, AuthMode.Register, null])
  send.mockRestore()
})

it('whoever begins anew while the code is looked at is not signed in, and keeps the new form', async () => {
  const { RestApi } = await import('src/api/rest-api')
  await begin(AccountType.Private)
  store.submitFormValues(person('anew'))
  await store.sendForm()
  const code = await server.newestCode()
  const send = vi.spyOn(RestApi, 'sendVerificationCode')
  const end = vi.spyOn(RestApi, 'userLogout')
  // Not awaited, so the reset falls between sending the code and its answer.
  const sent = store.sendVerificationCode(code)
  store.reset()
  store.setProcessing(true) // the new form is on its way, too
  // `processing` stays true because it now belongs to the new form; the old request must not clear
  // it when it ends.
  expect([await sent, createSession.mock.calls.length, store.processing]).toEqual([false, 0, true])
  // The server did take the code, so the case is a real login that nobody wants, and the logout
  // expected next ends it.
  expect(await send.mock.results[0].value).toMatchObject({ success: true })
  expect(end).toHaveBeenCalledOnce()
})

it('whoever begins anew while the session is being opened is not signed in, and keeps the new form', async () => {
  await begin(AccountType.Private)
  store.submitFormValues(person('opened'))
  await store.sendForm()
  const wanted: boolean[] = []
  // Asks before and after the change of type, as a session that takes time to open would: first
  // wanted, then not.
  createSession.mockImplementation(async ({ isWanted }) => {
    wanted.push(isWanted!())
    store.setAccountType(AccountType.Company)
    wanted.push(isWanted!())
    return false
  })
  expect([await store.sendVerificationCode(await server.newestCode()), wanted]).toEqual([false, [true, false]])
})

it('whoever left the page before the code begins anew with the same names; a stranger reads that they are taken', async () => {
  await begin(AccountType.Private)
  store.submitFormValues(person('left'))
  await store.sendForm()
  const { password, ...names } = person('left')
  // The round with the right password has to come last, since the code after the loop is sent
  // through the store it leaves behind.
  for (const [typed, mode] of [
    ['Another-Harbour-1', AuthMode.Login],
    [password, AuthMode.Confirm],
  ]) {
    // New stores on the same root act as a page opened afresh, while the server still knows the
    // registration.
    auth = new modules.AuthStore(auth._root)
    store = await auth.registerStore.use()
    await begin(AccountType.Private)
    const { validateEmailUniqueAndExists, validateUniqueUsername } = store._userDataValidatorStore
    const checks = [
      await validateEmailUniqueAndExists().validate(names.privateEmail),
      await validateUniqueUsername().validate(names.userName),
    ]
    store.submitFormValues({ ...names, password: typed })
    await store.sendForm()
    // Both field checks pass in both rounds, as an unconfirmed registration doesn't take the
    // names. The password decides when the form is sent: a different one reads that the address is
    // taken, the same one goes on to the code.
    expect([checks, auth.oAuthMode]).toEqual([[true, true], mode])
    expect(store.firstError?.message).toBe(mode === AuthMode.Login ? 'forms.errors.email_taken' : undefined)
  }
  expect(await store.sendVerificationCode(await server.newestCode())).toBe(true)
  expect(createSession).toHaveBeenCalledOnce()
})

it('whoever hears nothing of the code that was taken reads at the next try that the account is there', async () => {
  const { RestApi } = await import('src/api/rest-api')
  await begin(AccountType.Private)
  store.submitFormValues(person('unheard'))
  await store.sendForm()
  const code = await server.newestCode()
  const { sendVerificationCode } = RestApi
  // The server really takes the code, but the store gets a failure without a status, as if the
  // connection had broken. That holds for one call; the second try reaches the server and hears
  // its true answer.
  const send = vi.spyOn(RestApi, 'sendVerificationCode').mockImplementationOnce(async (...given) => {
    await sendVerificationCode(...given)
    return { success: false, errors: [] }
  })
  expect([await store.sendVerificationCode(code), await store.sendVerificationCode(code)]).toEqual([false, false])
  expect(told).toEqual(['flash.errors.no_connection', 'content.descriptions.quick_invite_account_activated'])
  expect(auth.oAuthMode).toBe(AuthMode.Login)
  send.mockRestore()
})

it('an account that can’t be opened here is there all the same', async () => {
  await begin(AccountType.Private)
  store.submitFormValues(person('nodisk'))
  await store.sendForm()
  createSession.mockRejectedValue(new Error('no space'))
  // True although no session opened: the code was accepted and the account exists. The failure
  // shows up as one message.
  expect(await store.sendVerificationCode(await server.newestCode())).toBe(true)
  expect([told.length, store.processing]).toEqual([1, false])
})

it('an employee waits for the company, without a session', async () => {
  await begin(AccountType.BusinessUser)
  const accounts: { id: string; type: string }[] = await server.control('GET accounts')
  const company = accounts.find(({ type }) => type === 'company')!
  // The form takes a list of chosen accounts, even for a single company.
  const assigned = [{ id: company.id, updatedAt: 0, accountType: AccountType.Company }]
  store.submitFormValues({ ...person('employee'), company: assigned })
  await store.sendForm()
  expect([store.firstError, auth.oAuthMode]).toEqual([null, AuthMode.Confirm])
  expect(await store.sendVerificationCode(await server.newestCode())).toBe(true)
  // The right code confirms the account, yet signs nobody in.
  expect(createSession).not.toHaveBeenCalled()
})

it('a refused token brings a new picture and keeps what was typed; a registration that is gone, the sign-in', async () => {
  await begin(AccountType.Private)
  store.submitFormValues(person('refused'))
  // Makes the server refuse the token that `begin` has just won.
  await server.control('POST expire-rate-limits', {})
  await store.sendForm()
  const { _anonRlStore } = store._userDataValidatorStore
  await expect.poll(() => _anonRlStore.oRlCaptcha).not.toBeNull()
  expect([store.formValues.firstName, auth.oAuthMode, store.processing]).toEqual(['Hanna', AuthMode.Login, false])
  await _anonRlStore.confirmCaptcha((await server.control('GET captcha')).answer)
  // Sends the same form again without filling it in, which works because the refusal left its
  // values alone.
  await store.sendForm()
  expect(auth.oAuthMode).toBe(AuthMode.Confirm)

  // 25 hours, or 90,000,000 ms, after which the server no longer has the registration.
  server.wait(25 * 60 * 60_000)
  expect(await store.sendVerificationCode('000000')).toBe(false)
  // The list holds a single message, so the refused token before it was not announced: the new
  // picture was enough.
  expect([auth.oAuthMode, store.accountType, told]).toEqual([
    AuthMode.Login,
    null,
    ['flash.errors.registration_expired'],
  ])
})

it('without a server nobody is told that their address is taken', async () => {
  await begin(AccountType.Private)
  const { validate } = store._userDataValidatorStore.validateEmailUniqueAndExists()
  const path = '/api/validations/check_email_uniqueness'
  await server.control('POST answer', { path, cut: true })
  const verdicts = []
  // Checked one after another, so the cut connection meets the first address. The same address
  // comes last again and passes, which shows that a failed check isn't remembered as a verdict.
  for (const email of [
    'new@clinic.example',
    'anna@example.org',
    'new@clinic.invalid',
    'new@clinic',
    'new@clinic.example',
  ])
    verdicts.push(await validate(email))
  expect(verdicts).toEqual([
    'flash.errors.no_connection',
    'forms.errors.email_taken',
    'forms.errors.email_domain_does_not_exist',
    'forms.errors.invalid_email',
    true,
  ])
})
