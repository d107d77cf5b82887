import { actionBound, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/account-types'
import { BaseStore, makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { RemoteUser } from 'src/core/remote-records'
import { Adapters } from 'src/storage/adapters'
import type { ShortContact } from 'src/storage/records'
import type { SessionAccount } from './session-account'
import type { SessionStore } from './session-store'

/** What the app asks of the administration of companies. */
export type CompanyAdmin = {
  setCompanies(companies: ShortContact[]): void
  oActiveCompany: { company: ShortContact; searchStore: { searchAllScopes(): Promise<void> } } | null
  readonly oShowUiPanel: boolean
  readonly oActiveChildAccount: object | null
  readonly cTotalParticipationRequestsCount: number
  openCompanyAdmin(): unknown
  destroy(): void
}

/** The companies that somebody administers, their own one among them. */
export class AdministeredCompanies {
  readonly _id = makeTraceId('AdministeredCompanies')
  @observableRef accessor oCompanyAdmin: CompanyAdmin | null = null

  constructor(
    private readonly session: Pick<SessionStore, 'destroyed'>,
    private readonly account: SessionAccount,
  ) {}

  private get isCompany() {
    return this.account.oUserRemoteData?.type === AccountType.Company
  }

  /** As the own profile names them. */
  updateFromProfile({ attributes }: RemoteUser) {
    this.updateCompanyAdmin(
      attributes.companies?.value ?? [],
      this.isCompany ? attributes.participation_requests : undefined,
    )
  }

  @bind @log() updateCompanyAdmin(companies: RemoteUser[], ownCompanyRequestsCount?: number) {
    const list = companies.map(company => Adapters.Rest.getContact(company, true))
    if (this.isCompany && this.account.cFormattedUserData) {
      list.unshift({
        ...this.account.cFormattedUserData,
        statuses: { participationRequestsCount: ownCompanyRequestsCount },
      })
    }
    if (!list.length) {
      this.oCompanyAdmin?.destroy()
      this.setCompanyAdmin(null)
    } else if (this.oCompanyAdmin) this.oCompanyAdmin.setCompanies(list)
    else this.setCompanyAdmin(this.makeCompanyAdmin(list))
  }

  /** Nothing until the administration panels bring their store. */
  private makeCompanyAdmin(_companies: ShortContact[]): CompanyAdmin | null {
    return null
  }

  @bind @log('payload') async handleMessageAdministratorUpdatedIn(payload: { updatedCompanyId: string }) {
    const { success, data, errors } = await RestApi.getMyCompanies(this.account.cPrivateRestData)
    if (this.session.destroyed) return
    if (!success) return errors.forEach(BaseStore.emitError)
    await this.account.loadCompanyPictures(data.companies)
    if (this.session.destroyed) return
    this.updateCompanyAdmin(data.companies, this.isCompany ? data.own_participation_requests : undefined)
    const active = this.oCompanyAdmin?.oActiveCompany
    if (active && active.company.id === payload.updatedCompanyId)
      active.searchStore.searchAllScopes().catch(() => undefined)
  }

  @actionBound @log() setCompanyAdmin(value: CompanyAdmin | null) {
    this.oCompanyAdmin = value
  }
}
