import { ACCOUNT_FIELD_NAMES, ACCOUNT_FIELDS, UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'

type NameMap = Readonly<Record<string, string>>

/** Belong to every account, though no form asks for them. */
const GIVEN = {
  accountType: 'account_type',
  locale: 'locale',
  termId: 'term_id',
  inviterId: 'inviter_id',
  privacyPolicyId: 'privacy_policy_id',
  formConfigurationId: 'form_configuration_id',
}

const getNames = (type: AccountType): NameMap => {
  const fields = ACCOUNT_FIELD_NAMES.filter(name => type in ACCOUNT_FIELDS[name].labels)
  return { ...GIVEN, ...Object.fromEntries(fields.map(name => [name, ACCOUNT_FIELDS[name].server])) }
}

/** For each account type: the form's name of a field and the server's. A field that isn't named has one for both. */
export const USER_FIELD_NAME_MAPS: Readonly<Partial<Record<AccountType, NameMap>>> = {
  [AccountType.Private]: getNames(AccountType.Private),
  [AccountType.BusinessUser]: {
    ...getNames(AccountType.BusinessUser),
    [UseCompanyInfoSlug.Address]: UseCompanyInfoSlug.Address,
    [UseCompanyInfoSlug.AdditionalInfo]: UseCompanyInfoSlug.AdditionalInfo,
  },
  [AccountType.Company]: getNames(AccountType.Company),
  [AccountType.Department]: getNames(AccountType.Department),
}

/** Accounts of people are sent with their own fields only. */
export function filterFields<T>(type: AccountType, fields: Record<string, T>): Record<string, T> {
  if (type !== AccountType.Private && type !== AccountType.BusinessUser) return fields
  const known = new Set(Object.values(USER_FIELD_NAME_MAPS[type]!))
  return Object.fromEntries(Object.entries(fields).filter(([name]) => known.has(name)))
}
