/*
 * Opens web pages in tabs of the app and checks what they keep, what they hear from the window and
 * what is left of them for the next person. The pages are small texts served in place of the real
 * addresses: one for the study search, one for a roster on another site. `openPanel` has to come
 * first, as it sets up these answers before it opens the panel; a bookmark must then be added
 * before its tab can be opened.
 */
import type { Page } from 'playwright-core'
import { TABRIX_PAGE } from 'src/core/study-search/messages'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { answerRequests } from './used-pages.ts'
import { still } from './waiting.ts'

const app = setUpApp()

/**
 * The label encloses the field, so the field can be found by the word Patient, and a fresh load
 * always leaves it empty.
 */
const SEARCH = '<html lang="en"><title>Tabrix</title><label>Patient <input></label></html>'
/** What the search does, in a few lines: it introduces itself and keeps what it hears. */
const TALKING_SEARCH = `<html lang="en"><title>Tabrix</title><script>
  heard = []
  addEventListener('message', ({ data, origin }) => heard.push([data.type, origin === location.origin]))
  parent.postMessage({ type: 'Init' }, location.origin)
</script></html>`
/** Asks for the same, and for a login in the clear. */
const IMPOSTOR = `<title>Duty roster</title><script>
  heard = []
  addEventListener('message', ({ data }) => heard.push(data.type))
  parent.postMessage({ type: 'Init' }, '*')
  parent.postMessage({ type: 'EncryptCredentialsOut', payload: { requestId: '1', username: 'a', password: 'b' } }, '*')
</script>`
/**
 * The browser is expected to refuse this jump; the catch keeps the refusal from becoming an
 * uncaught error in the page.
 */
const ROSTER = `<title>Duty roster</title><button onclick="try { top.location = 'about:blank' } catch {}">Leave</button>`

/** A hospital's own page, on another site than the app. */
const ROSTER_URL = 'http://roster.example/#/week'

async function openPanel(page: Page, search = SEARCH, roster = ROSTER) {
  // The part of `ROSTER_URL` after the # is never sent to a server, so the address answered here
  // goes without it.
  for (const [address, body] of [
    [`**${TABRIX_PAGE}`, search],
    ['http://roster.example/', roster],
  ])
    await answerRequests(page, address, route => route.fulfill({ contentType: 'text/html', body }))
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  return page.locator('[data-panel=WebApps]')
}

/**
 * Both opening a tab and adding a bookmark start from this dialog.
 */
const openBookmarks = (page: Page) =>
  page.locator('[data-panel=WebApps]').getByRole('button', { name: 'Bookmarks' }).click()

async function openTab(page: Page, name: string) {
  await openBookmarks(page)
  await page.getByRole('dialog').getByRole('button', { name }).click()
}

async function addBookmark(page: Page) {
  await openBookmarks(page)
  await page.getByRole('button', { name: 'Add bookmark' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Duty roster')
  await page.getByRole('textbox', { name: 'Address' }).fill(ROSTER_URL)
  await page.keyboard.press('Enter')
}

test('a page keeps what was entered while other tabs, panels and accounts are in front', async () => {
  const page = await app.enter('anna')
  const panel = await openPanel(page)
  await openTab(page, 'Tabrix')
  // Looked up anew at each use, so it can be asked about while the frame is hidden. If the frame
  // had been loaded again meanwhile, the field would be empty.
  const patient = page.frameLocator('iframe[title=Tabrix]').getByLabel('Patient')
  await patient.fill('Weber')

  await addBookmark(page)
  await openTab(page, 'Duty roster')
  // The window stays, whatever a page from elsewhere does.
  app.expectError(/Unsafe attempt to initiate navigation|frame attempting navigation/)
  await page.frameLocator('iframe[title="Duty roster"]').getByRole('button', { name: 'Leave' }).click()
  // The same button that opened the panel now closes it.
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  await panel.waitFor({ state: 'hidden' })

  await inside.openSignIn(page)
  await app.openSession(page, 'ben')
  await expect.poll(() => inside.readUsers(page)).toEqual([app.idOf('ben'), app.idOf('anna')])
  // With ben in front, nothing of anna's page may be seen.
  await expect.poll(() => patient.isVisible()).toBe(false)
  await inside.activate(page, app.idOf('anna'))

  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  // The tab may be offered by its own name or behind a button for the open tabs, so either will
  // do.
  await panel
    .getByRole('button', { name: /Tabrix|Open tabs/ })
    .first()
    .click()
  const listed = page.getByRole('dialog').getByRole('button', { name: 'Tabrix' })
  // Gives 'open', 'listed' or false; the poll below waits until it is one of the first two.
  const findWay = async () => ((await patient.isVisible()) ? 'open' : (await listed.isVisible()) && 'listed')
  await expect.poll(findWay).toBeTruthy()
  // One more click is needed only if the tab is merely listed.
  if ((await still(page, findWay)) === 'listed') await listed.click()
  await expect.poll(() => patient.isVisible()).toBe(true)
  await expect.poll(() => patient.inputValue()).toBe('Weber')

  // Until somebody wants it afresh.
  await panel.getByRole('button', { name: 'More options' }).click()
  await page.getByRole('menuitem', { name: 'Reload' }).click()
  // An empty field after the reload also shows that 'Weber' had been kept by the living page and
  // is not filled in again.
  await expect.poll(() => patient.inputValue()).toBe('')
})

test('the window talks to the study search, and to no page that speaks like it', async () => {
  const page = await app.enter('anna')
  await openPanel(page, TALKING_SEARCH, IMPOSTOR)
  await addBookmark(page)
  await openTab(page, 'Duty roster')
  const read = async (name: string) => {
    // Attached is enough, since a tab in the background has a frame that is not visible.
    const frame = await (await page.waitForSelector(`iframe[title="${name}"]`, { state: 'attached' })).contentFrame()
    return frame!.evaluate(() => (globalThis as { heard?: unknown }).heard)
  }
  // `heard` is undefined until the script has run, so an empty list proves that the impostor has
  // started and got no answer.
  await expect.poll(() => read('Duty roster')).toEqual([])
  await openTab(page, 'Tabrix')
  const answers = ['UpdateEnvironment', 'UpdateUserId', 'UpdateLanguage', 'UpdateTheme']
  // Order counts here, and each message must come from the page's own origin.
  await expect.poll(() => read('Tabrix')).toEqual(answers.map(type => [type, true]))
  // Asked again now that the search has its answers, in case they went to every frame.
  expect(await still(page, () => read('Duty roster'))).toEqual([])
})

test('who signs in next is not in the web pages as the one before', async () => {
  const records =
    '<title>Records</title><p></p><script>p = document.querySelector("p")\n' +
    'p.textContent = localStorage.user ?? "Nobody"\nlocalStorage.user = "Dr. Lindner"</script>'
  const page = await app.enter('anna')
  const user = page.frameLocator('iframe[title="Duty roster"]').locator('p')
  const open = async () => {
    await openPanel(page, SEARCH, records)
    await addBookmark(page)
    await openTab(page, 'Duty roster')
  }
  await open()
  // The script shows the name it finds first and stores its own afterwards, so the first visit
  // finds nobody.
  await expect.poll(() => user.textContent()).toBe('Nobody')
  await page.locator('[data-panel=WebApps]').getByRole('button', { name: 'More options' }).click()
  await page.getByRole('menuitem', { name: 'Reload' }).click()
  // Proves that the page can store something at all; without this, the last check would pass for
  // nothing.
  await expect.poll(() => user.textContent()).toBe('Dr. Lindner')

  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Log out' }).click()
  // A mark that does not survive a reload: once it is gone, the window has been loaded afresh and
  // the form below belongs to the new page.
  await page.evaluate(() => Object.assign(globalThis, { isUsed: true }))
  await page.getByRole('dialog', { name: 'Log out?' }).getByRole('button', { name: 'OK' }).click()
  await page.waitForFunction(() => !('isUsed' in globalThis))
  await page.getByLabel('Username').waitFor()
  await app.signIn(page, 'ben')
  // The answers and the bookmark are set up again for ben, with the same address, so only what was
  // stored could give anna away.
  await open()
  await expect.poll(() => user.textContent()).toBe('Nobody')
})
