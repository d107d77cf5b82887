import { BaseStore } from 'src/core/base-store'
import type { ContactBookData } from 'src/storage/records'
import type { SearchContact } from '../contacts/contacts-store'
import type { SessionStore } from '../session/session-store'

export declare class ContactBookStore extends BaseStore {
  oData: ContactBookData
  oMembers: ReadonlyMap<string, SearchContact>
  oBusy: boolean
  constructor(data: ContactBookData, session: SessionStore)
  initialize(): Promise<void>
  update(icon: number, name: string): Promise<void>
  move(position: number): Promise<void>
  createMember(contactId: string): Promise<void>
  deleteMember(contactId: string): Promise<void>
  updateContacts(ids?: readonly string[]): Promise<void>
}
