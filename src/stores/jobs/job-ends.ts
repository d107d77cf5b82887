import { makeTraceId } from 'src/core/base-store'
import { bind, log, logAs } from 'src/core/decorators'
import { JobFailReason, type RefusalReason } from 'src/core/job-enums'
import { DeliverStatus } from 'src/core/message-enums'
import type { Job } from 'src/storage/records'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import { type Delivery, getChannelId, isDelivery, isNews, NEWS, type Partially } from './job-rules'
import type { JobSender } from './job-sender'
import type { JobsMaker } from './jobs-maker'
import type { JobsRegistry } from './jobs-registry'
import { getRestEnd } from './target-quality'

const JOBS_CHUNK_SIZE = 1000

/** What the end of a job still asks for in the databases. */
type JobPostActions = {
  statusesUpdates: { messageId: string; receiverId: string; status: DeliverStatus.Failed | null }[]
  createJobs: Job[]
  deleteJobs: string[]
}

export type JobBulkAction = { method: 'failJob' | 'deleteJob' | 'recreateFailedJob'; job: Job }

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

  constructor(
    private readonly session: Pick<SessionStore, '_root' | 'db' | 'communicationStore' | 'chatStore' | 'panelsStore'>,
    private readonly registry: JobsRegistry,
    private readonly maker: JobsMaker,
    private readonly getSender: () => JobSender | null,
  ) {}

  @bind @log('job', 'internalConnection', 'partially') async finishJob(
    job: Job,
    internalConnection: boolean,
    partially: Partially = false,
  ): Promise<void> {
    await this.registry
      .whileBusy(async () => {
        if (isDelivery(job) && partially && this.awaitParts(job, partially)) return
        this.registry.unregisterPendingJob(job)
        const deleteJobs = [job.id]
        let createJobs: Job[] = []
        if (isDelivery(job) && !partially) {
          if (internalConnection) deleteJobs.push(...(await this.handOver(job)))
          else createJobs = await this.noteDelivery(job)
        }
        await this.session.db.jobs.Job.createDeleteMultiple(createJobs, deleteJobs)
      })
      .catch(error => console.error('The end of a job was not stored', job, error))
  }

  /** False when another job has begun for the same receiver: a part has come while this one ran. */
  private awaitParts(job: Delivery, { lacks, partsCount }: Exclude<Partially, false>): boolean {
    const { messageReceiverIndex, pendingChannels } = this.registry
    const jobs = messageReceiverIndex.list(`${job.messageId}-${job.receiverId}`)
    if (jobs.some(({ id, failed }) => id !== job.id && !failed)) return false
    const current = pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
    if (current && partsCount === this.registry.partsCount)
      this.registry.registerPendingJob({ ...current, lacks } as Job)
    return true
  }

  /** Another own device delivers the message to everybody from now on: the ids of the jobs that are left to it. */
  private async handOver({ messageId }: Delivery): Promise<string[]> {
    const others = this.registry.messageIndex.list(messageId)
    others.filter(job => !job.failed).forEach(this.registry.unregisterPendingJob)
    await this.session.communicationStore.updateMessageReceiversDelegated(messageId)
    return others.map(({ id }) => id)
  }

  /** The jobs that tell the user's other devices. */
  private async noteDelivery(job: Delivery): Promise<Job[]> {
    const { messageId, receiverId } = job
    const time = getServerTime(this.session)
    await this.session.communicationStore.updateMessageReceiverDeliverTime(messageId, receiverId, time)
    return this.registerStatusJobs(job)
  }

  private registerStatusJobs({ messageId, deviceId }: Pick<Delivery, 'messageId' | 'deviceId'>): Job[] {
    const jobs = this.maker.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
    jobs.forEach(this.registry.registerPendingJob)
    return jobs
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

  private stopSenderOf(job: Job) {
    const sender = this.getSender()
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
  @bind @log('job', 'reason') failJob(job: Job, reason: JobFailReason): JobPostActions {
    return this.registry.change(() => {
      if (!this.registry.unregisterPendingJob(job)) return joinPostActions([])
      this.stopSenderOf(job)
      this.registry.registerFailedJob({ ...job, failed: reason })
      const { panelsStore } = this.session
      if (isDelivery(job) && !panelsStore.cJobsIsVisible) panelsStore.enableJobsPanel()
      return this.changeStatus(job, DeliverStatus.Failed)
    })
  }

  @bind @logAs('recreateJob', 'job') recreateFailedJob(job: Job): JobPostActions {
    return this.registry.change(() => {
      if (!this.registry.unregisterFailedJob(job)) return joinPostActions([])
      const { sentPush: _sentPush, failed: _failed, refused: _refused, ...kept } = job
      const next = { ...kept, id: crypto.randomUUID(), createdAt: Date.now() } as Job
      const actions = this.changeStatus(job, null)
      this.registry.registerPendingJob(next)
      return { ...actions, createJobs: [...actions.createJobs, next], deleteJobs: [job.id] }
    })
  }

  /** Who deletes a delivery that is still waiting gives up on its receiver. */
  @bind @log('job', 'keepReceiverStatus') deleteJob(job: Job, keepReceiverStatus = false): JobPostActions {
    return this.registry.change(() => {
      const isKnown = job.failed ? this.registry.unregisterFailedJob(job) : this.registry.unregisterPendingJob(job)
      if (!isKnown) return joinPostActions([]) // it came through meanwhile
      this.stopSenderOf(job)
      const isGivenUp = !keepReceiverStatus && !job.failed
      const actions = isGivenUp ? this.changeStatus(job, DeliverStatus.Failed) : joinPostActions([])
      return { ...actions, deleteJobs: [job.id] }
    })
  }

  /** The database layer tells the user of a failure; the jobs go on with what is in memory. */
  @bind async executePostActions({ statusesUpdates, createJobs, deleteJobs }: JobPostActions): Promise<void> {
    const { db, chatStore } = this.session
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
    await this.registry.whileBusy(async () => {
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

  /** Of own messages the user's other devices still hear: they may have left the delivery to this one. */
  @bind @log('messagesIds') deleteMessageJobs(messagesIds: readonly string[], ownIds: ReadonlySet<string> = new Set()) {
    const jobs = messagesIds.flatMap(id =>
      this.registry.messageIndex.list(id).filter(job => !(ownIds.has(id) && isNews(job))),
    )
    this.dropJobs(jobs)
  }
  @bind
  @log('messagesIds', 'receiverId')
  deleteMessageReceiverJobs(messagesIds: readonly string[], receiverId: string) {
    this.dropJobs(messagesIds.flatMap(id => this.registry.messageReceiverIndex.list(`${id}-${receiverId}`)))
  }

  /** The receivers' statuses stay as they are. */
  dropJobs(jobs: readonly Job[]) {
    if (!jobs.length) return
    const actions = this.registry.change(() => {
      const results = jobs.map(job => this.deleteJob(job, true))
      const left = jobs.filter(job => isDelivery(job) && job.deviceId) as Delivery[]
      return joinPostActions([...results, ...left.map(job => this.giveBack(job))])
    })
    void this.executePostActions(actions)
  }

  /** The own device that has left this delivery to this one hears that it is its own again. */
  private giveBack({ messageId, deviceId }: Delivery): JobPostActions {
    const others = this.registry.messageDeviceIndex.list(`${messageId}-${deviceId}`)
    const isTold = others.some(job => isNews(job) && !job.failed && this.maker.isStillToStart(job))
    const jobs = isTold ? [] : this.maker.getSyncJobs(NEWS, messageId, undefined, undefined, deviceId)
    const createJobs = jobs.filter(job => getChannelId(job) === deviceId)
    createJobs.forEach(this.registry.registerPendingJob)
    return { ...joinPostActions([]), createJobs }
  }

  @bind
  @log('job', 'priority')
  async changePendingJobPriority(job: Job, priority: number): Promise<void> {
    await this.registry.whileBusy(async () => {
      this.stopSenderOf(job)
      await this.session.db.jobs.Job.update.priority(job.id, priority)
      const current = this.registry.pendingChannels.get(getChannelId(job))?.jobs.get(job.id)
      if (current) this.registry.registerPendingJob({ ...current, priority })
    })
  }
}
