/*
 * Guards the job stores against work that grows with the square of the number of jobs. One test
 * measures time; the other two count how often a property is read, through a getter, which gives
 * the same answer on a slow machine. The limits grow in line with `MANY`.
 */
import { expect, it } from 'vitest'
import { JobType } from 'src/core/records/job-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { InternalJobsChannel } from './jobs-channel'
import { JobsRegistry } from './jobs-registry'
import { PushQueue } from './push-queue'

const MANY = 10_000
const LIMIT_MS = 3000 // a hundred times what it takes, and a tenth of what it takes when each looks at all others
const PHONE = 'phone'

/**
 * The ids have 16 digits and stay below 2^53, so adding `i` is exact and no two are alike.
 */
const ids = Array.from({ length: MANY }, (_, i) => String(2e15 + i))

it('thousands of receivers are waited for without a look at all of them for each', () => {
  const registry = new JobsRegistry({ oRegisteredToSocket: true }, () => null!)
  const start = performance.now()
  ids.forEach(registry.addPendingExternalChannel)
  expect(registry.cBusy).toBe(true)
  ids.forEach(registry.removePendingExternalChannel)
  expect(registry.cBusy).toBe(false)
  expect(performance.now() - start).toBeLessThan(LIMIT_MS)
})

it('a push for thousands is gathered by person, each looked at once or twice', () => {
  const queue = new PushQueue({} as SessionStore, new Map())
  let looks = 0
  for (const receiverUserId of [...ids, ...ids]) {
    const entry = { channelId: receiverUserId, receiverUserId, targetDeviceId: null, jobsIds: ['job'] }
    queue.queuePush({
      ...entry,
      // Only the caller's entry counts its reads, as the queue's spread copies the value. A new
      // receiver takes three reads, two for the key and one for the copy, and a repeated one takes
      // two: 50,000 in all, under the limit of 100,000.
      get type() {
        looks++
        return 'external' as const
      },
    })
  }
  expect(queue.pushes.external).toHaveLength(MANY)
  expect(queue.pushes.external[0].jobsIds).toHaveLength(2)
  expect(looks).toBeLessThan(10 * MANY)
})

it('thousands of copies for an own device are put in order once, not after each that has left', () => {
  let looks = 0
  const manager = {
    registry: { cStateKey: 1, observeJobs() {} },
    connectionsManager: { cSender: null },
    oTargetsQuality: new Map(),
    registerIndex() {},
    unregisterIndex() {},
  }
  const devicesStore = { oOnlineDevices: [PHONE], oDevices: new Map() }
  const session = { userId: '1000000000000001', devicesStore, jobsManagerStore: manager } as unknown as SessionStore
  const channel = new InternalJobsChannel(PHONE, session)
  ids.forEach((id, createdAt) => {
    const job = { id, type: JobType.SyncQmailToInternalDevice, messageId: id, deviceId: PHONE, createdAt } as const
    channel.registerJob({
      ...job,
      get priority() {
        looks++
        return null
      },
    } as Job)
  })
  // Each job that leaves must reveal the next oldest. Sorting anew after each of the 100 would
  // read nearly all priorities every time, about a million looks.
  const order = ids.slice(0, 100).map(() => {
    const { id } = channel.cBestJob!
    channel.unregisterJob(id)
    return id
  })
  channel.destroy()
  expect(order).toEqual(ids.slice(0, 100))
  expect(looks).toBeLessThan(10 * MANY)
})
