import { AccountType } from 'src/core/account-types'
import type { TextKey } from 'src/core/i18n'
import type { FullContact } from 'src/storage/records'

type Field = [name: keyof ProfileValues, title: TextKey]
type Section = { name: string; title: TextKey; fields: readonly Field[] }
export type ProfileField = { name: keyof ProfileValues; title: TextKey; value: string | readonly string[] }
export type ProfileStep = { name: string; title: TextKey; fields: readonly ProfileField[] }

const ADDRESS: Section = {
  name: 'address',
  title: 'headers.content.address',
  fields: [
    ['street', 'forms.labels.street_number'],
    ['additionalAddress', 'forms.labels.additional_address'],
    ['postalCode', 'forms.labels.postal_code'],
    ['city', 'forms.labels.city_label'],
    ['countryName', 'forms.labels.country_label'],
    ['regionName', 'forms.labels.region'],
  ],
}

const general = (...fields: Field[]): Section => ({ name: 'general', title: 'headers.content.general_info', fields })
const contact = (...fields: Field[]): Section => ({
  name: 'contact',
  title: 'headers.content.contact_data_title',
  fields,
})
const additional = (...fields: Field[]): Section => ({
  name: 'additional_info',
  title: 'content.labels.additional_info',
  fields: [
    ['spokenLanguages', 'forms.labels.spoken_languages_label'],
    ['homepage', 'forms.labels.homepage'],
    ['characteristics', 'forms.labels.characteristics'],
    ...fields,
  ],
})

const KEYWORDS: Field = ['keywords', 'forms.labels.key_words']
const MOBILE: Field = ['mobilePhone', 'forms.labels.mobile_phone']
const PHONE: Field = ['phone', 'forms.labels.phone']
const NAMES = general(['firstName', 'forms.labels.first_name_label'], ['name', 'forms.labels.last_name_label'])
const ADDRESSED: Field[] = [
  ['salutation', 'forms.labels.salutation'],
  ['title', 'forms.labels.title'],
]
const BORN: Field[] = [
  ['dob', 'forms.labels.date_of_birth'],
  ['gender', 'forms.labels.sex'],
]
const ORGANIZATION: Field[] = [
  ['publicEmail', 'forms.labels.public_email'],
  MOBILE,
  PHONE,
  ['economySector1Name', 'forms.labels.economy_sector_1'],
  ['economySector2Name', 'forms.labels.economy_sector_2'],
  ['economySector3Name', 'forms.labels.economy_sector_3'],
]

const PERSON_STEPS = [
  NAMES,
  contact(...ADDRESSED, ...BORN, ['email', 'forms.labels.private_email'], MOBILE),
  ADDRESS,
  additional(),
]

/** The sections of a profile, for each type of account. */
const PROFILE_STEPS: Partial<Record<AccountType, readonly Section[]>> = {
  [AccountType.BusinessUser]: [
    NAMES,
    contact(...ADDRESSED, ['position', 'forms.labels.position'], ...BORN, MOBILE, PHONE),
    ADDRESS,
    additional(KEYWORDS),
  ],
  [AccountType.Company]: [
    general(['name', 'forms.labels.company_name'], ['additionalInfo', 'forms.labels.additional_company_info']),
    { name: 'company_info', title: 'headers.content.company_info', fields: ORGANIZATION },
    ADDRESS,
    additional(KEYWORDS, ['imprint', 'forms.labels.imprint']),
  ],
  [AccountType.Department]: [
    general(['name', 'forms.labels.department_name'], ['additionalInfo', 'forms.labels.additional_department_info']),
    { name: 'department_info', title: 'headers.content.department_info', fields: ORGANIZATION },
    ADDRESS,
    additional(KEYWORDS),
  ],
}

/** The contact's own values; whom it belongs to stands elsewhere. */
export type ProfileValues = Omit<FullContact, 'parentCompany' | 'parentDepartment'>

/** What a profile has to show; sections without a value are left out. */
export function getProfileSteps(profile: ProfileValues): ProfileStep[] {
  const read = ([name, title]: Field): ProfileField[] => {
    const value = profile[name]
    const isEmpty = value === undefined || value === null || value === '' || (Array.isArray(value) && !value.length)
    if (isEmpty) return []
    const isNumber = name === 'phone' || name === 'mobilePhone'
    return [{ name, title, value: isNumber ? `+${value as string}` : (value as string | string[]) }]
  }
  return (PROFILE_STEPS[profile.accountType] ?? PERSON_STEPS)
    .map(({ name, title, fields }) => ({ name, title, fields: fields.flatMap(read) }))
    .filter(({ fields }) => fields.length > 0)
}
