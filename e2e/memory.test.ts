/*
 * Checks that large buffers do not pile up, once for the function that frees them and once for the
 * whole viewer. The first test compares the peak memory of a short and a long run in a browser of
 * its own. The second watches the page and its workers over the debugging protocol, counts what is
 * copied to workers, and pages through a series before it reads both figures.
 */
import { type CDPSession, chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium.ts'
import { findPeakMemory } from '../scripts/peak-memory.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import type { Memory } from './memory-page.ts'
import { servePageModule } from './page-module.ts'
import { packSeries, slice } from './sample-images.ts'
import { outcomeOf } from './waiting.ts'

declare const memory: Memory

/** The browser clears nothing away by itself before there is so much of it. */
const app = setUpApp('--js-flags=--min-semi-space-size=64 --max-semi-space-size=64 --initial-old-space-size=1024')

test('what is freed leaves the memory at once', async () => {
  const site = await servePageModule('e2e/memory-page.ts')
  const browser = await chromium.launch({ executablePath: provideChromium(), args: CHROMIUM_FLAGS })
  try {
    const page = await browser.newPage()
    await page.goto(site.url)
    const measure = (count: number) =>
      outcomeOf(findPeakMemory(page.context(), () => page.evaluate(n => memory.readAndFree(n), count)))
    // The short run shows what the browser needs anyway. The long one reads 470 megabytes more, of
    // which fewer than 60 may show in the peak.
    const few = await measure(30)
    expect((await measure(500)) - few).toBeLessThan(60)
  } finally {
    await browser.close()
    site.close()
  }
})

/** Answers how many megabytes of buffers a page and its workers hold, and how many of them are of no use any more. */
async function watchBuffers(devtools: CDPSession) {
  type Message = { id: number; result: { backingStorageSize: number } }
  const workers: string[] = []
  // Answers from workers arrive as events, so each is matched by its number with the promise that
  // waits for it.
  const waiting = new Map<number, (result: Message['result']) => void>()
  // Both listeners come before the call that attaches to workers, or the first of them could be
  // missed. Workers started later are added as well.
  devtools.on('Target.attachedToTarget', ({ sessionId }) => workers.push(sessionId))
  devtools.on('Target.receivedMessageFromTarget', ({ message }) => {
    const { id, result } = JSON.parse(message) as Message
    waiting.get(id)?.(result)
  })
  // Without flattening, a worker has no session object of its own, and messages to it have to be
  // wrapped as text and sent through the page's session.
  await devtools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false })
  let id = 0
  const askWorker = (sessionId: string, method: string) =>
    new Promise<Message['result']>((resolve, reject) => {
      // Raises the number and enters the promise before anything is sent, so that no answer can
      // come too early.
      waiting.set(++id, resolve)
      devtools.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id, method }) }).catch(reject)
    })
  const ask = (method: 'Runtime.getHeapUsage' | 'HeapProfiler.collectGarbage') =>
    Promise.all([devtools.send(method), ...workers.map(worker => askWorker(worker, method))])
  const measure = async () => {
    const sizes = (await ask('Runtime.getHeapUsage')) as Message['result'][]
    return sizes.reduce((sum, { backingStorageSize }) => sum + backingStorageSize, 0) / 1e6
  }
  // The order matters: what is held is measured first, then garbage is collected, and the
  // difference is what nobody used any more.
  return async () => {
    const held = await measure()
    await ask('HeapProfiler.collectGarbage')
    return { held, useless: held - (await measure()) }
  }
}

test('who goes through a series leaves no copies of its images behind', async () => {
  const [count, size] = [24, 512]
  // 24 × 512 × 512 × 2 bytes are about 12.6 megabytes.
  const megabytes = (count * size * size * 2) / 1e6
  const pixels = new Uint8Array(size * size * 2)
  const large = { x00280010: ['US', [size]], x00280011: ['US', [size]] } as const
  const images = Array.from({ length: count }, (_, i) =>
    slice(i, 0, { ...large, [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', pixels.fill(i)] }),
  )
  const page = await app.enter('anna')
  await inside.openViewerBesideChat(page)
  await inside.storeFiles(page, app.idOf('ben'), [await packSeries(images)])
  await inside.openChat(page, app.idOf('ben'))
  // Starts before the series is opened, so that workers the viewer starts for it are noticed.
  const readBuffers = await watchBuffers(await page.context().newCDPSession(page))
  // The handle keeps the object in the page, where it goes on counting until it is read at the
  // end.
  const noted = await page.evaluateHandle(() => {
    const noted = { copied: 0 }
    const { postMessage } = Worker.prototype
    const measure = (value: unknown): number => {
      if (ArrayBuffer.isView(value)) return value.byteLength // none once it is handed over
      return value instanceof Object ? Object.values(value).reduce<number>((sum, item) => sum + measure(item), 0) : 0
    }
    Worker.prototype.postMessage = function (...message: unknown[]) {
      // The original is called first, because only then are buffers that were handed over empty,
      // leaving just the copied ones to count.
      Reflect.apply(postMessage, this, message)
      noted.copied += measure(message[0]) / 1e6
    }
    return noted
  })
  await page.locator('[id="series.zip"] > span > button').first().click()
  const viewer = page.getByRole('region', { name: 'Viewer' })
  await viewer.locator('[data-position]').getByText(`of ${count}`).waitFor()
  for (let index = 0; index < count; index++) {
    await viewer.locator(`[data-shown="${index}"]`).waitFor()
    await viewer.getByRole('group', { name: 'series.zip' }).press('ArrowDown')
  }
  const { held, useless } = await outcomeOf(readBuffers()) // it clears away what it counts
  const { copied } = await outcomeOf(noted.jsonValue())
  // Shows that the measurement sees the images at all; without it, the limits below could be met
  // by a series that never loaded.
  expect(held).toBeGreaterThan(megabytes)
  expect(useless).toBeLessThan(megabytes)
  expect(copied).toBeLessThan(1)
})
