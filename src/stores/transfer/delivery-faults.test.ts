import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { DATA_CHANNEL_SLICE_SIZE, type PeerMessage, PeerMessageType } from './peer-messages'
import { type DiskStep, makeFile, type TestDevice, TestWorld } from './test-delivery'
import type { TestFrame } from './test-link'

// Segments of two slices: every kind of frame is there, and few of the same.
vi.mock('./peer-messages', async original => {
  const FILE_SEGMENT_SIZE = 2 * 16_384
  const countSegments = (size: number) => Math.max(1, Math.ceil(size / FILE_SEGMENT_SIZE))
  return { ...(await original<typeof import('./peer-messages')>()), FILE_SEGMENT_SIZE, countSegments }
})

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld
let anna: TestDevice
let ben: TestDevice
/** Ben's other device. */
let phone: TestDevice

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
  world = new TestWorld(engine.sqlite)
  anna = await world.addDevice(ANNA)
  ben = await world.addDevice(BEN)
  phone = await world.addDevice(BEN)
  ben.roles = { copies: [phone.deviceId] }
})
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  for (const device of [anna, ben, phone]) if (!device.isRunning) await device.start()
})
afterAll(async () => {
  world.end()
  await engine.end()
})

/** What was sent to Ben although he had confirmed it. */
function findRepeated(frames: readonly TestFrame[]): string[] {
  const confirmed = new Set<string>()
  const repeated: string[] = []
  let waiting: string[] = [] // confirmed in their order
  for (const { data, from, to } of frames) {
    const isForPhone = [from, to].some(({ owner }) => owner.deviceId === phone.deviceId)
    if (typeof data !== 'string' || isForPhone) continue
    const message = JSON.parse(data) as PeerMessage
    if (message.type === PeerMessageType.FileSegmentStart) {
      const segment = `${message.payload.fileHash} ${message.payload.segment}`
      if (confirmed.has(segment)) repeated.push(segment)
      waiting.push(segment)
    } else if (message.type === PeerMessageType.MessageRequest) waiting = []
    else if (message.type === PeerMessageType.Confirm && waiting.length) confirmed.add(waiting.shift()!)
  }
  return repeated
}

let seed = 0

type Faults = {
  onFrame?: (frame: TestFrame) => void
  /** Of the receiver, unless the sender is named. */
  onDiskStep?: (step: DiskStep) => string | void
  device?: TestDevice
}

/** One delivery with everything that there can be; answers how many frames and disk steps it took. */
async function deliver({ onFrame, onDiskStep = () => undefined, device = ben }: Faults = {}) {
  const { network } = world
  const file = await makeFile(5 * DATA_CHANNEL_SLICE_SIZE, ++seed, `thumb ${seed}`)
  const linkedFile = await makeFile(3 * DATA_CHANNEL_SLICE_SIZE, ++seed)
  const linkedId = await anna.write([CLARA], [linkedFile])
  await anna.forgetJobs(linkedId)
  network.frames.length = 0
  ben.announced.length = 0
  network.carry = (frame, pass) => {
    onFrame?.(frame)
    pass()
  }
  const early: Promise<boolean>[] = []
  let id = ''
  const isComplete = async () =>
    ben.holds(file) && ben.holds(linkedFile) && !!(await ben.read(id)) && !!(await ben.read(linkedId))
  anna.onDelivered = () => early.push(isComplete())
  id = await anna.write([BEN], [file], { linkedId })
  device.diskSteps = 0
  device.onDiskStep = onDiskStep
  await world.settle()
  device.onDiskStep = () => undefined

  expect([phone.holds(file), phone.holds(linkedFile)]).toEqual([true, true])
  expect((await Promise.all(early)).length).toBeGreaterThan(0)
  expect(await Promise.all(early)).not.toContain(false)
  expect(findRepeated(network.frames)).toEqual([])
  expect(await ben.read(id)).toMatchObject({ senderId: ANNA, read: false, linkedId })
  expect(await ben.read(linkedId)).toMatchObject({ senderId: ANNA, child: true })
  expect(await ben.db.MessageReceiver.read.byMessageId(id)).toHaveLength(1)
  expect(await ben.db.File.read.byMessageId(id)).toMatchObject([{ hash: file.hash, dir: expect.stringMatching(/./) }])
  expect([...ben.stored.files.keys()].filter(name => name.startsWith('segments'))).toEqual([])
  expect((await anna.db.MessageReceiver.read.byMessageId(id))[0]).toMatchObject({ deliverTime: expect.any(Number) })
  expect(ben.announced.length).toBeLessThan(2)
  const counts = { frames: network.frames.length, diskSteps: device.diskSteps }
  for (const device of [anna, ben, phone]) device.stored.files.clear()
  return counts
}

const restart = (device: TestDevice) => {
  device.kill()
  void device.start()
}

/** Of every type but a request, which would begin another delivery; the content claims to be of somebody else. */
function makeForeignMessages(): object[] {
  const [messageId, fileHash] = [crypto.randomUUID(), 'f'.repeat(64)]
  const message = { id: messageId, type: 'Editor', senderId: CLARA, createdAt: 1, eHtml: 'forged' }
  const payload = { child: false, message, receivers: [{ listType: 'to', contactId: BEN }], files: [] }
  const fields: Record<Exclude<`${PeerMessageType}`, 'MessageRequest'>, object> = {
    MessageResponse: { content: true, files: {} },
    MessageContent: { payload },
    MessageContentStart: {},
    MessageContentSlice: { slice: JSON.stringify(payload) },
    MessageContentEnd: {},
    FileSegmentStart: { payload: { fileHash, segment: 0, isLast: true } },
    FileSegmentEnd: {},
    Confirm: {},
    Refusal: { reason: 'NoRoom' },
    MessageStatus: { messageId, readStatus: true, deliverStatuses: {} },
    ContactBooks: { contactBooks: {} },
    ComAccess: { contactId: CLARA },
  }
  const comSessionId = crypto.randomUUID()
  return Object.entries(fields).map(([type, content]) => ({ comSessionId, type, ...content }))
}

const FRAME_FAULTS: Record<string, (frame: TestFrame) => void> = {
  'foreign messages come in': ({ from, to }) => {
    if (from.owner.userId === to.owner.userId) return // an own device may say all of this
    for (const message of makeForeignMessages()) to.owner.onConnectionMessage(JSON.stringify(message))
  },
  'the link is cut': () => world.network.cut(),
  'the sender ends': () => restart(anna),
  'the receiver ends': () => restart(ben),
}

it.each(Object.keys(FRAME_FAULTS))('%s at any frame: the message arrives once and whole', async fault => {
  const { frames } = await deliver()
  expect(frames).toBeGreaterThan(30)
  for (let n = 0; n < frames; n++) {
    await deliver({ onFrame: frame => frame.number === n && FRAME_FAULTS[fault](frame) }).catch(reason => {
      throw new Error(`At frame ${n}: ${reason.message}`)
    })
  }
})

const DISK_FAULTS: Record<string, { device: () => TestDevice; fail: () => string | void }> = {
  'the disk is full': { device: () => ben, fail: () => 'Disk full' },
  'the receiver ends': { device: () => ben, fail: () => restart(ben) },
  'the sender ends': { device: () => anna, fail: () => restart(anna) },
}

it.each(Object.keys(DISK_FAULTS))('%s at any step of storing: the message arrives once and whole', async fault => {
  const { fail } = DISK_FAULTS[fault]
  const device = DISK_FAULTS[fault].device()
  const { diskSteps } = await deliver({ device })
  expect(diskSteps).toBeGreaterThan(1)
  for (let n = 0; n < diskSteps; n++) {
    await deliver({ device, onDiskStep: ({ number }) => (number === n ? fail() : undefined) }).catch(reason => {
      throw new Error(`At step ${n}: ${reason.message}`)
    })
  }
})

it('a message that comes while somebody signs out comes again, and is no failure', async () => {
  const { diskSteps } = await deliver()
  for (let n = 0; n < diskSteps; n++) {
    const signOut = ({ number }: DiskStep) => {
      if (number !== n) return undefined
      ben.session.destroyed = true
      setTimeout(() => restart(ben))
      return 'Database main is closed'
    }
    vi.mocked(console.error).mockClear()
    await deliver({ onDiskStep: signOut })
    expect(console.error).not.toHaveBeenCalledWith(expect.stringContaining('could not be taken'), expect.anything())
  }
})
