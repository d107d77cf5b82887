import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { JobFailReason, JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { JobBulkAction, JobEnds } from './job-ends'
import { type Delivery, isDelivery, isJobAutodelete, isJobExpired, isNews } from './job-rules'
import type { JobsRegistry } from './jobs-registry'

const TICK_MS = 30_000
/** So long after its connection a device has tried what it could: it may have been off for days itself. */
const CHANCE_TICKS = 10
const CHECK_TICKS = 480
/** Ticks that are later than this come from a device that has slept. */
const MAX_PAUSE_MS = 120_000

/** Gives up on what nobody has taken in time. */
export class OverdueJobs {
  readonly _id = makeTraceId('OverdueJobs')
  private readonly interval = setInterval(() => this.tick(), TICK_MS)
  private isRegistered = false
  private ticks = 0
  private lastTick = Date.now()

  constructor(
    private readonly session: SessionStore,
    private readonly registry: JobsRegistry,
    private readonly ends: Pick<JobEnds, 'executeWithChunks' | 'finishJob'>,
  ) {}

  @bind handleRegistration(isRegistered: boolean) {
    this.isRegistered = isRegistered
    this.ticks = 0
  }

  /** A phone that was put away hears only later that its connection is gone, and who can be reached. */
  private tick() {
    const now = Date.now()
    this.ticks = now - this.lastTick > MAX_PAUSE_MS ? 0 : this.ticks + 1
    this.lastTick = now
    if (this.ticks % CHECK_TICKS !== CHANCE_TICKS) return
    this.check().catch(error => console.error('Overdue jobs were not looked at', error))
  }

  private get hadChance() {
    return this.isRegistered && this.ticks >= CHANCE_TICKS
  }

  private getAction(job: Job, now: number): JobBulkAction | [] {
    const { userSettingsStore, devicesStore } = this.session
    const failedAt = job.failedAt && {
      ...job,
      createdAt: Math.max(job.createdAt, job.failedAt - userSettingsStore.oExternalJobTimeout),
    }
    if (job.failed && job.type === JobType.SyncQmailToInternalDevice) return [] // the next start tries it again
    if (job.failed) return isJobAutodelete(failedAt || job, now, userSettingsStore) ? { method: 'deleteJob', job } : []
    if (!isJobExpired(job, now, userSettingsStore)) return []
    if (!isDelivery(job)) {
      // Books that were changed since would be replaced; all else is as true as on the first day.
      if (job.type === JobType.SyncContactBooksToInternalDevice) return { method: 'deleteJob', job }
      const isForgotten = devicesStore?.oDevices.size && !devicesStore.oDevices.has(job.deviceId)
      return isForgotten && isNews(job) ? { method: 'deleteJob', job } : []
    }
    // The other device tells when it gives up.
    if (job.takenBy && job.takenBy !== job.deviceId && !isJobAutodelete(job, now, userSettingsStore)) return []
    // What was refused before may be on its way now.
    const isRefused = job.refused && this.session.jobsManagerStore.connectionsManager.cSender?.job.id !== job.id
    const isWaiting = isRefused || this.registry.pendingChannels.get(job.receiverId)?.getHindrance(job)
    if (!this.hadChance || !isWaiting) return []
    return { method: 'failJob', job, reason: job.lacks ? JobFailReason.Error : JobFailReason.Expired }
  }

  /**
   * At the start: whoever has read that a message was not delivered has phoned, or written another one. It leaves only when
   * somebody tries it again, which is offered here for some days.
   */
  async keepFailed(jobs: readonly Job[]): Promise<void> {
    const deliveries = jobs.filter(isDelivery)
    if (!deliveries.length) return
    const now = Date.now()
    const marks = await this.session.db.MessageReceiver.read.failed([...new Set(deliveries.map(job => job.messageId))])
    const failed = deliveries
      .filter(({ messageId, receiverId }) => marks.has(`${messageId}-${receiverId}`))
      .filter(this.registry.unregisterPendingJob) // unless somebody has deleted it meanwhile
      .map(job => ({ ...job, failed: JobFailReason.Earlier }))
    failed.forEach(this.registry.registerFailedJob)
    const forgotten = failed.filter(job => isJobAutodelete(job, now, this.session.userSettingsStore))
    await this.ends.executeWithChunks(forgotten.map(job => ({ method: 'deleteJob', job })))
  }

  @bind @log() async check(): Promise<void> {
    const now = Date.now()
    const { pendingJobs, failedJobs } = this.registry
    const actions = [...pendingJobs, ...failedJobs].flatMap(job => this.getAction(job, now))
    const overdue = actions.flatMap(({ job }) => (isDelivery(job) && !job.failed ? job.messageId : []))
    // Who was invited may register weeks later.
    const invitations = await this.session.db.Message.read.invitationsIds([...new Set(overdue)])
    const answered = await this.session.db.MessageReceiver.read.answered([...new Set(overdue)])
    // What its reader has written themselves, and then stopped sending or deleted, never comes here.
    const isThere = ({ messageId, receiverId }: Delivery) => answered.has(`${messageId}-${receiverId}`)
    const ending = actions.filter(({ job }) => !isDelivery(job) || job.failed || !invitations.has(job.messageId))
    const arrived = ending.filter(({ job }) => isDelivery(job) && !job.failed && isThere(job))
    for (const { job } of arrived) await this.ends.finishJob(job, false)
    await this.ends.executeWithChunks(ending.filter(action => !arrived.includes(action)))
    if (this.hadChance) await this.endForDeleted()
  }

  /** Nobody reads what was written to an account that is gone. */
  private async endForDeleted() {
    const receivers = [...this.registry.pendingChannels.values()].filter(
      ({ id, cTargetUserId }) => cTargetUserId !== id,
    )
    const waiting = receivers.flatMap(({ jobs }) => [...jobs.values()].filter(isDelivery))
    const ids = [...new Set(waiting.map(({ receiverId }) => receiverId))]
    const gone = new Set(await this.session.contactsStore.getRemoteDeletedContactsIds(ids).catch(() => []))
    await this.ends.executeWithChunks(
      waiting
        .filter(({ receiverId }) => gone.has(receiverId))
        .map(job => ({ method: 'failJob', job, reason: JobFailReason.Gone })),
    )
  }

  close() {
    clearInterval(this.interval)
  }
}
