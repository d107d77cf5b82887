import { actionBound, observable } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { ParticipantStatus } from 'src/core/records/call-enums'
import { bind } from 'src/core/base/decorators'
import type { CallParticipantStore } from './call-participant-store'
import { isOverloaded, type VideoSamples } from './overload'

const CPU_MONITOR_INTERVAL_MS = 3000

/** 0: nothing to show; 1: the notice is open; 2: somebody has read it, and it stays away for the rest of the call. */
type OverloadModal = 0 | 1 | 2

type Call = { readonly oParticipants: readonly Pick<CallParticipantStore, 'cStatus' | 'connection'>[] }

/** Notices when this device can't keep up with a call's pictures. */
export class MultiPeerCpuMonitor extends BaseStore {
  private readonly samples: VideoSamples = new Map()
  private readonly timer = setInterval(() => void this.check(), CPU_MONITOR_INTERVAL_MS)

  /** Looks in a row that found no overload. */
  @observable accessor oNoOverload = 1
  @observable accessor oOverloadModal: OverloadModal = 0

  constructor(private readonly call: Call) {
    super('MultiPeerCpuMonitor')
  }

  @bind private async check() {
    const found = await Promise.all(this.call.oParticipants.map(participant => this.isOverloadedBy(participant)))
    if (this.destroyed) return
    const isOverload = found.includes(true)
    this.setNoOverload(isOverload ? 0 : this.oNoOverload + 1)
    if (isOverload) this.setOverloadModal(1)
  }

  private async isOverloadedBy({ cStatus, connection }: Call['oParticipants'][number]): Promise<boolean> {
    const { pcId } = connection
    if (cStatus !== ParticipantStatus.Speaking || !pcId) return false
    const stats = await connection.getConnectionStats().catch(() => null)
    return Boolean(stats && isOverloaded(stats, pcId, this.samples))
  }

  @bind override destroy() {
    super.destroy()
    clearInterval(this.timer)
    this.samples.clear()
  }

  @actionBound setNoOverload(value: number) {
    this.oNoOverload = value
  }
  @actionBound setOverloadModal(value: OverloadModal) {
    if (this.oOverloadModal !== 2) this.oOverloadModal = value
  }
}
