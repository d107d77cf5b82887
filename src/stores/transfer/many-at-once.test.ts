/*
 * Runs whole devices against each other in a test world and checks that a busy one still serves
 * everybody in bounded time. Each test makes something slow or silent, by wrapping
 * Message.read.single of the receiving device or by dropping frames in world.network.carry. It
 * then waits with world.until and checks the time taken or the messages that arrived. All of them
 * rely on the world and the started device that setUpWorld provides.
 */
import { expect, it } from 'vitest'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { setUpWorld, type TestDevice, type TestWorld } from './test-delivery'
import { PeerMessageType } from './peer-messages'
import { forge } from './test-forgery'

const PEOPLE = 15

let world: TestWorld
let ben: TestDevice

setUpWorld(async created => {
  world = created
  ben = await world.addDevice('2000000000000002')
  await ben.start()
})

it('many who ask a slow device at once are all answered', async () => {
  // Whatever runs side by side on it takes as much longer.
  const processor = new KeyedQueue()
  const { Message } = ben.session.db
  const { single } = Message.read
  Object.assign(Message.read, {
    single: async (id: string) => {
      // One key for all reads makes them queue up: 15 questions with one read each take 1.5
      // seconds together.
      await processor.run('', () => new Promise(resolve => setTimeout(resolve, 100)))
      return single(id)
    },
  })
  const ids: string[] = []
  const people: TestDevice[] = []
  for (let i = 0; i < PEOPLE; i++) {
    const device = await world.addDevice(String(3e15 + i))
    await device.start()
    device.session.jobsManagerStore.updateBusy(true)
    ids.push(await device.write([ben.userId]))
    people.push(device)
  }
  for (const { session } of people) session.jobsManagerStore.updateBusy(false)
  // Bounds the wait, so that a message that never comes shows up in the check below instead of
  // keeping the loop going.
  const end = Date.now() + 60_000
  await world.until(() => people.every(({ jobsCount }) => !jobsCount) || Date.now() > end)
  expect((await Promise.all(ids.map(ben.read))).filter(message => !message)).toEqual([])
})

it('somebody with many devices takes no more turns than others', async () => {
  const { Message } = ben.session.db
  const { single } = Message.read
  const slowIds = new Set<string>()
  Object.assign(Message.read, {
    single: async (id: string) => {
      // Longer than the one second for which a turn can hold the queue, so a question with such a
      // read uses up its whole turn.
      if (slowIds.has(id)) await new Promise(resolve => setTimeout(resolve, 10_000))
      return single(id)
    },
  })
  const anna = await world.addDevice('1000000000000001')
  const clara = await Promise.all(Array.from({ length: 20 }, () => world.addDevice('3000000000000003')))
  for (const device of [anna, ...clara]) await device.start()
  const asking = clara.map(device => {
    const id = crypto.randomUUID()
    slowIds.add(id)
    return forge(world, device, ben).ask(id)
  })
  await Promise.all(asking)
  const start = Date.now()
  await anna.write([ben.userId])
  await world.until(() => !anna.jobsCount)
  // The 20 devices share one user id and so queue behind each other first. Anna waits for about
  // one turn of a second, where 20 turns in a row would take 20 seconds.
  expect(Date.now() - start).toBeLessThan(5000)
})

it.each([
  [PeerMessageType.MessageResponse, 0],
  [PeerMessageType.Confirm, 500],
])('who sends no "%s", but asks again and again, holds up nobody else', async (answer, othersCount) => {
  const anna = await world.addDevice('1000000000000001')
  const clara = await world.addDevice('3000000000000003')
  for (const device of [anna, clara]) await device.start()
  world.network.carry = ({ data, from }, deliver) => {
    // With its quotes the name matches only as a whole JSON string, not as part of a longer one.
    const isAnswer = typeof data === 'string' && data.includes(`"${answer}"`)
    if (from.session !== clara.session || !isAnswer) deliver()
  }
  await ben.write([clara.userId, ...Array.from({ length: othersCount }, (_, i) => String(5e15 + i))])
  const { connection } = clara.session.jobsManagerStore.connectionsManager.getOrCreateTransceiver(
    ben.deviceId,
    ben.userId,
    true,
  )
  const question = { delegation: false, child: false, filesHashes: [] }
  const asking = setInterval(() => {
    const ids = { comSessionId: crypto.randomUUID(), messageId: crypto.randomUUID() }
    // Fresh ids make each question a new exchange about another message.
    connection.sendMessage({ ...question, ...ids, type: PeerMessageType.MessageRequest })
  }, 500)
  await world.until(() => connection.cConnected)
  await world.pass(1000)
  const start = Date.now()
  const id = await ben.write([anna.userId])
  // Looks at the job for Anna alone: those for Clara and the 500 others may still be pending.
  await world.until(() => !ben.session.jobsManagerStore.messageReceiverIndex.list(`${id}-${anna.userId}`).length)
  clearInterval(asking)
  expect(Date.now() - start).toBeLessThan(70_000)
})
