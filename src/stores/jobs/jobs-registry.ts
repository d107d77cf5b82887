import { actionBound, computed, createAtom, observable, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { ConnectionsManager } from '../transfer/connections-manager'
import { getChannelId, isDelivery, isInternalChannel, isJobInternal, JobGroups } from './job-rules'
import { ExternalJobsChannel, InternalJobsChannel, type JobsChannel } from './jobs-channel'
import { getTargetQuality, type TargetQuality, worsenQuality } from './target-quality'

/** A job that a question of the jobs panel is about. */
type JobRequest = { channelId: string; jobId: string }

const MAX_LOG_LINES = 1000

const appendLine = (lines: readonly string[], line: string) => [...lines.slice(1 - MAX_LOG_LINES), line]

/**
 * Who holds which job, and how good the ways to the targets are. Jobs are held in plain maps: they change only while the
 * busy counter is raised, and whoever reads them does so again when `cStateKey` changes.
 */
export abstract class JobsRegistry extends BaseStore {
  readonly pendingChannels = new Map<string, JobsChannel>()
  readonly failedChannels = new JobGroups()
  /** Pending and failed jobs by message, by message and receiver, and by message and own device. */
  readonly messageIndex = new JobGroups()
  readonly messageReceiverIndex = new JobGroups()
  readonly messageDeviceIndex = new JobGroups()
  countersCache = { pending: 0, failed: { total: 0, external: 0 } }
  /** Stands for all the maps above; it changes at the end of each busy period. */
  private readonly jobsAtom = createAtom('Jobs')
  private periodsCount = 0

  @observable accessor oBusy = 0
  @observableRef accessor oPendingExternalChannels: readonly string[] = []
  @observableRef accessor oTargetsQuality: ReadonlyMap<string, TargetQuality> = new Map()
  @observableRef accessor oSendLogs: readonly string[] = []
  @observableRef accessor oReceiveLogs: readonly string[] = []

  @observable accessor oRequestDeleteAllPendingJobs = false
  @observable accessor oRequestDeleteAllFailedJobs = false
  @observable accessor oRequestDeleteChannelPendingJobs: string | null = null
  @observable accessor oRequestDeleteChannelFailedJobs: string | null = null
  @observableRef accessor oRequestChangeJobPriority: JobRequest | null = null
  @observableRef accessor oRequestDeleteJob: JobRequest | null = null

  constructor(
    readonly _session: SessionStore,
    readonly connectionsManager: ConnectionsManager,
  ) {
    super('JobsManager')
  }

  @computed get cHasPendingExternalChannels(): boolean {
    return this.oPendingExternalChannels.length > 0
  }
  @computed get cBusy(): boolean {
    return this.oBusy > 0 || !this._session.oRegisteredToSocket || this.cHasPendingExternalChannels
  }
  /** Null while jobs may be changing; afterwards another number than before. */
  @computed get cStateKey(): number | null {
    this.observeJobs()
    return this.cBusy ? null : this.periodsCount
  }

  @computed get cPendingJobsCount(): number {
    if (this.cStateKey !== null) {
      this.countersCache.pending = [...this.pendingChannels.values()].reduce((sum, { count }) => sum + count, 0)
    }
    return this.countersCache.pending
  }
  @computed get cFailedJobsCount(): { total: number; external: number } {
    if (this.cStateKey !== null) {
      const count = (ids: string[]) => ids.reduce((sum, id) => sum + this.failedChannels.get(id)!.size, 0)
      const ids = [...this.failedChannels.keys()]
      this.countersCache.failed = { total: count(ids), external: count(ids.filter(id => !isInternalChannel(id))) }
    }
    return this.countersCache.failed
  }

  @computed get cChangeJobPriority(): Job | null {
    return this.findJob(this.oRequestChangeJobPriority)
  }
  @computed get cDeleteJob(): Job | null {
    return this.findJob(this.oRequestDeleteJob)
  }

  /** For a computed value that reads the plain maps. */
  observeJobs() {
    this.jobsAtom.reportObserved()
  }

  private findJob(request: JobRequest | null): Job | null {
    if (!request) return null
    this.observeJobs() // the job may end while the question about it stands
    const { channelId, jobId } = request
    const pending = this.pendingChannels.get(channelId)?.jobs.get(jobId)
    return pending ?? this.failedChannels.get(channelId)?.get(jobId) ?? null
  }

  @actionBound @log('incrementBusy', ['busy']) updateBusy(busy: boolean) {
    this.oBusy += busy ? 1 : -1
    if (busy) return
    this.periodsCount++
    this.jobsAtom.reportChanged()
  }

  /** No job starts before the work is done, and whatever comes of it the next ones can. */
  protected async whileBusy<T>(work: () => Promise<T>): Promise<T> {
    this.updateBusy(true)
    try {
      return await work()
    } finally {
      this.updateBusy(false)
    }
  }

  protected change<T>(work: () => T): T {
    this.updateBusy(true)
    try {
      return work()
    } finally {
      this.updateBusy(false)
    }
  }

  @bind registerPendingJob(job: Job) {
    this.getOrCreatePendingChannel(job).registerJob(job)
  }
  /** Those that rest may start at once. */
  wakeJobs(jobs: readonly Job[]) {
    const resting = jobs.filter(({ noRoom }) => noRoom?.until)
    if (!resting.length) return
    this.change(() => {
      for (const job of resting) this.registerPendingJob({ ...job, noRoom: { ...job.noRoom!, until: null } })
    })
  }
  /** False when it has left already. */
  @bind unregisterPendingJob(job: Job): boolean {
    return this.pendingChannels.get(getChannelId(job))?.unregisterJob(job.id) ?? false
  }
  @bind registerFailedJob(job: Job) {
    this.registerIndex(job)
    this.failedChannels.put(getChannelId(job), job)
  }
  /** False when it has left already. */
  @bind unregisterFailedJob(job: Job): boolean {
    if (!this.failedChannels.take(getChannelId(job), job.id)) return false
    this.unregisterIndex(job)
    return true
  }

  @bind getOrCreatePendingChannel(job: Job): JobsChannel {
    const id = getChannelId(job)
    const existing = this.pendingChannels.get(id)
    if (existing) return existing
    const channel = new (isJobInternal(job) ? InternalJobsChannel : ExternalJobsChannel)(id, this._session)
    this.pendingChannels.set(id, channel)
    return channel
  }
  @bind destroyPendingChannel(id: string) {
    this.pendingChannels.get(id)?.destroy()
    this.pendingChannels.delete(id)
  }

  private getIndexKeys(job: Job): [index: JobGroups, key: string][] {
    if (!('messageId' in job)) return []
    const { messageId } = job
    return [
      [this.messageIndex, messageId],
      isDelivery(job)
        ? [this.messageReceiverIndex, `${messageId}-${job.receiverId}`]
        : [this.messageDeviceIndex, `${messageId}-${job.deviceId}`],
    ]
  }
  @bind registerIndex(job: Job) {
    for (const [index, key] of this.getIndexKeys(job)) index.put(key, job)
  }
  @bind unregisterIndex(job: Job) {
    for (const [index, key] of this.getIndexKeys(job)) index.take(key, job.id)
  }

  @bind addPendingExternalChannel(id: string) {
    this.setPendingExternalChannels([...new Set([...this.oPendingExternalChannels, id])])
  }
  @bind removePendingExternalChannel(id: string) {
    if (!this.oPendingExternalChannels.includes(id)) return
    this.setPendingExternalChannels(this.oPendingExternalChannels.filter(other => other !== id))
  }

  private setTargetQuality(id: string, entry: TargetQuality) {
    this.setTargetsQuality(new Map(this.oTargetsQuality).set(id, entry))
  }

  /** After a job that came through. */
  @bind @log('updateTargetQuality', ['id', 'quality']) updateTargetQuality(id: string, quality: number) {
    this.updateSendLogs(`QUALITY: ${quality}`)
    this.setTargetQuality(id, { quality, unblockAt: null, blocksCount: 0 })
  }

  /** After a time-out. */
  @bind @log('decreaseTargetQuality', ['id']) decreaseTargetQuality(id: string) {
    const entry = worsenQuality(getTargetQuality(this.oTargetsQuality, id), Date.now())
    const blocked = entry.unblockAt === null ? '' : `(BLOCKED ${entry.blocksCount})`
    this.updateSendLogs(`QUALITY: ${entry.quality}${blocked}`)
    this.setTargetQuality(id, entry)
  }

  @bind @log('unblockChannel', ['id']) unblockChannel(id: string) {
    const entry = this.oTargetsQuality.get(id)
    if (entry && entry.unblockAt !== null) this.setTargetQuality(id, { ...entry, unblockAt: null })
  }

  @bind @log('handleChannelsUnblockInterval', ['force']) handleChannelsUnblockInterval(force = false) {
    const isDue = ({ unblockAt }: TargetQuality) => unblockAt !== null && (force || unblockAt <= Date.now())
    const entries = [...this.oTargetsQuality]
    if (!entries.some(([, entry]) => isDue(entry))) return
    this.setTargetsQuality(
      new Map(entries.map(([id, entry]) => [id, isDue(entry) ? { ...entry, unblockAt: null } : entry])),
    )
  }

  @actionBound updateSendLogs(line: string) {
    this.oSendLogs = appendLine(this.oSendLogs, line)
  }
  @actionBound updateReceiveLogs(line: string) {
    this.oReceiveLogs = appendLine(this.oReceiveLogs, line)
  }
  @actionBound private setPendingExternalChannels(value: readonly string[]) {
    this.oPendingExternalChannels = value
  }
  @actionBound @log('setTargetsQuality', ['value']) setTargetsQuality(value: ReadonlyMap<string, TargetQuality>) {
    this.oTargetsQuality = value
  }

  @actionBound @log('setRequestDeleteAllPendingJobs', ['value']) setRequestDeleteAllPendingJobs(value: boolean) {
    this.oRequestDeleteAllPendingJobs = value
  }
  @actionBound @log('setRequestDeleteAllFailedJobs', ['value']) setRequestDeleteAllFailedJobs(value: boolean) {
    this.oRequestDeleteAllFailedJobs = value
  }
  @actionBound
  @log('setRequestDeleteChannelPendingJobs', ['value'])
  setRequestDeleteChannelPendingJobs(value: string | null) {
    this.oRequestDeleteChannelPendingJobs = value
  }
  @actionBound
  @log('setRequestDeleteChannelFailedJobs', ['value'])
  setRequestDeleteChannelFailedJobs(value: string | null) {
    this.oRequestDeleteChannelFailedJobs = value
  }
  @actionBound @log('setRequestChangeJobPriority', ['value']) setRequestChangeJobPriority(value: JobRequest | null) {
    this.oRequestChangeJobPriority = value
  }
  @actionBound @log('setRequestDeleteJob', ['value']) setRequestDeleteJob(value: JobRequest | null) {
    this.oRequestDeleteJob = value
  }
}
