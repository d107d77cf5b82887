import { AccountType } from 'src/core/account-types'
import { Environment } from 'src/core/environment'
import type { TextKey } from 'src/core/i18n'

/** Who sees a profile. */
export enum ProfilePrivacy {
  Public = 'accessible',
  Private = 'hidden',
  CompanyMembers = 'company_members',
  DepartmentMembers = 'department_members',
}

type PrivacyOption = { value: ProfilePrivacy; label: TextKey }
type AccountOption = {
  value: AccountType
  label: TextKey
  /** What the account is for. */
  purpose: TextKey
  privacy: readonly PrivacyOption[]
}

const everybody: PrivacyOption = { value: ProfilePrivacy.Public, label: 'modal.public' }
const nobody: PrivacyOption = { value: ProfilePrivacy.Private, label: 'modal.hidden' }
const company: PrivacyOption = { value: ProfilePrivacy.CompanyMembers, label: 'modal.for_all_compamy_users' }

/** Accounts that people can register by themselves, in the order in which they are offered. */
export const ACCOUNT_TYPE_OPTIONS: readonly AccountOption[] = [
  {
    value: AccountType.Private,
    label: 'forms.options.account_type_private',
    purpose: 'headers.dialogs.private_modal',
    privacy: [everybody, nobody],
  },
  {
    value: AccountType.Company,
    label: 'forms.options.account_type_company',
    purpose: 'headers.dialogs.company_modal',
    privacy: [everybody, company],
  },
]

export const findAccountOption = (type: AccountType | null) => ACCOUNT_TYPE_OPTIONS.find(({ value }) => value === type)

/** `isInvited`: a link has named the person, so that it can't be a company. */
export const getAccountTypeOptions = (isInvited: boolean) =>
  ACCOUNT_TYPE_OPTIONS.filter(({ value }) => value === AccountType.Private || !(isInvited || Environment.isIosApp))
