import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium.ts'
import { findPeakMemory } from '../scripts/peak-memory.ts'
import type { Memory } from './memory-page.ts'
import { servePageModule } from './page-module.ts'

declare const memory: Memory

test('what is freed leaves the memory at once', async () => {
  const site = await servePageModule('e2e/memory-page.ts')
  const browser = await chromium.launch({ executablePath: provideChromium(), args: CHROMIUM_FLAGS })
  try {
    const page = await browser.newPage()
    await page.goto(site.url)
    const measure = (count: number) =>
      findPeakMemory(page.context(), () => page.evaluate(n => memory.readAndFree(n), count))
    const few = await measure(30)
    expect((await measure(500)) - few).toBeLessThan(60)
  } finally {
    await browser.close()
    site.close()
  }
})
