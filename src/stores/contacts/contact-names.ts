import { crc32 } from 'src/core/bytes/crc32'
import { translate } from 'src/core/language/i18n'
import type { ShortContact } from 'src/storage/records'

type Contact = Partial<ShortContact> | null | undefined

const initialOf = (name: string) => `${Array.from(name)[0]}.`

export const getContactFirstName = (contact?: Contact): string => contact?.firstName || ''

/** The name that this user gave the contact comes first; `ignoreLocal` asks for the contact's own. */
export const getContactName = (contact?: Contact, ignoreLocal = false): string =>
  (!ignoreLocal && contact?.localName) || contact?.name || ''

export function getContactAvatar(contact?: Contact, ignoreLocal = false): string {
  if (!ignoreLocal && contact?.localAvatar) return contact.localAvatar
  const avatar = contact?.avatar || ''
  // A new picture lies at the same address as the old one.
  return avatar.startsWith('file:') ? `${avatar}?t=${contact?.updatedAt || '0'}` : avatar
}

/** `short` leaves only the initial of the name that comes second. */
export function getContactFullName(
  contact: Pick<ShortContact, 'id'> & Partial<ShortContact>,
  short = false,
  lastNameIsFirst = false,
  ignoreLocal = false,
): string {
  if (!ignoreLocal && contact.localName) return contact.localName
  const { firstName = '', name = '' } = contact
  if (!firstName && !name) return `${translate('content.descriptions.incognito')}-${crc32(contact.id)}`
  const [first, second] = lastNameIsFirst ? [name, firstName] : [firstName, name]
  const rest = short && first && second ? initialOf(second) : second
  return [first, rest].filter(Boolean).join(lastNameIsFirst ? ', ' : ' ')
}
