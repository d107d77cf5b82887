import { ChangingContacts } from '../contact-books/changing-contacts'
import type { SearchContact } from '../contacts/contacts-store'

type Contacts = ReadonlyMap<string, SearchContact>
type Compare = (a: SearchContact, b: SearchContact) => number

/** So many places are quicker looked for one by one than all together. */
const FEW = 100

/** Behind all that go before it or with it. */
function findPlace(order: readonly SearchContact[], contact: SearchContact, compare: Compare): number {
  let [from, to] = [0, order.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (compare(order[middle], contact) > 0) to = middle
    else from = middle + 1
  }
  return from
}

/** Contacts in their order. There may be thousands, and a message changes one: only that one looks for a place. */
export class ContactOrder {
  private contacts?: Contacts
  private compare?: Compare
  /** How many of their changes are in the order. */
  private seen = 0
  private order: readonly SearchContact[] = []
  private readonly ordered = new Map<string, SearchContact>()
  /** Of all in the order. */
  unreadCount = 0

  /** `prepare` gets each contact that is new or has changed. */
  sort(contacts: Contacts, compare: Compare, prepare: (contact: SearchContact) => void): readonly SearchContact[] {
    const changedIds = contacts instanceof ChangingContacts ? contacts.changedIds : []
    const isKnown = contacts === this.contacts && compare === this.compare
    if (!isKnown) {
      Object.assign(this, { contacts, compare, order: [], unreadCount: 0 })
      this.ordered.clear()
    }
    const ids = new Set(isKnown ? changedIds.slice(this.seen) : contacts.keys())
    this.seen = changedIds.length
    const gone = new Set<SearchContact>()
    const added: SearchContact[] = []
    for (const id of ids) {
      const [before, now] = [this.ordered.get(id), contacts.get(id)]
      if (before === now) continue
      this.unreadCount += (now?.statuses?.unreadCount ?? 0) - (before?.statuses?.unreadCount ?? 0)
      if (before) gone.add(before)
      if (now) added.push(now)
      if (now) this.ordered.set(id, now)
      else this.ordered.delete(id)
    }
    if (!gone.size && !added.length) return this.order
    added.forEach(prepare)
    if (ids.size > FEW) {
      this.order = [...this.order.filter(contact => !gone.has(contact)), ...added].sort(compare)
      return this.order
    }
    const order = this.order.slice()
    for (const contact of gone) order.splice(order.indexOf(contact), 1)
    for (const contact of added) order.splice(findPlace(order, contact, compare), 0, contact)
    this.order = order
    return order
  }
}
