import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { type TestDevice, TestWorld } from './test-delivery'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld
/** Anna writes on her phone; her desk delivers for it while it is online. */
let phone: TestDevice
let desk: TestDevice
let ben: TestDevice
let clara: TestDevice

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  world = new TestWorld(engine.sqlite)
  phone = await world.addDevice(ANNA)
  desk = await world.addDevice(ANNA)
  ben = await world.addDevice(BEN)
  clara = await world.addDevice(CLARA)
  phone.roles = { copies: [desk.deviceId], transmitter: desk.deviceId }
  desk.roles = { copies: [phone.deviceId], transmitter: desk.deviceId }
})
afterEach(() => world.end())

const readStatuses = async (device: TestDevice, id: string) =>
  Object.fromEntries(
    (await device.db.MessageReceiver.read.byMessageId(id)).map(({ contactId, deliverTime, deliverStatus }) => [
      contactId,
      deliverTime ?? deliverStatus,
    ]),
  )

it('who has the message already is left alone by the device that takes over', async () => {
  await phone.start()
  await ben.start()
  const id = await phone.write([BEN, CLARA])
  await world.until(() => ben.announced.length > 0)
  await world.rest()
  const [{ deliverTime }] = await phone.db.MessageReceiver.read.byMessageId(id)
  await world.pass(60_000)
  const toBen = () => world.network.frames.filter(({ from }) => from.owner.deviceId === ben.deviceId).length
  const count = toBen()
  await desk.start()
  await clara.start()
  await world.settle()
  expect(toBen()).toBe(count)
  for (const device of [phone, desk]) {
    expect(await readStatuses(device, id)).toEqual({ [BEN]: deliverTime, [CLARA]: expect.any(Number) })
  }
})
