/*
 * Measures the list of chats and contacts in a real browser: where its rows stand, what a touch
 * meets, what stays in sight and where keys take the focus. Each test signs anna in through the
 * one `app`, all but one by way of openHome, which also fills the database. The tests then change
 * the tab, language or text size and read boxes or the focus inside the page. Most readings are
 * polled, since the page may still be moving after an action. A reading that serves as reference
 * has to be taken before the action it is compared across.
 */
import type { BrowserContextOptions, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { LANGUAGE_OPTIONS } from '../src/core/language/languages.ts'
import { samplePeople } from '../scripts/sample-people.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { readStillBox, still } from './waiting.ts'

/**
 * Called once while the file loads, because it registers the hooks that prepare a stage for each
 * test. Without flags, the browser is the one that other files use, too.
 */
const app = setUpApp()
const PHONE = { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true }
/**
 * In CSS pixels, for both the height of a row and the reach of a touch: four rows are 4 * 44 =
 * 176, and the reach is 44 / 2 - 2 = 20 to each side.
 */
const FINGER = 44

/** Anna's list of chats with so many people. */
async function openHome(people: number, options: BrowserContextOptions): Promise<{ page: Page; home: Locator }> {
  const page = await app.enter('anna', options)
  await inside.fillDatabase(page, samplePeople(people, 'none'))
  const home = page.locator('[data-panel=Home]')
  // Later measurements with evaluateAll take what is there without waiting, so at least one row
  // has to exist by now.
  await home.getByRole('listitem').first().waitFor()
  return { page, home }
}

/**
 * The locator looks for the nth row anew at each click, so this picks different people only as
 * long as picking leaves the rows in their order.
 */
const pick = async (home: Locator, count: number) => {
  for (let i = 0; i < count; i++) await home.getByRole('listitem').nth(i).locator('[class*=avatar]').first().click()
}

/** What a finger misses though it comes down less than half its width from the middle. */
const findMissed = (home: Locator) =>
  home.locator('button, [role=button]').evaluateAll(
    (targets, reach) => {
      const panel = targets[0].closest('[data-panel]')!.getBoundingClientRect()
      return targets.flatMap(target => {
        const { left, right, top, bottom } = target.getBoundingClientRect()
        const [x, y] = [(left + right) / 2, (top + bottom) / 2]
        const isInSight = left >= panel.left && right <= panel.right && bottom <= panel.bottom
        // elementFromPoint gives whatever lies on top. A target whose own middle is covered, or
        // that reaches out of the panel, is passed over and not reported as missed.
        if (!isInSight || !target.contains(document.elementFromPoint(x, y))) return []
        // Left, right, above and below: with a reach of 20, a target around (100, 50) is tried at
        // (80, 50), (120, 50), (100, 30) and (100, 70).
        const points = [x - reach, x + reach].map(end => [end, y]).concat([y - reach, y + reach].map(end => [x, end]))
        const isMet = points.every(([x, y]) => target.contains(document.elementFromPoint(x, y)))
        // The label goes into the result so that a failed comparison with the empty list names the
        // target.
        return isMet ? [] : (target.getAttribute('aria-label') ?? target.textContent)
      })
    },
    FINGER / 2 - 2,
  )

test('on a phone, four rows stand above the first person, and a finger meets every target', async () => {
  const { home } = await openHome(8, PHONE)
  await pick(home, 3)
  await home
    .getByRole('button', { name: /^Delete: / })
    .nth(2)
    .waitFor({ state: 'attached' })
  const panel = await readStillBox(home)
  for (const tab of ['Chats', 'Contacts']) {
    await home.getByRole('tab', { name: tab }).click()
    if (tab === 'Contacts') await inside.fillContactBook(home.page(), ['Person 1', 'Person 2'])
    // Relative to the panel, so that only what stands between its top and the list counts. The tab
    // comes along to tell which of the two failed.
    const readPlace = async () => [tab, (await readStillBox(home.getByRole('list'))).y - panel.y]
    await expect.poll(readPlace).toEqual([tab, 4 * FINGER])
    await expect.poll(() => still(home.page(), () => findMissed(home))).toEqual([])
  }
})

test('filters and contact books stand side by side in each language', async () => {
  const { page, home } = await openHome(2, PHONE)
  await home.getByRole('tab', { name: 'Contacts' }).click()
  for (const { value: language } of LANGUAGE_OPTIONS) {
    await inside.setLook(page, { language })
    await page.locator(`html[lang=${language}]`).waitFor({ state: 'attached' })
    const readRow = async () => {
      // A DOMRect keeps its numbers in getters, which get lost on the way out of the page; toJSON
      // makes a plain object of it.
      const boxes = await home
        .locator(':has(> * > [data-book]) > * > [data-book], [aria-haspopup=menu][aria-expanded]')
        .evaluateAll(tools => tools.map(tool => tool.getBoundingClientRect().toJSON() as DOMRect))
      // The last box sets the line. One that wrapped onto another line has a different top and
      // drops out, which makes the count fall short of five.
      const row = boxes.filter(({ top }) => top === boxes.at(-1)!.top)
      // Works for both reading directions, as the larger difference is the real gap. Boxes at 0–40
      // and 44–84 give 4 in either order; 0–40 and 36–76 give -4, an overlap.
      const gaps = row.slice(1).map((box, i) => Math.max(box.left - row[i].right, row[i].left - box.right))
      return [language, row.length, gaps.filter(gap => gap < 0)]
    }
    await expect.poll(() => still(page, readRow)).toEqual([language, 5, []])
  }
})

test('the largest text has room in each row, and the lines of two panels meet', async () => {
  const { page, home } = await openHome(20, { viewport: { width: 1440, height: 900 } })
  const addressees = await readStillBox(page.getByRole('button', { name: 'To', exact: true }))
  const tabs = await readStillBox(home.getByRole('tablist'))
  expect([addressees.y, addressees.height]).toEqual([tabs.y, tabs.height])

  await inside.setLook(page, { textSize: 'ExtraLarge' })
  const readRows = () =>
    home.getByRole('listitem').evaluateAll(rows =>
      rows.slice(0, 5).map(row => {
        const lines = [...row.querySelectorAll('[class*=center] > *')].map(line => line.getBoundingClientRect())
        const { top, bottom } = row.getBoundingClientRect()
        // The tighter of the two margins: a row from 0 to 60 with lines from 8 to 50 has min(8,
        // 10) = 8 free.
        return { top, bottom, free: Math.min(lines[0].top - top, bottom - lines.at(-1)!.bottom) }
      }),
    )
  await expect.poll(async () => Math.min(...(await readRows()).map(({ free }) => free))).toBeGreaterThan(4)
  const rows = await still(page, readRows)
  // Each row has to begin exactly where the one before ends, so neither a gap nor an overlap
  // passes.
  expect(rows.slice(1).map(({ top }) => top)).toEqual(rows.slice(0, -1).map(({ bottom }) => bottom))
})

test('on a phone with the largest text, the chosen directory stays in sight, whichever way the row is read', async () => {
  const page = await app.enter('anna', PHONE)
  const directory = page.locator('[data-panel=Home] [aria-current]:not([data-book])')
  await inside.setLook(page, { textSize: 'ExtraLarge' })
  await page.getByRole('tab', { name: 'Contacts' }).click()
  await page.getByRole('button', { name: 'Directory' }).click()
  // One language for each reading direction, since the row may run out of sight at either edge.
  for (const language of ['en', 'ar'] as const) {
    await inside.setLook(page, { language })
    await page.locator(`html[lang=${language}]`).waitFor({ state: 'attached' })
    const isInSight = async () => {
      const { x, width } = await readStillBox(directory)
      return x >= 0 && x + width <= PHONE.viewport.width
    }
    await expect.poll(isInSight).toBe(true)
  }
})

test('an e-mail address is added while the chosen people stay in sight and every row where it was', async () => {
  const { page, home } = await openHome(8, PHONE)
  await pick(home, 2)
  const tag = home.getByRole('button', { name: /^Delete: / }).first()
  const readPlaces = async () => [await readStillBox(tag), await readStillBox(home.getByRole('list'))]
  // Places read during the animation would be no reference for the comparisons below.
  await expect.poll(() => home.evaluate(panel => panel.getAnimations({ subtree: true }).length)).toBe(0) // they grow in
  const before = await readPlaces()
  await home.getByRole('button', { name: 'Add an e-mail address' }).click()
  const field = home.getByRole('textbox', { name: 'E-mail address' })
  await field.fill('practice@example.org')
  // Not polled: opening and filling the field must not have moved anything at this moment.
  expect(await readPlaces()).toEqual(before)
  await field.press('Enter')
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.getAttribute('aria-label')))
    .toBe('Add an e-mail address')
  await home.getByRole('button', { name: 'Delete: practice@example.org' }).waitFor({ state: 'attached' })
  // Polled, unlike above, as the new tag may need a moment to settle.
  await expect.poll(readPlaces).toEqual(before)
})

test('the keyboard goes along lists and tabs, and leaves each by one press of Tab', async () => {
  const { page, home } = await openHome(200, { viewport: { width: 1200, height: 800 } })
  const readFocus = () =>
    page.evaluate(() => {
      const focused = document.activeElement!
      const list = focused.closest('[role=list], [role=tablist]')
      const row = focused.closest('[role=listitem]')
      // Every button of a row gives the same name, the text of the whole row; only the label tells
      // them apart. The place is empty outside of lists and tabs.
      return { place: list?.role ?? '', name: (row ?? focused).textContent, label: focused.getAttribute('aria-label') }
    })
  await home.getByRole('tab', { name: 'Chats' }).focus()
  await page.keyboard.press('ArrowRight')
  await expect.poll(readFocus).toMatchObject({ place: 'tablist', name: 'Folders' })
  await page.keyboard.press('End')
  await expect.poll(readFocus).toMatchObject({ place: 'tablist', name: 'Contacts' })
  // A single press has to leave the tabs, though the focus stood on one of several.
  await page.keyboard.press('Tab')
  await expect.poll(async () => (await readFocus()).place).not.toBe('tablist')

  await home.getByRole('listitem').first().getByRole('button').first().focus()
  const first = await still(page, readFocus)
  await page.keyboard.press('ArrowDown')
  await expect.poll(async () => (await readFocus()).name).not.toBe(first.name)
  const second = await still(page, readFocus)
  expect(second.place).toBe('list')
  await page.keyboard.press('End')
  await expect.poll(async () => (await readFocus()).name).toContain('patient 199')
  await page.keyboard.press('Home')
  // Compares the label, too: the focus is back on the same button, not just in the same row.
  await expect.poll(readFocus).toEqual(first)

  await page.keyboard.press('ArrowRight')
  await expect.poll(readFocus).toMatchObject({ name: first.name, label: 'More options' })
  await page.keyboard.press('Enter')
  await page.getByRole('menu').waitFor()
  await page.keyboard.press('Escape')
  // Gets to the second row only if closing the menu gave the focus back to the first one.
  await page.keyboard.press('ArrowDown')
  await expect.poll(readFocus).toMatchObject({ name: second.name })
  await page.keyboard.press('Tab')
  await expect.poll(async () => (await readFocus()).place).toBe('')
  await page.keyboard.press('Shift+Tab')
  // Coming back from outside finds the row that was left, not the first of the list.
  await expect.poll(readFocus).toEqual(second)
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await inside.readAddressees(page)).to).not.toBe('')
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute('title'))).toBe('Write a message')
})
