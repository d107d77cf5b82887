import type { ShortContact } from 'src/storage/records'
import { getContactAvatar, getContactName } from 'src/stores/contacts/contact-names'
import type { AvatarProps } from '../UI/Avatar/Avatar'
import { hasInitials } from '../UI/Avatar/avatar-person'

/** What an avatar shows of a contact. `ignoreLocal` leaves out the name and the picture that the user gave it. */
export function getContactAvatarProps(contact: Omit<ShortContact, 'statuses'>, ignoreLocal = false): AvatarProps {
  const { accountType, gender } = contact
  const look = { accountType, gender, imageSrc: getContactAvatar(contact, ignoreLocal) }
  if (!hasInitials(accountType)) return look
  const hasLocalName = !ignoreLocal && Boolean(contact.localName)
  return {
    ...look,
    firstName: hasLocalName ? undefined : contact.firstName,
    lastName: getContactName(contact, ignoreLocal),
  }
}
