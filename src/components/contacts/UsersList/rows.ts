import type { ShortContact } from 'src/storage/records'

export type Row = { letter: string; contact?: undefined } | { letter?: undefined; contact: ShortContact }

/** Contacts in their order. With `getName`, the initial stands before the first of those who share it. */
export function buildRows(contacts: readonly ShortContact[], getName?: (contact: ShortContact) => string): Row[] {
  if (!getName) return contacts.map(contact => ({ contact }))
  let previous = ''
  return contacts.flatMap((contact): Row[] => {
    const [initial = '*'] = getName(contact).toUpperCase()
    if (initial === previous) return [{ contact }]
    previous = initial
    return [{ letter: initial }, { contact }]
  })
}
