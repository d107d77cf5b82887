import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { CHATS, openAccount } from '../five-years.ts'
import { median } from '../median.ts'

declare global {
  /** What the page has asked of the shell since it was opened, by channel. */
  var shellCalls: Record<string, number>
  /** Milliseconds that the work takes, and the longest time in which the page can do nothing else. */
  var measureHold: (work: () => Promise<unknown>) => Promise<{ time: number; longest: number }>
  /** Times since the page was opened: when the session stood, and when its messages could leave. */
  var startTimes: { session?: number; deliveries?: number }
}

const RUNS = 11
const LIMIT_MS = 300_000

/** Runs in the page, before the app. */
const WATCH = `{
  globalThis.shellCalls = {}
  const { send } = WebSocket.prototype
  WebSocket.prototype.send = function (data) {
    const name = data instanceof Uint8Array && /"channel":"(\\w+)"/.exec(new TextDecoder().decode(data.subarray(4, 100)))?.[1]
    if (name) shellCalls[name] = (shellCalls[name] ?? 0) + 1
    return send.call(this, data)
  }
  globalThis.measureHold = async work => {
    const { port1, port2 } = new MessageChannel()
    let [longest, last, isOver] = [0, performance.now(), false]
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      if (!isOver) setTimeout(() => port2.postMessage(null))
    }
    port2.postMessage(null)
    const start = performance.now()
    await work()
    const time = performance.now() - start
    isOver = true
    return { time, longest }
  }
  globalThis.startTimes = {}
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    const session = globalThis.root?.sessionsStore?.cActiveSession
    if (session?.userSettingsStore?.oInitialized) startTimes.session ??= performance.now()
    if (session?.communicationStore?.oIsInitialized) startTimes.deliveries ??= performance.now()
    else setTimeout(() => port2.postMessage(null), 2)
  }
  port2.postMessage(null)
}`

/** Milliseconds that the interface's thread works until it has nothing left to do. */
async function measureWork(page: Page, work: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const read = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const before = await read()
  await work()
  const time = (await read()) - before
  await devtools.detach()
  return time
}

/** The app opens with the account; nothing of it has been touched yet. */
async function withAccount<T>(measure: (page: Page) => Promise<T>): Promise<T> {
  const account = await openAccount()
  const shell = await account.start()
  try {
    const { page } = shell
    page.setDefaultTimeout(LIMIT_MS)
    await page.addInitScript(WATCH)
    await page.reload()
    await page.waitForFunction(
      count => {
        const session = globalThis.root?.sessionsStore?.cActiveSession
        return startTimes.deliveries && session?.contactBooksManagerStore.oChats.size === count
      },
      CHATS,
      { polling: 500 },
    )
    return await measure(page)
  } finally {
    await shell.close()
    await account.close()
  }
}

const PAUSE_MS = 400

/** Of one message after the other that the user reads. */
async function markAsRead(page: Page): Promise<number> {
  const times: number[] = []
  // Found before: looking for them is no part of the work.
  const ids = await page.evaluate(async count => {
    const statement = `SELECT id FROM Message WHERE read = 0 AND type = 'Editor' LIMIT ${count * 100}`
    const { values } = await root!.sessionsStore.cActiveSession!.db.executeQuery('bench', { statement })
    return values.flatMap(({ id }, i) => (i % 100 ? [] : (id as string)))
  }, RUNS)
  const measure = (isMarked: boolean, id: string) =>
    measureWork(page, async () => {
      await page.evaluate(
        async ([isMarked, id]) => {
          const { communicationStore } = root!.sessionsStore.cActiveSession!
          if (isMarked) await communicationStore.updateMessageRead(id, true)
        },
        [isMarked, id] as const,
      )
      await page.waitForTimeout(PAUSE_MS)
    })
  for (const id of ids) {
    const idle = await measure(false, id) // asking the page for something takes half a millisecond by itself
    times.push((await measure(true, id)) - idle)
  }
  return median(times)
}

/** Until nothing is shown as unread, with three more devices that get copies. */
const readAll = (page: Page) =>
  page.evaluate(async () => {
    const session = root!.sessionsStore.cActiveSession!
    const { communicationStore, contactBooksManagerStore, db, devicesStore, chatStore, jobsManagerStore } = session
    const { cCurrentDevice, oDevices } = devicesStore!
    const others = ['phone', 'tablet', 'desk'].map(deviceId => ({ ...cCurrentDevice!, deviceId, isSyncEnabled: true }))
    devicesStore!.oDevices = new Map([...oDevices, ...others.map(device => [device.deviceId, device] as const)])
    const { time, longest } = await measureHold(async () => {
      await communicationStore.readAllMessages()
      while ([...contactBooksManagerStore.oChats.values()].some(({ statuses }) => statuses?.unreadCount))
        await new Promise(done => setTimeout(done, 5))
    })
    if (chatStore.oUnreadMessages.length) throw new Error('Some are still unread')
    while ((await db.ReadNews.read.next(1)).ids.length) await new Promise(done => setTimeout(done, 100))
    return { time, longest, jobs: jobsManagerStore.registry.pendingJobs.length }
  })

const EXPIRED = 3000

/** Nobody has taken so many messages in time. */
async function expireDeliveries(page: Page) {
  const time = await page.evaluate(async count => {
    const { db, jobsManagerStore: jobs } = root!.sessionsStore.cActiveSession!
    const { values } = await db.executeQuery('bench', {
      statement: `SELECT m.id, r.contactId FROM Message m JOIN MessageReceiver r ON r.messageId = m.id
        WHERE m.senderId IS NULL GROUP BY r.contactId LIMIT ${count}`,
    })
    const deliveries = values.flatMap(({ id, contactId }) => jobs.getSendJobs(id, [contactId]))
    if (deliveries.length !== count) throw new Error(`Only ${deliveries.length} deliveries`)
    await jobs.savePendingJobs(deliveries.map(job => ({ ...job, createdAt: 0 })))
    // As if the app had been open for some minutes: only then does it give up.
    Object.assign(jobs.overdueJobs, { ticks: 10, isRegistered: true })
    return (await measureHold(jobs.handleJobsCheckInterval)).longest
  }, EXPIRED)
  const rows = page.locator('[data-panel=Jobs] ul > li')
  await rows.first().waitFor()
  return { expired: time, rows: await rows.count() }
}

const search = (page: Page, phrase: string) =>
  page.evaluate(
    async ([phrase, runs]) => {
      const { db, userId } = root!.sessionsStore.cActiveSession!
      const times: number[] = []
      for (let run = 0; run < runs; run++) {
        const start = performance.now()
        const { length } = await db.Message.read.page(userId, userId, 30, 0, phrase)
        times.push(performance.now() - start)
        if (length !== 30) throw new Error(`${length} messages were found`)
      }
      return times
    },
    [phrase, RUNS] as const,
  )

/** All in one go: making the account ready takes longer than any of them. */
let measured: ReturnType<typeof measureAll> | undefined
const measure = () => (measured ??= measureAll())

const measureAll = () =>
  withAccount(async page => {
    const { startTimes: times, shellCalls: calls } = await page.evaluate(() => ({ startTimes, shellCalls }))
    const found = median(await search(page, 'exam'))
    const mark = await markAsRead(page)
    const start = times.deliveries! - times.session!
    const readings = await readAll(page)
    return { start, pictures: calls.GetAvatarUrl ?? 0, found, mark, ...readings, ...(await expireDeliveries(page)) }
  })

export default {
  /** From when the session stands until its messages leave, and are stored. */
  'five-years-start': async () => ({ value: (await measure()).start, unit: 'ms' }),
  'five-years-pictures': async () => ({ value: (await measure()).pictures, unit: 'calls' }),
  /** Of the interface's thread. */
  'five-years-mark': async () => ({ value: (await measure()).mark, unit: 'ms' }),
  'five-years-search': async () => ({ value: (await measure()).found, unit: 'ms' }),
  'five-years-read-all': async () => ({ value: (await measure()).time, unit: 'ms' }),
  'five-years-read-all-hold': async () => ({ value: (await measure()).longest, unit: 'ms' }),
  'five-years-read-all-jobs': async () => ({ value: (await measure()).jobs, unit: 'jobs' }),
  /** The longest time in which 3,000 deliveries that nobody has taken keep the page from anything else. */
  'five-years-expired': async () => ({ value: (await measure()).expired, unit: 'ms' }),
  'five-years-expired-rows': async () => ({ value: (await measure()).rows, unit: 'rows' }),
} satisfies Measurements
