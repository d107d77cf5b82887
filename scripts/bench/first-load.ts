import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { buildApp } from '../build.ts'
import { median } from '../median.ts'
import { startTestApp } from '../test-app.ts'

const RUNS = 9

/** Opens the app on a new device. Answers the milliseconds from the navigation to the app's first frame. */
async function openApp(page: Page, url: string): Promise<number> {
  await page.goto(url)
  const shown = await page.waitForFunction(() => globalThis.INIT_LOGGER?.total && performance.now())
  return (await shown.jsonValue()) as number
}

async function withApp<T>(measure: (newPage: () => Promise<Page>, url: string) => Promise<T>): Promise<T> {
  await buildApp()
  const { browser, server, close } = await startTestApp()
  try {
    // gzip is what every server offers.
    const newPage = () => browser.newPage({ extraHTTPHeaders: { 'Accept-Encoding': 'gzip' } })
    return await measure(newPage, server.url)
  } finally {
    await close()
  }
}

/** What a new device fetches until the sign-in form takes letters, compressed. */
const measureFirstLoad = (counts: (path: string) => boolean) =>
  withApp(async (newPage, url) => {
    const page = await newPage()
    await page.addInitScript(() => {
      const watcher = new MutationObserver(() => {
        if (!document.querySelector('input[name=name]:enabled')) return
        watcher.disconnect()
        performance.mark('form')
      })
      watcher.observe(document, { subtree: true, childList: true, attributes: true })
    })
    await page.goto(url)
    await page.waitForFunction(() => performance.getEntriesByName('form').length > 0)
    await page.waitForLoadState('networkidle')
    const fetched = await page.evaluate(() => ({
      shown: performance.getEntriesByName('form')[0].startTime,
      files: performance
        .getEntries()
        .filter(entry => entry instanceof PerformanceResourceTiming)
        .filter(({ transferSize }) => transferSize > 0) // the browser's cache had the others
        .map(({ name, startTime, initiatorType, encodedBodySize: size }) => ({ name, startTime, initiatorType, size })),
    }))
    const sizes = fetched.files
      // What a style asks for, such as a font, belongs to the form even if it comes a moment later.
      .filter(({ startTime, initiatorType }) => startTime < fetched.shown || initiatorType === 'css')
      .filter(({ name }) => counts(new URL(name).pathname))
      .map(({ size }) => size)
    return { value: sizes.reduce((sum, size) => sum + size, 0) / 1000, unit: 'KB' }
  })

export default {
  'first-load': () => measureFirstLoad(() => true),
  'first-load-scripts': () => measureFirstLoad(path => path.endsWith('.js')),

  'first-frame': () =>
    withApp(async (newPage, url) => {
      const times: number[] = []
      for (let run = 0; run < RUNS; run++) {
        const page = await newPage()
        times.push(await openApp(page, url))
        await page.close()
      }
      return { value: median(times), unit: 'ms' }
    }),
} satisfies Measurements
