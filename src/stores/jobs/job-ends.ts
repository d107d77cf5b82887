import { runInAction } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log, logAs } from 'src/core/base/decorators'
import { JobFailReason, RefusalReason } from 'src/core/records/job-enums'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import type { DeliverStatusesMap } from '../transfer/peer-messages'
import type { JobSender, Partially } from '../transfer/job-sender'
import { type Delivery, getChannelId, isDelivery, isNews, NEWS } from './job-rules'
import type { JobsMaker } from './jobs-maker'
import type { JobsRegistry } from './jobs-registry'
import { getRestEnd } from '../transfer/target-quality'

const JOBS_CHUNK_SIZE = 1000

/** What the end of a job still asks for in the databases. */
type JobPostActions = {
  /** With the job that has failed. */
  statusesUpdates: { messageId: string; receiverId: string; status: DeliverStatus | null; job?: Delivery }[]
  createJobs: Job[]
  deleteJobs: string[]
}

export type JobBulkAction = {
  method: 'failJob' | 'deleteJob' | 'recreateFailedJob'
  job: Job
  /** Of a failure; the receiver was away for too long where it isn't named. */
  reason?: JobFailReason
}

const joinPostActions = (list: readonly JobPostActions[]): JobPostActions => ({
  statusesUpdates: list.flatMap(actions => actions.statusesUpdates),
  createJobs: list.flatMap(actions => actions.createJobs),
  deleteJobs: list.flatMap(actions => actions.deleteJobs),
})

/**
 * Books how each job ends. A row leaves the database only after all that had to follow is stored: what breaks off in
 * between is done again after the next start.
 */
export class JobEnds {
  readonly _id = makeTraceId('JobEnds')
  /** What the disk has refused. */
  private unwritten: JobPostActions[] = []

  constructor(
    private readonly session: Pick<
      SessionStore,
      | '_root'
      | 'db'
      | 'destroyed'
      | 'communicationStore'
      | 'chatStore'
      | 'devicesStore'
      | 'panelsStore'
      | 'jobsManagerStore'
    >,
    private readonly registry: JobsRegistry,
    private readonly maker: JobsMaker,
    private readonly getSender: () => JobSender | null,
  ) {}

  /** `internalConnection`: the own device to which the job went. */
  @bind @log('job', 'internalConnection', 'partially') async finishJob(
    job: Job,
    internalConnection: string | false,
    partially: Partially = false,
  ): Promise<void> {
    await this.registry
      .whileBusy(async () => {
        const { createDeleteMultiple } = this.session.db.jobs.Job
        if (isDelivery(job)) {
          if (!this.registry.messageReceiverIndex.get(`${job.messageId}-${job.receiverId}`)?.has(job.id)) return
          if (partially) return this.awaitParts(job, partially, Boolean(internalConnection))
          const { messageId } = job
          if (!internalConnection) {
            const [news, ended] = await this.noteDelivery(job)
            return createDeleteMultiple(news, ended).catch(error => {
              news.forEach(this.registry.unregisterPendingJob) // made anew the next time: unstored, they end with the app
              throw error
            })
          }
          return createDeleteMultiple(
            [],
            await this.session.jobsManagerStore.delegations.handOver(messageId, internalConnection),
          )
        }
        this.registry.unregisterPendingJob(job)
        await createDeleteMultiple([], [job.id])
      })
      .catch(error => {
        console.error('The end of a job was not stored', job, error)
        if (isDelivery(job) && !internalConnection && !this.session.destroyed) this.repeatLater(job)
      })
  }

  /** Nobody would hear before the next start that it came through. Its receiver has everything, and says so once more. */
  private repeatLater(job: Delivery) {
    this.registry.change(() => {
      this.registry.registerPendingJob(job)
      this.handleRefusal(job, false, RefusalReason.NotStored)
    })
  }

  /** What has come while the job ran is brought at once. */
  private awaitParts(job: Delivery, { messagesIds, partsCount }: Exclude<Partially, false>, isInternal: boolean) {
    const { messageIndex, registerPendingJob } = this.registry
    if (partsCount !== this.registry.partsCount) return
    // To an own device it went for all receivers.
    const isMeant = (other: Job): other is Delivery =>
      isDelivery(other) && !other.failed && (isInternal ? !other.isDirect : other.id === job.id)
    const lacks = { messagesIds, since: Date.now() }
    for (const delivery of messageIndex.list(job.messageId).filter(isMeant)) registerPendingJob({ ...delivery, lacks })
  }

  /** The jobs that tell the user's other devices, and those that end. */
  private async noteDelivery(job: Delivery): Promise<[createJobs: Job[], deleteJobs: string[]]> {
    const { messageId, receiverId } = job
    this.registry.unregisterPendingJob(job)
    const others = this.registry.messageReceiverIndex.list(`${messageId}-${receiverId}`)
    // A part has come while this one ran: the next one brings it, and only then all is there.
    if (others.some(({ failed }) => !failed)) return [[], [job.id]]
    others.forEach(this.registry.unregisterFailedJob)
    const ended = [job, ...others]
    const time = getServerTime(this.session)
    await this.session.communicationStore.updateMessageReceiverDeliverTime(messageId, receiverId, time)
    const news = [...this.registerStatusJobs(job), ...this.getNewsFor(messageId, this.listUninformed(job))]
    return [news, ended.map(({ id }) => id)]
  }

  private registerStatusJobs({ messageId, deviceId, takenBy }: Delivery): Job[] {
    const jobs = this.maker.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
    jobs.forEach(this.registry.registerPendingJob)
    return [...jobs, ...this.getNewsFor(messageId, [takenBy])]
  }

  /**
   * Registered, and still to be stored; none for a device that is about to hear all the same. `isEnd`: it may be delivering
   * what is given up.
   */
  getNewsFor(messageId: string, devicesIds: readonly (string | undefined)[], isEnd = false): Job[] {
    return [...new Set(devicesIds)].flatMap(deviceId => {
      if (!deviceId) return []
      const others = this.registry.messageDeviceIndex.list(`${messageId}-${deviceId}`)
      const isTold = (job: Job) => isNews(job) && (!isEnd || ('isUrgent' in job && job.isUrgent))
      if (others.some(job => isTold(job) && !job.failed && this.maker.isStillToStart(job))) return []
      const jobs = this.maker.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
      const news = jobs.flatMap(job => (job.deviceId === deviceId ? { ...job, ...(isEnd && { isUrgent: true }) } : []))
      news.forEach(this.registry.registerPendingJob)
      if (isEnd && news.length) this.giveWay()
      return news
    })
  }

  /** Over a slow line even what the link holds already takes minutes. The job goes on afterwards where it was. */
  private giveWay() {
    const sender = this.getSender()
    if (sender && this.session.jobsManagerStore.isOvertaken(sender.job)) sender.abort()
  }

  /** Others go ahead. What an own device doesn't deliver for this one, this one delivers by itself. */
  @bind @log('job', 'internalConnection', 'reason') handleRefusal(
    job: Job,
    internalConnection: boolean,
    reason: RefusalReason,
  ) {
    this.registry.change(() => {
      const current = this.registry.pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
      if (!current) return
      if (isDelivery(current) && internalConnection)
        return this.registry.registerPendingJob({ ...current, isDirect: true })
      const times = current.refused?.times ?? 0
      this.registry.registerPendingJob({
        ...current,
        refused: { reason, times: times + 1, until: getRestEnd(times, Date.now()) },
      })
    })
  }

  /** Begins to deliver before a message is handed over whole: what breaks off there leaves no trace here. */
  private get delivererId() {
    return this.session.devicesStore?.cMyTransmitDevice?.deviceId
  }

  private get otherDevicesIds(): string[] {
    const { devicesStore } = this.session
    const ownId = devicesStore?.cCurrentDevice?.deviceId
    return [...(devicesStore?.oDevices.keys() ?? [])].filter(id => id !== ownId)
  }

  /** Where it was written it may still read that it has failed, and no copies may be kept there. */
  private listUninformed({ isAnew }: Delivery): string[] {
    return isAnew ? this.otherDevicesIds : []
  }

  private getSenderOf(job: Job): JobSender | null {
    const sender = this.getSender()
    return sender?.job.id === job.id && !sender.destroyed ? sender : null
  }

  /** The receiver of a delivery gets another status, here and on the user's other devices. */
  private changeStatus(job: Job, status: DeliverStatus.Failed | null): JobPostActions {
    if (!isDelivery(job)) return { statusesUpdates: [], createJobs: [], deleteJobs: [] }
    const { messageId, receiverId, takenBy } = job
    const isEnd = status === DeliverStatus.Failed
    return {
      statusesUpdates: [{ messageId, receiverId, status, job }],
      createJobs: [...this.getNewsFor(messageId, [takenBy, this.delivererId], isEnd), ...this.registerStatusJobs(job)],
      deleteJobs: [],
    }
  }

  /** The row stays, for whoever tries it again. A job that came through since somebody looked has not failed. */
  @bind @log('job', 'reason') failJob(job: Job, reason: JobFailReason): JobPostActions {
    return this.registry.change(() => {
      if (!this.registry.unregisterPendingJob(job)) return joinPostActions([])
      this.getSenderOf(job)?.abort()
      this.registry.registerFailedJob({ ...job, failed: reason, failedAt: Date.now() })
      const { panelsStore } = this.session
      if (isDelivery(job) && !panelsStore.cJobsIsVisible) panelsStore.enableJobsPanel()
      return this.changeStatus(job, DeliverStatus.Failed)
    })
  }

  @bind @logAs('recreateJob', 'job') recreateFailedJob(job: Job): JobPostActions {
    return this.registry.change(() => {
      if (!this.registry.unregisterFailedJob(job)) return joinPostActions([])
      const { sentPush: _sentPush, failed: _failed, failedAt: _failedAt, refused: _refused, ...rest } = job
      const kept = { ...rest, takenBy: undefined, lacks: undefined }
      const next = { ...kept, id: crypto.randomUUID(), createdAt: Date.now() } as Job
      const actions = this.changeStatus(job, null)
      this.registry.registerPendingJob(next)
      return { ...actions, createJobs: [...actions.createJobs, next], deleteJobs: [job.id] }
    })
  }

  /** For whom no job is left here: the delivery has failed on another own device, or was given up long ago. */
  @bind @log('messageId', 'receiversIds') async deliverAnew(messageId: string, receiversIds: readonly string[]) {
    await this.registry.whileBusy(async () => {
      const news = this.maker.getSyncJobs(NEWS, messageId)
      const deliveries = this.maker.getSendJobs(messageId, receiversIds).map(job => ({ ...job, isAnew: true }))
      const createJobs = [...news, ...deliveries]
      createJobs.forEach(this.registry.registerPendingJob)
      const statusesUpdates = receiversIds.map(receiverId => ({ messageId, receiverId, status: null }))
      await this.executePostActions({ statusesUpdates, createJobs, deleteJobs: [] })
    })
  }

  /** Who deletes a delivery that is still waiting gives up on its receiver. */
  @bind @log('job', 'keepReceiverStatus') deleteJob(job: Job, keepReceiverStatus = false): JobPostActions {
    return this.registry.change(() => {
      const isKnown = job.failed ? this.registry.unregisterFailedJob(job) : this.registry.unregisterPendingJob(job)
      if (!isKnown) return joinPostActions([]) // it came through meanwhile
      this.getSenderOf(job)?.abort()
      const isGivenUp = !keepReceiverStatus && !job.failed
      const actions = isGivenUp ? this.changeStatus(job, DeliverStatus.Failed) : joinPostActions([])
      return { ...actions, deleteJobs: [job.id] }
    })
  }

  /**
   * First what tells other own devices: where the app ends in between, nobody tells them after the next start that a
   * delivery has failed.
   */
  @bind async executePostActions({ createJobs, ...changes }: JobPostActions): Promise<void> {
    if (createJobs.length) await this.store({ statusesUpdates: [], createJobs, deleteJobs: [] })
    await this.store({ ...changes, createJobs: [] })
  }

  /** The jobs go on with what is in memory. What the disk refuses twice is tried again later. */
  private async store(actions: JobPostActions): Promise<void> {
    await this.write(actions)
      .catch(() => this.write(actions))
      .catch(error => {
        console.error('Changes of jobs were not stored', error)
        this.unwritten.push(actions)
      })
  }

  private async write({ statusesUpdates, createJobs, deleteJobs }: JobPostActions) {
    const { db, chatStore } = this.session
    if (statusesUpdates.length) await db.MessageReceiver.update.statuses(statusesUpdates)
    for (const { messageId, receiverId, status } of statusesUpdates) {
      chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, { deliverStatus: status })
    }
    await db.jobs.Job.createDeleteMultiple(createJobs, deleteJobs)
  }

  /** Run every half minute: what somebody has stopped would leave after the next start. */
  async writeRest(): Promise<void> {
    if (!this.unwritten.length) return
    const { statusesUpdates, createJobs, deleteJobs } = joinPostActions(this.unwritten.splice(0))
    await this.registry.whileBusy(async () => {
      const { registry } = this
      // Others may have been tried again since.
      const failures = statusesUpdates.filter(
        ({ messageId, receiverId, status, job }) =>
          job &&
          status &&
          registry.messageReceiverIndex.list(`${messageId}-${receiverId}`).every(other => other.failed),
      )
      // Own devices may have heard what was stored until now.
      const news = failures.flatMap(({ job }) => this.registerStatusJobs(job!))
      const left = createJobs.flatMap(job => registry.findJob(getChannelId(job), job.id) ?? [])
      await this.executePostActions({ statusesUpdates: failures, createJobs: [...left, ...news], deleteJobs })
    })
  }

  /** In slices: each one is written before the next one begins. */
  @bind async executeWithChunks(actions: readonly JobBulkAction[]): Promise<void> {
    if (!actions.length) return
    await this.registry.whileBusy(async () => {
      for (let start = 0; start < actions.length; start += JOBS_CHUNK_SIZE) {
        const slice = actions.slice(start, start + JOBS_CHUNK_SIZE)
        // In one go: else all receivers look at their jobs again after each one.
        const results = runInAction(() =>
          slice.map(({ method, job, reason = JobFailReason.Expired }) =>
            method === 'failJob' ? this.failJob(job, reason) : this[method](job),
          ),
        )
        await this.executePostActions(joinPostActions(results))
      }
    })
  }

  /**
   * `keepNews`: the user's other devices still hear that it was read, and by whom it is not delivered any more. Of what was
   * never stored they hear nothing.
   */
  @bind @log('messagesIds') deleteMessageJobs(messagesIds: readonly string[], keepNews = false): Promise<void> {
    const jobs = messagesIds.flatMap(id =>
      this.registry.messageIndex.list(id).filter(job => !(keepNews && isNews(job))),
    )
    return this.dropJobs(jobs, undefined, keepNews)
  }
  @bind
  @log('messagesIds', 'receiverId')
  deleteMessageReceiverJobs(messagesIds: readonly string[], receiverId: string): Promise<void> {
    return this.dropJobs(messagesIds.flatMap(id => this.registry.messageReceiverIndex.list(`${id}-${receiverId}`)))
  }

  /**
   * The receivers' statuses stay as they are. Own devices that have left such a delivery to this one, or have it from
   * here, are told; not the one that has told this one.
   */
  async dropJobs(jobs: readonly Job[], fromDeviceId?: string, isTold = true): Promise<void> {
    if (!jobs.length) return
    const actions = this.registry.change(() => {
      const results = jobs.map(job => this.deleteJob(job, true))
      const delivererId = fromDeviceId ? undefined : this.delivererId
      const createJobs = jobs.flatMap(job =>
        isTold && isDelivery(job)
          ? this.getNewsFor(
              job.messageId,
              [job.deviceId, job.takenBy, delivererId, ...this.listUninformed(job)].filter(id => id !== fromDeviceId),
              true,
            )
          : [],
      )
      return joinPostActions([...results, { ...joinPostActions([]), createJobs }])
    })
    await this.executePostActions(actions)
  }

  /**
   * What the user deletes here another own device may be delivering. All hear who has it, and that nobody else gets it: in
   * place of all that they were still to hear of it, since nobody could look that up any more.
   */
  async tellOfEnds(ends: ReadonlyMap<string, DeliverStatusesMap>): Promise<void> {
    if (!ends.size) return
    const devicesIds = this.otherDevicesIds
    const actions = this.registry.change(() =>
      [...ends].map(([messageId, statuses]) => {
        const untold = this.registry.messageIndex.list(messageId).filter(isNews)
        const ended = Object.assign({}, ...untold.map(job => 'ended' in job && job.ended), statuses)
        const createJobs = this.maker.getEndJobs(messageId, [...untold.map(getChannelId), ...devicesIds], ended)
        const results = untold.map(job => this.deleteJob(job, true))
        createJobs.forEach(this.registry.registerPendingJob)
        return joinPostActions([...results, { ...joinPostActions([]), createJobs }])
      }),
    )
    await this.executePostActions(joinPostActions(actions))
    this.giveWay()
  }

  @bind
  @log('job', 'priority')
  async changePendingJobPriority(job: Job, priority: number): Promise<void> {
    await this.registry.whileBusy(async () => {
      this.getSenderOf(job)?.stop()
      await this.session.db.jobs.Job.update.priority(job.id, priority)
      const current = this.registry.pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
      if (current) this.registry.registerPendingJob({ ...current, priority })
    })
  }
}
