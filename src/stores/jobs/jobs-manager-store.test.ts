/*
 * Runs JobsManagerStore against a database on a test engine, with a fake clock and hand-made
 * neighbours for connections, devices, contacts and messages. `deliver` stores a message and lets
 * the manager make and save its jobs; the manager hands one job to `connections`, where it stays
 * until the test ends it, mostly through `finish` or `timeOut`. `start` builds a new session and
 * manager on the same `db`, so calling it again inside a test plays a restart. The neighbours live
 * as long as the module: a test that changes one must put it back, unless `beforeEach` does so.
 */
import { autorun, observable, runInAction } from 'mobx'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { JobFailReason, JobType, RefusalReason } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { Job } from 'src/storage/records'
import { openTestDatabase } from 'src/storage/test-database'
import type { SessionStore } from '../session/session-store'
import { StatusesStore } from '../statuses-store'
import type { ConnectionsManager } from '../transfer/connections-manager'
import { Hindrance } from './channel-rules'
import { isDelivery, isNews } from './job-rules'
import { JobsManagerStore } from './jobs-manager-store'

const OWN = '1000000000000001'
const [ANNA, BEN, CLARA] = ['2000000000000002', '3000000000000003', '4000000000000004']
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

const { DeliverQmailToExternalUser: Deliver, SyncQmailToInternalDevice: Copy } = JobType
const { SyncQmailStatusesToInternalDevice: Statuses, SyncContactBooksToInternalDevice: Books } = JobType

/**
 * One engine serves all tests, while `db` is opened and destroyed around each of them.
 */
let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let db: PrivateSQL
/**
 * Replaced by each `start`, so a reference taken before a restart belongs to a manager that has
 * been destroyed.
 */
let manager: JobsManagerStore

/**
 * `stop` and `abort` do the same here: they empty the slot without telling the manager how the job
 * ended. A test that wants an outcome has to report it itself, as `finish` and `timeOut` do.
 */
type Sender = { job: Job; destroyed: boolean; stop(): void; abort(): void }

/** Takes one job at a time, as the real ones do, and leaves its end to the test. */
const connections = observable(
  {
    cSender: null as Sender | null,
    // With `deep: false` the job is held by reference, so `running()` gives back the very object
    // the manager passed in.
    handleExecuteJob(job: Job) {
      const stop = () => runInAction(() => (connections.cSender = null))
      this.cSender = { job, destroyed: false, stop, abort: stop }
    },
    destroy() {},
  },
  {},
  { deep: false },
)
/**
 * `desk` is in both lists, `phone` in `cOtherSyncDevices` alone. Tests play a list that is not
 * known yet by swapping `oDevices` for an empty Map, and must put the old one back, as
 * `beforeEach` resets just `oOnlineDevices` and `cMyOnlineTransmitDevice`.
 */
const devices = observable(
  {
    oDevices: new Map([['desk', {}]]) as ReadonlyMap<string, object>,
    oOnlineDevices: [] as string[],
    cCurrentDevice: {},
    cOtherSyncDevices: [
      { deviceId: 'desk', name: 'Desk' },
      { deviceId: 'phone', name: 'Phone' },
    ],
    cMyTransmitDevice: null as { deviceId: string } | null,
    cMyOnlineTransmitDevice: null as { deviceId: string } | null,
    cIsCurrentDeviceTransmitter: false,
  },
  {},
  { deep: false },
)

/**
 * `deep: false` leaves the Set itself unobserved. A test has to assign a new Set to `oBlocks`;
 * adding to the present one would wake no reaction.
 */
const contacts = observable(
  { oBlocks: new Set<string>(), getRemoteDeletedContactsIds: vi.fn(async () => [] as string[]) },
  {},
  { deep: false },
)
/**
 * `updateMessageReceiverDeliverTime` returns nothing, which passes for a delivery that was noted.
 * To play one that was not, a test makes it reject.
 */
const communication = {
  deletion: { finishDeletions: vi.fn(async () => undefined) },
  updateMessageReceiversDelegated: vi.fn(),
  updateMessageReceiversStatuses: vi.fn(),
  updateMessageReceiverDeliverTime: vi.fn(),
}
const panels = { cJobsIsVisible: false, enableJobsPanel: vi.fn() }
const chat = { handleUpdateMessageReceiverStatuses: vi.fn() }

/** The app starts; what is stored is as before. `silent`: receivers about whom the server says nothing. */
async function start({ silent = [] as string[], away = [] as string[] } = {}) {
  // Builds the request function of a status store. The answer comes in a microtask, after the
  // request has returned; for a silent id the expression ends at `true` and no status is ever
  // reported. `store` is a function because the store is still being constructed when this is
  // evaluated.
  const answer = (value: (id: string) => string | boolean | null) => (store: () => StatusesStore) => (id: string) =>
    silent.includes(id) || void Promise.resolve().then(() => store().updateStatus(id, value(id)))
  const comStatusesStore: StatusesStore = new StatusesStore(
    'Com',
    answer(() => true)(() => comStatusesStore),
    () => {},
  )
  // Somebody in `away` is answered with null, anybody else with a device. With `away: [ANNA]`,
  // ANNA gets null and BEN gets 'device of 3000000000000003'.
  const activeDeviceStatusesStore: StatusesStore = new StatusesStore(
    'Active',
    answer(id => (away.includes(id) ? null : `device of ${id}`))(() => activeDeviceStatusesStore),
    () => {},
  )
  // The 3 and 8 days below are the limits that the restart tests step over with 4 and 12 days, and
  // `serverTimeDelta` is the 5000 expected on top of `Date.now()` in a deliver time.
  const session = observable(
    {
      userId: OWN,
      db,
      oRegisteredToSocket: true,
      _root: { socketApi: { serverTimeDelta: 5000 } },
      contactsStore: contacts,
      userSettingsStore: {
        oExternalJobTimeout: 3 * DAY,
        oInternalJobTimeout: 3 * DAY,
        oExternalJobAutodeletion: 8 * DAY,
        oInternalJobAutodeletion: 8 * DAY,
      },
      comStatusesStore,
      activeDeviceStatusesStore,
      devicesStore: devices,
      communicationStore: communication,
      chatStore: chat,
      panelsStore: panels,
      cPrivateRestData: {},
      jobsManagerStore: null as JobsManagerStore | null,
    },
    {},
    { deep: false },
  )
  runInAction(() => {
    connections.cSender = null
    // Session and manager refer to each other, so the session exists first with null in this
    // place. The casts are needed because the fakes have just the members these tests use.
    session.jobsManagerStore = new JobsManagerStore(
      session as unknown as SessionStore,
      connections as unknown as ConnectionsManager,
    )
  })
  // There is no manager before the first test. Later the teardown has already destroyed the old
  // one, so `destroy` must bear a second call.
  manager?.destroy()
  manager = session.jobsManagerStore!
  // `manager` is assigned before this can reject, so a test that catches a failed start still
  // looks at the new manager.
  await manager.initializeFromDb()
  await settle()
  return session
}

/**
 * Moves the clock by nothing, which still fires timers that are due and lets waiting promise
 * callbacks run.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
const running = () => connections.cSender?.job
const rows = () => db.jobs.Job.read.all()
/**
 * The channel is the receiver for a delivery and the device for a job between own devices, so one
 * pair tells what goes where.
 */
const summary = (jobs: Iterable<Job>) => [...jobs].map(job => [job.type, JobsManagerStore.getChannelId(job)])
const pending = () => [...manager.pendingChannels.values()].flatMap(({ jobs }) => [...jobs.values()])

/**
 * The message has to be in the database with its receivers, as a start drops jobs whose message or
 * receiver is not found there.
 */
const storeMessage = (id: string, contactsIds: string[] = []) => {
  const message = { id, type: MessageType.Editor, createdAt: 0, savedAt: 0, draft: false, read: true }
  const receivers = contactsIds.map(contactId => ({ messageId: id, contactId, listType: ListType.To }))
  return db.Message.create([], message, receivers)
}
/**
 * Resolves to the new jobs in the order of the receivers, which tests rely on when they take them
 * apart. It also moves the clock by 1 ms, which counts where a test measures an exact time.
 */
async function deliver(messageId: string, ...receivers: string[]) {
  await storeMessage(messageId, receivers)
  const jobs = manager.getSendJobs(messageId, receivers)
  await manager.savePendingJobs(jobs)
  await vi.advanceTimersByTimeAsync(1)
  return jobs
}
/**
 * `internal` is false when the receiver got the message, or the id of the own device that took it
 * over. The manager hears of the end while the job still occupies the connection; the slot is
 * freed afterwards, and that lets the next job in.
 */
async function finish(internal: string | false = false) {
  await manager.finishJob(running()!, internal)
  runInAction(() => (connections.cSender = null))
  await settle()
}
/**
 * Needs a running job. Quality is kept per target, under device and user id. Lowering it and
 * freeing the slot in one action makes the manager choose its next job with the new quality
 * already in place.
 */
const timeOut = () =>
  runInAction(() => {
    const channel = manager.pendingChannels.get(JobsManagerStore.getChannelId(running()!))!
    manager.decreaseTargetQuality(`${channel.cTargetDeviceId}-${channel.cTargetUserId}`)
    connections.cSender = null
  })

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
// The function returned at the end is run by Vitest as the teardown of the same test. There the
// manager goes before the database it works on.
beforeEach(async () => {
  vi.useFakeTimers({ now: 1000 * DAY })
  // Forgets recorded calls but keeps implementations, so a lasting `mockResolvedValue` has to be
  // undone by the test that set it.
  vi.clearAllMocks()
  runInAction(() => {
    devices.oOnlineDevices = []
    devices.cMyOnlineTransmitDevice = null
  })
  db = (await openTestDatabase(engine.sqlite, OWN)).db
  await start()
  return async () => {
    manager.destroy()
    await db.destroy(true)
    vi.restoreAllMocks()
    vi.useRealTimers()
  }
})

describe('jobs run', () => {
  it('one at a time, each once', async () => {
    await deliver('first', ANNA, BEN)
    await deliver('second', ANNA)
    const order: string[] = []
    // Finishing one job lets the next in, so the loop walks through the queue until nothing can
    // run. The status jobs made on the way stay behind, as neither own device is online.
    while (running()) {
      order.push(JobsManagerStore.getChannelId(running()!))
      await finish()
    }
    expect(order).toEqual([ANNA, BEN, ANNA])
    expect(communication.updateMessageReceiverDeliverTime).toHaveBeenCalledWith('first', BEN, Date.now() + 5000)
    // Two messages times two devices make four rows. The two deliveries of 'first' share their
    // status jobs instead of making a pair each.
    expect(summary(await rows())).toEqual([
      [Statuses, 'desk'],
      [Statuses, 'phone'],
      [Statuses, 'desk'],
      [Statuses, 'phone'],
    ])
  })

  it('without waiting for ever for news about one receiver', async () => {
    await start({ silent: [ANNA] })
    await deliver('message', ANNA, BEN)
    // `deliver` has used up 1 ms, so this reaches 9999 ms after the job was saved. The next
    // millisecond makes it 10 seconds, and BEN no longer has to wait for news about ANNA.
    await vi.advanceTimersByTimeAsync(9998)
    expect(running()).toBeUndefined()
    await vi.advanceTimersByTimeAsync(1)
    expect(running()).toMatchObject({ receiverId: BEN })
    await finish()
    expect(running()).toBeUndefined()
    expect(summary(pending())).toContainEqual([Deliver, ANNA])
  })

  it('only while the server knows the session', async () => {
    const session = await start()
    runInAction(() => (session.oRegisteredToSocket = false))
    await deliver('message', ANNA)
    // The job is saved, yet it neither runs nor counts as pending until the session is registered.
    // After the change below nothing is awaited, so the manager has to react at once.
    expect([running(), manager.cPendingJobsCount]).toEqual([undefined, 0])
    runInAction(() => (session.oRegisteredToSocket = true))
    expect([running()?.type, manager.cPendingJobsCount]).toEqual([Deliver, 1])
  })

  it('not to whom the user has blocked, which holds up nobody else', async () => {
    runInAction(() => (contacts.oBlocks = new Set([ANNA])))
    await deliver('message', ANNA, BEN)
    expect(running()).toMatchObject({ receiverId: BEN })
    await finish()
    expect(running()).toBeUndefined()
    // The blocked receiver's job is kept with its hindrance rather than failed, so lifting the
    // block is enough to start it.
    expect(manager.pendingChannels.get(ANNA)?.cHindrance).toBe(Hindrance.Refused)
    runInAction(() => (contacts.oBlocks = new Set()))
    expect(running()).toMatchObject({ receiverId: ANNA })
  })

  it('to other targets first while one rests, and to that one when nothing else is left', async () => {
    await deliver('message', ANNA)
    const { receiverId } = running() as { receiverId: string }
    // ANNA is the sole target, so each time-out is followed at once by another try. Four of them
    // bring the quality to 9 without a rest; the fifth sets a rest of 30 seconds.
    for (let i = 0; i < 4; i++) timeOut()
    expect([...manager.oTargetsQuality.values()]).toEqual([{ quality: 9, unblockAt: null, blocksCount: 0 }])
    // Being busy keeps the manager from starting anything. Otherwise ANNA's job would run again
    // before BEN's is saved, and the two would never compete.
    manager.updateBusy(true)
    timeOut()
    expect([...manager.oTargetsQuality.values()][0]).toMatchObject({ unblockAt: Date.now() + 30_000, blocksCount: 1 })
    await manager.savePendingJobs(manager.getSendJobs('message', [BEN]))
    await settle()
    manager.updateBusy(false)
    expect(running()).toMatchObject({ receiverId: BEN })
    await finish()
    // The clock has not moved, so ANNA's 30 seconds are not over. With nothing else left to do,
    // her job runs all the same.
    expect(running()).toMatchObject({ receiverId })
  })

  it('to somebody who is never reached every few minutes only', async () => {
    await deliver('message', ANNA)
    let tries = 0
    for (let minutes = 0; minutes < 60; minutes++) {
      // Ends when the target is given a rest. A manager that never paused would keep the test in
      // this loop.
      for (; running(); tries++) timeOut()
      await vi.advanceTimersByTimeAsync(MINUTE)
    }
    expect(tries).toBeGreaterThan(20)
    expect(tries).toBeLessThan(45)
  })

  it('by way of the own device that delivers for the others, which takes over all that is left', async () => {
    runInAction(() => (devices.cMyOnlineTransmitDevice = { deviceId: 'server' }))
    await manager.savePendingJobs(manager.getSyncJobs(Copy, 'message'))
    await deliver('message', ANNA, BEN)
    await deliver('other', CLARA)
    // The delivery stays in ANNA's channel, but is aimed at the own device, under the user's own
    // id.
    expect(manager.pendingChannels.get(ANNA)).toMatchObject({ cTargetDeviceId: 'server', cTargetUserId: OWN })
    await finish('server')
    expect(communication.updateMessageReceiversDelegated).toHaveBeenCalledWith('message')
    // What is stored and what is in memory have to agree. One finished job marks both deliveries
    // of 'message' as taken by 'server', while CLARA's, which belongs to 'other', stays here.
    for (const jobs of [await rows(), pending()]) {
      expect(summary(jobs.filter(job => !('takenBy' in job && job.takenBy)))).toEqual([
        [Copy, 'desk'],
        [Copy, 'phone'],
        [Deliver, CLARA],
      ])
      expect(jobs.filter(job => 'takenBy' in job && job.takenBy === 'server')).toHaveLength(2)
    }
  })
})

describe('jobs are made', () => {
  it('once, and again for what a running one can no longer take along', async () => {
    await deliver('message', ANNA, BEN)
    // ANNA's job is running and may have left already, so she gets another. BEN's still waits and
    // will do, and CLARA has none yet.
    expect(summary(manager.getSendJobs('message', [ANNA, BEN, CLARA]))).toEqual([
      [Deliver, ANNA],
      [Deliver, CLARA],
    ])
  })

  it('for news while the copy is on its way', async () => {
    // With just the desk online, its copy runs while the phone's waits, which gives both cases
    // side by side.
    runInAction(() => (devices.oOnlineDevices = ['desk']))
    await manager.savePendingJobs(manager.getSyncJobs(Copy, 'message'))
    await settle()
    expect(running()).toMatchObject({ type: Copy, deviceId: 'desk' })
    // The other device is still to get its copy, with all that has happened until then.
    expect(summary(manager.getSyncJobs(Statuses, 'message'))).toEqual([[Statuses, 'desk']])
    expect(summary(manager.getSyncJobs(Copy, 'message'))).toEqual([[Copy, 'desk']])
    await finish()
    // Contact books follow the same rule: the running job for the desk is made anew, the waiting
    // one for the phone is enough.
    const sendBooks = () => manager.savePendingJobs(manager.getSyncContactBooksJobs(['desk', 'phone']))
    await sendBooks()
    await settle()
    expect(running()).toMatchObject({ type: JobType.SyncContactBooksToInternalDevice, deviceId: 'desk' })
    expect(manager.getSyncContactBooksJobs(['desk', 'phone']).map(({ deviceId }) => deviceId)).toEqual(['desk'])
    // Status jobs that wait for 'other' do not stand in for a copy, so one is still made for the
    // desk. The last argument leaves out the phone.
    await manager.savePendingJobs(manager.getSyncJobs(Statuses, 'other'))
    expect(summary(manager.getSyncJobs(Copy, 'other', ANNA, ['phone']))).toEqual([[Copy, 'desk']])
  })

  it('for everybody but the user, when another own device hands a message over', async () => {
    const message = { id: 'message', type: MessageType.Editor, createdAt: 0, savedAt: 0, draft: false, read: true }
    const receivers = [BEN, OWN].map(contactId => ({ messageId: 'message', contactId, listType: ListType.To }))
    await db.Message.create([], message, receivers)
    // The desk hands the message over and so needs no copy, which leaves the phone. Of the two
    // receivers BEN alone gets a delivery, the other being the user.
    await manager.createJobsForReceivedMessagePart('message', { deviceId: 'desk', internal: true, delegation: true })
    expect(summary(pending())).toEqual([
      [Deliver, BEN],
      [Copy, 'phone'],
    ])
  })

  it('for copies once it is known which own devices there are', async () => {
    await storeMessage('message', [OWN])
    const { oDevices } = devices
    runInAction(() => (devices.oDevices = new Map()))
    // Not awaited on purpose: the promise stays open until a device appears in the list, so
    // waiting here would hang the test.
    const made = manager.createJobsForReceivedMessagePart('message', { deviceId: 'x', internal: false, userId: ANNA })
    await vi.advanceTimersByTimeAsync(5000)
    expect(pending()).toEqual([])
    runInAction(() => (devices.oDevices = oDevices))
    await made
    expect(summary(pending())).toEqual([
      [Copy, 'desk'],
      [Copy, 'phone'],
    ])
  })

  it('for a device that waits for statuses though it keeps no copies', () => {
    // The desk is left out by the fourth argument. The tablet is not among the devices to keep in
    // step, and gets its job through the last one.
    expect(summary(manager.getSyncJobs(Statuses, 'message', undefined, ['desk'], 'tablet'))).toEqual([
      [Statuses, 'phone'],
      [Statuses, 'tablet'],
    ])
  })
})

describe('a failing database', () => {
  // Makes a new rejection at each call, so none exists before somebody is there to handle it.
  const fail = () => Promise.reject(new Error('disk full'))
  // `void` matters: a spy is a function, and Vitest would call a function returned from here as a
  // teardown.
  beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue())

  it('keeps new jobs from being made, and all others running', async () => {
    const write = vi.spyOn(db.jobs.Job, 'createDeleteMultiple').mockImplementation(fail)
    // The write comes before the job is taken into memory, so after a failure no job is pending
    // that the database does not know.
    await expect(deliver('lost', ANNA)).rejects.toThrow('disk full')
    expect(pending()).toEqual([])
    write.mockRestore()
    await deliver('message', ANNA, BEN)

    vi.spyOn(db.jobs.Job, 'createDeleteMultiple').mockImplementation(fail)
    await finish()
    expect(running()).toMatchObject({ receiverId: BEN })
    await finish()
    // `oBusy` has to come back to 0 although the writes failed, as a count left over would hold up
    // all later jobs.
    expect([running(), manager.oBusy]).toEqual([undefined, 0])
  })

  it('lets nothing that has failed leave at the start, nor what was deleted', async () => {
    const [job] = await deliver('message', ANNA)
    await manager.executePostActions(manager.failJob(job, JobFailReason.Error))
    await db.jobs.Job.create({ ...job, id: 'left over', messageId: 'broken off' } as Job)
    // Forgets earlier calls, so that the count below covers just the coming start.
    communication.deletion.finishDeletions.mockClear()
    vi.spyOn(db.jobs, 'executeTransaction').mockImplementation(fail)
    await start()
    expect([running(), manager.cFailedJobsCount.external]).toEqual([undefined, 1])
    expect(communication.deletion.finishDeletions).toHaveBeenCalledOnce()
  })

  it('lets nothing that has failed leave, though it can not be told which messages there still are', async () => {
    const [job] = await deliver('message', ANNA)
    await manager.executePostActions(manager.failJob(job, JobFailReason.Error))
    vi.spyOn(db.Message.read, 'authorsIds').mockImplementation(fail)
    // This start may reject. What counts is that the failed delivery is already known as failed
    // and does not run, even though the check of the messages broke off.
    await start().catch(() => undefined)
    expect([running(), manager.cFailedJobsCount.external]).toEqual([undefined, 1])
  })

  it('leaves a delivery that was not noted for the next start', async () => {
    await deliver('message', ANNA)
    // One rejection is enough: the job is not tried again in this session, but its row stays and
    // the next start runs it.
    communication.updateMessageReceiverDeliverTime.mockImplementationOnce(fail)
    await finish()
    expect(running()).toBeUndefined()
    await start()
    expect(running()).toMatchObject({ messageId: 'message', receiverId: ANNA })
  })

  it.each([
    ['refuses one write', 1, 0],
    ['is full for a while', 9, 2 * MINUTE],
  ])(
    'that %s brings back no delivery that somebody has stopped, and own devices hear of it',
    async (_, times, wait) => {
      const [job] = await deliver('message', ANNA)
      const write = vi.spyOn(db.MessageReceiver.update, 'statuses')
      // Queues up failures for the first writes; those after them go through to the database. One
      // failure stands for a hiccup, nine together with two minutes of clock for a disk that stays
      // full.
      for (let i = 0; i < times; i++) write.mockImplementationOnce(fail)
      await manager.executeWithChunks([{ method: 'deleteJob', job }])
      manager.messageDeviceIndex.list('message-desk').forEach(manager.unregisterPendingJob) // it has heard the old state
      if (times > 1) write.mockReset()
      await vi.advanceTimersByTimeAsync(wait)
      // After a full disk the desk must get a new job, because it has heard the old state. After a
      // single refused write none is expected.
      expect(pending().some(job => isNews(job) && 'deviceId' in job && job.deviceId === 'desk')).toBe(times > 1)
      await start()
      expect(summary(pending()).filter(([type]) => type === Deliver)).toEqual([])
      expect(await db.MessageReceiver.read.byMessageId('message')).toMatchObject([{ deliverStatus: 'Failed' }])
    },
  )
})

describe('after a restart', () => {
  // The limits are 3 days until a delivery fails and 8 until a failed one is deleted. So 2 hours
  // leave it pending and 4 days make it fail. After 12 days it has merely failed if it had not
  // done so before, and is gone if it had.
  it.each([
    { hours: 2, state: 'pending' },
    { hours: 4 * 24, state: 'failed' },
    { hours: 12 * 24, state: 'failed' },
    { hours: 12 * 24, hadFailed: true, state: 'gone' },
  ])('of $hours hours a delivery is tried once, and then $state', async ({ hours, hadFailed, state }) => {
    const [job] = await deliver('message', ANNA)
    if (hadFailed) await manager.executePostActions(manager.failJob(job, JobFailReason.Error))
    vi.setSystemTime(Date.now() + hours * HOUR)
    await start()
    // Even a delivery far past its limit gets its try if the receiver can be reached. One that had
    // failed before does not.
    expect(running()?.id).toBe(hadFailed ? undefined : job.id)
    await start({ away: [ANNA] })
    // After 4 minutes nothing may have failed yet, after 6 the outcome stands. In between, the
    // receiver has had a fair time to appear.
    await vi.advanceTimersByTimeAsync(4 * MINUTE)
    expect(manager.cFailedJobsCount.total).toBe(0)
    await vi.advanceTimersByTimeAsync(2 * MINUTE)
    const failed = manager.failedChannels.list(ANNA)
    expect(failed.length ? 'failed' : pending().some(({ id }) => id === job.id) ? 'pending' : 'gone').toBe(state)
  })

  it('copies wait for their device however long it is away; contact books would undo what was changed since', async () => {
    await storeMessage('message')
    await manager.savePendingJobs([
      ...manager.getSyncJobs(Copy, 'message', ANNA, ['phone']),
      ...manager.getSyncContactBooksJobs(['desk']),
    ])
    // Far beyond both limits, and yet the copy stays pending. The contact books are dropped
    // without being counted as failed.
    vi.setSystemTime(Date.now() + 60 * DAY)
    await start()
    await vi.advanceTimersByTimeAsync(5 * HOUR)
    expect(summary(pending())).toEqual([[Copy, 'desk']])
    expect(manager.cFailedJobsCount.total).toBe(0)
    // By message, by author, without a condition, and for something that has no waiting copy. The
    // answers are names of devices, not ids.
    const questions = [{ messagesIds: ['message'] }, { authorId: ANNA }, {}, { messagesIds: ['other'], authorId: BEN }]
    expect(questions.map(about => manager.findUncopied(about))).toEqual([['Desk'], ['Desk'], ['Desk'], []])
  })

  it('a copy that could not be read for a moment is made after the next start, however late that is', async () => {
    await storeMessage('message')
    const [copy] = manager.getSyncJobs(Copy, 'message', ANNA, ['phone'])
    await manager.savePendingJobs([copy])
    await manager.executePostActions(manager.failJob(copy, JobFailReason.Error))
    // A failed delivery of this age would be deleted at the start; a copy becomes pending again
    // instead.
    vi.setSystemTime(Date.now() + 12 * DAY)
    await vi.advanceTimersByTimeAsync(5 * HOUR)
    await start()
    expect(summary(pending())).toEqual([[Copy, 'desk']])
  })

  it('who was away for too long gets nothing by itself on coming back, but when somebody tries it again', async () => {
    await deliver('message', ANNA)
    vi.setSystemTime(Date.now() + 4 * DAY)
    const session = await start({ away: [ANNA] })
    await vi.advanceTimersByTimeAsync(6 * MINUTE)
    expect(manager.cFailedJobsCount.external).toBe(1)
    await deliver('another', ANNA)
    // The status arrives without a restart and the newer message leaves at once. The failed one
    // stays where it is, also after the next start.
    session.activeDeviceStatusesStore.updateStatus(ANNA, 'device')
    expect(running()).toMatchObject({ messageId: 'another' })
    await finish()
    expect(running()).toBeUndefined()
    await start()
    expect([running(), manager.cFailedJobsCount.external]).toEqual([undefined, 1])
    manager.recreateAllFailedJobs()
    await settle()
    // `createdAt` is the present time, so the delivery has its full span again and does not fail
    // at once for its age.
    expect(running()).toMatchObject({ messageId: 'message', receiverId: ANNA, createdAt: Date.now() })
  })

  it('what has failed for want of a part does not leave by itself when that comes', async () => {
    const [job] = await deliver('message', ANNA)
    // The third argument names what the receiver still lacks. The delivery is not over with that,
    // which is why `failAllJobs` finds it.
    await manager.finishJob(job, false, { messagesIds: ['quoted'], partsCount: 0 })
    runInAction(() => (connections.cSender = null))
    manager.failAllJobs()
    await settle()
    manager.registry.handlePartArrived('quoted')
    await settle()
    expect([running(), manager.cFailedJobsCount.external]).toEqual([undefined, 1])
  })

  it('own devices hear of a delivery though the disk has refused once to note its end', async () => {
    const [job] = await deliver('message', ANNA)
    vi.spyOn(console, 'error').mockReturnValue()
    vi.spyOn(db.jobs.Job, 'createDeleteMultiple').mockRejectedValueOnce(new Error('The disk is full'))
    await finish()
    // The row could not be removed, so within a minute the same job runs again. Its second end is
    // stored, and with it the status jobs for both devices.
    await vi.advanceTimersByTimeAsync(MINUTE)
    expect(running()?.id).toBe(job.id)
    await finish()
    expect(summary(await rows())).toEqual([
      [Statuses, 'desk'],
      [Statuses, 'phone'],
    ])
  })

  it('a device that no longer delivers for this one leaves it all back, though the list of devices comes late', async () => {
    const [{ id }] = await deliver('message', ANNA)
    // The desk takes the delivery over, but no transmitting device is set, so after a restart it
    // counts as one that no longer delivers for this one.
    await finish('desk')
    const { oDevices } = devices
    runInAction(() => (devices.oDevices = new Map()))
    await start()
    // An empty list does not yet prove that the desk has stopped delivering, so nothing is taken
    // back until the list is there.
    expect(running()).toBeUndefined()
    runInAction(() => (devices.oDevices = oDevices))
    await settle()
    await vi.waitFor(() => expect(running()?.id).toBe(id))
  })

  it('a device that was put away for days has not tried in vain', async () => {
    await start({ away: [ANNA] })
    await deliver('message', ANNA)
    await vi.advanceTimersByTimeAsync(4 * MINUTE)
    vi.setSystemTime(Date.now() + 4 * DAY) // its timers stand still meanwhile
    // The job is now older than the 3 days allowed, and the timers have run for 8 minutes in all.
    // The 4 before the gap do not count, so it takes the 2 more below to make it fail.
    await vi.advanceTimersByTimeAsync(4 * MINUTE)
    expect(manager.cFailedJobsCount.external).toBe(0)
    await vi.advanceTimersByTimeAsync(2 * MINUTE)
    expect(manager.cFailedJobsCount.external).toBe(1)
  })

  it('who had no room for days is not given up on while the message is on its way', async () => {
    const [job] = await deliver('message', ANNA)
    manager.ends.handleRefusal(job, false, RefusalReason.NoRoom)
    runInAction(() => (connections.cSender = null))
    await vi.advanceTimersByTimeAsync(MINUTE)
    expect(running()?.id).toBe(job.id)
    vi.setSystemTime(Date.now() + 4 * DAY)
    // Age and minutes would be enough to fail a waiting job, as in the test before. This one is
    // running and is left alone.
    await vi.advanceTimersByTimeAsync(6 * MINUTE)
    expect([running()?.id, manager.cFailedJobsCount.external]).toEqual([job.id, 0])
  })

  it('whose account is gone is waited for no longer', async () => {
    contacts.getRemoteDeletedContactsIds.mockResolvedValue([ANNA])
    await start({ away: [ANNA, BEN] })
    await deliver('message', ANNA, BEN)
    await vi.advanceTimersByTimeAsync(4 * HOUR)
    expect(manager.failedChannels.list(ANNA)).toMatchObject([{ failed: 'Gone' }])
    expect(summary(pending())).toContainEqual([Deliver, BEN])
    // `clearAllMocks` would keep this answer, and ANNA's account would be gone in the tests that
    // follow.
    contacts.getRemoteDeletedContactsIds.mockResolvedValue([])
  })

  it('jobs whose message was never stored, or has left the chat with their receiver, are gone', async () => {
    const [job] = await deliver('message', ANNA)
    await db.jobs.Job.create({ ...job, id: 'left over', messageId: 'broken off' } as Job)
    // The message exists, but BEN is not among its receivers, so this row is dropped just like the
    // one whose message is missing.
    await db.jobs.Job.create({ ...job, id: 'for nobody', receiverId: BEN } as Job)
    await start()
    expect((await rows()).map(({ id }) => id)).toEqual([job.id])
    expect(pending()).toEqual([job])
  })

  it('the jobs for devices that have left the list are dropped, once the list is known', async () => {
    await manager.savePendingJobs(manager.getSyncContactBooksJobs(['desk', 'sold']))
    const { oDevices } = devices
    runInAction(() => (devices.oDevices = new Map()))
    await start()
    // While the list is empty, 'sold' can not be told from a device that is still to appear, so
    // both jobs are kept.
    expect(pending()).toHaveLength(2)
    runInAction(() => (devices.oDevices = oDevices))
    await settle()
    expect(summary(pending())).toEqual([[Books, 'desk']])
    expect(summary(await rows())).toEqual([[Books, 'desk']])
  })
})

describe('the user', () => {
  it('gives up on a delivery, or has it tried again', async () => {
    const [anna, ben] = await deliver('message', ANNA, BEN)
    expect(running()?.id).toBe(anna.id)
    // `deleteJob` returns actions that still have to be carried out, and `executePostActions` does
    // that. `failJob` and `recreateFailedJob` work the same way.
    await manager.executePostActions(manager.deleteJob(anna))
    expect(running()?.id).toBe(ben.id)
    await manager.executePostActions(manager.failJob(ben, JobFailReason.Error))
    expect(panels.enableJobsPanel).toHaveBeenCalledOnce()
    const [failed] = manager.failedChannels.list(BEN)
    await manager.executePostActions(manager.recreateFailedJob(failed))
    await manager.executePostActions(manager.recreateFailedJob(failed)) // pressed twice
    // The new job takes over everything but id and time. The single null status below shows that
    // the second press did nothing.
    expect(running()).toEqual({ ...ben, id: expect.not.stringMatching(ben.id), createdAt: Date.now() })
    expect(chat.handleUpdateMessageReceiverStatuses.mock.calls).toEqual([
      ['message', ANNA, { deliverStatus: 'Failed' }],
      ['message', BEN, { deliverStatus: 'Failed' }],
      ['message', BEN, { deliverStatus: null }],
    ])
    expect((await rows()).map(({ id }) => id).toSorted()).toEqual(
      pending()
        .map(({ id }) => id)
        .toSorted(),
    )
  })

  it('comes too late for a message that has just been delivered', async () => {
    const [job] = await deliver('message', ANNA)
    // Not awaited, so that stopping and failing come in while the end is still being noted. Both
    // must then have no effect.
    const finished = finish()
    await manager.executePostActions(manager.deleteJob(job))
    await manager.executePostActions(manager.failJob(job, JobFailReason.Expired))
    await finished
    expect(chat.handleUpdateMessageReceiverStatuses).not.toHaveBeenCalled()
    expect(manager.cFailedJobsCount.total).toBe(0)
  })

  it('deletes a message: its jobs go without a word', async () => {
    await deliver('message', ANNA, BEN)
    await deliver('other', CLARA)
    // The jobs leave memory at once, before the promise is settled: BEN's is already running in
    // the next line.
    void manager.deleteMessageReceiverJobs(['message'], ANNA)
    expect(running()).toMatchObject({ receiverId: BEN })
    void manager.deleteMessageJobs(['message'])
    await settle()
    expect(summary(await rows())).toEqual([[Deliver, CLARA]])
    expect(chat.handleUpdateMessageReceiverStatuses).not.toHaveBeenCalled()
  })

  it('deletes a message that was never stored: nobody has anything to hear of it', async () => {
    runInAction(() => (devices.cMyTransmitDevice = { deviceId: 'desk' }))
    await deliver('message', ANNA)
    void manager.deleteMessageJobs(['message'])
    await settle()
    // `beforeEach` does not reset this one. It is put back before the check, so a failing check
    // does not carry it into other tests.
    runInAction(() => (devices.cMyTransmitDevice = null))
    expect([summary(pending()), summary(await rows())]).toEqual([[], []])
  })

  it('stops what another own device has taken over, also while thousands of deliveries are taken back', async () => {
    // Numbers from 5e15 on have 16 digits like the other ids and are still exact, so all 1001
    // differ.
    const jobs = await deliver('many', ...Array.from({ length: 1001 }, (_, i) => String(5e15 + i)))
    const taking = manager.delegations.takeBack(jobs.filter(isDelivery))
    // Comes in while `takeBack` is under way. What that still has to register must not bring back
    // deliveries of a deleted message.
    void manager.deleteMessageJobs(['many'])
    await taking
    expect(pending()).toEqual([])
  })

  it('changes a priority: the running job waits for its new turn', async () => {
    const [first, second] = await deliver('message', ANNA, BEN)
    manager.setRequestChangeJobPriority({ channelId: ANNA, jobId: first.id })
    await manager.changePendingJobPriority(manager.cChangeJobPriority!, 9)
    expect(manager.cChangeJobPriority).toEqual({ ...first, priority: 9 })
    // A priority of 9 ranks behind none at all, so ANNA's running job is interrupted and BEN's
    // goes first.
    expect(running()?.id).toBe(second.id)
    expect((await rows()).map(({ priority }) => priority)).toEqual([9, null])
  })

  it('gives up on many without all receivers looking at their jobs after each one', async () => {
    const others = Array.from({ length: 200 }, (_, i) => String(5e15 + i))
    await deliver('many', ANNA, ...others)
    let looks = 0
    // Runs once now and again whenever the observed jobs change, so `looks` counts how often
    // receivers would have to look. The 201 failures have to arrive in a few batches to stay below
    // ten.
    const stop = autorun(() => {
      manager.registry.observeJobs()
      looks++
    })
    manager.failAllJobs()
    await vi.waitFor(() => expect(manager.cFailedJobsCount.external).toBe(201))
    stop()
    expect(looks).toBeLessThan(10)
  })

  it('deletes thousands of jobs in slices', async () => {
    // With ANNA away no job starts, so the writes counted below come from the deletion.
    await start({ away: [ANNA] })
    const messages = Array.from({ length: 2500 }, (_, i) => `message ${i}`)
    await manager.savePendingJobs(messages.flatMap(id => manager.getSendJobs(id, [ANNA])))
    await settle()
    const write = vi.spyOn(db.jobs.Job, 'createDeleteMultiple')
    manager.deleteChannelPendingJobs(ANNA)
    await vi.waitUntil(() => manager.oBusy === 0)
    // Calls that delete nothing become empty arrays, which `flatMap` drops. What is left shows
    // 2500 ids going out in slices of at most 1000.
    expect(write.mock.calls.flatMap(([, ids]) => ids!.length || [])).toEqual([1000, 1000, 500])
    expect((await rows()).filter(({ type }) => type === Deliver)).toEqual([])
  })
})

it('after a start, a delivery waits for none of the thousands of copies that an own device lacks', async () => {
  const MANY = 5000
  await deliver('message', ANNA)
  // Lets SQLite count from 1 to MANY and makes a row of each number, which spares thousands of
  // single writes. The first placeholder is the limit, the second the job type. The rows belong to
  // 'message', stored just above, as jobs without a message would be dropped.
  await db.jobs.executeStatement('copies', {
    statement: `INSERT INTO Job (id, type, createdAt, messageId, deviceId)
      WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
      SELECT 'copy ' || i, ?, i, 'message', 'desk' FROM n`,
    values: [MANY, JobType.SyncQmailToInternalDevice],
  })
  const { read } = db.jobs.Job
  const { copies } = read
  let goOn = () => {}
  const others = new Promise<void>(resolve => (goOn = resolve))
  // The first page is read at once, while each later one, known by its `last`, waits for `goOn`.
  // So ANNA's delivery is seen running while most copies are still unread.
  vi.spyOn(read, 'copies').mockImplementation(async (limit, last) => {
    if (last) await others
    return copies(limit, last)
  })
  runInAction(() => (connections.cSender = null))
  await start()
  expect(running()).toMatchObject({ receiverId: ANNA })
  goOn()
  await vi.waitFor(() => expect(pending()).toHaveLength(MANY + 1))
})

it('who is away is told of all waiting messages at once, again after a failure', async () => {
  const send = vi.spyOn(RestApi, 'sendPushes').mockResolvedValue({ success: false, errors: [] } as never)
  await start({ away: [ANNA] })
  await deliver('first', ANNA)
  await deliver('second', ANNA)
  await vi.advanceTimersByTimeAsync(1000)
  expect(send.mock.lastCall![0]).toEqual({ external: [{ receiverUserId: ANNA, count: 2 }], internal: [] })
  // A push that was not accepted leaves no mark on the jobs, which is why the next one counts them
  // again: 2 and the third make 3.
  expect((await rows()).some(({ sentPush }) => sentPush)).toBe(false)

  send.mockResolvedValue({ success: true } as never)
  await deliver('third', ANNA)
  await vi.advanceTimersByTimeAsync(1000)
  expect(send.mock.lastCall![0].external).toEqual([{ receiverUserId: ANNA, count: 3 }])
  expect((await rows()).map(({ sentPush }) => sentPush)).toEqual([true, true, true])
  await start({ away: [ANNA] })
  await vi.advanceTimersByTimeAsync(5000)
  // The marks are stored with the jobs, so a restart announces nothing twice.
  expect(send).toHaveBeenCalledTimes(2)
})

it('a back end that takes no announcement hears of it less and less often', async () => {
  const send = vi.spyOn(RestApi, 'sendPushes').mockResolvedValue({ success: false, errors: [] } as never)
  // Pins the random share of the waiting time near its upper end, so that the number of calls can
  // be bounded.
  vi.spyOn(Math, 'random').mockReturnValue(0.99)
  await start({ away: [ANNA] })
  await deliver('message', ANNA)
  await vi.advanceTimersByTimeAsync(10 * MINUTE)
  expect(send.mock.calls.length).toBeGreaterThan(5)
  expect(send.mock.calls.length).toBeLessThan(12)
})

it('who is away is told of what the device that delivers for the others has refused, and of nothing else', async () => {
  const send = vi.spyOn(RestApi, 'sendPushes').mockResolvedValue({ success: true } as never)
  await start({ away: [ANNA] })
  runInAction(() => (devices.cMyOnlineTransmitDevice = { deviceId: 'server' }))
  await deliver('left to it', ANNA)
  await deliver('refused', ANNA)
  expect(running()).toMatchObject({ messageId: 'left to it' })
  const [, refused] = pending()
  // `true` says that the refusal came from the own device and not from the receiver. Then 'server'
  // takes the other message, so just this one is announced, with a count of 1.
  manager.ends.handleRefusal(refused, true, RefusalReason.NoRoom)
  await finish('server')
  await vi.advanceTimersByTimeAsync(1000)
  expect(send.mock.calls.map(([receivers]) => receivers)).toEqual([
    { external: [{ receiverUserId: ANNA, count: 1 }], internal: [] },
  ])
})
