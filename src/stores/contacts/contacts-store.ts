import { fetchRemotePicture } from 'src/api/remote-picture'
import { RestApi } from 'src/api/rest-api'
import type { ApiResult, RestData } from 'src/api/rest-core'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { AccountType } from 'src/core/accounts/account-types'
import { ComposedStore } from 'src/core/base/composed-store'
import { bind, log } from 'src/core/base/decorators'
import type { RemoteGuest, RemoteUser } from 'src/core/records/remote-records'
import { isGuestId, isUserId, validateUserId } from 'src/core/accounts/user-id'
import { Adapters } from 'src/storage/adapters'
import type { ContactStatuses, FullContact, ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { BlockedContacts } from './blocked-contacts'
import { getContactAvatar, getContactFirstName, getContactFullName, getContactName } from './contact-names'
import { DELETED_ACCOUNT_CODE, findDeletedAccounts } from '../session/deleted-accounts'

const CONTACT_REFRESH_PERIOD = 24 * 3_600_000
/** For a contact whose profile could not be had yet: nobody should stay nameless for a day. */
const UNKNOWN_REFRESH_PERIOD = 10 * 60_000
const SEARCH_STATUSES = ['unreadCount', 'comRequest', 'blocked', 'lastEvent', 'updatedAt'] as const

/** A stored contact with its parents and, unless it is a parent itself, its statuses. */
export type SearchContact = Omit<FullContact, 'parentCompany' | 'parentDepartment'> & {
  parentCompany?: SearchContact
  parentDepartment?: SearchContact
}

type StatusName = keyof ContactStatuses

/** A profile, false for a deleted account, null for no answer. One that belongs to somebody else is none. */
function readProfile<T extends { id: string }>(id: string, { success, code, data }: ApiResult<T>): T | false | null {
  if (success) return (data as T).id === id ? (data as T) : null
  return code === DELETED_ACCOUNT_CODE ? false : null
}

const getPlaceholder = (id: string, deleted = false): FullContact => ({
  id,
  updatedAt: Date.now(),
  accountType: AccountType.Unknown,
  deleted,
})

const isMissing = ({ accountType, deleted }: ShortContact) => accountType === AccountType.Unknown && !deleted

const isOutdated = (contact: ShortContact) =>
  Date.now() > (contact.updatedAt ?? 0) + (isMissing(contact) ? UNKNOWN_REFRESH_PERIOD : CONTACT_REFRESH_PERIOD)

/** Two clinics may have a department, or a doctor, of the same name. */
const nameCompany = (parentCompany?: SearchContact) =>
  parentCompany && { parentCompany, companyName: parentCompany.name }

/** Who the other accounts are: from memory, else from the database, else from the back end. */
export class ContactsStore extends ComposedStore<{ root: RootStore; session: SessionStore }> {
  readonly _root = this.given.root
  readonly _session = this.given.session
  readonly shortCache = new Map<string, ShortContact>()
  private readonly running = new Map<string, Promise<FullContact>>()

  private readonly blocked = new BlockedContacts(this._session, ids => this.notifyBooks(ids))
  readonly initBlocks = this.blocked.initBlocks
  readonly toggleContactBlockStatus = this.blocked.toggleContactBlockStatus
  readonly repeatWantedBlocks = this.blocked.repeatWantedBlocks
  readonly handleMessageBlocksIn = this.blocked.handleMessageBlocksIn
  readonly handleMessageUpdatedBlocksIn = this.blocked.handleMessageUpdatedBlocksIn
  readonly setBlocks = this.blocked.setBlocks

  constructor(root: RootStore, session: SessionStore) {
    super('Contacts', { root, session })
    this.setupSocketMessages(
      root.socketApi,
      session.userId,
      { type: CommonSocketMessage.BlocksIn, callback: this.handleMessageBlocksIn },
      { type: CommonSocketMessage.UpdatedBlocksIn, callback: this.handleMessageUpdatedBlocksIn },
    )
  }

  get oBlocks() {
    return this.blocked.oBlocks
  }

  private get table() {
    return this._session.db.Contact
  }

  private notifyBooks(update: string[]) {
    this._session.contactBooksManagerStore?.handleUpdatedContacts({ update }).catch(() => undefined)
  }

  /**
   * Fetches and stores a contact; a given profile brings its picture along, and is of use also where the disk refuses it: nobody
   * could sign in else. A `child` is fetched for its member.
   */
  @bind @log('id', 'child') async getRemoteContact(source: string | RemoteUser, child = false): Promise<FullContact> {
    if (typeof source === 'string') return this.keep(await this.fetchContact(source), child)
    const contact = Adapters.Rest.getFullContact(source)
    return this.keep(contact, child).catch(error => {
      console.error('A profile was not stored', error)
      return contact
    })
  }

  private async keep(contact: FullContact, child: boolean): Promise<FullContact> {
    const { id, parentCompanyId, parentDepartmentId } = contact
    if (this.destroyed || !validateUserId(id)) return contact
    const parents = child ? [] : [parentCompanyId, parentDepartmentId].filter(parentId => parentId !== undefined)
    await Promise.all(parents.map(parentId => this.getRemoteContact(parentId, true)))
    if (this.destroyed) return contact
    const stored = contact.accountType === AccountType.Unknown ? await this.table.read.full(id) : null
    const result = stored ? await this.keepStored(stored, contact) : await this.store(contact)
    if (!child) this.notifyBooks([id, ...parents])
    return result
  }

  private async fetchContact(id: string): Promise<FullContact> {
    const restData = this._session.cPrivateRestData
    if (isGuestId(id)) {
      const guest = await ContactsStore.fetchGuest(id, restData)
      return guest ? Adapters.Rest.getGuestContact(guest) : getPlaceholder(id, guest === false)
    }
    const contact = ContactsStore.getContactFromRemoteUser(id, await ContactsStore.fetchUser(id, restData))
    if (!contact.avatar) return contact
    const avatar = await ContactsStore.getBase64FromRemoteAvatar(contact.avatar, id, this._session.oToken)
    return { ...contact, avatar: avatar ?? (this.destroyed ? undefined : (await this.table.read.short(id))?.avatar) }
  }

  /** A contact whose profile can't be had stays who it was. */
  private async keepStored(stored: FullContact, { deleted, updatedAt }: FullContact): Promise<FullContact> {
    const changes = deleted ? { deleted, pushAvailable: false } : { updatedAt }
    if (!deleted) await this.table.update.updatedAt(stored.id, updatedAt)
    else if (!stored.deleted) await this.table.update.deleted(stored.id)
    const contact = { ...stored, ...changes }
    this.shortCache.set(stored.id, Adapters.Common.getContactFromFullContact(contact))
    return contact
  }

  private async store(contact: FullContact): Promise<FullContact> {
    await this.table.createUpdate(contact)
    // The row keeps what no profile knows: the local name and picture, and a deletion.
    const stored = { ...contact, ...(await this.table.read.short(contact.id)) }
    this.shortCache.set(contact.id, Adapters.Common.getContactFromFullContact(stored))
    return stored
  }

  /** Several lists may miss the same contact at once. */
  private fetchOnce(id: string): Promise<FullContact> {
    const running = this.running.get(id) ?? this.getRemoteContact(id).finally(() => this.running.delete(id))
    this.running.set(id, running)
    return running
  }

  @bind @log('id', 'statusesOptions') async getShortContact(
    id: string,
    statusesOptions?: readonly StatusName[],
  ): Promise<ShortContact> {
    const contact = (await this.findShortContact(id)) ?? (await this.fetchShort(id))
    if (!statusesOptions) return contact
    return { ...contact, statuses: await this.getContactChatStatuses(id, statusesOptions) }
  }

  /** Null for somebody of whom nothing is stored here: the back end isn't asked. */
  @bind async findShortContact(id: string): Promise<ShortContact | null> {
    const contact = this.shortCache.get(id) ?? (await this.table.read.short(id))
    if (contact) this.shortCache.set(id, contact)
    return contact
  }

  private async fetchShort(id: string) {
    const contact = await this.fetchOnce(id)
    return this.shortCache.get(id) ?? Adapters.Common.getContactFromFullContact(contact)
  }

  @bind @log('id', 'child') async getLocalSearchContact(id: string, child = false): Promise<SearchContact> {
    const contact: SearchContact = (await this.table.read.full(id)) ?? (await this.fetchOnce(id))
    // Whoever shows the contact is told when it is known.
    if (isMissing(contact) && isOutdated(contact)) this.fetchOnce(id).catch(() => undefined)
    if (child) return contact
    const readParent = async (parent?: SearchContact, parentId?: string) =>
      parent ?? (parentId ? this.getLocalSearchContact(parentId, true) : undefined)
    const [parentCompany, parentDepartment, statuses] = await Promise.all([
      readParent(contact.parentCompany, contact.parentCompanyId),
      readParent(contact.parentDepartment, contact.parentDepartmentId),
      this.getContactChatStatuses(id, SEARCH_STATUSES),
    ])
    return { ...contact, ...nameCompany(parentCompany), ...(parentDepartment && { parentDepartment }), statuses }
  }

  /** For lists: those of whom everything is stored here, read with a few queries. */
  @bind @log() async getStoredSearchContacts(ids: readonly string[]): Promise<Map<string, SearchContact>> {
    const { Chat, Contact, Message } = this._session.db
    const [contacts, unreadCounts, requesters, chats] = await Promise.all([
      Contact.read.many(ids),
      Message.read.unreadCounts(ids),
      Message.read.requesters(ids),
      Chat.read.many(ids),
    ])
    for (const [id, contact] of contacts) {
      const { parentCompanyId, parentCompany, parentDepartmentId, parentDepartment } = contact
      const lacksParent = (parentCompanyId && !parentCompany) || (parentDepartmentId && !parentDepartment)
      if (lacksParent || isMissing(contact)) contacts.delete(id)
    }
    const withStatuses = Array.from(contacts, ([id, contact]): [string, SearchContact] => {
      const chat = chats.get(id)
      const statuses = {
        unreadCount: unreadCounts.get(id) ?? 0,
        comRequest: requesters.has(id),
        blocked: this.oBlocks.has(id),
        ...(chat && { lastEvent: chat.lastEvent, updatedAt: chat.updatedAt }),
      }
      return [id, { ...contact, ...nameCompany(contact.parentCompany), statuses }]
    })
    return new Map(withStatuses)
  }

  /** Without `ids`: of everybody who has written something that is unread. */
  @bind getUnreadCounts(ids?: readonly string[]): Promise<Map<string, number>> {
    return this._session.db.Message.read.unreadCounts(ids)
  }

  /** Of somebody who came with a list. */
  @bind readPictures(id: string): Promise<Pick<ShortContact, 'avatar' | 'localAvatar'>> {
    return this.table.read.pictures(id)
  }

  /** Null when the back end can't tell. */
  @bind @log('id') async isRemoteContactExist(id: string): Promise<boolean | null> {
    if (!validateUserId(id)) return false
    const { success, data } = await RestApi.isUserExists(id, this._session.cPrivateRestData)
    return success ? data.exists : null
  }

  /** Makes sure that the contact is stored here; `refresh` also renews a record of yesterday. */
  @bind @log('id') async saveContact(id: string, refresh = false): Promise<void> {
    if (refresh) {
      if (isOutdated(await this.getShortContact(id))) await this.fetchOnce(id)
    } else if (!this.shortCache.has(id) && !(await this.table.read.exist(id))) await this.fetchOnce(id)
  }

  /** Keeps somebody as a list shows them: their chat opens, and their name is known, whatever the back end answers. */
  @bind @log() async saveListedContact(contact: ShortContact): Promise<void> {
    const { id } = contact
    if (this.shortCache.has(id) || !validateUserId(id) || (await this.table.read.exist(id))) return
    await this.store({ ...contact, updatedAt: 0 })
  }

  /**
   * Of these people nothing stays whom no message, chat or list here names any more; without `ids`, of anybody. Whoever is
   * just looked at or called stays until the next start: their call will be noted. Whoever was given a name or a picture
   * goes only where the user has deleted something of their chat.
   */
  @bind @log('ids') async forgetUnneeded(ids?: readonly string[], areAskedFor = true): Promise<void> {
    const { userId, selectionStore, callManagerStore } = this._session
    const called = callManagerStore.cCallsList.flatMap(call => call.oParticipants.map(one => one.userId))
    const shown = [userId, ...selectionStore.oParticipants.keys(), ...called]
    const gone = ids
      ? await this.table.delete.unneeded(ids, shown, areAskedFor)
      : await this.table.delete.allUnneeded([...shown, ...this.shortCache.keys()])
    for (const id of gone) this.shortCache.delete(id)
  }

  /** Their accounts are gone: whoever shows them offers neither messages nor calls any more. */
  @bind @log('ids') async markDeleted(ids: readonly string[]): Promise<void> {
    for (const id of ids) {
      await this.saveContact(id)
      await this.table.update.deleted(id)
      this.patchCache(id, { deleted: true, pushAvailable: false })
      this._session.selectionStore?.updateContact(await this.getShortContact(id))
    }
    this.notifyBooks([...ids])
  }

  /** Whether the user knows somebody else whose short name is the same: members of a family are easily mixed up. */
  @bind async hasNamesake(contact: ShortContact, lastNameIsFirst: boolean): Promise<boolean> {
    const { id, localName, name, firstName } = contact
    if (localName || !name || !firstName) return false
    return this.table.read.hasNamesake(id, name, firstName, lastNameIsFirst)
  }

  @bind @log('id') isUnknownContact(id: string): Promise<boolean> {
    return this.table.read.isUnknown(id)
  }

  @bind @log('id', 'localName', 'localAvatar') async updateContactLocalData(
    id: string,
    localName: string,
    localAvatar: string,
  ): Promise<void> {
    await this.saveContact(id)
    const stored = await this.table.read.local(id)
    const isNewName = (stored?.localName ?? '') !== localName
    const isNewAvatar = (stored?.localAvatar ?? '') !== localAvatar
    if (!stored || (!isNewName && !isNewAvatar)) return
    await this.table.update.local(id, isNewName ? localName : null, isNewAvatar ? localAvatar : null)
    this.patchCache(id, { localName: localName || undefined, localAvatar: localAvatar || undefined })
    this.notifyBooks([id])
    this._session.selectionStore?.updateContact(await this.getShortContact(id))
  }

  @bind @log('id', 'email') async updateContactEmail(id: string, email: string): Promise<void> {
    await this.table.update.email(id, email)
    this.patchCache(id, { email })
  }

  private patchCache(id: string, changes: Partial<ShortContact>) {
    const cached = this.shortCache.get(id)
    if (cached) this.shortCache.set(id, { ...cached, ...changes })
  }

  /** Whoever is online exists; only the others are asked for. */
  @bind @log('ids') async getRemoteDeletedContactsIds(ids: readonly string[]): Promise<string[]> {
    const { statuses } = this._session.usersStatusesStore
    const doubtful = ids.filter(id => statuses.get(id) !== true && validateUserId(id))
    return findDeletedAccounts(doubtful, this._root.settingsStore.cPublicRestData)
  }

  @bind @log('id', 'statusesOptions') async getContactChatStatuses(
    id: string,
    statusesOptions: readonly StatusName[] = [],
  ): Promise<ContactStatuses> {
    const { Chat, Message } = this._session.db
    const asks = (...names: StatusName[]) => names.some(name => statusesOptions.includes(name))
    const [unreadCount, request, chat] = await Promise.all([
      asks('unreadCount') ? Message.read.countUnreadByChatId(id) : 0,
      asks('comRequest') ? Message.read.comRequest(id) : null,
      asks('lastEvent', 'updatedAt') ? Chat.read.single(id) : null,
    ])
    return {
      ...(asks('unreadCount') && { unreadCount }),
      ...(asks('comRequest') && { comRequest: !!request }),
      ...(asks('blocked') && { blocked: this.oBlocks.has(id) }),
      ...(chat && { lastEvent: chat.lastEvent, updatedAt: chat.updatedAt }),
    }
  }

  static isGuestId = isGuestId
  static isUserId = isUserId
  static validateUserId = validateUserId

  static async fetchUser(id: string, restData: RestData): Promise<RemoteUser | false | null> {
    return validateUserId(id) ? readProfile(id, await RestApi.getUserProfile(id, restData)) : null
  }

  static async fetchGuest(id: string, restData: RestData): Promise<RemoteGuest | false | null> {
    return validateUserId(id) ? readProfile(id, await RestApi.getGuestProfile(id, restData)) : null
  }

  static getContactFromRemoteUser(id: string, user: RemoteUser | false | null): FullContact {
    return user ? Adapters.Rest.getFullContact(user) : getPlaceholder(id, user === false)
  }

  static getContactFirstName = getContactFirstName
  static getContactName = getContactName
  static getContactAvatar = getContactAvatar
  static getContactFullName = getContactFullName

  static async getBase64FromRemoteAvatar(url: string, id: string, token?: string | null): Promise<string | undefined> {
    return (await fetchRemotePicture(url, id, token ?? undefined)) ?? undefined
  }
}
