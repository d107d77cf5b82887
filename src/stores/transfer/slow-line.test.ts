/*
 * Checks that delivery between test devices holds up on a line of 5000 bytes a second: a photo
 * arrives whole, a large file doesn't keep others waiting, and a deleted text stays away. The
 * callback of setUpWorld fills the variables that the tests share. Each test puts its own carrier
 * into the network through slowDown before it writes anything, then moves time on and looks at
 * what the receivers hold.
 */
import { expect, it } from 'vitest'
import { FILE_SEGMENT_SIZE } from './peer-messages'
import { makeFile, setUpWorld, type TestDevice, type TestWorld } from './test-delivery'

const MINUTE = 60_000

let world: TestWorld
let anna: TestDevice
let ben: TestDevice

setUpWorld(async created => {
  world = created
  anna = await world.addDevice('1000000000000001')
  ben = await world.addDevice('2000000000000002')
  for (const device of [anna, ben]) await device.start()
})

/** Each direction carries so many bytes a second, one frame after the other. Answers what was sent of files. */
function slowDown(bytesPerSecond: number) {
  const sent = { bytes: 0 }
  const freeAt = new Map<object, number>()
  world.network.carry = ({ data, from }, deliver) => {
    const size = typeof data === 'string' ? data.length : data.byteLength
    // A frame starts when the one before it from the same end is through, or now if the line is
    // idle. At 5000 bytes a second, two frames of 10,000 bytes sent together arrive after 2000 and
    // 4000 ms.
    const end = Math.max(Date.now(), freeAt.get(from) ?? 0) + (size * 1000) / bytesPerSecond
    freeAt.set(from, end)
    if (typeof data !== 'string') sent.bytes += size
    setTimeout(deliver, end - Date.now())
  }
  return sent
}

it('a photo gets through a line of 5 KB a second, one segment at a time, and the text behind it too', async () => {
  const sent = slowDown(5000)
  const photo = await makeFile(3 * FILE_SEGMENT_SIZE, 1)
  await anna.write([ben.userId], [photo])
  const textId = await anna.write([ben.userId], [], { html: 'Potassium 7.1' })
  const end = Date.now() + 20 * MINUTE
  await world.until(() => !anna.jobsCount || Date.now() > end)
  expect([ben.holds(photo), !!(await ben.read(textId))]).toEqual([true, true])
  // Equality also rules out that a segment went twice, as any repeated bytes would be counted too.
  expect(sent.bytes).toBe(photo.bytes.length)
  const steps = world.network.frames.flatMap(({ data }) =>
    typeof data === 'string' ? (/FileSegmentStart|Confirm/.exec(data) ?? []) : [],
  )
  expect(steps.join()).toContain('FileSegmentStart,Confirm,FileSegmentStart,Confirm,FileSegmentStart,Confirm')
})

it('while a large file leaves over a slow line, others get their messages', async () => {
  const clara = await world.addDevice('3000000000000003')
  await clara.start()
  slowDown(5000)
  const study = await makeFile(6 * FILE_SEGMENT_SIZE, 1)
  await anna.write([ben.userId], [study])
  await world.pass(MINUTE)
  const textId = await anna.write([clara.userId], [], { html: 'Potassium 7.1' })
  const end = Date.now() + 8 * MINUTE
  // The condition looks at the clock alone, so the full eight minutes pass. The study must still
  // be incomplete then, or the text wouldn't have overtaken anything.
  await world.until(() => Date.now() > end)
  expect([!!(await clara.read(textId)), ben.holds(study)]).toEqual([true, false])
  await world.settle()
  expect(ben.holds(study)).toBe(true)
})

it('a long text that is deleted while it is still leaving does not arrive', async () => {
  slowDown(5000)
  // 14 characters times 3000 are 42,000, which sent as they are take over 8 seconds, so the
  // deletion after 3 seconds falls into the transfer.
  const id = await anna.write([ben.userId], [], { html: 'Potassium 7.1 '.repeat(3000) })
  await world.pass(3000)
  await anna.session.communicationStore.deleteMessage(id, false)
  for (let i = 0; i < 4; i++) await world.pass(MINUTE / 2)
  expect([!!(await ben.read(id)), ben.announced]).toEqual([false, []])
})
