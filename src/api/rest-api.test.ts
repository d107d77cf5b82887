/*
 * Checks what the operations of `RestApi` put on the wire and what they make of the answers, with
 * `fetch` replaced by a mock. Requests are judged by the back end's own `checkRequest` and
 * `ENDPOINTS`, so client and server are compared directly rather than through copied addresses.
 * `samples` supplies arguments and the expected endpoint, `restData` adds the caller's access,
 * `answer` sets the next response, and `lastRequest` turns the latest mocked call back into
 * something the server's check understands. An answer has to be set before the call that reads it,
 * and `lastRequest` works after a call has reached `fetch`.
 */
import { Environment } from 'src/core/environment/environment'
import { allFit, text } from 'src/core/validation/readers'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { checkRequest, ENDPOINTS } from '../../server/endpoints/check-request'
import type { EndpointKey } from '../../server/endpoints/requests'
import { op } from './operation'
import { RestApi } from './rest-api'
import { type ApiResult, HttpMethod, type RestData, RestDataType } from './rest-core'

type Operation = keyof typeof RestApi
/**
 * Drops the trailing `RestData`, which the tests append themselves. It matches only where that
 * parameter comes last: `guestRegister` ends in an optional `uuid`, so it would give `never`,
 * which is why `samples` excludes it.
 */
type WithoutRestData<A extends unknown[]> = A extends [...infer Rest, RestData] ? Rest : never
/**
 * The first entry is the server's key, the rest are the operation's own arguments: `userLogin` has
 * 'POST login', then 'anna' and 'geheim'. The arguments are typed from `RestApi`, so a changed
 * signature shows up here as a type error.
 */
type Sample<K extends Operation> = [sentTo: EndpointKey, ...args: WithoutRestData<Parameters<(typeof RestApi)[K]>>]

const id = '1000000000000007'
const fields = { name: { value: 'Muster', private: false } }
const people = { ids: [id], emails: ['b@example.org'] }
const email = 'a@example.org'

/**
 * The mapped type demands an entry for each operation except `guestRegister`, so a new operation
 * without a sample does not compile. The values count, because the server's check sees them:
 * absent uuids appear as both null and undefined, and flags appear as false as well as true.
 */
const samples: { [K in Exclude<Operation, 'guestRegister'>]: Sample<K> } = {
  registerPrivateUser: ['POST private_users', fields, null, true],
  registerCompany: ['POST companies', fields, 'u1', false],
  registerBusinessUser: ['POST business_users', fields, undefined, true],
  registerDepartment: ['POST departments', fields, null, true],
  sendVerificationCode: ['POST registered_accounts/confirm', '123456', email, 'anna'],
  updatePrivateUser: ['PUT private_users/:uuid', fields, 'u1', true],
  updateBusinessUser: ['PUT business_users/:uuid', fields, 'u1', true],
  updateDepartment: ['PUT departments/:uuid', fields, 'u1', true],
  updateCompany: ['PUT companies/:uuid', fields, 'u1', true],
  confirmBusinessUserRequest: ['PUT business_users/:uuid', 'u1', fields, true],
  confirmDepartmentRequest: ['PUT departments/:uuid', 'u1', fields, true],
  declineBusiness: ['PUT business_users/:uuid/decline', 'u1'],
  declineDepartment: ['PUT departments/:uuid/decline', 'u1'],
  validationsCheckEmailUniqueness: ['GET validations/check_email_uniqueness', email, null],
  validationsCheckMobilePhoneUniqueness: ['GET validations/check_mobile_uniqueness', '4930123', 'u1'],
  validationsCheckUsernameUniqueness: ['GET validations/check_username_uniqueness', 'anna', undefined],
  validationsValidateEmailDomain: ['GET validations/validate_email_domain', email],
  validationsValidateHomepageDomain: ['GET validations/validate_homepage_domain', 'example.org'],
  createAnonRlCaptcha: ['POST anon_rl/create_captcha'],
  confirmAnonRlCaptcha: ['POST anon_rl/confirm_captcha', 'c1', 45],
  userLogin: ['POST login', 'anna', 'geheim'],
  verifyTwoFactorAuth: ['POST verify_2fa', 'anna', 'geheim', '123456'],
  authHelp: ['POST registered_accounts/login_help', { action: 'unlock', username: 'anna', code: '123456' }],
  refreshToken: ['POST :locale/sessions/refresh_token'],
  confirmToken: ['POST registered_accounts/confirm_token', id, 'push', null, undefined, null],
  confirmGuestToken: ['POST guest_accounts/confirm_token', id],
  userLogout: ['POST registered_accounts/logout', id],
  guestLogout: ['GET guest_accounts/logout', id],
  destroyUnconfirmedAccount: ['DELETE registered_accounts/destroy_unconfirmed', email, { code: '123456' }],
  getMyProfile: ['GET registered_accounts/me'],
  getMyCompanies: ['GET registered_accounts/companies'],
  updateInformedNewsVersion: ['PUT registered_accounts/informed_news_version', 3],
  updateOwnEmail: ['PUT registered_accounts/change_own_email', { email, password: 'geheim' }],
  updateUserEmail: ['PUT registered_accounts/:id/change_email', { email, password: '' }, id],
  confirmUpdateUserEmail: ['PUT registered_accounts/confirm_email_change', { email, code: '123456' }],
  resetUnconfirmedUserEmail: ['DELETE registered_accounts/delete_unconfirmed_email', { email }],
  updateUserPassword: ['PUT registered_accounts/change_password', { current_password: 'alt', password: 'neu' }],
  deleteUser: ['PUT registered_accounts/:id/nullify', id, { smooth: true, deletion_reason: 'x', password: 'geheim' }],
  updateMyCommunicationWithConsent: ['PUT registered_accounts/update_field', false],
  update2FA: ['PUT registered_accounts/update_2fa', false],
  confirmDisable2FA: ['PUT registered_accounts/confirm_disable_2fa', '123456'],
  updateLegalAgreement: ['PUT registered_accounts/:id/update_legal_agreements', id, 't1', null],
  invite: ['POST registered_accounts/invite', email],
  getUserProfile: ['GET registered_accounts/profile', id],
  isUserExists: ['GET registered_accounts/:id/user_exists', id],
  checkDeletedUsers: ['POST registered_accounts/check_deleted_accounts', [id]],
  getGuestProfile: ['GET guest_accounts/:id', `${id}1234`],
  guestConfirm: ['POST guest_accounts/confirm', 'u1', 'gast', 90, 'i1'],
  releaseGuestName: ['PUT guest_accounts/release_name', 'u1'],
  departmentAssignUsersCount: ['GET departments/:uuid/assigned_users_count', 'u1'],
  otherDepartments: ['GET departments/:uuid/other_company_departments', 'u1'],
  companyInfo: ['GET companies/assigned_accounts_count', id],
  searchUsersByCompany: ['GET companies/company_users', 30, 0, 'an', { postal_code: '10115' }],
  newQuickInvite: [
    'POST invites/new_quick_invite',
    {
      email,
      first_name: 'A',
      name: 'B',
      notes: '',
      invite_schemas: { au: { t: 'au', a: 'register', fn: 'A', ln: 'B', em: email } },
    },
  ],
  createInviteParams: ['POST invites/create_invite_params', { t: 'co', v: '1', a: '0', c: '0' }],
  getInviteParams: ['POST invites/get_invite_params', 'opaque'],
  searchUsers: ['GET search', 30, 0, 'an na', 'DashboardUser', { country: 'DE' }],
  newQmail: ['POST v2/events/new_qmail', [id]],
  sendPushes: [
    'POST v2/events/send_qmail_push',
    {
      external: [{ receiverUserId: id, count: 2 }],
      internal: [{ requesterUserId: id, targetDeviceId: 'd2', count: 1 }],
    },
  ],
  sendMessageOnEmail: [
    'POST v2/qmails/bulk_send',
    {
      emailText: '<p>Hallo</p>',
      to: people,
      cc: people,
      bcc: people,
      attachments: [{ id: 'f', name: 'f.txt', file: 'data:text/plain;base64,YQ==', inline: false, attachment: true }],
      linkedMessage: { email_text: 'x', sender_id: id, date: '' },
    },
  ],
  sendFeedbackForm: ['POST feedbacks', { feedback: { stars: 5 } }],
  userCreateDevice: ['POST devices'],
  userCreateBrowserDevice: ['POST devices/create_browser'],
  userUpdateDeviceLastOnlineCheck: ['PUT devices/last_online_check'],
  getDevices: ['GET devices'],
  removeDevice: ['DELETE devices', 'd2'],
  updateNotificationStatus: ['PUT devices/update_notification_status', 10],
  updateDeviceName: ['PUT devices/rename_device', 'd2', 'Praxis'],
  requestDeviceEnableSync: ['POST devices/request_sync_enable'],
  confirmDeviceEnableSync: ['PUT devices/confirm_sync_enable', 'd2', '123456'],
  deviceDisableSync: ['PUT devices/sync_disable', 'd2'],
  requestDeviceBlock: ['POST devices/request_block'],
  confirmDeviceBlock: ['PUT devices/confirm_block', 'd2', '123456'],
  deviceUnblock: ['PUT devices/unblock', 'd2'],
  requestDeviceFavorite: ['POST devices/request_favorite'],
  confirmDeviceFavorite: ['PUT devices/confirm_favorite', 'd2', '123456'],
  getEconomicSectors: ['GET economy_sectors'],
}

/**
 * Both tokens are present whatever the type, so a test can tell when an operation sends one that
 * it should have kept back.
 */
const restData = (type: RestDataType): RestData => ({
  type,
  locale: 'de',
  token: 'rate',
  access: { token: 'session', anonRlToken: 'rate' },
  instanceId: '5f0c9a52-94a5-4b0e-8f0b-0c1d2e3f4a5b',
})

const fetchMock = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()
/**
 * Builds a new `Response` per call, since a response body can be read once. A shared one would
 * fail on the second call after the same `answer`, as in the loop over `getUserProfile` and
 * `isUserExists`.
 */
const answer = (body: unknown) => fetchMock.mockImplementation(async () => new Response(JSON.stringify(body)))

/**
 * Relies on a request having been made: without a recorded call, the destructuring throws.
 */
function lastRequest() {
  // `fetch` itself assumes GET when no method is given, so the same default applies here.
  const [address, { method = 'GET', headers, body, keepalive }] = fetchMock.mock.lastCall!
  // Parsing resolves dot segments as a real `fetch` would. An id '..' put raw into
  // registered_accounts/../user_exists would collapse to /user_exists and no longer match its
  // endpoint, which the tests on odd ids depend on.
  const url = new URL(address)
  // `Headers` gives the names in lower case, so the token lookups below hold however the client
  // spelled them.
  const sent = Object.fromEntries(new Headers(headers))
  return {
    keepalive,
    tokens: [sent['authentication-token'], sent['anon-rl-token']],
    ...checkRequest({
      method,
      path: url.pathname,
      headers: sent,
      query: Object.fromEntries(url.searchParams),
      body: body === undefined ? undefined : JSON.parse(body as string),
    }),
  }
}

// The result is returned, so if it is a promise the tests wait for it. The callbacks yield null
// and undefined, so the run needs no real storage.
beforeAll(() =>
  Environment.setDeviceId(
    async () => null,
    async () => undefined,
  ),
)
// The default answer lacks fields that many operations require, so those calls end as failures.
// That does not disturb the tests that look only at the request sent.
beforeEach(() => {
  vi.stubGlobal('fetch', fetchMock)
  answer({ data: {} })
})
// Gives back the real `fetch` and the `console.error` that some tests silence.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const { Public, Private, PrivateAnonRl } = RestDataType

/** What a signed-in caller who holds both tokens sends to each kind of call. */
const TOKENS: Record<string, [type: RestDataType, session?: string, rate?: string]> = {
  public: [Private],
  rateLimited: [Private, undefined, 'rate'],
  session: [Private, 'session'],
  optionalSession: [Private, 'session'],
  rateLimitedSession: [PrivateAnonRl, 'session', 'rate'],
  rateLimitedOptionalSession: [PrivateAnonRl, 'session', 'rate'],
}

describe('requests as the back end expects them', () => {
  // Taken from the object at run time, so each operation is reported as a test under its own name.
  const operations = (Object.keys(RestApi) as Operation[]).filter(name => name !== 'guestRegister')
  it.each(operations)('%s', async name => {
    const [key, ...args] = samples[name as keyof typeof samples]
    // The server's entry decides the access to test with. For 'rateLimited' this gives type
    // `Private` and tokens [undefined, 'rate']: the session is on offer but must not be sent. A
    // key that the server does not know throws here.
    const [type, ...tokens] = TOKENS[ENDPOINTS.find(endpoint => endpoint.key === key)!.access]
    const call = RestApi[name] as (...all: unknown[]) => Promise<ApiResult>
    await call(...args, restData(type))
    const { problems, endpoint, tokens: sent } = lastRequest()
    expect(problems).toEqual([])
    expect(endpoint?.key).toBe(key)
    // Spelled out as two slots because `tokens` may be shorter: for 'public' it is [], which would
    // not equal [undefined, undefined].
    expect(sent).toEqual([tokens[0], tokens[1]])
  })

  it('guestRegister, which alone takes something behind the access', async () => {
    await RestApi.guestRegister('gast', restData(Public), 'u1')
    expect(lastRequest()).toMatchObject({ problems: [], body: { guest: { username: 'gast' }, uuid: 'u1' } })
    await RestApi.guestRegister('gast', restData(Public))
    expect(lastRequest()).toMatchObject({ problems: [], endpoint: { key: 'POST guest_accounts' } })
  })

  // `restData` still carries the session token here; the type `Public` is what must hold it back.
  it('calls for everybody go out without a session where there is none', async () => {
    for (const call of [RestApi.getUserProfile, RestApi.isUserExists]) {
      await call(id, restData(Public))
      expect(lastRequest()).toMatchObject({ problems: [], tokens: [undefined, undefined] })
    }
    await RestApi.registerDepartment(fields, null, true, restData(Public))
    expect(lastRequest()).toMatchObject({ problems: [], tokens: [undefined, 'rate'] })
  })

  // `toEqual` also rules out extra parameters. The offset 0 and the empty query must both be sent,
  // not dropped as falsy.
  it('the search place in snake case, the page in decimals', async () => {
    await RestApi.searchUsers(30, 0, '', 'companyAdmin', {}, restData(Private))
    expect(lastRequest().query).toEqual({ limit: '30', offset: '0', query: '', place: 'company_admin' })
  })

  // Without `keepalive`, a browser may cancel the request when the page is closed or left.
  it('a log-out outlives the page', async () => {
    await RestApi.userLogout(id, restData(Private))
    expect(lastRequest().keepalive).toBe(true)
  })
})

it.each(['../me', '..', '.', 'a/b?c#d', '%2e%2e', '\ud800'])(
  'an id such as "%s" stays one part of the path',
  async text => {
    await RestApi.isUserExists(text, restData(Private))
    expect(lastRequest().endpoint?.key).toBe('GET registered_accounts/:id/user_exists')
  },
)

it.each([
  ['a login without a token', () => RestApi.userLogin('a', 'b', restData(Public)), { data: { id } }],
  ['devices that are no list', () => RestApi.getDevices(restData(Private)), { data: null }],
  [
    'a captcha whose picture has no address',
    () => RestApi.createAnonRlCaptcha(restData(Public)),
    { data: { id, captcha_image_url: 7 } },
  ],
  [
    'a guest without a picture to turn',
    () => RestApi.guestRegister('Nora', restData(Public)),
    { data: { attributes: { uuid: id } } },
  ],
  ['a profile without attributes', () => RestApi.getMyProfile(restData(Private)), { data: { id, type: 'company' } }],
])('an answer of the wrong shape is a failure: %s', async (_, call, body) => {
  // Replaces the default answer set in `beforeEach`, so it has to come before the call.
  answer(body)
  // The HTTP status stays 200 although the result is a failure, so callers must go by `success`,
  // not by `code`.
  expect(await call()).toMatchObject({ success: false, code: 200, errors: [] })
})

const user = { id, type: 'private', attributes: {} }
const row = { quorl_id: id, name: 'Muster' }

describe('an item that the app can not read harms only itself:', () => {
  // `wrap` puts a list where the operation expects it. It builds both the answer and the
  // expectation, so the two differ in the items alone.
  it.each<[string, good: unknown, wrap: (items: unknown[]) => unknown, call: () => Promise<ApiResult>]>([
    ['devices', { device_id: 'd1' }, items => items, () => RestApi.getDevices(restData(Private))],
    [
      'people of a search',
      row,
      items => ({ items, total: 3 }),
      () => RestApi.searchUsers(30, 0, 'm', 'dashboardUser', {}, restData(Private)),
    ],
    [
      'people of a company',
      row,
      items => ({ items, total: 3 }),
      () => RestApi.searchUsersByCompany(30, 0, 'm', {}, restData(Private)),
    ],
    ['deleted accounts', id, items => items, () => RestApi.checkDeletedUsers([id], restData(Public))],
    ['departments', row, items => items, () => RestApi.otherDepartments(id, restData(Private))],
    ['economic sectors', { id: 1, key: 'a' }, items => items, () => RestApi.getEconomicSectors(restData(Public))],
    ['companies', user, companies => ({ companies }), () => RestApi.getMyCompanies(restData(Private))],
    [
      'companies of the own account',
      user,
      value => ({ ...user, attributes: { companies: { value }, admins: null } }),
      () => RestApi.getMyProfile(restData(Private)),
    ],
    [
      'administrators of the own account',
      { data: { id, attributes: {} } },
      value => ({ ...user, attributes: { admins: { value } } }),
      () => RestApi.getMyProfile(restData(Private)),
    ],
  ])('%s', async (_, good, wrap, call) => {
    // Dropped items are reported on the console, which would clutter the test output.
    vi.spyOn(console, 'error').mockReturnValue()
    // Of [null, good, {}] only the middle one may survive. The surrounding values stay as sent:
    // `total` is still 3 with one item left.
    answer({ data: wrap([null, good, {}]) })
    expect(await call()).toMatchObject({ success: true, data: wrap([good]) })
  })

  it('the console tells of it once', async () => {
    const told = vi.spyOn(console, 'error').mockReturnValue()
    // An operation with an address of its own, so that reports from the tests above can not have
    // used up the single message.
    const getNames = op(HttpMethod.GET, 'open', () => ({ url: 'https://example.org/names' }), allFit(text))
    const names = []
    for (const body of [['a'], [null, 'b', 7], [null, 'c']]) {
      answer(body)
      names.push((await getNames(restData(Public))).data)
    }
    // Three bad items in two answers (null and 7, then null) are dropped, yet just one message is
    // expected, naming method and address.
    expect(names).toEqual([['a'], ['b'], ['c']])
    expect(told).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('GET https://example.org/names'))
  })
})

// Here neither token nor id is present, which would be a failure without `code_required`.
it('a login may ask for a second factor', async () => {
  answer({ data: { code_required: true } })
  expect(await RestApi.userLogin('a', 'b', restData(Public))).toMatchObject({
    success: true,
    data: { code_required: true },
  })
})
