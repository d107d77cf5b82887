/*
 * Checks how a user's own devices share the delivery of messages when one of them delivers for the
 * others, and how they agree afterwards on what has become of each message. The devices live in a
 * simulated world whose network, clock and disks a test can steer. A test brings devices online in
 * a chosen order, writes a message, interferes by kill and start, by changed roles or by holding
 * up frames in world.network.carry, and lets time pass. Then it compares what the receivers have
 * with the statuses that the own devices have stored.
 */
import { randomUUID } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { DeliverStatus } from 'src/core/records/message-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import { FILE_SEGMENT_SIZE, PeerMessageType } from './peer-messages'
import { makeFile, setUpWorld, type TestDevice, type TestWorld } from './test-delivery'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']
const { Start, Stop } = CallHistoryEventType

let world: TestWorld
/** Anna writes on her phone; her desk delivers for it while it is online. */
let phone: TestDevice
let desk: TestDevice
let ben: TestDevice
let clara: TestDevice

setUpWorld(async created => {
  world = created
  phone = await world.addDevice(ANNA)
  desk = await world.addDevice(ANNA)
  ben = await world.addDevice(BEN)
  clara = await world.addDevice(CLARA)
  // The phone gives the desk a copy and leaves delivery to it; the desk names itself as the one
  // that delivers. Nobody is started here, as the order in which devices come online is often what
  // a test is about.
  phone.roles = { copies: [desk.deviceId], transmitter: desk.deviceId }
  desk.roles = { copies: [phone.deviceId], transmitter: desk.deviceId }
})

/**
 * The delivery time wins over the status, so a number means that the message has arrived, and a
 * string such as 'Failed' or 'Delegated' that it has not. A receiver with neither reads undefined,
 * which toEqual treats like a missing one.
 */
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
  // A minute later a newly noted time would differ, so the equal times at the end show that the
  // desk has adopted the phone's entry for Ben.
  await world.pass(60_000)
  // The owner of a channel's end carries the address of the device at the far side. The owner of
  // from, the sending end, therefore names the receiver, and that of to names the sender; the
  // tests below read frames in the same way.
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

it('what its author deletes on another own device no device delivers, until it is tried again where it still is', async () => {
  phone.roles = { copies: [desk.deviceId] }
  await phone.start()
  await desk.start()
  const id = await phone.write([BEN])
  await world.until(() => phone.jobsCount === 1)
  await desk.session.communicationStore.deleteMessage(id, false)
  await world.settle()
  await ben.start()
  await wait(10)
  expect([await ben.read(id), await readStatuses(phone, id)]).toEqual([null, { [BEN]: DeliverStatus.Failed }])
  // Now the desk is to deliver what it has deleted. Ben must get the message all the same, and the
  // desk must not get it back by this.
  phone.roles = { transmitter: desk.deviceId }
  phone.updatePresence()
  await phone.session.jobsManagerStore.ends.deliverAnew(id, [BEN])
  await world.settle()
  expect(await ben.read(id)).toMatchObject({ senderId: ANNA })
  expect(await desk.read(id)).toBeNull()
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: expect.any(Number) })
})

it.each([
  { what: 'the message', remove: (id: string) => desk.session.communicationStore.deleteMessage(id, false) },
  {
    what: 'all that went to a receiver',
    remove: async () => {
      desk.session.communicationStore.setDeleteChatHistoryModal(BEN)
      await desk.session.communicationStore.confirmDeleteChatHistory()
    },
  },
])('who deletes $what after it was handed over ends its delivery where it was written, too', async ({ remove }) => {
  for (const device of [phone, desk]) await device.start()
  const id = await phone.write([BEN, CLARA])
  await world.until(() => phone.jobsCount === 0)
  phone.kill()
  await clara.start()
  await world.until(() => clara.announced.length > 0)
  await world.rest()
  await remove(id)
  await world.rest()
  // The restart leaves the desk with what it has stored, so the phone, which was off meanwhile,
  // learns about Ben and Clara from the desk's disk and not from its memory.
  desk.kill()
  await desk.start()
  await phone.start()
  await ben.start()
  await world.settle()
  await wait(10)
  expect([await ben.read(id), clara.announced.length]).toEqual([null, 1])
  // Only the other device knew who has it.
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: DeliverStatus.Failed, [CLARA]: expect.any(Number) })
})

it('whoever is about to delete an answer hears that somebody still waits for the message before it', async () => {
  desk.roles = {}
  phone.roles = { copies: [desk.deviceId] }
  for (const device of [phone, desk, ben]) await device.start()
  const linkedId = await phone.write([BEN, CLARA])
  await world.until(() => ben.announced.length > 0)
  const answerId = await ben.write([ANNA], [], { linkedId })
  await world.until(() => phone.announced.length > 0)
  await world.rest()
  await world.until(() => phone.jobsCount === 1) // the desk has both
  const { isLinkedAwaited } = desk.session.communicationStore.deletion
  // The answer quotes the first message, which Clara still lacks, hence true. The first message
  // quotes nothing, hence false.
  expect([await isLinkedAwaited(answerId), await isLinkedAwaited(linkedId)]).toEqual([true, false])
  await clara.start()
  await world.settle()
  expect(await isLinkedAwaited(answerId)).toBe(false)
})

it('what has failed on the device that delivers, and is deleted there, its own does not deliver by itself', async () => {
  for (const device of [phone, desk]) await device.start()
  const id = await phone.write([BEN])
  await world.until(() => phone.jobsCount === 0)
  phone.kill()
  desk.session.jobsManagerStore.failAllJobs()
  await world.rest()
  await desk.session.communicationStore.deleteMessage(id, false)
  for (const device of [phone, ben]) await device.start()
  await wait(10)
  expect([await ben.read(id), await readStatuses(phone, id)]).toEqual([null, { [BEN]: DeliverStatus.Failed }])
})

it('what was deleted on the device that delivers its own does not deliver before it hears of that', async () => {
  phone.roles = { copies: [desk.deviceId] }
  for (const device of [phone, desk]) await device.start()
  const id = await phone.write([BEN])
  await world.until(() => phone.jobsCount === 1)
  phone.kill()
  await desk.session.communicationStore.deleteMessage(id, false)
  phone.roles = { transmitter: desk.deviceId }
  // News of statuses takes a second longer than other frames, so the phone acts on its old
  // knowledge first. Ben is online already and would get the message if the phone delivered by
  // itself.
  world.network.carry = ({ data }, pass) => {
    if (typeof data === 'string' && data.includes(PeerMessageType.MessageStatus)) setTimeout(pass, 1000)
    else pass()
  }
  for (const device of [ben, phone]) await device.start()
  await wait(10)
  expect([await ben.read(id), await readStatuses(phone, id)]).toEqual([null, { [BEN]: DeliverStatus.Failed }])
})

/** Plays it once for each frame, at which something happens. */
async function deliverAtEachFrame(act: (id: string) => Promise<unknown>, look: (id: string) => Promise<unknown>) {
  for (const device of [phone, desk, ben]) await device.start()
  const deliver = async (seed: number, stopAt: number) => {
    // Each round has its own seed, as Ben would already hold a file with the same content. The
    // emptied list of frames makes length count this round alone.
    const file = await makeFile(20, seed, 'thumb')
    world.network.frames.length = 0
    let id = ''
    let acting: Promise<unknown> | undefined
    world.network.carry = ({ number }, pass) => {
      // The frame passes without waiting for the act, so the two overlap. An act that fails is
      // ignored, because the round is judged by what the devices hold at the end.
      if (number === stopAt) acting = act(id).catch(() => undefined)
      pass()
    }
    id = await phone.write([BEN], [file])
    await world.settle()
    await acting
    const { length } = world.network.frames
    const { [BEN]: status } = await readStatuses(phone, id)
    const isThere = ben.holds(file) && (await ben.read(id))?.senderId === ANNA
    return { length, outcome: { isThere, status: typeof status, extra: await look(id) } }
  }
  // The first round, with -1, disturbs nothing and only counts the frames. With a length of 20,
  // the loop then replays the delivery with n from 0 to 19 and seeds from 1 to 20. The lower bound
  // keeps the test from passing with hardly any rounds.
  const { length } = await deliver(0, -1)
  expect(length).toBeGreaterThan(15)
  const outcomes = []
  for (let n = 0; n < length; n++) outcomes.push({ n, ...(await deliver(n + 1, n)).outcome })
  return outcomes
}

it('the device that delivers is started anew at any frame: the message arrives', async () => {
  const outcomes = await deliverAtEachFrame(
    async () => (desk.kill(), desk.start()),
    async () => undefined,
  )
  for (const outcome of outcomes) expect(outcome).toMatchObject({ isThere: true, status: 'number' })
})

it('the message is deleted on the device that delivers at any frame: who had nothing of it gets nothing', async () => {
  const hadLeft = new Map<string, boolean>()
  const outcomes = await deliverAtEachFrame(
    async id => {
      if (!(await desk.read(id))) return // nobody can delete it yet
      await desk.session.communicationStore.deleteMessage(id, false)
      // A frame of content whose far side is Ben. The quotes around the type match the whole JSON
      // value and not a longer one that contains it.
      const isContent = ({ data, from }: (typeof world.network.frames)[0]) =>
        from.owner.userId === BEN && typeof data === 'string' && data.includes(`"${PeerMessageType.MessageContent}"`)
      hadLeft.set(id, world.network.frames.some(isContent))
    },
    async id => hadLeft.get(id) !== false || (await ben.read(id)) === null,
  )
  // Either Ben has the message, or the phone shows a status instead of a time; with neither,
  // somebody would wait in vain. The last value is false only where no content had left for Ben
  // and he has the message nevertheless.
  for (const { n, isThere, status, extra } of outcomes)
    expect([n, isThere || status === 'string', extra]).toEqual([n, true, true])
  // Both cases must have come up among the rounds, or one half of the check above would have
  // tested nothing.
  expect(new Set(hadLeft.values())).toEqual(new Set([true, false]))
})

it('a message counts as handed over only once the jobs for its delivery are stored', async () => {
  const takeOver = async (stopAt: number) => {
    phone.roles = { copies: [desk.deviceId] }
    phone.updatePresence()
    const id = await phone.write([BEN])
    await world.until(() => phone.jobsCount === 1) // desk has its copy
    // Counted anew from here: the copy is stored, and what matters is what the desk does on its
    // disk from the handover on.
    desk.diskSteps = 0
    desk.onDiskStep = ({ number }) => {
      if (number !== stopAt) return
      // Killed at a disk step and started again at once. If the phone dropped its job before the
      // desk had stored its own, nobody would deliver and Ben would be left without the message.
      desk.kill()
      void desk.start()
    }
    phone.roles = { ...phone.roles, transmitter: desk.deviceId }
    phone.updatePresence()
    await world.until(() => phone.jobsCount === 0)
    await ben.start()
    await world.settle()
    ben.kill()
    return { steps: desk.diskSteps, message: await ben.read(id) }
  }
  await phone.start()
  await desk.start()
  // The round with -1 kills nothing and yields the number of steps: with 5, the loop kills the
  // desk at steps 0 to 4.
  const { steps } = await takeOver(-1)
  expect(steps).toBeGreaterThan(1)
  for (let n = 0; n < steps; n++) expect((await takeOver(n)).message, `Step ${n}`).toMatchObject({ senderId: ANNA })
})

it.each([
  { part: 'the message that is quoted', held: PeerMessageType.MessageRequest },
  { part: 'its file', held: PeerMessageType.Confirm },
])('who gets it before $part has come to the device that delivers gets that later', async ({ held }) => {
  phone.roles = desk.roles = { transmitter: desk.deviceId }
  for (const device of [phone, desk, ben]) await device.start()
  const file = await makeFile(20, 1)
  const linkedId = await phone.write([CLARA], [file])
  await phone.forgetJobs(linkedId)
  let isQuoting = false
  let isEarly = false
  world.network.carry = ({ data, from, to }, pass) => {
    const message = from.owner.userId === to.owner.userId && typeof data === 'string' && JSON.parse(data)
    isQuoting ||= message.child
    // Once a child message has been seen between the own devices, frames of the type in held wait
    // until Ben has the text. When that has happened with the file missing, isEarly lets all later
    // ones through.
    if (isEarly || !isQuoting || message.type !== held) return pass()
    const timer = setInterval(() => {
      if (!ben.announced.length) return
      // Read at the moment when Ben has been told of the message: true only if he still lacks the
      // file, which is the case that the test needs.
      isEarly = !ben.holds(file)
      clearInterval(timer)
      pass()
    }, 100)
  }
  const id = await phone.write([BEN], [], { linkedId })
  await world.settle()
  expect(isEarly).toBe(true)
  expect(ben.holds(file)).toBe(true)
  expect(await ben.read(linkedId)).toMatchObject({ child: true })
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: expect.any(Number) })
  expect(ben.announced).toHaveLength(1)
})

const MINUTE = 60_000

/**
 * Time passes in steps of half a minute: wait(10) makes 20 of 30,000 ms each, wait(0) makes none
 * and goes straight to the rest.
 */
const wait = async (minutes: number) => {
  for (let i = 0; i < minutes * 2; i++) await world.pass(MINUTE / 2)
  await world.rest()
}
const startBen = async () => {
  await ben.start()
  await wait(1)
}

it.each([
  { what: 'was switched off', minutes: 6, act: () => desk.kill() },
  {
    what: 'delivers for the others no more',
    minutes: 0,
    // The desk is off here as well, but the phone also names no transmitter any more. That counts
    // at once, without the six minutes that pass in the other case.
    act: () => {
      desk.kill()
      phone.roles = { copies: phone.roles.copies }
      phone.updatePresence()
    },
  },
])('what a device has taken over that $what, this one delivers', async ({ minutes, act }) => {
  for (const device of [phone, desk, clara]) await device.start()
  const id = await phone.write([BEN, CLARA])
  await world.until(() => phone.jobsCount === 0 && clara.announced.length > 0)
  await world.rest()
  // After the restart the phone knows of the handover from its database: Ben is still noted as
  // delegated, while the desk's delivery to Clara has been reported.
  phone.kill()
  await phone.start()
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: 'Delegated', [CLARA]: expect.any(Number) })
  act()
  await wait(minutes)
  await startBen()
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: expect.any(Number), [CLARA]: expect.any(Number) })
  // The desk comes back after having taken over the delivery to Ben. One announcement each shows
  // that it hears in time that he has the message.
  await desk.start()
  await world.settle()
  expect([ben.announced.length, clara.announced.length]).toEqual([1, 1])
  expect(await readStatuses(desk, id)).toEqual(await readStatuses(phone, id))
})

it.each([
  {
    what: 'stops a delivery',
    status: 'Failed',
    act: () => phone.session.jobsManagerStore.deleteChannelPendingJobs(BEN),
  },
  { what: 'deletes the message', act: (id: string) => phone.session.communicationStore.deleteMessage(id, false) },
  {
    what: 'deletes the chat',
    act: async () => {
      phone.session.communicationStore.setDeleteChatHistoryModal(BEN)
      await phone.session.communicationStore.confirmDeleteChatHistory()
    },
  },
])('who $what ends it on the device that has taken it over; the copy there stays', async ({ status, act }) => {
  for (const device of [phone, desk, clara]) await device.start()
  const id = await phone.write([BEN, CLARA])
  await world.until(() => phone.jobsCount === 0 && clara.announced.length > 0)
  await world.rest()
  await act(id)
  await world.settle()
  await startBen()
  await wait(10)
  expect(await ben.read(id)).toBeNull()
  // Stopping leaves Ben's row as failed. The two deletions name no status, as his row is gone with
  // them and the missing entry reads undefined.
  expect((await readStatuses(phone, id))[BEN]).toBe(status)
  expect(await readStatuses(desk, id)).toEqual({ [BEN]: 'Failed', [CLARA]: expect.any(Number) })
})

it('whom the sender has given up on is not delivered to by the device that takes over', async () => {
  await phone.start()
  const id = await phone.write([BEN, CLARA])
  phone.session.jobsManagerStore.deleteChannelPendingJobs(CLARA)
  await world.rest()
  for (const device of [desk, ben, clara]) await device.start()
  await world.settle()
  expect([await ben.read(id), await clara.read(id)]).toEqual([expect.anything(), null])
  for (const device of [phone, desk]) {
    expect(await readStatuses(device, id)).toEqual({ [BEN]: expect.any(Number), [CLARA]: 'Failed' })
  }
})

it('while the device that delivers for the others does not answer, this one does it', async () => {
  for (const device of [phone, desk, ben]) await device.start()
  // Frames between Anna's own devices vanish, as pass is called only when the two users differ.
  // The desk is online but never answers, so the phone has to deliver by itself after a time.
  world.network.carry = ({ from, to }, pass) => from.owner.userId === to.owner.userId || pass()
  const id = await phone.write([BEN])
  await wait(5)
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: expect.any(Number) })
})

it('two devices of which each takes the other one for the one that delivers do deliver', async () => {
  // The phone names the desk and now the desk names the phone, so they could hand the message to
  // each other without end. The bound of 40 frames below catches such a ring.
  desk.roles = { ...desk.roles, transmitter: phone.deviceId }
  for (const device of [phone, desk, ben]) await device.start()
  const id = await phone.write([BEN])
  await wait(1)
  expect(await ben.read(id)).not.toBeNull()
  expect(world.network.frames.length).toBeLessThan(40)
})

it.each([
  { where: 'on the device that delivers', devices: () => [desk], quoted: 'Hello' },
  { where: 'on all own devices', devices: () => [phone, desk], quoted: undefined },
])('a message that quotes one that was deleted $where comes to its end', async ({ devices, quoted }) => {
  for (const device of [phone, desk]) await device.start()
  const linkedId = await phone.write([CLARA])
  await phone.write([CLARA], [], { linkedId }) // keeps the place of the deleted one
  await world.until(() => phone.jobsCount === 0)
  // With only the desk's copy deleted, the phone can still supply the quoted text, and Ben reads
  // 'Hello'. With both deleted, the link stays but the text is undefined. Neither may keep the new
  // message from arriving.
  for (const { session } of devices()) await session.communicationStore.deleteMessage(linkedId, false)
  const id = await phone.write([BEN], [], { linkedId })
  await ben.start()
  await wait(15)
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: expect.any(Number) })
  expect([(await ben.read(id))?.linkedId, (await ben.read(linkedId))?.eHtml]).toEqual([linkedId, quoted])
})

it('what was read and then deleted here is read on the other own devices', async () => {
  for (const device of [phone, desk, ben]) await device.start()
  const id = await ben.write([ANNA])
  await world.settle()
  expect(await desk.read(id)).toMatchObject({ read: false })
  // The message is read and then deleted while the desk is off, so the phone has to remember the
  // reading after the message itself is gone.
  desk.kill()
  await phone.session.communicationStore.updateMessageRead(id, true)
  await phone.session.communicationStore.deleteMessage(id, false)
  await desk.start()
  await world.settle()
  expect(await desk.read(id)).toMatchObject({ read: true })
  expect(await phone.read(id)).toBeNull()
})

it('a copy that comes late does not stand in the list of chats as the newest message', async () => {
  for (const device of [phone, ben]) await device.start()
  // Each device misses one of the two: the phone gets the first, the desk the second, ten minutes
  // later. On the desk the older one therefore arrives last and must not displace the newer.
  await ben.write([ANNA], [], { html: 'Give 50 mg' })
  await world.until(() => phone.announced.length > 0)
  phone.kill()
  await world.pass(10 * MINUTE)
  await desk.start()
  await ben.write([ANNA], [], { html: 'Give 5 mg' })
  await world.until(() => desk.announced.length > 0)
  await phone.start()
  await world.settle()
  for (const device of [phone, desk]) {
    // 'Give 50 mg' does not contain 'Give 5 mg', so the check tells the two apart.
    expect(JSON.stringify((await device.db.Chat.read.single(BEN))?.lastEvent)).toContain('Give 5 mg')
    expect(await device.db.Message.read.idsByChat(BEN)).toHaveLength(2)
  }
})

const CALL_ID = randomUUID()
async function noteCall(device: TestDevice, duration = 0) {
  // A duration of 0 leaves the history empty, which makes a missed call. With 5000 it holds a
  // start now and a stop 5000 ms later. Both devices note the call under the same CALL_ID, so they
  // have two accounts of one message to reconcile.
  const events = [Start, Stop].map((type, i) => ({ type, time: Date.now() + i * duration }))
  const history = { [ANNA]: duration ? events : [] }
  const { createCallMessage } = device.session.communicationStore
  await createCallMessage(randomUUID(), BEN, ANNA, history, false, false, CALL_ID)
}
const TALK = { cDuration: 5000, read: true }
it.each([
  ['was taken on the phone while the desk was off', async () => desk.kill(), 5000, TALK, 'InCall'],
  ['was taken on the phone, to which the desk told meanwhile', () => world.settle(), 5000, TALK, 'InCall'],
  ['was missed on the phone, too', async () => desk.kill(), 0, { read: false }, 'MissedCall'],
])('a call that the desk has missed, and that %s, reads so on both', async (_, goOn, duration, expected, event) => {
  for (const device of [phone, desk]) await device.start()
  // The desk notes the call first, as missed; goOn then decides whether the phone hears of that
  // before it notes its own account.
  await noteCall(desk)
  await goOn()
  await noteCall(phone, duration)
  if (!desk.isRunning) await desk.start()
  await world.settle()
  for (const device of [phone, desk]) {
    // The leading zero counts where the record has no cDuration, so a missed call compares equal
    // in either form.
    expect({ cDuration: 0, ...(await device.read(CALL_ID)) }).toMatchObject({ cDuration: 0, ...expected })
    expect((await device.db.Chat.read.single(BEN))?.lastEvent?.type).toBe(event)
  }
})

it('a device of an earlier version, which knows no refusal, gets rid of what was deleted where it is delivered', async () => {
  // Makes the own devices look older to each other: a refusal is lost on the way, and a request
  // loses its senderId, since JSON.stringify leaves out keys that are undefined. Frames to other
  // users pass unchanged.
  world.network.carry = ({ data, from, to }, pass) => {
    const message = from.owner.userId === to.owner.userId && typeof data === 'string' ? JSON.parse(data) : {}
    if (message.type === PeerMessageType.Refusal) return
    pass(message.type === PeerMessageType.MessageRequest ? JSON.stringify({ ...message, senderId: undefined }) : data)
  }
  phone.roles = { copies: [desk.deviceId] }
  for (const device of [phone, desk]) await device.start()
  const id = await phone.write([BEN])
  await world.until(() => phone.jobsCount === 1) // desk has its copy
  await desk.session.communicationStore.deleteMessage(id, false)
  await world.settle()
  phone.roles = { transmitter: desk.deviceId }
  phone.updatePresence()
  await phone.session.jobsManagerStore.ends.deliverAnew(id, [BEN])
  await wait(1)
  expect(phone.jobsCount).toBe(0)
  await startBen()
  expect(await ben.read(id)).toMatchObject({ senderId: ANNA })
})

it.each([
  { what: 'stops a delivery', act: () => phone.session.jobsManagerStore.deleteChannelPendingJobs(CLARA) },
  { what: 'deletes the message', act: (id: string) => phone.session.communicationStore.deleteMessage(id, false) },
  {
    what: 'deletes the message after the line broke',
    // No frame arrives for three minutes, and the deletion falls into that time. The desk can hear
    // of it only once frames pass again.
    act: async (id: string) => {
      world.network.carry = () => undefined
      await wait(3)
      await phone.session.communicationStore.deleteMessage(id, false)
      world.network.carry = (_frame, pass) => pass()
    },
  },
])('who $what while it is being handed over ends it on the other device, too', async ({ act }) => {
  for (const device of [phone, desk]) await device.start()
  const file = await makeFile(2_500_000, 1)
  let acting: Promise<unknown> | undefined
  let id = ''
  world.network.carry = ({ data }, pass) => {
    // The first binary frame is a part of the file: the desk knows of the message, but does not
    // have all of it yet. The act runs once and does not hold up the frame.
    if (typeof data !== 'string' && !acting) acting = Promise.resolve(act(id))
    pass()
  }
  id = await phone.write([BEN, CLARA], [file])
  await world.until(() => acting !== undefined)
  await acting
  await wait(10)
  await clara.start()
  await wait(10)
  expect(await clara.read(id)).toBeNull()
  expect((await readStatuses(desk, id))[CLARA]).toBe('Failed')
})

it('who deletes a message while the device that delivers is still storing it ends it there, too', async () => {
  for (const device of [phone, desk]) await device.start()
  const { records } = desk.session.communicationStore
  const { saveMessage } = records
  const isNews = ({ data }: { data: unknown }) =>
    typeof data === 'string' && data.includes(PeerMessageType.MessageStatus)
  let isHeard = false
  let id = ''
  // Holds up the desk's storing until the deletion has overtaken it. The real saveMessage was
  // taken out above, so the call at the end does store the message.
  vi.spyOn(records, 'saveMessage').mockImplementation(async (...values) => {
    await phone.session.communicationStore.deleteMessage(id, false)
    // The counter moves only once a status frame has been seen. Then 50 more turns of the event
    // loop give the desk time to handle it before the message is stored.
    for (let turns = 0; turns < 50; turns += Number(world.network.frames.some(isNews))) {
      await new Promise(resolve => setImmediate(resolve))
    }
    isHeard = true
    return saveMessage(...values)
  })
  id = await phone.write([CLARA])
  await world.until(() => isHeard)
  await wait(1)
  await clara.start()
  await wait(1)
  expect(await clara.read(id)).toBeNull()
  expect(await readStatuses(desk, id)).toEqual({ [CLARA]: 'Failed' })
})

it('what is stopped while a large file leaves for somebody else is not delivered by the other device', async () => {
  for (const device of [phone, desk, clara]) await device.start()
  const ids = [await phone.write([BEN]), await phone.write([BEN])]
  await world.until(() => phone.jobsCount === 0)
  const freeAt = new Map<object, number>()
  world.network.carry = ({ data, from }, pass) => {
    const size = typeof data === 'string' ? data.length : data.byteLength
    // Each sending end carries 5 bytes per millisecond, one frame after the other: two frames of
    // 1000 bytes sent together arrive after 200 and 400 ms. So the file is still on its way when
    // the message is deleted.
    const end = Math.max(Date.now(), freeAt.get(from) ?? 0) + size / 5
    freeAt.set(from, end)
    setTimeout(pass, end - Date.now())
  }
  const study = await makeFile(6 * FILE_SEGMENT_SIZE, 1)
  await phone.write([CLARA], [study])
  await wait(1)
  await phone.session.communicationStore.deleteMessage(ids[0], false)
  await wait(0.5)
  expect(clara.holds(study)).toBe(false)
  await startBen()
  expect([!!(await ben.read(ids[0])), !!(await ben.read(ids[1]))]).toEqual([false, true])
  await world.settle()
  expect(clara.holds(study)).toBe(true)
})

it('an answer whose reader has left before its file came is not delivered, and brings it when it is tried again', async () => {
  for (const device of [phone, desk, ben]) await device.start()
  const linkedId = await ben.write([ANNA])
  await world.settle()
  // The file stays on its way to the desk until Ben has the text, and has gone.
  const late: (() => void)[] = []
  let isHeldUp = true
  world.network.carry = ({ data, to }, pass) => {
    const isSegment = typeof data === 'string' && data.includes(PeerMessageType.FileSegmentStart)
    // From the phone's first file segment on, everything that it sends is held, and not just the
    // segments, so that the frames keep their order.
    if (isHeldUp && to.owner.deviceId === phone.deviceId && (isSegment || late.length)) late.push(pass)
    else pass()
  }
  const file = await makeFile(20, 1)
  const id = await phone.write([BEN], [file], { linkedId })
  await world.until(() => ben.announced.length > 0)
  await world.rest()
  ben.kill()
  // The way is opened before the queue is emptied. The loop runs without a pause, so no newer
  // frame can get ahead of the held ones.
  isHeldUp = false
  for (const pass of late) pass()
  await wait(1)
  expect(desk.holds(file)).toBe(true)
  // The clock jumps by four days without firing timers; the quarter of an hour after it lets the
  // desk notice that the delivery has run out.
  vi.setSystemTime(Date.now() + 4 * 24 * 60 * MINUTE)
  await wait(15)
  await ben.start()
  await world.settle()
  expect([ben.holds(file), await readStatuses(desk, id)]).toEqual([false, { [BEN]: DeliverStatus.Failed }])
  desk.session.jobsManagerStore.recreateAllFailedJobs()
  await world.settle()
  expect([ben.holds(file), await readStatuses(desk, id)]).toEqual([true, { [BEN]: expect.any(Number) }])
})

it('how far a message is stands on each own device, whoever has brought it there first', async () => {
  const tablet = await world.addDevice(ANNA)
  for (const device of [phone, desk]) device.roles = { copies: [tablet.deviceId], transmitter: desk.deviceId }
  for (const device of [phone, desk, tablet, ben]) await device.start()
  let isAskedByDesk = false
  let isStored = false
  const passWhen = (isDue: () => boolean, pass: () => void) => {
    const timer = setInterval(() => {
      if (!isDue()) return
      clearInterval(timer)
      pass()
    }, 100)
  }
  world.network.carry = ({ data, from, to }, pass) => {
    const { type } = typeof data === 'string' ? JSON.parse(data) : {}
    const [receiver, sender] = [from.owner.deviceId, to.owner.deviceId]
    // The phone's content waits until the tablet has answered the desk, so both bring the message
    // to a tablet that does not have it yet.
    if (receiver === tablet.deviceId && sender === phone.deviceId && type === PeerMessageType.MessageContent)
      return passWhen(() => isAskedByDesk, pass)
    if (sender !== tablet.deviceId) return pass()
    if (receiver === phone.deviceId && type === PeerMessageType.Confirm) isStored = true
    // The tablet's answer reaches the desk only after the tablet has confirmed the phone's copy.
    // What it says is out of date by then, and Ben's status must still get to the tablet.
    if (receiver !== desk.deviceId || type !== PeerMessageType.MessageResponse) return pass()
    isAskedByDesk = true
    passWhen(() => isStored, pass)
  }
  const id = await phone.write([BEN])
  await wait(2)
  expect([isAskedByDesk, isStored]).toEqual([true, true])
  expect(await readStatuses(tablet, id)).toEqual({ [BEN]: expect.any(Number) })
})

it.each([
  { status: DeliverStatus.Unknown, isLate: false, there: DeliverStatus.Unknown },
  { status: DeliverStatus.Failed, isLate: false, there: DeliverStatus.Failed },
  { status: DeliverStatus.Failed, isLate: true, there: undefined },
])('what has become of a mail ($status) no own device tells otherwise', async ({ status, isLate, there }) => {
  for (const device of [phone, ben]) await device.start()
  phone.roles = { ...phone.roles, transmitter: undefined }
  const id = await phone.write([CLARA, 'dora@example.org'])
  const note = () => phone.db.MessageReceiver.update.emails(id, { deliverStatus: status })
  // Noted before the desk comes, the status goes there with the message. Noted later, straight in
  // the database, it stays unknown to the desk, which then has none while the phone has 'Failed'.
  if (!isLate) await note()
  await desk.start()
  phone.roles = { ...phone.roles, transmitter: desk.deviceId }
  phone.updatePresence()
  await wait(1)
  if (isLate) await note()
  await clara.start()
  await wait(1)
  const readMail = async ({ db }: TestDevice) =>
    (await db.MessageReceiver.read.byMessageId(id)).find(({ email }) => email)?.deliverStatus
  // Only a part is compared, because the mail has a row of its own and thus an entry here.
  expect(await readStatuses(phone, id)).toMatchObject({ [CLARA]: expect.any(Number) })
  expect([await readMail(phone), await readMail(desk)]).toEqual([status, there])
})

it('who deletes a message before its mail has left tells that the device from which it leaves', async () => {
  for (const device of [phone, desk]) await device.start()
  const id = await phone.write(['dora@example.org'])
  await world.settle()
  await desk.session.communicationStore.deleteMessage(id, false)
  await world.settle()
  // An array in toMatchObject has to match in length, so exactly one row must be left on the
  // phone.
  expect(await phone.db.MessageReceiver.read.byMessageId(id)).toMatchObject([{ deliverStatus: DeliverStatus.Unknown }])
})

it('that nobody delivers any more, only the device that delivers takes back', async () => {
  const tablet = await world.addDevice(ANNA)
  for (const device of [phone, desk, tablet]) device.roles = { copies: [tablet.deviceId], transmitter: desk.deviceId }
  for (const device of [phone, desk, tablet]) await device.start()
  const id = await phone.write([BEN])
  await wait(2)
  // Plays a status to the tablet as if it came from the given device: false says that nobody
  // delivers any more, null takes that back. The calls below build on each other: the phone's null
  // changes nothing, as the tablet's transmitter is the desk, whose null clears the status.
  const hear = async (status: false | null, from: TestDevice) => {
    const { updateReceivedMessageStatuses } = tablet.session.communicationStore
    await updateReceivedMessageStatuses(id, undefined, { [BEN]: status }, from.deviceId)
    return (await readStatuses(tablet, id))[BEN]
  }
  expect(await hear(false, desk)).toBe(DeliverStatus.Failed)
  expect(await hear(null, phone)).toBe(DeliverStatus.Failed)
  expect(await hear(null, desk)).toBeUndefined()
})

it('what had run out when the app ended leaves by itself from no own device, and by way of each when it is tried again', async () => {
  await phone.start()
  const id = await phone.write([BEN])
  await world.until(() => phone.jobsCount > 0)
  // The delivery fails before another device is online, so the desk can learn of it only from the
  // phone after its restart.
  phone.session.jobsManagerStore.failAllJobs()
  await world.rest()
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: DeliverStatus.Failed })
  phone.kill()
  for (const device of [desk, ben, phone]) await device.start()
  await wait(10)
  expect(await ben.read(id)).toBeNull()
  for (const device of [phone, desk]) expect(await readStatuses(device, id)).toEqual({ [BEN]: DeliverStatus.Failed })
  phone.session.jobsManagerStore.recreateAllFailedJobs()
  await world.settle()
  for (const device of [phone, desk]) expect(await readStatuses(device, id)).toEqual({ [BEN]: expect.any(Number) })
})

it('what has failed on the device that delivers is tried again on either device', async () => {
  for (const device of [phone, desk]) await device.start()
  const ids = [await phone.write([BEN]), await phone.write([BEN])]
  await world.until(() => phone.jobsCount === 0)
  desk.session.jobsManagerStore.failAllJobs()
  await wait(1)
  await ben.start()
  for (const id of ids) expect(await readStatuses(phone, id)).toEqual({ [BEN]: DeliverStatus.Failed })
  // The first message is tried again on the desk through its own job, found by message and
  // receiver, the second from the phone, which had handed it over.
  const [job] = desk.session.jobsManagerStore.messageReceiverIndex.list(`${ids[0]}-${BEN}`)
  await desk.session.jobsManagerStore.executeWithChunks([{ method: 'recreateFailedJob', job }])
  await phone.session.jobsManagerStore.ends.deliverAnew(ids[1], [BEN])
  await wait(1)
  for (const device of [phone, desk])
    for (const id of ids) expect(await readStatuses(device, id)).toEqual({ [BEN]: expect.any(Number) })
  // Covers the second message, too: trying it again from the phone must also clear the failed job
  // on the desk.
  expect(desk.session.jobsManagerStore.cFailedJobsCount.total).toBe(0)
})

it.each([
  { where: 'on the device that delivers', isDeliverer: true },
  { where: 'on a third one', isDeliverer: false },
])('what is tried again $where, and arrives, reads so where it was written, too', async ({ isDeliverer }) => {
  const tablet = await world.addDevice(ANNA)
  // The phone keeps no copies.
  desk.roles = { copies: [tablet.deviceId], transmitter: desk.deviceId }
  // Desk and tablet list each other for copies, and neither lists the phone. The phone has to hear
  // of the outcome because the message was written there.
  tablet.roles = { copies: [desk.deviceId], transmitter: desk.deviceId }
  await phone.start()
  const id = await phone.write([BEN])
  await world.rest()
  const { executeWithChunks, messageReceiverIndex } = phone.session.jobsManagerStore
  const [job] = messageReceiverIndex.list(`${id}-${BEN}`)
  await executeWithChunks([{ method: 'failJob', job }])
  for (const device of [desk, tablet]) await device.start()
  await world.settle()
  const devices = [phone, desk, tablet]
  for (const device of devices) expect(await readStatuses(device, id)).toEqual({ [BEN]: DeliverStatus.Failed })
  const place = isDeliverer ? desk : tablet
  await place.session.jobsManagerStore.ends.deliverAnew(id, [BEN])
  // Killed right after the call returns, so the wish to deliver again must be stored by then and
  // survive the restart.
  place.kill()
  for (const device of [place, ben]) await device.start()
  await world.settle()
  for (const device of devices) expect(await readStatuses(device, id)).toEqual({ [BEN]: expect.any(Number) })
  expect(phone.session.jobsManagerStore.cFailedJobsCount.total).toBe(0)
})

it('a delivery that was stopped on the device that makes it is no longer waited for, however early that is heard', async () => {
  await phone.start()
  await desk.start()
  const id = await phone.write([BEN])
  await wait(1)
  phone.kill()
  const { executeWithChunks, messageReceiverIndex } = desk.session.jobsManagerStore
  await executeWithChunks(messageReceiverIndex.list(`${id}-${BEN}`).map(job => ({ method: 'deleteJob', job })))
  const { db } = phone.db.jobs
  const query = db.query.bind(db)
  const isNews = ({ data }: { data: unknown }) =>
    typeof data === 'string' && data.includes(PeerMessageType.MessageStatus)
  // The jobs of the last run are read slowly: the news are there before.
  vi.spyOn(db, 'query').mockImplementationOnce(async (...values) => {
    // The first query alone is slowed: it waits until a status frame has been seen and 50 more
    // turns have passed. So the phone hears that the delivery was stopped before it knows its own
    // jobs.
    for (let turns = 0; turns < 50; turns += Number(world.network.frames.some(isNews))) {
      await new Promise(resolve => setImmediate(resolve))
    }
    return query(...values)
  })
  await phone.start()
  await world.settle()
  expect(await readStatuses(phone, id)).toEqual({ [BEN]: DeliverStatus.Failed })
  // A job left here would mean that the phone loaded it after the news and waits for a delivery
  // that nobody makes.
  expect(phone.session.jobsManagerStore.registry.pendingJobs).toEqual([])
})
