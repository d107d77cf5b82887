/*
 * Binds one job to one transceiver and the session, in fields that can't be reassigned afterwards.
 * A subclass decides how the exchange begins and how an answer is handled; the request status, the
 * checks and the ways to end are common to them.
 */
import { BaseStore } from 'src/core/base-store'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import type { PeerMessage, PeerMessageType } from '../transfer/peer-messages'
import type { Transceiver } from '../transfer/transceiver'

export type QualityCheckpoint = { quality: number; speed?: number }

/** Runs one job: sends its messages and waits for each answer. */
export declare abstract class JobSender extends BaseStore {
  readonly id: string
  readonly job: Job
  readonly initialQuality: number
  readonly _session: SessionStore
  readonly _transceiver: Transceiver
  /**
   * The array is readonly: another checkpoint means assigning a new array, not pushing to this
   * one.
   */
  oQualityCheckpoints: readonly QualityCheckpoint[]
  startTimestamp: number | null
  readonly cQuality: number
  readonly cSpeed: number
  constructor(debugName: string, job: Job, transceiver: Transceiver, session: SessionStore)
  /**
   * May be asynchronous: a caller that doesn't await the result misses a rejection.
   */
  abstract start(): void | Promise<void>
  abstract handleResponseMessage(message: PeerMessage): void | Promise<void>
  /** Writes a line to the send log. */
  protected logLine(text: string): void
  openRequestStatus(
    message: PeerMessageType,
    duration: number,
    timeouts?: readonly number[],
    measureSpeedBytes?: number,
  ): void
  /**
   * Settles later, so steps that depend on the outcome belong after an await.
   */
  validateResponseMessage(message: PeerMessage): Promise<void>
  closeRequestStatus(): void
  stop(): void
  error(text: string): void
  timeout(byTransceiver?: boolean): void
  complete(partially?: boolean): void
}
