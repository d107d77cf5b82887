/*
 * Checks that messages read on one device of a user end up as read on the two others. Three
 * devices with one owner start out with the same unread rows. The first test reads everything at
 * once and counts the jobs and status messages this takes; the second kills the reading device
 * partway and starts it again. Both finally compare the unread ids left in the databases.
 */
import { expect, it, vi } from 'vitest'
import { PeerMessageType } from '../transfer/peer-messages'
import { setUpWorld, type TestDevice, type TestWorld } from '../transfer/test-delivery'

const [OWN, ANNA, BEN] = ['1000000000000001', '2000000000000002', '3000000000000003']
const MANY = 300

const ids = Array.from({ length: MANY }, (_, i) => `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`)

let world: TestWorld
let [phone, desk, old]: TestDevice[] = []

/** Unread ones, half of them Anna's. */
const fill = ({ db }: TestDevice) =>
  db.executeTransaction(
    'test',
    ids.map((id, i) => ({
      statement: `INSERT INTO Message (id, type, senderId, createdAt, savedAt, draft, read)
        VALUES (?, 'Editor', ?, ?, ?, 0, 0)`,
      values: [id, i % 2 ? ANNA : BEN, i, i],
    })),
  )

setUpWorld(async newWorld => {
  world = newWorld
  ;[phone, desk, old] = [await world.addDevice(OWN), await world.addDevice(OWN), await world.addDevice(OWN)]
  phone.roles = { copies: [desk.deviceId, old.deviceId] }
  for (const device of [phone, desk, old]) {
    await fill(device)
    await device.start()
  }
})

it('many messages that are read at once are few jobs, and a device with an earlier version hears of each', async () => {
  const told = new Map<string, number>()
  world.network.carry = ({ data, from, to }, deliver) => {
    const message = typeof data === 'string' && JSON.parse(data)
    if (message.type === PeerMessageType.MessageStatus)
      told.set(from.owner.deviceId, (told.get(from.owner.deviceId) ?? 0) + 1)
    const isOld = [from, to].some(({ owner }) => owner.deviceId === old.deviceId)
    // JSON.stringify drops a key whose value is undefined, so alsoRead neither reaches the old
    // device nor leaves it. Binary data passes unchanged.
    deliver(isOld && message ? JSON.stringify({ ...message, alsoRead: undefined }) : data)
  }
  const makeJobs = vi.spyOn(phone.session.jobsManagerStore, 'savePendingJobs')
  await phone.session.communicationStore.readAllMessages()
  // readAllMessages returns without waiting for the other devices to be told, so the jobs may come
  // later.
  await vi.waitUntil(() => makeJobs.mock.calls.length)
  // Flattened through calls and arguments down to the jobs: 300 ids fit into one step of 10,000,
  // which leaves one job for each copy.
  expect(makeJobs.mock.calls.flat(2)).toHaveLength(2)

  const [unread, deleted] = [ids[7], ids[8]]
  await phone.session.communicationStore.updateMessageRead(unread, false)
  await phone.session.communicationStore.deleteMessage(deleted, false)
  await world.settle()
  for (const device of [desk, old]) expect(await device.db.Message.read.allUnreadIds()).toEqual([unread])
  expect(told.get(desk.deviceId)).toBeLessThan(5)
  expect(told.get(old.deviceId)).toBeGreaterThanOrEqual(MANY)
})

it.each([1, 2, 3])(
  'what is marked as read is told to the other devices, also if the app ends after %i steps',
  async steps => {
    // Counted from the steps already taken: with 40 behind it and steps = 2, the phone dies at
    // step 42.
    const end = phone.diskSteps + steps
    phone.onDiskStep = ({ number }) => {
      if (number === end) phone.kill()
    }
    void phone.session.communicationStore.readAllMessages()
    await vi.waitUntil(() => !phone.isRunning)
    phone.onDiskStep = () => undefined
    await phone.start()
    await phone.session.communicationStore.initialize()
    await vi.waitFor(async () => {
      await world.settle()
      // The phone is checked too: even an end after one step must not lose its own marks.
      for (const device of [phone, desk, old]) expect(await device.db.Message.read.allUnreadIds()).toEqual([])
    })
  },
)
