import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import type { CDPSession, Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { dropSlices, withComposer, writeSlices } from './images.ts'
import { pressSeries, withBarePage } from './reading.ts'

const COUNT = 1000
/** A finger turns a wheel by so many notches before it goes back for the next ones. */
const STROKE = 12
const NOTCH_MS = 20
const RETURN_MS = 200
/** Browsers hold up each page for a moment half a minute after their own start. */
const BROWSER_START_MS = 30_000

const MAX_BEHIND = 2
const MAX_FRAME_MS = 50

/** Each image has its number on it: a row of fields, black or white for its binary digits. */
const DIGITS = 10
const FIELD = { size: 32, left: 96, top: 240 }

function writeNumber(pixels: Uint8Array, columns: number, image: number) {
  const { size, left, top } = FIELD
  for (let digit = 0; digit < DIGITS; digit++) {
    for (let row = top; row < top + size; row++) {
      const start = 2 * (row * columns + left + digit * size)
      pixels.fill((image >> digit) & 1 ? 255 : 0, start, start + 2 * size)
    }
  }
}

type Frame = { start: number; end: number; shown: number }

/** Notes for every frame of the page when it began, when all was drawn in it, and which image could be read then. */
const watchFrames = (page: Page, screen: string) =>
  page.evaluate(
    ([screen, digits, { size, left, top }]) => {
      const canvas = document.querySelector<HTMLCanvasElement>(`${screen} canvas`)!
      const { width, height } = canvas
      const scale = Math.min(width, height) / 512
      const row = Math.round(height / 2 + (top + size / 2 - 256) * scale)
      const places = Array.from({ length: digits }, (_, digit) =>
        Math.round(width / 2 + (left + (digit + 0.5) * size - 256) * scale),
      )
      const frames: Frame[] = []
      Object.assign(globalThis, { frames })
      // Browsers compare sizes once everything else has been done for a frame, right before it is painted.
      const mark = document.body.appendChild(document.createElement('div'))
      Object.assign(mark.style, { position: 'fixed', top: 0, height: '1px', visibility: 'hidden' })
      let start = 0
      new ResizeObserver(() => {
        const { data } = canvas.getContext('2d')!.getImageData(0, row, width, 1)
        const shown = places.reduce((sum, x, digit) => sum + (data[x * 4] > 128 ? 1 << digit : 0), 0)
        frames.push({ start, end: performance.timeOrigin + performance.now(), shown })
      }).observe(mark)
      void (async () => {
        for (;;) {
          start = await new Promise(requestAnimationFrame)
          mark.style.width = `${1 + (frames.length % 2)}px`
        }
      })()
    },
    [screen, DIGITS, FIELD] as const,
  )

/** Nobody's finger waits for the page. */
async function turnWheel(page: Page, hand: CDPSession, screen: string) {
  const { x, y, width, height } = (await page.locator(screen).boundingBox())!
  const at = { x: x + width / 2, y: y + height / 2 }
  const sent: Promise<unknown>[] = []
  let turned = performance.now()
  for (let image = 1; image < COUNT; image++) {
    const pause = image % STROKE ? NOTCH_MS : RETURN_MS
    await new Promise(resolve => setTimeout(resolve, turned + pause - performance.now()))
    turned = performance.now() // no finger makes up for a notch that came late
    sent.push(hand.send('Input.dispatchMouseEvent', { type: 'mouseWheel', ...at, deltaX: 0, deltaY: 100 }))
  }
  await Promise.all(sent)
}

type Traced = { name: string; ts: number; args: { dy?: number } }
const MARK = 'wheel'

/**
 * Answers when each notch came to where the browser takes those of a mouse, by the page's clock. What a test turns, the
 * browser keeps back before that until the page has drawn its next frame, which it does with nobody's hand.
 */
async function watchNotches(page: Page) {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['input', 'blink.user_timing'] })
  const marked = await page.evaluate(mark => performance.timeOrigin + performance.mark(mark).startTime, MARK)
  return async () => {
    const { traceEvents: events } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: Traced[] }
    const start = events.find(({ name }) => name === MARK)!.ts
    const notches = events
      .filter(({ name, args }) => name === 'RenderWidgetHostImpl::ForwardWheelEvent' && args.dy)
      .map(({ ts }) => marked + (ts - start) / 1000)
      .sort((a, b) => a - b)
    if (notches.length !== COUNT - 1) throw new Error(`The browser tells of ${notches.length} notches`)
    return notches
  }
}

/** The most images by which the picture on the screen has been behind the wheel, up to the moment when the next one came. */
function findDelay(frames: readonly Frame[], notches: readonly number[]): number {
  let [delay, turned] = [0, 0]
  for (const [i, { shown }] of frames.slice(0, -1).entries()) {
    while (notches[turned] < frames[i + 1].end) turned++
    delay = Math.max(delay, turned - shown)
  }
  return delay
}

/** Through all images in this part of a page, from the first to the last. `open` brings them there. */
async function goThrough(page: Page, screen: string, open: () => Promise<unknown>) {
  // Whatever watches or moves a page from outside makes its code slow again for a while: that is over once images are drawn.
  const readNotches = await watchNotches(page)
  const hand = await page.context().newCDPSession(page)
  await open()
  await watchFrames(page, screen)
  await turnWheel(page, hand, screen)
  const isThere = (last: number) => (globalThis as unknown as { frames: Frame[] }).frames.at(-1)?.shown === last
  await page.waitForFunction(isThere, COUNT - 1)
  const frames = await page.evaluate(() => (globalThis as unknown as { frames: Frame[] }).frames)
  const lengths = frames.slice(1).map(({ start }, i) => start - frames[i].start)
  return { behind: findDelay(frames, await readNotches()), longest: Math.round(Math.max(...lengths)) }
}

export default {
  /** Through a series that has just been opened, by its wheel; and the same with Cornerstone alone. */
  wheel: () =>
    withComposer(async (page, folder) => {
      const slices = join(folder, 'slices')
      await writeSlices(slices, COUNT, writeNumber)
      await dropSlices(page, slices, COUNT)
      execFileSync('sync') // the disk would take in the series while the wheel turns
      await page.waitForTimeout(BROWSER_START_MS)
      const { behind, longest } = await goThrough(page, '[data-shown]', async () => {
        await pressSeries(page)
        await page.evaluate(() => root!.sessionsStore.cActiveSession!.viewerStore.board.part.endNotDiagnosticMsg())
      })
      const { width, height } = (await page.locator('[data-shown]').boundingBox())!
      await page.evaluate(() => root!.sessionsStore.cActiveSession!.viewerStore.board.part.close())
      const alone = await withBarePage(page, slices, async bare => {
        await bare.bringToFront()
        const turn = () => bare.evaluate(([width, height]) => globalThis.bare.turn(width, height), [width, height])
        return goThrough(bare, '#screen', turn)
      })
      const isHeld = behind <= MAX_BEHIND && longest <= MAX_FRAME_MS
      const verdict = `${isHeld ? 'within' : 'BEYOND'} the limits of ${MAX_BEHIND} images and ${MAX_FRAME_MS} ms`
      const comparison = `the toolkit alone: ${alone.behind} images, ${alone.longest} ms`
      return { value: behind, unit: `images behind at most, longest frame ${longest} ms: ${verdict} (${comparison})` }
    }),
} satisfies Measurements
