import { AccountType } from 'src/core/accounts/account-types'
import type { AvatarProps } from './Avatar'

/** A user or contact, as the records name things. */
export type AvatarPerson = Pick<AvatarProps, 'firstName' | 'accountType' | 'gender'> & {
  name?: string | null
  avatar?: string | null
}

const PEOPLE = [AccountType.Private, AccountType.BusinessUser, AccountType.Unknown]
/** Only people have initials; a company, a department or a guest is told by its glyph. */
export const hasInitials = (accountType?: AccountType | null) => !accountType || PEOPLE.includes(accountType)

/** What an avatar shows of a person. */
export const getAvatarPerson = (person?: AvatarPerson | null): AvatarProps => ({
  ...(hasInitials(person?.accountType) && { firstName: person?.firstName, lastName: person?.name }),
  imageSrc: person?.avatar,
  accountType: person?.accountType,
  gender: person?.gender,
})
