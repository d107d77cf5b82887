/*
 * Sends packed image series and plain files between simulated devices and checks what the
 * receivers end up with: bytes and recorded size, refused contents, and how long others have to
 * wait. Before the tests, a world of four devices is built, two of them Ben's, and started. A test
 * then writes messages, often swaps the bytes on the sender's disk or slows down unpacking, lets
 * the world run until a condition holds, and looks at Ben's stored files and records.
 */
import { randomUUID } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { DICOM_MIME } from 'src/core/media/file-types'
import { DeliverStatus } from 'src/core/records/message-enums'
import { ZipService } from 'src/storage/zip-service'
import { FILE_SEGMENT_SIZE, PeerMessageType } from './peer-messages'
import { makeFile, setUpWorld, type TestDevice, type TestWorld } from './test-delivery'
import { makeImage, makeSeries } from './test-series'
import { Transceiver } from './transceiver'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']

let world: TestWorld
let anna: TestDevice
let ben: TestDevice
/** Ben's other device. */
let phone: TestDevice
let clara: TestDevice

setUpWorld(async created => {
  world = created
  // The order matters: the line below hands out the devices by position, with Ben's first device
  // before his phone.
  for (const id of [ANNA, BEN, BEN, CLARA]) await world.addDevice(id)
  ;[anna, ben, phone, clara] = world.devices
  // Set before any device starts: Ben's first device transmits, and his phone keeps copies.
  ben.roles = { copies: [phone.deviceId], transmitter: ben.deviceId }
  for (const device of world.devices) await device.start()
})

/** What lies where the message says, and the size that it says. */
async function readSeries(device: TestDevice, messageId: string) {
  // Looks at the message's first file; the messages that are checked with this have one each.
  const [{ dir, hash, size }] = await device.db.File.read.byMessageId(messageId)
  return [device.stored.files.get(`${dir}/${hash}`)?.byteLength, size]
}

it('a series that two people send, each packed differently, is there in both messages, on all devices', async () => {
  const [short, long] = [await makeSeries('CT'), await makeSeries('CT and SR, 02-30 PM')]
  const [first, second] = [await anna.write([BEN], [short]), await clara.write([BEN], [long])]
  await world.settle()
  // Announced with the size of the long packing, while Anna's disk gets the short one before the
  // world goes on. The third message is therefore expected to have the short size in its record as
  // well.
  const third = await anna.write([BEN], [{ ...long, id: randomUUID() }])
  anna.stored.files.set(`day/${short.hash}`, short.bytes.buffer)
  await world.settle()
  for (const device of [ben, phone]) {
    const sizes = [first, second, third].map(id => readSeries(device, id))
    const [ofShort, ofLong] = [short, long].map(({ bytes }) => [bytes.length, bytes.length])
    expect(await Promise.all(sizes)).toEqual([ofShort, ofLong, ofShort])
  }
})

it('an image that comes alone is not taken for the series of the same name that its sender has packed', async () => {
  const image = makeImage('first')
  const series = await makeSeries('CT', [image])
  // Keeps the hash of the series but has the bare image as its bytes, so the hash alone can't tell
  // the two apart.
  const alone = { ...series, id: randomUUID(), bytes: image, type: DICOM_MIME }
  await anna.write([BEN], [series])
  await world.settle()
  // Ben already has Anna's series when these come. The image between two series shows that neither
  // form replaces the other, whichever came last.
  const files = [series, alone, series]
  const ids: string[] = []
  for (const file of files) {
    ids.push(await clara.write([BEN], [{ ...file, id: randomUUID() }]))
    await world.settle()
  }
  const sizes = files.map(({ bytes }) => [bytes.length, bytes.length])
  for (const device of [ben, phone]) expect(await Promise.all(ids.map(id => readSeries(device, id)))).toEqual(sizes)
})

it.each(['shorter', 'longer'])(
  'a series that an earlier version sends is %s than announced, and arrives',
  async kind => {
    const [short, long] = [await makeSeries('CT'), await makeSeries('CT and SR, 02-30 PM')]
    // For "shorter", the message announces the long packing and the short one is sent; for
    // "longer" it is the other way round.
    const [announced, sent] = kind === 'shorter' ? [long, short] : [short, long]
    // The bytes are swapped while Anna counts as busy, so the record has the old size and the disk
    // already has the new bytes when she sends.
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
  // One byte more than the 20 that the message announces.
  anna.stored.files.set(`day/${file.hash}`, new ArrayBuffer(21))
  const id = await anna.write([BEN])
  anna.session.jobsManagerStore.updateBusy(false)
  const end = Date.now() + 60_000
  // Goes on after a minute even if Anna still has jobs, because the failing file may leave one;
  // what counts is that the second message has come through.
  await world.until(() => !anna.jobsCount || Date.now() > end)
  expect([!!(await ben.read(id)), ben.holds(file)]).toEqual([true, false])
})

/** Says of its first file that it would unpack to 800 MB. */
async function makeBomb() {
  const series = await makeSeries('CT')
  const view = new DataView(series.bytes.buffer)
  // A ZIP archive without a comment ends in a record of 22 bytes, and the start of its table of
  // contents stands 6 bytes before the end. In the table's first row, the packed size is at offset
  // 20 and the unpacked size at 24, both little-endian.
  const row = view.getUint32(series.bytes.length - 6, true)
  view.setUint32(row + 20, 20_000_000, true)
  view.setUint32(row + 24, 800_000_000, true)
  return series
}

it.each([
  // Under the name that the document itself has.
  ['a document', () => makeSeries('CT', [Buffer.from('%PDF-1.7')])],
  ['a bomb', makeBomb],
])('what calls itself a series and holds %s is not taken', async (_, make) => {
  phone.kill() // it would tell its own error, perhaps while Ben still checks
  const file = await make()
  await anna.write([BEN], [file])
  const errors = () => vi.mocked(console.error).mock.calls.map(([, reason]) => String(reason))
  // Waits for the receiver's own words in the second argument of `console.error`: if that text
  // changes, this has to change with it.
  await world.until(() => errors().some(text => text.includes(`${file.hash} has arrived with other contents`)))
  expect(ben.holds(file)).toBe(false)
  // The sizes are those that the entries claim, so a bomb that was handed to the unpacker would
  // show up with 800,000,000. The 0 covers the case that nothing was unpacked, where the maximum
  // would be -Infinity.
  const unpacked = vi.mocked(ZipService.getBlobData).mock.calls.map(([entry]) => entry.uncompressedSize)
  expect(Math.max(0, ...unpacked)).toBeLessThan(1000)
})

it('a series that takes minutes to check comes over one link, while others get their answers', async () => {
  const large = new Uint8Array(FILE_SEGMENT_SIZE).map((_, i) => (i * i) % 251)
  const series = await makeSeries('CT', [Uint8Array.from([...makeImage('first'), ...large])])
  // Fetched before it is replaced, or the slow version would call itself.
  const getBlobData = vi.mocked(ZipService.getBlobData).getMockImplementation()!
  vi.mocked(ZipService.getBlobData).mockImplementation(async entry => {
    await new Promise(resolve => setTimeout(resolve, 200_000))
    return getBlobData(entry)
  })
  phone.kill()
  const linksCount = () => vi.mocked(Transceiver.createLink).mock.calls.length
  await anna.write([BEN], [series])
  await world.until(() => vi.mocked(ZipService.getBlobData).mock.calls.length > 0)
  // Counted once Ben is already checking, so Anna's link is in it and a second one of hers would
  // raise the difference above Clara's two ends.
  const before = linksCount()
  const id = await clara.write([BEN])
  await world.until(() => !clara.jobsCount)
  // Clara is done while Anna's series is not yet both stored and confirmed.
  expect([!!(await ben.read(id)), ben.holds(series) && !anna.jobsCount]).toEqual([true, false])
  await world.until(() => !anna.jobsCount)
  // Clara's needs one end on each side.
  expect([ben.holds(series), linksCount() - before]).toEqual([true, 2])
})

it('who sends the same series while it is being checked waits with nothing else', async () => {
  const series = await makeSeries('CT')
  const getBlobData = vi.mocked(ZipService.getBlobData).getMockImplementation()!
  // Slows down the first unpacking alone, which is the check of Anna's copy; later ones run at
  // normal speed.
  vi.mocked(ZipService.getBlobData).mockImplementationOnce(async entry => {
    await new Promise(resolve => setTimeout(resolve, 600_000))
    return getBlobData(entry)
  })
  phone.kill()
  await anna.write([BEN], [series])
  await world.until(() => vi.mocked(ZipService.getBlobData).mock.calls.length > 0)
  const ids = [
    await clara.write([BEN], [{ ...series, id: randomUUID(), thumb: 'by Clara' }]),
    await clara.write([BEN], [], { html: 'Potassium 7.1' }),
  ]
  // One minute, far less than the ten that the check takes: both of Clara's messages have to be
  // readable while it still runs.
  const end = Date.now() + 60_000
  await world.until(() => Date.now() > end)
  expect((await Promise.all(ids.map(ben.read))).map(Boolean)).toEqual([true, true])
  await world.until(() => !clara.jobsCount)
  expect(await readSeries(ben, ids[0])).toEqual([series.bytes.length, series.bytes.length])
})

it.each([20, 21])(
  'a file that has changed to %d bytes on its disk is sent once, and told as not delivered',
  async size => {
    phone.kill()
    const file = await makeFile(20, 1)
    anna.session.jobsManagerStore.updateBusy(true)
    const id = await anna.write([BEN], [file])
    // Changes the content from byte 19 on: with size 20 the last byte becomes 20, with size 21
    // bytes 19 and 20 both become 21. So one case keeps the announced length and the other exceeds
    // it.
    anna.stored.files.set(
      `day/${file.hash}`,
      Uint8Array.from({ length: size }, (_, i) => file.bytes[i] ?? 0).fill(size, 19).buffer,
    )
    anna.session.jobsManagerStore.updateBusy(false)
    await world.until(() => anna.session.jobsManagerStore.messageIndex.list(id).some(({ failed }) => failed))
    // Gives a second attempt the time to happen before the frames are counted.
    await world.rest()
    const [{ deliverStatus }] = await anna.db.MessageReceiver.read.byMessageId(id)
    // Twenty bytes are one segment, so each attempt to send the file shows as one such text frame.
    const sent = world.network.frames.filter(
      ({ data }) => typeof data === 'string' && data.includes(PeerMessageType.FileSegmentStart),
    )
    expect([deliverStatus, sent.length]).toEqual([DeliverStatus.Failed, 1])
  },
)
