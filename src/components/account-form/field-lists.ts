import type { ComponentType } from 'react'
import { AccountType } from 'src/core/account-types'
import type { UserField } from 'src/stores/user-data/form-values'
import { AssignmentField } from './AssignmentField'
import { AdminsField, CertificationDocumentsField, EconomySectorsField } from './company-fields'
import { BUSINESS_ROWS, COMMON_ROWS, COMPANY_ROWS, DEPARTMENT_ROWS, type FieldRow, PERSON_ROWS } from './field-rows'
import { CountryField, DateOfBirthField, PrivacyField, RegionField, SecurityField } from './special-fields'
import { CompanyAddressSwitch, CompanyInfoSwitch } from './TakeOverSwitch'

/** A part of the form. Whether it has to be filled is for the server's configuration to say. */
export type Entry = {
  name: string
  size?: FieldRow['size']
  /** Behind the fold, whatever the configuration says. */
  isOptional?: boolean
} & (
  | { row: FieldRow }
  | {
      Component: ComponentType
      /** The field whose configuration counts; without one the entry always stands in view. */
      field?: UserField
      /** Others that it shows. */
      further?: readonly UserField[]
    }
)

const SPECIAL: readonly Entry[] = [
  { name: 'assignment', Component: AssignmentField },
  { name: 'admins', Component: AdminsField },
  { name: 'dateOfBirth', Component: DateOfBirthField, field: 'dateOfBirth', size: 'half' },
  { name: 'country', Component: CountryField, field: 'country' },
  { name: 'region', Component: RegionField, field: 'region' },
  { name: 'companyAddress', Component: CompanyAddressSwitch },
  { name: 'companyInfo', Component: CompanyInfoSwitch },
  {
    name: 'economySectors',
    Component: EconomySectorsField,
    field: 'economySector1',
    further: ['economySector2', 'economySector3'],
  },
  { name: 'certificationDocuments', Component: CertificationDocumentsField, field: 'certificationDocuments' },
  { name: 'security', Component: SecurityField },
  { name: 'privacy', Component: PrivacyField, field: 'privacy' },
]

/** A plus marks what is always optional. */
const list = (rows: readonly FieldRow[], names: string): readonly Entry[] => {
  const own = [...rows, ...COMMON_ROWS].map((row): Entry => ({ name: row.name, size: row.size, row }))
  const entries = new Map([...SPECIAL, ...own].map(entry => [entry.name, entry]))
  return names
    .trim()
    .split(/\s+/)
    .map(name => (name[0] === '+' ? { ...entries.get(name.slice(1))!, isOptional: true } : entries.get(name)!))
}

const PERSON = `
  firstName lastName userName password salutation title dateOfBirth sex privateEmail mobilePhone streetNumber
  additionalAddress postalCode city country region spokenLanguages homePage characteristics security privacy`

const COMPANY = `
  admins corporateName additionalCorporateInfo corporateUserName password corporateEmail publicEmail mobilePhone phone
  economySectors commercialRegisterCourt companyRegistrationNumber certificationDocuments streetNumber additionalAddress
  postalCode city country region spokenLanguages homePage characteristics keywords security privacy imprintInfo`

const OF_COMPANY = `
  +companyAddress +streetNumber +additionalAddress +postalCode +city +country +region
  +companyInfo +spokenLanguages +homePage +characteristics +keywords security privacy`

const BUSINESS_USER = `
  assignment firstName lastName userName password salutation title position dateOfBirth sex privateEmail mobilePhone
  phone certificationDocuments ${OF_COMPANY}`

const DEPARTMENT = `
  assignment corporateName additionalCorporateInfo corporateUserName password corporateEmail publicEmail mobilePhone
  phone +economySectors certificationDocuments ${OF_COMPANY}`

/** What each type of account is asked for, in this order. */
export const FIELD_LISTS: Readonly<Partial<Record<AccountType, readonly Entry[]>>> = {
  [AccountType.Private]: list(PERSON_ROWS, PERSON),
  [AccountType.Company]: list(COMPANY_ROWS, COMPANY),
  [AccountType.BusinessUser]: list(BUSINESS_ROWS, BUSINESS_USER),
  [AccountType.Department]: list(DEPARTMENT_ROWS, DEPARTMENT),
}
