/*
 * Chooses the pending job that should run now and hands it to the connections manager, one at a
 * time. The parts built in the field initialisers share one registry of plain maps, whose busy
 * counter gates the choice: once it is back at zero and no transfer is active, the best job is
 * computed anew and a reaction starts it. `initializeFromDb` fills that registry, and `jobsRead`
 * tells others when it has tried. A timer wakes resting jobs, and bulk changes from the jobs panel
 * go in chunks to the part that ends jobs.
 */
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { ComposedStore } from 'src/core/base/composed-store'
import { bind, log } from 'src/core/base/decorators'
import { JobFailReason, JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { DevicesById } from '../devices/device-roles'
import type { SessionStore } from '../session/session-store'
import type { ConnectionsManager } from '../transfer/connections-manager'
import { getTransceiverId } from '../transfer/transceiver-id'
import { Delegations } from './delegations'
import { type JobBulkAction, JobEnds } from './job-ends'
import {
  compareJobs,
  type Delivery,
  getChannelId,
  isDelivery,
  isInternalChannel,
  isJobAutodelete,
  isJobExpired,
  isJobInternal,
  isNews,
} from './job-rules'
import { ExternalJobsChannel, InternalJobsChannel } from './jobs-channel'
import { JobsMaker } from './jobs-maker'
import { JobsRegistry } from './jobs-registry'
import { OverdueJobs } from './overdue-jobs'
import { PushQueue } from './push-queue'
import { getTargetQuality, type TargetQuality, UNBLOCK_CHECK_MS } from '../transfer/target-quality'
import { TargetsQuality } from '../transfer/targets-quality'

/** An own device that was off for months lacks tens of thousands of messages: so many are read before the first job starts. */
const COPIES_PAGE = 2000

/**
 * Counts for each of the two logs: with the limit per line below, one log holds at most 1000 ×
 * 2000 characters.
 */
const MAX_LOG_LINES = 1000

/** Others decide how long their requests and answers are. */
const MAX_LOG_LINE = 2000

/** A mere slice would keep the whole line in memory. */
const shorten = (line: string) => (line.length > MAX_LOG_LINE ? Array.from(line.slice(0, MAX_LOG_LINE)).join('') : line)
/**
 * `slice(-999)` keeps the newest 999 lines, so with the new one there are 1000 at most. The result
 * is a new array, which the logs need: they are observed by reference, and a push would notify
 * nobody.
 */
const appendLine = (lines: readonly string[], line: string) => [...lines.slice(1 - MAX_LOG_LINES), shorten(line)]

/** A job that a question of the jobs panel is about. */
type JobRequest = { channelId: string; jobId: string }

/** Runs the jobs of one user, one at a time. Most of what others ask it for is done by its parts. */
export class JobsManagerStore extends ComposedStore<{ session: SessionStore; connectionsManager: ConnectionsManager }> {
  static readonly getChannelId = getChannelId
  static readonly isJobInternal = isJobInternal
  static readonly isInternalChannel = isInternalChannel
  static readonly compareJobs = compareJobs

  /**
   * Field initialisers run in written order, right after `super()` has returned. So `given` must
   * be set by then, and a part that takes the session, the registry or another part has to stand
   * below it.
   */
  readonly _session = this.given.session
  readonly connectionsManager = this.given.connectionsManager

  @observableRef accessor oSendLogs: readonly string[] = []
  @observableRef accessor oReceiveLogs: readonly string[] = []

  /**
   * These hold which question is open. Setting one deletes nothing here; that takes a call of the
   * matching delete method.
   */
  @observable accessor oRequestDeleteAllPendingJobs = false
  @observable accessor oRequestDeleteAllFailedJobs = false
  @observable accessor oRequestDeleteChannelPendingJobs: string | null = null
  @observable accessor oRequestDeleteChannelFailedJobs: string | null = null
  /**
   * Ids instead of the job itself: the job is looked up whenever it is needed, so an answer given
   * late doesn't act on one that has ended.
   */
  @observableRef accessor oRequestChangeJobPriority: JobRequest | null = null
  @observableRef accessor oRequestDeleteJob: JobRequest | null = null

  /**
   * A function, because the sender comes and goes with the jobs; a value taken at construction
   * would be outdated by the first transfer.
   */
  private readonly getSender = () => this.connectionsManager.cSender
  /**
   * The kind of channel follows from the job that first needs it. Later jobs with the same channel
   * id join the existing channel.
   */
  readonly registry = new JobsRegistry(
    this._session,
    job => new (isJobInternal(job) ? InternalJobsChannel : ExternalJobsChannel)(getChannelId(job), this._session),
  )
  readonly pendingChannels = this.registry.pendingChannels
  readonly failedChannels = this.registry.failedChannels
  readonly messageIndex = this.registry.messageIndex
  readonly messageReceiverIndex = this.registry.messageReceiverIndex
  readonly messageDeviceIndex = this.registry.messageDeviceIndex
  /**
   * Stays current as an alias because the registry replaces the fields of this object, never the
   * object itself.
   */
  readonly countersCache = this.registry.countersCache
  readonly updateBusy = this.registry.updateBusy
  readonly registerPendingJob = this.registry.registerPendingJob
  readonly unregisterPendingJob = this.registry.unregisterPendingJob
  readonly registerFailedJob = this.registry.registerFailedJob
  readonly unregisterFailedJob = this.registry.unregisterFailedJob
  readonly getOrCreatePendingChannel = this.registry.getOrCreatePendingChannel
  readonly destroyPendingChannel = this.registry.destroyPendingChannel
  readonly registerIndex = this.registry.registerIndex
  readonly unregisterIndex = this.registry.unregisterIndex
  readonly addPendingExternalChannel = this.registry.addPendingExternalChannel
  readonly removePendingExternalChannel = this.registry.removePendingExternalChannel

  /**
   * The log line is passed through an arrow function, so `updateSendLogs` is looked up only when a
   * line is written.
   */
  private readonly targets = new TargetsQuality(line => this.updateSendLogs(line))
  readonly updateTargetQuality = this.targets.updateTargetQuality
  readonly decreaseTargetQuality = this.targets.decreaseTargetQuality
  readonly unblockChannel = this.targets.unblockChannel
  readonly handleChannelsUnblockInterval = this.targets.handleChannelsUnblockInterval
  readonly setTargetsQuality = this.targets.setTargetsQuality

  private readonly maker = new JobsMaker(this._session, this.registry, () => this.getSender()?.job)
  readonly getSendJobs = this.maker.getSendJobs
  readonly getSyncJobs = this.maker.getSyncJobs
  readonly getReadJobs = this.maker.getReadJobs
  readonly getComAccessJobs = this.maker.getComAccessJobs
  readonly getSyncContactBooksJobs = this.maker.getSyncContactBooksJobs
  readonly copyLater = this.maker.copyLater
  readonly savePendingJobs = this.maker.savePendingJobs
  readonly createJobsForDelegatedMessage = this.maker.createJobsForDelegatedMessage
  readonly createJobsForReceivedMessagePart = this.maker.createJobsForReceivedMessagePart

  readonly ends = new JobEnds(this._session, this.registry, this.maker, this.getSender)
  readonly finishJob = this.ends.finishJob
  readonly failJob = this.ends.failJob
  readonly recreateFailedJob = this.ends.recreateFailedJob
  readonly deleteJob = this.ends.deleteJob
  readonly executePostActions = this.ends.executePostActions
  readonly executeWithChunks = this.ends.executeWithChunks
  readonly deleteMessageJobs = this.ends.deleteMessageJobs
  readonly deleteMessageReceiverJobs = this.ends.deleteMessageReceiverJobs
  readonly changePendingJobPriority = this.ends.changePendingJobPriority

  readonly delegations = new Delegations(this._session, this.registry, this.ends, () => this.oTargetsQuality)

  readonly overdueJobs = new OverdueJobs(this._session, this.registry, this.ends)
  readonly handleJobsCheckInterval = this.overdueJobs.check

  private readonly pushQueue = new PushQueue(this._session, this.pendingChannels)
  readonly queuePush = this.pushQueue.queuePush
  readonly triggerPushes = this.pushQueue.triggerPushes
  readonly debouncedTriggerPushes = this.pushQueue.debouncedTriggerPushes

  /**
   * Must stand above `jobsRead`: the promise runs its callback at once and puts its resolver here.
   * Were this field initialised afterwards, the empty function would replace the resolver and
   * `jobsRead` would stay pending forever.
   */
  private endReading = () => {}
  /** Before, news of a delivery would find no job, and be undone by what the last run has left. */
  readonly jobsRead = new Promise<void>(resolve => (this.endReading = resolve))

  /**
   * Runs from construction on, even before the jobs are read, until `destroy` clears it.
   */
  private readonly unblockInterval = setInterval(() => this.handleUnblockInterval(), UNBLOCK_CHECK_MS)

  constructor(session: SessionStore, connectionsManager: ConnectionsManager) {
    super('JobsManager', { session, connectionsManager })
    const { devicesStore } = session
    // A reaction runs its effect only when the value changes, not for the value found at the
    // start. Hence `initializeFromDb` calls the handlers for devices and roles itself, and the one
    // for registration is fired immediately, as the session may be registered already.
    this.setupReactions(
      reaction(() => this.cBestJob, this.handleBestJobChanged),
      reaction(
        () => this.isIdle,
        isIdle => isIdle && this.handleChannelsUnblockInterval(true),
      ),
      ...(devicesStore ? [reaction(() => devicesStore.oDevices, this.handleInternalDevicesChanged)] : []),
      reaction(
        () => (devicesStore?.oDevices.size ? devicesStore.cMyTransmitDevice : undefined), // null: it is known that there is none
        this.delegations.handleRolesChanged,
      ),
      reaction(() => session.oRegisteredToSocket, this.overdueJobs.handleRegistration, { fireImmediately: true }),
    )
  }

  /**
   * Getters, where the maps above are plain fields: a field would keep what was there at
   * construction, such as a busy count of 0, and a computed value reading it would not be tracked.
   */
  get pushes() {
    return this.pushQueue.pushes
  }
  get oTargetsQuality() {
    return this.targets.oTargetsQuality
  }
  get oBusy() {
    return this.registry.oBusy
  }
  get oPendingExternalChannels() {
    return this.registry.oPendingExternalChannels
  }
  get cHasPendingExternalChannels() {
    return this.registry.cHasPendingExternalChannels
  }
  get cBusy() {
    return this.registry.cBusy
  }
  get cPendingJobsCount() {
    return this.registry.cPendingJobsCount
  }
  get cFailedJobsCount() {
    return this.registry.cFailedJobsCount
  }

  /**
   * `cBusy` is also true while the session isn't registered or external channels are pending. Idle
   * can still mean that jobs exist, as long as none of them may start.
   */
  private get isIdle() {
    return !this.cBusy && !this.connectionsManager.cSender && !this.cBestJob
  }

  /** The own device that delivers for this one. While it doesn't answer, this one does it itself. */
  @computed get cTransmitDeviceId(): string | null {
    // Without a devices store or an online device the empty object leaves `deviceId` undefined,
    // which ends in null. A device also counts as not answering while its target quality has an
    // `unblockAt`.
    const { devicesStore, userId } = this._session
    const { deviceId, isBlocked } = devicesStore?.cMyOnlineTransmitDevice ?? {}
    if (!deviceId || isBlocked) return null
    return getTargetQuality(this.oTargetsQuality, getTransceiverId(deviceId, userId)).unblockAt === null
      ? deviceId
      : null
  }

  /** The job that may start now. */
  @computed get cBestJob(): Job | null {
    // Reading `cStateKey` is what ties this value to the plain maps. It is another number after
    // each busy period, so the choice is made anew even if the number of jobs is the same.
    if (this.registry.cStateKey === null || this.connectionsManager.cSender) return null
    let best: { job: Job; quality: TargetQuality | null } | null = null
    for (const channel of this.pendingChannels.values()) {
      const job = channel.cBestJob
      if (!job) continue
      // A positive order means that the new job goes first. The first candidate gets 1 and is
      // taken; on 0 the earlier channel in the map keeps its place.
      const order = best ? compareJobs(best.job, job, best.quality, channel.getQuality(job)) : 1
      if (order > 0) best = { job, quality: channel.getQuality(job) }
    }
    return best?.job ?? null
  }

  /** The device that it would go to now. */
  @bind getTarget(job: Job) {
    return this.pendingChannels.get(getChannelId(job))?.getTarget(job)
  }

  /** Another job, which could start at once, would be chosen before this one. */
  @bind isOvertaken(job: Job): boolean {
    // Asks neither `cStateKey` nor `cSender`, so it answers during a transfer too, when `cBestJob`
    // is null. It looks through all jobs of the channels, leaves out those that rest or are
    // hindered, and a tie overtakes nothing.
    const quality = this.pendingChannels.get(getChannelId(job))?.getQuality(job)
    return [...this.pendingChannels.values()].some(channel =>
      [...channel.jobs.values()].some(
        other =>
          !other.refused?.until &&
          !channel.getHindrance(other) &&
          compareJobs(other, job, channel.getQuality(other), quality) < 0,
      ),
    )
  }

  /**
   * Null arrives when jobs start changing or a sender appears, and needs no action. After such a
   * null the same job counts as a change and is started again.
   */
  @bind private handleBestJobChanged(job: Job | null) {
    if (!job) return
    try {
      this.connectionsManager.handleExecuteJob(job)
    } catch (error) {
      console.error('A job could not be started', job, error) // as the best one it would hold up all others
      void this.executePostActions(this.failJob(job, JobFailReason.Error))
    }
  }

  @bind @log() async initializeFromDb(): Promise<void> {
    // The raised busy counter keeps any job from starting on a half-filled registry. `endReading`
    // runs after a failure too, so those waiting for `jobsRead` go on, while the error still
    // leaves this method and skips the rest.
    const last = await this.registry.whileBusy(() => this.readJobs()).finally(this.endReading)
    // Devices may have left the list while the app was closed.
    this.handleInternalDevicesChanged(this._session.devicesStore?.oDevices)
    // The roles may have been known before the jobs were read; the reaction then met an empty
    // registry and won't fire again for the same value.
    this.delegations.handleRolesChanged()
    void this.maker.copyNoted()
    // Null means that the first page held all copies. Otherwise the rest is read in the
    // background, so that the first job needn't wait for it.
    if (last)
      this.readMoreCopies(last).catch(error => this.destroyed || console.error('Copies wait for the next start', error))
  }

  private async readJobs(): Promise<number | null> {
    const { db, communicationStore } = this._session
    const { read } = db.jobs.Job
    // Copies are the only kind read in pages; all other jobs are there before the first one
    // starts.
    const [others, copies] = await Promise.all([read.withoutCopies(), read.copies(COPIES_PAGE)])
    await this.takeStored([...others, ...copies.jobs])
    // Comes after the jobs are registered. A failure is only logged, as it shouldn't keep the
    // stored jobs from running.
    await communicationStore.deletion.finishDeletions().catch(error => console.error('Deleted messages remain', error))
    return copies.last
  }

  private async readMoreCopies(first: number) {
    // Each page starts where the one before ended: of 4500 copies, the start takes 2000 and this
    // loop 2000 and 500. The database is read outside the busy period, so jobs can run meanwhile
    // and are held up only while a page is registered.
    for (let last: number | null = first; last && !this.destroyed; ) {
      const page = await this._session.db.jobs.Job.read.copies(COPIES_PAGE, last)
      await this.registry.whileBusy(() => this.takeStored(page.jobs))
      last = page.last
    }
    // The check at the start saw only the first page, so copies for devices that have left are
    // looked for again.
    this.handleInternalDevicesChanged(this._session.devicesStore?.oDevices)
  }

  private async takeStored(rows: readonly Job[]) {
    // A job may have been registered while the rows were being read. The one held is kept, since
    // the row could put back an older state.
    const jobs = rows.filter(job => !this.pendingChannels.get(getChannelId(job))?.jobs.has(job.id))
    jobs.forEach(this.registerPendingJob) // at once: a message that is deleted meanwhile takes its jobs along
    await this.overdueJobs.keepFailed(jobs) // first: whatever breaks off afterwards, these don't leave by themselves
    await this.dropOrphans(jobs)
  }

  /**
   * Jobs are stored before their message, and leave after it: what broke off in between has nothing to deliver, or
   * nobody to deliver it to.
   */
  private async dropOrphans(jobs: readonly Job[]) {
    const { db } = this._session
    // One message to three receivers makes three jobs but one id to look up. Jobs without a
    // message add nothing.
    const messagesIds = [...new Set(jobs.flatMap(job => ('messageId' in job ? job.messageId : [])))]
    if (!messagesIds.length) return
    const deliveries = jobs.filter(isDelivery)
    const [receivers, stored] = await Promise.all([
      db.MessageReceiver.read.contactsIds(deliveries.map(({ messageId }) => messageId)),
      db.Message.read.authorsIds(messagesIds),
    ])
    // The message itself is gone. News are spared, since they can outlive it.
    const orphans = jobs.filter(job => 'messageId' in job && !isNews(job) && !stored.has(job.messageId))
    await this.ends.dropJobs(orphans, undefined, false)
    // Requires the stored message, so no job is in both lists. If a message has the receivers A
    // and B, a delivery of it to C is dropped here.
    const isForNobody = ({ messageId, receiverId }: Delivery) =>
      stored.has(messageId) && !receivers.get(messageId)?.has(receiverId)
    void this.ends.dropJobs(deliveries.filter(isForNobody))
  }

  @bind isJobExpired(job: Job, now: number): boolean {
    return isJobExpired(job, now, this._session.userSettingsStore)
  }
  @bind isJobAutodelete(job: Job, now: number): boolean {
    return isJobAutodelete(job, now, this._session.userSettingsStore)
  }

  /** The names of the own devices that still wait for copies: of these messages, of all of one author, or of any. */
  findUncopied({ messagesIds, authorId }: { messagesIds?: readonly string[]; authorId?: string }): string[] {
    // An empty list of messages is not "any": it finds no device. If both messages and an author
    // are given, a match with either is enough.
    const isAny = !messagesIds && !authorId
    // The maps read below are plain, so a computed caller would otherwise never notice that a copy
    // has arrived.
    this.registry.observeJobs()
    const devices = [...(this._session.devicesStore?.cOtherSyncDevices ?? [])]
    const isCopy = (job: Job) => job.type === JobType.SyncQmailToInternalDevice
    const isMeant = (job: Job) => isCopy(job) && (isAny || ('senderId' in job && job.senderId === authorId))
    return devices.flatMap(({ deviceId, name }) => {
      // The index by message also holds failed jobs, whereas the channel, whose id is the
      // device's, holds pending ones only. So a failed copy counts when asked by message, but not
      // by author or for any.
      const isMissing =
        messagesIds?.some(id => this.messageDeviceIndex.list(`${id}-${deviceId}`).some(isCopy)) ||
        ((authorId || isAny) && [...(this.pendingChannels.get(deviceId)?.jobs.values() ?? [])].some(isMeant))
      return isMissing ? name : []
    })
  }

  private handleUnblockInterval() {
    this.handleChannelsUnblockInterval(this.isIdle)
    const now = Date.now()
    // With `until` at 5000, a job is woken by the first tick at 5000 or later. If none is due,
    // `wakeJobs` returns without a busy period and nothing is computed anew.
    this.registry.wakeJobs(this.registry.pendingJobs.filter(({ refused }) => refused?.until && refused.until <= now))
    this.delegations.checkDevices(now)
    void this.ends.writeRest()
  }

  /**
   * A list without this device is not the right one yet. News stay: the back end forgets a browser after some minutes,
   * and its user comes back.
   */
  @bind @log() handleInternalDevicesChanged(devices: DevicesById | undefined) {
    const { devicesStore } = this._session
    if (!devices?.size || !devicesStore?.cCurrentDevice) return
    const copied = new Set(devicesStore.cOtherSyncDevices.map(({ deviceId }) => deviceId))
    // Copies are held to the stricter list: a device that is still known but no longer among those
    // to sync with loses its copies, while its other jobs stay until it leaves the list
    // altogether.
    const isForNobody = (job: Job) =>
      job.type === JobType.SyncQmailToInternalDevice
        ? !copied.has(job.deviceId)
        : isJobInternal(job) && !isNews(job) && !devices.has(getChannelId(job))
    this.run('deleteJob', [...this.registry.pendingJobs, ...this.registry.failedJobs].filter(isForNobody))
  }

  /**
   * Returns before the work is done, and callers get no promise to wait for. The actions are built
   * from the list at once, so jobs registered later aren't touched.
   */
  private run(method: JobBulkAction['method'], jobs: readonly Job[]) {
    void this.executeWithChunks(jobs.map(job => ({ method, job })))
  }

  @bind @log() failAllJobs() {
    this.run('failJob', this.registry.pendingJobs)
  }
  @bind @log() deleteAllPendingJobs() {
    this.run('deleteJob', this.registry.pendingJobs)
  }
  /**
   * A channel without pending jobs gives an empty list, not an error.
   */
  @bind @log('channelId') deleteChannelPendingJobs(channelId: string) {
    this.run('deleteJob', [...(this.pendingChannels.get(channelId)?.jobs.values() ?? [])])
  }
  @bind @log() deleteAllFailedJobs() {
    this.run('deleteJob', this.registry.failedJobs)
  }
  @bind @log('channelId') deleteChannelFailedJobs(channelId: string) {
    this.run('deleteJob', this.failedChannels.list(channelId))
  }
  @bind @log() recreateAllFailedJobs() {
    this.run('recreateFailedJob', this.registry.failedJobs)
  }
  @bind @log('channelId') recreateChannelFailedJobs(channelId: string) {
    this.run('recreateFailedJob', this.failedChannels.list(channelId))
  }

  /**
   * Turns null by itself when the job ends, because `findJob` in the registry observes the maps. A
   * job that has failed meanwhile is still found, among the failed ones of its channel.
   */
  @computed get cChangeJobPriority(): Job | null {
    return this.findJob(this.oRequestChangeJobPriority)
  }
  @computed get cDeleteJob(): Job | null {
    return this.findJob(this.oRequestDeleteJob)
  }
  private findJob(request: JobRequest | null): Job | null {
    return request && this.registry.findJob(request.channelId, request.jobId)
  }

  /**
   * The connections manager is handed in from outside but ends with this store, so it mustn't be
   * used elsewhere afterwards. The channel ids are copied first, since each call removes an entry
   * from the map.
   */
  @bind override destroy() {
    super.destroy()
    this.overdueJobs.close()
    clearInterval(this.unblockInterval)
    this.pushQueue.close()
    for (const id of [...this.pendingChannels.keys()]) this.destroyPendingChannel(id)
    this.connectionsManager.destroy()
  }

  @actionBound updateSendLogs(line: string) {
    this.oSendLogs = appendLine(this.oSendLogs, line)
  }
  @actionBound updateReceiveLogs(line: string) {
    this.oReceiveLogs = appendLine(this.oReceiveLogs, line)
  }

  @actionBound @log('value') setRequestDeleteAllPendingJobs(value: boolean) {
    this.oRequestDeleteAllPendingJobs = value
  }
  @actionBound @log('value') setRequestDeleteAllFailedJobs(value: boolean) {
    this.oRequestDeleteAllFailedJobs = value
  }
  /**
   * Null closes the question; a channel id opens it for that channel.
   */
  @actionBound
  @log('value')
  setRequestDeleteChannelPendingJobs(value: string | null) {
    this.oRequestDeleteChannelPendingJobs = value
  }
  @actionBound
  @log('value')
  setRequestDeleteChannelFailedJobs(value: string | null) {
    this.oRequestDeleteChannelFailedJobs = value
  }
  /**
   * Compared by reference: a new object with the same ids notifies those who read the request, but
   * not those who read `cChangeJobPriority`, as long as it finds the same job.
   */
  @actionBound @log('value') setRequestChangeJobPriority(value: JobRequest | null) {
    this.oRequestChangeJobPriority = value
  }
  @actionBound @log('value') setRequestDeleteJob(value: JobRequest | null) {
    this.oRequestDeleteJob = value
  }
}
