/*
 * Holds the shapes of request bodies and answers, with small builders for the parts that name this
 * device or wrap an account form. The builders are functions, so they read `Environment` at each
 * call and not once at loading.
 */
import { Environment } from 'src/core/environment/environment'

/** The values of an account form: field names to {value, private}. */
export type Fields = Record<string, unknown>
export type Filters = Record<string, string>
export type Page<T> = { total: number; items: T[] }
export type SignedIn = {
  code_required?: false
  token: string
  id: string
  should_remove_device: boolean
  ask_sync_device: boolean
  first_login: boolean
}
/**
 * Shared by the to, cc and bcc of an email: ids stand apart from plain email addresses.
 */
type Receivers = { ids: string[]; emails: string[] }

/**
 * `code_required` tells the two apart. It may be false or absent after a sign-in, so test for
 * true: only then are token and id missing.
 */
export type LoginAnswer = SignedIn | { code_required: true }

export type LoginHelp = {
  action:
    | 'username_forgotten'
    | 'password_forgotten'
    | 'password_reset'
    | 'reset_confirmation_code'
    | 'reset_unlock_code'
    | 'unlock'
  email?: string
  username?: string
  code?: string
  password?: string
}

export type Deletion = {
  smooth: boolean
  deletion_reason?: string
  password?: string
  action_on_delete?: string
  department_quorl_id?: string
}

export type PushReceivers = {
  external: { receiverUserId: string; targetDeviceId?: string; count: number }[]
  internal: { requesterUserId: string; targetDeviceId: string; count: number }[]
}

export type EmailMessage = {
  emailText: string
  to: Receivers
  cc: Receivers
  bcc: Receivers
  /** `file` is a base64 data address. */
  attachments: { id: string; name: string; file: string; inline: false; attachment: true }[]
  linkedMessage?: { email_text: string; sender_id: string; date: string }
}

export const thisDevice = () => ({ device_id: Environment.deviceId })
export const fromThisDevice = (deviceId: string) => ({ from_device_id: Environment.deviceId, device_id: deviceId })
/**
 * Spreads the server's device data last, so a `device_id` in there would win over the one from
 * `thisDevice`.
 */
export const device = () => ({ ...thisDevice(), ...Environment.serverDeviceData })

/** Registrations describe the device in words; `deviceType` holds its id. */
export function withDevice() {
  // Unlike `device`, this nests everything under one `device` key.
  const { deviceId, kind, brand, model, platform, os, osVersion, browser, browserVersion, osUsername } = Environment
  return {
    device: { deviceType: deviceId, kind, brand, model, platform, os, osVersion, browser, browserVersion, osUsername },
  }
}

/**
 * `account` sends null for undefined too, so the key stays in the JSON body.
 */
export type Uuid = string | null | undefined

/** The body of an account form. */
export const account = (type: string, fields: Fields, uuid: Uuid, consent: boolean, more?: object) => ({
  [type]: fields,
  communication_with_consent: consent,
  uuid: uuid ?? null,
  ...more,
})
