/*
 * Checks in a real Chromium that the room behind a person stays covered in what leaves the page,
 * whether the model is late, missing or stopped. One site and one browser serve all the tests,
 * while each gets a fresh page and with it an empty `seen`. The site answers from the variable
 * `model`, so a test that wants another one sets it before the page fetches it. Then `open` starts
 * the chain inside the page, and the tests poll what was seen there.
 */
import { readFile } from 'node:fs/promises'
import puppeteer, { type Browser, type Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium.ts'
import { readRuntimeFile } from '../scripts/vite/segmentation-runtime.ts'
import type { Background } from './background-page.ts'
import { servePageModule } from './page-module.ts'
import { RED_MODEL } from './red-model.ts'
import { outcomeOf } from './waiting.ts'

/**
 * Exists in the page, not here: only functions that are handed over to run there may use it.
 */
declare const background: Background

let site: Awaited<ReturnType<typeof servePageModule>>
let browser: Browser
let page: Page
/** Null: it is missing. A promise: it is still on its way. */
let model: Uint8Array | null | Promise<Uint8Array>

beforeAll(async () => {
  site = await servePageModule('e2e/background-page.ts', (request, response) => {
    const path = request.url ?? ''
    const runtime = readRuntimeFile(path)
    if (runtime) response.setHeader('Content-Type', runtime.type).end(runtime.content)
    else if (path === '/ticker.js') {
      response.setHeader('Content-Type', 'text/javascript').end('setInterval(() => postMessage(0), 33)')
    } else if (path === '/models/pp_humanseg_v2_lite.onnx') {
      // `model` is looked up when the request comes in. A promise keeps the request open until
      // `holdModel` delivers; null ends in a 404.
      void Promise.resolve(model).then(file => (file ? response.end(file) : response.writeHead(404).end()))
    } else return false
    return true
  })
  // Only here a page behind another one is really hidden.
  browser = await puppeteer.launch({ executablePath: provideChromium(), args: [...CHROMIUM_FLAGS, '--no-sandbox'] })
})
afterAll(async () => {
  await browser?.close()
  site?.close()
})
beforeEach(async () => {
  // Tests leave `model` changed, so it is put back before the new page can ask for it.
  model = RED_MODEL
  page = await browser.newPage()
  await page.goto(site.url)
  await page.waitForFunction(() => 'background' in globalThis)
})
afterEach(() => page.close())

const open = (type: 'BackgroundBlur' | 'BackgroundReplace' = 'BackgroundReplace') =>
  page.evaluate(type => background.open(type), type)
/** Only grows: what was seen until now. */
const readSeen = () => page.evaluate(() => background.seen)
const readLast = async () => (await readSeen()).frames.at(-1)
const isCameraOn = () => page.evaluate(() => background.camera!.readyState === 'live')

/** It arrives when the returned function is called. */
function holdModel() {
  let deliver!: (file: Uint8Array) => void
  model = new Promise(resolve => (deliver = resolve))
  return () => deliver(RED_MODEL)
}

const COVERED = 'green green green green'
const PERSON = 'red green green green'

/** So long people wait for the model before they are told. */
const PATIENCE_MS = 10_000

/** That time is over when the returned function is called, however slow the machine is. */
async function holdPatience() {
  // The callbacks can't leave the page, so only a handle to their list is kept here. This has to
  // happen before `open`, or the timer would already be set with the real function.
  const ends = await page.evaluateHandle(patience => {
    const ends: (() => void)[] = []
    const { setTimeout } = window
    const start = (run: () => void, ms?: number) => {
      // Timers are told apart by their length alone: one of exactly 10,000 ms is collected instead
      // of run.
      if (ms !== patience) return setTimeout(run, ms)
      ends.push(run)
      // An idle timer gives the caller a real id to clear. Clearing it doesn't take the callback
      // off the list, so that one is run as well when patience ends.
      return setTimeout(() => undefined, ms)
    }
    Object.assign(window, { setTimeout: start })
    return ends
  }, PATIENCE_MS)
  return () =>
    ends.evaluate(ends => {
      for (const end of ends) end()
      return ends.length
    })
}

test('the room is never seen: not before the model is there, nor in a hidden page', async () => {
  const deliver = holdModel()
  const endPatience = await holdPatience()
  await open()
  await expect.poll(readLast).toBe(COVERED)
  deliver()
  await expect.poll(readLast).toBe(PERSON)
  // More than 0 shows that a timer of that length was set; otherwise the absence of warnings
  // further down would prove nothing about it.
  expect(await outcomeOf(endPatience())).toBeGreaterThan(0)
  await expect.poll(() => page.evaluate(() => background.isCameraBeneath())).toBe(true)

  // The new tab comes to the front and hides this one. Twenty more frames then show that drawing
  // goes on.
  const other = await browser.newPage()
  await expect.poll(() => page.evaluate(() => document.hidden)).toBe(true)
  const before = (await outcomeOf(readSeen())).frames.length
  await expect.poll(async () => (await readSeen()).frames.length).toBeGreaterThan(before + 20)
  await other.close()

  const { frames, warnings } = await outcomeOf(readSeen())
  // Bare stripes read as `blue` at the sampled points, so a single uncovered frame since the start
  // would turn up here.
  expect(frames.filter(frame => frame.includes('blue'))).toEqual([])
  expect(frames.at(-1)).toBe(PERSON)
  expect(warnings).toEqual([])
  await page.evaluate(() => background.close())
  await expect.poll(isCameraOn).toBe(false)
})

test('a blurred room shows nothing of what is in it', async () => {
  await open('BackgroundBlur')
  await expect.poll(readLast).toBe('red mixed mixed mixed')
  expect((await outcomeOf(readSeen())).frames.filter(frame => /blue|black/.test(frame))).toEqual([])
})

test('what a blur hides can’t be computed back from many pictures', async () => {
  expect(await outcomeOf(page.evaluate(() => background.readWall()))).toBeLessThan(0.3)
  expect(await outcomeOf(page.evaluate(() => background.countStripes()))).toBe(0)
})

test('no edge of the real room stands around a person, and little of them is lost', async () => {
  model = await readFile('public/models/pp_humanseg_v2_lite.onnx')
  const { rim, lost } = await outcomeOf(page.evaluate(() => background.measureRim()))
  expect(rim).toBeLessThan(0.1)
  expect(lost).toBeLessThan(1)
})

test('without a model the background covers the person too, and says so', async () => {
  model = null
  await open()
  await expect.poll(async () => (await readSeen()).warnings).toEqual(['flash.warnings.background_covers_person'])
  // Taken after the warning, so that only later frames are compared. The set folds them into one
  // value if all are alike.
  const { length } = (await outcomeOf(readSeen())).frames
  await expect.poll(async () => (await readSeen()).frames.length).toBeGreaterThan(length + 10)
  expect(new Set((await outcomeOf(readSeen())).frames.slice(length))).toEqual(new Set([COVERED]))
})

test('when the camera changes, and when the model stops for good, the room stays unseen', async () => {
  await open()
  await expect.poll(readLast).toBe(PERSON)
  await page.evaluate(() => background.close())
  const deliver = holdModel()
  await open()
  await expect.poll(readLast).toBe(COVERED)
  deliver()
  await expect.poll(readLast).toBe(PERSON)
  // The model was already at work, so this tries its loss in the middle of a call, after a
  // delivery that went well.
  const models = page.workers().filter(worker => worker.url().includes('segmenter'))
  await Promise.all(models.map(worker => worker.close()))
  await expect.poll(readLast).toBe(COVERED)
  await expect.poll(async () => (await readSeen()).warnings).toContain('flash.warnings.background_covers_person')
  const { frames } = await outcomeOf(readSeen())
  expect(frames.filter(frame => frame.includes('blue'))).toEqual([])
})

test('a browser that can’t draw the background switches the camera off', async () => {
  await page.evaluate(() => {
    const { getContext } = HTMLCanvasElement.prototype
    // Only `webgl2` is refused. The painted camera draws with a `2d` context and would fail as
    // well if that were gone.
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, type: string) {
      return type === 'webgl2' ? null : getContext.call(this, type)
    } as typeof getContext
  })
  await open()
  await expect.poll(async () => (await readSeen()).problem).toBe('Background')
  await expect.poll(isCameraOn).toBe(false)
})

test('whoever shows the picture hears that the camera was pulled out', async () => {
  await open()
  await expect.poll(readLast).toBe(PERSON)
  await page.evaluate(() => background.unplug())
  await expect.poll(() => page.evaluate(() => [background.seen.ended, background.stream!.active])).toEqual([1, false])
})
