/*
 * Drives QueueStore with fake timers and a replaceable `work` function, and checks the order of
 * attempts, the waits between retries, the pause condition and a reset during work. The clock
 * starts at 0 and each attempt is noted with its minute, so expected times are plain numbers.
 * Tests swap `work` to decide whether an item succeeds, fails, throws or stays unfinished.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { QUEUE_RETRY_INTERVAL_MS as MINUTE, QueueStore } from './queue-store'

type Item = { name: string }

let attempts: [name: string, minute: number][]
let work: (item: Item) => Promise<boolean>
let queue: QueueStore<Item>

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  attempts = []
  work = async () => true
  queue = new QueueStore<Item>(item => {
    // Noted before the work runs, so attempts that throw or never end count too.
    attempts.push([item.name, Date.now() / MINUTE])
    return work(item)
  })
})
afterEach(() => {
  queue.destroy()
  vi.useRealTimers()
})

const add = (...names: string[]) => names.forEach(name => queue.addToQueue(name, { name }))
/**
 * pass(0) moves no time, but lets settled promises and timers already due run.
 */
const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)

it('does one thing after the other, each once', async () => {
  let finish!: (isDone: boolean) => void
  // Each call replaces `finish`, so the first finish(true) ends 'a' and the second ends 'b'.
  work = () => new Promise(resolve => (finish = resolve))
  add('a', 'b', 'a')
  await pass(0)
  expect([attempts, queue.oQueue]).toEqual([[['a', 0]], ['a', 'b']])
  finish(true)
  await pass(0)
  finish(true)
  await pass(1)
  expect([attempts.map(([name]) => name), queue.oQueue, queue.metadata.size]).toEqual([['a', 'b'], [], 0])
})

it('tries what fails eleven times, after ever longer waits, and the others meanwhile', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  work = async ({ name }) => {
    if (name === 'thrown') throw new Error('no')
    return name !== 'bad'
  }
  add('bad', 'good', 'thrown')
  await pass(100)
  // The waits grow by one minute each: 1, 2, 3 up to 10, which add up to 55. A twelfth attempt
  // after 11 more would fall at 66, well within the 100 minutes.
  const times = [0, 1, 3, 6, 10, 15, 21, 28, 36, 45, 55]
  for (const name of ['bad', 'thrown']) {
    expect(attempts.filter(([tried]) => tried === name).map(([, minute]) => minute)).toEqual(times)
  }
  expect([attempts[1], queue.metadata.size]).toEqual([['good', 0], 0])
})

it('waits while its condition does not hold; what is due then waits in line once', async () => {
  work = async () => false
  add('a', 'b')
  await pass(1)
  queue.setQueueCondition(false)
  work = async () => true
  await pass(10)
  // Four attempts are both items at minutes 0 and 1. The next would be due at 3, during the pause.
  expect([attempts.length, queue.oQueue]).toEqual([4, ['a', 'b']])
  queue.setQueueCondition(true)
  await pass(0)
  expect(queue.metadata.size).toBe(0)
})

it('emptied in the middle of its work, it keeps what comes next, though it has the same key', async () => {
  const ends: ((isDone: boolean) => void)[] = []
  work = () => new Promise(resolve => ends.push(resolve))
  add('a')
  await pass(0)
  queue.resetQueue()
  add('a', 'b')
  await pass(0)
  // This ends the work begun before the reset. The new 'a' must stay queued, and 'b' must not
  // start yet.
  ends[0](true)
  await pass(0)
  expect([queue.oQueue, attempts.length]).toEqual([['a', 'b'], 2])
  ends[1](true)
  await pass(0)
  expect(queue.oQueue).toEqual(['b'])
})
