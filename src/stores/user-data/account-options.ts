/*
 * Keeps one table of the account kinds open to registration, each with its text keys and the
 * privacy choices it allows, and answers two questions from it. A lookup finds the entry for a
 * given type; a filter narrows the table to what can be offered on this platform or to an invited
 * person. Nothing here changes the table, which callers may receive as it is.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { Environment } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'

/** Who sees a profile. */
export enum ProfilePrivacy {
  /**
   * The privacy text of an account's record is cast to this enum without a check, so these strings
   * have to stay equal to what the server sends.
   */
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
  /** It belongs to a company. */
  isChild?: boolean
  privacy: readonly PrivacyOption[]
}

const everybody: PrivacyOption = { value: ProfilePrivacy.Public, label: 'modal.public' }
const nobody: PrivacyOption = { value: ProfilePrivacy.Private, label: 'modal.hidden' }
const department: PrivacyOption = {
  value: ProfilePrivacy.DepartmentMembers,
  label: 'modal.only_for_users_in_my_department',
}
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
  {
    value: AccountType.Department,
    label: 'forms.options.account_type_department',
    purpose: 'headers.dialogs.department_modal',
    isChild: true,
    privacy: [everybody, company, department],
  },
  {
    value: AccountType.BusinessUser,
    label: 'forms.options.account_type_business',
    purpose: 'headers.dialogs.business_modal',
    isChild: true,
    privacy: [everybody, nobody, company, department],
  },
]

/**
 * Undefined for null as well as for a type that the table doesn't list.
 */
export const findAccountOption = (type: AccountType | null) => ACCOUNT_TYPE_OPTIONS.find(({ value }) => value === type)

const { Private, BusinessUser } = AccountType

/** `isInvited`: a link has named the person, so that it can't be a company. */
export function getAccountTypeOptions(isInvited: boolean): readonly AccountOption[] {
  // Comes before the question of an invitation, so in the iOS app an invited person too is offered
  // the private account alone.
  if (Environment.isIosApp) return ACCOUNT_TYPE_OPTIONS.filter(({ value }) => value === Private)
  if (!isInvited) return ACCOUNT_TYPE_OPTIONS
  const people = ACCOUNT_TYPE_OPTIONS.filter(({ value }) => value === Private || value === BusinessUser)
  // Copies, because the entries belong to the shared table: clearing `isChild` in place would also
  // change what everybody else is offered afterwards.
  return people.map(option => ({ ...option, isChild: undefined }))
}
