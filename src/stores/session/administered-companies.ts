/*
 * Turns the companies from the profile or from a server request into one list and keeps a single
 * `CompanyAdminStore` for it. The store is made with the first company, given new lists while
 * there are some, and destroyed when none is left. An update message leads to a fresh request,
 * whose result takes the same path as the profile.
 */
import { actionBound, observableRef } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { RemoteUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import { CompanyAdminStore } from '../company/company-admin-store'
import type { SessionAccount } from './session-account'
import type { SessionStore } from './session-store'

/** The companies that somebody administers, their own one among them. */
export class AdministeredCompanies {
  readonly _id = makeTraceId('AdministeredCompanies')
  @observableRef accessor oCompanyAdmin: CompanyAdminStore | null = null

  constructor(
    private readonly session: SessionStore,
    private readonly account: SessionAccount,
  ) {}

  /**
   * Asked anew at each use, as the account's remote data may arrive or change later.
   */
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
      // The own company goes first. It carries the count of participation requests, which isn't
      // among the companies passed in.
      list.unshift({
        ...this.account.cFormattedUserData,
        statuses: { participationRequestsCount: ownCompanyRequestsCount },
      })
    }
    if (!list.length) {
      this.oCompanyAdmin?.destroy()
      this.setCompanyAdmin(null)
    } else if (this.oCompanyAdmin) this.oCompanyAdmin.setCompanies(list)
    else this.setCompanyAdmin(new CompanyAdminStore(this.session, list))
  }

  @bind @log('payload') async handleMessageAdministratorUpdatedIn(payload: { updatedCompanyId: string }) {
    const { success, data, errors } = await RestApi.getMyCompanies(this.account.cPrivateRestData)
    // The session may end during either wait; without these checks a store could be made for a
    // session that is already destroyed.
    if (this.session.destroyed) return
    if (!success) return errors.forEach(BaseStore.emitError)
    await this.account.loadCompanyPictures(data.companies)
    if (this.session.destroyed) return
    this.updateCompanyAdmin(data.companies, this.isCompany ? data.own_participation_requests : undefined)
    // Runs after the new list is set. There may be no store by now, if that list was empty, and a
    // failure here is dropped.
    this.oCompanyAdmin?.handleCompanyUpdated(payload.updatedCompanyId).catch(() => undefined)
  }

  @actionBound @log() setCompanyAdmin(value: CompanyAdminStore | null) {
    this.oCompanyAdmin = value
  }
}
