/*
 * Sends files of zeros between two signed-in people and measures the speed of delivery and the
 * memory it takes on the receiving side. withPeople builds the app, opens both devices and passes
 * on deliver, which creates a message with a file in the sender's page and waits until it counts
 * as delivered. The speed is set against a bare data channel between the same two browsers, timed
 * before and after each file. Both sides delete the file after each delivery, and every file
 * within a measurement has a size of its own.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'
import type { LinkSpeed } from '../../e2e/link-speed-page.ts'
import { servePageModule } from '../../e2e/page-module.ts'
import type { Measurements } from '../bench.ts'
import { buildApp } from '../build.ts'
import { median } from '../median.ts'
import { findPeakMemory } from '../peak-memory.ts'
import { openDevice, openSession } from '../session-on-disk.ts'
import { startTestApp } from '../test-app.ts'

declare const speed: LinkSpeed

const MB = 1_000_000
const PIECE = 100 * 1024 * 1024
const SEGMENT = 1024 * 1024
const ROUNDS = 15
const LIMIT_MS = 1_800_000

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')

/** The name of a file of zeros. */
function nameZeros(size: number): string {
  // The name is a hash of hashes: the hex digests of the pieces are joined as text and hashed
  // again. All full pieces are equal, so one digest is repeated. For 1,000 MB that makes nine full
  // pieces and a rest of 56,281,600 bytes; 100 MB is less than one piece and has only a rest. A
  // rest of zero adds no digest.
  const whole = sha256(Buffer.alloc(PIECE))
  const rest = size % PIECE
  return sha256(whole.repeat(Math.floor(size / PIECE)) + (rest ? sha256(Buffer.alloc(rest)) : ''))
}

/** Two people, each in a browser storage of their own, and a folder for files to send. */
async function withPeople<T>(measure: (people: People) => Promise<T>): Promise<T> {
  await buildApp()
  const folder = await mkdtemp(join(tmpdir(), 'quorl-bench-'))
  const app = await startTestApp()
  const devices = [await openDevice(join(folder, 'from')), await openDevice(join(folder, 'to'))]
  try {
    const [from, to] = [await openSession(devices[0], app, 'anna'), await openSession(devices[1], app, 'ben')]
    const receiverId = app.server.demoAccounts.find(({ username }) => username.startsWith('ben'))!.id
    // A file input of our own lets setInputFiles hand the page a file from the disk.
    await from.evaluate(() =>
      document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'bench' })),
    )
    /** Milliseconds until the message with a file of this size counts as delivered. */
    const deliver = async (size: number) => {
      // Browsers slow down pages in the background, which would distort the time on either side.
      await Promise.all([from.bringToFront(), to.bringToFront()])
      const path = join(folder, 'file')
      await writeFile(path, '')
      // Lengthening an empty file fills it with zeros, so nothing of that size has to be written
      // here, and the content fits nameZeros.
      await truncate(path, size)
      await from.setInputFiles('#bench', path)
      const hash = nameZeros(size)
      const time = await from.evaluate(
        async ([receiverId, hash, limit]) => {
          const { db, jobsManagerStore } = globalThis.root!.sessionsStore.cActiveSession!
          const [file] = document.querySelector<HTMLInputElement>('#bench')!.files!
          const [id, now, dir] = [crypto.randomUUID(), Date.now(), '2026-01-01']
          // The file and its records are stored before the clock starts, so the time covers the
          // jobs and the transfer but not this copy.
          await db.files.writeFile(dir, hash, file)
          const [fileId, type] = [crypto.randomUUID(), 'Editor' as never]
          const eHtml = `<span data-file="${fileId}"></span>`
          const message = { id, type, createdAt: now, savedAt: now, draft: false, read: true, eHtml }
          const receiver = { listType: 'to' as never, messageId: id, contactId: receiverId }
          const record = { id: fileId, messageId: id, dir, hash, size: file.size, name: 'file', type: '' }
          await db.Message.create(
            [],
            message,
            [receiver],
            [{ ...record, thumb: 0, attachmentType: 'Unknown' as never }],
          )
          const start = performance.now()
          await jobsManagerStore.savePendingJobs(jobsManagerStore.getSendJobs(id, [receiverId]))
          // The device that sends has enough to do: its database is asked once there is no job any more.
          const { messageReceiverIndex: jobs } = jobsManagerStore
          // The order matters: as long as a job is listed in memory, the database is not asked. No
          // job alone is not enough either, the receiver's row must also have its deliverTime.
          while (
            jobs.list(`${id}-${receiverId}`).length ||
            !(await db.MessageReceiver.read.byMessageId(id))[0].deliverTime
          ) {
            if (performance.now() - start > limit) throw new Error('The file does not arrive')
            await new Promise(done => setTimeout(done, 10))
          }
          const time = performance.now() - start
          await db.files.deleteFile(dir, hash)
          return time
        },
        [receiverId, hash, LIMIT_MS] as const,
      )
      // What has come so far must not slow down what comes next.
      await to.evaluate(async hash => {
        const { db } = globalThis.root!.sessionsStore.cActiveSession!
        await db.files.deleteFile((await db.File.read.byHash(hash))!.dir, hash)
      }, hash)
      return time
    }
    await deliver(1) // opens the link
    return await measure({ devices, from, to, deliver })
  } finally {
    // The browsers keep their storage in the folder, so they are closed before it is removed.
    await Promise.all(devices.map(device => device.close()))
    await app.close()
    await rm(folder, { recursive: true })
  }
}
type People = { devices: BrowserContext[]; from: Page; to: Page; deliver(size: number): Promise<number> }

/** Milliseconds for segments that are confirmed one by one over a bare data channel. */
async function openBareChannel(devices: BrowserContext[]) {
  const site = await servePageModule('e2e/link-speed-page.ts')
  const pages = devices.map(async device => {
    const page = await device.newPage()
    await page.goto(site.url)
    await page.waitForFunction(() => 'speed' in globalThis)
    return page
  })
  const [from, to] = await Promise.all(pages)
  // The first call makes the offer, the other side turns it into an answer, and the second call on
  // the first side takes that answer. Only then can the channel open.
  const offer = await from.evaluate(() => speed.joinBare())
  await from.evaluate(answer => speed.joinBare(answer), await to.evaluate(offer => speed.joinBare(offer), offer))
  await from.waitForFunction(() => speed.isBareJoined)
  return {
    async measure(segments: number) {
      await Promise.all([from.bringToFront(), to.bringToFront()])
      return from.evaluate(segments => speed.measure('bare', segments), segments)
    },
    close: () => site.close(),
  }
}

/** A file of 100 MB from one person into the other's storage, against a bare channel before and after it. */
const measureShare = () =>
  withPeople(async ({ devices, deliver }) => {
    const bare = await openBareChannel(devices)
    const shares: number[] = []
    const size = 100 * MB
    // A first round whose result is dropped, so that the channel's start does not count.
    await bare.measure(10)
    let before = await bare.measure(50)
    for (let round = 0; round < ROUNDS; round++) {
      // One more byte each round gives each file another hash, so neither side has a record of it
      // from an earlier round.
      const time = await deliver(size + round)
      const after = await bare.measure(50)
      // The two bare runs cover 100 segments, so their sum divided by 100 is the time for one, and
      // 100 MB are about 95.4 segments. With 400 and 600 ms that is 10 ms each, or 954 ms in all;
      // a delivery in 1,908 ms then gives a share of 0.5. At 1 the app would be as fast as the
      // bare channel.
      shares.push((((before + after) / 100) * (size / SEGMENT)) / time)
      before = after
    }
    bare.close()
    return { value: median(shares), unit: 'share' }
  })

const measurePeak = ({ to, deliver }: People, size: number) => findPeakMemory(to.context(), () => deliver(size))

export default {
  'delivery-share': measureShare,
  /** How much more memory the receiving page needs for a file of 1 GB than for one of 20 MB. */
  'delivery-memory': () =>
    withPeople(async people => {
      // The result is dropped: what the page takes up once, with its first larger file, should not
      // count as a difference between the two sizes below.
      await measurePeak(people, 20 * MB)
      const small = await measurePeak(people, 20 * MB + 1)
      const large = await measurePeak(people, 1000 * MB)
      return { value: large - small, unit: 'MB' }
    }),
} satisfies Measurements
