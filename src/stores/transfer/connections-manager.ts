import { BaseStore } from 'src/core/base-store'
import type { Job } from 'src/storage/records'
import type { JobSender } from '../jobs/job-sender'
import type { SessionStore } from '../session/session-store'
import type { Transceiver } from './transceiver'

export const getTransceiverId = (deviceId: string, userId: string) => `${deviceId}-${userId}`

type SignalFrom = { userId: string; deviceId: string }

export declare class ConnectionsManager extends BaseStore {
  oTransceivers: ReadonlyMap<string, Transceiver>
  readonly cSender: JobSender | null
  constructor(session: SessionStore)
  handleExecuteJob(job: Job): void
  handleMessageDescIn(payload: SignalFrom & { description: RTCSessionDescriptionInit }): void
  handleMessageIceIn(payload: SignalFrom & { candidate: RTCIceCandidateInit }): void
  getOrCreateTransceiver(deviceId: string, userId: string, start: boolean): Transceiver
  removeTransceiver(id: string): void
  static getTransceiverId(deviceId: string, userId: string): string
}
