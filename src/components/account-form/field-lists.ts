import type { ComponentType } from 'react'
import { ACCOUNT_FIELD_NAMES, ACCOUNT_FIELDS, type AccountField } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { AssignmentField } from './AssignmentField'
import { AdminsField, CertificationDocumentsField, EconomySectorsField } from './company-fields'
import { createRow, type FieldRow } from './field-rows'
import { CountryField, DateOfBirthField, PrivacyField, RegionField, SecurityField } from './special-fields'
import { CompanyAddressSwitch, CompanyInfoSwitch } from './TakeOverSwitch'

/** A part of the form. */
export type Entry = {
  /** That of its field, if it has one. */
  name: string
  size?: FieldRow['size']
  /** In view or behind the fold; without a place, the server's configuration says whether the field has to be filled. */
  place?: 'view' | 'fold'
  /** Other fields that it shows. */
  further?: readonly AccountField[]
} & ({ row: FieldRow } | { Component: ComponentType })

type Part = Omit<Entry, 'name'> & { Component: ComponentType }

/** Fields that are more than a value, or belong to the part of another one. */
const PARTS: { readonly [name in AccountField]?: Part | 'elsewhere' } = {
  avatar: 'elsewhere',
  company: { Component: AssignmentField, place: 'view' },
  department: 'elsewhere',
  admins: { Component: AdminsField, place: 'view' },
  dateOfBirth: { Component: DateOfBirthField, size: 'half' },
  economySector1: { Component: EconomySectorsField, further: ['economySector2', 'economySector3'] },
  economySector2: 'elsewhere',
  economySector3: 'elsewhere',
  certificationDocuments: { Component: CertificationDocumentsField },
  country: { Component: CountryField },
  region: { Component: RegionField },
  privacy: { Component: PrivacyField },
}

/** What stands before a field. */
const SWITCHES: { readonly [name in AccountField]?: Entry } = {
  streetNumber: { name: 'companyAddress', Component: CompanyAddressSwitch, place: 'fold' },
  spokenLanguages: { name: 'companyInfo', Component: CompanyInfoSwitch, place: 'fold' },
}
const SECURITY: Entry = { name: 'security', Component: SecurityField, place: 'view' }

function createList(type: AccountType): readonly Entry[] {
  const isMember = type === AccountType.BusinessUser || type === AccountType.Department
  return ACCOUNT_FIELD_NAMES.flatMap((name): Entry[] => {
    const part = PARTS[name]
    const { labels, shared } = ACCOUNT_FIELDS[name]
    if (!(type in labels) || part === 'elsewhere') return []
    const row = createRow(name, type)
    const entry = { name, ...(part ?? { row, size: row.size }) }
    if (name === 'privacy') return [SECURITY, entry]
    // The company has said it already.
    if (isMember && shared) return [...(SWITCHES[name] ? [SWITCHES[name]] : []), { ...entry, place: 'fold' }]
    return [entry]
  })
}

/** What each type of account is asked for, in this order. */
export const FIELD_LISTS: Readonly<Partial<Record<AccountType, readonly Entry[]>>> = {
  [AccountType.Private]: createList(AccountType.Private),
  [AccountType.Company]: createList(AccountType.Company),
  [AccountType.BusinessUser]: createList(AccountType.BusinessUser),
  [AccountType.Department]: createList(AccountType.Department),
}
