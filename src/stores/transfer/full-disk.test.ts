/*
 * Plays whole deliveries between the devices of three people and checks that trouble at one
 * receiver delays nobody else. A test starts the devices, puts a fault into `onDiskStep` or
 * `network.carry`, and waits until the sender's pending channel shows the expected hindrance. Then
 * it usually takes the fault away, lets the world settle and looks at what has come. The world and
 * its devices are shared variables, filled in the `setUpWorld` callback.
 */
import { expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { Hindrance } from '../jobs/channel-rules'
import { makeFile, setUpWorld, type TestDevice, type TestWorld } from './test-delivery'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']

let world: TestWorld
let anna: TestDevice
let ben: TestDevice
let clara: TestDevice

setUpWorld(async created => {
  world = created
  anna = await world.addDevice(ANNA)
  ben = await world.addDevice(BEN)
  clara = await world.addDevice(CLARA)
})

it('one receiver without room holds up nobody else, both people know, and the file comes once there is room', async () => {
  for (const device of [anna, ben, clara]) await device.start()
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  // Matches every step whose name begins with "write", so the thumbnail fails as well as the
  // segments.
  ben.onDiskStep = ({ name }) => (name.startsWith('write') ? 'ENOSPC: no space left on device, write' : undefined)
  const file = await makeFile(20, 1, 'thumb')
  const start = Date.now()
  const large = await anna.write([BEN], [file])
  const others = [await anna.write([BEN]), await anna.write([CLARA])]
  const channels = anna.session.jobsManagerStore.pendingChannels
  // One left for Ben means that the plain message written after the large one has already got past
  // it.
  await world.until(() => clara.announced.length > 0 && channels.get(BEN)?.count === 1)
  expect(Date.now() - start).toBeLessThan(1000)
  expect(await Promise.all([ben.read(others[0]), clara.read(others[1])])).not.toContain(null)
  expect(channels.get(BEN)?.cHindrance).toBe(Hindrance.NoRoom)

  // Counted over the whole network, Clara's included, so only the difference from `before` tells
  // of repeated attempts.
  const requests = () =>
    world.network.frames.filter(({ data }) => typeof data === 'string' && data.includes('MessageRequest')).length
  const before = requests()
  await world.until(() => requests() > before + 2)
  // One notice in all, although the delivery has been requested several times by now.
  expect(tell.mock.calls).toEqual([
    [{ message: 'flash.errors.message_waits_for_room', options: { name: 'Contact 1' } }],
  ])
  // With three more requests, 3 < t / 30,000 + 1 holds only if more than 60,000 ms have passed, so
  // quick repetition fails here.
  expect(requests() - before).toBeLessThan((Date.now() - start) / 30_000 + 1)
  const parts = world.network.frames.filter(({ data }) => typeof data === 'string' && data.includes('SegmentStart'))
  // Repeated requests must not bring the bytes again: after a full disk `IncomingFiles.demandRoom`
  // makes a trial write first, which fails here too.
  expect(parts).toHaveLength(1)

  ben.onDiskStep = () => undefined
  await world.settle()
  expect(ben.holds(file)).toBe(true)
  expect((await anna.db.MessageReceiver.read.byMessageId(large))[0]).toMatchObject({ deliverTime: expect.any(Number) })
})

// The fault, the hindrance that the sender sees, and how many notices the user gets: a locked
// database is reported to the sender, but not shown.
it.each([
  ['No space available for this operation', Hindrance.NoRoom, 1],
  ['The database is locked', Hindrance.NotStored, 0],
])('“%s” is answered, holds up nobody else, and the file comes later', async (fault, hindrance, told) => {
  for (const device of [anna, ben, clara]) await device.start()
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  ben.onDiskStep = ({ name }) => (name === 'writeSegment' ? fault : undefined)
  const file = await makeFile(20, 1)
  const start = Date.now()
  await anna.write([BEN], [file])
  await anna.write([CLARA])
  const channels = anna.session.jobsManagerStore.pendingChannels
  await world.until(() => clara.announced.length > 0 && channels.get(BEN)?.cHindrance === hindrance)
  expect([Date.now() - start < 1000, tell.mock.calls.length]).toEqual([true, told])
  ben.onDiskStep = () => undefined
  await world.settle()
  expect(ben.holds(file)).toBe(true)
})

it('what only a later version knows is answered, rests, and comes once the device can read it', async () => {
  for (const device of [anna, ben, clara]) await device.start()
  let isOld = true
  // Only text frames are altered, and only while `isOld` is set; binary ones pass as they are.
  world.network.carry = (frame, pass) => {
    const { data } = frame
    pass(isOld && typeof data === 'string' ? data.replace('"type":"Editor"', '"type":"Ballot"') : data)
  }
  const id = await anna.write([BEN])
  const channels = anna.session.jobsManagerStore.pendingChannels
  await world.until(() => channels.get(BEN)?.cHindrance === Hindrance.TooNew)
  const requests = world.network.frames.filter(
    ({ data }) => typeof data === 'string' && data.includes('MessageRequest'),
  )
  // One request and no more: the message rests instead of being tried again, and nothing of it is
  // stored at Ben's.
  expect([requests.length, await ben.read(id)]).toEqual([1, null])
  isOld = false
  await world.settle()
  expect(await ben.read(id)).toMatchObject({ id })
})

it('a device without room to deliver for another one leaves it to that one', async () => {
  const desk = await world.addDevice(ANNA)
  // Both devices of Anna name the desk as transmitter, so delivering to Ben falls to it first.
  anna.roles = desk.roles = { transmitter: desk.deviceId }
  for (const device of [anna, desk, ben]) await device.start()
  vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  // The desk can't store a segment, so it never holds the file that it would have to pass on.
  desk.onDiskStep = ({ name }) => (name === 'writeSegment' ? 'ENOSPC' : undefined)
  const file = await makeFile(20, 1)
  await anna.write([BEN], [file])
  await world.until(() => ben.holds(file))
  expect(desk.holds(file)).toBe(false)
})

it('what has waited in vain for room comes when somebody tries it again, not behind another message', async () => {
  for (const device of [anna, ben]) await device.start()
  vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  ben.onDiskStep = ({ name }) => (name === 'writeSegment' ? 'ENOSPC' : undefined)
  const file = await makeFile(20, 1)
  await anna.write([BEN], [file])
  // Taken off the store, these functions are called without it as `this` and have to work that
  // way.
  const { failAllJobs, pendingChannels, recreateAllFailedJobs } = anna.session.jobsManagerStore
  await world.until(() => pendingChannels.get(BEN)?.cHindrance === Hindrance.NoRoom)
  failAllJobs()
  // There is room again before the next message is written, so only the failed state can still
  // hold the file back.
  ben.onDiskStep = () => undefined
  const nextId = await anna.write([BEN])
  await world.settle()
  // The new message arrives alone; it doesn't revive the failed job.
  expect([await ben.read(nextId), ben.holds(file)]).toEqual([expect.anything(), false])
  recreateAllFailedJobs()
  await world.settle()
  expect(ben.holds(file)).toBe(true)
})

it('that a message was delivered is known later where the sender’s disk refuses to note it', async () => {
  for (const device of [anna, ben]) await device.start()
  const { update } = anna.session.db.MessageReceiver
  // Only the first call is rejected; later ones reach the real method, so a second attempt can
  // note the time.
  vi.spyOn(update, 'deliverTime').mockRejectedValueOnce(new Error('The disk is full'))
  const id = await anna.write([BEN])
  await world.settle()
  expect((await anna.db.MessageReceiver.read.byMessageId(id))[0]).toMatchObject({ deliverTime: expect.any(Number) })
  // Noting it later must not announce the message to Ben a second time.
  expect(ben.announced).toHaveLength(1)
})
