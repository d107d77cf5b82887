import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { JobType } from 'src/core/records/job-enums'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import { awaitDevices } from '../devices/await-devices'
import type { SessionStore } from '../session/session-store'
import type { DeliverStatusesMap, FromDevice } from '../transfer/peer-messages'
import type { JobsRegistry } from './jobs-registry'

type SyncJobType = JobType.SyncQmailToInternalDevice | JobType.SyncQmailStatusesToInternalDevice

/** The settings that name messages of which own devices may lack a copy, or have not heard how they are now. */
const UNCOPIED = 'UncopiedMessages'
const UNTOLD = 'UntoldMessages'

/** Longer than it takes to ask for the list of own devices once more. */
const DEVICES_WAIT_MS = 8000

/** A copy of a message carries its statuses along. */
const COVERED_BY: Record<SyncJobType, JobType[]> = {
  [JobType.SyncQmailToInternalDevice]: [JobType.SyncQmailToInternalDevice],
  [JobType.SyncQmailStatusesToInternalDevice]: [
    JobType.SyncQmailToInternalDevice,
    JobType.SyncQmailStatusesToInternalDevice,
  ],
}

const newJob = (createdAt = Date.now()) => ({ id: crypto.randomUUID() as string, createdAt, priority: null })

/** Makes the jobs that follow from what happens to messages, contacts and contact books. */
export class JobsMaker {
  readonly _id = makeTraceId('JobsMaker')
  private readonly noting = new KeyedQueue()
  /** About to be noted. */
  private readonly untold = new Set<string>()

  constructor(
    private readonly session: Pick<SessionStore, 'userId' | 'db' | 'devicesStore' | 'jobsManagerStore'>,
    private readonly registry: JobsRegistry,
    private readonly getRunningJob: () => Job | undefined,
  ) {}

  private get syncDevicesIds() {
    return this.session.devicesStore?.cOtherSyncDevices.map(({ deviceId }) => deviceId) ?? []
  }

  /** What a running job takes along was settled when it began: news since then needs a job of its own. */
  isStillToStart(job: Job): boolean {
    return job.id !== this.getRunningJob()?.id
  }

  @bind getSendJobs(messageId: string, receiversIds: readonly string[], originDeviceId?: string): Job[] {
    const now = Date.now()
    return receiversIds
      .filter(id => {
        const jobs = this.registry.messageReceiverIndex.list(`${messageId}-${id}`)
        return !jobs.some(job => !job.failed && this.isStillToStart(job))
      })
      .map(receiverId => ({
        ...newJob(now),
        type: JobType.DeliverQmailToExternalUser,
        messageId,
        receiverId,
        ...(originDeviceId && { deviceId: originDeviceId }),
      }))
  }

  /** `originDeviceId` waits for the statuses of what it has handed over, whether it keeps copies or not. */
  @bind getSyncJobs(
    jobType: SyncJobType,
    messageId: string,
    senderId?: string,
    excludeDeviceIds: readonly string[] = [],
    originDeviceId?: string,
  ): Job[] {
    const { devicesStore } = this.session
    const isNews = jobType === JobType.SyncQmailStatusesToInternalDevice
    if (isNews && devicesStore && !devicesStore.oDevices.size) this.tellLater(messageId)
    const now = Date.now()
    const isCovered = (deviceId: string) =>
      this.registry.messageDeviceIndex
        .list(`${messageId}-${deviceId}`)
        .some(job => COVERED_BY[jobType].includes(job.type) && this.isStillToStart(job))
    const jobs = this.syncDevicesIds
      .filter(deviceId => !excludeDeviceIds.includes(deviceId) && !isCovered(deviceId))
      .map((deviceId): Job => {
        const job = { ...newJob(now), messageId, deviceId }
        return jobType === JobType.SyncQmailToInternalDevice
          ? { ...job, type: jobType, ...(senderId && { senderId }) }
          : { ...job, type: jobType }
      })
    if (originDeviceId && !jobs.some(job => job.deviceId === originDeviceId)) {
      const type = JobType.SyncQmailStatusesToInternalDevice
      jobs.push({ ...newJob(now), type, messageId, deviceId: originDeviceId })
    }
    return jobs
  }

  /** Once it is known which own devices there are. The messages are noted first: the app may end before. */
  @bind @log('messagesIds') copyLater(messagesIds: readonly string[]): Promise<void> {
    return this.note(UNCOPIED, new Set(messagesIds))
  }

  /** Nobody waits for it. Thousands of deliveries may end at once: they are noted together. */
  private tellLater(messageId: string) {
    this.untold.add(messageId)
    if (this.untold.size > 1) return
    this.note(UNTOLD, this.untold).catch(error => console.error('Own devices are not told', error))
  }

  private async note(name: string, messagesIds: Set<string>) {
    const { createUpdate, read } = this.session.db.Setting
    await this.noting.run('', async () => {
      const added = [...messagesIds]
      messagesIds.clear() // what comes from now on is noted the next time
      await createUpdate(name, [...new Set([...((await read.all()).get(name) ?? []), ...added])])
    })
    void this.copyNoted()
  }

  /** Also what the last run has noted. */
  async copyNoted(): Promise<void> {
    const { Message, Setting } = this.session.db
    const copy = async () => {
      const settings = await Setting.read.all()
      const [uncopied, untold]: string[][] = [UNCOPIED, UNTOLD].map(name => settings.get(name) ?? [])
      if (uncopied.length) {
        const stored = await Message.read.authorsIds(uncopied) // some may be deleted by now
        const type = JobType.SyncQmailToInternalDevice
        await this.savePendingJobs(
          [...stored].flatMap(([id, author]) => this.getSyncJobs(type, id, author ?? undefined)),
        )
        await Setting.createUpdate(UNCOPIED, [])
      }
      if (untold.length) {
        await this.savePendingJobs(untold.flatMap(id => this.getReadJobs([id])))
        await Setting.createUpdate(UNTOLD, [])
      }
    }
    await awaitDevices(this.session.devicesStore)
    await this.noting
      .run('', copy)
      .catch(error => this.session.jobsManagerStore.destroyed || console.error('Own devices get no copy yet', error))
  }

  getEndJobs(messageId: string, devicesIds: readonly string[], ended: DeliverStatusesMap): Job[] {
    const type = JobType.SyncQmailStatusesToInternalDevice
    return Array.from(new Set(devicesIds), deviceId => ({
      ...{ ...newJob(), type, messageId, deviceId },
      ...{ isUrgent: true, ended },
    }))
  }

  /** The other own devices hear of many messages at once that they are read. */
  @bind getReadJobs(messagesIds: readonly string[], excludeDeviceIds: readonly string[] = []): Job[] {
    const type = JobType.SyncQmailStatusesToInternalDevice
    if (messagesIds.length === 1) return this.getSyncJobs(type, messagesIds[0], undefined, excludeDeviceIds)
    const now = Date.now()
    return this.syncDevicesIds
      .filter(deviceId => !excludeDeviceIds.includes(deviceId))
      .map(deviceId => ({ ...newJob(now), type, messageId: messagesIds[0], deviceId, readIds: messagesIds }))
  }

  @bind getComAccessJobs(contactId: string): Job[] {
    const now = Date.now()
    return this.syncDevicesIds.map(deviceId => ({
      ...newJob(now),
      type: JobType.SyncComAccessStatus,
      contactId,
      deviceId,
    }))
  }

  @bind getSyncContactBooksJobs(deviceIds: readonly string[]): Job[] {
    const now = Date.now()
    const type = JobType.SyncContactBooksToInternalDevice
    const isWaiting = (deviceId: string) =>
      [...(this.registry.pendingChannels.get(deviceId)?.jobs.values() ?? [])].some(
        job => job.type === type && this.isStillToStart(job),
      )
    return deviceIds.filter(id => !isWaiting(id)).map(deviceId => ({ ...newJob(now), type, deviceId }))
  }

  /** Rejects when the jobs can't be stored; then there are none. */
  @bind @log('jobs') async savePendingJobs(jobs: readonly Job[]): Promise<void> {
    if (!jobs.length) return
    await this.registry.whileBusy(async () => {
      jobs.forEach(this.registry.registerPendingJob) // at once: whoever asks meanwhile must not make them a second time
      try {
        await this.session.db.jobs.Job.createDeleteMultiple([...jobs])
      } catch (error) {
        jobs.forEach(this.registry.unregisterPendingJob)
        throw error
      }
    })
  }

  private async readAuthor(messageId: string) {
    return (await this.session.db.Message.read.singleSender(messageId)) ?? undefined
  }

  /** Another own device has handed a message to this one, which delivers it from now on. */
  @bind
  @log('fromDeviceId', 'messageId')
  async createJobsForDelegatedMessage(fromDeviceId: string, messageId: string): Promise<void> {
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(messageId)
    const author = await this.readAuthor(messageId)
    const ownId = this.session.userId
    // On whom the user has given up, there or here, gets nothing.
    const waiting = receivers.flatMap(({ contactId, deliverTime, deliverStatus }) =>
      contactId && contactId !== ownId && !deliverTime && deliverStatus !== DeliverStatus.Failed ? contactId : [],
    )
    await this.session.jobsManagerStore.delegations.resume(messageId, waiting, fromDeviceId)
    await this.savePendingJobs([
      ...this.getSendJobs(messageId, waiting, fromDeviceId),
      ...this.getSyncJobs(JobType.SyncQmailToInternalDevice, messageId, author, [fromDeviceId]),
    ])
  }

  /** What has arrived here is passed on to the user's other devices. */
  @bind
  @log('messageId', 'fromDevice')
  async createJobsForReceivedMessagePart(messageId: string, fromDevice: FromDevice): Promise<void> {
    const { deviceId, internal } = fromDevice
    await awaitDevices(this.session.devicesStore, DEVICES_WAIT_MS) // what waits longer is not confirmed: it comes again
    if (internal && fromDevice.delegation) return this.createJobsForDelegatedMessage(deviceId, messageId)
    if (internal && !this.session.devicesStore?.cIsCurrentDeviceTransmitter) return
    const author = await this.readAuthor(messageId)
    const exclude = internal ? [deviceId] : []
    await this.savePendingJobs(this.getSyncJobs(JobType.SyncQmailToInternalDevice, messageId, author, exclude))
  }
}
