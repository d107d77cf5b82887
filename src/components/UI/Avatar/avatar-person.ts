import type { AvatarProps } from './Avatar'

/** A user or contact, as the records name things. */
export type AvatarPerson = Pick<AvatarProps, 'firstName' | 'accountType' | 'gender'> & {
  name?: string | null
  avatar?: string | null
}

/** What an avatar shows of a person. */
export const getAvatarPerson = (person?: AvatarPerson | null): AvatarProps => ({
  firstName: person?.firstName,
  lastName: person?.name,
  imageSrc: person?.avatar,
  accountType: person?.accountType,
  gender: person?.gender,
})
