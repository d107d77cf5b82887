/*
 * Tests who is signed in and where: several accounts in one window, several tabs, restarts of the
 * desktop app, and new versions. `addSession` brings accounts in one after another, and the tests
 * then disturb the connection, the tab or the shell and check who is left. Absence is checked
 * through `still`, while expected changes are polled. The desktop test hands one data directory
 * from shell to shell, so each has to be closed before the next one starts.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Shell } from '../shell/start.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { startTestShell } from './test-shell.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

/** Signs somebody in beside those who are there already. */
async function addSession(page: Page, user: string) {
  await page.getByRole('button', { name: 'Menu' }).waitFor()
  // With nobody signed in the form is there already; otherwise it has to be opened first. The
  // count also tells how many must be online afterwards.
  const count = (await inside.readUsers(page)).length
  if (count) await inside.openSignIn(page)
  await app.openSession(page, user)
  await inside.waitUntilOnline(page, count + 1)
}

test('two people in one window see each other come and go, also after the connection broke again and again', async () => {
  const page = await app.openForm()
  app.expectError(/WebSocket|ERR_|status of 5/)
  await addSession(page, 'anna')
  await addSession(page, 'ben')
  const [anna, ben] = [app.idOf('anna'), app.idOf('ben')]
  // The first reader tells what anna hears of ben, the second what ben hears of anna; the checks
  // below rely on this order.
  const readers = [await inside.watchStatus(page, anna, ben), await inside.watchStatus(page, ben, anna)]
  const readHeard = () => Promise.all(readers.map(read => read()))
  await expect.poll(readHeard).toEqual([[true], [true]])

  const endHurry = await inside.hurryReconnection(page)
  const countRegistrations = async () =>
    (await app.control<{ path: string }[]>('GET requests')).filter(({ path }) => path.endsWith('/confirm_token')).length
  for (let count = 0; count < 5; count++) {
    // The count must have settled first, or a late registration of the previous round would be
    // taken for one of this round.
    const before = await still(page, countRegistrations)
    await app.control('POST drop-sockets', {})
    // Both accounts register again, one request each: from 2 the count goes to 4, then to 6.
    await expect.poll(countRegistrations).toBe(before + 2)
    await expect.poll(() => page.locator('[data-panel]').count()).toBeGreaterThan(0)
  }
  await app.restartServer()
  // The restarted server counts from nothing, so 2 is the whole number here and not an increase.
  await expect.poll(countRegistrations).toBe(2) // until then the page may believe in the old connection
  await inside.waitUntilOnline(page, 2)
  const readLast = async () => (await readHeard()).map(states => states.at(-1))
  await expect.poll(readLast).toEqual([true, true]) // each hears of the other a moment after the registration
  await endHurry()

  await inside.signOut(page, ben)
  await expect.poll(async () => (await readLast())[0]).toBe(false)
  await expect.poll(() => inside.readUsers(page)).toEqual([anna])
})

test('a second tab says that the app runs already; the first one goes on', async () => {
  const page = await app.enter('anna')
  const second = await page.context().newPage()
  await second.goto('/')
  await second.getByText('The device is already in use').waitFor()
  expect(await still(second, () => inside.isRunning(second))).toBe(false)
  expect(await outcomeOf(inside.checkStorage(page))).toEqual([true, '', 'text'])

  // Once the first tab is gone, the button in the second one must lead to the sign-in form.
  await page.close({ runBeforeUnload: false })
  await second.getByRole('button').click()
  await second.getByLabel('Username').waitFor()
})

test('of two tabs opened at the same moment exactly one runs', async () => {
  // The blank page only supplies a browser context. Both tabs share its storage, and neither has a
  // head start.
  const blank = await app.open('about:blank')
  const tabs = await Promise.all([0, 1].map(() => blank.context().newPage()))
  await Promise.all(tabs.map(tab => tab.goto('/')))
  const state = (tab: Page) =>
    Promise.race([
      tab
        .getByLabel('Username')
        .waitFor()
        .then(() => 'runs'),
      tab
        .getByText('The device is already in use')
        .waitFor()
        .then(() => 'waits'),
    ])
  const states = await outcomeOf(Promise.all(tabs.map(state)))
  // Which tab wins is left to chance, so the answers are sorted before they are compared.
  expect(states.sort()).toEqual(['runs', 'waits'])
})

test('a reload keeps the tab the only one', async () => {
  const page = await app.open()
  // At each reload the page that leaves must make room for its successor, which would otherwise
  // take itself for a second tab. Several rounds give a rare clash more chances to show.
  for (let count = 0; count < 5; count++) {
    await page.reload()
    await expect.poll(() => page.getByLabel('Username').isVisible()).toBe(true)
  }
})

test('the desktop app brings back who did not sign out, the same one active and the panels as wide', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorl-sessions-'))
  let shell: Shell | undefined
  // Closes the former shell before a new one opens the same directory. A count of 0 means that
  // nobody is expected, so there is nothing to wait for.
  const start = async (count: number) => {
    await shell?.close()
    shell = await startTestShell({ url: app.url, dataDir })
    if (count) await inside.waitUntilOnline(shell.page, count)
    return shell.page
  }
  try {
    const first = await start(0)
    for (const user of ['anna', 'ben', 'clara']) await addSession(first, user)
    await inside.activate(first, app.idOf('ben'))
    const home = '[data-panel=Home]'
    const readWidth = (page: Page) => page.locator(home).evaluate((cell: HTMLElement) => cell.offsetWidth)
    // One press of the arrow key narrows the panel by 16 pixels, for example from 320 to 304.
    const width = (await still(first, () => readWidth(first))) - 16
    await first.locator(`${home} > button`).press('ArrowLeft')
    await expect.poll(() => readWidth(first)).toBe(width)
    // Written in the background.
    const stored = { logins: 3, lastUser: app.idOf('ben'), panels: { Home: width } }
    // The next start closes this shell, so everything has to be stored before that.
    await expect.poll(() => inside.readStored(first)).toMatchObject(stored)

    const second = await start(3)
    await expect.poll(async () => (await inside.readUsers(second))[0]).toBe(app.idOf('ben'))
    await expect.poll(() => readWidth(second)).toBe(width)
    await inside.signOut(second, app.idOf('ben'))
    await expect.poll(() => inside.readUsers(second)).not.toContain(app.idOf('ben'))

    const third = await start(2)
    const remaining = [app.idOf('anna'), app.idOf('clara')].sort()
    await expect.poll(async () => (await inside.readUsers(third)).sort()).toEqual(remaining)
    await inside.signOutAll(third)
    await (await start(0)).getByLabel('Username').waitFor()
  } finally {
    // The shell goes first, as it still uses the directory that is removed next.
    await shell?.close()
    await rm(dataDir, { recursive: true, force: true })
  }
})

test('a required version reloads the page once; when the old page is still served, it asks', async () => {
  const page = await app.open('/?a=1#b')
  await page.getByLabel('Username').waitFor()
  let loads = 0
  // Counting starts only after the form is there, so the first opening is not included.
  page.on('load', () => loads++)
  await app.control('POST versions', { min: '99.0.0', minSilent: '99.0.0', max: '99.0.0' })
  await page.getByText('99.0.0').waitFor()
  // Leaves time for a second reload, which would raise the count to 2. Polling alone would be
  // content with the first.
  await page.waitForTimeout(2000)
  await expect.poll(() => loads).toBe(1)
  // The reload keeps the query and the fragment and adds a number, as in "/?a=1&t=123#b".
  await expect.poll(() => page.url()).toMatch(/\/\?a=1&t=\d+#b$/)
})

test('a version that comes by itself waits while somebody is signed in, also where the old files are gone', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  app.expectError(/404/)
  // From now on the files of the running version cannot be fetched, as after a new one has
  // replaced them.
  await page.route('**/assets/**', route => route.fulfill({ status: 404 }))
  await app.control('POST versions', { min: '98.0.0', minSilent: '98.0.0', max: '98.0.0' })
  await inside.waitForUpdate(page)
  // The update is known by now, but its number must not appear while anna is signed in.
  expect(await still(page, () => page.getByText('98.0.0').count())).toBe(0)
})
