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

export default {
  'first-load-scripts': () =>
    withApp(async (newPage, url) => {
      const page = await newPage()
      const sizes: Promise<number>[] = []
      page.on('requestfinished', request => {
        const size = async () => {
          const type = (await request.response())?.headers()['content-type'] ?? ''
          return type.includes('javascript') ? (await request.sizes()).responseBodySize : 0
        }
        sizes.push(size())
      })
      await openApp(page, url)
      await page.waitForLoadState('networkidle')
      const bytes = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
      return { value: bytes / 1000, unit: 'KB' }
    }),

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
