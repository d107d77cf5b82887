import { actionBound, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { PanelId } from 'src/core/panel-id'
import type { RemoteUser } from 'src/core/remote-records'
import { AnonRlStore } from '../auth/anon-rl-store'
import { AuthStore } from '../auth/auth-store'
import type { EditProfileStore } from '../user-data/edit-profile-store'
import type { UserProfileStore } from '../user-data/user-profile-store'
import type { SessionStore } from './session-store'

/** An account whose form is open; `authStore` has the search with which the form finds people. */
export type AccountEditor = { readonly authStore: AuthStore; readonly editProfileStore: EditProfileStore }

export function closeEditor(editor: AccountEditor | null) {
  editor?.authStore.destroy()
  editor?.editProfileStore.destroy()
}

/** The profiles that are open: one's own to be changed, and somebody else's. */
export class Profiles {
  readonly _id = makeTraceId('Profiles')
  /** One captcha does for all that this session changes. */
  private readonly anonRlStore: AnonRlStore

  @observableRef accessor oMyProfile: AccountEditor | null = null
  @observableRef accessor oViewProfile: UserProfileStore | null = null

  constructor(private readonly session: SessionStore) {
    const { _root } = session
    this.anonRlStore = new AnonRlStore(_root)
    // Whoever has just signed in has solved it.
    this.anonRlStore.setRlToken(_root.oAuthStore?.loginStore._anonRlStore.oRlToken ?? null)
  }

  /** The form of an account that exists; `fetchRecord` brings what the server holds, or null. */
  @bind async createEditor(fetchRecord: () => Promise<RemoteUser | null>): Promise<AccountEditor> {
    const { EditProfileStore } = await import('../user-data/edit-profile-store')
    return {
      authStore: new AuthStore(this.session._root),
      editProfileStore: new EditProfileStore(this.session, this.anonRlStore, fetchRecord),
    }
  }

  @bind @log() async openMyProfile() {
    const { session } = this
    const profile = await this.createEditor(async () =>
      (await session.updateUserData()) ? session.oUserRemoteData : null,
    )
    if (session.destroyed) return closeEditor(profile)
    this.closeMyProfile()
    this.setMyProfile(profile)
    session.panelsStore.showPanel(PanelId.MyProfile)
    await profile.editProfileStore.load()
  }

  @bind @log() closeMyProfile() {
    const profile = this.oMyProfile
    this.setMyProfile(null)
    closeEditor(profile)
  }

  @bind @log('userId') async openViewProfile(userId: string) {
    const { UserProfileStore } = await import('../user-data/user-profile-store')
    if (this.session.destroyed) return
    this.closeViewProfile()
    const profile = new UserProfileStore(this.session._root, this.session)
    this.setViewProfile(profile)
    this.session.panelsStore.showPanel(PanelId.ViewProfile)
    await profile.openProfile(userId)
  }

  @bind @log() closeViewProfile() {
    const profile = this.oViewProfile
    this.setViewProfile(null)
    profile?.destroy()
  }

  close() {
    this.closeMyProfile()
    this.closeViewProfile()
    this.anonRlStore.destroy()
  }

  @actionBound @log() setMyProfile(value: AccountEditor | null) {
    this.oMyProfile = value
  }
  @actionBound @log() setViewProfile(value: UserProfileStore | null) {
    this.oViewProfile = value
  }
}
