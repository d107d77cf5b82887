import type { ComponentType } from 'react'
import { AccountType } from 'src/core/account-types'
import type { UserField } from 'src/stores/user-data/form-values'
import { AdminsField, CertificationDocumentsField, EconomySectorsField } from './company-fields'
import { COMMON_ROWS, COMPANY_ROWS, type FieldRow, PERSON_ROWS } from './field-rows'
import { DateOfBirthField, PrivacyField, RegionField, SecurityField } from './special-fields'

/** A part of the form. Whether it has to be filled is for the server's configuration to say. */
export type Entry = { name: string; size?: FieldRow['size'] } & (
  | { row: FieldRow }
  | {
      Component: ComponentType
      /** The field whose configuration counts; without one the entry always stands in view. */
      field?: UserField
    }
)

const SPECIAL: readonly Entry[] = [
  { name: 'admins', Component: AdminsField },
  { name: 'dateOfBirth', Component: DateOfBirthField, field: 'dateOfBirth', size: 'half' },
  { name: 'region', Component: RegionField, field: 'region' },
  { name: 'economySectors', Component: EconomySectorsField, field: 'economySector1' },
  { name: 'certificationDocuments', Component: CertificationDocumentsField, field: 'certificationDocuments' },
  { name: 'security', Component: SecurityField },
  { name: 'privacy', Component: PrivacyField, field: 'privacy' },
]

const list = (rows: readonly FieldRow[], names: string): readonly Entry[] => {
  const own = [...rows, ...COMMON_ROWS].map((row): Entry => ({ name: row.name, size: row.size, row }))
  const entries = new Map([...SPECIAL, ...own].map(entry => [entry.name, entry]))
  return names
    .trim()
    .split(/\s+/)
    .map(name => entries.get(name)!)
}

const PERSON = `
  firstName lastName userName password salutation title dateOfBirth sex privateEmail mobilePhone streetNumber
  additionalAddress postalCode city country region spokenLanguages homePage characteristics security privacy`

const COMPANY = `
  admins corporateName additionalCorporateInfo corporateUserName password corporateEmail publicEmail mobilePhone phone
  economySectors commercialRegisterCourt companyRegistrationNumber certificationDocuments streetNumber additionalAddress
  postalCode city country region spokenLanguages homePage characteristics keywords security privacy imprintInfo`

/** What each type of account is asked for, in this order. */
export const FIELD_LISTS: Readonly<Partial<Record<AccountType, readonly Entry[]>>> = {
  [AccountType.Private]: list(PERSON_ROWS, PERSON),
  [AccountType.Company]: list(COMPANY_ROWS, COMPANY),
}
