/*
 * Arranges a contact's values into titled sections for a profile. `getProfileSteps` settles the
 * type, goes through the sections in order and lets `readField` decide for each account field
 * whether there is something to show. Fields without a title for the type or without a value drop
 * out, and then so do empty sections. The table of account fields gives section, member and
 * labels, so a field's place is decided there.
 */
import {
  ACCOUNT_FIELD_NAMES,
  ACCOUNT_FIELDS,
  type AccountField,
  type ProfileSection,
} from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import type { TextKey } from 'src/core/language/i18n'
import type { FullContact } from 'src/storage/records'
import { USER_FIELD_NAME_MAPS } from './field-names'

/** The contact's own values; whom it belongs to stands elsewhere. */
export type ProfileValues = Omit<FullContact, 'parentCompany' | 'parentDepartment'>
/**
 * `name` is the contact's member that was read, which can differ from the form's field:
 * `countryName` for `country`.
 */
export type ProfileField = { name: keyof ProfileValues; title: TextKey; value: string | readonly string[] }
type Section = { name: string; title: TextKey }
export type ProfileStep = Section & { fields: readonly ProfileField[] }

/**
 * The order here is the order on the profile.
 */
const SECTIONS: readonly (Section & { name: ProfileSection })[] = [
  { name: 'general', title: 'headers.content.general_info' },
  { name: 'contact', title: 'headers.content.contact_data_title' },
  { name: 'address', title: 'headers.content.address' },
  { name: 'additional_info', title: 'content.labels.additional_info' },
]
/**
 * Replaces name and title of the contact section for these types; its fields stay the same.
 */
const CONTACT_OF: Partial<Record<AccountType, Section>> = {
  [AccountType.Company]: { name: 'company_info', title: 'headers.content.company_info' },
  [AccountType.Department]: { name: 'department_info', title: 'headers.content.department_info' },
}

/** A contact has these as codes, with their names beside them. */
const NAMED: Partial<Record<AccountField, keyof ProfileValues>> = {
  country: 'countryName',
  region: 'regionName',
  economySector1: 'economySector1Name',
  economySector2: 'economySector2Name',
  economySector3: 'economySector3Name',
}

/**
 * Gives a list of one field or none, so that the caller can flatten the result and needs no check
 * for null.
 */
function readField(profile: ProfileValues, type: AccountType, field: AccountField): ProfileField[] {
  const { member, labels } = ACCOUNT_FIELDS[field]
  // A code such as that of a country means nothing to a reader, so its name is read instead.
  const name = NAMED[field] ?? member
  // The languages have one title for all types. For other fields, a missing label means that this
  // type doesn't show them.
  const title = field === 'spokenLanguages' ? 'forms.labels.spoken_languages_label' : labels[type]
  // The address of somebody at work is not for everybody.
  if (!name || !title || (field === 'privateEmail' && type === AccountType.BusinessUser)) return []
  const value = profile[name]
  // Only missing values, empty texts and empty lists count as empty; false or 0 would be shown.
  const isEmpty = value === undefined || value === null || value === '' || (Array.isArray(value) && !value.length)
  if (isEmpty) return []
  // Numbers are held without the plus sign: '49431' is shown as '+49431'.
  const isNumber = name === 'phone' || name === 'mobilePhone'
  return [{ name, title, value: isNumber ? `+${value as string}` : (value as string | string[]) }]
}

/** What a profile has to show; sections without a value are left out. */
export function getProfileSteps(profile: ProfileValues): ProfileStep[] {
  // The type is taken from the contact, but one without a map of field names would find no labels
  // of its own.
  const { accountType } = profile
  // Guests, and whoever is hardly known, are shown like a person.
  const type = accountType in USER_FIELD_NAME_MAPS ? accountType : AccountType.Private
  // Fields are looked up by the section's original name, so a company's `company_info` still
  // gathers those of `contact`.
  return SECTIONS.map(section => ({
    ...((section.name === 'contact' && CONTACT_OF[type]) || section),
    fields: ACCOUNT_FIELD_NAMES.filter(name => ACCOUNT_FIELDS[name].section === section.name).flatMap(name =>
      readField(profile, type, name),
    ),
  })).filter(({ fields }) => fields.length > 0)
}
