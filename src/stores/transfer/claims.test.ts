import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { PeerMessageType } from './peer-messages'
import { makeFile, type TestDevice, TestWorld } from './test-delivery'
import { forge, makePayload } from './test-forgery'

const [ANNA, BEN, CLARA, DORA] = ['1000000000000001', '2000000000000002', '3000000000000003', '4000000000000004']

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld
let anna: TestDevice
let ben: TestDevice
/** Ben's other device. */
let phone: TestDevice
let clara: TestDevice
let dora: TestDevice

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  world = new TestWorld(engine.sqlite)
  const add = (userId: string) => world.addDevice(userId)
  ;[anna, ben, phone, clara, dora] = [
    await add(ANNA),
    await add(BEN),
    await add(BEN),
    await add(CLARA),
    await add(DORA),
  ]
  ben.roles = { copies: [phone.deviceId], transmitter: ben.deviceId }
  phone.roles = { copies: [ben.deviceId], transmitter: ben.deviceId }
  for (const device of [anna, ben, phone, clara, dora]) await device.start()
})
afterEach(() => world.end())

/** What a device has of one person. */
async function readFrom(device: TestDevice, senderId: string) {
  const ids = (await device.db.Message.read.idsByChat(senderId)).filter(({ out }) => !out)
  return Promise.all(ids.map(async ({ id }) => (await device.read(id))!))
}
const textsFrom = async (device: TestDevice, senderId: string) =>
  (await readFrom(device, senderId)).map(({ eHtml }) => eHtml)

/** Anna's message waits at hers while others speak. */
async function hold(write: () => Promise<string>) {
  anna.session.jobsManagerStore.updateBusy(true)
  const id = await write()
  return { id, release: () => anna.session.jobsManagerStore.updateBusy(false) }
}

async function bring(from: TestDevice, ...payloads: ReturnType<typeof makePayload>[]) {
  const { ask, say } = forge(world, from, ben)
  for (const payload of payloads) {
    await ask(
      payload.message.id,
      payload.files.map(({ hash }) => hash),
      payload.child,
    )
    await say(PeerMessageType.MessageContent, { payload })
  }
}

it("a message under the id of somebody else's takes nobody's place, on no device", async () => {
  const { id, release } = await hold(() => anna.write([BEN], [], { html: 'from Anna' }))
  await bring(clara, makePayload({ id, senderId: CLARA, eHtml: 'from Clara' }))
  release()
  await world.settle()
  for (const device of [ben, phone]) {
    expect([await textsFrom(device, ANNA), await textsFrom(device, CLARA)]).toEqual([['from Anna'], ['from Clara']])
  }

  const [received] = await readFrom(ben, ANNA)
  await ben.session.communicationStore.updateMessageRead(received.id, true)
  const answerId = await ben.write([ANNA], [], { linkedId: received.id })
  await world.settle()
  expect([(await readFrom(phone, ANNA))[0].read, (await readFrom(phone, CLARA))[0].read]).toEqual([true, false])
  expect((await anna.read(answerId))?.linkedId).toBe(id)
  expect(await anna.read(id)).toMatchObject({ eHtml: 'from Anna', child: false })
})

it("who deletes a message still gets somebody else's with the same id, and not the deleted one", async () => {
  const { id, release } = await hold(() => anna.write([BEN], [], { html: 'from Anna' }))
  const forged = makePayload({ id, senderId: CLARA })
  await bring(clara, forged)
  await ben.session.communicationStore.deleteMessage((await readFrom(ben, CLARA))[0].id, false)
  release()
  await world.settle()
  await bring(clara, forged)
  expect([await textsFrom(ben, ANNA), await textsFrom(ben, CLARA)]).toEqual([['from Anna'], []])
})

it('what one person quotes is not shown as the quotation of another', async () => {
  const id = randomUUID()
  const quote = (senderId: string, eHtml: string) => [
    makePayload({ senderId, linkedId: id }),
    makePayload({ id, senderId: ANNA, eHtml }, [], true),
  ]
  await bring(clara, ...quote(CLARA, 'forged'))
  await bring(dora, ...quote(DORA, 'genuine'))
  const quotedBy = async (senderId: string) => ben.read((await readFrom(ben, senderId))[0].linkedId!)
  expect([(await quotedBy(CLARA))?.eHtml, (await quotedBy(DORA))?.eHtml]).toEqual(['forged', 'genuine'])
})

it('files with the ids of other files arrive with their message', async () => {
  const file = await makeFile(5, 1)
  const html = `<span data-file="${file.id}"></span>`
  const { release } = await hold(() => anna.write([BEN], [file], { html }))
  await bring(clara, makePayload({ senderId: CLARA, eHtml: html }, [{ ...(await makeFile(5, 2)), id: file.id }]))
  release()
  await world.settle()
  for (const device of [ben, phone]) {
    const [message] = await readFrom(device, ANNA)
    const [record] = await device.db.File.read.byMessageId(message.id)
    expect([record.hash, message.eHtml]).toEqual([file.hash, `<span data-file="${record.id}"></span>`])
  }
  expect(phone.holds(file)).toBe(true)
})
