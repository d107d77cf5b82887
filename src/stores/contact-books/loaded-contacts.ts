import { action, observableRef } from 'mobx'
import { workSideBySide } from 'src/core/side-by-side'
import type { ContactsStore, SearchContact } from '../contacts/contacts-store'

/** There may be thousands, each with a profile and a picture to fetch. */
const SIDE_BY_SIDE = 8

/** A list of contacts with all that is shown of them. A reading that comes late never replaces a newer one. */
export class LoadedContacts {
  @observableRef accessor contacts: ReadonlyMap<string, SearchContact> = new Map()
  private count = 0
  /** By contact: the number of the newest reading that runs, and of the one that is shown or ended by a removal. */
  private readonly running = new Map<string, number>()
  private readonly settled = new Map<string, number>()

  constructor(private readonly source: Pick<ContactsStore, 'getStoredSearchContacts' | 'getLocalSearchContact'>) {}

  /** Whether a contact is shown, or about to be. */
  has = (id: string) => this.contacts.has(id) || this.running.has(id)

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

  private show(reading: number, loaded: (readonly [string, SearchContact])[]) {
    const current = loaded.filter(([id]) => reading > (this.settled.get(id) ?? 0))
    for (const [id] of current) this.settled.set(id, reading)
    if (current.length) this.change(contacts => current.forEach(([id, contact]) => contacts.set(id, contact)))
  }

  remove(ids: readonly string[]) {
    for (const id of ids) {
      this.running.delete(id)
      this.settled.set(id, this.count)
    }
    if (ids.some(id => this.contacts.has(id))) this.change(contacts => ids.forEach(id => contacts.delete(id)))
  }

  /** Shows exactly these contacts. */
  async reset(ids: readonly string[]): Promise<void> {
    const wanted = new Set(ids)
    this.remove([...this.contacts.keys(), ...this.running.keys()].filter(id => !wanted.has(id)))
    await this.load(wanted)
  }

  @action private change(work: (contacts: Map<string, SearchContact>) => void) {
    const contacts = new Map(this.contacts)
    work(contacts)
    this.contacts = contacts
  }
}
