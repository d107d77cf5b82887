/*
 * Tests the links between devices on two levels. The first tests run only the link code, in bare
 * pages that a `LinkNetwork` connects, which lets them delay signals, crash a device or call one
 * that isn't there yet. Each of them ends in `talk`, which proves that a word gets across in both
 * directions. The last two run the whole app with two devices of one account, copy a contact book
 * and check which kind of link carried it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { findRelay, startRelay } from '../scripts/relay.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { LINK_USER, LinkNetwork } from './link-network.ts'
import type { Links } from './link-page.ts'
import { servePageModule } from './page-module.ts'
import { allowOnlyRelay } from './relayed-page.ts'
import { outcomeOf, waitForCode } from './waiting.ts'

declare const links: Links

const app = setUpApp()

/** Of two links that cross, the one of the device whose id sorts higher stands. */
const [LOW, HIGH] = ['0a', 'fa'].map(start => `${start}000000-0000-4000-8000-000000000000`)

/** Less than a link may take that comes up only by a second try. */
const SOON = { timeout: 15_000 }

let site: Awaited<ReturnType<typeof servePageModule>>
let network: LinkNetwork

beforeAll(async () => {
  site = await servePageModule('e2e/link-page.ts')
})
afterAll(() => site?.close())
// A fresh network for each test drops the devices of the last one and any `carry` that it had
// changed.
beforeEach(() => {
  network = new LinkNetwork()
})

async function startDevice(deviceId: string): Promise<Page> {
  const page = await app.open(site.url)
  await network.join(page, deviceId)
  return page
}

/** As when the power fails: nobody is told. */
async function kill(deviceId: string) {
  const page = network.online.get(deviceId)!
  // Taken off the network first, so that signals for the dead device go nowhere, as they do for
  // one that is offline.
  network.online.delete(deviceId)
  const session = await page.context().newCDPSession(page)
  // Not awaited, since a crashed page may never answer. The wait for the event starts in the same
  // turn, so the crash can't be missed.
  session.send('Page.crash').catch(() => undefined)
  await page.waitForEvent('crash')
}

const connect = (page: Page, deviceId: string) =>
  page.evaluate(([deviceId, userId]) => links.connect(deviceId, userId), [deviceId, LINK_USER])

const WORDS = ['2'.repeat(16), '3'.repeat(16)]
/**
 * Each page says its own word and hears the other's: the first says the twos and hears the threes.
 */
const BOTH_HEARD = WORDS.toReversed()
/** What each of the two hears from the other once they are linked. The first may still have an older link to the second. */
async function talk(...pages: [Page, Page]) {
  // The second page goes first because its link can only be the new one, whereas the first might
  // report its older link as connected.
  for (const page of pages.toReversed()) await page.waitForFunction(() => links.isConnected, null, SOON)
  await Promise.all(pages.map((page, i) => page.evaluate(word => links.say(word), WORDS[i])))
  return Promise.all(
    pages.map(async page => {
      // An empty list joins to an empty string, which keeps the wait going until something is
      // heard. A word heard twice would come out as two joined by a comma and fail the comparison.
      const heard = await page.waitForFunction(() => links.heard.join(), null, SOON)
      return outcomeOf(heard.jsonValue())
    }),
  )
}

const end = (pages: readonly Page[]) => Promise.all(pages.map(page => page.evaluate(() => links.end())))

test('two devices that start at once get one link every time, and it carries both ways', async () => {
  const pages = [await startDevice(LOW), await startDevice(HIGH)] as const
  // The same two pages serve all 20 rounds; `end` clears links and heard words, so that no round
  // can pass on what the one before left behind.
  for (let round = 0; round < 20; round++) {
    await Promise.all([connect(pages[0], HIGH), connect(pages[1], LOW)])
    expect(await talk(...pages)).toEqual(BOTH_HEARD)
    await end(pages)
  }
})

test('candidates are not lost, whether they come before the descriptions or long after them', async () => {
  const pages = [await startDevice(LOW), await startDevice(HIGH)] as const
  for (const late of ['ctn:do', 'ctn:io']) {
    // One type of signal is held back for 500 ms while the rest go out on a timer of 0, so over
    // the two rounds each type comes late once.
    network.carry = ({ type }, deliver) => setTimeout(deliver, type === late ? 500 : 0)
    await connect(pages[0], HIGH)
    expect(await talk(...pages), `late: ${late}`).toEqual(BOTH_HEARD)
    await end(pages)
  }
})

test.each([
  ['lower', LOW, HIGH],
  ['higher', HIGH, LOW],
])('a killed device with the %s id is back at once: whoever calls, the link works', async (_, lostId, otherId) => {
  const there = await startDevice(otherId)
  await startDevice(lostId)
  for (const caller of ['it', 'the other']) {
    await connect(there, lostId)
    // The link has to stand before the crash, or there would be no old link on the surviving side
    // to get in the way.
    await there.waitForFunction(() => links.isConnected)
    await kill(lostId)
    // Joins under the same id and so takes its place on the network. In the second round this is
    // the page that gets killed.
    const back = await startDevice(lostId)
    if (caller === 'it') await connect(back, otherId)
    else {
      // It notices the loss by itself, and a job then calls anew.
      await there.waitForFunction(() => !links.transceivers.length, null, SOON)
      await connect(there, lostId)
    }
    expect(await talk(there, back), `${caller} calls`).toEqual(BOTH_HEARD)
    await end([there, back])
  }
})

test.each([
  [LOW, HIGH],
  [HIGH, LOW],
])('a call of %s that nobody heard does not stand in the way of the other side', async (first, second) => {
  const early = await startDevice(first)
  await connect(early, second)
  // Once a signal has left, the call is already lost, because the second device isn't on the
  // network yet. Starting that device sooner could let it hear the call.
  await early.waitForFunction(() => links.hasCalled)
  const late = await startDevice(second)
  await connect(late, first)
  expect(await talk(early, late)).toEqual(BOTH_HEARD)
})

/** Makes a contact book on one device of an account and copies all books to the other. Answers how the link ran. */
async function sendContactBook([from, to]: readonly [Page, Page], user: string) {
  const name = 'Night shift'
  const home = from.locator('[data-panel=Home]')
  const choose = async (action: string) => {
    await home.getByRole('button', { name: 'More options' }).nth(1).click()
    await from.getByRole('menuitem', { name: action }).click()
  }
  // Both devices show their contacts: one to make the book, the other so that its arrival can be
  // seen.
  for (const page of [from, to]) await page.locator('[data-panel=Home]').getByText('Contacts', { exact: true }).click()
  await choose('New contact book')
  await home.getByLabel('New contact book').fill(name)
  await from.keyboard.press('Enter')
  await home.getByRole('button', { name }).waitFor()

  await choose('Copy to my devices')
  await from.getByRole('button', { name: 'Turn on synchronisation' }).click()
  await from.getByRole('dialog', { name: 'Please confirm' }).waitFor()
  // The code is typed without choosing a field, so the dialog must be open and hold the focus;
  // hence the wait for it above.
  await from.keyboard.type(await waitForCode(app, `${user}@example.org`))
  await from.keyboard.press('Enter')
  const dialog = from.getByRole('dialog', { name: 'Copy contact books' })
  await dialog.getByRole('listitem').last().click()
  await dialog.getByRole('button', { name: 'OK' }).click()

  // The link type is read only after the book has arrived, when a link has certainly been used.
  await to.getByRole('button', { name }).waitFor()
  return outcomeOf(inside.readLinkType(from))
}

test('contact books go from one device of an account to the other', async () => {
  const pages = [await app.enter('anna'), await app.enter('anna')] as const
  // Both must be online before the copying starts, since the book goes straight from one device to
  // the other.
  for (const page of pages) await inside.waitUntilOnline(page)
  // A browser may hide the address that would prove one network.
  expect(['Host', 'PeerToPeer']).toContain(await sendContactBook(pages, 'anna'))
})

test.skipIf(!findRelay())(
  'devices without a direct way meet at the relay, which knows the back end’s credentials',
  async () => {
    // Lies between 29000 and 29999: process 41234 gets port 29234.
    const port = 29_000 + (process.pid % 1000) // another checkout may be tested at the same time
    const relay = await startRelay(port, app.turnSecret)
    try {
      const pages = [await app.openForm(), await app.openForm()] as const
      for (const page of pages) {
        // Set while the form is still open, so that the limit holds before signing in lets the app
        // link to anything.
        await allowOnlyRelay(page, port)
        await app.signIn(page, 'ben')
        await inside.waitUntilOnline(page)
      }
      // Any other link type would mean that the devices had found a way around the relay.
      expect(await sendContactBook(pages, 'ben')).toBe('Turn')
    } finally {
      // Runs when the test fails as well, so that the relay doesn't go on holding its port.
      await relay.stop()
    }
  },
)
