/*
 * Chooses the glyph for an account type, with separate ones for women where the table has them.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { Gender } from 'src/core/records/record-enums'
import type { IconName } from '../Icon/Icon'

const ICONS: Record<AccountType, IconName> = {
  [AccountType.Private]: 'privateUser',
  [AccountType.BusinessUser]: 'businessUser',
  [AccountType.Guest]: 'guest',
  [AccountType.Company]: 'organization',
  [AccountType.Department]: 'division',
  [AccountType.Channel]: 'channels',
  [AccountType.Group]: 'connections',
  [AccountType.Email]: 'at',
  [AccountType.Unknown]: 'incognito',
}
const WOMEN: Partial<Record<AccountType, IconName>> = {
  [AccountType.Private]: 'contactAccountWoman',
  [AccountType.BusinessUser]: 'businessWoman',
}

export function getAccountTypeIcon(type?: AccountType | null, gender?: Gender | null): IconName {
  // A missing type counts as Private.
  const known = type ?? AccountType.Private
  // A woman with a Guest account has no entry in WOMEN and gets the common guest glyph.
  return (gender === Gender.Female && WOMEN[known]) || ICONS[known]
}
