import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { sha256 } from 'src/core/bytes/sha256'
import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { ZipService } from 'src/storage/zip-service'
import { makeFile, type TestDevice, type TestFile, TestWorld } from './test-delivery'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld
let anna: TestDevice
let ben: TestDevice
/** Ben's other device. */
let phone: TestDevice
let clara: TestDevice

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  world = new TestWorld(engine.sqlite)
  for (const id of [ANNA, BEN, BEN, CLARA]) await world.addDevice(id)
  ;[anna, ben, phone, clara] = world.devices
  ben.roles = { copies: [phone.deviceId], transmitter: ben.deviceId }
  for (const device of world.devices) await device.start()
})
afterEach(() => world.end())

/** The same images, and so the same name, in a folder that depends on what was dropped with them. */
async function pack(folder: string): Promise<TestFile> {
  const images = ['first', 'second'].map(text => new TextEncoder().encode(text))
  const writer = await ZipService.createWriter()
  for (const i of [0, 1])
    await ZipService.addToWriter(writer, { name: `${folder}/${i}.DCM`, blob: new Blob([images[i]]) })
  const bytes = new Uint8Array(await (await ZipService.closeWriter(writer)).arrayBuffer())
  const hash = await sha256((await Promise.all(images.map(image => sha256(image.buffer)))).join(''))
  return { id: randomUUID(), hash, bytes, type: DICOM_ZIP_MIME }
}

/** What lies where the message says, and the size that it says. */
async function readSeries(device: TestDevice, messageId: string) {
  const [{ dir, hash, size }] = await device.db.File.read.byMessageId(messageId)
  return [device.stored.files.get(`${dir}/${hash}`)?.byteLength, size]
}

it('a series that two people send, each packed differently, is there in both messages, on all devices', async () => {
  const [short, long] = [await pack('CT'), await pack('CT and SR, 02-30 PM')]
  const [first, second] = [await anna.write([BEN], [short]), await clara.write([BEN], [long])]
  await world.settle()
  const third = await anna.write([BEN], [{ ...long, id: randomUUID() }])
  anna.stored.files.set(`day/${short.hash}`, short.bytes.buffer)
  await world.settle()
  for (const device of [ben, phone]) {
    const sizes = [first, second, third].map(id => readSeries(device, id))
    const [ofShort, ofLong] = [short, long].map(({ bytes }) => [bytes.length, bytes.length])
    expect(await Promise.all(sizes)).toEqual([ofShort, ofLong, ofShort])
  }
})

it.each(['shorter', 'longer'])(
  'a series that an earlier version sends is %s than announced, and arrives',
  async kind => {
    const [short, long] = [await pack('CT'), await pack('CT and SR, 02-30 PM')]
    const [announced, sent] = kind === 'shorter' ? [long, short] : [short, long]
    anna.session.jobsManagerStore.updateBusy(true)
    const id = await anna.write([BEN], [announced])
    anna.stored.files.set(`day/${sent.hash}`, sent.bytes.buffer)
    anna.session.jobsManagerStore.updateBusy(false)
    await world.settle()
    for (const device of [ben, phone])
      expect(await readSeries(device, id)).toEqual([sent.bytes.length, sent.bytes.length])
  },
)

it('a file that is longer than announced holds up no other message', async () => {
  const file = await makeFile(20, 1)
  anna.session.jobsManagerStore.updateBusy(true)
  await anna.write([BEN], [file])
  anna.stored.files.set(`day/${file.hash}`, new ArrayBuffer(21))
  const id = await anna.write([BEN])
  anna.session.jobsManagerStore.updateBusy(false)
  const end = Date.now() + 60_000
  await world.until(() => anna.jobsCount < 2 || Date.now() > end)
  expect([!!(await ben.read(id)), ben.holds(file)]).toEqual([true, false])
})
