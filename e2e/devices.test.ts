/*
 * Takes one account through the limit on its devices and then through the list in the menu. The
 * first half gives up a device to get connected; the second renames, blocks, unblocks and favours
 * the last one in the list. Those steps build on each other, as the final refusal to block comes
 * from having made that device the favourite.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })

test('who has too many devices gives one up and is connected; the others can be renamed and blocked', async () => {
  // Only apps list the devices, and browsers on a development host.
  const page = await app.open(app.url.replace('127.0.0.1', 'localhost'))
  // Kept per origin, so it can be set only once the page is open under this host name.
  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  await app.openSession(page, 'devices')
  const list = dialog(page, 'You have too many devices').getByRole('listitem')
  await list.nth(2).waitFor()
  await list.first().getByRole('button', { name: 'Delete' }).click()
  const refusal = dialog(page, 'This is your favourite device')
  // Cancel is the only button: the favourite can't be deleted even on request.
  await expect.poll(() => refusal.getByRole('button').count()).toBe(1)
  await refusal.getByRole('button', { name: 'Cancel' }).click()
  await list.last().getByRole('button', { name: 'Delete' }).click()
  await dialog(page, 'Delete this device from the list?').getByRole('button', { name: 'OK' }).click()
  await dialog(page, 'Synchronise this device').getByRole('button', { name: 'Cancel' }).click()
  await app.closePrompt(page)
  await inside.waitUntilOnline(page)

  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Devices' }).click()
  const rows = page.getByRole('region', { name: 'Devices' }).getByRole('listitem')
  await expect.poll(() => rows.count()).toBe(3)
  // Works on the last row each time, so the steps below all concern the device that was renamed.
  const choose = async (action: string) => {
    await rows.last().hover()
    await rows.last().getByRole('button', { name: 'More options' }).click()
    await page.getByRole('menuitem', { name: action, exact: true }).click()
  }
  await choose('Rename')
  await page.keyboard.type('Reception')
  await page.keyboard.press('Enter')
  await rows.getByText('Reception').waitFor()

  let codes = 0
  const typeMailedCode = async () => {
    await dialog(page, 'Please confirm').waitFor()
    codes++
    // Waits for one more mail than before, or the second confirmation could type the code of the
    // first. The newest mail has to come first in the list.
    await expect.poll(async () => (await app.readMails('devices@example.org')).length).toBe(codes)
    const [{ code }] = await app.readMails('devices@example.org')
    await page.keyboard.type(code!)
    await page.keyboard.press('Enter')
    await dialog(page, 'Please confirm').waitFor({ state: 'hidden' })
  }
  await choose('Block')
  await dialog(page, 'Block this device?').getByRole('button', { name: 'OK' }).click()
  await typeMailedCode()
  // Unblocking asks for no code, unlike blocking and changing the favourite.
  await choose('Unblock')
  await dialog(page, 'Unblock this device?').getByRole('button', { name: 'OK' }).click()
  await choose('Make favourite')
  await typeMailedCode()
  await choose('Block')
  await dialog(page, 'This is your favourite device').getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => inside.readFavoriteDevices(page)).toEqual(['Reception'])
})
