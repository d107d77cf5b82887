/** The values are the server's names. */
export enum AccountType {
  Private = 'private_user',
  Guest = 'guest_account',
  /** An employee of a company. */
  BusinessUser = 'business_user',
  Company = 'company',
  Department = 'department',
  Group = 'group',
  Channel = 'channel',
  /** Known only by an e-mail address. */
  Email = 'email',
  /** The server gave no data: removed or not reachable. */
  Unknown = 'unknown',
}

export const ACCOUNT_TYPE_LABELS: Readonly<Partial<Record<AccountType, string>>> = {
  [AccountType.Private]: 'forms.options.account_type_private',
  [AccountType.Company]: 'forms.options.account_type_company',
  [AccountType.Department]: 'forms.options.account_type_department',
  [AccountType.BusinessUser]: 'forms.options.account_type_business',
}

export const DEFAULT_PHONE_COUNTRY = 'de'
/** Digits of a code sent by e-mail for a verification. */
export const VERIFICATION_CODE_LENGTH = 6
/** Digits of the code that confirms a registration or a changed profile field. */
export const CONFIRMATION_CODE_LENGTH = 6
