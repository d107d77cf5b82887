import { AccountType } from 'src/core/account-types'
import type { RemoteUser } from 'src/core/remote-records'
import type { UserField } from './form-values'

type NameMap = Readonly<Record<string, string>>

type ServerName = keyof RemoteUser['attributes'] | 'password' | 'privacy'
/** Sent by themselves, or never. */
type Apart = 'admins' | 'company' | 'department' | 'cwc' | 'termsAccepted' | 'organizationConfirmation'
type OfOrganizations =
  | 'additionalCorporateInfo'
  | 'commercialRegisterCourt'
  | 'companyRegistrationNumber'
  | 'corporateEmail'
  | 'corporateName'
  | 'corporateUserName'
  | 'economySector1'
  | 'economySector2'
  | 'economySector3'
  | 'imprintInfo'
  | 'publicEmail'
type OfWork = 'certificationDocuments' | 'keywords' | 'phone' | 'position'

/** A person's field without a name here would be typed, and never sent. */
type NamesBut<Others extends UserField> = Record<Exclude<UserField, Others | Apart>, ServerName>

/** Belong to every account, though no form asks for them. */
const GIVEN = {
  accountType: 'account_type',
  locale: 'locale',
  termId: 'term_id',
  inviterId: 'inviter_id',
  privacyPolicyId: 'privacy_policy_id',
  formConfigurationId: 'form_configuration_id',
}

const ADDRESS = {
  streetNumber: 'street',
  additionalAddress: 'additional_address',
  postalCode: 'postal_code',
  city: 'city',
  country: 'country',
  region: 'region',
} as const

const PERSON = {
  ...GIVEN,
  ...ADDRESS,
  avatar: 'avatar',
  characteristics: 'characteristics',
  dateOfBirth: 'date_of_birth',
  firstName: 'first_name',
  homePage: 'homepage',
  lastName: 'name',
  mobilePhone: 'mobile_phone',
  password: 'password',
  privacy: 'privacy',
  privateEmail: 'email',
  salutation: 'salutation',
  sex: 'gender',
  title: 'title',
  userName: 'username',
  spokenLanguages: 'spoken_languages',
} satisfies NamesBut<OfOrganizations | OfWork>

const ORGANIZATION = {
  accountType: 'account_type',
  additionalAddress: 'additional_address',
  additionalCorporateInfo: 'additional_info',
  corporateEmail: 'email',
  corporateName: 'name',
  corporateUserName: 'username',
  economySector1: 'economy_sector_1',
  economySector2: 'economy_sector_2',
  economySector3: 'economy_sector_3',
  homePage: 'homepage',
  mobilePhone: 'mobile_phone',
  postalCode: 'postal_code',
  publicEmail: 'public_email',
  streetNumber: 'street',
  certificationDocuments: 'attachments',
  spokenLanguages: 'spoken_languages',
}

/** For each account type: the form's name of a field and the server's. A field that isn't named has one for both. */
export const USER_FIELD_NAME_MAPS: Readonly<Partial<Record<AccountType, NameMap>>> = {
  [AccountType.Private]: PERSON,
  [AccountType.BusinessUser]: {
    ...PERSON,
    phone: 'phone',
    position: 'position',
    certificationDocuments: 'attachments',
    company: 'company_id',
    department: 'department_id',
    keywords: 'keywords',
    used_company_address: 'used_company_address',
    used_company_additional_information: 'used_company_additional_information',
  } satisfies NameMap & NamesBut<OfOrganizations>,
  [AccountType.Company]: {
    ...ORGANIZATION,
    commercialRegisterCourt: 'court',
    companyRegistrationNumber: 'registration_number',
    imprintInfo: 'imprint',
  },
  [AccountType.Department]: { ...ORGANIZATION, company: 'company_id' },
}

/** Accounts of people are sent with their own fields only. */
export function filterFields<T>(type: AccountType, fields: Record<string, T>): Record<string, T> {
  if (type !== AccountType.Private && type !== AccountType.BusinessUser) return fields
  const known = new Set(Object.values(USER_FIELD_NAME_MAPS[type]!))
  return Object.fromEntries(Object.entries(fields).filter(([name]) => known.has(name)))
}
