import { actionBound, computed, observable, observableRef } from 'mobx'
import { describeFailure } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { PanelId } from 'src/core/base/panel-id'
import type { ShortContact } from 'src/storage/records'
import { SearchManager } from '../search/search-manager'
import { SearchModeType } from '../search/search-mode'
import type { SessionStore } from '../session/session-store'
import type { AccountEditor } from '../user-data/account-editor'
import { UserProfileStore } from '../user-data/user-profile-store'

type ActiveCompany = { readonly company: ShortContact; readonly searchStore: SearchManager }

/** A member, or somebody who asks to become one, whose account is open. */
type ActiveChildAccount = {
  readonly editor: AccountEditor
  readonly userId: string
  /** In which it was found. */
  readonly companyId?: string
  /** False while the company hasn't approved it. */
  readonly confirmed: boolean
}

/** The companies that the session's user looks after, and their people. It is there as long as there is one. */
export class CompanyAdminStore extends BaseStore {
  @observable accessor oShowUiPanel = false
  /** The open account has just been approved. */
  @observable accessor oShowConfirmedModal = false
  @observableRef accessor oCompanies: readonly ShortContact[]
  @observableRef accessor oActiveCompany: ActiveCompany | null = null
  @observableRef accessor oActiveChildAccount: ActiveChildAccount | null = null
  /** Chosen while the one that is open holds changes. */
  @observableRef accessor oNextChildAccount: ShortContact | null = null

  constructor(
    readonly _session: SessionStore,
    companies: readonly ShortContact[],
  ) {
    super('CompanyAdmin')
    this.oCompanies = companies
  }

  @computed get cTotalParticipationRequestsCount(): number {
    return this.oCompanies.reduce((sum, { statuses }) => sum + (statuses?.participationRequestsCount ?? 0), 0)
  }

  @bind @log() openCompanyAdmin() {
    this.setShowUiPanel(true)
    this._session.panelsStore.showPanel(PanelId.AdminPanel)
  }
  @bind @log() closeCompanyAdmin() {
    this.setShowUiPanel(false)
  }

  @bind @log() openCompany(company: ShortContact) {
    this.closeActiveCompany()
    const mode = { type: SearchModeType.CompanyAdmin, company, session: this._session }
    this.setActiveCompany({ company, searchStore: new SearchManager(mode, this._session._root) })
  }
  @bind @log() closeActiveCompany() {
    this.oActiveCompany?.searchStore.destroy()
    this.setActiveCompany(null)
  }

  /** Who has typed something into the account that is open is asked first. */
  @bind @log() openChildAccount(contact: ShortContact) {
    const open = this.oActiveChildAccount
    if (open?.userId === contact.id) this._session.panelsStore.showPanel(PanelId.BusinessAdmin)
    // What has just been approved is saved, though its form still holds what was typed.
    else if (open?.editor.isChanged && !this.oShowConfirmedModal) this.setNextChildAccount(contact)
    else this.changeChildAccount(contact)
  }

  @bind @log() changeChildAccount({ id, statuses }: ShortContact) {
    const session = this._session
    this.closeChildAccount()
    const profile = new UserProfileStore(session._root, session)
    profile.setUserId(id)
    const editor = session.profiles.createEditor(async () => {
      await profile.updateProfileData()
      return profile.isGone ? false : profile.profile
    })
    const companyId = this.oActiveCompany?.company.id
    this.setActiveChildAccount({ editor, userId: id, companyId, confirmed: !statuses?.companyCandidate })
    session.panelsStore.showPanel(PanelId.BusinessAdmin)
  }

  @bind @log() closeChildAccount() {
    const account = this.oActiveChildAccount
    this.setActiveChildAccount(null)
    this.setNextChildAccount(null)
    this.setShowConfirmedModal(false)
    account?.editor.destroy()
  }

  /** The open account was saved; an administrator who saves a request approves it. */
  @bind @log() async handleSaved() {
    const isRequest = this.oActiveChildAccount?.confirmed === false
    if (isRequest) this.setShowConfirmedModal(true)
    else this.closeChildAccount()
    await this.oActiveCompany?.searchStore.searchAllScopes()
  }

  @bind @log() async declineRequest() {
    const account = this.oActiveChildAccount
    const store = account?.editor.editProfileStore.oPart
    if (!store?.uuid || store.processing) return
    const decline = store.accountType === AccountType.Department ? RestApi.declineDepartment : RestApi.declineBusiness
    store.setProcessing(true)
    const result = await decline(store.uuid, this._session.cPrivateRestData)
    store.setProcessing(false)
    if (this.oActiveChildAccount !== account) return
    if (!result.success) return store.addErrors(describeFailure(result))
    this.closeChildAccount()
    await this.oActiveCompany?.searchStore.searchAllScopes()
  }

  /** Another administrator may have changed what is open here. */
  @bind @log('companyId') async handleCompanyUpdated(companyId: string) {
    const { searchStore, company } = this.oActiveCompany ?? {}
    if (!searchStore || company?.id !== companyId) return
    await Promise.all([
      searchStore.searchAllScopes(),
      // Who has just approved it knows what has changed.
      !this.oShowConfirmedModal && this.oActiveChildAccount?.editor.editProfileStore.oPart?.checkForChanges(),
    ])
    const account = this.oActiveChildAccount
    const listed = searchStore.cActiveScope.cResults.find(({ id }) => id === account?.userId)
    // While this administrator approves it, `handleSaved` still has to know that it was a request.
    if (!account || account.confirmed || !listed || account.editor.editProfileStore.oPart?.processing) return
    if (!listed.statuses?.companyCandidate) this.setActiveChildAccount({ ...account, confirmed: true })
  }

  @bind override destroy() {
    this.closeActiveCompany()
    this.closeChildAccount()
    super.destroy()
  }

  /** Whoever no longer looks after a company sees its people no longer. */
  @actionBound @log() setCompanies(value: readonly ShortContact[]) {
    this.oCompanies = value
    const isGone = (id?: string) => id !== undefined && !value.some(company => company.id === id)
    if (isGone(this.oActiveCompany?.company.id)) this.closeActiveCompany()
    if (isGone(this.oActiveChildAccount?.companyId)) this.closeChildAccount()
  }
  @actionBound @log('value') setShowUiPanel(value: boolean) {
    this.oShowUiPanel = value
  }
  @actionBound @log('value') setShowConfirmedModal(value: boolean) {
    this.oShowConfirmedModal = value
  }
  @actionBound @log() setActiveCompany(value: ActiveCompany | null) {
    this.oActiveCompany = value
  }
  @actionBound @log() setActiveChildAccount(value: ActiveChildAccount | null) {
    this.oActiveChildAccount = value
  }
  @actionBound @log() setNextChildAccount(value: ShortContact | null) {
    this.oNextChildAccount = value
  }
}
