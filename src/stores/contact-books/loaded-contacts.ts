import { action, observableRef } from 'mobx'
import type { SearchContact } from '../contacts/contacts-store'

/** A list of contacts with all that is shown of them. Of several readings of one contact only the newest counts. */
export class LoadedContacts {
  @observableRef accessor contacts: ReadonlyMap<string, SearchContact> = new Map()
  private readonly readings = new Map<string, symbol>()

  constructor(private readonly read: (id: string) => Promise<SearchContact>) {}

  /** Whether a contact is shown, or about to be. */
  has = (id: string) => this.contacts.has(id) || this.readings.has(id)

  async load(ids: Iterable<string>): Promise<void> {
    const reading = Symbol()
    const isCurrent = (id: string) => this.readings.get(id) === reading
    const wanted = [...new Set(ids)]
    for (const id of wanted) this.readings.set(id, reading)
    try {
      const loaded = await Promise.all(wanted.map(async id => [id, await this.read(id)] as const))
      const current = loaded.filter(([id]) => isCurrent(id))
      if (current.length) this.set(new Map([...this.contacts, ...current]))
    } finally {
      for (const id of wanted.filter(isCurrent)) this.readings.delete(id)
    }
  }

  remove(ids: readonly string[]) {
    for (const id of ids) this.readings.delete(id)
    if (ids.some(id => this.contacts.has(id))) this.set(new Map([...this.contacts].filter(([id]) => !ids.includes(id))))
  }

  /** Shows exactly these contacts. */
  async reset(ids: readonly string[]): Promise<void> {
    const wanted = new Set(ids)
    this.remove([...this.contacts.keys(), ...this.readings.keys()].filter(id => !wanted.has(id)))
    await this.load(wanted)
  }

  @action private set(contacts: ReadonlyMap<string, SearchContact>) {
    this.contacts = contacts
  }
}
