import { BaseStore } from 'src/core/base-store'
import type { Job } from 'src/storage/records'
import type { JobSender } from '../jobs/job-sender'
import type { SessionStore } from '../session/session-store'
import type { Link } from './link'

export declare class Transceiver extends BaseStore {
  readonly id: string
  readonly deviceId: string
  readonly userId: string
  /** The other device belongs to the same user. */
  readonly internal: boolean
  readonly connection: Link
  oSender: JobSender | null
  oReceiver: { destroy(): void } | null
  constructor(deviceId: string, userId: string, session: SessionStore, start: boolean)
  createSender(job: Job): void
  startIdleTimer(): void
  stopSender(): void
  errorSender(): Promise<void>
  timeoutSender(): void
  completeSender(partially?: boolean): Promise<void>
  onConnectionMessage(data: string | ArrayBuffer): void
  setSender(value: JobSender | null): void
  setReceiver(value: Transceiver['oReceiver']): void
}
