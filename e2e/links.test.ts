import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { setUpApp } from './harness.ts'
import type { Links } from './link-page.ts'
import { servePageModule } from './page-module.ts'

declare const links: Links

const app = setUpApp()

const USER = '1'.repeat(16)
/** Of two links that cross, the one of the device whose id sorts higher stands. */
const [LOW, HIGH] = ['0a', 'fa'].map(start => `${start}000000-0000-4000-8000-000000000000`)

let site: Awaited<ReturnType<typeof servePageModule>>
/** The pages that the signalling server of this file reaches, by device. */
const online = new Map<string, Page>()
type Signal = { type: string; payload: { userId: string; deviceId: string; candidate?: object } }
/** Hands over each signal, at once and in order unless a test wants it otherwise. */
let carry = (_signal: Signal, deliver: () => void) => deliver()

beforeAll(async () => {
  site = await servePageModule('e2e/link-page.ts')
})
afterAll(() => site?.close())
afterEach(() => {
  online.clear()
  carry = (_signal, deliver) => deliver()
})

async function startDevice(deviceId: string): Promise<Page> {
  const page = await app.open(site.url)
  await page.exposeFunction('signal', (type: string, { deviceId: to, ...payload }: Signal['payload']) => {
    const signal = { type, payload: { ...payload, userId: USER, deviceId } }
    carry(signal, () => {
      const target = online.get(to)
      target?.evaluate(({ type, payload }) => links.hear(type, payload as never), signal).catch(() => undefined)
    })
  })
  await page.evaluate(([userId, deviceId]) => links.begin(userId, deviceId), [USER, deviceId])
  online.set(deviceId, page)
  return page
}

/** As when the power fails: nobody is told. */
async function kill(deviceId: string) {
  const page = online.get(deviceId)!
  online.delete(deviceId)
  const session = await page.context().newCDPSession(page)
  session.send('Page.crash').catch(() => undefined)
  await page.waitForEvent('crash')
}

const connect = (page: Page, deviceId: string) =>
  page.evaluate(([deviceId, userId]) => links.connect(deviceId, userId), [deviceId, USER])

async function expectBothWays(...pages: [Page, Page]) {
  await Promise.all(pages.map(page => page.waitForFunction(() => links.isConnected, null, { timeout: 10_000 })))
  for (const [from, to] of [pages, pages.toReversed()]) {
    const id = `${Date.now()}`.padStart(16, '0')
    await from.evaluate(id => links.say(id), id)
    await to.waitForFunction(id => links.heard.includes(id), id, { timeout: 5000 })
  }
}

test('two devices that start at once get one link, which carries both ways', async () => {
  const pages = [await startDevice(LOW), await startDevice(HIGH)] as const
  await Promise.all([connect(pages[0], HIGH), connect(pages[1], LOW)])
  await expectBothWays(...pages)
  expect(await pages[0].evaluate(() => links.transceivers[0].connection.lastConnectionType)).toBe('Host')
})

test.each([
  ['before the descriptions', (type: string) => type === 'ctn:do'],
  ['long after them', (type: string) => type === 'ctn:io'],
])('candidates that come %s are not lost', async (_when, isLate) => {
  carry = ({ type }, deliver) => void (isLate(type) ? setTimeout(deliver, 500) : deliver())
  const pages = [await startDevice(LOW), await startDevice(HIGH)] as const
  await connect(pages[0], HIGH)
  await expectBothWays(...pages)
})

test.each([
  ['it calls again', LOW, HIGH, 'back'],
  ['it calls again', HIGH, LOW, 'back'],
  ['it is called', LOW, HIGH, 'there'],
  ['it is called', HIGH, LOW, 'there'],
])(
  'a device that was killed and is back at once has a working link when %s (%s)',
  async (_how, lost, other, caller) => {
    const there = await startDevice(other)
    await startDevice(lost)
    await connect(there, lost)
    await there.waitForFunction(() => links.isConnected)
    await kill(lost)
    const back = await startDevice(lost)
    if (caller === 'back') await connect(back, other)
    else {
      // It notices the loss by itself, and a job then calls anew.
      await there.waitForFunction(() => !links.transceivers.length, null, { timeout: 10_000 })
      await connect(there, lost)
    }
    await expectBothWays(there, back)
  },
)

test('a call that nobody heard does not stand in the way of the other side', async () => {
  for (const [first, second] of [
    [LOW, HIGH],
    [HIGH, LOW],
  ]) {
    const early = await startDevice(first)
    await connect(early, second)
    await early.waitForFunction(() => links.hasCalled)
    const late = await startDevice(second)
    await connect(late, first)
    await expectBothWays(early, late)
    online.clear()
  }
})
