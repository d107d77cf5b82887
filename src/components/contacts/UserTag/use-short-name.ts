/*
 * Gives the short form of a contact's name at first and switches to the full one when the contacts
 * store reports a namesake. A failed lookup is logged and leaves the name as it is.
 */
import { useContext, useEffect, useState } from 'react'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { SessionContext } from '../../contexts'

/** With an initial, as long as that means nobody else whom the user knows. */
export function useShortName(user: ShortContact, lastNameIsFirst = false): string {
  const session = useContext(SessionContext)
  const [short, full] = [true, false].map(isShort => getContactFullName(user, isShort, lastNameIsFirst))
  // Holds the full name that proved to be shared, not a flag: once `full` is another name the two
  // differ, and the short form returns until the new lookup answers.
  const [shared, setShared] = useState<string | null>(null)
  useEffect(() => {
    if (!session || short === full) return
    let isShown = true
    session.contactsStore.hasNamesake(user, lastNameIsFirst).then(
      isShared => isShown && setShared(isShared ? full : null),
      error => console.error('Who bears the same name could not be looked up', error),
    )
    return () => void (isShown = false)
  }, [session, user, lastNameIsFirst, short, full])
  return shared === full ? full : short
}
