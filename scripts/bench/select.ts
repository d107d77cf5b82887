/*
 * Measures how long a select with 5,000 options takes to show the effect of a click or a typed
 * letter. withSelect opens the gallery and installs listeners that put one time per event into a
 * list in the page; the measurements trigger the events and collect the times through takeTimes.
 * Each event's time has to be collected before the next event, or the two would be mixed up.
 */
import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { startTestGallery } from '../test-gallery.ts'

const RUNS = 15
const TEXT = 'clinic 4'

/** Measures in the page: from the event that the browser receives to the frame that shows its effect. */
async function withSelect(measure: (page: Page) => Promise<number[]>) {
  const { url, browser, close } = await startTestGallery()
  try {
    const page = await browser.newPage()
    await page.goto(url)
    await page.getByLabel('5,000 clinics').waitFor()
    await page.evaluate(() => {
      // Other sections of the gallery move all the time and would be measured too.
      for (const section of document.querySelectorAll('section')) {
        section.hidden = !section.textContent?.includes('5,000 clinics')
      }
      const times: number[] = []
      Object.assign(globalThis, { times })
      // Opening the list is timed from `mousedown`, typing from `beforeinput`. Listening on the
      // window in the capture phase comes ahead of the handlers on the elements themselves.
      for (const type of ['mousedown', 'beforeinput']) {
        addEventListener(
          type,
          ({ timeStamp }) => {
            // The first task after a frame's callbacks runs when the frame is drawn.
            requestAnimationFrame(() => {
              const { port1, port2 } = new MessageChannel()
              // An event's timeStamp and performance.now() count from the same origin, so their
              // difference is the delay, including any wait before the handlers ran.
              port1.onmessage = () => times.push(performance.now() - timeStamp)
              port2.postMessage(null)
            })
          },
          true,
        )
      }
    })
    return { value: median(await measure(page)), unit: 'ms' }
  } finally {
    await close()
  }
}

/**
 * Waits until enough times are there, then takes them all and empties the list in the same step,
 * so none is lost or returned twice.
 */
const takeTimes = (page: Page, count: number) =>
  page
    .waitForFunction(wanted => {
      const { times } = globalThis as unknown as { times: number[] }
      return times.length >= wanted && times.splice(0)
    }, count)
    .then(handle => handle.jsonValue() as Promise<number[]>)

export default {
  'select-5000': () =>
    withSelect(async page => {
      const times: number[] = []
      for (let run = 0; run < RUNS; run++) {
        await page.getByLabel('5,000 clinics').click()
        await page.getByRole('option').first().waitFor()
        times.push(...(await takeTimes(page, 1)))
        // Closes the list, so that the next click opens it again.
        await page.keyboard.press('Escape')
      }
      return times
    }),

  'select-5000-letter': () =>
    withSelect(async page => {
      const times: number[] = []
      for (let run = 0; run < RUNS; run++) {
        await page.getByLabel('5,000 clinics').click()
        // Discards the time of the opening click, which would otherwise be taken for the first
        // letter's.
        await takeTimes(page, 1)
        // Eight characters in fifteen runs give 120 times. Each one is awaited before the next
        // key, so every letter is measured on a list that shows the previous one.
        for (const letter of TEXT) {
          await page.keyboard.press(letter === ' ' ? 'Space' : letter)
          times.push(...(await takeTimes(page, 1)))
        }
        await page.keyboard.press('Escape')
      }
      return times
    }),
} satisfies Measurements
