import { actionBound, observable, observableRef } from 'mobx'
import type { Deletion } from 'src/api/bodies'
import { type ApiResult, describeFailure } from 'src/api/rest-core'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import { DELETED_ACCOUNT_CODE } from '../session/deleted-accounts'
import type { EditProfileStore } from './edit-profile-store'

/** What the person is asked or told. */
export enum DeletionStep {
  Confirm = 'Confirm',
  /** Nobody may delete this company. */
  Refused = 'Refused',
  /** What hangs on the company. */
  Company = 'Company',
  /** What becomes of the department's people. */
  Department = 'Department',
  Password = 'Password',
  Done = 'Done',
}

export enum DeletionAction {
  CompanyReassign = 'company_reassign',
  Reassign = 'reassign',
  Delete = 'delete',
}

/** What a deletion would affect. */
type Dependants = { departments: number; businessUsers: number; superAdmins: number }
type Counts = { departments_count?: number; business_users_count: number; super_admins: number }

const NOBODY: Dependants = { departments: 0, businessUsers: 0, superAdmins: 0 }

const readDependants = (counts: Counts): Dependants => ({
  departments: counts.departments_count ?? 0,
  businessUsers: counts.business_users_count,
  superAdmins: counts.super_admins,
})

/** The way to the end of an account: a question for each thing that hangs on it, then the request. */
export class AccountDeletion {
  readonly _id = makeTraceId('AccountDeletion')
  private deletion: Deletion = { smooth: true }

  @observable accessor oStep: DeletionStep | null = null
  @observable accessor oBusy = false
  @observableRef accessor oDependants: Dependants = NOBODY
  /** Where the people of a department could go. */
  @observableRef accessor otherDepartments: readonly { label: string; value: string }[] = []
  /** Why the last request changed nothing. */
  @observableRef accessor oRefusal: ErrorEntry | null = null

  constructor(private readonly store: EditProfileStore) {}

  /** Undefined when it failed: the reason is shown, and nothing is concluded from it. */
  private async ask<T>(request: Promise<ApiResult<T>>): Promise<{ data: T } | undefined> {
    this.setRefusal(null)
    this.setBusy(true)
    const result = await request
    this.setBusy(false)
    if (this.store.destroyed) return undefined
    if (result.success) return { data: result.data }
    this.store.lock.checkAnswer(result)
    this.setRefusal(describeFailure(result)[0])
    return undefined
  }

  @bind @log() async start() {
    if (this.oBusy) return
    this.cancel()
    const { accountType, uuid, quorlId, _session } = this.store
    const access = _session.cPrivateRestData
    if (accountType === AccountType.Company) {
      const counts = await this.ask(RestApi.companyInfo(quorlId, access))
      if (!counts) return
      this.setDependants(readDependants(counts.data))
    }
    if (accountType === AccountType.Department) {
      const counts = await this.ask(RestApi.departmentAssignUsersCount(uuid!, access))
      const others = counts && (await this.ask(RestApi.otherDepartments(uuid!, access)))
      if (!others) return
      this.setDependants(readDependants(counts.data))
      this.setOtherDepartments(others.data.map(({ name, quorl_id }) => ({ label: name, value: quorl_id })))
    }
    const isRefused = accountType === AccountType.Company && this.oDependants.superAdmins > 0
    this.setStep(isRefused ? DeletionStep.Refused : DeletionStep.Confirm)
  }

  /** The first question is answered. */
  @bind @log('reason') async confirm(reason: string) {
    this.deletion.deletion_reason = reason || undefined
    const { departments, businessUsers } = this.oDependants
    if (this.store.accountType === AccountType.Company && departments + businessUsers > 0)
      return this.setStep(DeletionStep.Company)
    if (this.store.accountType === AccountType.Department && businessUsers > 0)
      return this.setStep(DeletionStep.Department)
    await this.goOn()
  }

  /** The own account and companies take a password; administrators delete what belongs to their company. */
  @bind @log() async goOn() {
    if (this.store.isOwn || this.store.accountType === AccountType.Company) this.setStep(DeletionStep.Password)
    else await this.deleteUser()
  }

  @bind @log('action', 'heir') async chooseForMembers(action: DeletionAction, heir?: string) {
    Object.assign(this.deletion, { action_on_delete: action, department_quorl_id: heir })
    await this.deleteUser()
  }

  @bind @log() async enterPassword(password: string) {
    await this.deleteUser(password)
  }

  private async deleteUser(password?: string) {
    const { _session, quorlId, isOwn } = this.store
    if (this.oBusy) return
    const request = RestApi.deleteUser(quorlId, { ...this.deletion, password }, _session.cPrivateRestData)
    const noted = request.then(result => {
      // Sent again because the answer was lost, the wish meets an account that is gone.
      if (isOwn && (result.success || result.code === DELETED_ACCOUNT_CODE)) _session.wasDeleted = true
      else if (isOwn) _session.deletionAnswer = null // a sign-out that comes later has another reason
      return result
    })
    if (isOwn) _session.deletionAnswer = noted
    if (!(await this.ask(noted))) return
    if (isOwn) await _session._root.sessionsStore.removeSession(_session.userId, false, _session)
    else this.setStep(DeletionStep.Done)
  }

  /** What is on its way to the server can't be taken back. */
  @actionBound @log() cancel() {
    if (this.oBusy) return
    this.deletion = { smooth: true }
    this.oStep = null
    this.oRefusal = null
    this.oDependants = NOBODY
    this.otherDepartments = []
  }

  @actionBound @log('value') setStep(value: DeletionStep | null) {
    this.oRefusal = null
    this.oStep = value
  }
  @actionBound @log('value') setBusy(value: boolean) {
    this.oBusy = value
  }
  @actionBound @log('value') private setDependants(value: Dependants) {
    this.oDependants = value
  }
  @actionBound @log('value') private setOtherDepartments(value: AccountDeletion['otherDepartments']) {
    this.otherDepartments = value
  }
  @actionBound @log('value') setRefusal(value: ErrorEntry | null) {
    this.oRefusal = value
  }
}
