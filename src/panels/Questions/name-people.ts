import { getDetails } from 'src/components/contacts/ContactItem/contact-item'
import type { Translate } from 'src/components/UI/use-translation'
import { formatUserId } from 'src/core/language/formatters'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'

/**
 * The names in full. Who shares a name with somebody else among them is told apart by what lists show below it, or by the
 * Quorl ID.
 */
export function createNamer(people: readonly ShortContact[], t: Translate, lastNameIsFirst: boolean) {
  const getName = (one: ShortContact) => getContactFullName(one, false, lastNameIsFirst)
  const describe = (one: ShortContact) => `${getName(one)} (${getDetails(one, t)})`
  const isShared = (one: ShortContact, look: (one: ShortContact) => string) =>
    people.some(other => other.id !== one.id && look(other) === look(one))
  const name = (one: ShortContact) => {
    if (!isShared(one, getName)) return getName(one)
    const isTold = getDetails(one, t) && !isShared(one, describe)
    return isTold ? describe(one) : `${getName(one)} (${formatUserId(one.id)})`
  }
  return (named: readonly ShortContact[]) => named.map(name).join('; ')
}
