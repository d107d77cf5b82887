/*
 * Checks on a touch screen of 360 by 740 that a finger can press what the app offers, and that
 * taps act where they land. A table of views shares one check: a row's function leads a fresh page
 * to its view, and the page is then searched until it names no target that is too small. The
 * search runs inside the browser and goes by where presses arrive, not by the boxes alone. Two
 * further tests tap through a call and a file in the message field.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()
/** 44, less what a neighbour may lie over. */
const FINGER_PX = 42

/** What a finger may miss, by name. Around its middle each target is followed as far as presses arrive. */
const findSmallTargets = (page: Page) =>
  page.evaluate(least => {
    const reaches = (target: Element, x: number, y: number) => {
      const hit = document.elementFromPoint(x, y)
      // A press on the label around an input counts for the input, as the browser passes it on.
      return Boolean(hit && (target.contains(hit) || hit.closest('label')?.contains(target)))
    }
    // Counts the points on a line through the middle where a press still reaches the target,
    // stepping outwards until one misses. From -20 to 21 makes 42, which is enough; from -20 to 20
    // makes 41, which is reported. Outside the window elementFromPoint gives null, so the walk
    // ends there at the latest.
    const measure = (target: Element, [dx, dy]: readonly [number, number]) => {
      const { x, y, width, height } = target.getBoundingClientRect()
      const isMet = (step: number) => reaches(target, x + width / 2 + dx * step, y + height / 2 + dy * step)
      // Giving back the least lets such a target pass, as 42 is not below 42.
      if (!isMet(0)) return least // covered, or scrolled away
      let [from, to] = [0, 0]
      while (isMet(from - 1)) from--
      while (isMet(to + 1)) to++
      return to - from + 1
    }
    const targets = [...document.querySelectorAll('button, a[href], input, [role=button], [role=tab]')]
    // In a window 740 high, a target whose bottom lies at 698 or lower is left out.
    const isWhole = (target: Element) => target.getBoundingClientRect().bottom < innerHeight - least
    return targets
      .filter(target => isWhole(target) && Math.min(measure(target, [1, 0]), measure(target, [0, 1])) < least)
      .map(target => target.getAttribute('aria-label') ?? target.textContent)
  }, FINGER_PX)

const openMenu = async (page: Page) => {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('dialog', { name: 'Menu' }).waitFor()
}
const openPage = (name: string) => async (page: Page) => {
  await openMenu(page)
  await page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
  await page.getByRole('region', { name }).waitFor()
}

test.each<[string, (page: Page) => Promise<unknown>]>([
  [
    'a chat',
    async page => {
      const text = '<p>The nodule measures 8 mm.</p>'.repeat(3)
      await inside.storeMessages(page, app.idOf('ben'), [{ id: 'message-1', eHtml: text, read: false }])
      await inside.openChat(page, app.idOf('ben'))
      await page.getByRole('button', { name: 'Show more or less' }).waitFor()
    },
  ],
  ['the menu', openMenu],
  ['jobs', openPage('Jobs')],
  ['help', openPage('Help and feedback')],
  ['languages', openPage('Language and time zone')],
  [
    'a call',
    async page => {
      await inside.openSampleConference(page, 2)
      await page.getByRole('figure').last().tap()
      await page.getByRole('button', { name: 'Leave the call' }).waitFor()
    },
  ],
])('a finger meets whatever can be pressed: %s', async (_, open) => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  await open(page)
  await expect.poll(() => still(page, () => findSmallTargets(page))).toEqual([])
})

test('the tap that asks for the controls of a call presses none of them', async () => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  await inside.openSampleConference(page, 2)
  await page.locator('[data-panel=ActiveCall] video').nth(1).waitFor()
  const leave = page.getByRole('button', { name: 'Leave the call' })
  // The button's own computed opacity would stay 1 while the figcaption around it is faded out.
  const readOpacity = () => leave.evaluate(button => getComputedStyle(button.closest('figcaption')!).opacity)
  await expect.poll(readOpacity).toBe('0') // signing in has left a pointer there
  const { x, y, width, height } = await readStillBox(leave)
  // Taps a bare point, without the checks a locator makes first, so it lands even while the
  // controls are invisible.
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2)
  await tap()
  await leave.tap({ trial: true }) // it can be pressed now
  // Two figures still there mean that the first tap did not leave the call. The second one, at the
  // same point, does.
  expect(await still(page, () => page.getByRole('figure').count())).toBe(2)
  await tap()
  await expect.poll(() => page.getByRole('figure').count()).toBe(0)
})

test('a finger opens a file of the message being written, and what can be done with it', async () => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  await inside.openChat(page, app.idOf('ben'))
  const list = { name: 'list.txt', mimeType: 'text/plain', buffer: Buffer.from('Ramipril') }
  await page.locator('input[type=file]').first().setInputFiles(list)
  await getField(page).getByRole('button', { name: 'Actions: list.txt' }).tap()
  await page.getByRole('menuitem', { name: 'Delete' }).waitFor()
  await page.keyboard.press('Escape')
  await getField(page).locator('[data-url]').tap()
  const viewer = page.getByRole('region', { name: 'Viewer' })
  await viewer.getByText('Ramipril').waitFor()
  await expect.poll(() => viewer.isVisible()).toBe(true)
})
