import { actionBound, computed, observable, observableRef } from 'mobx'
import { fetchRemotePicture } from 'src/api/remote-picture'
import { RestApi } from 'src/api/rest-api'
import { type RestData, describeFailure } from 'src/api/rest-core'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { type ErrorEntry, ErrorQueue } from 'src/core/failures/error-queues'
import type { RemoteUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import type { ShortContact } from 'src/storage/records'
import { findLosses } from '../losses'
import { HaystackService } from '../settings/haystack-service'
import { DELETED_ACCOUNT_CODE, findDeletedAccounts } from './deleted-accounts'
import { listEnds, nameEnd } from './end-notices'
import type { SessionStore } from './session-store'

const NO_ACCESS_CODE = 401

type Needs =
  | '_root'
  | 'callManagerStore'
  | 'communicationStore'
  | 'contactsStore'
  | 'db'
  | 'deletionAnswer'
  | 'destroyed'
  | 'editorStore'
  | 'guestData'
  | 'isGuest'
  | 'jobsManagerStore'
  | 'oShouldRemoveDevice'
  | 'removeItself'
  | 'userId'
  | 'wasDeleted'

/** The account behind a session: its access to the back end, and its own profile. */
export class SessionAccount {
  readonly _id = makeTraceId('SessionAccount')
  /** The server refused this session's access; its saved token is worthless. */
  accessLost = false
  private endedFromElsewhere = false

  @observable accessor oToken: string
  @observableRef accessor oUserRemoteData: RemoteUser | null = null

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    token: string,
  ) {
    this.oToken = token
  }

  @computed get cPrivateRestData(): RestData {
    const token = this.oToken
    // A late refusal of a token that has been replaced says nothing about the one in use.
    const handleNoAccess = () => token === this.oToken && this.handleNoAccess()
    return {
      ...this.session._root.settingsStore.cPublicRestData,
      type: 'Private',
      access: { token, getNewToken: this.refreshToken, handleNoAccess },
    }
  }

  @computed get cFormattedUserData(): ShortContact | null {
    if (this.session.isGuest) {
      const name = this.session.guestData?.name ?? ''
      return { id: this.session.userId, updatedAt: Date.now(), accountType: AccountType.Guest, name }
    }
    return this.oUserRemoteData ? Adapters.Rest.getContact(this.oUserRemoteData) : null
  }

  /** The token to use from now on: a new one, or the old one when the server gives none. */
  @bind @log() async refreshToken(): Promise<string> {
    const before = this.oToken
    const { success, code, data } = await RestApi.refreshToken(this.cPrivateRestData)
    if (this.oToken !== before) return this.oToken // its user has signed in anew meanwhile
    if (code === NO_ACCESS_CODE) this.handleNoAccess()
    if (!success) return this.oToken
    // A session that has ended needs it for its last call only: saved, it would bring a forgotten login back.
    if (!this.session.destroyed) {
      HaystackService.update(this.session._root.publicDb, this.session.userId, null, { Token: data.token }).catch(
        () => undefined,
      )
      this.setToken(data.token)
    }
    return data.token
  }

  @bind @log() handleNoAccess() {
    this.reportEnd()
    this.accessLost = true
    this.session.removeItself()
  }

  /** Who is signed out by the server finds the sign-in form, and has to know why: perhaps the account was deleted elsewhere. */
  private reportEnd(reasons = [this.describeEnd()]) {
    const { session } = this
    // Who deletes it here is told there.
    if (session.destroyed || session.deletionAnswer) return
    if (session.isGuest) return this.reportOnce(reasons)
    session.deletionAnswer = this.askWhetherDeleted()
      .catch(error => console.error('Deleted account:', error))
      .then(() => session.wasDeleted || this.reportOnce(reasons))
    this.endedFromElsewhere = true
  }

  /** A guest has no password to log in with: the link is the way back. */
  reportGuestEnd() {
    this.reportOnce([{ message: 'flash.errors.guest_session_ended' }])
  }

  /** Once nothing of the account is left here. */
  reportDeletion() {
    const { isGuest, wasDeleted } = this.session
    if (this.endedFromElsewhere && wasDeleted && !isGuest)
      this.reportOnce([{ message: 'flash.errors.account_deleted' }])
  }

  @bind @log() handleLogoutIn() {
    this.reportEnd()
  }

  private async askWhetherDeleted() {
    const { userId, _root } = this.session
    const [deletedId] = await findDeletedAccounts([userId], _root.settingsStore.cPublicRestData)
    if (deletedId) this.session.wasDeleted = true
  }

  private describeEnd(): ErrorEntry {
    const { messages, hasDraft } = findLosses([this.session])
    const count = messages + Number(hasDraft)
    return count
      ? { message: 'flash.errors.session_ended_lost', options: { count } }
      : { message: 'flash.errors.session_ended' }
  }

  /** Loads the own profile. False when it can't be had; at the start of a session, the reason has been reported. */
  @bind @log('initial') async updateUserData(initial = false, isToldAlready = false): Promise<boolean> {
    const result = await RestApi.getMyProfile(this.cPrivateRestData)
    if (this.session.destroyed) return false
    if (result.code === DELETED_ACCOUNT_CODE) {
      // Whatever stands between here and the server may say so, too: what is stored stays until the server names the account.
      this.reportEnd(initial ? describeFailure(result) : undefined)
      if (!initial) this.session.removeItself()
    } else if (initial && !isToldAlready && !this.accessLost) this.reportOnce(describeFailure(result))
    if (!result.success) return false
    const profile = result.data
    const { avatar, companies, admins } = profile.attributes
    await Promise.all([
      this.loadPicture(this.session.userId, avatar),
      this.loadCompanyPictures(companies?.value),
      ...(admins?.value ?? []).map(({ data }) => this.loadPicture(data.id, data.attributes.avatar)),
    ])
    await this.session.contactsStore.getRemoteContact(profile)
    if (this.session.destroyed) return false
    this.setUserRemoteData(profile)
    return true
  }

  /** Several saved logins that fail for one reason are no reason for several messages. */
  private reportOnce(errors: ErrorEntry[]) {
    const { _root, userId } = this.session
    const isAlone = [..._root.sessionsStore.oSessions.keys()].every(id => id === userId)
    const shown = _root.notificationsStore.errors.get(ErrorQueue.Modal) ?? []
    for (const error of isAlone ? errors : errors.map(entry => nameEnd(entry, this.cFormattedUserData))) {
      const isSame = ({ message, options }: ErrorEntry) =>
        message === error.message && options?.name === error.options?.name
      if (!shown.some(isSame)) BaseStore.emitError(error)
    }
  }

  /** Notices name people, which is nothing for whoever signs in next. Why somebody was signed out stays. */
  clearNotices() {
    if (this.session.oShouldRemoveDevice) return // nobody got further than the sign-in, whose failure has to be read
    const { errors, setErrors } = this.session._root.notificationsStore
    setErrors(new Map([[ErrorQueue.Modal, listEnds(errors.get(ErrorQueue.Modal) ?? [])]]))
  }

  /** Puts the picture itself in the place of its address; one that can't be had now leaves the last one. */
  private async loadPicture(id: string, avatar?: { value: string | null }) {
    if (!avatar?.value) return
    const picture = await fetchRemotePicture(avatar.value, id, this.oToken)
    avatar.value =
      picture ?? (this.session.destroyed ? null : ((await this.session.db.Contact.read.short(id))?.avatar ?? null))
  }

  loadCompanyPictures(companies?: RemoteUser[] | null) {
    return Promise.all((companies ?? []).map(({ id, attributes }) => this.loadPicture(id, attributes.avatar)))
  }

  @actionBound @log() setToken(value: string) {
    this.oToken = value
  }
  @actionBound @log('value') setUserRemoteData(value: RemoteUser | null) {
    this.oUserRemoteData = value
  }
}
