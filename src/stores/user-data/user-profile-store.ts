/*
 * Loads one account's profile together with its picture, its contact, and the company and
 * department above it. `openProfile` clears the old state, sets the user id and starts
 * `updateProfileData`, which shows the result of `load` only if nothing newer has happened
 * meanwhile. The `request` counter decides that, and closing raises it too. With a session,
 * contacts go through its contacts store; without one, they are built from what was fetched, using
 * the public rest data.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import { hasPublicPicture } from 'src/api/remote-picture'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { RemoteUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import type { ShortContact } from 'src/storage/records'
import { ContactsStore } from '../contacts/contacts-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { getProfileSteps, type ProfileStep, type ProfileValues } from './profile-steps'

type ShownContact = ProfileValues & {
  parentCompany?: ShortContact | null
  parentDepartment?: ShortContact | null
}
/**
 * `isGone` is set only where the lookup answered; a load that threw leaves it out, so a network
 * error never reads as a deleted account.
 */
type ProfileData = { failed: true; isGone?: boolean } | { failed: false; profile: RemoteUser; contact: ShownContact }

/** The profile of one account at a time. Only who is signed in keeps what was read. */
export class UserProfileStore extends BaseStore {
  @observable accessor oUserId: string | null = null
  @observable accessor oLoading = false
  @observableRef accessor oData: ProfileData | null = null
  /** Tells an answer from one that was asked for before. */
  private request = 0

  constructor(
    readonly _root: RootStore,
    readonly _session?: SessionStore,
  ) {
    super('UserProfile')
  }

  get profile(): RemoteUser | null {
    return this.oData && !this.oData.failed ? this.oData.profile : null
  }
  /** The account doesn't exist any more. */
  get isGone(): boolean {
    return this.oData?.failed === true && this.oData.isGone === true
  }
  @computed get steps(): readonly ProfileStep[] {
    return this.oData && !this.oData.failed ? getProfileSteps(this.oData.contact) : []
  }

  @bind @log('userId') async openProfile(userId: string) {
    this.closeProfile()
    this.setUserId(userId)
    await this.updateProfileData()
  }

  @actionBound @log() closeProfile() {
    // Makes an answer still on its way fail the comparison in `updateProfileData`, so it can't
    // fill a profile that was closed.
    this.request++
    this.oUserId = null
    this.oLoading = false
    this.oData = null
    this.setErrors(new Map())
  }

  /**
   * Can be called again for the open account: the old data stays until the new is there. Does
   * nothing when no account is open.
   */
  @bind @log() async updateProfileData() {
    const userId = this.oUserId
    if (!userId) return
    const request = ++this.request
    this.setLoading(true)
    const data = await this.load(userId).catch((): ProfileData => ({ failed: true }))
    // Example: the first load has request 1, closing makes it 2 and reopening 3, so the answer to
    // 1 is dropped. It leaves `oLoading` alone too, for that belongs to the newer request by now.
    if (request !== this.request || this.destroyed) return
    this.setData(data)
    this.setLoading(false)
  }

  private get restData() {
    return this._session?.cPrivateRestData ?? this._root.settingsStore.cPublicRestData
  }

  private async load(userId: string): Promise<ProfileData> {
    const found = await ContactsStore.fetchUser(userId, this.restData)
    // The result isn't needed here and a failure is swallowed; the profile is reported as gone
    // either way.
    if (found === false) void this._session?.contactsStore.getRemoteContact(userId).catch(() => undefined)
    // Only false means gone. Another empty answer is a plain failure.
    if (!found) return { failed: true, isGone: found === false }
    const profile = await this.withPicture(found)
    const { company_id, department_id } = profile.attributes
    // The three run side by side, and if one rejects, the whole load fails.
    const [contact, parentCompany, parentDepartment] = await Promise.all([
      this._session ? this._session.contactsStore.getRemoteContact(profile) : Adapters.Rest.getFullContact(profile),
      this.getParentContact(company_id?.value),
      this.getParentContact(department_id?.value),
    ])
    return { failed: false, profile, contact: { ...contact, parentCompany, parentDepartment } }
  }

  /**
   * Returns a copy with the picture's content in place of its address; the user passed in stays as
   * it was.
   */
  private async withPicture(user: RemoteUser): Promise<RemoteUser> {
    const address = user.attributes.avatar?.value
    if (!address) return user
    // Without a session, a picture that isn't public for this type of account is taken off rather
    // than requested.
    if (!this._session && !hasPublicPicture(user.type))
      return { ...user, attributes: { ...user.attributes, avatar: undefined } }
    const value = await ContactsStore.getBase64FromRemoteAvatar(address, user.id, this._session?.oToken)
    return { ...user, attributes: { ...user.attributes, avatar: { ...user.attributes.avatar, value: value ?? null } } }
  }

  @bind async getParentContact(id: string | null | undefined): Promise<ShortContact | null> {
    if (!id) return null
    // A disk that refuses the company hides nobody who belongs to it.
    const known = await this._session?.contactsStore.getShortContact(id).catch(() => null)
    if (known) return known
    const found = await ContactsStore.fetchUser(id, this.restData)
    // A parent that can't be found still yields a contact with its id and an unknown type, so the
    // profile opens regardless.
    if (!found) return { id, updatedAt: Date.now(), accountType: AccountType.Unknown }
    return Adapters.Rest.getFullContact(await this.withPicture(found))
  }

  @actionBound @log('value') setUserId(value: string | null) {
    this.oUserId = value
  }
  @actionBound @log('value') setLoading(value: boolean) {
    this.oLoading = value
  }
  @actionBound @log() setData(value: ProfileData | null) {
    this.oData = value
  }
}
