import { actionBound, computed, computedStruct, observable, reaction, when } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { Job } from 'src/storage/records'
import { JobType } from 'src/core/records/job-enums'
import type { SessionStore } from '../session/session-store'
import { getTransceiverId } from '../transfer/transceiver-id'
import {
  type ActiveDevice,
  findBestJob,
  getDeliveryTarget,
  Hindrance,
  getOwnHindrance,
  isPushDue,
  readActiveDevice,
  REFUSAL_HINDRANCES,
  sortJobs,
  supportsPushes,
  type Target,
  wantsPush,
} from './channel-rules'
import { isDelivery } from './job-rules'
import { getTargetQuality, type TargetQuality } from '../transfer/target-quality'

const FIRST_STATUSES_WAIT_MS = 10_000

/**
 * The jobs for one target: a receiver, or one of the user's own devices. The jobs are not observed; they change only
 * while the manager is busy.
 */
export abstract class JobsChannel extends BaseStore {
  readonly jobs = new Map<string, Job>()
  /** Jobs to be announced by a push message: true once that is on its way. */
  readonly pushStatuses = new Map<string, boolean>()
  /** Changes with each job that comes or becomes another one. */
  stateId = 0
  private cache: { key: string; ways: Job[][] } | null = null

  constructor(
    readonly id: string,
    readonly _session: SessionStore,
  ) {
    super(`JobsChannel-${id}`)
  }

  abstract readonly cTarget: Target | null
  abstract readonly cPushCondition: boolean

  protected get manager() {
    return this._session.jobsManagerStore
  }

  protected get activity() {
    return { runningJob: this.manager.connectionsManager.cSender?.job ?? null, bestJob: this.manager.cBestJob }
  }

  /** Once the class built on this one is complete: its condition is read at once. */
  protected watchPushCondition() {
    this.setupReactions(reaction(() => this.cPushCondition, this.checkPushes))
  }

  get count(): number {
    return this.jobs.size
  }
  @computed get cTargetDeviceId(): string | null {
    return this.cTarget?.deviceId ?? null
  }
  @computed get cTargetUserId(): string | null {
    return this.cTarget?.userId ?? null
  }
  @computed get cTargetQuality(): TargetQuality | null {
    return this.readQuality(this.cTarget)
  }

  /** Where this one of its jobs goes. */
  getTarget(_job: Job): Target | null {
    return this.cTarget
  }
  getQuality(job: Job): TargetQuality | null {
    return this.readQuality(this.getTarget(job))
  }

  private readQuality(target: Target | null): TargetQuality | null {
    return target && getTargetQuality(this.manager.oTargetsQuality, getTransceiverId(target.deviceId, target.userId))
  }

  /** Why none of its jobs can start; null when they only wait for their turn. */
  @computed get cHindrance(): Hindrance | null {
    this.manager.registry.observeJobs()
    const all = [...this.jobs.values()]
    const jobs = all.filter(job => !getOwnHindrance(job))
    if (all.length && !jobs.length) return getOwnHindrance(all[0])
    const job = jobs.find(job => !this.isDirect(job)) ?? jobs[0]
    const refused = jobs.every(job => job.refused) ? job?.refused : undefined
    return (job && this.getHindrance(job)) ?? (refused ? REFUSAL_HINDRANCES[refused.reason] : null)
  }
  getHindrance(job: Job): Hindrance | null {
    const own = getOwnHindrance(job)
    if (own) return own
    const quality = this.getQuality(job)
    if (!quality) return this.isRefused ? Hindrance.Refused : Hindrance.Offline
    return quality.unblockAt === null ? null : Hindrance.Silent
  }

  /** The target or a job waits for another try, which the user can bring forward. */
  get isResting(): boolean {
    return Boolean(this.cTargetQuality?.unblockAt) || [...this.jobs.values()].some(job => job.refused?.until)
  }

  protected get isRefused() {
    return false
  }

  /** To the receiver, past the own device that delivers for the others. */
  protected isDirect(_job: Job) {
    return false
  }

  @computed get cBestJob(): Job | null {
    const { registry, connectionsManager } = this.manager
    if (registry.cStateKey === null || connectionsManager.cSender || !this.cTarget) return null
    const key = `${this.stateId} ${this.manager.cTransmitDeviceId}`
    if (this.cache?.key !== key) {
      this.cache = { key, ways: sortJobs([...this.jobs.values()], job => this.isDirect(job)) }
    }
    const bestJobs = this.cache.ways.flatMap(jobs => this.findNext(jobs) ?? [])
    return findBestJob(bestJobs.filter(job => this.getQuality(job)?.unblockAt === null))
  }

  /** Tens of thousands may wait for an own device that was off for long: they are not compared anew after each one. */
  private findNext(jobs: Job[]): Job | undefined {
    while (jobs.length && !this.jobs.has(jobs.at(-1)!.id)) jobs.pop()
    return jobs.at(-1)
  }

  @bind registerJob(job: Job) {
    const before = this.jobs.get(job.id)
    if (before) this.manager.unregisterIndex(before)
    this.jobs.set(job.id, job)
    this.manager.registerIndex(job)
    this.stateId++
    if (!wantsPush(job)) return
    if (!this.pushStatuses.has(job.id)) this.pushStatuses.set(job.id, false)
    this.checkJobPush(job.id)
  }

  /** False when it has left already. */
  @bind unregisterJob(id: string): boolean {
    const job = this.jobs.get(id)
    if (!job) return false
    this.jobs.delete(id)
    this.pushStatuses.delete(id)
    this.manager.unregisterIndex(job)
    if (!this.jobs.size) this.manager.destroyPendingChannel(this.id)
    return true
  }

  @bind checkJobPush(jobId: string) {
    if (this.cPushCondition) this.checkPush(jobId, true)
  }

  @bind checkPush(jobId: string, trigger = false) {
    const job = this.jobs.get(jobId)
    if (!job || this.pushStatuses.get(jobId)) return
    const common = { channelId: this.id, jobsIds: [jobId] }
    if (job.type === JobType.DeliverQmailToExternalUser) {
      if (this.isLeftToOther(job)) return
      const targetDeviceId = this.getTarget(job)?.deviceId ?? null
      this.manager.queuePush({ type: 'external', receiverUserId: this.id, targetDeviceId, ...common })
    } else if (job.type === JobType.SyncQmailToInternalDevice && job.senderId) {
      this.manager.queuePush({ type: 'internal', requesterUserId: job.senderId, targetDeviceId: this.id, ...common })
    } else return
    this.pushStatuses.set(jobId, true)
    if (trigger) this.manager.debouncedTriggerPushes()
  }

  /** An own device that delivers a message also announces it. */
  protected isLeftToOther(_job: Job) {
    return false
  }

  @bind checkPushes(sendPush: boolean) {
    if (!sendPush || !this.pushStatuses.size) return
    for (const jobId of this.pushStatuses.keys()) this.checkPush(jobId)
    this.manager.debouncedTriggerPushes()
  }

  @bind confirmPushes(jobsIds: readonly string[]) {
    for (const id of jobsIds) {
      this.pushStatuses.delete(id)
      const job = this.jobs.get(id)
      if (job) job.sentPush = true
    }
  }

  @bind @log() unblockChannel() {
    if (this.cTarget) this.manager.unblockChannel(getTransceiverId(this.cTarget.deviceId, this.cTarget.userId))
    this.manager.registry.wakeJobs([...this.jobs.values()])
  }
}

/** For one of the user's own devices. */
export class InternalJobsChannel extends JobsChannel {
  constructor(id: string, session: SessionStore) {
    super(id, session)
    this.watchPushCondition()
  }

  @computedStruct get cTarget(): Target | null {
    const { devicesStore } = this._session
    const isOnline = devicesStore?.oOnlineDevices.includes(this.id)
    return isOnline && !devicesStore?.oDevices.get(this.id)?.isBlocked
      ? { deviceId: this.id, userId: this._session.userId }
      : null
  }

  @computed get cSupportsPushNotifications(): boolean {
    return supportsPushes(this._session.devicesStore?.oDevices.get(this.id))
  }

  @computed get cPushCondition(): boolean {
    if (!this.cSupportsPushNotifications || this.manager.cBusy) return false
    return isPushDue(!this.cTarget, Boolean(this.cTarget), this.activity, this.id)
  }
}

/** For one receiver; it follows whether and where that person can be reached. */
export class ExternalJobsChannel extends JobsChannel {
  private readonly waitingTimer: ReturnType<typeof setTimeout>

  /** Both are undefined until the server has told them. */
  @observable accessor oComStatus: boolean | undefined = undefined
  @observable accessor oActiveDeviceId: ActiveDevice = undefined

  constructor(id: string, session: SessionStore) {
    super(id, session)
    // All receivers are to be compared before the first job starts, but one without an answer must not stop the others.
    this.manager.addPendingExternalChannel(id)
    this.waitingTimer = setTimeout(this.endWaiting, FIRST_STATUSES_WAIT_MS)
    session.comStatusesStore.subscribe(id, this.handleComStatusChange)
    session.activeDeviceStatusesStore.subscribe(id, this.handleActiveDeviceStatusChange)
    this.setupReactions(
      when(() => this.oComStatus !== undefined && this.oActiveDeviceId !== undefined, this.endWaiting),
    )
    this.watchPushCondition()
  }

  /** While the connection to the server is lost, nobody knows. */
  protected override get isRefused() {
    return this.isBlocked || (this.oComStatus === false && this.oActiveDeviceId !== false)
  }

  private get isBlocked() {
    return Boolean(this._session.contactsStore.oBlocks.has(this.id))
  }

  @bind private endWaiting() {
    clearTimeout(this.waitingTimer)
    this.manager.removePendingExternalChannel(this.id)
  }

  @computedStruct get cTarget(): Target | null {
    return this.findTarget(this.manager.cTransmitDeviceId)
  }

  override getTarget(job: Job): Target | null {
    return this.isDirect(job) ? this.findTarget(null) : this.cTarget
  }

  /** That device has refused it, or has left it to this one. */
  protected override isDirect(job: Job) {
    return isDelivery(job) && Boolean(job.isDirect || (job.deviceId && job.deviceId === this.manager.cTransmitDeviceId))
  }

  private findTarget(transmitDeviceId: string | null): Target | null {
    const { id: receiverId, oComStatus: comStatus, oActiveDeviceId: activeDeviceId } = this
    const receiver = { receiverId, comStatus, activeDeviceId }
    const target = getDeliveryTarget(this._session.userId, transmitDeviceId, receiver)
    // Links to somebody whom the user has blocked end as they begin: the job would be the next one again, for ever.
    return target?.userId === receiverId && this.isBlocked ? null : target
  }

  protected override isLeftToOther(job: Job) {
    return isDelivery(job) && Boolean(job.takenBy || (this.manager.cTransmitDeviceId && !this.isDirect(job)))
  }

  @computed get cPushCondition(): boolean {
    this.manager.registry.observeJobs()
    if (!this.oComStatus || this.manager.cBusy) return false
    if ([...this.jobs.values()].every(job => this.isLeftToOther(job))) return false
    return isPushDue(this.oActiveDeviceId === null, Boolean(this.oActiveDeviceId), this.activity, this.id)
  }

  @bind handleComStatusChange(_id: string, status: boolean) {
    this.setComStatus(status)
  }
  @bind handleActiveDeviceStatusChange(_id: string, device: string | null | false) {
    this.setActiveDeviceId(readActiveDevice(device))
  }

  @bind override destroy() {
    super.destroy()
    this._session.comStatusesStore.unsubscribe(this.id, this.handleComStatusChange)
    this._session.activeDeviceStatusesStore.unsubscribe(this.id, this.handleActiveDeviceStatusChange)
    this.endWaiting()
  }

  @actionBound @log('value') setComStatus(value: boolean) {
    this.oComStatus = value
  }
  @actionBound @log('value') setActiveDeviceId(value: ActiveDevice) {
    this.oActiveDeviceId = value
  }
}
