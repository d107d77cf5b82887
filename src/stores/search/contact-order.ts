import type { SearchContact } from '../contacts/contacts-store'

type Contacts = ReadonlyMap<string, SearchContact>
type Compare = (a: SearchContact, b: SearchContact) => number

const NOBODY: Contacts = new Map()

/** Behind all that go before it or with it. */
function findPlace(order: readonly SearchContact[], contact: SearchContact, compare: Compare, start: number): number {
  let [from, to] = [start, order.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (compare(order[middle], contact) > 0) to = middle
    else from = middle + 1
  }
  return from
}

/** Contacts in their order. There may be thousands, and a message changes one: only that one looks for a place. */
export class ContactOrder {
  private contacts = NOBODY
  private order: readonly SearchContact[] = []
  private compare?: Compare

  /** `prepare` gets each contact that is new or has changed. */
  sort(contacts: Contacts, compare: Compare, prepare: (contact: SearchContact) => void): readonly SearchContact[] {
    if (compare !== this.compare) {
      this.compare = compare
      this.contacts = NOBODY
      this.order = []
    }
    if (contacts === this.contacts) return this.order
    const changed: SearchContact[] = []
    for (const [id, contact] of contacts) if (this.contacts.get(id) !== contact) changed.push(contact)
    changed.forEach(prepare)
    const kept = this.order.filter(contact => contacts.get(contact.id) === contact)
    const parts: (readonly SearchContact[])[] = []
    let start = 0
    for (const contact of changed.sort(compare)) {
      const end = findPlace(kept, contact, compare, start)
      if (end > start) parts.push(kept.slice(start, end))
      parts.push([contact])
      start = end
    }
    this.contacts = contacts
    this.order = kept.length ? [...parts, kept.slice(start)].flat() : changed
    return this.order
  }
}
