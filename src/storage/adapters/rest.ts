/*
 * Turns what the back end sends about accounts, guests, search results and devices into the app's
 * own records. Contacts are built with their gaps first and then lose what is null or undefined,
 * so a missing member means no value. A full contact starts from the short one and adds the
 * profile fields listed in ACCOUNT_FIELDS. Devices go another way: their numeric codes are looked
 * up, with a fallback for unknown ones, and null may stay.
 */
import { ACCOUNT_FIELD_NAMES, ACCOUNT_FIELDS, type ContactMember } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import {
  BROWSER_CODES,
  BrowserName,
  DEVICE_TYPE_CODES,
  DeviceKind,
  DeviceType,
  KIND_CODES,
  NOTIFICATION_STATUS_CODES,
  NotificationStatus,
  OS_CODES,
  OsName,
} from 'src/core/device/device-facts'
import { getCountryName, getRegionName } from 'src/core/places/places'
import type { RemoteDevice, RemoteGuest, RemoteUser, SearchedUser } from 'src/core/records/remote-records'
import { isGuestId } from 'src/core/accounts/user-id'
import type { Device, FullContact, ShortContact } from '../records'
import { dropUndefinedFields } from './columns'

/**
 * Lets a record be written down with gaps before dropEmpty removes them.
 */
type Loose<T> = { [name in keyof T]: T[name] | null | undefined }

/**
 * Deletes from the object it is given, so pass a fresh one. Empty texts, 0, false and empty lists
 * stay. The cast isn't checked: a required member that was null is simply gone.
 */
const dropEmpty = <T extends object>(record: Loose<T>) => dropUndefinedFields(record) as T

/**
 * The time is that of this device at the moment of reading, not one from the back end.
 */
export const getContact = ({ id, type, attributes }: RemoteUser, withStatuses = false): ShortContact =>
  dropEmpty<ShortContact>({
    id,
    updatedAt: Date.now(),
    accountType: type,
    avatar: attributes.avatar?.value,
    name: attributes.name?.value,
    firstName: attributes.first_name?.value,
    companyName: attributes.company_name?.value,
    city: attributes.city?.value,
    countryName: getCountryName(attributes.country?.value ?? ''),
    statuses: withStatuses ? { participationRequestsCount: attributes.participation_requests } : undefined,
  })

const FIELDS = ACCOUNT_FIELD_NAMES.map(name => ACCOUNT_FIELDS[name])

/** What a contact takes over as it stands, or nearly so. */
function readProfile(attributes: RemoteUser['attributes']) {
  const all = attributes as Record<string, { value?: unknown } | undefined>
  // Fields without a member in the contact are skipped; an attribute that wasn't sent gives
  // undefined, which the caller has to drop.
  const values = FIELDS.flatMap(({ member, server }) => (member ? [[member, all[server]?.value]] : []))
  return Object.fromEntries(values) as Loose<Pick<FullContact, ContactMember>>
}

export function getFullContact(payload: RemoteUser): FullContact {
  const { attributes } = payload
  const sectors = [attributes.economy_sector_1, attributes.economy_sector_2, attributes.economy_sector_3].map(
    sector => sector?.value,
  )
  // Later members win, even with null or undefined, so what needs converting has to follow the two
  // spreads. Keywords like a,,b become a and b, and none at all an empty list. For languages an
  // empty text must turn into undefined first, since splitting it would give a list with one empty
  // text; de,en becomes DE and EN.
  return dropEmpty<FullContact>({
    ...getContact(payload),
    ...readProfile(attributes),
    economySector1: sectors[0]?.id?.toString(),
    economySector2: sectors[1]?.id?.toString(),
    economySector3: sectors[2]?.id?.toString(),
    economySector1Name: sectors[0]?.name,
    economySector2Name: sectors[1]?.name,
    economySector3Name: sectors[2]?.name,
    twoFactorAuth: attributes.two_factor_auth?.value,
    keywords: attributes.keywords?.value?.split(',').filter(Boolean) ?? [],
    regionName: getRegionName(attributes.country?.value ?? '', attributes.region?.value ?? ''),
    spokenLanguages: (attributes.spoken_languages?.value || undefined)?.toUpperCase().split(','),
    pushAvailable: attributes.push_available?.value,
    inviterId: attributes.inviter_id?.value,
  })
}

export const getGuestContact = ({ id, attributes }: RemoteGuest): ShortContact => ({
  id,
  updatedAt: Date.now(),
  accountType: AccountType.Guest,
  name: attributes.username,
})

/**
 * The form of the id decides about guests before account_type does. An empty name has to give way
 * to guest_name as well, which is why it isn't enough to test for null.
 */
export const getSearchedContact = (row: SearchedUser, withStatuses = false): ShortContact =>
  dropEmpty<ShortContact>({
    id: row.quorl_id,
    updatedAt: Date.now(),
    accountType: isGuestId(row.quorl_id) ? AccountType.Guest : row.account_type,
    companyName: row.company_name,
    countryName: getCountryName(row.country_code ?? ''),
    city: row.city,
    avatar: row.avatar,
    firstName: row.first_name,
    name: row.name || row.guest_name,
    gender: row.gender,
    pushAvailable: row.push_available,
    statuses: withStatuses ? { companyCandidate: row.status === 'unverified' } : undefined,
  })

/**
 * A browser code outweighs the device type, so code 2 gives Web whatever device_type says. Without
 * a browser, a type of null is looked up as 0, and an unknown one such as 9 becomes Normal. An
 * unknown browser code still means Web, with the browser Unknown.
 */
export const getAdaptedDevice = (device: RemoteDevice): Device => ({
  deviceId: device.device_id,
  name: device.name,
  notificationStatus: NOTIFICATION_STATUS_CODES[device.notification_status] ?? NotificationStatus.AutoDisabled,
  country: device.country,
  city: device.city,
  kind: KIND_CODES[device.kind] ?? DeviceKind.Unknown,
  type: device.browser_name ? DeviceType.Web : (DEVICE_TYPE_CODES[device.device_type ?? 0] ?? DeviceType.Normal),
  lastOnlineCheck: device.last_online_check,
  isSyncEnabled: device.is_sync_enabled,
  isBlocked: device.is_blocked,
  os: OS_CODES[device.os] ?? OsName.Unknown,
  browserName: device.browser_name ? (BROWSER_CODES[device.browser_name] ?? BrowserName.Unknown) : null,
})
