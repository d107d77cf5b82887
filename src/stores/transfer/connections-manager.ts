/*
 * Keeps a transceiver for each remote device that a session is linked to, and routes jobs and
 * signalling to it. A job opens a link from this side, an offer from outside may open one from the
 * other; later descriptions and candidates find the same transceiver by its id. The map of
 * transceivers is the shared state: it is replaced and not changed in place, since observers
 * notice only a new map. Blocking a person or a device, or taking a device off the account,
 * destroys the links concerned.
 */
import { actionBound, computed, observableRef, reaction } from 'mobx'
import type { News } from 'src/api/signals'
import type { ConnectionSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { Job } from 'src/storage/records'
import type { JobSender } from './job-sender'
import type { SessionStore } from '../session/session-store'
import { Transceiver } from './transceiver'
import { getTransceiverId } from './transceiver-id'

export { getTransceiverId }

/** Browsers open a few hundred connections in all: nobody takes them up with ever more devices. */
const MAX_DEVICES = 20

/** The links of a session to other devices. */
export class ConnectionsManager extends BaseStore {
  static readonly getTransceiverId = getTransceiverId

  @observableRef accessor oTransceivers: ReadonlyMap<string, Transceiver> = new Map()

  constructor(readonly _session: SessionStore) {
    super('ConnectionsManager')
    this.setupReactions(
      reaction(
        () => [...this.oTransceivers.values()].filter(({ userId, deviceId }) => this.isBarred(userId, deviceId)),
        barred => barred.forEach(transceiver => transceiver.destroy()),
      ),
      // A device that was taken off the account could otherwise keep up a link that it has.
      reaction(
        () => _session.devicesStore?.oDevices,
        (devices, before) => {
          // Without an earlier list nothing counts as taken off, and a device that was not in it
          // keeps its link. If the whole list goes away, the internal devices that stood in it
          // lose theirs.
          for (const transceiver of this.oTransceivers.values()) {
            const { internal, deviceId } = transceiver
            if (internal && before?.has(deviceId) && !devices?.has(deviceId)) transceiver.destroy()
          }
        },
      ),
    )
  }

  /** The one that runs in this session: there is never a second. */
  @computed get cSender(): JobSender | null {
    for (const { oSender } of this.oTransceivers.values()) if (oSender) return oSender
    return null
  }

  /** Blocked by the user: a person, or one of the user's own devices. */
  private isBarred(userId: string, deviceId: string): boolean {
    const { contactsStore, devicesStore } = this._session
    if (userId === this._session.userId) return Boolean(devicesStore?.oDevices.get(deviceId)?.isBlocked)
    return Boolean(contactsStore?.oBlocks.has(userId))
  }

  @bind @log('job') handleExecuteJob(job: Job) {
    const target = this._session.jobsManagerStore.getTarget(job)
    if (target) this.getOrCreateTransceiver(target.deviceId, target.userId, true).createSender(job)
  }

  @bind @log('payload') handleMessageDescIn({ userId, deviceId, description }: News[ConnectionSocketMessage.DescIn]) {
    if (this.isBarred(userId, deviceId)) return
    const existing = this.oTransceivers.get(getTransceiverId(deviceId, userId))
    // An offer with another fingerprint than the one agreed on belongs to a new connection. The
    // old link goes first, or the lookup below would find it and hand it that offer.
    if (existing?.connection.isForsaken(description)) existing.destroy()
    const isWelcome = description.type === 'offer' && this.hasRoom(deviceId, userId)
    const transceiver = isWelcome ? this.getOrCreateTransceiver(deviceId, userId, false) : existing
    void transceiver?.connection.onRemoteDescription(description)
  }

  private hasRoom(deviceId: string, userId: string): boolean {
    // The limit is per user: with 20 devices linked, an offer from a 21st is turned away, but a
    // further one from any of the 20 is let in.
    const linked = [...this.oTransceivers.values()].filter(transceiver => transceiver.userId === userId)
    return linked.length < MAX_DEVICES || linked.some(transceiver => transceiver.deviceId === deviceId)
  }

  @bind @log('payload') handleMessageIceIn({ userId, deviceId, candidate }: News[ConnectionSocketMessage.IceIn]) {
    // Candidates create no link: without a transceiver they are dropped.
    void this.oTransceivers.get(getTransceiverId(deviceId, userId))?.connection.onRemoteCandidate(candidate)
  }

  @bind getOrCreateTransceiver(deviceId: string, userId: string, start: boolean): Transceiver {
    const id = getTransceiverId(deviceId, userId)
    const existing = this.oTransceivers.get(id)
    if (existing) return existing
    const transceiver = new Transceiver(deviceId, userId, this._session, start)
    this.setTransceivers(new Map(this.oTransceivers).set(id, transceiver))
    return transceiver
  }

  @bind removeTransceiver(id: string) {
    const others = new Map(this.oTransceivers)
    others.delete(id)
    this.setTransceivers(others)
  }

  @bind override destroy() {
    super.destroy()
    // A removal meanwhile puts a new map in place and leaves the one walked here alone.
    for (const transceiver of this.oTransceivers.values()) transceiver.destroy()
  }

  @actionBound @log() setTransceivers(value: ReadonlyMap<string, Transceiver>) {
    this.oTransceivers = value
  }
}
