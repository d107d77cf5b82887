/*
 * Runs connection managers of several devices against each other over an in-memory network and a
 * fake clock. A test starts its devices, links two of them with `connect`, then gives a
 * transceiver a job or sends a message over the bare connection, lets time pass, and looks at what
 * was sent, stored and noted. The network is new for each test, but `deliveries` is never emptied,
 * so the test that compares it whole needs earlier tests to begin no delivery.
 */
import { randomUUID } from 'node:crypto'
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { JobFailReason, JobType } from 'src/core/records/job-enums'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { ConnectionsManager, getTransceiverId } from './connections-manager'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import { TestNetwork } from './test-link'

/**
 * GUEST has 20 characters where the others have 16, so the id of 16 threes used further down is a
 * different person.
 */
const [ANNA, BEN, GUEST] = ['1'.repeat(16), '2'.repeat(16), '3'.repeat(20)]
const [OWN, RECEIVED, GONE] = [randomUUID(), randomUUID(), randomUUID()]
/**
 * GONE has no entry, so reading it gives null. Only RECEIVED has a sender, which is what sets it
 * apart from a message of one's own.
 */
const messages = new Map<string, object>([
  [OWN, { read: false }],
  [RECEIVED, { read: true, senderId: BEN }],
])
const contactId = BEN
const bookId = randomUUID()

/** What each delivery heard. */
const deliveries: string[][] = []
// Vitest lifts this call above the imports, so the factory must not touch `deliveries` itself; the
// constructor does so only once a delivery begins.
vi.mock('./message-receiver', () => ({
  MessageReceiver: class {
    /**
     * The same array goes into `deliveries`, so whatever is pushed here later shows up there too.
     */
    readonly heard: string[] = []
    constructor(readonly request: PeerMessage) {
      deliveries.push(this.heard)
    }
    onMessage(message: PeerMessage | ArrayBuffer) {
      this.heard.push(message instanceof ArrayBuffer ? `${message.byteLength} bytes` : message.type)
    }
    destroy() {
      this.heard.push('end')
    }
  },
}))

let network: TestNetwork

/** A device with all that links ask of a session; what they store is written down. */
function startDevice(userId: string) {
  const deviceId = randomUUID() as string
  const stored: string[] = []
  const quality: string[] = []
  // Each stored call takes 10 ms between its two notes, so calls that overlap would show as
  // interleaved lines in `stored`.
  const store =
    (name: string) =>
    async (...values: unknown[]) => {
      stored.push(`${name} begins`)
      await new Promise(done => setTimeout(done, 10))
      // Fails only after the wait, so a call that could not store leaves a "begins" without an
      // "ends".
      if (JSON.stringify(values).includes('unstorable')) throw new Error('Disk full')
      stored.push(`${name} ends`)
    }
  // With `deep: false` only the replacement of the whole Set or Map is noticed. Adding to the one
  // that is there would trigger no reaction, so tests assign a new one.
  const people = observable({ oBlocks: new Set<string>() }, undefined, { deep: false })
  const devices = observable({ oDevices: new Map<string, { isBlocked: boolean }>() }, undefined, { deep: false })
  const session = {
    userId,
    contactsStore: people,
    devicesStore: devices,
    db: {
      ContactBook: {
        read: { all: async () => new Map([[bookId, { id: bookId, name: 'Clinic', icon: 1, position: 0 }]]) },
      },
      Message: { read: { single: async (id: string) => messages.get(id) ?? null } },
      MessageReceiver: {
        read: {
          // One receiver for each outcome: delivered at 5, failed, still open, and a mail address
          // in place of a contact.
          byMessageId: async () => [
            { contactId: ANNA, deliverTime: 5 },
            { contactId: BEN, deliverStatus: DeliverStatus.Failed },
            { contactId: GUEST },
            { email: 'a@example.org', deliverTime: 5 },
          ],
        },
      },
      ContactBookMember: { read: { byContactBookId: async () => [contactId] } },
    },
    contactBooksManagerStore: { replaceAll: vi.fn(store('books')) },
    communicationStore: {
      messageIds: { findMessage: async (id: string) => id },
      awaitReceived: async () => undefined,
      updateReceivedMessageStatuses: vi.fn(store('statuses')),
      updateComRequest: vi.fn(store('access')),
    },
    jobsManagerStore: {
      pendingChannels: new Map(),
      delegations: { listReturned: () => new Set() },
      oTargetsQuality: new Map(),
      updateSendLogs: () => undefined,
      updateReceiveLogs: () => undefined,
      updateBusy: () => undefined,
      finishJob: vi.fn(async () => quality.push('finished')),
      failJob: vi.fn(),
      executePostActions: async () => undefined,
      updateTargetQuality: () => quality.push('set'),
      decreaseTargetQuality: () => quality.push('worse'),
    },
  }
  const typed = session as unknown as SessionStore
  // The manager takes the session in its constructor while the jobs store refers back to the
  // manager, hence the assignment afterwards.
  const manager = new ConnectionsManager(typed)
  Object.assign(session.jobsManagerStore, { connectionsManager: manager })
  network.join(typed, deviceId)
  // The spread is shallow: the stores are the same objects that the manager works with, but here
  // they keep the types of their mocks.
  return { ...session, session: typed, deviceId, manager, stored, quality }
}

type Device = ReturnType<typeof startDevice>

const connect = async (from: Device, to: Device) => {
  const transceiver = from.manager.getOrCreateTransceiver(to.deviceId, to.userId, true)
  // Advancing by nothing still lets due timers and pending promises run, so the other end can take
  // up the link before a test goes on.
  await vi.advanceTimersByTimeAsync(0)
  return transceiver
}
/**
 * Works only while text has been sent: a binary frame would make `JSON.parse` throw.
 */
const typesSent = () => network.frames.map(({ data }) => JSON.parse(data as string).type)
const job = (type: JobType, deviceId: string) =>
  ({ id: randomUUID(), type, deviceId, createdAt: Date.now(), priority: null, contactId }) as Job
/**
 * The content is spread last, so a `comSessionId` in it would replace the random one.
 */
const tell = (content: object) => ({ comSessionId: randomUUID(), ...content }) as PeerMessage

beforeEach(() => {
  vi.useFakeTimers()
  network = new TestNetwork()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const NEWS = [
  tell({ type: PeerMessageType.MessageStatus, messageId: randomUUID(), readStatus: true }),
  tell({ type: PeerMessageType.ContactBooks, contactBooks: {} }),
  tell({ type: PeerMessageType.ComAccess, contactId }),
]

it('contact books and access reach the own device, are stored there, and then the job is done', async () => {
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  const transceiver = await connect(desk, phone)
  transceiver.createSender(job(JobType.SyncContactBooksToInternalDevice, phone.deviceId))
  // Storing takes 10 ms: after 5 the books have arrived but are not confirmed, after 25 they are.
  await vi.advanceTimersByTimeAsync(5)
  expect(typesSent()).toEqual(['ContactBooks'])
  await vi.advanceTimersByTimeAsync(20)
  expect(typesSent()).toEqual(['ContactBooks', 'Confirm'])
  expect(phone.contactBooksManagerStore.replaceAll).toHaveBeenCalledWith({
    [bookId]: { id: bookId, name: 'Clinic', icon: 1, position: 0, membersIds: [contactId] },
  })
  transceiver.createSender(job(JobType.SyncComAccessStatus, phone.deviceId))
  await vi.advanceTimersByTimeAsync(30)
  expect(phone.communicationStore.updateComRequest).toHaveBeenCalledWith(contactId)
  expect(desk.quality).toEqual(['finished', 'set', 'finished', 'set'])
  expect(desk.manager.cSender).toBeNull()
})

it.each([
  [
    'an own message go with its deliveries',
    OWN,
    [false, { 'a@example.org': 5, [ANNA]: 5, [BEN]: false, [GUEST]: null }],
  ],
  ['a received message go alone', RECEIVED, [true, undefined]],
])('the statuses of %s', async (_case, messageId, statuses) => {
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  const transceiver = await connect(desk, phone)
  transceiver.createSender({ ...job(JobType.SyncQmailStatusesToInternalDevice, phone.deviceId), messageId } as Job)
  await vi.advanceTimersByTimeAsync(50)
  const { updateReceivedMessageStatuses } = phone.communicationStore
  // A time stays a time (5), a failure becomes false, and a receiver with neither becomes null.
  // For a received message there is no such map at all.
  expect(updateReceivedMessageStatuses).toHaveBeenCalledWith(messageId, ...statuses, desk.deviceId)
  expect(desk.quality).toEqual(['finished', 'set'])
})

it('a job about a message that is gone fails', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  const transceiver = await connect(desk, phone)
  const work = { ...job(JobType.SyncQmailStatusesToInternalDevice, phone.deviceId), messageId: GONE } as Job
  transceiver.createSender(work)
  await vi.advanceTimersByTimeAsync(50)
  expect(desk.jobsManagerStore.failJob).toHaveBeenCalledWith(work, JobFailReason.Error)
  expect(desk.manager.cSender).toBeNull()
  // The message is looked up before anything leaves, so the other device hears nothing of the job.
  expect(network.frames).toEqual([])
})

it('what another device says is stored in turn, and what could not be stored is refused', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const [desk, phone, tablet] = [startDevice(ANNA), startDevice(ANNA), startDevice(ANNA)]
  const links = [await connect(phone, desk), await connect(tablet, desk)]
  const unstorable = { id: bookId, name: 'unstorable', icon: 0, position: 0, membersIds: [] }
  links[0].connection.sendMessage(tell({ type: PeerMessageType.ContactBooks, contactBooks: { [bookId]: unstorable } }))
  for (const news of NEWS) links[1].connection.sendMessage(news)
  await vi.advanceTimersByTimeAsync(100)
  // The refused books come from one device and the rest from another, yet nothing begins before
  // the previous call has ended or failed. The four calls need about 40 of the 100 ms.
  expect(desk.stored).toEqual([
    'books begins',
    ...['statuses', 'books', 'access'].flatMap(name => [`${name} begins`, `${name} ends`]),
  ])
  const count = (answer: string) => typesSent().filter(type => type === answer).length
  expect([count('Confirm'), count('Refusal')]).toEqual([3, 1])
})

it.each(NEWS)('$type from somebody else has no effect and no answer', async news => {
  const [anna, ben] = [startDevice(ANNA), startDevice(BEN)]
  const { connection } = await connect(ben, anna)
  connection.sendMessage(news)
  await vi.advanceTimersByTimeAsync(100)
  expect(anna.stored).toEqual([])
  // The one frame is the news itself, so neither a confirmation nor a refusal went back.
  expect(typesSent()).toEqual([news.type])
})

it('a delivery hears its own frames only, and ends when another one begins', async () => {
  const [anna, ben] = [startDevice(ANNA), startDevice(BEN)]
  const { connection } = await connect(ben, anna)
  const request = () =>
    tell({
      type: PeerMessageType.MessageRequest,
      delegation: false,
      child: false,
      messageId: randomUUID(),
      filesHashes: [],
    })
  // Keeps the `comSessionId` of the request, which is what ties the frame to its delivery.
  const end = (of: PeerMessage) => ({ ...of, type: PeerMessageType.FileSegmentEnd }) as PeerMessage
  const [first, second] = [request(), request()]
  connection.sendMessage(null, new ArrayBuffer(3))
  for (const message of [end(first), first, end(first), end(second)]) connection.sendMessage(message)
  connection.sendMessage(null, new ArrayBuffer(5))
  connection.sendMessage(second)
  connection.sendMessage(end(first))
  await vi.advanceTimersByTimeAsync(0)
  // The 3 bytes and the first end come before any request and are dropped. The first delivery then
  // hears its own end but not that of the second, and the 5 bytes, which carry no session id, go
  // to whichever delivery is open. The second request ends the first, whose late frame the second
  // doesn't hear.
  expect(deliveries).toEqual([['FileSegmentEnd', '5 bytes', 'end'], []])
})

it('a confirmation that comes too late is not taken for the next one', async () => {
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  const transceiver = await connect(desk, phone)
  const late: (() => void)[] = []
  // Frames from the desk arrive at once; the phone's answers wait in `late` until the test
  // releases them.
  network.carry = ({ from }, deliver) => (from === transceiver.connection ? deliver() : late.push(deliver))
  const work = job(JobType.SyncContactBooksToInternalDevice, phone.deviceId)
  transceiver.createSender(work)
  await vi.advanceTimersByTimeAsync(5000)
  expect(desk.quality).toEqual(['worse'])
  expect(desk.manager.cSender).toBeNull()
  transceiver.createSender(work)
  await vi.advanceTimersByTimeAsync(100)
  // This answers the first attempt, which was given up within 5 seconds. The second attempt of the
  // same job must stay open until its own answer, `late[1]`, arrives.
  late[0]()
  await vi.advanceTimersByTimeAsync(0)
  expect(desk.manager.cSender).not.toBeNull()
  late[1]()
  await vi.advanceTimersByTimeAsync(0)
  expect(desk.quality).toEqual(['worse', 'finished', 'set'])
})

it('a link ends when it does not come up, when it is silent, and with its other end; its job stays', async () => {
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  desk.manager.getOrCreateTransceiver('nobody', ANNA, true)
  await vi.advanceTimersByTimeAsync(19_999)
  expect(desk.manager.oTransceivers.size).toBe(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(desk.manager.oTransceivers.size).toBe(0)

  const { connection } = await connect(desk, phone)
  expect([...phone.manager.oTransceivers.keys()]).toEqual([getTransceiverId(desk.deviceId, ANNA)])
  await vi.advanceTimersByTimeAsync(59_000)
  // Any frame counts as a sign of life: the link is still up at 118 seconds, and gone at both ends
  // at about 119, a minute after this exchange.
  connection.sendMessage(NEWS[2])
  await vi.advanceTimersByTimeAsync(59_000)
  expect(phone.manager.oTransceivers.size).toBe(1)
  await vi.advanceTimersByTimeAsync(1100)
  expect([desk, phone].map(({ manager }) => manager.oTransceivers.size)).toEqual([0, 0])

  const next = await connect(desk, phone)
  next.createSender(job(JobType.SyncContactBooksToInternalDevice, phone.deviceId))
  network.cut()
  // Nothing is awaited after the cut, so both ends must drop the link at once. The job counts
  // against the target's quality but is not finished.
  expect([desk, phone].map(({ manager }) => manager.oTransceivers.size)).toEqual([0, 0])
  expect(desk.quality).toEqual(['worse'])
  expect(desk.jobsManagerStore.finishJob).not.toHaveBeenCalled()
})

it('who is blocked has no link any more, and gets none', async () => {
  const [anna, ben] = [startDevice(ANNA), startDevice(BEN)]
  await connect(ben, anna)
  expect(anna.manager.oTransceivers.size).toBe(1)
  runInAction(() => (anna.contactsStore.oBlocks = new Set([BEN])))
  expect(anna.manager.oTransceivers.size).toBe(0)
  const offer = { userId: BEN, deviceId: ben.deviceId, description: { type: 'offer' as const, sdp: '' } }
  anna.manager.handleMessageDescIn(offer)
  expect(anna.manager.oTransceivers.size).toBe(0)
  // The same offer under an id that isn't blocked does get a link, so it was the block that kept
  // the earlier one out.
  anna.manager.handleMessageDescIn({ ...offer, userId: '3'.repeat(16) })
  expect(anna.manager.oTransceivers.size).toBe(1)
})

it('nobody takes up the connections of a device with ever more devices of their own', () => {
  const anna = startDevice(ANNA)
  const offer = (userId: string, deviceId: string = randomUUID()) =>
    anna.manager.handleMessageDescIn({ userId, deviceId, description: { type: 'offer', sdp: '' } })
  for (let i = 0; i < 100; i++) offer(BEN)
  // Each offer names a new device, so 80 of the 100 are turned down. The limit counts by user,
  // which is why the guest still gets the twenty-first link.
  expect(anna.manager.oTransceivers.size).toBe(20)
  offer(GUEST)
  expect(anna.manager.oTransceivers.size).toBe(21)
})

it.each([
  ['blocked', true],
  ['taken off the account', false],
])('an own device that is %s loses its link', async (_how, stays) => {
  const [desk, phone] = [startDevice(ANNA), startDevice(ANNA)]
  const setDevices = (entries: [string, { isBlocked: boolean }][]) =>
    runInAction(() => (desk.devicesStore.oDevices = new Map(entries)))
  await connect(phone, desk) // new on the account, it is not in the list yet
  // Being absent from the list doesn't end a link as long as the device has never been in it. Once
  // listed, it loses the link by being blocked or by disappearing.
  setDevices([[phone.deviceId, { isBlocked: false }]])
  expect(desk.manager.oTransceivers.size).toBe(1)
  setDevices(stays ? [[phone.deviceId, { isBlocked: true }]] : [])
  expect(desk.manager.oTransceivers.size).toBe(0)
})
