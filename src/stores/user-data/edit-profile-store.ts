import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import type { Fields } from 'src/api/bodies'
import { fetchRemoteFile } from 'src/api/remote-picture'
import { type ApiResult, describeFailure, type RestData } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { bind, log } from 'src/core/base/decorators'
import { describeException } from 'src/core/failures/describe-exception'
import { type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import { UploadedFileReader } from 'src/core/media/uploaded-file-reader'
import type { RemoteUser } from 'src/core/records/remote-records'
import type { AnonRlStore } from '../auth/anon-rl-store'
import type { SessionStore } from '../session/session-store'
import { AccountDeletion, DeletionStep } from './account-deletion'
import { readCompanySlugs, readPrivateFields, readState } from './account-values'
import type { FetchRecord } from './account-editor'
import { ChangeLock } from './change-lock'
import { GuardedChanges } from './guarded-changes'
import { type AccountState, mergeChanges } from './merge-changes'
import { UserDataStore } from './user-data-store'

/** Documents are larger than pictures. */
const DOCUMENT_TIMEOUT_MS = 60_000

/** Its address is replaced by the picture itself, or by nothing. */
const withoutPicture = ({ attributes }: RemoteUser) => ({ ...attributes, avatar: undefined })

const listSwitches = (...switches: Iterable<string>[]) => switches.map(names => [...names].sort())

/** An account that exists: one's own, or that of somebody in a company that one administers. */
export class EditProfileStore extends UserDataStore {
  readonly lock = new ChangeLock(() => this._root.settingsStore.oGeneralSettings.lockPassEmailChanges)
  readonly changes = new GuardedChanges(this)
  readonly deletion = new AccountDeletion(this)
  /** The form as it was filled, or last saved. */
  private initial: AccountState | null = null

  @observableRef accessor currentUserData: RemoteUser | null = null
  /** The account's documents, as soon as they can be looked at. */
  @observableRef accessor documents: ReadonlyMap<string, UploadedFile> = new Map()
  /** Somebody else has saved this account since. */
  @observable accessor isOutdated = false
  /** Somebody else has deleted this account since, or declined it. */
  @observable accessor isGone = false
  /** Something was typed and isn't saved. */
  @observable accessor isChanged = false
  /** How often the form was filled: each time it begins anew. */
  @observable accessor edition = 0

  /** The record could not be had. */
  @observable accessor hasFailed = false

  constructor(
    readonly _session: SessionStore,
    anonRlStore: AnonRlStore,
    private readonly fetchRecord: FetchRecord,
  ) {
    super(_session._root, 'EditProfile', _session, anonRlStore)
    this.setupReactions(
      reaction(
        () => this.lock.isLocked,
        isLocked => {
          if (!isLocked) return
          if (!this.changes.unconfirmedEmail) this.changes.close()
          if (this.deletion.oStep === DeletionStep.Password) this.deletion.cancel()
        },
      ),
    )
  }

  get quorlId(): string {
    return this.currentUserData?.id ?? ''
  }
  get inviterId(): string {
    return this.currentUserData?.attributes.inviter_id?.value ?? ''
  }
  get isOwn(): boolean {
    return this.quorlId === this._session.userId
  }
  /** A lock, or what is taken over from the company, was switched since the form was filled. */
  @computed get hasNewSwitches(): boolean {
    if (!this.currentUserData) return false
    const before = listSwitches(readPrivateFields(this.currentUserData), readCompanySlugs(this.currentUserData))
    return !compareStructural(before, listSwitches(this.privateFields, this.useCompanyInfoSlugs))
  }
  override get isStored(): boolean {
    return true
  }

  /** For what the server lets nobody do too often; without it a captcha has to be solved first. */
  getRatedAccess(): RestData | null {
    const { oRlToken } = this._userDataValidatorStore._anonRlStore
    const { access, ...restData } = this._session.cPrivateRestData
    if (oRlToken && access) return { ...restData, type: 'PrivateAnonRl', access: { ...access, anonRlToken: oRlToken } }
    void this.requestCaptcha()
    return null
  }

  @bind @log() async load() {
    this.setHasFailed(false)
    try {
      const record = await this.fetchRecord()
      if (this.destroyed) return
      if (record) await this.setInitialFormValues(record)
      else this.setHasFailed(true)
    } catch (error) {
      console.error('Account:', error)
      this.setHasFailed(true)
    }
  }

  /** Somebody else may have saved the account while it is open here. */
  @bind @log() async checkForChanges() {
    const before = this.currentUserData
    // Who deletes or declines it here is told there.
    const isBusy = () => this.processing || this.deletion.oBusy || this.deletion.oStep === DeletionStep.Done
    if (!before || isBusy()) return
    const record = await this.fetchRecord()
    if (record === null || this.destroyed || this.currentUserData !== before) return
    if (!record) return isBusy() ? undefined : this.setIsGone(true)
    if (!compareStructural(withoutPicture(record), withoutPicture(before))) this.setIsOutdated(true)
  }

  /** Fills the form with what the server holds. */
  @bind @log() async setInitialFormValues(record: RemoteUser) {
    const { company_id, department_id } = record.attributes
    const [company, department] = await Promise.all(
      [company_id, department_id].map(parent => this.companyProfile.getParentContact(parent?.value)),
    )
    if (this.destroyed) return
    this.fill(record, readState(record, { company, department }))
    void this.loadDocuments(record)
  }

  @actionBound private fill(record: RemoteUser, state: AccountState) {
    const { uuid, unconfirmed_email, locked_for_pass_email_change_at } = record.attributes
    this.currentUserData = record
    this.accountType = record.type
    this.uuid = uuid ?? null
    Object.assign(this, state)
    this.initial = state
    this.isOutdated = false
    this.edition++
    this.changes.setUnconfirmedEmail(unconfirmed_email?.value || null)
    this.lock.lockSince(locked_for_pass_email_change_at?.value)
  }

  private async loadDocuments({ id, attributes }: RemoteUser) {
    for (const { id: documentId, file, original_filename } of attributes.attachments?.value ?? []) {
      const blob = await fetchRemoteFile(file, id, this._session.oToken, DOCUMENT_TIMEOUT_MS)
      if (this.destroyed) return
      const read = blob && new UploadedFileReader(blob, original_filename, String(documentId)).getUploadedFile()
      const document = await read?.catch(() => null)
      if (document && document.type !== UploadMimeType.Unknown) this.addDocument(document)
    }
  }

  private get state(): AccountState {
    const { formValues, privateFields, connectionIds, useCompanyInfoFields, useCompanyInfoSlugs } = this
    return { formValues, privateFields, connectionIds, useCompanyInfoFields, useCompanyInfoSlugs }
  }

  private get hasNewAvatar(): boolean {
    return this.formValues.avatar !== this.initial?.formValues.avatar
  }

  private async createPayload({ attributes }: RemoteUser, state: AccountState): Promise<Fields> {
    const { admins, certificationDocuments, department } = state.formValues
    // Who signs in and how is changed elsewhere. Who has invited somebody stays.
    const payload = await this.getMappedPayload(state)
    for (const name of ['password', 'inviter_id']) delete payload[name]
    const known = attributes.attachments?.value ?? []
    const knownAdmins = attributes.admins?.value ?? []
    const isKnown = (id: string) => known.some(document => String(document.id) === id)
    const isGone = (id: string | number) => !certificationDocuments.some(document => document.id === String(id))
    Object.assign(payload, {
      // What was agreed to, whatever is in force today.
      term_id: { value: attributes.term_id?.value ?? undefined },
      privacy_policy_id: { value: attributes.privacy_policy_id?.value ?? undefined },
    })
    // Drawn again with each save, a picture would lose a little each time; one that could not be loaded, everything.
    if (!this.hasNewAvatar) delete payload.avatar
    if (this.accountType === AccountType.Private) return payload
    Object.assign(payload, {
      attachments: {
        private: String(state.privateFields.includes('certificationDocuments')),
        value: [
          // The server has the content of those that it has named.
          ...certificationDocuments.map(({ id, name, size, base64 }) =>
            isKnown(id) ? { id, name } : { base64, name, size },
          ),
          ...known.filter(({ id }) => isGone(id)).map(({ id }) => ({ _destroy: true, id })),
        ],
      },
    })
    if (this.accountType === AccountType.BusinessUser) {
      const id = department[0]?.id ?? ''
      const shown = [this.formValues.department[0]?.id, this.currentUserData?.attributes.department_id?.value]
      // Administrators approve what they save: not a department that somebody has chosen since.
      if (this.isOwn || !id || shown.includes(id)) payload.department_id = { value: id, private: 'false' }
      else delete payload.department_id
    }
    if (this.accountType === AccountType.Company)
      payload.admins = [
        ...admins.map(({ id }) => ({
          value: id,
          connection_id: knownAdmins.find(({ data }) => data.id === id)?.connection_id,
        })),
        ...knownAdmins
          .filter(({ data }) => !admins.some(({ id }) => id === data.id))
          .map(({ connection_id, data }) => ({ _destroy: true, connection_id, value: data.id })),
      ]
    return payload
  }

  protected override drawAvatar(avatar: string): Promise<string> {
    return this.hasNewAvatar ? super.drawAvatar(avatar) : Promise.resolve('')
  }

  /** True once the server holds what the form shows. */
  @bind @log() async sendForm(): Promise<boolean> {
    const access = this.getRatedAccess()
    const { uuid } = this
    if (!access || !uuid || this.processing) return false
    this.setErrors(new Map())
    this.setProcessing(true)
    try {
      const record = await this.fetchRecord()
      if (this.destroyed) return false
      if (!record) {
        const isOnline = this._session.oRegisteredToSocket
        if (record === false) this.setIsGone(true)
        else this.addError({ message: `flash.errors.${isOnline ? 'something_went_wrong' : 'no_connection'}` })
        return false
      }
      // Another device, or another administrator, may have saved the account since.
      const sent = this.state
      const state = mergeChanges(this.initial!, sent, readState(record))
      const result = await this.update(uuid, await this.createPayload(record, state), state.formValues.cwc, access)
      if (this.destroyed || !this._userDataValidatorStore._anonRlStore.validateRlResponse(result)) return false
      this.addErrors(describeFailure(result))
      if (result.success) this.initial = sent
      return result.success
    } catch (error) {
      this.addError(describeException(error))
      return false
    } finally {
      this.setProcessing(false)
    }
  }

  private update(uuid: string, payload: Fields, cwc: boolean, access: RestData): Promise<ApiResult> {
    const send = {
      [AccountType.Private]: RestApi.updatePrivateUser,
      [AccountType.Company]: RestApi.updateCompany,
      [AccountType.BusinessUser]: RestApi.updateBusinessUser,
      [AccountType.Department]: RestApi.updateDepartment,
    }[this.accountType as AccountType.Private]
    return send(payload, uuid, cwc, access)
  }

  /** The address that counts from now on. */
  @bind @log('email') setEmail(email: string) {
    const field = this.accountType === AccountType.Private || this.accountType === AccountType.BusinessUser
    this.submitFormValues(field ? { privateEmail: email } : { corporateEmail: email })
  }

  @bind override destroy() {
    this.lock.close()
    super.destroy()
  }

  @actionBound private addDocument(document: UploadedFile) {
    this.documents = new Map(this.documents).set(document.id, document)
  }
  @actionBound @log('value') setHasFailed(value: boolean) {
    this.hasFailed = value
  }
  @actionBound @log('value') setIsGone(value: boolean) {
    this.isGone = value
  }
  @actionBound @log('value') setIsChanged(value: boolean) {
    this.isChanged = value
  }
  @actionBound @log('value') setIsOutdated(value: boolean) {
    this.isOutdated = value
  }
}
