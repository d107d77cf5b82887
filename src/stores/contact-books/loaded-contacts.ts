import { createAtom } from 'mobx'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import type { ContactsStore, SearchContact } from '../contacts/contacts-store'
import { ChangingContacts } from './changing-contacts'

/** There may be thousands, each with a profile and a picture to fetch. */
const SIDE_BY_SIDE = 8

type Source = Pick<ContactsStore, 'getStoredSearchContacts' | 'getLocalSearchContact' | 'getUnreadCounts'>

/** A list of contacts with all that is shown of them. A reading that comes late never replaces a newer one. */
export class LoadedContacts {
  private readonly atom = createAtom('LoadedContacts')
  private readonly shown = new ChangingContacts()
  private count = 0
  /** By contact: the number of the newest reading that runs, and of the one that is shown or ended by a removal. */
  private readonly running = new Map<string, number>()
  private readonly settled = new Map<string, number>()

  constructor(private readonly source: Source) {}

  get contacts(): ReadonlyMap<string, SearchContact> {
    this.atom.reportObserved()
    return this.shown
  }

  /** Whether a contact is shown, or about to be. */
  has = (id: string) => this.shown.has(id) || this.running.has(id)

  async load(ids: Iterable<string>): Promise<void> {
    const reading = ++this.count
    const wanted = [...new Set(ids)]
    for (const id of wanted) this.running.set(id, reading)
    try {
      const stored = await this.source.getStoredSearchContacts(wanted)
      this.show(reading, [...stored])
      // Nobody waits for those who have to be fetched first.
      const others = wanted.filter(id => !stored.has(id))
      const read = async (id: string): Promise<[string, SearchContact][]> => {
        try {
          return [[id, await this.source.getLocalSearchContact(id)]]
        } catch (error) {
          console.error('A contact can’t be shown:', error) // all others can
          return []
        }
      }
      this.show(reading, (await Promise.all(workSideBySide(others, SIDE_BY_SIDE, read))).flat())
    } finally {
      for (const id of wanted) if (this.running.get(id) === reading) this.running.delete(id)
    }
  }

  /** Reads only how much is unread, of some or of all. */
  async countUnread(ids: readonly string[] | 'all'): Promise<void> {
    const asked = ids === 'all' ? undefined : ids.filter(this.has)
    if (!(asked?.length ?? this.shown.size + this.running.size)) return
    const reading = ++this.count
    const counts = await this.source.getUnreadCounts(asked)
    const changed = (asked ?? [...this.shown.keys()]).flatMap((id): [string, SearchContact][] => {
      const contact = this.shown.get(id)
      const unreadCount = counts.get(id) ?? 0
      if (!contact || contact.statuses?.unreadCount === unreadCount) return []
      return [[id, { ...contact, statuses: { ...contact.statuses, unreadCount } }]]
    })
    this.show(reading, changed)
    // What is still on its way may have been read before.
    const late = (asked ?? [...this.running.keys()]).filter(id => (this.running.get(id) ?? reading) < reading)
    if (late.length) await this.load(late)
  }

  private show(reading: number, loaded: (readonly [string, SearchContact])[]) {
    const current = loaded.filter(([id]) => reading > (this.settled.get(id) ?? 0))
    for (const [id, contact] of current) {
      this.settled.set(id, reading)
      this.shown.set(id, contact)
    }
    if (current.length) this.atom.reportChanged()
  }

  remove(ids: readonly string[]) {
    for (const id of ids) {
      this.running.delete(id)
      this.settled.set(id, this.count)
    }
    if (ids.filter(id => this.shown.delete(id)).length) this.atom.reportChanged()
  }

  /** Shows exactly these contacts. */
  async reset(ids: readonly string[]): Promise<void> {
    const wanted = new Set(ids)
    this.remove([...this.shown.keys(), ...this.running.keys()].filter(id => !wanted.has(id)))
    await this.load(wanted)
  }
}
