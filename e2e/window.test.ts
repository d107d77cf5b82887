/*
 * Works the window around the panels as a person would: questions, menu, accounts, appearance,
 * keyboard and narrow or Arabic layouts. Each test opens a page of its own through the shared
 * `app`, acts with mouse and keys, and reads the outcome from the page or through `inside`. Much
 * of it settles late, so values are polled until they fit, and `still` or `readStillBox` serve
 * where a value or a place must have come to rest.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

/**
 * Found by its accessible name, so a dialog with another title is not mistaken for it.
 */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
const openMenu = (page: Page) => page.getByRole('button', { name: 'Menu' }).click()
const readSessionCount = async (page: Page) => (await inside.readUsers(page)).length

/** Signs somebody in beside those who are there already. */
async function addAccount(page: Page, user: string) {
  // The new account comes to the front, as the test with three accounts checks.
  await openMenu(page)
  await page.getByRole('button', { name: 'Add an account' }).first().click()
  await app.signIn(page, user)
}

test('what a session asks is answered one by one, from the top; the introduction wears the look of the app', async () => {
  const page = await app.open()
  await app.openSession(page, 'anna')
  // The introduction must be asked about before the news arrives, or the order below would prove
  // nothing.
  await dialog(page, 'Watch the introduction?').waitFor()
  await inside.setLook(page, { dark: true })
  await inside.bringNews(page) // they lie above what is there already
  for (const name of ['Read the news?', 'Watch the introduction?', 'Get the Quorl app']) {
    await dialog(page, name).waitFor()
    // The others wait their turn unseen: never two dialogs at once.
    await expect.poll(() => page.getByRole('dialog').count()).toBe(1)
    // The focus has to move into each new question, or the keys would still go to what lies behind
    // it.
    await expect.poll(() => dialog(page, name).evaluate(box => box.contains(document.activeElement))).toBe(true)
    // Only the introduction is accepted, because its frame is needed below; the others are closed
    // with whichever of the two buttons comes first.
    await dialog(page, name)
      .getByRole('button', { name: name.startsWith('Watch') ? 'OK' : /^(Cancel|OK)$/ })
      .first()
      .click()
  }
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  const introduction = page.frameLocator('iframe[title="First steps"]').locator('body')
  await introduction.getByText('Log in as anna').waitFor()
  const readGround = (body: Locator) => body.evaluate(element => getComputedStyle(element).backgroundColor)
  // The frame is a document of its own and does not inherit the dark ground, so its computed
  // colour is compared with that of the app.
  await expect.poll(() => readGround(introduction)).toBe(await still(page, () => readGround(page.locator('body'))))
})

test('new terms and a new policy are accepted one after the other', async () => {
  const page = await app.enter('new.terms')
  // Returns the way back, which is called at the end so that the renewed policy does not stay.
  const bringBack = await inside.renewPrivacyPolicy(page)
  const terms = dialog(page, 'Terms of use')
  await terms.getByText('(1 / 2)').waitFor()
  // The second press must not accept what nobody has read yet.
  await terms.getByRole('button', { name: 'OK' }).dblclick()
  const policy = dialog(page, 'Privacy policy')
  await policy.waitFor()
  // With the terms accepted only one text is left, so there is nothing more to count.
  await expect.poll(() => policy.getByText('/ 2').count()).toBe(0)
  await policy.getByRole('button', { name: 'OK' }).click()
  await dialog(page, 'Get the Quorl app').waitFor()
  await bringBack()
})

test('three accounts side by side: one leaves, then all, and the sign-in form is back', async () => {
  const page = await app.enter('anna')
  for (const user of ['ben', 'clara']) await addAccount(page, user)
  await openMenu(page)
  // The pressed button is the account in front.
  const accounts = page.getByRole('dialog', { name: 'Menu' }).getByRole('button', { pressed: true })
  await expect.poll(() => accounts.getAttribute('aria-label')).toContain('Clara')
  await page.getByRole('button', { name: 'Appearance' }).click()
  await page.getByRole('button', { name: /^Anna/ }).last().click()
  // Switching the account also closes the page of settings that was open.
  await page.getByRole('region', { name: 'Appearance' }).waitFor({ state: 'hidden' })

  const logout = dialog(page, 'Which accounts do you want to log out?')
  await page.getByRole('button', { name: 'Log out' }).click()
  // Confirmed without choosing anything more, this logs out one account: of three, two are left.
  await logout.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => readSessionCount(page)).toBe(2)
  await openMenu(page)
  await page.getByRole('button', { name: 'Log out' }).click()
  // Now the choice covers both that remain, and the form for signing in comes back.
  await logout.getByText('Log out all accounts').click()
  await logout.getByRole('button', { name: 'OK' }).click()
  await page.getByLabel('Username').waitFor()
  await expect.poll(() => readSessionCount(page)).toBe(0)
})

test('an own colour shows at once, and cancelling brings back the look from before; the text grows on release', async () => {
  const page = await app.open()
  await openMenu(page)
  await page.getByRole('button', { name: 'Appearance' }).click()
  const readLook = () => inside.readLook(page)
  await page.getByRole('button', { name: 'Theme 3' }).click()
  // The starting point for the rest: cancelling has to restore all three values.
  const before = { theme: 'Theme3', color: { hue: 184, saturation: 16 }, dark: false }
  await expect.poll(readLook).toEqual(before)

  const palette = dialog(page, 'Own colour')
  const hue = palette.getByRole('spinbutton')
  await page.getByRole('button', { name: 'Own colour' }).click()
  await hue.fill('200')
  await palette.getByText('Dark mode').click()
  // Seen before OK is pressed, so the choice is shown while the dialog is still open.
  await expect.poll(readLook).toEqual({ theme: 'Custom', color: { hue: 200, saturation: 25 }, dark: true })
  await palette.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(readLook).toEqual(before)

  await page.getByRole('button', { name: 'Own colour' }).click()
  await palette.getByRole('slider').press('ArrowRight')
  await palette.getByRole('button', { name: 'OK' }).click()
  // One step to the right makes 185 out of 184. The dialog therefore began with the restored hue
  // and not with the 200 that was cancelled.
  await expect.poll(readLook).toEqual({ theme: 'Custom', color: { hue: 185, saturation: 25 }, dark: false })

  const readTextSize = () => page.evaluate(() => document.documentElement.style.fontSize)
  const slider = page.getByRole('slider', { name: 'Text size' })
  // The mouse goes by coordinates, so the slider must have stopped moving before they are read.
  const { x, y, width } = await readStillBox(slider)
  await page.mouse.move(x + width / 2, y + 16)
  await page.mouse.down()
  // Several moves on the way, as in a real drag, with the button held down.
  await page.mouse.move(x + width, y + 16, { steps: 3 })
  await expect.poll(() => slider.getAttribute('aria-valuenow')).toBe('4')
  // The slider already stands at 4 while the text keeps its size. Were it to grow now, the slider
  // could move away under the mouse; only letting go makes it 20px.
  expect(await still(page, readTextSize)).toBe('16px')
  await page.mouse.up()
  await expect.poll(readTextSize).toBe('20px')
})

test('an open menu leaves the header in reach and nothing below it; Escape closes it from either', async () => {
  const page = await app.open()
  const menu = dialog(page, 'Menu')
  // The panels lie in `main`, which the focus must not enter while the menu is open.
  const isInPanel = () => page.evaluate(() => Boolean(document.activeElement?.closest('main')))
  await openMenu(page)
  await menu.waitFor()
  // Checked after every press, since the focus could slip in and out again between two looks.
  for (let step = 0; step < 20; step++) {
    await page.keyboard.press('Tab')
    await expect.poll(isInPanel).toBe(false)
  }
  // The focus is now in the header, outside the menu, and Escape has to work from there too.
  await page.getByRole('button', { name: 'Menu' }).focus()
  await page.keyboard.press('Escape')
  await menu.waitFor({ state: 'hidden' })
  for (let step = 0; step < 3; step++) await page.keyboard.press('Tab')
  // With the menu gone, the way into the panel is free again.
  await expect.poll(isInPanel).toBe(true)
})

test('in a narrow window the logo makes room for the openers, and the settings page covers the list', async () => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 } })
  const openers = page.locator('header nav')
  // Compares the full width of the strip, including what is cut off, with the room its parent has.
  const fits = () => openers.evaluate(strip => strip.scrollWidth <= strip.parentElement!.clientWidth)
  const logo = page.locator('header > svg')
  await expect.poll(() => logo.count()).toBe(1)
  await expect.poll(fits).toBe(true)
  // Each panel opened adds an opener to the header, until there is no room for the logo.
  for (const panel of ['Add an account', 'Jobs']) {
    await openMenu(page)
    await page.getByRole('button', { name: panel, exact: true }).first().click()
  }
  await expect.poll(() => logo.count()).toBe(0)
  await expect.poll(fits).toBe(true)

  const item = page.getByRole('button', { name: 'Help and feedback' })
  await openMenu(page)
  await item.waitFor()
  await openers.getByRole('button', { name: 'Dialog' }).click()
  // Using an opener also takes the menu away, so it has to be opened again below.
  await item.waitFor({ state: 'detached' })
  await openMenu(page)
  await item.click()
  // Covered but still there: the first Escape uncovers it and returns the focus to it, and the
  // second closes the menu.
  await expect.poll(() => item.isVisible()).toBe(false)
  await page.keyboard.press('Escape')
  await expect.poll(() => item.evaluate(button => button === document.activeElement)).toBe(true)
  await page.keyboard.press('Escape')
  await expect.poll(() => item.count()).toBe(0)
})

test('in Arabic a line begins at the right, even when it holds nothing but a link', async () => {
  const page = await app.enter('anna')
  await inside.setLook(page, { language: 'ar' })
  // From here on the buttons bear their Arabic names.
  await page.getByRole('button', { name: 'القائمة' }).click()
  await page.getByRole('button', { name: 'المساعدة والملاحظات' }).click()
  const terms = page.getByRole('listitem').filter({ hasText: 'شروط الاستخدام' })
  const line = await readStillBox(terms)
  const link = await readStillBox(terms.getByRole('link'))
  // Compares the right edges; with 0 digits they may be less than half a pixel apart.
  expect(link.x + link.width).toBeCloseTo(line.x + line.width, 0)
})
