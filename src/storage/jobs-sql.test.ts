/*
 * Runs the jobs store against each test engine with a real database built from the upgrade list.
 * The engine starts once for the suite, while each test gets a database filled with the same five
 * jobs and dropped afterwards. Expectations therefore name ids and indexes of that shared list,
 * and a test may change the rows freely.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { JobType } from 'src/core/records/job-enums'
import { Connections } from './connections'
import { TEST_ENGINES } from './engine/test-engines'
import { JOBS_DB_SCHEMA } from './jobs-schema'
import { JobsSQL } from './jobs-sql'
import type { Job } from './records'

/**
 * `priority` is null rather than left out, because a job read back carries null there and
 * `toEqual` tells null from undefined.
 */
const base = { createdAt: 1767225600000, priority: null, deviceId: 'device' }

/**
 * Between them the jobs fill the optional columns. Only job 2 is a copy for an own device, jobs 1
 * and 2 share a message, and job 4 alone belongs to another device; the expected ids below rest on
 * this.
 */
const JOBS: Job[] = [
  {
    ...base,
    id: '1',
    type: JobType.DeliverQmailToExternalUser,
    messageId: 'message',
    receiverId: 'receiver',
    takenBy: 'desk',
    isAnew: true,
  },
  { ...base, id: '2', type: JobType.SyncQmailToInternalDevice, messageId: 'message', senderId: 'sender', priority: 3 },
  {
    ...base,
    id: '3',
    type: JobType.SyncQmailStatusesToInternalDevice,
    messageId: 'other',
    readIds: ['other', 'b'],
    isUrgent: true,
    ended: { receiver: false, other: 1767225600000 },
  },
  { ...base, id: '4', type: JobType.SyncContactBooksToInternalDevice, deviceId: 'other device' },
  { ...base, id: '5', type: JobType.SyncComAccessStatus, contactId: 'contact' },
]

describe.each(TEST_ENGINES)('jobs $name', ({ start }) => {
  let engine: Awaited<ReturnType<typeof start>>
  let jobs: JobsSQL

  // New `Connections` on the running engine, so a reopened store knows only what the database has
  // kept.
  const open = async () =>
    new JobsSQL(await new Connections(engine.sqlite).open({ database: 'jobs', upgrade: JOBS_DB_SCHEMA }))
  const ids = async () => (await jobs.Job.read.all()).map(job => job.id)

  beforeAll(async () => {
    engine = await start()
  })
  afterAll(() => engine.end())
  // Vitest calls the returned function after each test, which drops the database.
  beforeEach(async () => {
    jobs = await open()
    await jobs.Job.createDeleteMultiple(JOBS)
    return () => jobs.destroy(true)
  })

  it('survive a restart with all that they carry', async () => {
    await jobs.destroy(false)
    jobs = await open()
    expect(await jobs.Job.read.all()).toEqual(JOBS)
  })

  // The copies are inserted behind the five jobs, at rowids 6 to 8. The first page of three takes
  // rowids 2, 6 and 7 and answers 7; the second finds only 8, and a page that isn't full ends the
  // reading with null.
  it('are read without the copies for own devices, and those a few at a time', async () => {
    const copies = ['a', 'b', 'c'].map(id => ({ ...JOBS[1], id }))
    await jobs.Job.createDeleteMultiple(copies)
    const { read } = jobs.Job
    expect((await read.withoutCopies()).map(({ id }) => id)).toEqual(['1', '3', '4', '5'])
    const first = await read.copies(3)
    const second = await read.copies(3, first.last!)
    expect([first.jobs, second]).toEqual([[JOBS[1], copies[0], copies[1]], { jobs: [copies[2]], last: null }])
  })

  // In the second call job 7 goes in first, then job 6 violates the primary key. Neither job 7 nor
  // the deletion of job 3 may remain.
  it('are replaced all or nothing', async () => {
    const next = { ...JOBS[4], id: '6' }
    await jobs.Job.createDeleteMultiple([next], ['1', '2'])
    expect(await ids()).toEqual(['3', '4', '5', '6'])
    const console = vi.spyOn(globalThis.console, 'error').mockImplementation(() => {})
    await expect(jobs.Job.createDeleteMultiple([{ ...next, id: '7' }, next], ['3'])).rejects.toThrow('UNIQUE')
    console.mockRestore()
    expect(await ids()).toEqual(['3', '4', '5', '6'])
  })

  // Two jobs share one list and a third has its own. The shared text may occur once among all
  // bound values of the transaction, yet each job must read back its full list.
  it('hand over once what several devices have to hear', async () => {
    const run = vi.spyOn(jobs, 'executeTransaction')
    const [first, second] = ['one', 'two'].map(deviceId => ({ ...JOBS[2], id: deviceId, deviceId }))
    await jobs.Job.createDeleteMultiple([first, second, { ...first, id: 'other', readIds: ['c'] } as Job])
    const list = JSON.stringify(['other', 'b'])
    expect(run.mock.lastCall![1].flatMap(({ values }) => values).filter(value => value === list)).toHaveLength(1)
    expect((await jobs.Job.read.all()).slice(-3)).toEqual([first, second, { ...first, id: 'other', readIds: ['c'] }])
  })

  it('ask nothing of the database for empty lists', async () => {
    const before = jobs.counter
    await jobs.Job.createDeleteMultiple([])
    await jobs.Job.delete.byIds([])
    await jobs.Job.delete.byTypes([])
    expect(jobs.counter).toBe(before)
  })

  // Job 2 starts with priority 3, so its null shows that a priority can be cleared.
  it('remember their priority and the pushes sent for them', async () => {
    await jobs.Job.update.priority('1', 9)
    await jobs.Job.update.priority('2', null)
    await jobs.Job.update.sentPushes(['1', '3', '5'])
    const stored = await jobs.Job.read.all()
    expect(stored.map(job => job.priority)).toEqual([9, null, null, null, null])
    expect(stored.filter(job => job.sentPush).map(job => job.id)).toEqual(['1', '3', '5'])
  })

  it.each<{ by: string; remove: (jobs: JobsSQL) => Promise<void>; left: string[] }>([
    { by: 'id', remove: ({ Job }) => Job.delete.byIds(['1', '5']), left: ['2', '3', '4'] },
    { by: 'type', remove: ({ Job }) => Job.delete.byTypes([JOBS[0].type, JOBS[3].type]), left: ['2', '3', '5'] },
    { by: 'message', remove: ({ Job }) => Job.delete.byMessageId('message'), left: ['3', '4', '5'] },
    { by: 'receiver', remove: ({ Job }) => Job.delete.byReceiverId('receiver'), left: ['2', '3', '4', '5'] },
    { by: 'device', remove: ({ Job }) => Job.delete.byDeviceId('device'), left: ['4'] },
  ])('are removed by $by', async ({ remove, left }) => {
    await remove(jobs)
    expect(await ids()).toEqual(left)
  })
})
