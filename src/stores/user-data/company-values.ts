/*
 * Reads from a company's record the values that an account can take over, in the shape its form
 * uses. Both exports find an attribute in the same way, so a field's privacy and its value come
 * from the same place.
 */
import { COMPANY_FIELDS, type UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import type { AccountType } from 'src/core/accounts/account-types'
import type { RemoteUser } from 'src/core/records/remote-records'
import { readKeywords, readLanguages, readText } from './account-values'
import { USER_FIELD_NAME_MAPS } from './field-names'
import type { UserField, UserFormValues } from './form-values'

type Attribute = { value?: unknown; private?: boolean } | undefined

const findAttribute = (company: RemoteUser | null, type: AccountType | null, field: UserField) => {
  // Without a type, or without an entry in its map, the field's own name is the attribute's name.
  const name = (type && USER_FIELD_NAME_MAPS[type]?.[field]) || field
  return (company?.attributes as Record<string, Attribute> | undefined)?.[name]
}

/** The company shows this value to nobody outside. */
export const isHiddenByCompany = (company: RemoteUser | null, type: AccountType | null, field: UserField) =>
  findAttribute(company, type, field)?.private === true

/** The company's values; what it hides is empty, unless `showsHidden`. */
export function readCompanyValues(
  slug: UseCompanyInfoSlug,
  company: RemoteUser,
  type: AccountType,
  showsHidden: boolean,
): Partial<UserFormValues> {
  const read = (field: UserField) => {
    const attribute = findAttribute(company, type, field)
    // A hidden value is treated like a missing one, so the readers below turn it into an empty
    // text or an empty list.
    const shown = attribute?.private && !showsHidden ? undefined : attribute
    if (field === 'spokenLanguages') return readLanguages(shown)
    return field === 'keywords' ? readKeywords(shown) : readText(shown)
  }
  return Object.fromEntries(COMPANY_FIELDS[slug].map(field => [field, read(field)]))
}
