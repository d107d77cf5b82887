/*
 * Checks when and how a JobSender ends, using a stub transceiver and a fake clock. makeSender
 * builds the sender and hands back its log lines and the names of the ends it reached. The tests
 * then move the clock and feed in answers through validateResponseMessage. The clock has to be
 * faked before a sender is built, since the constructor already sets timers.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { JobType } from 'src/core/records/job-enums'
import type { SessionStore } from '../session/session-store'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'
import { JobSender } from './job-sender'
import { QUALITY_TIMEOUTS, SEGMENT_TIMEOUTS } from './target-quality'

const SEGMENT = 1_048_576
const job = { id: 'job', createdAt: 0, priority: null, type: JobType.SyncComAccessStatus, contactId: '', deviceId: 'd' }

/** Sends as many segments as it is told, and is done when each one is confirmed. */
class TestSender extends JobSender {
  /**
   * Set only after the base constructor has returned, so start must not run inside it. A connected
   * sender therefore begins once the clock is moved, even by 0 ms.
   */
  left = 1
  start() {
    this.openRequestStatus(
      PeerMessageType.Confirm,
      QUALITY_TIMEOUTS[this.initialQuality].binaryMessageTimeout,
      SEGMENT_TIMEOUTS,
      SEGMENT,
    )
  }
  handleResponseMessage() {
    if (--this.left) this.start()
    else this.complete()
  }
}

function makeSender({ quality = 5, connected = true, Sender = TestSender } = {}) {
  const connection = observable({ cConnected: connected })
  const logs: string[] = []
  const ends: string[] = []
  // Destroys the sender as well, so that a later end finds it destroyed and adds no second name.
  const end = (name: string) => () => {
    ends.push(name)
    sender.destroy()
  }
  // There is no lastSentAt, so the rest that endWait computes is NaN: a wait is not prolonged here
  // and ends when its first timer fires.
  const transceiver = {
    id: 'd-u',
    connection,
    stopSender: end('stop'),
    errorSender: end('error'),
    timeoutSender: end('timeout'),
    completeSender: end('complete'),
  }
  const oTargetsQuality = new Map([['d-u', { quality, unblockAt: null, blocksCount: 0 }]])
  const jobsManagerStore = { oTargetsQuality, updateSendLogs: (line: string) => logs.push(line) }
  const session = { jobsManagerStore } as unknown as SessionStore
  const sender: TestSender = new Sender('Test', job as never, transceiver as unknown as Transceiver, session)
  return { sender, logs, ends, connect: () => runInAction(() => (connection.cConnected = true)) }
}

/**
 * Settles after handleResponseMessage has run, so the next request is open before the clock moves
 * on.
 */
const answer = (sender: JobSender, type = PeerMessageType.Confirm) =>
  sender.validateResponseMessage({ type, comSessionId: sender.id } as PeerMessage)

beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})
afterEach(() => void vi.restoreAllMocks())

it.each([
  [1, 3000],
  [5, 7000],
  [9, 15_000],
])('at quality %i the connection has %i ms to come up', (quality, wait) => {
  const late = makeSender({ quality, connected: false })
  const inTime = makeSender({ quality, connected: false })
  vi.advanceTimersByTime(wait - 1)
  expect(late.ends).toEqual([])
  // One millisecond before the limit: the reaction runs begin at once, which clears the connection
  // timer.
  inTime.connect()
  vi.advanceTimersByTime(1)
  expect([late.ends, inTime.ends]).toEqual([['timeout'], []])
  expect(inTime.sender.requestStatus?.expectedResponseMessage).toBe(PeerMessageType.Confirm)
})

it('a good link may now and then answer late; only a silent one is given up', async () => {
  const { sender, ends } = makeSender({ quality: 1 })
  sender.left = 11
  vi.advanceTimersByTime(0)
  for (let i = 0; i < 10; i++) {
    vi.advanceTimersByTime(i === 5 ? 500 : 90)
    await answer(sender)
  }
  expect(ends).toEqual([])
  // Ten answers were measured: (9 × 90 + 500) / 10 = 131 ms for each MiB. The initial checkpoint
  // carries no speed, and the eleventh request is still open.
  expect([sender.cQuality, sender.cSpeed]).toEqual([1, 131])
  vi.advanceTimersByTime(1999)
  expect(ends).toEqual([])
  vi.advanceTimersByTime(1)
  expect(ends).toEqual(['timeout'])
})

it('takes only the answer that it waits for, and none after its end', async () => {
  const { sender, logs, ends } = makeSender()
  vi.advanceTimersByTime(0)
  await answer(sender, PeerMessageType.MessageResponse)
  expect(logs.at(-1)).toBe('Unexpected message: MessageResponse')
  expect(ends).toEqual([])
  await answer(sender)
  await answer(sender)
  sender.error('too late')
  sender.stop()
  vi.advanceTimersByTime(60_000)
  expect(ends).toEqual(['complete'])
})

it('a step that breaks off ends the job instead of holding up all others', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  class Broken extends TestSender {
    override start() {
      return Promise.reject(new Error('no database')) as never
    }
  }
  const { logs, ends } = makeSender({ Sender: Broken })
  // The rejection is caught in a microtask, which the synchronous variant would not wait for.
  await vi.advanceTimersByTimeAsync(0)
  expect(ends).toEqual(['error'])
  expect(logs).toContain('Error no database')
})
