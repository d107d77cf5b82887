/*
 * Opens and closes the two profile panels of a session and owns the stores behind them. Opening
 * puts a fresh store into an observable field and then shows the panel; closing empties the field
 * and then destroys the store. The captcha store is made once, in the constructor, is shared by
 * the editors made here, and is destroyed only in close().
 */
import { actionBound, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { PanelId } from 'src/core/base/panel-id'
import { AnonRlStore } from '../auth/anon-rl-store'
import { AccountEditor, type FetchRecord } from '../user-data/account-editor'
import { UserProfileStore } from '../user-data/user-profile-store'
import type { SessionStore } from './session-store'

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

  createEditor = (fetchRecord: FetchRecord) => new AccountEditor(this.session, this.anonRlStore, fetchRecord)

  @bind @log() openMyProfile() {
    const { session } = this
    // What somebody has typed there stays.
    if (!this.oMyProfile?.isChanged) {
      this.closeMyProfile()
      // Loads the profile anew for the editor. A failed load gives null, even if an older profile
      // is still in oUserRemoteData.
      const fetchRecord = async () => ((await session.updateUserData()) ? session.oUserRemoteData : null)
      this.setMyProfile(this.createEditor(fetchRecord))
    }
    session.panelsStore.showPanel(PanelId.MyProfile)
  }

  @bind @log() closeMyProfile() {
    const profile = this.oMyProfile
    // Emptied before destroy(), so that nobody who reads the field finds a destroyed editor.
    this.setMyProfile(null)
    profile?.destroy()
  }

  @bind @log('userId') openViewProfile(userId: string) {
    // Nothing is checked for changes here, unlike in openMyProfile(): even the same userId gets a
    // new store.
    this.closeViewProfile()
    const profile = new UserProfileStore(this.session._root, this.session)
    this.setViewProfile(profile)
    this.session.panelsStore.showPanel(PanelId.ViewProfile)
    // Not awaited: the panel is there before the profile is.
    void profile.openProfile(userId)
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
