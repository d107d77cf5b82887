/*
 * Turns contacts into table rows and back, and cuts full contacts down to short ones. A column map
 * drives both directions through rowMapper; reading then adds the names of country and region from
 * their stored codes. Short contacts come from the same full record, so both forms read a column
 * alike.
 */
import { getCountryName, getRegionName } from 'src/core/places/places'
import type { FullContact, ShortContact } from '../records'
import type { SQLRow } from '../sql-connection'
import { rowMapper } from './columns'

/**
 * The kind decides what survives storing. An empty text under value and an empty list under csv
 * become null and are missing after reading, whereas bool makes false of a missing value, so
 * deleted and pushAvailable are set on what is read.
 */
const contact = rowMapper<FullContact>({
  id: 'fixed',
  accountType: 'fixed',
  deleted: 'bool',
  additionalAddress: 'value',
  additionalInfo: 'value',
  characteristics: 'value',
  city: 'value',
  country: 'value',
  court: 'value',
  dob: 'fixed', // 0 is the first of January 1970
  economySector1: 'value',
  economySector2: 'value',
  economySector3: 'value',
  economySector1Name: 'value',
  economySector2Name: 'value',
  economySector3Name: 'value',
  email: 'value',
  firstName: 'value',
  gender: 'value',
  homepage: 'value',
  imprint: 'value',
  keywords: 'csv',
  mobilePhone: 'value',
  name: 'value',
  phone: 'value',
  position: 'value',
  postalCode: 'value',
  publicEmail: 'value',
  region: 'value',
  registrationNumber: 'value',
  salutation: 'value',
  spokenLanguages: 'csv',
  street: 'value',
  title: 'value',
  parentCompanyId: 'value',
  parentDepartmentId: 'value',
  localName: 'value',
  updatedAt: 'value',
  pushAvailable: 'bool',
  // In files of their own.
  avatar: 'not stored',
  localAvatar: 'not stored',
  hasStoredPictures: 'not stored',
  // Looked up when a row is read.
  companyName: 'not stored',
  countryName: 'not stored',
  regionName: 'not stored',
  parentCompany: 'not stored',
  parentDepartment: 'not stored',
  // Of a moment.
  inviterId: 'not stored',
  statuses: 'not stored',
  twoFactorAuth: 'not stored',
})

/**
 * The check by type refuses names a short contact doesn't have, but not a gap in the list:
 * statuses isn't here and so is dropped when a full contact is cut.
 */
const SHORT_FIELDS = [
  'id',
  'updatedAt',
  'accountType',
  'deleted',
  'pushAvailable',
  'avatar',
  'name',
  'firstName',
  'email',
  'gender',
  'companyName',
  'countryName',
  'city',
  'localName',
  'localAvatar',
] as const satisfies (keyof ShortContact)[]

/**
 * Members that are undefined are left out, not copied as undefined, which a strict comparison
 * would notice.
 */
const pick = <T extends object, K extends keyof T>(record: T, names: readonly K[]) =>
  Object.fromEntries(names.filter(name => record[name] !== undefined).map(name => [name, record[name]])) as Pick<T, K>

export const getContactFromFullContact = (full: FullContact): ShortContact => pick(full, SHORT_FIELDS)

/** Pictures go to files; names of companies, countries and regions are looked up when a row is read. */
export const Contact = {
  fullObjectToRow: contact.objectToRow,
  rowToFullObject(row: SQLRow): FullContact {
    const record = contact.rowToObject(row)
    // Missing codes are passed on as an empty text. A name that isn't found stays off the record,
    // as other missing values do.
    const countryName = getCountryName(row.country ?? '')
    const regionName = getRegionName(row.country ?? '', row.region ?? '')
    if (countryName) record.countryName = countryName
    if (regionName) record.regionName = regionName
    return record
  },
  // Keeps parentCompanyId, which getContactFromFullContact drops; companyName has no column, so it
  // is missing here.
  shortRowToObject: (row: SQLRow): ShortContact & { parentCompanyId?: string } =>
    pick(Contact.rowToFullObject(row), [...SHORT_FIELDS, 'parentCompanyId']),
}
