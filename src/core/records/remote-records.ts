import type { ServerName } from '../accounts/account-fields'
import type { AccountType } from '../accounts/account-types'
import type { Gender } from './record-enums'

// Records as the back end sends them. Anything but the id may be missing.

type RemoteAttribute<T = string> = { value: T | null; private?: boolean }

type Sector = RemoteAttribute<{ id: number; name: string; connection_id?: string | null }>
export type RemoteDocument = { id: string; file: string; original_filename: string }
export type RemoteAdmin = { connection_id?: string; data: RemoteUser }

/** Keywords and codes of languages are separated by commas. */
type TextAttribute = Exclude<ServerName, keyof OtherAttributes | 'password' | 'privacy'>

type OtherAttributes = {
  company_name: RemoteAttribute
  inviter_id: RemoteAttribute
  date_of_birth: RemoteAttribute<string | number>
  economy_sector_1: Sector
  economy_sector_2: Sector
  economy_sector_3: Sector
  gender: RemoteAttribute<Gender>
  push_available: RemoteAttribute<boolean>
  two_factor_auth: RemoteAttribute<unknown>
  /** The number itself, without a wrapping record. */
  participation_requests: number
  // Only for the account itself and its administrators:
  uuid: string
  attachments: RemoteAttribute<RemoteDocument[]>
  username: RemoteAttribute
  used_company_address: RemoteAttribute<boolean>
  used_company_additional_information: RemoteAttribute<boolean>
  used_company_economy_sectors: RemoteAttribute<boolean>
  // Only in the own account:
  unconfirmed_email: RemoteAttribute
  /** Since when neither the e-mail address nor the password can be changed. */
  locked_for_pass_email_change_at: RemoteAttribute
  companies: RemoteAttribute<RemoteUser[]>
  admins: RemoteAttribute<RemoteAdmin[]>
  communication_with_consent: RemoteAttribute<boolean>
  informed_news_version: RemoteAttribute<number>
  privacy_policy_id: RemoteAttribute<string>
  term_id: RemoteAttribute<string>
}

type Attributes = { [name in TextAttribute]: RemoteAttribute } & OtherAttributes

/** An account: a person, a company, a department or a guest. */
export type RemoteUser = { id: string; type: AccountType; attributes: Partial<Attributes> }

export type RemoteGuest = { id: string; attributes: { username: string } }

/** One row of a search for accounts. */
export type SearchedUser = {
  quorl_id: string
  account_type: AccountType
  company_name?: string | null
  country_code?: string | null
  city?: string | null
  avatar?: string | null
  first_name?: string | null
  name?: string | null
  guest_name?: string | null
  gender?: Gender | null
  push_available?: boolean | null
  /** "unverified" while a company hasn't accepted the account. */
  status?: string | null
}

export type RemoteDevice = {
  device_id: string
  name: string
  notification_status: number
  country: string
  city: string
  kind: number
  device_type: number | null
  browser_name: number | null
  last_online_check: number
  is_sync_enabled: boolean
  is_blocked: boolean
  os: number
}

export type EconomySector = { id: number; key: string; level: 1 | 2 | 3; parent_sector_id: number | null }
