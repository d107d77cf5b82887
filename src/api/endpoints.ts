/*
 * Builds the addresses of the back end's calls. Fixed ones are plain strings, and those that hold
 * an id or a language are functions. Every address passes through `at`, which puts the API's base
 * in front, and every variable part passes through `segment`, so that it can't add path parts or a
 * query.
 */
import { Environment } from 'src/core/environment/environment'

/**
 * An id as one part of a path, whatever it holds. Dots alone would climb the path, even when escaped once, and half
 * a surrogate pair can't be escaped at all.
 */
function segment(id: string): string {
  // With the `u` flag a whole surrogate pair counts as one character, so an emoji is kept and only
  // a lone half is replaced; `encodeURIComponent` would throw on that half. Slashes, question
  // marks and hashes are escaped as well: `a/b` becomes `a%2Fb` and remains a single part.
  const encoded = encodeURIComponent(id.replace(/\p{Surrogate}/gu, '\uFFFD'))
  // Only an id of exactly one or two dots is changed, as `encodeURIComponent` leaves dots alone
  // and URL parsers also take `%2E` for a dot. `..` becomes `%252E%252E`, which is still no dot
  // after one decoding. `a.b` and `...` stay as they are.
  return /^\.{1,2}$/.test(encoded) ? encoded.replaceAll('.', '%252E') : encoded
}

/**
 * Adds no slash between the two, so `Environment.apiUrl` must end with one and `path` must not
 * begin with one.
 */
const at = (path: string) => `${Environment.apiUrl}${path}`

/**
 * For addresses that make no sense without an id. `withId('departments',
 * '/assigned_users_count')('7')` ends in `departments/7/assigned_users_count`. The action brings
 * its own slash.
 */
const withId =
  (path: string, action = '') =>
  (id: string) =>
    at(`${path}/${segment(id)}${action}`)

/**
 * Null, undefined and an empty id all leave the id out together with its slash.
 * `BUSINESS_USERS_DECLINE('7')` ends in `business_users/7/decline`, and without an id in
 * `business_users/decline`.
 */
const withOptionalId =
  (path: string, action = '') =>
  (id?: string | null) =>
    at(`${path}${id ? `/${segment(id)}` : ''}${action}`)

/**
 * The plain strings are made once, when this module loads, so `Environment.apiUrl` must be set by
 * then; the functions read it at each call. Some names share an address, such as `CREATE_DEVICE`,
 * `GET_DEVICES` and `REMOVE_DEVICE`: there the HTTP method has to make the difference, so a change
 * to one address doesn't carry over to the others.
 */
export const ApiEndpoints = {
  BUSINESS_USERS: withOptionalId('business_users'),
  BUSINESS_USERS_DECLINE: withOptionalId('business_users', '/decline'),
  COMPANIES: withOptionalId('companies'),
  DEPARTMENTS: withOptionalId('departments'),
  DEPARTMENTS_DECLINE: withOptionalId('departments', '/decline'),
  ECONOMY_SECTORS: at('economy_sectors'),
  PRIVATE_USERS: withOptionalId('private_users'),
  REGISTERED_ACCOUNTS_CHECK_DELETED: at('registered_accounts/check_deleted_accounts'),
  REGISTERED_ACCOUNTS_DESTROY_UNCONFIRMED: at('registered_accounts/destroy_unconfirmed'),
  REGISTERED_ACCOUNTS_UPDATE_CWC: at('registered_accounts/update_field'),
  REGISTERED_ACCOUNTS_UPDATE_2FA: at('registered_accounts/update_2fa'),
  REGISTERED_ACCOUNTS_CONFIRM_DISABLE_2FA: at('registered_accounts/confirm_disable_2fa'),
  REGISTERED_ACCOUNTS_LOGIN_HELP: at('registered_accounts/login_help'),
  REGISTERED_ACCOUNTS_INFORMED_NEWS_VERSION: at('registered_accounts/informed_news_version'),
  REGISTERED_ACCOUNTS_ME: at('registered_accounts/me'),
  REGISTERED_ACCOUNTS_COMPANIES: at('registered_accounts/companies'),
  REGISTERED_ACCOUNTS_PROFILE: at('registered_accounts/profile'),
  REGISTERED_ACCOUNTS_EXISTS: withId('registered_accounts', '/user_exists'),
  CHANGE_OWN_EMAIL: at('registered_accounts/change_own_email'),
  DELETE_ACCOUNT: withId('registered_accounts', '/nullify'),
  DEPARTMENT_ASSIGN_USERS_COUNT: withId('departments', '/assigned_users_count'),
  OTHER_DEPARTMENTS: withId('departments', '/other_company_departments'),
  COMPANY_INFO: at('companies/assigned_accounts_count'),
  CHANGE_EMAIL: withId('registered_accounts', '/change_email'),
  CONFIRM_CHANGE_EMAIL: at('registered_accounts/confirm_email_change'),
  RESET_CHANGE_EMAIL: at('registered_accounts/delete_unconfirmed_email'),
  CHANGE_PASSWORD: at('registered_accounts/change_password'),
  ANON_RL_CREATE_CAPTCHA: at('anon_rl/create_captcha'),
  ANON_RL_CONFIRM_CAPTCHA: at('anon_rl/confirm_captcha'),
  INVITE: at('registered_accounts/invite'),
  NEW_QUICK_INVITE: at('invites/new_quick_invite'),
  CREATE_INVITE_PARAMS: at('invites/create_invite_params'),
  GET_INVITE_PARAMS: at('invites/get_invite_params'),
  SEARCH: at('search'),
  USERS_BY_COMPANIES: at('companies/company_users'),
  SEND_VERIFICATION_CODE: at('registered_accounts/confirm'),
  USER_LOGIN: at('login'),
  VERIFY_2FA: at('verify_2fa'),
  // The only address that begins with a variable part: the language comes before the path, as in
  // `de/sessions/refresh_token`.
  REFRESH_TOKEN: (language: string) => at(`${segment(language)}/sessions/refresh_token`),
  GUEST_ACCOUNTS: withId('guest_accounts'),
  GUEST_REGISTER: at('guest_accounts'),
  GUEST_CONFIRM: at('guest_accounts/confirm'),
  GUEST_LOGOUT: at('guest_accounts/logout'),
  USER_LOGOUT: at('registered_accounts/logout'),
  VALIDATIONS_CHECK_EMAIL_UNIQUENESS: at('validations/check_email_uniqueness'),
  VALIDATIONS_CHECK_MOBILE_UNIQUENESS: at('validations/check_mobile_uniqueness'),
  VALIDATIONS_CHECK_USERNAME_UNIQUENESS: at('validations/check_username_uniqueness'),
  VALIDATIONS_VALIDATE_EMAIL_DOMAIN: at('validations/validate_email_domain'),
  VALIDATIONS_VALIDATE_HOMEPAGE_DOMAIN: at('validations/validate_homepage_domain'),
  RELEASE_GUEST: at('guest_accounts/release_name'),
  UPDATE_LEGAL_AGREEMENT: withId('registered_accounts', '/update_legal_agreements'),
  EVENTS_NEW_QMAIL: at('v2/events/new_qmail'),
  EVENTS_SEND_QMAIL_PUSH: at('v2/events/send_qmail_push'),
  FEEDBACKS: at('feedbacks'),
  SEND_QMAILS: at('v2/qmails/bulk_send'),
  CONFIRM_TOKEN: at('registered_accounts/confirm_token'),
  CONFIRM_GUEST_TOKEN: at('guest_accounts/confirm_token'),
  REQUEST_DEVICE_SYNC_ENABLE: at('devices/request_sync_enable'),
  CONFIRM_DEVICE_SYNC_ENABLE: at('devices/confirm_sync_enable'),
  DEVICE_SYNC_DISABLE: at('devices/sync_disable'),
  REQUEST_DEVICE_BLOCK: at('devices/request_block'),
  CONFIRM_DEVICE_BLOCK: at('devices/confirm_block'),
  DEVICE_UNBLOCK: at('devices/unblock'),
  REQUEST_DEVICE_FAVORITE: at('devices/request_favorite'),
  CONFIRM_DEVICE_FAVORITE: at('devices/confirm_favorite'),
  CREATE_DEVICE: at('devices'),
  CREATE_BROWSER_DEVICE: at('devices/create_browser'),
  UPDATE_LAST_ONLINE_CHECK: at('devices/last_online_check'),
  GET_DEVICES: at('devices'),
  REMOVE_DEVICE: at('devices'),
  UPDATE_DEVICE_NAME: at('devices/rename_device'),
  UPDATE_NOTIFICATION_STATUS: at('devices/update_notification_status'),
} as const
