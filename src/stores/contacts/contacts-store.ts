import type { RestData } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base-store'
import type { RemoteGuest, RemoteUser } from 'src/core/remote-records'
import type { ContactStatuses, FullContact, ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'

/** A stored contact with its parents and, unless it is a parent itself, its statuses. */
export type SearchContact = Omit<FullContact, 'parentCompany' | 'parentDepartment'> & {
  parentCompany?: SearchContact
  parentDepartment?: SearchContact
}

export type StatusName = keyof ContactStatuses

export declare class ContactsStore extends BaseStore {
  readonly shortCache: Map<string, ShortContact>
  oBlocks: ReadonlySet<string>
  constructor(root: RootStore, session: SessionStore)
  getRemoteContact(id: string | RemoteUser, child?: boolean): Promise<FullContact>
  getShortContact(id: string, statusesOptions?: readonly StatusName[]): Promise<ShortContact>
  getLocalSearchContact(id: string, child?: boolean): Promise<SearchContact>
  isRemoteContactExist(id: string): Promise<boolean | null>
  saveContact(id: string, refresh?: boolean): Promise<void>
  isUnknownContact(id: string): Promise<boolean>
  updateContactLocalData(id: string, localName: string, localAvatar: string): Promise<void>
  updateContactEmail(id: string, email: string): Promise<void>
  toggleContactBlockStatus(id: string): Promise<void>
  getRemoteDeletedContactsIds(ids: readonly string[]): Promise<string[]>
  getContactChatStatuses(id: string, statusesOptions?: readonly StatusName[]): Promise<ContactStatuses>
  initBlocks(): Promise<void>
  setBlocks(value: ReadonlySet<string>): void

  static isGuestId(id: string): boolean
  static isUserId(id: string): boolean
  static validateUserId(id: string): boolean
  static fetchUser(id: string, restData: RestData): Promise<RemoteUser | false | null>
  static fetchGuest(id: string, restData: RestData): Promise<RemoteGuest | false | null>
  static getContactFromRemoteUser(id: string, user: RemoteUser | false | null): FullContact
  static getContactFirstName(contact?: Partial<ShortContact> | null): string
  static getContactName(contact?: Partial<ShortContact> | null, ignoreLocal?: boolean): string
  static getContactAvatar(contact?: Partial<ShortContact> | null, ignoreLocal?: boolean): string
  static getContactFullName(
    contact: Pick<ShortContact, 'id'> & Partial<ShortContact>,
    short?: boolean,
    lastNameIsFirst?: boolean,
    ignoreLocal?: boolean,
  ): string
  static getBase64FromRemoteAvatar(url: string, id: string, token?: string | null): Promise<string | undefined>
}
