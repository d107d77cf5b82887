import type { UploadedFile } from 'src/core/media/uploaded-file'
import type { ShortContact } from 'src/storage/records'
import { ProfilePrivacy } from './account-options'

const TEXT_FIELDS = [
  'avatar',
  'additionalAddress',
  'additionalCorporateInfo',
  'characteristics',
  'city',
  'commercialRegisterCourt',
  'companyRegistrationNumber',
  'corporateEmail',
  'corporateName',
  'corporateUserName',
  'country',
  'dateOfBirth',
  'economySector1',
  'economySector2',
  'economySector3',
  'firstName',
  'homePage',
  'imprintInfo',
  'lastName',
  'mobilePhone',
  'password',
  'phone',
  'postalCode',
  'privateEmail',
  'publicEmail',
  'region',
  'salutation',
  'sex',
  'streetNumber',
  'title',
  'position',
  'userName',
] as const

/** What an account form holds, whatever the account's type. */
export type UserFormValues = Record<(typeof TEXT_FIELDS)[number], string> & {
  privacy: ProfilePrivacy | ''
  admins: readonly ShortContact[]
  certificationDocuments: UploadedFile[]
  company: readonly ShortContact[]
  department: readonly ShortContact[]
  spokenLanguages: string[]
  keywords: string[]
  /** Others have to ask before they write or call. */
  cwc: boolean
  termsAccepted: boolean
  organizationConfirmation: boolean
}

export type UserField = keyof UserFormValues

export const getDefaultFormValues = (): UserFormValues => ({
  ...(Object.fromEntries(TEXT_FIELDS.map(name => [name, ''])) as Record<(typeof TEXT_FIELDS)[number], string>),
  privacy: ProfilePrivacy.Public,
  admins: [],
  certificationDocuments: [],
  company: [],
  department: [],
  spokenLanguages: [],
  keywords: [],
  cwc: false,
  termsAccepted: false,
  organizationConfirmation: false,
})
