import { actionBound, computed, createAtom, observable } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, logAs } from 'src/core/base/decorators'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { getChannelId, isDelivery, isInternalChannel, JobGroups } from './job-rules'
import type { JobsChannel } from './jobs-channel'

/**
 * Who holds which job, and whether they may be changing. Jobs are held in plain maps: they change only while the busy
 * counter is raised, and whoever reads them does so again when `cStateKey` changes.
 */
export class JobsRegistry {
  readonly _id = makeTraceId('JobsRegistry')
  readonly pendingChannels = new Map<string, JobsChannel>()
  readonly failedChannels = new JobGroups()
  /** Pending and failed jobs by message, by message and receiver, and by message and own device. */
  readonly messageIndex = new JobGroups()
  readonly messageReceiverIndex = new JobGroups()
  readonly messageDeviceIndex = new JobGroups()
  /** Deliveries that wait for a part of a message, by that message. */
  readonly lackingIndex = new JobGroups()
  /** Deliveries that another own device makes, by that device. */
  readonly takenIndex = new JobGroups()
  /** How many parts of messages have come to this device so far. */
  partsCount = 0
  countersCache = { pending: 0, failed: { total: 0, external: 0 } }
  /** Stands for all the maps above; it changes at the end of each busy period. */
  private readonly jobsAtom = createAtom('Jobs')
  private periodsCount = 0

  @observable accessor oBusy = 0
  /** There may be thousands: who was invited is waited for without end. */
  readonly oPendingExternalChannels = observable.set<string>()

  constructor(
    private readonly session: Pick<SessionStore, 'oRegisteredToSocket'>,
    private readonly makeChannel: (job: Job) => JobsChannel,
  ) {}

  @computed get cHasPendingExternalChannels(): boolean {
    return this.oPendingExternalChannels.size > 0
  }
  @computed get cBusy(): boolean {
    return this.oBusy > 0 || !this.session.oRegisteredToSocket || this.cHasPendingExternalChannels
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

  /** For a computed value that reads the plain maps. */
  @bind observeJobs() {
    this.jobsAtom.reportObserved()
  }

  get pendingJobs(): Job[] {
    return [...this.pendingChannels.values()].flatMap(({ jobs }) => [...jobs.values()])
  }
  get failedJobs(): Job[] {
    return [...this.failedChannels.keys()].flatMap(id => this.failedChannels.list(id))
  }

  findJob(channelId: string, jobId: string): Job | null {
    this.observeJobs() // it may end while somebody looks at it
    const pending = this.pendingChannels.get(channelId)?.jobs.get(jobId)
    return pending ?? this.failedChannels.get(channelId)?.get(jobId) ?? null
  }

  @actionBound @logAs('incrementBusy', 'busy') updateBusy(busy: boolean) {
    this.oBusy += busy ? 1 : -1
    if (busy) return
    this.periodsCount++
    this.jobsAtom.reportChanged()
  }

  /** No job starts before the work is done, and whatever comes of it the next ones can. */
  @bind async whileBusy<T>(work: () => Promise<T>): Promise<T> {
    this.updateBusy(true)
    try {
      return await work()
    } finally {
      this.updateBusy(false)
    }
  }

  change<T>(work: () => T): T {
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
  @bind wakeJobs(jobs: readonly Job[]) {
    const resting = jobs.filter(({ refused }) => refused?.until)
    if (!resting.length) return
    this.change(() => {
      for (const job of resting) this.registerPendingJob({ ...job, refused: { ...job.refused!, until: null } })
    })
  }
  /** Something of this message has come: what has waited for it goes on. */
  @bind handlePartArrived(messageId: string) {
    this.partsCount++
    const jobs = this.lackingIndex.list(messageId)
    if (jobs.length)
      this.change(() => jobs.forEach(job => this.registerPendingJob({ ...job, lacks: undefined } as Job)))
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
    const channel = this.makeChannel(job)
    this.pendingChannels.set(id, channel)
    return channel
  }
  @bind destroyPendingChannel(id: string) {
    this.pendingChannels.get(id)?.destroy()
    this.pendingChannels.delete(id)
  }

  private getIndexKeys(job: Job): [index: JobGroups, key: string][] {
    if (!('messageId' in job) || ('readIds' in job && job.readIds)) return [] // no news of a single message
    const { messageId } = job
    if (!isDelivery(job)) {
      return [
        [this.messageIndex, messageId],
        [this.messageDeviceIndex, `${messageId}-${job.deviceId}`],
      ]
    }
    return [
      [this.messageIndex, messageId],
      [this.messageReceiverIndex, `${messageId}-${job.receiverId}`],
      ...(job.takenBy && !job.failed ? [[this.takenIndex, job.takenBy] as [JobGroups, string]] : []),
      ...((!job.failed && job.lacks?.messagesIds) || []).map((id): [JobGroups, string] => [this.lackingIndex, id]),
    ]
  }
  @bind registerIndex(job: Job) {
    for (const [index, key] of this.getIndexKeys(job)) index.put(key, job)
  }
  @bind unregisterIndex(job: Job) {
    for (const [index, key] of this.getIndexKeys(job)) index.take(key, job.id)
  }

  @actionBound addPendingExternalChannel(id: string) {
    this.oPendingExternalChannels.add(id)
  }
  @actionBound removePendingExternalChannel(id: string) {
    this.oPendingExternalChannels.delete(id)
  }
}
