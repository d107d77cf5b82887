import type { Page } from 'playwright-core'
import { TABRIX_PAGE } from 'src/core/study-search/messages'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const SEARCH = '<html lang="en"><title>Tabrix</title><label>Patient <input></label></html>'
const ROSTER = `<title>Duty roster</title><button onclick="try { top.location = 'about:blank' } catch {}">Leave</button>`

/** A hospital's own page, on another site than the app. */
const ROSTER_URL = 'http://roster.example/#/week'

async function openPanel(page: Page) {
  await page.route(`**${TABRIX_PAGE}`, route => route.fulfill({ contentType: 'text/html', body: SEARCH }))
  await page.route('http://roster.example/', route => route.fulfill({ contentType: 'text/html', body: ROSTER }))
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  return page.locator('[data-panel=WebApps]')
}

test('a page keeps what was entered while other tabs, panels and accounts are in front', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  const panel = await openPanel(page)
  const open = async (name: string) => {
    await panel.getByRole('button', { name: 'Bookmarks' }).click()
    await page.getByRole('dialog').getByRole('button', { name }).click()
  }
  await open('Tabrix')
  const patient = page.frameLocator('iframe[title=Tabrix]').getByLabel('Patient')
  await patient.fill('Weber')

  await panel.getByRole('button', { name: 'Bookmarks' }).click()
  await page.getByRole('button', { name: 'Add bookmark' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Duty roster')
  await page.getByRole('textbox', { name: 'Address' }).fill(ROSTER_URL)
  await page.keyboard.press('Enter')
  await open('Duty roster')
  // The window stays, whatever a page from elsewhere does.
  app.expectError(/Unsafe attempt to initiate navigation|frame attempting navigation/)
  await page.frameLocator('iframe[title="Duty roster"]').getByRole('button', { name: 'Leave' }).click()
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  await panel.waitFor({ state: 'hidden' })

  await inside.openSignIn(page)
  await app.openSession(page, 'ben')
  await expect.poll(() => inside.readUsers(page)).toEqual([app.idOf('ben'), app.idOf('anna')])
  await expect.poll(() => patient.isVisible()).toBe(false)
  await inside.activate(page, app.idOf('anna'))

  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  await panel
    .getByRole('button', { name: /Tabrix|Open tabs/ })
    .first()
    .click()
  const listed = page.getByRole('dialog').getByRole('button', { name: 'Tabrix' })
  if (await listed.isVisible()) await listed.click()
  await expect.poll(() => patient.inputValue()).toBe('Weber')
})
