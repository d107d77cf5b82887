/*
 * Declares who may make each call and what its query and body must look like, as zod schemas in
 * one table. Small building blocks for texts, ids, codes and numbers come first, the larger forms
 * are put together from them, and REQUESTS combines both under a method and a path. The types at
 * the end are computed from that table, so code typed with them follows a changed schema without a
 * second declaration. Loading the module only builds the schemas; parsing a call and enforcing its
 * access is the work of whoever reads the table.
 */
import { Language } from 'src/core/language/languages'
import { USER_ID } from 'src/core/validation/more-readers'
import { z } from 'zod'
import { PROFILE_FIELDS } from '../accounts'

/**
 * What a call must bring: nothing, the token of a solved captcha ("Anon-Rl-Token"), the session's token
 * ("Authentication-Token"), or both. A session that is optional is still checked when its token is sent.
 */
export type Access =
  'public' | 'rateLimited' | 'session' | 'optionalSession' | 'rateLimitedOptionalSession' | 'rateLimitedSession'

/**
 * The shape that each entry of REQUESTS is held to. A query has to be an object schema, since it
 * consists of named parameters, while a body may be any schema, such as a union that also accepts
 * undefined.
 */
type Request = {
  /**
   * Required, so an entry that doesn't say who may call it fails to compile.
   */
  access: Access
  /**
   * Parameters of a URL arrive as text, which is why numbers in a query are checked with `decimal`
   * and not with z.number().
   */
  query?: z.ZodObject
  body?: z.ZodType
  /** The body carries files. All others are short. */
  hasFiles?: true
}

/** Files and mails. */
const content = z.string()
/** Longer than anything a person writes into a field. */
const text = z.string().max(100_000)
/** A value of a profile, which everybody who finds the account loads. */
const value = z.string().max(2000)
/**
 * At least one character, and a blank counts as one: " " passes, "" doesn't. Plain `text` is for
 * fields that may be sent empty.
 */
const filled = text.min(1)
/** A few answers and a remark. All of them are kept. */
const note = z
  .record(z.string(), z.unknown())
  .refine(answers => JSON.stringify(answers).length <= 10_000, 'is too long')
/**
 * Stays a string: 20 digits are more than a JavaScript number holds exactly, so converting an id
 * could turn it into another one.
 */
const accountId = z.string().regex(USER_ID, 'must have 16 or 20 digits')
/**
 * A string, so that leading zeros survive: "000123" as a number would be 123. Both anchors are
 * needed, or six digits inside a longer text would pass.
 */
const code = z.string().regex(/^\d{6}$/, 'must have 6 digits')
/**
 * Demands no format, only 1 to 100 characters, so don't rely on it being a UUID.
 */
const deviceId = z.string().min(1).max(100)
/** As the app named it when it connected to the signalling. */
const instanceId = z.uuid()
/**
 * Accepts "0" and "30", but not "", "-1" or "1.5". Nine digits reach 999999999 at most, which
 * still fits a signed 32-bit integer. The result is still text, so whoever calculates with it has
 * to convert it.
 */
const decimal = z.string().regex(/^\d{1,9}$/, 'must be a decimal text')
/**
 * Zero is refused, so a receiver without anything to count has to be left out of the list.
 */
const count = z.number().int().positive()
/**
 * A full turn is written as 0. As 360 is refused, each angle has just one spelling.
 */
const degrees = z.number().int().min(0).max(359)
/**
 * May be null, but not left out: a call has to name both documents, even if one of them is null.
 */
const documentId = z.union([z.string(), z.number()]).nullable()

/**
 * Adding a language to Language also opens the login and the device calls to it. The ":locale" in
 * a path is not checked by this schema.
 */
export const locale = z.enum(Language)

/**
 * How a device describes itself when it signs in, confirms a code or is added. The object is
 * strict, so an unknown field fails the call. `kind` is a list of literals because its numbers
 * have a gap: 3 and 10 pass, 4 doesn't. `browserName` may be null but must be sent.
 */
const device = z.strictObject({
  device_id: deviceId,
  name: text,
  kind: z.union([1, 2, 3, 10].map(kind => z.literal(kind))),
  os: z.number().int().min(1).max(6),
  browserName: z.number().int().min(1).max(6).nullable(),
})

/**
 * Registrations describe the device in free text, unlike `device` with its numbers, and the two
 * can't replace each other because both are strict. Only the id needs a character; the other texts
 * may be empty, and osUsername may be null.
 */
const registrationDevice = z.strictObject({
  /** Holds the device id, whatever its name says. */
  deviceType: deviceId,
  kind: text,
  brand: text,
  model: text,
  platform: text,
  os: text,
  osVersion: text,
  browser: text,
  browserVersion: text,
  osUsername: text.nullable(),
})

/**
 * Nothing is converted here. Whoever reads the flag has to compare it with 'true' as well as true,
 * because the text 'false' counts as true in a condition.
 */
const isPrivate = z.union([z.enum(['true', 'false']), z.boolean()]).optional()
/**
 * Wraps the schema of a value into the shape that a form gives each field. The entry, its value
 * and its flag may all be missing, so undefined, {}, { value: null } and { value: 'Kiel', private:
 * 'true' } pass, but a bare 'Kiel' doesn't. The parameter hides the constant `value` above.
 */
const entry = (value: z.ZodType) => z.looseObject({ value: value.nullish(), private: isPrivate }).optional()
/**
 * Uses the constant `value`, so a field ends at 2000 characters and a name of 3000 is refused.
 */
const textEntry = entry(value)
/**
 * A sector may come as its bare id or as an object that holds the id. Further fields of that
 * object are let through.
 */
const sectorEntry = entry(z.union([text, z.looseObject({ id: z.union([text, z.number()]).nullish() })]))

/** Forms send more than an account keeps: unknown fields are accepted and ignored. */
const profile = z.looseObject({
  ...Object.fromEntries(
    [...PROFILE_FIELDS, 'username', 'email', 'password', 'company_id', 'department_id', 'inviter_id'].map(name => [
      name,
      textEntry,
    ]),
  ),
  avatar: entry(content),
  economy_sector_1: sectorEntry,
  economy_sector_2: sectorEntry,
  economy_sector_3: sectorEntry,
  attachments: entry(
    z.array(
      z.looseObject({ id: z.union([text, z.number()]).optional(), base64: content.optional(), name: text.optional() }),
    ),
  ),
  admins: z
    .union([
      z.array(z.looseObject({ value: accountId.optional(), _destroy: z.boolean().optional() })),
      z.looseObject({ value: z.unknown() }),
    ])
    .optional(),
})

/**
 * Builds the body for registering or saving an account. The profile stands under a key that
 * depends on the kind of account, such as private_user or company, and `extra` adds what only some
 * calls carry: a device or `verified`. The outer object is strict although the profile in it is
 * loose, so a misspelt key beside the profile fails while one inside it passes. uuid has to be
 * sent, if only as null.
 */
const registration = <K extends string, E extends z.ZodRawShape>(member: K, extra: E) =>
  z.strictObject({
    [member]: profile,
    communication_with_consent: z.boolean(),
    uuid: text.nullable(),
    ...extra,
  } as Record<K, typeof profile> & {
    /**
     * A computed key of a generic type loses its name for the compiler, so the cast states the
     * shape again. The cast is not checked against the fields above: change both together, or the
     * inferred bodies will be wrong.
     */
    communication_with_consent: z.ZodBoolean
    uuid: z.ZodNullable<z.ZodString>
  } & E)

/**
 * Saving a business user or a department must carry `verified: true`; false or a missing field is
 * refused. The strict bodies for private users and companies refuse the field itself.
 */
const verified = { verified: z.literal(true) }
/**
 * A decline needs a uuid in its body besides the one in its path.
 */
const uuidBody = z.strictObject({ uuid: filled })

/**
 * Spread into the queries of both searches, because a query is flat. The strict objects around
 * them refuse a misspelt filter, where ignoring it would silently give too many results.
 */
const filters = {
  sort_by: text.optional(),
  sort_order: z.enum(['asc', 'desc']).optional(),
  account_type: text.optional(),
  region: text.optional(),
  country: text.optional(),
  city: text.optional(),
  street: text.optional(),
  postal_code: text.optional(),
  first_name: text.optional(),
  name: text.optional(),
  spoken_languages: text.optional(),
}
/**
 * All three have to be sent with a search, for example limit "30" and offset "0". The query may be
 * empty, which is how the people of a company are listed without a search word.
 */
const page = { limit: decimal, offset: decimal, query: text }

/**
 * The action picks the branch first, so an error speaks of the fields of that action and not of
 * all three shapes. An action may stand in one branch only. A reset names the account by its
 * address, unlocking by its username.
 */
const loginHelp = z.discriminatedUnion('action', [
  z.strictObject({
    action: z.enum(['username_forgotten', 'password_forgotten', 'reset_confirmation_code', 'reset_unlock_code']),
    email: filled,
  }),
  z.strictObject({ action: z.literal('password_reset'), email: text, code, password: filled }),
  z.strictObject({ action: z.literal('unlock'), username: filled, code }),
])

/**
 * Both lists must be there but may be empty, so a mail without copies still sends { ids: [],
 * emails: [] } as its cc.
 */
const addressees = z.strictObject({ ids: z.array(accountId), emails: z.array(value.min(1)) })
/**
 * A text, not a number or boolean: '0' counts as true in a condition, so it has to be compared.
 */
const flag = z.enum(['0', '1'])
/**
 * Taken by the calls that remove a device, end its sync or unblock it, which need no code.
 */
const ownDevice = z.strictObject({ from_device_id: deviceId, device_id: deviceId })
/**
 * The same pair with six digits, for confirming sync, a block or a favorite. The request_ calls
 * that belong to these declare no body.
 */
const codedDevice = z.strictObject({ from_device_id: deviceId, device_id: deviceId, code })
const localDevice = z.strictObject({ locale, device })

/** Every call of the app, keyed by method and path below "/api/"; ":name" stands for one segment. */
export const REQUESTS = {
  'POST private_users': {
    hasFiles: true,
    access: 'rateLimited',
    body: registration('private_user', { device: registrationDevice }),
  },
  'POST companies': {
    access: 'rateLimited',
    hasFiles: true,
    body: registration('company', { device: registrationDevice }),
  },
  'POST business_users': {
    access: 'rateLimitedOptionalSession',
    hasFiles: true,
    body: registration('business_user', {}),
  },
  'POST departments': { access: 'rateLimitedOptionalSession', hasFiles: true, body: registration('department', {}) },
  'POST registered_accounts/confirm': {
    access: 'public',
    body: z.union([
      z.strictObject({ code, email: filled, device }),
      z.strictObject({ code, username: filled, device }),
      z.undefined(),
    ]),
  },
  'DELETE registered_accounts/destroy_unconfirmed': {
    access: 'public',
    query: z.strictObject({ email: filled, uuid: filled.optional(), code: code.optional() }),
  },
  'GET economy_sectors': { access: 'public' },

  'PUT private_users/:uuid': { access: 'rateLimitedSession', hasFiles: true, body: registration('private_user', {}) },
  'PUT business_users/:uuid': {
    access: 'rateLimitedSession',
    hasFiles: true,
    body: registration('business_user', verified),
  },
  'PUT departments/:uuid': { access: 'rateLimitedSession', hasFiles: true, body: registration('department', verified) },
  'PUT companies/:uuid': { access: 'rateLimitedSession', hasFiles: true, body: registration('company', {}) },
  'PUT business_users/:uuid/decline': { access: 'session', body: uuidBody },
  'PUT departments/:uuid/decline': { access: 'session', body: uuidBody },

  'GET validations/check_email_uniqueness': {
    access: 'rateLimited',
    query: z.strictObject({ email: filled, uuid: text }),
  },
  'GET validations/check_mobile_uniqueness': {
    access: 'rateLimited',
    query: z.strictObject({ mobile_phone: filled, uuid: text }),
  },
  'GET validations/check_username_uniqueness': {
    access: 'rateLimited',
    query: z.strictObject({ username: filled, uuid: text }),
  },
  'GET validations/validate_email_domain': { access: 'rateLimited', query: z.strictObject({ email: filled }) },
  'GET validations/validate_homepage_domain': { access: 'rateLimited', query: z.strictObject({ homepage: filled }) },

  'POST anon_rl/create_captcha': { access: 'public' },
  'POST anon_rl/confirm_captcha': {
    access: 'public',
    body: z.strictObject({ id: filled, captcha_answer: degrees }),
  },
  'POST login': {
    access: 'rateLimited',
    body: z.strictObject({ username: filled, password: filled, locale, device }),
  },
  'POST verify_2fa': {
    access: 'rateLimited',
    body: z.strictObject({ username: filled, password: filled, code, device }),
  },
  'POST registered_accounts/login_help': {
    access: 'public',
    body: z.strictObject({ data: z.strictObject({ attributes: loginHelp }), type: z.literal('login-helps') }),
  },
  'POST :locale/sessions/refresh_token': { access: 'public', body: z.strictObject({ token: filled }) },
  'POST registered_accounts/confirm_token': {
    access: 'session',
    body: z.strictObject({
      id: accountId,
      device_id: deviceId,
      instance_id: instanceId,
      auto_logged_in: z.boolean(),
      token: text.nullable(),
      old_token: text.nullable(),
      voip_token: text.nullable(),
      old_voip_token: text.nullable(),
    }),
  },
  'POST guest_accounts/confirm_token': {
    access: 'session',
    body: z.strictObject({ quorl_id: accountId, device_id: deviceId, instance_id: instanceId }),
  },
  'POST registered_accounts/logout': {
    access: 'session',
    body: z.strictObject({ quorl_id: accountId, device_id: deviceId }),
  },
  'GET guest_accounts/logout': { access: 'session', query: z.strictObject({ quorl_id: accountId }) },

  'POST guest_accounts': {
    access: 'public',
    body: z.strictObject({ guest: z.strictObject({ username: value.min(1) }), uuid: text.nullish() }),
  },
  'POST guest_accounts/confirm': {
    access: 'public',
    body: z.strictObject({ uuid: filled, device_id: deviceId, username: filled, answer: degrees, image_id: filled }),
  },
  'PUT guest_accounts/release_name': { access: 'public', query: z.strictObject({ uuid: filled }) },
  'GET guest_accounts/:id': { access: 'public' },

  'GET registered_accounts/me': { access: 'session' },
  'GET registered_accounts/companies': { access: 'session' },
  'PUT registered_accounts/informed_news_version': {
    access: 'session',
    body: z.strictObject({ version: z.number().int().nonnegative() }),
  },
  'PUT registered_accounts/change_own_email': {
    access: 'rateLimitedSession',
    body: z.strictObject({ email: filled, password: text }),
  },
  'PUT registered_accounts/:id/change_email': {
    access: 'rateLimitedSession',
    body: z.strictObject({ email: filled, password: text }),
  },
  'PUT registered_accounts/confirm_email_change': {
    access: 'rateLimitedSession',
    body: z.strictObject({ email: filled, code }),
  },
  'DELETE registered_accounts/delete_unconfirmed_email': {
    access: 'session',
    body: z.strictObject({ email: filled }),
  },
  'PUT registered_accounts/change_password': {
    access: 'session',
    body: z.strictObject({ current_password: text, password: filled }),
  },
  'PUT registered_accounts/:id/nullify': {
    access: 'session',
    body: z.strictObject({
      deletion: z.strictObject({
        smooth: z.boolean(),
        deletion_reason: text.optional(),
        password: text.optional(),
        action_on_delete: z.enum(['company_reassign', 'reassign', 'delete']).optional(),
        department_quorl_id: accountId.optional(),
      }),
    }),
  },
  'PUT registered_accounts/update_field': {
    access: 'session',
    body: z.strictObject({ account: z.strictObject({ communication_with_consent: z.boolean() }) }),
  },
  'PUT registered_accounts/update_2fa': {
    access: 'session',
    body: z.strictObject({ type: z.literal('email').nullable() }),
  },
  'PUT registered_accounts/confirm_disable_2fa': { access: 'session', body: z.strictObject({ code }) },
  'PUT registered_accounts/:id/update_legal_agreements': {
    access: 'session',
    body: z.strictObject({ term_id: documentId, privacy_policy_id: documentId }),
  },
  'POST registered_accounts/invite': { access: 'session', body: z.strictObject({ to: filled }) },

  'GET registered_accounts/profile': { access: 'optionalSession', query: z.strictObject({ quorl_id: filled }) },
  'GET registered_accounts/:id/user_exists': { access: 'optionalSession' },
  'POST registered_accounts/check_deleted_accounts': {
    access: 'public',
    body: z.strictObject({ quorl_ids: z.array(accountId).max(10_000) }),
  },
  'GET search': {
    access: 'optionalSession',
    query: z.strictObject({
      ...page,
      place: z.enum([
        'dashboard_user',
        'dashboard_guest',
        'assign_admin',
        'assign_company',
        'assign_department',
        'company_admin',
      ]),
      ...filters,
      company_quorl_id: text.optional(),
    }),
  },

  'GET departments/:uuid/assigned_users_count': { access: 'session' },
  'GET departments/:uuid/other_company_departments': { access: 'session' },
  'GET companies/assigned_accounts_count': { access: 'session', query: z.strictObject({ id: accountId }) },
  'GET companies/company_users': {
    access: 'session',
    query: z.strictObject({ ...page, ...filters, id: text.optional(), departments: text.optional() }),
  },

  'POST invites/new_quick_invite': {
    access: 'session',
    body: z.strictObject({
      email: filled,
      first_name: text,
      name: text,
      notes: text,
      invite_schemas: z.strictObject({
        au: z.strictObject({ t: z.literal('au'), a: z.literal('register'), fn: text, ln: text, em: text }),
      }),
    }),
  },
  'POST invites/create_invite_params': {
    access: 'session',
    body: z.strictObject({
      t: z.literal('co'),
      v: flag,
      a: flag,
      c: flag,
      re: flag.optional(),
      cc: text.optional(),
      cd: text.optional(),
      tp: text.optional(),
    }),
  },
  'POST invites/get_invite_params': { access: 'optionalSession', body: z.strictObject({ params: filled }) },

  'POST v2/events/new_qmail': { access: 'session', body: z.strictObject({ receivers: z.array(accountId) }) },
  'POST v2/events/send_qmail_push': {
    access: 'session',
    body: z.strictObject({
      receivers: z.strictObject({
        external: z.array(z.strictObject({ receiverUserId: accountId, targetDeviceId: deviceId.optional(), count })),
        internal: z.array(z.strictObject({ requesterUserId: accountId, targetDeviceId: deviceId, count })),
      }),
    }),
  },
  'POST v2/qmails/bulk_send': {
    hasFiles: true,
    access: 'session',
    body: z.strictObject({
      email_text: content,
      to: addressees,
      cc: addressees,
      bcc: addressees,
      attachments: z.array(
        z.strictObject({
          id: filled,
          name: text,
          file: content,
          inline: z.literal(false),
          attachment: z.literal(true),
        }),
      ),
      linked_message: z.strictObject({ email_text: content, sender_id: accountId, date: text }).optional(),
    }),
  },
  'POST feedbacks': {
    access: 'session',
    body: z.strictObject({ feedback: note, device_id: deviceId.optional() }),
  },

  'GET devices': { access: 'session' },
  'POST devices': { access: 'session', body: localDevice },
  'POST devices/create_browser': { access: 'session', body: localDevice },
  'DELETE devices': { access: 'session', query: ownDevice },
  'PUT devices/last_online_check': { access: 'session', body: z.strictObject({ locale, device_id: deviceId }) },
  'PUT devices/update_notification_status': {
    access: 'session',
    body: z.strictObject({ status: z.union([z.literal(1), z.literal(2), z.literal(10)]), device_id: deviceId }),
  },
  'PUT devices/rename_device': {
    access: 'session',
    body: z.strictObject({ device_id: deviceId, name: z.string().trim().min(1).max(200) }),
  },
  'POST devices/request_sync_enable': { access: 'session' },
  'PUT devices/confirm_sync_enable': { access: 'session', body: codedDevice },
  'PUT devices/sync_disable': { access: 'session', body: ownDevice },
  'POST devices/request_block': { access: 'session' },
  'PUT devices/confirm_block': { access: 'session', body: codedDevice },
  'PUT devices/unblock': { access: 'session', body: ownDevice },
  'POST devices/request_favorite': { access: 'session' },
  'PUT devices/confirm_favorite': { access: 'session', body: codedDevice },
} satisfies Record<`${'GET' | 'POST' | 'PUT' | 'DELETE'} ${string}`, Request>

/**
 * The exact keys are known here because REQUESTS uses `satisfies`. A type annotation would widen
 * them to the general pattern of method and path, and every lookup below would lose its schema.
 */
export type EndpointKey = keyof typeof REQUESTS
/**
 * Takes the schema from the entry if it has one, else gives undefined. 'DELETE devices' has a
 * query with two texts and no body, so its body is undefined.
 */
type Inferred<K extends EndpointKey, M extends 'query' | 'body'> =
  (typeof REQUESTS)[K] extends Record<M, infer S> ? z.infer<S> : undefined
/**
 * For 'GET guest_accounts/logout' this is { quorl_id: string }.
 */
export type Query<K extends EndpointKey> = Inferred<K, 'query'>
/**
 * The type after parsing. For 'POST registered_accounts/confirm' it includes undefined, as the
 * union there accepts a call without a body.
 */
export type Body<K extends EndpointKey> = Inferred<K, 'body'>
