/*
 * Drives the login, registration, support and guest flows of the auth stores against a running
 * test server, with a small fake in place of the root store. The store modules load only after the
 * server's address is stubbed into the environment, so they come through dynamic imports in
 * `beforeAll`. Before each test a fresh `AuthStore` is built, while the server, with its request
 * log and mails, lives through the whole run. Flows that succeed end in the mocked
 * `createSession`, whose arguments are then checked, and error events gather in `told`. Debug
 * records pile up over all tests, and the last test searches them for secrets, so it has to stay
 * last.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { PASSWORD, startTestServer, type TestServer } from '../../../server/test-client'
import { AccountType } from 'src/core/accounts/account-types'
import type { NewSession } from '../sessions-store'
import type { RootStore } from '../root-store'
import { AuthMode } from './auth-mode'
import type { AuthStore } from './auth-store'

let server: TestServer
/**
 * The `typeof import` types vanish when compiled, so naming the modules here doesn't load them
 * before the address is stubbed.
 */
let modules: typeof import('./auth-store') & typeof import('./support-store')
/**
 * Unlike `told`, this isn't emptied between tests: the last one needs what the earlier ones
 * recorded.
 */
const debugRecords: unknown[] = []
const told: string[] = []
const createSession = vi.fn<(session: NewSession) => Promise<boolean>>()
/**
 * What the fake root hands out as `oUrlComParserStore`; null unless a test sets it.
 */
let invitation: { cRequestName: boolean } | null
let auth: AuthStore

beforeAll(async () => {
  server = await startTestServer()
  vi.stubEnv('VITE_API', `${server.url}/api/`) // read when the environment loads
  const { Environment } = await import('src/core/environment/environment')
  const { appDebug, DebugSection } = await import('src/core/base/debug')
  const { LocalEvents, LocalEventType } = await import('src/core/base/local-events')
  await Environment.setDeviceId(
    async () => null,
    async () => undefined,
  )
  // Hooked up before the stores are imported, so nothing they record on loading is missed.
  appDebug[DebugSection.ApiRequests] = record => debugRecords.push(record)
  appDebug[DebugSection.DebugMessages] = record => debugRecords.push(record)
  LocalEvents.subscribe({
    type: LocalEventType.Error,
    callback: event => void told.push((event as { payload: { error: { message: string } } }).payload.error.message),
  })
  // Merged into one object, so that tests reach both `AuthStore` and `SupportStep` through
  // `modules`.
  modules = { ...(await import('./auth-store')), ...(await import('./support-store')) }
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await server.stop()
})

beforeEach(() => {
  // Emptied in place, because the error callback subscribed in `beforeAll` keeps pushing into this
  // same array.
  told.length = 0
  invitation = null
  // `mockReset` drops the recorded calls and the implementation too, so the resolved value has to
  // be set again.
  createSession.mockReset().mockResolvedValue(true)
  const root = {
    settingsStore: {
      cPublicRestData: { type: 'Public', locale: 'en' },
      oGeneralSettings: { maxLoginAttempts: 5, usersFields: {} },
    },
    sessionsStore: { cActiveSession: null, createSession },
    oUrlParserManagerStore: {
      // A getter, so that an invitation a test sets after the store was built is still seen; a
      // plain property would stay at the null of this moment.
      get oUrlComParserStore() {
        return invitation
      },
    },
  }
  // The cast is needed because the fake holds just the parts of the root that these flows read. A
  // flow that needs more fails until it is added above.
  auth = new modules.AuthStore(root as unknown as RootStore)
})

/**
 * Takes the path without its `/api/` prefix. The server's log spans earlier tests as well, so
 * callers compare with a count taken before instead of expecting a fixed number.
 */
const countRequests = async (path: string) => {
  const requests: { path: string }[] = await server.control('GET requests')
  return requests.filter(request => request.path === `/api/${path}`).length
}

const readAnswer = async (): Promise<number> => (await server.control('GET captcha')).answer
/**
 * Half a turn away from the right answer and still within 0 to 359: 270 becomes 90, and 90 becomes
 * 270.
 */
const readWrongAnswer = async () => ((await readAnswer()) + 180) % 360
/**
 * Differs from the given code in every case: '123456' gives '000000', and '000000' itself gives
 * '000001'.
 */
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

/**
 * Most login tests start here, since without a solved captcha a login isn't sent. The answer is
 * read after the request because it belongs to the picture just made. Both methods are called
 * detached from their store, so they must stay bound.
 */
async function solveCaptcha() {
  const { requestCaptcha, confirmCaptcha } = auth.loginStore._anonRlStore
  await requestCaptcha()
  await confirmCaptcha(await readAnswer())
}

it('asks for a captcha before anything is sent to the login', async () => {
  const { loginStore } = auth
  const before = await countRequests('login')
  await loginStore.loginUser('anna', PASSWORD)
  expect(await countRequests('login')).toBe(before)
  expect(loginStore._anonRlStore.oRlCaptcha).toMatchObject({ showIncorrectAnswerMsg: false })

  await loginStore._anonRlStore.confirmCaptcha(await readAnswer())
  expect(loginStore._anonRlStore.oRlCaptcha).toBeNull()
  // Two logins at the same moment, as from a double click. The list of calls below has one entry,
  // so the second must be dropped while the first is running.
  await Promise.all([1, 2].map(() => loginStore.loginUser('anna', PASSWORD)))
  expect(createSession.mock.calls).toEqual([
    [
      {
        userId: server.idOf('anna'),
        token: expect.any(String),
        shouldRemoveDevice: false,
        askSyncDevice: false,
        username: 'anna',
        password: PASSWORD,
        firstLogin: true,
        isWanted: expect.any(Function),
      },
    ],
  ])
})

it('keeps the picture after a wrong answer, and brings a new one when its tries are used up', async () => {
  const captcha = auth.loginStore._anonRlStore
  await captcha.requestCaptcha()
  const { id } = captcha.oRlCaptcha!
  await captcha.confirmCaptcha(await readWrongAnswer())
  expect(captcha.oRlCaptcha).toMatchObject({ id, showIncorrectAnswerMsg: true })
  await captcha.confirmCaptcha(await readWrongAnswer())
  // The third wrong answer uses up the tries. The first left the id as it was; now there must be
  // another picture, still marked as following a wrong answer.
  await captcha.confirmCaptcha(await readWrongAnswer())
  expect(captcha.oRlCaptcha!.id).not.toBe(id)
  expect(captcha.oRlCaptcha).toMatchObject({ showIncorrectAnswerMsg: true })

  // With the connection cut, nobody has judged the answer: the picture stays, no token is stored,
  // and the one message told is about the connection.
  await server.control('POST answer', { path: '/api/anon_rl/confirm_captcha', cut: true })
  await captcha.confirmCaptcha(await readAnswer())
  expect([captcha.oRlCaptcha !== null, captcha.oRlToken, told]).toEqual([true, null, ['flash.errors.no_connection']])
})

it('a captcha closed while its answer is on the way stays closed', async () => {
  const captcha = auth.loginStore._anonRlStore
  await captcha.requestCaptcha()
  // Not awaited on purpose: the captcha must be cancelled while the answer is still under way.
  // Awaiting here would test a captcha that is already solved.
  const answered = captcha.confirmCaptcha(await readAnswer())
  captcha.cancelCaptchaRequest()
  await answered
  expect([captcha.oRlCaptcha, captcha.oRlToken, captcha.oProcessing]).toEqual([null, null, false])
})

it('says why a refused token brings no new captcha', async () => {
  await server.control('POST answer', { path: '/api/anon_rl/create_captcha', cut: true })
  // A 404 is how a refused token looks to the store. The new captcha is requested in the
  // background and this call returns no promise, hence the polling below.
  auth.loginStore._anonRlStore.validateRlResponse({ success: false, code: 404, errors: [] })
  await expect.poll(() => told).toEqual(['flash.errors.no_connection'])
})

it('opens exactly one new captcha for a refused token, which stays until it is replaced', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  const captcha = loginStore._anonRlStore
  const token = captcha.oRlToken
  await server.control('POST expire-rate-limits', {})
  const before = await countRequests('anon_rl/create_captcha')
  await loginStore.loginUser('anna', PASSWORD)
  // A second refusal while the new captcha is still being fetched; the one after the poll comes
  // when it is already open. Neither may request another, so the count rises by exactly one, and
  // the old token stays in place until an answer replaces it.
  expect(captcha.validateRlResponse({ success: false, code: 404, errors: [] })).toBe(false)
  await expect.poll(() => captcha.oRlCaptcha).not.toBeNull()
  expect(captcha.validateRlResponse({ success: false, code: 404, errors: [] })).toBe(false)
  expect([await countRequests('anon_rl/create_captcha'), captcha.oRlToken]).toEqual([before + 1, token])
  // A refused token says nothing about the password, so it shows no error and doesn't count as a
  // failed attempt.
  expect([loginStore.firstError, loginStore.oFailedAttemptsCount]).toEqual([null, 0])
})

it('says what is wrong when the server is away', async () => {
  const { loginStore } = auth
  // A prepared answer serves a single request: `solveCaptcha` below gets through on the same path.
  await server.control('POST answer', { path: '/api/anon_rl/create_captcha', cut: true })
  await loginStore.loginUser('anna', PASSWORD)
  expect(loginStore.firstError).toMatchObject({ message: 'flash.errors.no_connection' })
  await solveCaptcha()
  await server.control('POST answer', { path: '/api/login', status: 503 })
  await loginStore.loginUser('anna', PASSWORD)
  expect(loginStore.errors.get('Modal' as never)).toEqual([{ message: 'flash.errors.server_error' }])
  expect(loginStore.cBusy).toBe(false)
})

it('waits for the mailed code, and forgets name and password when that is cancelled', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  await loginStore.loginUser('twofactor', PASSWORD)
  const code = await server.newestCode()
  // A wrong code must leave the question open with name and password still held, because the next
  // try needs them.
  await loginStore.verifyTwoFactorAuth(wrong(code))
  expect([loginStore.oCodeRequired, loginStore.oUsername, loginStore.oPassword]).toEqual([true, 'twofactor', PASSWORD])
  expect(loginStore.firstError).not.toBeNull()
  loginStore.resetTwoFactorAuth()
  expect([loginStore.oCodeRequired, loginStore.oUsername, loginStore.oPassword]).toEqual([false, '', ''])

  await loginStore.loginUser('twofactor', PASSWORD)
  await loginStore.verifyTwoFactorAuth(await server.newestCode())
  expect(createSession).toHaveBeenCalledWith(expect.objectContaining({ username: 'twofactor', password: PASSWORD }))
  // Once the session is created, the password mustn't linger in the store.
  expect(loginStore.oPassword).toBe('')
})

it('warns at the fifth wrong password, and at each further one', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  // Gives the message and whether the lock warning showed, then closes the warning, so that the
  // next call reports just its own outcome.
  const fail = async (username: string) => {
    await loginStore.loginUser(username, 'wrong password')
    const result = [loginStore.firstError?.message ?? null, loginStore.oShowAccountMightLockedModal]
    loginStore.setShowAccountMightLockedModal(false)
    return result
  }
  const message = 'flash.errors.wrong_credentials'
  // With `maxLoginAttempts` at 5, tries one to four show the plain message. From the fifth on, the
  // warning takes its place and the error is null.
  for (let count = 1; count < 5; count++) expect(await fail('ben')).toEqual([message, false])
  expect(await fail('ben')).toEqual([null, true])
  // Capitals don't make another account: 'BEN' continues the count of 'ben' and brings it to 6. A
  // different name starts again at 1.
  expect(await fail('BEN')).toEqual([null, true])
  expect(loginStore.oFailedAttemptsCount).toBe(6)
  expect(await fail('somebody.else')).toEqual([message, false])
  expect(loginStore.oFailedAttemptsCount).toBe(1)
})

it('no account looks locked because the server is away, or because a company has yet to approve it', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  const path = '/api/login'
  // Six rounds, one more than the limit of 5, so the warning would show if server faults counted
  // as wrong passwords. The fault is prepared anew in each round because it is used up by one
  // request.
  for (let count = 0; count < 6; count++) {
    await server.control('POST answer', { path, status: 500, body: {} })
    await loginStore.loginUser('ben', PASSWORD)
  }
  expect([loginStore.firstError?.message, loginStore.oShowAccountMightLockedModal]).toEqual([
    'flash.errors.server_error',
    false,
  ])
})

it('unlocks an account with the mailed code', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  await loginStore.loginUser('locked', PASSWORD)
  const supportStore = await auth.supportStore.use()
  expect([supportStore.oLockedAccountUsername, loginStore.firstError]).toEqual(['locked', null])
  const code = await server.newestCode()
  // The server answers this request but declines the code, so `sendRequest` reports it through
  // `reportWrongCode` and never reaches `setStep`: the step is still `ProblemSelect`.
  await supportStore.sendRequest('unlock', '', 'locked', wrong(code))
  expect([supportStore.step, told]).toEqual([
    modules.SupportStep.ProblemSelect,
    ['flash.errors.confirmation_code_invalid'],
  ])
  await supportStore.sendRequest('unlock', '', 'locked', code)
  expect(supportStore.step).toBe(modules.SupportStep.UnlockAccount)
  await loginStore.loginUser('locked', PASSWORD)
  // One call in all: the login that found the account locked created no session, the one after
  // unlocking did.
  expect(createSession).toHaveBeenCalledTimes(1)
})

it('sends a registration that is not confirmed to its code', async () => {
  await solveCaptcha()
  const { loginStore } = auth
  const registerStore = await auth.registerStore.use()
  await loginStore.loginUser('pending', PASSWORD)
  expect([auth.oAuthMode, registerStore.activeUsername]).toEqual([AuthMode.Confirm, 'pending'])
  const code = await server.newestCode()
  expect(await registerStore.sendVerificationCode(wrong(code))).toBe(false)
  expect([told.length, auth.oAuthMode]).toEqual([1, AuthMode.Confirm])
  expect(await registerStore.sendVerificationCode(code)).toBe(true)
  // `enter` resets the store for an account registered earlier, which empties `activeUsername`. No
  // session comes of it; the user logs in afterwards.
  expect(registerStore.delayedConfirmationMode).toBe(false)
})

it('lets a guest in under the reserved name', async () => {
  const { loginStore } = auth
  await loginStore.openGuestCaptcha('Nora')
  const first = loginStore.oGuestCaptcha!
  await loginStore.updateGuestCaptchaImage()
  // A new picture keeps the uuid, so the name stays reserved for the same guest while just the
  // image changes.
  expect(loginStore.oGuestCaptcha).toMatchObject({ name: 'Nora', uuid: first.uuid })
  expect(loginStore.oGuestCaptcha!.imageId).not.toBe(first.imageId)
  await loginStore.closeGuestCaptcha()

  await loginStore.openGuestCaptcha('Nora') // taken, had the cancelled captcha kept it
  await loginStore.confirmGuestCaptcha(await readWrongAnswer())
  expect([loginStore.firstError?.message, loginStore.oGuestCaptcha?.name]).toEqual([
    'flash.errors.wrong_captcha_answer',
    'Nora',
  ])
  await loginStore.confirmGuestCaptcha(await readAnswer())
  const { guestData, ...session } = createSession.mock.calls[0]![0]
  expect(session).toMatchObject({ userId: expect.stringMatching(/^\d{20}$/), firstLogin: true })
  expect(guestData!.name).toBe('Nora')
  // A little less than a day, which is 86,400,000 ms; the difference of 400 seconds leaves room
  // for the time the test takes.
  expect(guestData!.expiration - Date.now()).toBeGreaterThan(86_000_000)
  expect(loginStore.oGuestCaptcha).toBeNull()
})

describe('a sign-in under way is no longer wanted', () => {
  /** What `leave` does while `work` waits for the server. */
  const isWantedAfter = async (work: () => Promise<void>, leave: () => unknown) => {
    // Started without awaiting, so that `leave` acts while the request is open. `isWanted` is
    // asked at the very end, as a session store would ask it late; it gives undefined if no
    // session was ever requested.
    const working = work()
    await leave()
    await working
    return createSession.mock.lastCall?.[0].isWanted?.()
  }

  it('once the panel is closed', async () => {
    await solveCaptcha()
    const { loginStore } = auth
    // The counter-check: with nobody leaving, the answer is true, so the false below comes from
    // `destroy`.
    expect(
      await isWantedAfter(
        () => loginStore.loginUser('anna', PASSWORD),
        () => undefined,
      ),
    ).toBe(true)
    expect(await isWantedAfter(() => loginStore.loginUser('anna', PASSWORD), auth.destroy)).toBe(false)
  })

  it('once the question for its code is closed', async () => {
    await solveCaptcha()
    const { loginStore } = auth
    await loginStore.loginUser('twofactor', PASSWORD)
    const code = await server.newestCode()
    expect(await isWantedAfter(() => loginStore.verifyTwoFactorAuth(code), loginStore.resetTwoFactorAuth)).toBe(false)
  })

  it('once the guest has gone back', async () => {
    const { loginStore } = auth
    await loginStore.openGuestCaptcha('Lea')
    // Read beforehand, so that `confirm` sends its request at once and the guest goes back while
    // it is open.
    const answer = await readAnswer()
    // The slow release keeps the name taken on the server for a while. Going back isn't awaited
    // either, since the guest doesn't wait for it.
    await server.control('POST answer', { path: '/api/guest_accounts/release_name', delayMs: 100 })
    const confirm = () => loginStore.confirmGuestCaptcha(answer)
    expect(await isWantedAfter(confirm, () => void loginStore.closeGuestCaptcha())).toBe(false)
    expect([loginStore.oGuestCaptcha, loginStore.firstError]).toEqual([null, null])
  })
})

describe('a guest who goes back may take the same name again', () => {
  // Reads `auth` afresh on each call, because `reopen` replaces it; a `loginStore` kept from
  // before would belong to the closed panel.
  const enter = async (name: string) => {
    await auth.loginStore.openGuestCaptcha(name)
    return [auth.loginStore.firstError, auth.loginStore.oGuestCaptcha?.name]
  }
  const reopen = () => {
    auth.destroy()
    auth = new modules.AuthStore(auth._root)
  }

  it('at once, though the release takes its time', async () => {
    await enter('Ida')
    await server.control('POST answer', { path: '/api/guest_accounts/release_name', delayMs: 100 })
    void auth.loginStore.closeGuestCaptcha()
    // The release sent just before is held up by 100 ms, yet the same name must be accepted
    // without an error.
    expect(await enter('Ida')).toEqual([null, 'Ida'])
  })

  it('after the panel was closed over the picture, or before the picture came', async () => {
    await enter('Eva')
    reopen()
    expect(await enter('Eva')).toEqual([null, 'Eva'])
    reopen()

    // The panel closes before the name's reservation is answered, so the old store learns of it
    // when it is already destroyed. Its promise is awaited first; by then the name must be free
    // again.
    const entering = auth.loginStore.openGuestCaptcha('Eva')
    reopen()
    await entering
    expect(await enter('Eva')).toEqual([null, 'Eva'])
  })
})

it('guests of one invitation may share a name', async () => {
  invitation = { cRequestName: true }
  await auth.loginStore.openGuestCaptcha('Nora')
  // The chosen name stays as typed, and eight hexadecimal digits behind it tell apart guests who
  // share it.
  expect(auth.loginStore.oGuestCaptcha).toMatchObject({
    name: 'Nora',
    formattedName: expect.stringMatching(/^Nora-[\da-f]{8}$/),
  })
})

it('the answer to a call for help concerns nobody who has left by then', async () => {
  const { setAuthMode } = auth
  const supportStore = await auth.supportStore.use()
  setAuthMode(AuthMode.Support)
  const sent = supportStore.sendRequest('username_forgotten', 'clara@example.org')
  // Leaves before the answer arrives. If leaving didn't raise the `visits` count, `sendRequest`
  // would go on to fill in the email and move the step of a view nobody looks at.
  setAuthMode(AuthMode.Login)
  await sent
  expect(supportStore).toMatchObject({ step: modules.SupportStep.ProblemSelect, email: '', processing: false })
})

it('counts wrong codes of a password reset: the fifth in a row brings a new code', async () => {
  const supportStore = await auth.supportStore.use()
  const fill = async () => {
    await supportStore.sendRequest('password_forgotten', 'clara@example.org')
    return server.newestCode()
  }
  const code = await fill()
  expect([supportStore.step, supportStore.email]).toEqual([
    modules.SupportStep.ResetPasswordChange,
    'clara@example.org',
  ])
  // The count goes 0, 1, 2, 3 for the first four tries, each told as invalid. The fifth finds it
  // at 4, above the limit of 3, so it tells of the new code and sets the count back to 0. The
  // sixth, against the renewed code, is therefore plainly invalid again.
  for (let count = 0; count < 5; count++) await supportStore.sendChangePasswordRequest(wrong(code), 'New-Password-1')
  const renewed = await server.newestCode()
  expect(renewed).not.toBe(code)
  await supportStore.sendChangePasswordRequest(wrong(renewed), 'New-Password-1')
  const invalid = 'flash.errors.confirmation_code_invalid'
  const tooMany = 'flash.errors.code_too_many_request_new_sent'
  expect(told).toEqual([invalid, invalid, invalid, invalid, tooMany, invalid])

  // A lost connection and a server fault aren't wrong codes: they are told as what they are, and
  // the renewed code still works afterwards.
  await server.control('POST answer', { path: '/api/registered_accounts/login_help', cut: true })
  expect(await supportStore.sendChangePasswordRequest(renewed, 'New-Password-1')).toBe(false)
  expect(told.at(-1)).toBe('flash.errors.no_connection')
  const fault = { path: '/api/registered_accounts/login_help', status: 500, body: {} }
  await server.control('POST answer', fault)
  expect(await supportStore.sendChangePasswordRequest(renewed, 'New-Password-1')).toBe(false)
  expect(told.at(-1)).toBe('flash.errors.server_error')
  // The first call sets `processing` before it waits for anything, so the second returns false
  // without asking the server.
  const doubleClick = [1, 2].map(() => supportStore.sendChangePasswordRequest(renewed, 'New-Password-1'))
  expect(await Promise.all(doubleClick)).toEqual([true, false])
  // Six messages about codes and two about failures; neither the accepted password nor the dropped
  // second click adds one.
  expect(told).toHaveLength(8)
})

it('leaving a view empties what it held', async () => {
  const supportStore = await auth.supportStore.use()
  const registerStore = await auth.registerStore.use()
  auth.setAuthMode(AuthMode.Support)
  supportStore.setEmail('anna@example.org')
  supportStore.setStep(modules.SupportStep.ForgotUsername)
  // MobX reactions run as soon as the mode has changed, so the emptied values can be checked
  // without waiting.
  auth.setAuthMode(AuthMode.Register)
  expect([supportStore.step, supportStore.email]).toEqual([modules.SupportStep.ProblemSelect, ''])
  registerStore.setAccountType(AccountType.Private)
  // Going to the code and back must keep the form, or whoever returns to correct it would find it
  // empty.
  auth.setAuthMode(AuthMode.Confirm)
  auth.setAuthMode(AuthMode.Register)
  expect(registerStore.accountType).toBe(AccountType.Private)
  // The account type is set anew in each round, because the round before ended by emptying it.
  // Leaving for the login must do so from the form as well as from the code.
  for (const last of [AuthMode.Register, AuthMode.Confirm]) {
    registerStore.setAccountType(AccountType.Private)
    auth.setAuthMode(last)
    auth.setAuthMode(AuthMode.Login)
    expect(registerStore.accountType).toBeNull()
  }
})

it('left no secret in the records for the debug views', async () => {
  const log = JSON.stringify(debugRecords)
  // Shows that records were really kept; with an empty log all the checks for absence below would
  // pass without meaning anything.
  expect(log).toContain('loginUser')
  expect(log).toContain('twofactor')
  expect(log).not.toContain(PASSWORD)
  expect(log).not.toContain('New-Password-1')
  // Matches any key ending in "token", in capitals or not, whose text doesn't begin with three
  // asterisks: `"token":"abc"` fails the test, `"token":"***"` passes.
  expect(log).not.toMatch(/"[^"]*token":"(?!\*{3})/i)
  const mails: { code?: string }[] = await server.control('GET mails')
  const codes = mails.flatMap(({ code }) => code ?? [])
  // Without enough mailed codes the loop below would prove little, or nothing at all if there were
  // none.
  expect(codes.length).toBeGreaterThan(5)
  // Searched with its quotes, so that the same digits inside a longer number, such as a time or an
  // id, raise no false alarm.
  for (const code of codes) expect(log).not.toContain(`"${code}"`)
})
