/*
 * Drives the communication store of a simulated device and then reads back what is left: rows in
 * the database, the list of chats, the count of jobs, the announced sounds. One engine serves all
 * tests, while the world, the device and its store are made anew before each of them. Races and
 * failures are staged by spies that wait, write or throw at a chosen moment. Some tests kill the
 * device and start it again; `store` then has to be taken from the new session, because the
 * helpers use that shared variable.
 */
import { randomUUID } from 'node:crypto'
import { reaction } from 'mobx'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { LastEventType, MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType, ListType } from 'src/core/records/record-enums'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { makeFile, type TestDevice, TestWorld } from '../transfer/test-delivery'
import type { CommunicationStore } from './communication-store'
import { getNotificationContentFromEvent } from './notice-text'

const [OWN, ANNA, BEN] = ['1000000000000001', '2000000000000002', '3000000000000003']

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld
let device: TestDevice
let store: CommunicationStore

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  world = new TestWorld(engine.sqlite)
  device = await world.addDevice(OWN)
  await device.start()
  store = device.session.communicationStore
})
afterEach(() => world.end())

const chats = () => device.db.Chat.read.allContactsIds()
const receiversOf = (id: string) => device.db.MessageReceiver.read.contactsIdsByMessageId(id)

/** As another device brings it. */
const receive = (id: string, linkedId?: string, others: readonly string[] = []) =>
  store.saveMessageContentReceivedFromDevice(
    {
      child: false,
      message: { id, type: MessageType.Editor, senderId: ANNA, createdAt: 1, eHtml: 'Hello', linkedId },
      receivers: [OWN, ...others].map(contactId => ({ listType: ListType.To, contactId })),
      files: [],
    },
    undefined,
    undefined,
    new Map(),
    { internal: false, userId: ANNA, deviceId: 'phone' },
  )

it('a message that two devices bring at once is there once, and heard once', async () => {
  const id = randomUUID()
  // Both calls start before either has ended, so neither can count on finding the other's rows.
  // Storing twice would show as a second receiver or a second 'sound'.
  await Promise.all([receive(id), receive(id)])
  expect([await receiversOf(id), await chats(), device.announced]).toEqual([[OWN], [ANNA], ['sound']])
})

it('a message to 500 people is there before anybody is asked who they are, and then only its author is', async () => {
  const id = randomUUID()
  const asked: string[] = []
  // The promise returned here never settles: if storing waited for the contact, `receive` would
  // hang. Each call also notes whether the message could already be read when it was asked about.
  vi.spyOn(device.session.contactsStore, 'saveContact').mockImplementation(async contactId => {
    asked.push(`${contactId} ${(await device.read(id)) ? 'after' : 'before'}`)
    return new Promise(() => undefined) // the back end is slow
  })
  // With OWN these make 500 receivers. The generated ids start at 5000000000000000 and so meet
  // none of the three constants above.
  await receive(
    id,
    undefined,
    Array.from({ length: 499 }, (_, i) => String(5_000_000_000_000_000 + i)),
  )
  // The note is written only after a read of the database, which `receive` doesn't wait for, hence
  // the polling. An entry for any other receiver would make the list differ.
  await vi.waitFor(() => expect(asked).toEqual([`${ANNA} after`]))
})

it('a message is heard though the jobs for its copies are stored only when it comes again', async () => {
  const id = randomUUID()
  const { jobsManagerStore } = device.session
  // Only the first call fails, so the same message comes once in vain and once with success. One
  // 'sound' in the end means that the failed attempt neither uses up the announcement nor adds
  // one.
  vi.spyOn(jobsManagerStore, 'createJobsForReceivedMessagePart').mockRejectedValueOnce(new Error('The disk is full'))
  await expect(receive(id)).rejects.toThrow('The disk is full')
  await receive(id)
  expect(device.announced).toEqual(['sound'])
})

it('what was deleted by an earlier version, which named no author, stays gone', async () => {
  const [deleted, other] = [randomUUID(), randomUUID()]
  const statement = 'INSERT INTO DeletedMessage VALUES (?, ?, NULL, 0)'
  // The row is written by hand, so that the refusal rests on it alone. The second id has no such
  // row and shows that the same sender still gets through.
  await device.db.executeStatement('test', { statement, values: [deleted, deleted] })
  for (const id of [deleted, other]) await receive(id)
  expect([await device.read(deleted), (await device.read(other))?.id]).toEqual([null, other])
})

it('a deleted message leaves an empty place where others link to it, and takes its files along', async () => {
  const file = await makeFile(5, 1)
  const answered = await device.write([ANNA], [file])
  const answer = await device.write([ANNA], [], { linkedId: answered })
  // The answer still links to this message, so its row stays with the type 'Deleted' while its
  // file goes. Anna's chat remains because the answer is in it.
  await store.deleteMessage(answered, false)
  expect([device.holds(file), (await device.read(answered))?.type, await chats()]).toEqual([false, 'Deleted', [ANNA]])
  expect(device.jobsCount).toBe(1)

  // Anna's chat is made the selected one, so that its disappearance has to blank the view.
  const { oParticipants, activateBlankMode } = device.session.selectionStore
  ;(oParticipants as Map<string, unknown>).set(ANNA, {})
  // With the answer goes the last link to the empty place, so both rows vanish and the chat with
  // them.
  await store.deleteMessage(answer, false)
  expect([await device.read(answered), await device.read(answer), await chats()]).toEqual([null, null, []])
  expect(activateBlankMode).toHaveBeenCalledOnce()
  expect(device.session.jobsManagerStore.oBusy).toBe(0)
})

it('who writes while the last message of their chat is being deleted stays in the list of chats', async () => {
  const [old, next] = [randomUUID(), randomUUID()]
  await receive(old)
  const { Message } = device.session.db
  // The real method is kept before the spy replaces it; calling it through `Message.read` later
  // would reach the spy again.
  const { lastByChatId } = Message.read
  // The result is read first and handed back only after `next` is stored, so the deletion goes on
  // with an outdated answer. Were the chat removed on that answer alone, Anna would be missing
  // from the list although she has just written.
  vi.spyOn(Message.read, 'lastByChatId').mockImplementationOnce(async (...chat) => {
    const last = await lastByChatId(...chat)
    await receive(next)
    return last
  })
  await store.deleteMessage(old, false)
  expect([(await device.read(next))?.id, await chats()]).toEqual([next, [ANNA]])
  expect(device.session.selectionStore.activateBlankMode).not.toHaveBeenCalled()
})

it('who writes while a message to many is being deleted stays in the list that is shown', async () => {
  const told: string[] = []
  // Only changes that name Anna are noted, by their kind. The last one counts: a late report of
  // her removal after the new message would hide her in the list shown, even with the chat in the
  // database.
  vi.spyOn(device.session.contactBooksManagerStore, 'handleUpdatedContacts').mockImplementation(async changes => {
    for (const [kind, ids] of Object.entries(changes ?? {})) if (ids.includes(ANNA)) told.push(kind)
  })
  const id = await device.write([ANNA, BEN])
  const { Chat, Message } = device.session.db
  const { lastByChatId } = Message.read
  const deleteChat = vi.spyOn(Chat, 'delete')
  let looks = 0
  vi.spyOn(Message.read, 'lastByChatId').mockImplementation(async (...chat) => {
    // Counts the looks at Anna's chat that come after its deletion was called for.
    if (chat[0] === ANNA && deleteChat.mock.calls.some(([contactId]) => contactId === ANNA)) looks++
    // Ben's lookup is held until Anna's chat was looked at again after its deletion, and only then
    // does her new message arrive. It thus falls behind that second look but before the whole
    // deletion ends. Once `looks` is above zero, later lookups for Ben pass straight through.
    if (chat[0] === BEN && !looks) {
      await vi.waitUntil(() => looks)
      for (let i = 0; i < 3; i++) await device.read(id) // whatever was asked before is answered
      await receive(randomUUID())
    }
    return lastByChatId(...chat)
  })
  await store.deleteMessage(id, false)
  expect([await chats(), told.at(-1)]).toEqual([[ANNA], 'create'])
})

it('what other own devices tell of a message that was deleted here goes no further', async () => {
  const phone = await world.addDevice(OWN)
  device.kill()
  // The roles are set while the device is down, so the session that starts next already has them.
  device.roles = { copies: [phone.deviceId], transmitter: device.deviceId }
  await device.start()
  store = device.session.communicationStore
  const [quoted, gone, kept] = [randomUUID(), randomUUID(), randomUUID()]
  for (const id of [quoted, gone, kept]) await receive(id)
  // This message links to `quoted`, so deleting that one leaves an empty place, while `gone`
  // leaves no row. News about either must change nothing.
  await receive(randomUUID(), quoted)
  await store.readAllMessages()
  for (const id of [quoted, gone]) await store.deleteMessage(id, false)
  // Done before the count is taken, so that `before` is the number without the jobs of `kept`.
  await device.forgetJobs(kept)
  const before = device.jobsCount
  for (const id of [quoted, gone]) await store.updateReceivedMessageStatuses(id, false, undefined, 'tablet')
  expect([await device.db.Message.read.allUnreadIds(), device.jobsCount]).toEqual([[], before])
  // The counter-check: the same call for a message that still exists marks it unread and adds one
  // job. Without it, a method that did nothing at all would pass the lines above.
  await store.updateReceivedMessageStatuses(kept, false, undefined, 'tablet')
  expect([await device.db.Message.read.allUnreadIds(), device.jobsCount]).toEqual([[kept], before + 1])
})

it('the history with one person goes; what others were sent too stays for them', async () => {
  const [shared, alone, received] = [await device.write([ANNA, BEN]), await device.write([ANNA]), randomUUID()]
  await receive(received)
  store.setDeleteChatHistoryModal(ANNA)
  await store.confirmDeleteChatHistory()
  expect(await Promise.all([shared, alone, received].map(async id => !!(await device.read(id))))).toEqual([
    true,
    false,
    false,
  ])
  // Anna is taken off the receivers of the shared message, which therefore lives on in Ben's chat
  // only.
  expect([await receiversOf(shared), await chats(), device.jobsCount]).toEqual([[BEN], [BEN], 1])
})

/** Many short messages to Anna, quicker than one by one. */
const writeMany = (count: number) =>
  device.db.executeTransaction('many', [
    {
      statement: `INSERT INTO Message WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
        SELECT 'many ' || i, 'Editor', NULL, i, i, 0, 1, ${'NULL, '.repeat(10)} NULL FROM n`,
      values: [count],
    },
    {
      statement: `INSERT INTO MessageReceiver SELECT 'to', id, '${ANNA}', ${'NULL, '.repeat(4)} NULL FROM Message
        WHERE id LIKE 'many %'`,
    },
  ])

it('for whom a history still waits is looked up in one go', async () => {
  const { db } = device.session
  const countQueries = async (messages: number) => {
    for (let i = 0; i < messages; i++) await device.write([ANNA])
    // Taken after the messages are written, so that only the deletion is counted. Equal numbers
    // for 9 and 2 messages mean that the queries don't grow with the length of the history.
    const before = db.counter
    store.setDeleteChatHistoryModal(ANNA)
    await store.confirmDeleteChatHistory()
    return db.counter - before
  }
  expect(await countQueries(9)).toBe(await countQueries(2))
})

it('a history is deleted as a whole, wherever the app ends meanwhile', async () => {
  const remaining: string[] = []
  // Each round kills the device one disk step later than the round before, until a deletion gets
  // through without reaching that step.
  for (let end = 0; ; end++) {
    await writeMany(600)
    const [shared, alone, received] = [await device.write([ANNA, BEN]), await device.write([ANNA]), randomUUID()]
    await receive(received)
    const file = await makeFile(5, end)
    await device.write([ANNA], [file])
    device.diskSteps = 0
    device.onDiskStep = ({ number }) => (number === end ? device.kill() : undefined)
    store.setDeleteChatHistoryModal(ANNA)
    // Not awaited, since a deletion that is cut off by the kill may never settle.
    void store.confirmDeleteChatHistory()
    await world.rest()
    device.onDiskStep = () => undefined
    // A device that still runs was not killed: the deletion took fewer disk steps than `end`, and
    // this is the last round.
    const isThrough = device.isRunning
    if (!isThrough) await device.start()
    store = device.session.communicationStore
    const left = await device.db.Message.read.idsByChat(ANNA)
    const stored = await device.db.Message.read.authorsIds([shared, alone, received])
    remaining.push([left.length, stored.size, await chats(), device.jobsCount].join(' '))
    if (isThrough) break
    // Clears what the round has left, the shared message included, because Ben still holds that
    // one. `writeMany` gives the same ids in each round, and the expected counts assume an empty
    // start.
    store.setDeleteChatHistoryModal(ANNA)
    await store.confirmDeleteChatHistory()
    await store.deleteMessage(shared, false)
  }
  expect(remaining.length).toBeGreaterThan(5)
  // Only two states may be found: untouched or finished. Untouched is 604 messages, the 600 short
  // ones plus four written singly, with all 3 ids stored; finished is none for Anna, with just the
  // shared one stored.
  expect(new Set(remaining)).toEqual(new Set([`604 3 ${BEN},${ANNA} 4`, `0 1 ${BEN} 1`]))
  // The untouched state occurs in the first round alone. From the second kill on, the deletion is
  // carried to its end after the restart.
  expect(remaining.lastIndexOf(remaining[0])).toBe(0)
})

it('of a deleted message the list of chats shows nothing, wherever the app ends meanwhile', async () => {
  await device.write([ANNA], [], { html: 'old' })
  const readTexts = async () => {
    const shown = [...(await device.db.Chat.read.many([ANNA, BEN])).values()]
    return shown.map(({ lastEvent }) => lastEvent?.data && 'text' in lastEvent.data && lastEvent.data.text.trim())
  }
  const found = new Set<string>()
  for (let end = 0, isThrough = false; !isThrough; end++) {
    const id = await device.write([ANNA, BEN], [], { html: 'deleted' })
    device.diskSteps = 0
    device.onDiskStep = ({ number }) => (number === end ? device.kill() : undefined)
    void store.deleteMessage(id, false)
    await world.rest()
    device.onDiskStep = () => undefined
    isThrough = device.isRunning
    if (!isThrough) await device.start()
    store = device.session.communicationStore
    await world.rest()
    const isThere = Boolean(await device.read(id))
    found.add(`${isThere} ${(await readTexts()).join()}`)
    if (isThere) await store.deleteMessage(id, false)
  }
  // Anna has an older message to fall back on and Ben has none, so 'old' stands alone once the
  // deletion is done. A mixture, such as a message that is gone while its text is still shown,
  // would add a third entry.
  expect([...found]).toEqual(['true deleted,deleted', 'false old'])
})

it('who asks for access twice is shown once, until the user agrees', async () => {
  await Promise.all([store.updateComRequests([ANNA]), store.updateComRequests([ANNA])])
  const request = (await device.db.Message.read.comRequest(ANNA))!
  expect([await device.db.Message.read.idsByChat(ANNA), device.announced]).toEqual([
    [{ id: request.id, isShared: false }],
    ['sound'],
  ])
  await store.acceptComRequest(request.id, ANNA)
  expect(await device.read(request.id)).toMatchObject({ read: true, caStage: 'Accepted' })
  expect(vi.mocked(device.session.emitSocketMessage).mock.calls.map(([message]) => message)).toEqual([
    { type: 'c:rco', payload: { channel: OWN, userId: ANNA, answer: true } },
  ])
  // The line has swallowed the answer: the server still lists the request.
  await store.settleComRequests([ANNA])
  // The answer is sent a second time, and the accepted request isn't opened again.
  await vi.waitFor(() => expect(device.session.emitSocketMessage).toHaveBeenCalledTimes(2))
  expect(await device.db.Message.read.comRequest(ANNA)).toBeNull()
})

it('a request that was answered on another own device meanwhile is open here no longer', async () => {
  await store.updateComRequests([ANNA, BEN])
  // The list names those who still wait. Anna is missing from it, so her request closes, while
  // Ben's stays.
  await store.settleComRequests([BEN])
  expect(await device.db.Message.read.comRequest(ANNA)).toBeNull()
  expect(await device.db.Message.read.comRequest(BEN)).not.toBeNull()
})

const { Start, Stop } = CallHistoryEventType
// Each row gives the sender, the history by user, whether it was declined, and what is expected.
// Without a sender the call is an own one to Anna, and her entries decide the duration: 500 - 200
// = 300, though Ben's would give 800. Where she has a Stop but no Start, it is 0.
it.each([
  ['missed', ANNA, { [OWN]: [] }, false, { read: false }],
  ['declined', ANNA, { [OWN]: [] }, true, { read: true }],
  [
    'received',
    ANNA,
    {
      [OWN]: [
        { type: Start, time: 100 },
        { type: Stop, time: 400 },
      ],
    },
    false,
    { read: true, cDuration: 300 },
  ],
  [
    'own',
    undefined,
    {
      [ANNA]: [
        { type: Start, time: 100 },
        { type: Stop, time: 500 },
      ],
    },
    false,
    { read: true, cDuration: 400 },
  ],
  [
    'own, of which somebody else has heard more',
    undefined,
    {
      [ANNA]: [
        { type: Start, time: 200 },
        { type: Stop, time: 500 },
      ],
      [BEN]: [
        { type: Start, time: 100 },
        { type: Stop, time: 900 },
      ],
    },
    false,
    { read: true, cDuration: 300 },
  ],
  [
    'own, which somebody declined while others talked',
    undefined,
    { [BEN]: [{ type: Start, time: 100 }], [ANNA]: [{ type: Stop, time: 200 }] },
    true,
    { read: true, cDuration: 0 },
  ],
] as const)('a call becomes a message: %s', async (_, senderId, history, declined, expected) => {
  const id = randomUUID()
  const copy = structuredClone(history) as never
  await store.createCallMessage(randomUUID(), senderId, senderId ? OWN : ANNA, copy, declined, false, id)
  // The 0 stands in only if the stored message has no `cDuration` of its own.
  const message = { cDuration: 0, ...(await device.read(id)) }
  expect(message).toMatchObject({ type: 'Call', cDeclined: declined, ...expected })
  expect(await chats()).toEqual([ANNA])
})

it('calls and requests have the server’s time, as all messages: they keep their places when the clock here is wrong', async () => {
  const DAY = 86_400_000
  // Puts the server a day behind the clock here. A message stamped with the local time would miss
  // the expected one by a whole day, twice what the check at the end allows.
  Object.assign(device.session._root.socketApi, { serverTimeDelta: -DAY })
  const id = randomUUID()
  const history = { [OWN]: [{ type: Start, time: Date.now() - 500 }] }
  await store.createCallMessage(randomUUID(), ANNA, OWN, history, false, false, id)
  await store.createComRequestMessage(BEN)
  const [request] = await device.db.Message.read.page(BEN, OWN, 1, 0)
  const call = (await device.read(id))!
  expect(call.cDuration).toBeLessThan(DAY / 2)
  for (const { createdAt } of [call, request]) expect(Math.abs(createdAt + DAY - Date.now())).toBeLessThan(DAY / 2)
})

it('a call that ended when somebody closed the laptop stands at that time, not at the one of the next morning', async () => {
  const NIGHT = 8 * 3_600_000
  const closedAt = Date.now() - NIGHT
  const id = randomUUID()
  // Both sides stop at the same past moment, eight hours before the call is stored. `savedAt` is
  // that much later than `createdAt`; the extra minute allowed below covers the run of the test.
  const history = { [OWN]: [{ type: Stop, time: closedAt }], [ANNA]: [{ type: Stop, time: closedAt }] }
  await store.createCallMessage(randomUUID(), ANNA, OWN, history, false, false, id)
  const { createdAt, savedAt } = (await device.read(id))!
  expect(savedAt - createdAt).toBeGreaterThanOrEqual(NIGHT)
  expect(savedAt - createdAt).toBeLessThan(NIGHT + 60_000)
})

it('an index of nothing needs no question; of messages it is made while nothing arrives', async () => {
  const { socketApi } = device.session._root
  const steps: (number | null)[] = []
  // A reaction reports changes, not the value it starts with, so the list stays empty as long as
  // the step is never touched.
  const stop = reaction(
    () => store.oReindexingStep,
    step => steps.push(step),
  )
  await store.reindexMessages()
  expect([steps, socketApi.incrementRequestOffline]).toEqual([[], expect.toSatisfy(call => !call.mock.calls.length)])
  await device.write([ANNA])
  await store.reindexMessages()
  expect(steps).toEqual([2, 3])
  expect(socketApi.decrementRequestOffline).toHaveBeenCalledOnce()
  stop()
})

it('the index takes the window and the connection from nobody who talks', async () => {
  await device.write([ANNA])
  const { _root: root } = device.session
  // One entry among the calls is enough to count as talking, even though there is a message to
  // index.
  Object.assign(root, { sessionsCallsStore: { cCalls: [{}] } })
  await store.reindexMessages()
  expect(store.oReindexingStep).toBeNull()
  expect(root.socketApi.incrementRequestOffline).not.toHaveBeenCalled()
})

it('where the index was not made to its end, the next start knows that the search lacks messages', async () => {
  await device.write([ANNA])
  const note = vi.spyOn(device.session.userSettingsStore, 'setIndexedText')
  const noted: unknown[] = []
  // Notes what had been recorded by the time indexing began, and then fails. `false` has to be
  // there beforehand, since an app that ends midway can't record it any more, and nothing may
  // replace it after the failure.
  vi.spyOn(device.session.db.Message.reindex, 'fts').mockImplementationOnce(async () => {
    noted.push(note.mock.lastCall)
    throw new Error('The disk is full')
  })
  await expect(store.reindexMessages()).rejects.toThrow('The disk is full')
  expect([noted, note.mock.lastCall]).toEqual([[[false]], [false]])
})

it('a notice tells the text, or what kind of files came', () => {
  // The leading space shows that the text is passed on unchanged.
  expect(getNotificationContentFromEvent({ type: LastEventType.Text, data: { text: ' Hello' } })).toBe(' Hello')
  expect(getNotificationContentFromEvent({ type: LastEventType.Image, data: { count: 2 } })).toContain('event_image')
  expect(getNotificationContentFromEvent({ type: LastEventType.MissedCall })).toBe('')
})
