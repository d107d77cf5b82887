import type { SearchContact } from '../contacts/contacts-store'

/** Contacts by id. There may be thousands, and a message changes one: whoever follows them asks for the changes. */
export class ChangingContacts extends Map<string, SearchContact> {
  /** Of all that came, changed or went, one after the other. */
  readonly changedIds: string[] = []

  override set(id: string, contact: SearchContact) {
    this.changedIds.push(id)
    return super.set(id, contact)
  }

  override delete(id: string) {
    this.changedIds.push(id)
    return super.delete(id)
  }
}
