/*
 * Describes the back end's operations for `op`: an HTTP method, the access needed, a function that
 * builds address, parameters and body from the arguments, and often a reader that checks the
 * answer. Small factories produce families that differ in address or account type, such as
 * registering, updating, checking values and acting on devices. A builder that needs the locale,
 * the instance id or a token returns a second function, which takes them from the caller's
 * `RestData`. Readers divide failures in two: a missing required field fails the whole answer,
 * while an unreadable item in a list read with `allFit` is dropped. Nothing here changes between
 * calls.
 */
import { Environment } from 'src/core/environment/environment'
import { allFit, anyRecord, flag, having, ifFit, number, passing, type Read } from 'src/core/validation/readers'
import type {
  EconomySector,
  RemoteDevice,
  RemoteGuest,
  RemoteUser,
  SearchedUser,
} from 'src/core/records/remote-records'
import {
  account,
  type Deletion,
  device,
  type EmailMessage,
  type Fields,
  type Filters,
  fromThisDevice,
  type LoginAnswer,
  type LoginHelp,
  type Page,
  type PushReceivers,
  type SignedIn,
  thisDevice,
  type Uuid,
  withDevice,
} from './bodies'
import { ApiEndpoints as E } from './endpoints'
import { op } from './operation'
import { HttpMethod, isText, type RestData } from './rest-core'

const { GET, POST, PUT, DELETE } = HttpMethod

/** An empty text is none. */
const text = passing<string>(isText)

/**
 * Both fields must be there and not empty, so an answer of { id } alone is a failure rather than a
 * session without a token. `verifyTwoFactorAuth` uses this directly: after the second factor,
 * another request for a code does not count as success.
 */
const readsSignedIn = having<SignedIn>({ token: text, id: text })
/**
 * A login has two good outcomes. { code_required: true } passes without token or id, and the
 * caller goes on to `verifyTwoFactorAuth` with the same name and password plus the code. Anything
 * else, including `code_required: false`, must carry both token and id. Callers therefore have to
 * look at `code_required` before they use the token.
 */
const readsLogin: Read<LoginAnswer> = data =>
  anyRecord(data).code_required === true ? (data as LoginAnswer) : readsSignedIn(data)

/**
 * The least that makes an account usable. `attributes` must be a record, but its contents are not
 * checked here, so code that uses them can not count on a particular attribute. Shared by
 * `readsAccount` and `getMyCompanies`.
 */
const ACCOUNT = { id: text, type: text, attributes: anyRecord }
/**
 * The reader for one full account, own or foreign. `attributes` has to follow the spread, or the
 * looser check from `ACCOUNT` would win. Companies and administrators are extras: an account with
 * `admins: null` or without `companies` is still read. Inside `value`, unreadable entries are
 * dropped, so [null, company, {}] leaves [company]. Administrators sit one level deeper than
 * companies, each under its own `data`. Nested companies are checked with `ACCOUNT` alone, so
 * lists inside them are not filtered.
 */
const readsAccount = having<RemoteUser>({
  ...ACCOUNT,
  attributes: having<RemoteUser['attributes']>({
    companies: ifFit(having({ value: ifFit(allFit(having(ACCOUNT))) })),
    admins: ifFit(having({ value: ifFit(allFit(having({ data: having({ id: text, attributes: anyRecord }) }))) })),
  }),
})
/**
 * A search hit needs no more than a `quorl_id`; other fields may be missing. Dropping hits leaves
 * the page's `total` alone: three rows with one readable give one item and a total of 3. Paging
 * should therefore count the rows asked for, not the items received, or the next offset would
 * overlap the last page.
 */
const searchedUsers = allFit(having<SearchedUser>({ quorl_id: text }))

/**
 * One object shared by several operations, so it must not be changed. It goes along when business
 * users and departments are updated or confirmed, but not when private users and companies are
 * updated.
 */
const VERIFIED = { verified: true }

/**
 * `more` is a function so that `withDevice` runs at each call and not while this module loads;
 * `update` can take a plain object because its extra is constant. Here `url` is the address of the
 * collection, hence `E.COMPANIES()` without a uuid, while the uuid travels in the account data and
 * may be null. Under 'sessionOrRated' the session depends on the caller's type: with `Public`,
 * `registerDepartment` sends the rate token alone. An answer without a uuid is a failure.
 */
const register = (type: string, url: string, access: 'rated' | 'sessionOrRated', more?: () => object) =>
  op(
    POST,
    access,
    (fields: Fields, uuid: Uuid, consent: boolean) => ({ url, data: account(type, fields, uuid, consent, more?.()) }),
    having<{ uuid: string }>({ uuid: text }),
  )

/**
 * `url` is the address function itself, not its result: `E.COMPANIES` called with 'u1' here gives
 * companies/u1, where `register` uses the bare collection. The uuid is required and goes into both
 * the address and the body. Mind the order of arguments: fields come first here, while
 * `confirmRequest` takes the uuid first.
 */
const update = (type: string, url: (uuid: string) => string, more?: object) =>
  op(PUT, 'session', (fields: Fields, uuid: string, consent: boolean) => ({
    url: url(uuid),
    data: account(type, fields, uuid, consent, more),
  }))

/** Accepts an account that asked to belong to the company. */
const confirmRequest = (type: string, url: (uuid: string) => string) =>
  op(PUT, 'session', (uuid: string, fields: Fields, consent: boolean) => ({
    url: url(uuid),
    data: account(type, fields, uuid, consent, VERIFIED),
  }))

/** `uuid` is the account being edited, which may keep what it has. */
const checkUnique = (url: string, name: string) =>
  op(
    GET,
    'rated',
    (value: string, uuid: Uuid) => ({ url, params: { [name]: value, uuid: uuid ?? '' } }),
    having<{ unique: boolean }>({ unique: flag }),
  )

/**
 * `name` becomes the key of the parameter: 'homepage' with the value 'example.org' sends {
 * homepage: 'example.org' }. Unlike `checkUnique`, no uuid goes along, since the question does not
 * depend on the account being edited. The result says whether the domain exists, so `success`
 * alone does not mean that it does: callers have to read `exists`.
 */
const checkDomain = (url: string, name: string) =>
  op(
    GET,
    'rated',
    (value: string) => ({ url, params: { [name]: value } }),
    having<{ exists: boolean }>({ exists: flag }),
  )

/** Makes the back end mail a code to the user. */
const requestDeviceAction = (url: string) => op(POST, 'session', () => ({ url }))

/**
 * The second of two steps: the matching `requestDeviceAction` has the code mailed, and this call
 * hands it back. The request names no device, so the one concerned is first given here, through
 * `fromThisDevice`. The code goes in the body next to the device fields.
 */
const confirmDeviceAction = (url: string) =>
  op(PUT, 'session', (deviceId: string, code: string) => ({ url, data: { ...fromThisDevice(deviceId), code } }))

/**
 * Ending sync or a block takes one step: no code is requested or sent, unlike starting either of
 * them. The body is the same as for `confirmDeviceAction`, without `code`.
 */
const endDeviceAction = (url: string) =>
  op(PUT, 'session', (deviceId: string) => ({ url, data: fromThisDevice(deviceId) }))

/**
 * Kept apart from `RestApi` because `op` wants the caller's access last, which leaves no room for
 * an optional argument after it; `guestRegister` reorders the arguments. On a first registration
 * `uuid` is undefined, and turning the body into JSON leaves such a key out. The picture is
 * required: without its id and address the guest could not answer `guestConfirm`, so an answer
 * lacking them is a failure.
 */
const registerGuest = op(
  POST,
  'open',
  (username: string, uuid?: string) => ({ url: E.GUEST_REGISTER, data: { guest: { username }, uuid } }),
  having<{ attributes: { uuid: string; image: { id: string; url: string } } }>({
    attributes: having({ uuid: text, image: having({ id: text, url: text }) }),
  }),
)

/** Every call of the back end. The caller's access comes last; none of them throws. */
export const RestApi = {
  registerPrivateUser: register('private_user', E.PRIVATE_USERS(), 'rated', withDevice),
  registerCompany: register('company', E.COMPANIES(), 'rated', withDevice),
  registerBusinessUser: register('business_user', E.BUSINESS_USERS(), 'sessionOrRated'),
  registerDepartment: register('department', E.DEPARTMENTS(), 'sessionOrRated'),
  /** A confirmed private user or company is signed in by the answer; other accounts get no token. */
  sendVerificationCode: op(
    POST,
    'open',
    (code: string, email?: string | null, username?: string | null) => {
      const address = email ? { email } : username ? { username } : null
      // With neither email nor username there is no body at all, and the code is left out too.
      // `device()` runs only when there is an address to send.
      return { url: E.SEND_VERIFICATION_CODE, data: address ? { code, ...address, device: device() } : undefined }
    },
    data => data as { token?: string; id?: string } | null,
  ),
  updatePrivateUser: update('private_user', E.PRIVATE_USERS),
  updateBusinessUser: update('business_user', E.BUSINESS_USERS, VERIFIED),
  updateDepartment: update('department', E.DEPARTMENTS, VERIFIED),
  updateCompany: update('company', E.COMPANIES),
  confirmBusinessUserRequest: confirmRequest('business_user', E.BUSINESS_USERS),
  confirmDepartmentRequest: confirmRequest('department', E.DEPARTMENTS),
  declineBusiness: op(PUT, 'session', (uuid: string) => ({ url: E.BUSINESS_USERS_DECLINE(uuid), data: { uuid } })),
  declineDepartment: op(PUT, 'session', (uuid: string) => ({ url: E.DEPARTMENTS_DECLINE(uuid), data: { uuid } })),

  validationsCheckEmailUniqueness: checkUnique(E.VALIDATIONS_CHECK_EMAIL_UNIQUENESS, 'email'),
  validationsCheckMobilePhoneUniqueness: checkUnique(E.VALIDATIONS_CHECK_MOBILE_UNIQUENESS, 'mobile_phone'),
  validationsCheckUsernameUniqueness: checkUnique(E.VALIDATIONS_CHECK_USERNAME_UNIQUENESS, 'username'),
  validationsValidateEmailDomain: checkDomain(E.VALIDATIONS_VALIDATE_EMAIL_DOMAIN, 'email'),
  validationsValidateHomepageDomain: checkDomain(E.VALIDATIONS_VALIDATE_HOMEPAGE_DOMAIN, 'homepage'),

  createAnonRlCaptcha: op(
    POST,
    'open',
    () => ({ url: E.ANON_RL_CREATE_CAPTCHA }),
    having<{ id: string; captcha_image_url: string }>({ id: text, captcha_image_url: text }),
  ),
  confirmAnonRlCaptcha: op(
    POST,
    'open',
    (id: string, answer: number) => ({ url: E.ANON_RL_CONFIRM_CAPTCHA, data: { id, captcha_answer: answer } }),
    having<{ token: string }>({ token: text }),
  ),
  userLogin: op(
    POST,
    'rated',
    (username: string, password: string) =>
      ({ locale }) => ({ url: E.USER_LOGIN, data: { password, username, locale, device: device() } }),
    readsLogin,
  ),
  verifyTwoFactorAuth: op(
    POST,
    'rated',
    (username: string, password: string, code: string) => ({
      url: E.VERIFY_2FA,
      data: { username, password, code, device: device() },
    }),
    readsSignedIn,
  ),
  authHelp: op(
    POST,
    'open',
    (attributes: LoginHelp) => ({
      url: E.REGISTERED_ACCOUNTS_LOGIN_HELP,
      data: { data: { attributes }, type: 'login-helps' },
    }),
    having<{ success: boolean }>({ success: flag }),
  ),
  refreshToken: op(
    POST,
    'open',
    () =>
      ({ locale, access }) => ({ url: E.REFRESH_TOKEN(locale), data: { token: access?.token } }),
    having<{ token: string }>({ token: text }),
  ),
  confirmToken: op(
    POST,
    'session',
    (
      id: string,
      token?: string | null,
      oldToken?: string | null,
      voipToken?: string | null,
      oldVoipToken?: string | null,
    ) =>
      ({ instanceId }) => ({
        url: E.CONFIRM_TOKEN,
        data: {
          id,
          ...thisDevice(),
          instance_id: instanceId,
          auto_logged_in: !Environment.isWeb,
          token: token ?? null,
          old_token: oldToken ?? null,
          voip_token: voipToken ?? null,
          old_voip_token: oldVoipToken ?? null,
        },
      }),
  ),
  confirmGuestToken: op(POST, 'session', (userId: string) => ({ instanceId }) => ({
    url: E.CONFIRM_GUEST_TOKEN,
    data: { quorl_id: userId, ...thisDevice(), instance_id: instanceId },
  })),
  userLogout: op(POST, 'session', (userId: string) => ({
    url: E.USER_LOGOUT,
    data: { quorl_id: userId, ...thisDevice() },
    keepAlive: true,
  })),
  guestLogout: op(GET, 'session', (userId: string) => ({
    url: E.GUEST_LOGOUT,
    params: { quorl_id: userId },
    keepAlive: true,
  })),
  /** For who holds the registration's id or its mailed code. */
  destroyUnconfirmedAccount: op(DELETE, 'open', (email: string, proof: { uuid: string } | { code: string }) => ({
    url: E.REGISTERED_ACCOUNTS_DESTROY_UNCONFIRMED,
    params: { email, ...proof },
  })),

  getMyProfile: op(GET, 'session', () => ({ url: E.REGISTERED_ACCOUNTS_ME }), readsAccount),
  getMyCompanies: op(
    GET,
    'session',
    () => ({ url: E.REGISTERED_ACCOUNTS_COMPANIES }),
    having<{ companies: RemoteUser[]; own_participation_requests?: number }>({
      companies: allFit(having<RemoteUser>(ACCOUNT)),
    }),
  ),
  updateInformedNewsVersion: op(PUT, 'session', (version: number) => ({
    url: E.REGISTERED_ACCOUNTS_INFORMED_NEWS_VERSION,
    data: { version },
  })),
  updateOwnEmail: op(PUT, 'session', (form: { email: string; password: string }) => ({
    url: E.CHANGE_OWN_EMAIL,
    data: form,
  })),
  updateUserEmail: op(PUT, 'session', (form: { email: string; password: string }, userId: string) => ({
    url: E.CHANGE_EMAIL(userId),
    data: form,
  })),
  confirmUpdateUserEmail: op(PUT, 'session', (form: { email: string; code: string }) => ({
    url: E.CONFIRM_CHANGE_EMAIL,
    data: form,
  })),
  resetUnconfirmedUserEmail: op(DELETE, 'session', (form: { email: string }) => ({
    url: E.RESET_CHANGE_EMAIL,
    data: form,
  })),
  updateUserPassword: op(PUT, 'session', (form: { current_password: string; password: string }) => ({
    url: E.CHANGE_PASSWORD,
    data: form,
  })),
  deleteUser: op(PUT, 'session', (userId: string, deletion: Deletion) => ({
    url: E.DELETE_ACCOUNT(userId),
    data: { deletion },
  })),
  updateMyCommunicationWithConsent: op(PUT, 'session', (value: boolean) => ({
    url: E.REGISTERED_ACCOUNTS_UPDATE_CWC,
    data: { account: { communication_with_consent: value } },
  })),
  update2FA: op(PUT, 'session', (enabled: boolean) => ({
    url: E.REGISTERED_ACCOUNTS_UPDATE_2FA,
    data: { type: enabled ? 'email' : null },
  })),
  confirmDisable2FA: op(PUT, 'session', (code: string) => ({
    url: E.REGISTERED_ACCOUNTS_CONFIRM_DISABLE_2FA,
    data: { code },
  })),
  updateLegalAgreement: op(PUT, 'session', (userId: string, termId: string | null, privacyPolicyId: string | null) => ({
    url: E.UPDATE_LEGAL_AGREEMENT(userId),
    data: { term_id: termId, privacy_policy_id: privacyPolicyId },
  })),
  invite: op(POST, 'session', (to: string) => ({ url: E.INVITE, data: { to } })),

  getUserProfile: op(
    GET,
    'sessionOrOpen',
    (userId: string) => ({ url: E.REGISTERED_ACCOUNTS_PROFILE, params: { quorl_id: userId } }),
    readsAccount,
  ),
  isUserExists: op(
    GET,
    'sessionOrOpen',
    (userId: string) => ({ url: E.REGISTERED_ACCOUNTS_EXISTS(userId) }),
    having<{ exists: boolean }>({ exists: flag }),
  ),
  checkDeletedUsers: op(
    POST,
    'open',
    (ids: string[]) => ({ url: E.REGISTERED_ACCOUNTS_CHECK_DELETED, data: { quorl_ids: ids } }),
    allFit(text),
  ),
  getGuestProfile: op(
    GET,
    'open',
    (id: string) => ({ url: E.GUEST_ACCOUNTS(id) }),
    having<RemoteGuest>({ id: text, attributes: anyRecord }),
  ),
  /** `uuid` names the picture that a new one replaces. */
  guestRegister: (username: string, restData: RestData, uuid?: string) => registerGuest(username, uuid, restData),
  guestConfirm: op(
    POST,
    'open',
    (uuid: string, username: string, answer: number, imageId: string) => ({
      url: E.GUEST_CONFIRM,
      data: { uuid, ...thisDevice(), username, answer, image_id: imageId },
    }),
    having<{ id: string; attributes: { token: string /** Time in seconds. */; token_expiration: number } }>({
      id: text,
      attributes: having({ token: text }),
    }),
  ),
  releaseGuestName: op(PUT, 'open', (uuid: string) => ({ url: E.RELEASE_GUEST, params: { uuid } })),

  departmentAssignUsersCount: op(
    GET,
    'session',
    (departmentId: string) => ({ url: E.DEPARTMENT_ASSIGN_USERS_COUNT(departmentId) }),
    having<{ business_users_count: number; super_admins: number }>(),
  ),
  otherDepartments: op(
    GET,
    'session',
    (departmentId: string) => ({ url: E.OTHER_DEPARTMENTS(departmentId) }),
    allFit(having<{ name: string; quorl_id: string }>({ name: text, quorl_id: text })),
  ),
  companyInfo: op(
    GET,
    'session',
    (companyId: string) => ({ url: E.COMPANY_INFO, params: { id: companyId } }),
    having<{ departments_count: number; business_users_count: number; super_admins: number }>(),
  ),
  searchUsersByCompany: op(
    GET,
    'session',
    (limit: number, offset: number, query: string, filters: Filters) => ({
      url: E.USERS_BY_COMPANIES,
      params: { limit: String(limit), offset: String(offset), query, ...filters },
    }),
    having<Page<SearchedUser> & { participation_requests?: number }>({ items: searchedUsers }),
  ),

  newQuickInvite: op(
    POST,
    'session',
    (form: { email: string; first_name: string; name: string; notes: string; invite_schemas: { au: object } }) => ({
      url: E.NEW_QUICK_INVITE,
      data: form,
    }),
    having<{ id: string }>({ id: text }),
  ),
  createInviteParams: op(
    POST,
    'session',
    (fields: object) => ({ url: E.CREATE_INVITE_PARAMS, data: fields }),
    having<{ params: string }>({ params: text }),
  ),
  /** With a session, the back end learns who follows the link. */
  getInviteParams: op(
    POST,
    'sessionOrOpen',
    (params: string) => ({ url: E.GET_INVITE_PARAMS, data: { params } }),
    having<{ params: Record<string, string> }>({ params: anyRecord }),
  ),
  searchUsers: op(
    GET,
    'sessionOrOpen',
    (limit: number, offset: number, query: string, place: string, filters: Filters) => ({
      url: E.SEARCH,
      params: { limit: String(limit), offset: String(offset), query, place: camelToSnake(place), ...filters },
    }),
    having<Page<SearchedUser>>({ items: searchedUsers }),
  ),

  newQmail: op(POST, 'session', (receivers: string[]) => ({ url: E.EVENTS_NEW_QMAIL, data: { receivers } })),
  sendPushes: op(POST, 'session', (receivers: PushReceivers) => ({
    url: E.EVENTS_SEND_QMAIL_PUSH,
    data: { receivers },
  })),
  sendMessageOnEmail: op(POST, 'session', (message: EmailMessage) => {
    // Fields are picked by name, so one added to `EmailMessage` is not sent until it is listed
    // both here and in `data`.
    const { emailText, to, cc, bcc, attachments, linkedMessage } = message
    // Two names change on the way out: `emailText` becomes `email_text` and `linkedMessage`
    // becomes `linked_message`. The renaming stops at the top level, so the linked message must
    // already have the back end's keys inside, such as `sender_id`.
    return {
      url: E.SEND_QMAILS,
      data: { email_text: emailText, to, cc, bcc, attachments, linked_message: linkedMessage },
    }
  }),
  sendFeedbackForm: op(POST, 'session', (form: { feedback: object; device_id?: string }) => ({
    url: E.FEEDBACKS,
    data: form,
  })),

  userCreateDevice: op(POST, 'session', () => ({ locale }) => ({
    url: E.CREATE_DEVICE,
    data: { locale, device: device() },
  })),
  userCreateBrowserDevice: op(
    POST,
    'session',
    () =>
      ({ locale }) => ({ url: E.CREATE_BROWSER_DEVICE, data: { locale, device: device() } }),
    having<{ device: RemoteDevice }>({ device: anyRecord }),
  ),
  userUpdateDeviceLastOnlineCheck: op(PUT, 'session', () => ({ locale }) => ({
    url: E.UPDATE_LAST_ONLINE_CHECK,
    data: { locale, ...thisDevice() },
  })),
  getDevices: op(GET, 'session', () => ({ url: E.GET_DEVICES }), allFit(having<RemoteDevice>({ device_id: text }))),
  removeDevice: op(DELETE, 'session', (deviceId: string) => ({
    url: E.REMOVE_DEVICE,
    params: fromThisDevice(deviceId),
  })),
  /** `status` is the back end's code. */
  updateNotificationStatus: op(PUT, 'session', (status: number) => ({
    url: E.UPDATE_NOTIFICATION_STATUS,
    data: { status, ...thisDevice() },
  })),
  updateDeviceName: op(PUT, 'session', (deviceId: string, name: string) => ({
    url: E.UPDATE_DEVICE_NAME,
    data: { device_id: deviceId, name },
  })),
  requestDeviceEnableSync: requestDeviceAction(E.REQUEST_DEVICE_SYNC_ENABLE),
  confirmDeviceEnableSync: confirmDeviceAction(E.CONFIRM_DEVICE_SYNC_ENABLE),
  deviceDisableSync: endDeviceAction(E.DEVICE_SYNC_DISABLE),
  requestDeviceBlock: requestDeviceAction(E.REQUEST_DEVICE_BLOCK),
  confirmDeviceBlock: confirmDeviceAction(E.CONFIRM_DEVICE_BLOCK),
  deviceUnblock: endDeviceAction(E.DEVICE_UNBLOCK),
  requestDeviceFavorite: requestDeviceAction(E.REQUEST_DEVICE_FAVORITE),
  confirmDeviceFavorite: confirmDeviceAction(E.CONFIRM_DEVICE_FAVORITE),

  getEconomicSectors: op(
    GET,
    'open',
    () => ({ url: E.ECONOMY_SECTORS }),
    allFit(having<EconomySector>({ id: number, key: text })),
  ),
}

/** "dashboardUser" gives "dashboard_user". */
function camelToSnake(text: string): string {
  // The pattern visits every character, line breaks included (`s`), and takes surrogate pairs
  // whole (`u`). An empty text comes back empty.
  return text.replace(/./gsu, (letter, index) => {
    // A character counts as a capital when lower case changes it, so digits, underscores and small
    // letters pass through as they are, and "dashboard_user" stays the same.
    const lower = letter.toLowerCase()
    // At index 0 no underscore is added, so "DashboardUser" and "dashboardUser" both give
    // "dashboard_user". Later capitals are split one by one: "userID" would give "user_i_d", so
    // places should not contain runs of capitals.
    return index && lower !== letter ? `_${lower}` : lower
  })
}
