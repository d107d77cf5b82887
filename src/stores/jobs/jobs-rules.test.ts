/*
 * Checks the rules that decide which job goes first, where a delivery is sent, when a push is due
 * and how a link is rated. Tables carry the input and the expected answer row by row, and small
 * builders fill in what a row doesn't care about. The tests share nothing but constants and these
 * builders, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest'
import { BrowserName, OsName } from 'src/core/device/device-facts'
import { JobType } from 'src/core/records/job-enums'
import type { Device, Job } from 'src/storage/records'
import {
  type Activity,
  findBestJob,
  getDeliveryTarget,
  isPushDue,
  readActiveDevice,
  supportsPushes,
} from './channel-rules'
import { compareJobs } from './job-rules'
import {
  getMeanQuality,
  getMeanSpeed,
  MAX_QUALITY_CHECKPOINTS,
  rateTransfer,
  SEGMENT_TIMEOUTS,
  type TargetQuality,
  worsenQuality,
} from '../transfer/target-quality'

const MIB = 1_048_576

const access = { type: JobType.SyncComAccessStatus, contactId: 'contact', deviceId: 'device' } as const
const delivery = { type: JobType.DeliverQmailToExternalUser, messageId: 'message', receiverId: 'receiver' } as const
const copy = { type: JobType.SyncQmailToInternalDevice, messageId: 'message', deviceId: 'device' } as const
type Kind = typeof access | typeof delivery | typeof copy

const job = (kind: Kind, createdAt = 0, priority: number | null = null): Job => ({
  id: `${kind.type} ${createdAt} ${priority}`,
  createdAt,
  priority,
  ...kind,
})
const quality = (value: number): TargetQuality => ({ quality: value, unblockAt: null, blocksCount: 0 })

describe('of two jobs', () => {
  it.each<[rule: string, first: Job, second: Job, qualities?: [number, number]]>([
    ['the kind comes before priority and age', job(access, 9), job(delivery, 1, 1)],
    ['the priority comes before age', job(delivery, 9, 1), job(delivery, 1)],
    ['an unset priority is higher than 6', job(delivery, 9), job(delivery, 1, 6)],
    ['an unset priority equals 5: the older one is first', job(delivery, 1), job(delivery, 9, 5)],
    ['the better link comes before age', job(delivery, 9), job(delivery, 1), [2, 6]],
    ['the older one is first on equal links', job(delivery, 1), job(delivery, 9), [6, 6]],
    ['the priority comes before the link', job(delivery, 9, 1), job(delivery, 1, 2), [9, 1]],
  ])('%s', (_rule, first, second, qualities) => {
    const [a, b] = qualities?.map(quality) ?? []
    expect(compareJobs(first, second, a, b)).toBeLessThan(0)
    // The ratings change places along with the jobs: swapped input has to give the opposite sign,
    // or a sort would depend on which job it meets first.
    expect(compareJobs(second, first, b, a)).toBeGreaterThan(0)
  })

  it('the first one stays when they are equal', () => {
    // An unset priority counts as 5, so these two differ in nothing that decides, and the earlier
    // one in the list has to win.
    const [first, second] = [job(copy, 1), job(copy, 1, 5)]
    expect(findBestJob([first, second])).toBe(first)
    expect(findBestJob([second, first])).toBe(second)
  })
})

// A missing `transmitDeviceId` becomes null, and then the receiver needs both a true `comStatus`
// and an active device. In the last row 'server' takes the delivery under the user id 'me', though
// the receiver offers neither.
it.each([
  { comStatus: true, activeDeviceId: 'phone', expected: { deviceId: 'phone', userId: 'receiver' } },
  { comStatus: false, activeDeviceId: 'phone', expected: null },
  { comStatus: true, activeDeviceId: null, expected: null },
  { comStatus: true, activeDeviceId: undefined, expected: null },
  {
    transmitDeviceId: 'server',
    comStatus: false,
    activeDeviceId: null,
    expected: { deviceId: 'server', userId: 'me' },
  },
])('a delivery goes to $expected', ({ transmitDeviceId = null, expected, ...receiver }) => {
  expect(getDeliveryTarget('me', transmitDeviceId, { receiverId: 'receiver', ...receiver })).toEqual(expected)
})

// Behind `EX_` stands JSON, of which only a `deviceId` that is a string counts; a number, null or
// broken JSON gives null. False is passed on as it is and stays distinct from null.
it.each<[value: string | null | false, expected: string | null | false]>([
  ['phone', 'phone'],
  ['EX_{"deviceId":"server"}', 'server'],
  ['EX_{"deviceId":5}', null],
  ['EX_null', null],
  ['EX_{', null],
  [null, null],
  [false, false],
])('the active device %j is %j', (value, expected) => expect(readActiveDevice(value)).toBe(expected))

// In the rows for somebody away, a running or a next job rules the push out. In the others it
// takes a reachable receiver and a running delivery to that same receiver: the row with 'other'
// fails on the id alone.
it.each<[away: boolean, reachable: boolean, running: Kind | null, best: Kind | null, due: boolean]>([
  [true, false, null, null, true],
  [true, false, null, copy, false],
  [true, false, copy, null, false],
  [false, true, delivery, null, true],
  [false, true, null, null, false],
  [false, true, { ...delivery, receiverId: 'other' as 'receiver' }, null, false],
  [false, false, delivery, null, false],
])('away %s, reachable %s, sending %j, next %j: a push is due: %s', (away, reachable, running, best, due) => {
  const activity: Activity = { runningJob: running && job(running), bestJob: best && job(best) }
  expect(isPushDue(away, reachable, activity, 'receiver')).toBe(due)
})

it.each([
  [OsName.Android, null, true],
  [OsName.Ios, null, true],
  [OsName.Android, BrowserName.Chrome, false],
  [OsName.Windows, null, false],
])('%s with the browser %s takes push messages: %s', (os, browserName, expected) => {
  expect(supportsPushes({ os, browserName } as Device)).toBe(expected)
})

it.each([
  [700, MIB, 4],
  [150, MIB, 2],
  [100, MIB, 1],
  [32_001, MIB, 9],
  [50, 1000, 9],
])('%i ms for %i bytes rate a link %i', (time, bytes, expected) => {
  expect(rateTransfer(time, bytes, SEGMENT_TIMEOUTS)).toEqual({ quality: expected, speed: (time * MIB) / bytes })
})

// Halves are rounded up: 3 and 2 have the mean 2.5 and count as 3. A lone 8 counts as no more than
// 5.
it.each([
  { seen: [3], expected: 3 },
  { seen: [8], expected: 5 },
  { seen: [5, 4, 2], expected: 4 },
  { seen: [3, 2], expected: 3 },
  { seen: [9, ...Array.from({ length: MAX_QUALITY_CHECKPOINTS - 1 }, () => 1)], expected: 2 },
])('a link seen as $seen counts as $expected', ({ seen, expected }) => {
  expect(getMeanQuality(seen.map(value => ({ quality: value })))).toBe(expected)
})

it('the speed is the mean of what was measured', () => {
  expect(getMeanSpeed([{ quality: 5 }])).toBe(0)
  // The entry without a speed is left out, not taken as 0: (100 + 151) / 2 = 125.5, rounded to
  // 126.
  expect(getMeanSpeed([{ quality: 5 }, { quality: 1, speed: 100 }, { quality: 2, speed: 151 }])).toBe(126)
})

it('a target that keeps timing out gets worse step by step, and then rests for longer and longer', () => {
  const rests: [quality: number, minutes: number | null][] = []
  let entry = quality(7)
  for (let i = 0; i < 8; i++) {
    // Each result goes into the next call, so the steps add up. With 0 as the present time,
    // `unblockAt` is the length of the rest itself: 30,000 ms are the 0.5 minutes of the third
    // step.
    entry = worsenQuality(entry, 0)
    rests.push([entry.quality, entry.unblockAt && entry.unblockAt / 60_000])
  }
  expect(rests).toEqual([
    [8, null],
    [9, null],
    [9, 0.5],
    [9, 1],
    [9, 5],
    [9, 10],
    [9, 20],
    [9, 20],
  ])
})
