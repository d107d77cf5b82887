import { FetchedPart } from 'src/core/loading/fetched-part'
import type { RemoteUser } from 'src/core/records/remote-records'
import type { AnonRlStore } from '../auth/anon-rl-store'
import { AuthStore } from '../auth/auth-store'
import type { SessionStore } from '../session/session-store'

/** Brings what the server holds: false when the account is gone, null when that can't be known. */
export type FetchRecord = () => Promise<RemoteUser | false | null>

/** An account whose form is open. */
export class AccountEditor {
  /** Has the search with which the form finds people. */
  readonly authStore: AuthStore
  readonly editProfileStore: FetchedPart<import('./edit-profile-store').EditProfileStore>

  constructor(session: SessionStore, anonRlStore: AnonRlStore, fetchRecord: FetchRecord) {
    this.authStore = new AuthStore(session._root)
    this.editProfileStore = new FetchedPart(async () => {
      const { EditProfileStore } = await import('./edit-profile-store')
      const store = new EditProfileStore(session, anonRlStore, fetchRecord)
      void store.load()
      return store
    })
  }

  /** Something was typed and isn't saved. */
  get isChanged(): boolean {
    return this.editProfileStore.oPart?.isChanged ?? false
  }

  destroy() {
    this.authStore.destroy()
    this.editProfileStore.close()
  }
}
