/*
 * Runs the app's own RestApi against a test server over HTTP, from the captcha and the sign-in to
 * an expired token, the logout and a broken connection. The server has to run before the modules
 * load, because its address enters the environment at that moment; that is why they are imported
 * inside beforeAll. Through `server.control` the tests learn the captcha's answer, expire a
 * session or order a failure. Each request adds to `records`, which the last test examines, so it
 * depends on the tests before it.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { PASSWORD, startTestServer, type TestServer } from '../../server/test-client'

let server: TestServer
/**
 * Only the types are taken here; an ordinary import would load the environment before the address
 * is set.
 */
let api: typeof import('./rest-api').RestApi
let core: typeof import('./rest-core')
const records: unknown[] = []

beforeAll(async () => {
  server = await startTestServer()
  vi.stubEnv('VITE_API', `${server.url}/api/`) // read when the environment loads
  const { Environment } = await import('src/core/environment/environment')
  const { appDebug, DebugSection } = await import('src/core/base/debug')
  await Environment.setDeviceId(
    async () => null,
    async () => undefined,
  )
  api = (await import('./rest-api')).RestApi
  core = await import('./rest-core')
  appDebug[DebugSection.ApiRequests] = record => records.push(record)
})

afterAll(async () => {
  vi.unstubAllEnvs()
  await server.stop()
})

const open = { type: 'Public', locale: 'de' } as const

/**
 * Confirms the captcha wrongly first and rightly afterwards under the same id, so one miss must
 * not use it up. The wrong angle lies opposite the right one: an answer of 200 gives 380 % 360 =
 * 20.
 */
async function solveCaptcha() {
  const captcha = await api.createAnonRlCaptcha(open)
  if (!captcha.success) throw new Error('No captcha')
  const { answer } = await server.control('GET captcha')
  const wrong = await api.confirmAnonRlCaptcha(captcha.data.id, (answer + 180) % 360, open)
  const right = await api.confirmAnonRlCaptcha(captcha.data.id, answer, open)
  return { wrong, token: right.success ? right.data.token : '' }
}

async function signIn(username: string) {
  const rated = { ...open, token: (await solveCaptcha()).token }
  const login = await api.userLogin(username, PASSWORD, rated)
  // An account with a second factor also logs in successfully, but gets no session from it; the
  // check also narrows the type for the callers.
  if (!login.success || login.data.code_required) throw new Error('Not signed in')
  return login.data
}

it('signs in with captcha and password, and says why not', async () => {
  const { wrong, token } = await solveCaptcha()
  expect(wrong).toMatchObject({ success: false, code: 400 })
  expect(await api.userLogin('anna', PASSWORD, { ...open, token: 'unknown' })).toMatchObject({ code: 404 })

  // One solved captcha covers the refused login, the login that asks for a code and the check of
  // that code.
  const rated = { ...open, token }
  const refused = await api.userLogin('anna', 'falsch', rated)
  expect(refused).toMatchObject({ success: false, errors: [{ details: 'wrong_credentials' }] })
  expect(await api.userLogin('twofactor', PASSWORD, rated)).toMatchObject({ data: { code_required: true } })
  expect(await api.verifyTwoFactorAuth('twofactor', PASSWORD, await server.newestCode(), rated)).toMatchObject({
    success: true,
    data: { token: expect.any(String) },
  })
})

it('carries a session through an expired token to its end', async () => {
  const { id, token: firstToken } = await signIn('anna')
  let token = firstToken
  const handleNoAccess = vi.fn<() => void>()
  // Stores the new token for later calls too. When the renewal is refused it returns the old one,
  // which the caller treats as not renewed.
  const getNewToken = vi.fn<() => Promise<string>>(async () => {
    const renewed = await api.refreshToken(session())
    if (renewed.success) token = renewed.data.token
    return token
  })
  // Built anew for each call, so that it picks up the token of the moment.
  const session = () => ({ ...open, type: 'Private' as const, access: { token, getNewToken, handleNoAccess } })

  const profile = await api.getMyProfile(session())
  expect(profile).toMatchObject({ success: true, data: { id, attributes: { first_name: { value: 'Anna' } } } })
  expect(await api.getDevices(session())).toMatchObject({ success: true, data: [{ name: expect.any(String) }] })
  expect(await api.searchUsers(30, 0, 'adler', 'DashboardUser', {}, session())).toMatchObject({
    data: { total: 1, items: [{ name: 'Adler' }] },
  })

  await server.control('POST expire-session', { account: 'anna' })
  // All five go out with the expired token and must share one renewal.
  const results = await Promise.all(Array.from({ length: 5 }, () => api.getMyProfile(session())))
  expect(results.map(({ success }) => success)).toEqual(Array(5).fill(true))
  expect(getNewToken).toHaveBeenCalledTimes(1)
  expect(token).not.toBe(firstToken)

  expect(await api.userLogout(id, session())).toMatchObject({ success: true })
  // The ended session is refused without the word for an expired token, so the loss of access is
  // reported instead of a renewal being tried.
  expect(await api.getMyProfile(session())).toMatchObject({ success: false, code: 401 })
  expect(handleNoAccess).toHaveBeenCalledTimes(1)
})

it('survives a cut connection and a failing server', async () => {
  const path = '/api/economy_sectors'
  await server.control('POST answer', { path, cut: true })
  const cut = await api.getEconomicSectors(open)
  expect(cut.code).toBeUndefined()
  expect(core.describeFailure(cut)).toEqual([{ message: 'flash.errors.no_connection' }])

  // Two failures and two retries: the third attempt gets the real answer.
  await server.control('POST answer', { path, status: 503, times: 2 })
  const patient = { ...open, retry: { retries: 2, delayMs: 1 } }
  expect(await api.getEconomicSectors(patient)).toMatchObject({ success: true, data: expect.any(Array) })
})

it('left no secret in the records for the debug views', () => {
  // Guards the checks below, which an empty log would pass; finding a user name shows that the
  // data of requests is recorded at all.
  expect(records.length).toBeGreaterThan(20)
  const log = JSON.stringify(records)
  expect(log).toContain('twofactor')
  expect(log).not.toContain(PASSWORD)
  // Matches a field whose name ends in "token", in any case, unless its text begins with three
  // asterisks.
  expect(log).not.toMatch(/"[^"]*token":"(?!\*{3})/i)
})
