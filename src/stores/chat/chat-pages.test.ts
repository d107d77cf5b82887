/*
 * Runs the open chat against a real storage engine and checks that its page stays gapless and
 * bounded while messages are read, arrive and are let go. Ids equal creation times, so a gap shows
 * as a jump in the numbers. The engine is shared by all tests, the chat is started anew for each.
 * The last cases test findKept alone, with bare times.
 */
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ANNA } from '../contacts/test-contacts'
import { findKept } from './kept-messages'
import { startChat, type TestChat } from './test-chat'

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[number]['start']>>
let test: TestChat
beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  test = await startChat(engine.sqlite)
})
afterEach(() => test.chat.destroy())

const arrive = async (number: number) =>
  test.chat.handleNewMessage(await test.store({ id: `${number}`, createdAt: number }), [ANNA])

/** The messages bear their time as their id: nothing is missing between the first and the last one. */
function readRange(): [newest: number, oldest: number] {
  const numbers = test.shownIds()!.map(Number)
  // Each id has to be one less than that before it, newest first.
  expect(numbers).toEqual(numbers.map((_, index) => numbers[0] - index))
  return [numbers[0], numbers.at(-1)!]
}

const COUNT = 1000
/**
 * A ceiling, not the exact count: findKept keeps 611 in the middle case below, and pages just read
 * come on top.
 */
const MOST = 850

it('who reads through a long chat has what is near, down to its end and back to its newest message', async () => {
  const { chat, store } = test
  for (let i = 1; i <= COUNT; i++) await store({ id: `${i}`, createdAt: i })
  await chat.getMessages(true)
  const look = (at: 0 | -1) => chat.pages.setInSight([chat.oResults!.messages.at(at)!])
  const walk = async (at: 0 | -1, isThere: () => boolean, go: () => Promise<void>) => {
    while (!isThere()) {
      // What is in sight must move first, because each read ends by dropping what is far from it.
      look(at)
      await go()
      readRange()
      expect(chat.oResults!.messages.length).toBeLessThan(MOST)
    }
  }
  await walk(
    -1,
    () => chat.oResults!.end,
    () => chat.getMessages(),
  )
  expect(readRange()[1]).toBe(1)
  await arrive(COUNT + 1)
  // The page is cut at its newer end, so the arrival isn't added; it would leave a gap. The way
  // back brings it.
  expect(readRange()[0]).toBeLessThan(COUNT)
  await walk(
    0,
    () => !chat.oResults!.isCut,
    () => chat.pages.getNewerMessages(),
  )
  expect(readRange()[0]).toBe(COUNT + 1)
  await arrive(COUNT + 2)
  expect(readRange()[0]).toBe(COUNT + 2)
  await walk(
    -1,
    () => chat.oResults!.end,
    () => chat.getMessages(),
  )
  expect(readRange()[1]).toBe(1)
  chat.goToNewest()
  await vi.waitFor(() => expect(readRange()[0]).toBe(COUNT + 2))
})

it('a chat that stays open lets go of old messages while new ones arrive', async () => {
  const { chat } = test
  await chat.getMessages(true)
  const ever = new Set<{ destroyed: boolean }>()
  for (let i = 1; i <= COUNT; i++) {
    await arrive(i)
    ever.add(chat.oResults!.messages[0])
  }
  const alive = [...ever].filter(({ destroyed }) => !destroyed)
  // The set holds messages in order of arrival, the page newest first. Equality means that
  // whatever left the page was destroyed, and nothing on it was.
  expect(alive).toEqual([...chat.oResults!.messages].reverse())
  expect(alive.length).toBeLessThan(MOST)
  expect(readRange()[0]).toBe(COUNT)
  await chat.getMessages()
  // If 600 are alive, they are 401 to 1000, and a page of 30 more reaches down to 371.
  expect(readRange()[1]).toBe(COUNT - alive.length - 29)
})

it('who marks all as read far down in the unread messages reads on from the newest one', async () => {
  const { chat, db, store, shownIds } = test
  for (let i = 1; i <= COUNT; i++) await store({ id: `${i}`, createdAt: i, senderId: ANNA, read: false })
  // Turns read messages off, so the page holds unread ones only.
  chat.toggleFilter('read')
  await vi.waitUntil(() => chat.oResults && !chat.oResults.loading)
  while (!chat.oResults!.isCut) {
    chat.pages.setInSight([chat.oResults!.messages.at(-1)!])
    await chat.getMessages()
  }
  const ids = Array.from({ length: COUNT }, (_, i) => `${i + 1}`)
  for (const id of ids) await db.Message.update.read(id, true)
  chat.handleReadAllMessages(ids)
  // Neither call is awaited, so the messages may come in while the page is still being read again;
  // both must show all the same.
  for (const createdAt of [COUNT + 1, COUNT + 2]) {
    const message = await store({ id: `${createdAt}`, createdAt, senderId: ANNA, read: false })
    chat.handleNewMessage(message, [ANNA])
  }
  await vi.waitFor(() => expect(shownIds()).toEqual([`${COUNT + 2}`, `${COUNT + 1}`]))
})

/**
 * Index i holds the time 1000 - i.
 */
const times = Array.from({ length: 1000 }, (_, index) => 1000 - index)
// The end is exclusive. Times 500 to 490 stand at 500 to 510; with 300 on either side that gives
// 200 to 811. At the ends of the list the range is clipped.
it.each([
  ['nothing that is in sight', null, [0, 300]],
  ['the first ones', { newest: 1000, oldest: 990 }, [0, 311]],
  ['the middle', { newest: 500, oldest: 490 }, [200, 811]],
  ['the last ones', { newest: 9, oldest: 1 }, [691, 1000]],
  ['what is just gone', { newest: 500.5, oldest: 499.5 }, [200, 801]],
])('around %s so much is kept', (_, inSight, expected) => {
  expect(findKept(times, inSight)).toEqual(expected)
})
