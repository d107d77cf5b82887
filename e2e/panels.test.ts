/*
 * Drives the signed-in app in a browser and checks how panels share the window, how their errors
 * stay apart, and what belongs to the account or to the device. Widths are read from the panels
 * that are not inert, and mostly polled, because the layout settles some time after a click.
 * Expected widths are worked out from a reading taken once the layout stands still.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

const cell = (page: Page, panel: string) => page.locator(`[data-panel=${panel}]`)
/**
 * The search stays within the navigation, so buttons of the same name inside a panel do not match.
 */
const opener = (page: Page, name: string) => page.getByRole('navigation').getByRole('button', { name })

/** The widths of the panels that are on the screen. */
const readWidths = (page: Page) =>
  page
    .locator('[data-panel]:not([inert])')
    .evaluateAll((cells: HTMLElement[]) =>
      Object.fromEntries(cells.map(({ dataset, offsetWidth }) => [dataset.panel, offsetWidth])),
    )

test('panels: drag a border, hide and show one, and one at a time in a narrow window', async () => {
  const page = await app.enter('anna', { viewport: { width: 1400, height: 800 } })
  // 320 + 1080 fill the 1400 pixels of the window.
  await expect.poll(() => readWidths(page)).toEqual({ Home: 320, Dialog: 1080 })

  await opener(page, 'Web apps').click()
  const border = cell(page, 'Dialog').getByRole('button', { name: 'Change the width of the panel' })
  // Opening the third panel shifts the border; a position read too early would make the mouse miss
  // it.
  const { x, width } = await readStillBox(border)
  const before = await still(page, () => readWidths(page))
  await page.mouse.move(x + width / 2, 400)
  await page.mouse.down()
  // 60 pixels to the left: Dialog loses what WebApps gains, and Home keeps its width. The steps
  // give the page several moves to follow, as a hand would.
  await page.mouse.move(x + width / 2 - 60, 420, { steps: 4 })
  await page.mouse.up()
  // Had the release not ended the drag, this move would pull the border along and spoil the widths
  // expected below.
  await page.mouse.move(900, 400)
  const dragged = { Home: before.Home, Dialog: before.Dialog - 60, WebApps: before.WebApps + 60 }
  await expect.poll(() => readWidths(page)).toEqual(dragged)

  await opener(page, 'Dialog').click()
  // Only the names are compared while Dialog is hidden; its return must bring back the dragged
  // widths exactly.
  await expect.poll(async () => Object.keys(await readWidths(page))).toEqual(['Home', 'WebApps'])
  await opener(page, 'Dialog').click()
  await expect.poll(() => readWidths(page)).toEqual(dragged)

  // One key press moves the border by 16 pixels, here to the right, so Dialog grows and WebApps
  // shrinks.
  await border.press('ArrowRight')
  const nudged = { ...dragged, Dialog: dragged.Dialog + 16, WebApps: dragged.WebApps - 16 }
  await expect.poll(() => readWidths(page)).toEqual(nudged)

  const fullScreen = cell(page, 'WebApps').getByRole('button', { name: 'Full screen' })
  await fullScreen.click()
  // The other panels are inert during full screen and therefore drop out of the reading.
  await expect.poll(() => readWidths(page)).toEqual({ WebApps: 1400 })
  await fullScreen.click()
  await expect.poll(() => readWidths(page)).toEqual(nudged)

  await page.setViewportSize({ width: 390, height: 800 })
  await expect.poll(() => readWidths(page)).toEqual({ Dialog: 390 })
  await opener(page, 'Home').click()
  await expect.poll(() => readWidths(page)).toEqual({ Home: 390 })
})

test('an error of one panel leaves the others usable', async () => {
  const page = await app.enter('anna', { viewport: { width: 1400, height: 800 } })
  const names = ['First error', 'Second error']
  // Both errors are reported before either is closed, so the second must survive the closing of
  // the first.
  for (const name of names) await inside.reportError(page, 'Dialog', name)
  for (const name of names) {
    const error = cell(page, 'Dialog').getByRole('dialog', { name })
    await error.waitFor()
    // This click would time out if the open error covered or blocked the navigation.
    await opener(page, 'Web apps').click()
    await error.getByRole('button', { name: 'Cancel' }).click()
  }
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})

test('new terms come before everything else, and who declines them is signed out', async () => {
  const page = await app.enter('new.terms')
  const terms = page.getByRole('dialog', { name: 'Terms of use' })
  // The wait starts together with the click; started afterwards, it could miss a page that has
  // opened already.
  const [document] = await Promise.all([
    page.context().waitForEvent('page'),
    terms.getByRole('link', { name: 'Terms of use' }).click(),
  ])
  await document.waitForURL('**/legal/en.html*')
  await terms.getByRole('button', { name: 'Cancel' }).click()

  // Signing in on the same page works only if declining has signed the user out. The terms must
  // then come again.
  await app.signIn(page, 'new.terms')
  await terms.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('dialog', { name: 'Get the Quorl app' }).getByRole('button').click()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
})

test('language and look belong to the account; signed out, the device has its own', async () => {
  const page = await app.open()
  const menu = page.getByRole('button', { name: 'Menu' })
  await menu.click()
  await page.getByRole('button', { name: 'Appearance' }).click()
  await page.getByText('Dark mode').click()
  const isDark = () => page.evaluate(() => document.body.classList.contains('darkTheme'))
  await expect.poll(isDark).toBe(true)
  await menu.click()

  await app.signIn(page, 'anna')
  // The dark look was chosen while signed out, so it must not carry over to the account.
  await expect.poll(isDark).toBe(false)
  await menu.click()
  await page.getByText('Connected').waitFor()
  await page.getByRole('button', { name: 'Web apps' }).press('Escape') // the header stays in reach
  await page.getByText('Connected').waitFor({ state: 'detached' })
  await menu.click()
  await page.getByRole('button', { name: 'Language and time zone' }).click()
  await page.getByLabel('Interface language').click()
  await page.getByRole('option', { name: 'Deutsch' }).click()
  // Finding the button by its German name also shows that the new language took effect without a
  // reload.
  await page.getByRole('button', { name: 'Abmelden' }).click()
  await page.keyboard.press('Enter')
  // The English label shows that the device's own language is back, as the dark look is below.
  await page.getByLabel('Username').waitFor()
  await expect.poll(isDark).toBe(true)
})
