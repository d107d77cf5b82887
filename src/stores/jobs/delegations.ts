import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { getTransceiverId } from '../transfer/transceiver-id'
import type { JobEnds } from './job-ends'
import { type Delivery, isDelivery, NEWS } from './job-rules'
import type { JobsRegistry } from './jobs-registry'
import { getTargetQuality, type TargetQuality } from '../transfer/target-quality'

/** An own device that is away for longer has perhaps been switched off for the night, or is lost. */
const PATIENCE_MS = 5 * 60_000
/** So long an own device that has left a delivery to this one may take for each part of the message. */
const PART_WAIT_MS = 10 * 60_000
const STEP = 1000

/**
 * Deliveries that one own device has left to another one. Each keeps its job, so that none is lost with the other
 * device. Receivers say what they have: nothing comes twice when both deliver.
 */
export class Delegations {
  readonly _id = makeTraceId('Delegations')
  private readonly awaySince = new Map<string, number>()

  constructor(
    private readonly session: SessionStore,
    private readonly registry: JobsRegistry,
    private readonly ends: Pick<JobEnds, 'dropJobs' | 'executePostActions' | 'getNewsFor'>,
    private readonly getQualities: () => ReadonlyMap<string, TargetQuality>,
  ) {}

  /** The other device has all that there is of the message. Answers the jobs that end with it. */
  async handOver(messageId: string, deviceId: string): Promise<string[]> {
    const jobs = this.registry.messageIndex.list(messageId).filter(job => !job.failed)
    // What that device has left to this one is its own affair again.
    const deliveries = jobs.filter(isDelivery).filter(job => job.deviceId !== deviceId)
    // Copies for further devices stay, too: that one may be switched off before they are made. And it still has to hear
    // what has changed since it was asked.
    const done = jobs.filter(job => (job.type === NEWS) !== (job.deviceId === deviceId))
    done.forEach(this.registry.unregisterPendingJob)
    for (const job of deliveries) this.registry.registerPendingJob({ ...job, takenBy: deviceId, lacks: undefined })
    await this.session.communicationStore.updateMessageReceiversDelegated(messageId)
    await this.storeTaker(deliveries, deviceId)
    return done.map(({ id }) => id)
  }

  private storeTaker(jobs: readonly Job[], deviceId: string | null) {
    return this.session.db.jobs.Job.update.takenBy(
      jobs.map(({ id }) => id),
      deviceId,
    )
  }

  /** This device delivers again; `isDirect`: without leaving it to the same device once more. */
  @bind @log('jobs', 'isDirect') async takeBack(jobs: readonly Delivery[], isDirect = false): Promise<void> {
    // Those before are being stored: some may have been stopped since.
    const isThere = ({ id, receiverId }: Delivery) => this.registry.pendingChannels.get(receiverId)?.jobs.has(id)
    for (let start = 0; start < jobs.length; start += STEP) {
      const step = jobs.slice(start, start + STEP).filter(isThere)
      this.registry.change(() => {
        for (const { takenBy: _, ...job } of step) {
          this.registry.registerPendingJob({ ...job, lacks: undefined, ...(isDirect && { isDirect }) })
        }
      })
      const statusesUpdates = step.map(({ messageId, receiverId }) => ({ messageId, receiverId, status: null }))
      await this.ends.executePostActions({ statusesUpdates, createJobs: [], deleteJobs: [] })
      await this.storeTaker(step, null).catch(error => console.error('Deliveries were not taken back', error))
    }
  }

  private listTaken(deviceId: string): Delivery[] {
    return this.registry.takenIndex.list(deviceId).filter(isDelivery)
  }

  /** Whoever has a delivery from this device and is no longer its deliverer may never make it. */
  @bind handleRolesChanged() {
    const { devicesStore } = this.session
    if (!devicesStore?.oDevices.size) return // not known yet
    const deliverer = devicesStore.cMyTransmitDevice
    for (const deviceId of this.registry.takenIndex.keys()) {
      if (deviceId === deliverer?.deviceId && !deliverer.isBlocked) continue
      void this.takeBack(this.listTaken(deviceId).filter(job => job.deviceId !== deviceId))
    }
  }

  /** Run every half minute. */
  checkDevices(now: number) {
    const { devicesStore, oRegisteredToSocket, userId } = this.session
    if (!oRegisteredToSocket || !devicesStore) return this.awaySince.clear() // nobody knows who is online
    for (const deviceId of this.registry.takenIndex.keys()) {
      const isSilent = getTargetQuality(this.getQualities(), getTransceiverId(deviceId, userId)).blocksCount > 0
      if (devicesStore.oOnlineDevices.includes(deviceId) && !isSilent) this.awaySince.delete(deviceId)
      else if (!this.awaySince.has(deviceId)) this.awaySince.set(deviceId, now)
      else if (now - this.awaySince.get(deviceId)! >= PATIENCE_MS) {
        this.awaySince.delete(deviceId)
        // What lacks a part here can only be delivered there.
        void this.takeBack(this.listTaken(deviceId).filter(job => job.deviceId !== deviceId))
      }
    }
    this.returnIncomplete(now)
  }

  /** The device that has left a delivery to this one no longer brings what is missing: it is to see to it itself. */
  private returnIncomplete(now: number) {
    const jobs = [...this.registry.lackingIndex.values()]
      .flatMap(group => [...group.values()])
      .filter(isDelivery)
      .filter(({ deviceId, lacks }) => deviceId && lacks && now - lacks.since >= PART_WAIT_MS)
    for (const job of jobs) void this.returnJob(job)
  }

  private async returnJob(job: Delivery) {
    const { messageId, receiverId, deviceId } = job
    const createJobs = this.registry.change(() => {
      this.registry.registerPendingJob({ ...job, lacks: undefined, takenBy: deviceId })
      return this.ends.getNewsFor(messageId, [deviceId])
    })
    const statusesUpdates = [{ messageId, receiverId, status: DeliverStatus.Delegated as const }]
    await this.ends.executePostActions({ statusesUpdates, createJobs, deleteJobs: [] })
    await this.storeTaker([job], deviceId!).catch(error => console.error('A delivery was not given back', error))
  }

  private listDeliveries(messageId: string, receiversIds: readonly string[]): Delivery[] {
    if (!this.registry.messageIndex.has(messageId)) return []
    return receiversIds.flatMap(id => this.registry.messageReceiverIndex.list(`${messageId}-${id}`)).filter(isDelivery)
  }

  /** These have got it, or somebody has given up on them. */
  handleEnds(messageId: string, receiversIds: readonly string[], fromDeviceId: string) {
    void this.ends.dropJobs(this.listDeliveries(messageId, receiversIds), fromDeviceId)
  }

  /**
   * The other device doesn't deliver to these. Answers those on whom the user has given up there: it had left them to
   * this device.
   */
  async handleUnknown(messageId: string, receiversIds: readonly string[], deviceId: string): Promise<string[]> {
    const jobs = this.listDeliveries(messageId, receiversIds).filter(job => !job.failed)
    await this.takeBack(
      jobs.filter(({ takenBy }) => takenBy === deviceId),
      true,
    )
    const givenUp = jobs.filter(job => job.deviceId === deviceId && job.takenBy !== deviceId)
    void this.ends.dropJobs(givenUp, deviceId)
    return givenUp.map(({ receiverId }) => receiverId)
  }

  /** Another own device hands over what it was to deliver for this one. */
  async resume(messageId: string, receiversIds: readonly string[], deviceId: string): Promise<void> {
    await this.takeBack(this.listDeliveries(messageId, receiversIds).filter(({ takenBy }) => takenBy === deviceId))
  }

  /** Whom another own device has to reach by itself: this one lacks a part of the message. */
  listReturned(messageId: string, deviceId: string): Set<string> {
    const jobs = this.registry.messageIndex.list(messageId).filter(isDelivery)
    return new Set(jobs.flatMap(job => (job.deviceId === deviceId && job.takenBy === deviceId ? job.receiverId : [])))
  }
}
