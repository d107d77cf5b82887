/*
 * Keeps the data and the members of one book in step with the database. A new icon, name or
 * position is shown at once and taken back if storing fails, while a member is shown only after it
 * is stored. Adding and removing share the busy flag, so one of them runs at a time. Once
 * destroyed, a store begins no further change.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { validateUserId } from 'src/core/accounts/user-id'
import type { ContactBookData } from 'src/storage/records'
import type { SearchContact } from '../contacts/contacts-store'
import type { SessionStore } from '../session/session-store'
import { LoadedContacts } from './loaded-contacts'

/** One contact book and its members. A book that was deleted or replaced meanwhile writes nothing any more. */
export class ContactBookStore extends BaseStore {
  @observableRef accessor oData: ContactBookData
  /** A member is being added or removed. */
  @observable accessor oBusy = false
  readonly members: LoadedContacts

  constructor(
    data: ContactBookData,
    readonly _session: SessionStore,
  ) {
    super(`ContactBook-${data.id}`)
    this.oData = data
    this.members = new LoadedContacts(_session.contactsStore)
    // Nobody can await a constructor, so a failed first reading ends here instead of as an
    // unhandled rejection.
    this.initialize().catch(() => undefined)
  }

  get oMembers(): ReadonlyMap<string, SearchContact> {
    return this.members.contacts
  }

  private get table() {
    return this._session.db.ContactBookMember
  }

  @bind @log() async initialize(): Promise<void> {
    await this.members.reset(await this.table.read.byContactBookId(this.oData.id))
  }

  @bind @log('icon', 'name') update(icon: number, name: string): Promise<void> {
    return this.change({ icon, name })
  }

  @bind @log('position') move(position: number): Promise<void> {
    return this.change({ position })
  }

  private async change(changes: Partial<ContactBookData>) {
    if (this.destroyed) return
    const [before, after] = [this.oData, { ...this.oData, ...changes }]
    this.setData(after)
    try {
      await this._session.db.ContactBook.update(after)
    } catch (error) {
      // If a move follows a rename that then fails, oData is already the object of the move and
      // stays.
      if (this.oData === after) this.setData(before)
      throw error
    }
  }

  @bind @log('contactId') createMember(contactId: string): Promise<void> {
    return this.whileBusy(async () => {
      if (!validateUserId(contactId)) return
      await this._session.contactsStore.saveContact(contactId)
      // The book may have been replaced during the saving, even by one with the same id, which
      // would then get this member.
      if (this.destroyed) return
      await this.table.create(this.oData.id, contactId)
      await this.members.load([contactId])
    })
  }

  @bind @log('contactId') deleteMember(contactId: string): Promise<void> {
    return this.whileBusy(async () => {
      await this.table.delete.single(this.oData.id, contactId)
      this.members.remove([contactId])
    })
  }

  private async whileBusy(work: () => Promise<void>) {
    // A call during another one is dropped without an error, not queued. Whoever must not lose it
    // waits for oBusy first, as addMember of the manager does.
    if (this.oBusy || this.destroyed) return
    this.setBusy(true)
    try {
      await work()
    } finally {
      this.setBusy(false)
    }
  }

  @bind @log('ids') async updateContacts(ids: readonly string[]): Promise<void> {
    const changed = ids.filter(this.members.has)
    if (changed.length) await this.members.load(changed)
  }

  @actionBound @log('value') setData(value: ContactBookData) {
    this.oData = value
  }
  @actionBound @log('value') setBusy(value: boolean) {
    this.oBusy = value
  }
}
