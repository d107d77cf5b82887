/*
 * Sends a message with open and blind receivers that quotes another one with blind receivers, then
 * compares what each receiving device has stored and what went over its line. The engine is
 * started once for the file, while each test gets a world of its own on top of it.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { makeFile, type TestDevice, TestWorld } from './test-delivery'

/**
 * Sixteen equal digits, such as 2222222222222222, so no id can be found inside another when the
 * frames are searched.
 */
const [ANNA, BEN, CLARA, DORA, EMIL, FRED] = [1, 2, 3, 4, 5, 6].map(digit => String(digit).repeat(16))
const MAIL = 'blind@example.org'
/** What each of them may know of whom the message, and the one that it quotes, went to. */
const KNOWN: Record<string, { message: string[]; quoted: string[] }> = {
  [BEN]: { message: [`to ${BEN}`, `cc ${CLARA}`], quoted: [`to ${FRED}`] },
  [CLARA]: { message: [`to ${BEN}`, `cc ${CLARA}`], quoted: [`to ${FRED}`] },
  [DORA]: { message: [`to ${BEN}`, `cc ${CLARA}`, `bcc ${DORA}`], quoted: [`to ${FRED}`, `bcc ${DORA}`] },
  [EMIL]: { message: [`to ${BEN}`, `cc ${CLARA}`, `bcc ${EMIL}`], quoted: [`to ${FRED}`] },
}

let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
let world: TestWorld

beforeAll(async () => {
  engine = await TEST_ENGINES[0].start()
})
afterAll(() => engine.end())
beforeEach(() => {
  world = new TestWorld(engine.sqlite)
})
afterEach(() => world.end())

/**
 * A receiver without a contact is shown by the mail address.
 */
const readReceivers = async (device: TestDevice, id: string) =>
  (await device.db.MessageReceiver.read.byMessageId(id)).map(row => `${row.listType} ${row.contactId ?? row.email}`)

it.each([
  { road: 'the device that wrote it', isDelegated: false },
  { road: 'another own device', isDelegated: true },
])('from $road, each receiver learns of no blind copy but the own one', async ({ isDelegated }) => {
  const [phone, desk] = [await world.addDevice(ANNA), await world.addDevice(ANNA)]
  const receivers: TestDevice[] = []
  for (const id of Object.keys(KNOWN)) receivers.push(await world.addDevice(id))
  // Both devices name the desk as transmitter, so what the phone writes takes the way through it.
  if (isDelegated) phone.roles = desk.roles = { transmitter: desk.deviceId }
  for (const device of world.devices) await device.start()

  // The jobs of the first message are dropped while they are held, so receivers meet it only as a
  // quotation.
  phone.session.jobsManagerStore.updateBusy(true)
  const quoted = await phone.write([FRED], [], { bcc: [DORA, MAIL] })
  await phone.forgetJobs(quoted)
  phone.session.jobsManagerStore.updateBusy(false)
  const message = await phone.write([BEN], [await makeFile(9, 1)], {
    cc: [CLARA],
    bcc: [DORA, MAIL, EMIL],
    linkedId: quoted,
  })
  await world.settle()

  for (const device of receivers) {
    const stored = { message: await readReceivers(device, message), quoted: await readReceivers(device, quoted) }
    expect(stored).toEqual(KNOWN[device.userId])
    const frames = world.network.frames.filter(({ from }) => from.owner.deviceId === device.deviceId)
    const heard = frames.map(({ data }) => (typeof data === 'string' ? data : '')).join()
    const hidden = [DORA, EMIL, MAIL].filter(id => id !== device.userId)
    // Guards the next check: a line on which nothing was heard would hide every name too.
    expect(heard).toContain(message)
    expect(hidden.filter(id => heard.includes(id))).toEqual([])
  }
  // Ben, Clara, Dora, the mail address and Emil.
  expect(await readReceivers(isDelegated ? desk : phone, message)).toHaveLength(5) // who delivers has to know them all
})
