import { rm } from 'node:fs/promises'
import { type Browser, type BrowserContext, chromium } from 'playwright-core'
import { beforeEach, inject, onTestFinished, TestRunner } from 'vitest'
import { placeResult } from './test-results.ts'

/**
 * What a test sees in Chromium is recorded in every browser that its file starts. Where it fails, test-results has a file
 * for each device, which `npx playwright-core show-trace --port 0 FILE` shows.
 */

declare global {
  /** The contexts that are recorded, by all files of one process: they share the library. */
  var recordedContexts: Set<BrowserContext> | undefined
}

/** The elements of the page at each step, where files are named. Filming it would cost twice what the test itself does. */
const RECORDING = { snapshots: inject('recordsPages') }

const isFirst = !globalThis.recordedContexts
const recorded = (globalThis.recordedContexts ??= new Set())

/** Ends the recording of a test, and keeps it unless the test has passed. */
async function endRecording(context: BrowserContext) {
  const test = TestRunner.getCurrentTest()
  const state = test?.result?.state
  if (!test || state === 'pass') return context.tracing.stopChunk()
  const place = await placeResult(test)
  await context.tracing.stopChunk({ path: `${place}.zip` })
  if (state === 'fail') {
    const pages = context.pages().map((page, i) => page.screenshot({ path: `${place}-${i + 1}.png`, timeout: 5000 }))
    await Promise.allSettled(pages)
  }
  // Closed by the test itself: nobody knows yet how it ends.
  if (state === 'run') {
    onTestFinished(async ({ task }) => {
      if (task.result?.state === 'pass') await rm(`${place}.zip`, { force: true })
    })
  }
}

function record(context: BrowserContext) {
  recorded.add(context)
  context.tracing.start(RECORDING).catch(() => undefined) // closed at once
  const close = context.close.bind(context)
  context.close = async options => {
    if (recorded.delete(context)) await endRecording(context).catch(() => undefined) // the browser may be gone
    await close(options)
  }
}

function watch(browser: Browser): Browser {
  browser.on('context', record)
  const close = browser.close.bind(browser)
  browser.close = async options => {
    await Promise.all(browser.contexts().map(context => context.close()))
    await close(options)
  }
  return browser
}

if (isFirst) {
  const { launch, launchPersistentContext } = chromium
  chromium.launch = async options => watch(await launch.call(chromium, options))
  chromium.launchPersistentContext = async (folder, options) => {
    const context = await launchPersistentContext.call(chromium, folder, options)
    record(context)
    return context
  }
}

// What stands first runs last: only devices that outlive a test are left. The next one's recording begins anew.
beforeEach(({ onTestFinished }) =>
  onTestFinished(async () => {
    for (const context of recorded) {
      await endRecording(context).catch(() => undefined)
      await context.tracing.startChunk().catch(() => undefined)
    }
  }),
)
