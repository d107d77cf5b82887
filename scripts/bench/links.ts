/*
 * Times segments between two pages, over the app's link and over a bare channel, in alternating
 * rounds. The pages join one LinkNetwork as two devices; measureRounds connects them, starts both
 * ends of the transfer, joins the bare channel and only then measures. Each exported measurement
 * reduces a round to one number by its own function, and `measure` returns the median of these
 * numbers.
 */
import { type Browser, chromium } from 'playwright-core'
import { LINK_USER, LinkNetwork } from '../../e2e/link-network.ts'
import type { Links } from '../../e2e/link-page.ts'
import type { LinkSpeed } from '../../e2e/link-speed-page.ts'
import { servePageModule } from '../../e2e/page-module.ts'
import type { Measurements } from '../bench.ts'
import { CHROMIUM_FLAGS, provideChromium } from '../chromium.ts'
import { median } from '../median.ts'

declare const links: Links
declare const speed: LinkSpeed

const ROUNDS = 15
const SEGMENTS = 16
/**
 * Gives ids such as aaaaaaaa-0000-4000-8000-000000000000.
 */
const DEVICES = ['a', 'b'].map(digit => `${digit.repeat(8)}-0000-4000-8000-000000000000`)

/**
 * Each device has a browser context of its own, so the two share no storage. Promise.all keeps the
 * order of DEVICES: the first page is always the first device, whichever joins sooner.
 */
async function openDevices(browser: Browser, url: string) {
  const network = new LinkNetwork()
  const pages = DEVICES.map(async device => {
    const page = await (await browser.newContext()).newPage()
    await page.goto(url)
    await network.join(page, device)
    return page
  })
  return Promise.all(pages)
}

/** Milliseconds for 16 MiB over the app's link and over a bare one, in turn: the load of the machine changes. */
async function measureRounds(browser: Browser, url: string) {
  const [from, to] = await openDevices(browser, url)
  await from.evaluate(([device, user]) => links.connect(device, user), [DEVICES[1], LINK_USER])
  // Only one side calls `connect`, but both have to report the connection before anything is sent.
  await Promise.all([from, to].map(page => page.waitForFunction(() => links.isConnected)))
  await from.evaluate(() => speed.send())
  // The session id is read from the sender after `send`, and the receiver needs it to take part.
  await to.evaluate(id => speed.receive(id), await from.evaluate(() => speed.comSessionId))

  // The bare channel takes three calls: the sender's without an argument gives the offer, the
  // receiver's turns it into an answer, and the sender's second one takes that answer.
  const offer = await from.evaluate(() => speed.joinBare())
  await from.evaluate(answer => speed.joinBare(answer), await to.evaluate(offer => speed.joinBare(offer), offer))
  await from.waitForFunction(() => speed.isBareJoined)

  const rounds: { app: number; bare: number }[] = []
  // Runs from 0 up to and including 15, which is sixteen rounds; fifteen remain without the first.
  for (let round = 0; round <= ROUNDS; round++) {
    const app = await from.evaluate(segments => speed.measure('app', segments), SEGMENTS)
    const bare = await from.evaluate(segments => speed.measure('bare', segments), SEGMENTS)
    rounds.push({ app, bare })
  }
  return rounds.slice(1) // the first one warms up
}

async function measure(read: (round: { app: number; bare: number }) => number) {
  const site = await servePageModule('e2e/link-speed-page.ts')
  const browser = await chromium.launch({
    executablePath: provideChromium(),
    args: CHROMIUM_FLAGS,
  })
  try {
    // Each round is reduced before the median is taken, so a share compares two times that were
    // measured next to each other.
    return median((await measureRounds(browser, site.url)).map(read))
  } finally {
    await browser.close()
    site.close()
  }
}

/**
 * With 250 ms for the app and 200 ms for the bare channel the share is 200 / 250 = 0.8. With 500
 * ms for 16 segments the speed is 16 × 1000 / 500 = 32.
 */
export default {
  /** The speed of segments that are confirmed one by one: the app's link against a bare channel with the same frames. */
  'link-share': async () => ({ value: await measure(({ app, bare }) => bare / app), unit: 'share' }),
  'link-speed': async () => ({ value: await measure(({ app }) => (SEGMENTS * 1000) / app), unit: 'MiB/s' }),
} satisfies Measurements
