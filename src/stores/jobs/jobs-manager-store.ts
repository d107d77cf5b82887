import { computed, reaction } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { debounce } from 'src/core/debounce'
import { bind, log } from 'src/core/decorators'
import { JobFailReason, JobType } from 'src/core/job-enums'
import { DeliverStatus } from 'src/core/message-enums'
import type { Job } from 'src/storage/records'
import type { DevicesById } from '../devices/device-roles'
import type { SessionStore } from '../session/session-store'
import type { ConnectionsManager } from '../transfer/connections-manager'
import {
  compareJobs,
  type Delivery,
  getChannelId,
  isDelivery,
  isInternalChannel,
  isJobAutodelete,
  isJobExpired,
  isJobInternal,
} from './job-rules'
import { JobsMaker } from './jobs-maker'
import { getPushReceivers, mergePush, type PendingPush, type PushBatch } from './pending-pushes'
import { getRestEnd, type TargetQuality, UNBLOCK_CHECK_MS } from './target-quality'

const PUSH_DEBOUNCE_MS = 1000
const JOBS_CHECK_INTERVAL_MS = 240 * 60_000
const JOBS_CHUNK_SIZE = 1000

/** What the end of a job still asks for in the databases. */
type JobPostActions = {
  statusesUpdates: { messageId: string; receiverId: string; status: DeliverStatus.Failed | null }[]
  createJobs: Job[]
  deleteJobs: string[]
}

type JobBulkAction = { method: 'failJob' | 'deleteJob' | 'recreateFailedJob'; job: Job }

const NEWS = JobType.SyncQmailStatusesToInternalDevice
const isNews = ({ type }: Job) => type === NEWS

const joinPostActions = (list: readonly JobPostActions[]): JobPostActions => ({
  statusesUpdates: list.flatMap(actions => actions.statusesUpdates),
  createJobs: list.flatMap(actions => actions.createJobs),
  deleteJobs: list.flatMap(actions => actions.deleteJobs),
})

/**
 * Runs the jobs of one user, one at a time, and books how each one ends. A row leaves the database only after all that
 * had to follow is stored: what breaks off in between is done again after the next start.
 */
export class JobsManagerStore extends JobsMaker {
  static readonly getChannelId = getChannelId
  static readonly isJobInternal = isJobInternal
  static readonly isInternalChannel = isInternalChannel
  static readonly compareJobs = compareJobs

  pushes: PushBatch = { external: [], internal: [] }
  readonly debouncedTriggerPushes = debounce(() => void this.triggerPushes(), PUSH_DEBOUNCE_MS)
  private readonly jobsCheckInterval = setInterval(() => this.handleJobsCheckInterval(), JOBS_CHECK_INTERVAL_MS)
  private readonly unblockInterval = setInterval(() => this.handleUnblockInterval(), UNBLOCK_CHECK_MS)

  constructor(session: SessionStore, connectionsManager: ConnectionsManager) {
    super(session, connectionsManager)
    const { devicesStore } = session
    this.setupReactions(
      reaction(() => this.cBestJob, this.handleBestJobChanged),
      reaction(
        () => !this.cBusy && !connectionsManager.cSender && !this.cBestJob,
        isIdle => isIdle && this.handleChannelsUnblockInterval(true),
      ),
      ...(devicesStore ? [reaction(() => devicesStore.oDevices, this.handleInternalDevicesChanged)] : []),
    )
  }

  /** The job that may start now. */
  @computed get cBestJob(): Job | null {
    if (this.cStateKey === null || this.connectionsManager.cSender) return null
    let best: { job: Job; quality: TargetQuality | null } | null = null
    for (const channel of this.pendingChannels.values()) {
      const job = channel.cBestJob
      if (!job) continue
      const order = best ? compareJobs(best.job, job, best.quality, channel.getQuality(job)) : 1
      if (order > 0) best = { job, quality: channel.getQuality(job) }
    }
    return best?.job ?? null
  }

  @bind private handleBestJobChanged(job: Job | null) {
    if (!job) return
    try {
      this.connectionsManager.handleExecuteJob(job)
    } catch (error) {
      console.error('A job could not be started', job, error) // as the best one it would hold up all others
      void this.executePostActions(this.failJob(job, JobFailReason.Error))
    }
  }

  @bind @log('initializeFromDb') async initializeFromDb(): Promise<void> {
    const { db, communicationStore } = this._session
    await this.whileBusy(async () => {
      const now = Date.now()
      const rows = await db.jobs.Job.read.all()
      const jobs = rows.filter(job => !this.pendingChannels.get(getChannelId(job))?.jobs.has(job.id))
      jobs.forEach(this.registerPendingJob) // at once: a message that is deleted meanwhile takes its jobs along
      await this.dropOrphans(jobs)
      await communicationStore.finishDeletions().catch(error => console.error('Deleted messages remain', error))
      const actions = jobs.flatMap(job => {
        const method = this.getTimeAction(job, now)
        return method ? { method, job } : []
      })
      await this.executeWithChunks(actions)
    })
    // Devices may have left the list while the app was closed.
    this.handleInternalDevicesChanged(this._session.devicesStore?.oDevices)
  }

  /**
   * Jobs are stored before their message, and leave after it: what broke off in between has nothing to deliver, or
   * nobody to deliver it to.
   */
  private async dropOrphans(jobs: readonly Job[]) {
    const { db } = this._session
    const messagesIds = [...new Set(jobs.flatMap(job => ('messageId' in job ? job.messageId : [])))]
    const receivers = await db.MessageReceiver.read.contactsIds(messagesIds)
    const stored = await db.Message.read.authorsIds(messagesIds)
    const orphans = jobs.filter(job => 'messageId' in job && !isNews(job) && !stored.has(job.messageId))
    orphans.forEach(this.unregisterPendingJob)
    await db.jobs.Job.delete.byIds(orphans.map(({ id }) => id))
    const isForNobody = (job: Job) =>
      isDelivery(job) && stored.has(job.messageId) && !receivers.get(job.messageId)?.has(job.receiverId)
    this.dropJobs(jobs.filter(isForNobody))
  }

  @bind isJobExpired(job: Job, now: number): boolean {
    return isJobExpired(job, now, this._session.userSettingsStore)
  }
  @bind isJobAutodelete(job: Job, now: number): boolean {
    return isJobAutodelete(job, now, this._session.userSettingsStore)
  }

  private getTimeAction(job: Job, now: number): JobBulkAction['method'] | null {
    if (this.isJobAutodelete(job, now)) return 'deleteJob'
    return !job.failed && this.isJobExpired(job, now) ? 'failJob' : null
  }

  private get pendingJobs() {
    return [...this.pendingChannels.values()].flatMap(({ jobs }) => [...jobs.values()])
  }
  private get failedJobs() {
    return [...this.failedChannels.keys()].flatMap(id => this.failedChannels.list(id))
  }

  @bind @log('handleJobsCheckInterval') handleJobsCheckInterval() {
    const now = Date.now()
    const actions = [...this.pendingJobs, ...this.failedJobs].flatMap(job => {
      const method = this.getTimeAction(job, now)
      return method ? { method, job } : []
    })
    void this.executeWithChunks(actions)
  }

  private handleUnblockInterval() {
    this.handleChannelsUnblockInterval()
    const now = Date.now()
    this.wakeJobs(this.pendingJobs.filter(({ noRoom }) => noRoom?.until && noRoom.until <= now))
  }

  /** A list without any device is not known yet: this one always stands in it. */
  @bind @log('handleInternalDevicesChanged') handleInternalDevicesChanged(devices: DevicesById | undefined) {
    if (!devices?.size) return
    this.run(
      'deleteJob',
      [...this.pendingJobs, ...this.failedJobs].filter(job => isJobInternal(job) && !devices.has(getChannelId(job))),
    )
  }

  @bind @log('finishJob', ['job', 'internalConnection', 'partially']) async finishJob(
    job: Job,
    internalConnection: boolean,
    partially = false,
  ): Promise<void> {
    await this.whileBusy(async () => {
      this.unregisterPendingJob(job)
      const deleteJobs = [job.id]
      let createJobs: Job[] = []
      if (isDelivery(job) && !partially) {
        if (internalConnection) deleteJobs.push(...(await this.handOver(job)))
        else createJobs = await this.noteDelivery(job)
      }
      await this._session.db.jobs.Job.createDeleteMultiple(createJobs, deleteJobs)
    }).catch(error => console.error('The end of a job was not stored', job, error))
  }

  /** Another own device delivers the message to everybody from now on: the ids of the jobs that are left to it. */
  private async handOver({ messageId }: Delivery): Promise<string[]> {
    const others = this.messageIndex.list(messageId)
    others.filter(job => !job.failed).forEach(this.unregisterPendingJob)
    await this._session.communicationStore.updateMessageReceiversDelegated(messageId)
    return others.map(({ id }) => id)
  }

  /** The jobs that tell the user's other devices. */
  private async noteDelivery(job: Delivery): Promise<Job[]> {
    const { messageId, receiverId } = job
    const time = Date.now() + this._session._root.socketApi.serverTimeDelta
    await this._session.communicationStore.updateMessageReceiverDeliverTime(messageId, receiverId, time)
    return this.registerStatusJobs(job)
  }

  private registerStatusJobs({ messageId, deviceId }: Pick<Delivery, 'messageId' | 'deviceId'>): Job[] {
    const jobs = this.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
    jobs.forEach(this.registerPendingJob)
    return jobs
  }

  /** Others go ahead. What an own device doesn't deliver for this one, this one delivers by itself. */
  @bind @log('handleRefusal', ['job', 'internalConnection']) handleRefusal(job: Job, internalConnection: boolean) {
    this.change(() => {
      const current = this.pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
      if (!current) return
      if (isDelivery(current) && internalConnection) return this.registerPendingJob({ ...current, isDirect: true })
      const times = current.noRoom?.times ?? 0
      this.registerPendingJob({ ...current, noRoom: { times: times + 1, until: getRestEnd(times, Date.now()) } })
    })
  }

  private stopSenderOf(job: Job) {
    const sender = this.connectionsManager.cSender
    if (sender?.job.id === job.id && !sender.destroyed) sender.stop()
  }

  /** The receiver of a delivery gets another status, here and on the user's other devices. */
  private changeStatus(job: Job, status: DeliverStatus.Failed | null): JobPostActions {
    if (!isDelivery(job)) return { statusesUpdates: [], createJobs: [], deleteJobs: [] }
    const { messageId, receiverId } = job
    return {
      statusesUpdates: [{ messageId, receiverId, status }],
      createJobs: this.registerStatusJobs(job),
      deleteJobs: [],
    }
  }

  /**
   * The row stays: after the next start the job is tried again, if its time isn't up. A job that came through since
   * somebody looked has not failed.
   */
  @bind @log('failJob', ['job', 'reason']) failJob(job: Job, reason: JobFailReason): JobPostActions {
    return this.change(() => {
      if (!this.unregisterPendingJob(job)) return joinPostActions([])
      this.stopSenderOf(job)
      this.registerFailedJob({ ...job, failed: reason })
      const { panelsStore } = this._session
      if (isDelivery(job) && !panelsStore.cJobsIsVisible) panelsStore.enableJobsPanel()
      return this.changeStatus(job, DeliverStatus.Failed)
    })
  }

  @bind @log('recreateJob', ['job']) recreateFailedJob(job: Job): JobPostActions {
    return this.change(() => {
      if (!this.unregisterFailedJob(job)) return joinPostActions([])
      const { sentPush: _sentPush, failed: _failed, noRoom: _noRoom, ...kept } = job
      const next = { ...kept, id: crypto.randomUUID(), createdAt: Date.now() } as Job
      const actions = this.changeStatus(job, null)
      this.registerPendingJob(next)
      return { ...actions, createJobs: [...actions.createJobs, next], deleteJobs: [job.id] }
    })
  }

  /** Who deletes a delivery that is still waiting gives up on its receiver. */
  @bind @log('deleteJob', ['job', 'keepReceiverStatus']) deleteJob(
    job: Job,
    keepReceiverStatus = false,
  ): JobPostActions {
    return this.change(() => {
      const isKnown = job.failed ? this.unregisterFailedJob(job) : this.unregisterPendingJob(job)
      if (!isKnown) return joinPostActions([]) // it came through meanwhile
      this.stopSenderOf(job)
      const isGivenUp = !keepReceiverStatus && !job.failed
      const actions = isGivenUp ? this.changeStatus(job, DeliverStatus.Failed) : joinPostActions([])
      return { ...actions, deleteJobs: [job.id] }
    })
  }

  /** The database layer tells the user of a failure; the jobs go on with what is in memory. */
  @bind async executePostActions({ statusesUpdates, createJobs, deleteJobs }: JobPostActions): Promise<void> {
    const { db, chatStore } = this._session
    try {
      if (statusesUpdates.length) await db.MessageReceiver.update.statuses(statusesUpdates)
      for (const { messageId, receiverId, status } of statusesUpdates) {
        chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, { deliverStatus: status })
      }
      await db.jobs.Job.createDeleteMultiple(createJobs, deleteJobs)
    } catch (error) {
      console.error('Changes of jobs were not stored', error)
    }
  }

  /** In slices: each one is written before the next one begins. */
  @bind async executeWithChunks(actions: readonly JobBulkAction[]): Promise<void> {
    if (!actions.length) return
    await this.whileBusy(async () => {
      for (let start = 0; start < actions.length; start += JOBS_CHUNK_SIZE) {
        const results = actions
          .slice(start, start + JOBS_CHUNK_SIZE)
          .map(({ method, job }) =>
            method === 'failJob' ? this.failJob(job, JobFailReason.Expired) : this[method](job),
          )
        await this.executePostActions(joinPostActions(results))
      }
    })
  }

  private run(method: JobBulkAction['method'], jobs: readonly Job[]) {
    void this.executeWithChunks(jobs.map(job => ({ method, job })))
  }

  @bind @log('failAllJobs') failAllJobs() {
    this.run('failJob', this.pendingJobs)
  }
  @bind @log('deleteAllPendingJobs') deleteAllPendingJobs() {
    this.run('deleteJob', this.pendingJobs)
  }
  @bind @log('deleteChannelPendingJobs', ['channelId']) deleteChannelPendingJobs(channelId: string) {
    this.run('deleteJob', [...(this.pendingChannels.get(channelId)?.jobs.values() ?? [])])
  }
  @bind @log('deleteAllFailedJobs') deleteAllFailedJobs() {
    this.run('deleteJob', this.failedJobs)
  }
  @bind @log('deleteChannelFailedJobs', ['channelId']) deleteChannelFailedJobs(channelId: string) {
    this.run('deleteJob', this.failedChannels.list(channelId))
  }
  @bind @log('recreateAllFailedJobs') recreateAllFailedJobs() {
    this.run('recreateFailedJob', this.failedJobs)
  }
  @bind @log('recreateChannelFailedJobs', ['channelId']) recreateChannelFailedJobs(channelId: string) {
    this.run('recreateFailedJob', this.failedChannels.list(channelId))
  }

  /** Of own messages the user's other devices still hear: they may have left the delivery to this one. */
  @bind @log('deleteMessageJobs', ['messagesIds']) deleteMessageJobs(
    messagesIds: readonly string[],
    ownIds: ReadonlySet<string> = new Set(),
  ) {
    const jobs = messagesIds.flatMap(id => this.messageIndex.list(id).filter(job => !(ownIds.has(id) && isNews(job))))
    this.dropJobs(jobs)
  }
  @bind
  @log('deleteMessageReceiverJobs', ['messagesIds', 'receiverId'])
  deleteMessageReceiverJobs(messagesIds: readonly string[], receiverId: string) {
    this.dropJobs(messagesIds.flatMap(id => this.messageReceiverIndex.list(`${id}-${receiverId}`)))
  }

  private dropJobs(jobs: readonly Job[]) {
    if (!jobs.length) return
    const actions = this.change(() => {
      const results = jobs.map(job => this.deleteJob(job, true))
      const left = jobs.filter(job => isDelivery(job) && job.deviceId) as Delivery[]
      return joinPostActions([...results, ...left.map(job => this.giveBack(job))])
    })
    void this.executePostActions(actions)
  }

  /** The own device that has left this delivery to this one hears that it is its own again. */
  private giveBack({ messageId, deviceId }: Delivery): JobPostActions {
    const others = this.messageDeviceIndex.list(`${messageId}-${deviceId}`)
    const isTold = others.some(job => isNews(job) && !job.failed && this.isStillToStart(job))
    const jobs = isTold ? [] : this.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
    const createJobs = jobs.filter(job => getChannelId(job) === deviceId)
    createJobs.forEach(this.registerPendingJob)
    return { ...joinPostActions([]), createJobs }
  }

  @bind
  @log('changePendingJobPriority', ['job', 'priority'])
  async changePendingJobPriority(job: Job, priority: number): Promise<void> {
    await this.whileBusy(async () => {
      this.stopSenderOf(job)
      await this._session.db.jobs.Job.update.priority(job.id, priority)
      const current = this.pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
      if (current) this.registerPendingJob({ ...current, priority })
    })
  }

  @bind queuePush(entry: PendingPush) {
    this.pushes = { ...this.pushes, [entry.type]: mergePush(this.pushes[entry.type], entry) }
  }

  /** What the back end doesn't take goes along with the next batch. */
  @bind @log('triggerPushes') async triggerPushes(): Promise<void> {
    const batch = this.pushes
    const entries = [...batch.external, ...batch.internal]
    if (!entries.length || this.destroyed) return
    this.pushes = { external: [], internal: [] }
    const { success } = await RestApi.sendPushes(getPushReceivers(batch), this._session.cPrivateRestData)
    if (!success) return entries.forEach(this.queuePush)
    for (const { channelId, jobsIds } of entries) this.pendingChannels.get(channelId)?.confirmPushes(jobsIds)
    // Unwritten, they are at worst announced once more after a restart.
    await this._session.db.jobs.Job.update.sentPushes(entries.flatMap(({ jobsIds }) => jobsIds)).catch(() => undefined)
  }

  @bind override destroy() {
    super.destroy()
    clearInterval(this.jobsCheckInterval)
    clearInterval(this.unblockInterval)
    this.debouncedTriggerPushes.cancel()
    for (const id of [...this.pendingChannels.keys()]) this.destroyPendingChannel(id)
    this.connectionsManager.destroy()
  }
}
