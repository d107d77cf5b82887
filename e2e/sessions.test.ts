import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Shell, startShell } from '../shell/start.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

/** Who is signed in on a page, the active one first. */
const readSessions = (page: Page) =>
  page.evaluate(() => {
    const { oSessions, oActiveSessionId } = globalThis.root!.sessionsStore
    return [...oSessions.keys()].sort((a, b) => Number(b === oActiveSessionId) - Number(a === oActiveSessionId))
  })

const waitForRegistration = (page: Page, count: number) =>
  page.waitForFunction(count => {
    const sessions = [...(globalThis.root?.sessionsStore?.oSessions.values() ?? [])]
    return sessions.length === count && sessions.every(session => session.oRegisteredToSocket)
  }, count)

/** Signs somebody in beside those who are there already. */
async function addSession(page: Page, user: string) {
  await page.waitForFunction(() => globalThis.INIT_LOGGER!.total)
  const count = (await readSessions(page)).length
  if (count) await page.evaluate(() => globalThis.root!.openAuth())
  await app.sendLogin(page, user)
  await app.solveCaptcha(page)
  await waitForRegistration(page, count + 1)
}

test('two people in one window see each other come and go, also after the connection broke again and again', async () => {
  const page = await app.open()
  app.expectError(/WebSocket|ERR_|status of 5/)
  await addSession(page, 'anna')
  await addSession(page, 'ben')
  await page.evaluate(
    ids => {
      const { oSessions } = globalThis.root!.sessionsStore
      const heard: Record<string, boolean[]> = { anna: [], ben: [] }
      Object.assign(globalThis, { heard })
      const watch = (name: string, own: string, other: string) =>
        oSessions.get(own)!.usersStatusesStore.subscribe(other, (_id, status: boolean) => heard[name].push(status))
      watch('anna', ids[0], ids[1])
      watch('ben', ids[1], ids[0])
    },
    [app.idOf('anna'), app.idOf('ben')],
  )
  const readHeard = () => page.evaluate(() => (globalThis as unknown as { heard: Record<string, boolean[]> }).heard)
  await expect.poll(readHeard).toEqual({ anna: [true], ben: [true] })

  for (let count = 0; count < 5; count++) {
    await app.control('POST drop-sockets', {})
    await page.waitForTimeout(1500)
    expect(await page.locator('[data-panel]').count()).toBeGreaterThan(0)
  }
  await app.restartServer()
  await waitForRegistration(page, 2)
  const readLast = async () => Object.values(await readHeard()).map(states => states.at(-1))
  await expect.poll(readLast).toEqual([true, true]) // each hears of the other a moment after the registration

  await page.evaluate(id => globalThis.root!.sessionsStore.removeSession(id), app.idOf('ben'))
  await expect.poll(async () => (await readHeard()).anna.at(-1)).toBe(false)
  expect(await readSessions(page)).toEqual([app.idOf('anna')])
})

test('a second tab says that the app runs already; the first one goes on', async () => {
  const page = await app.open()
  await addSession(page, 'anna')
  const second = await page.context().newPage()
  await second.goto('/')
  await second.getByText('The device is already in use').waitFor()
  expect(await second.evaluate(() => !!globalThis.root?.sessionsStore)).toBe(false)

  const written = await page.evaluate(async () => {
    const { db } = globalThis.root!.sessionsStore.cActiveSession!
    await db.Setting.createUpdate('DarkTheme', true)
    const error = await db.files.writeFile('2026-12-31', 'hash', new Blob(['text']))
    const url = await db.files.getFileUrl('2026-12-31', 'hash')
    return [(await db.Setting.read.all()).get('DarkTheme'), error, await (await fetch(url!)).text()]
  })
  expect(written).toEqual([true, '', 'text'])

  await page.close({ runBeforeUnload: false })
  await second.getByRole('button').click()
  await second.getByLabel('Username').waitFor()
})

test('of two tabs opened at the same moment exactly one runs', async () => {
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
  expect((await Promise.all(tabs.map(state))).sort()).toEqual(['runs', 'waits'])
})

test('a reload keeps the tab the only one', async () => {
  const page = await app.open()
  for (let count = 0; count < 5; count++) {
    await page.reload()
    await page.waitForFunction(() => globalThis.INIT_LOGGER!.total)
    expect(await page.getByLabel('Username').isVisible()).toBe(true)
  }
})

test('the desktop app brings back who did not sign out, the same one active and the panels as wide', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorl-sessions-'))
  let shell: Shell | undefined
  const start = async (count: number) => {
    await shell?.close()
    shell = await startShell({ url: app.url, dataDir, headless: true })
    if (count) await waitForRegistration(shell.page, count)
    return shell.page
  }
  try {
    const first = await start(0)
    for (const user of ['anna', 'ben', 'clara']) await addSession(first, user)
    await first.evaluate(id => globalThis.root!.sessionsStore.setActiveSessionId(id), app.idOf('ben'))
    const home = '[data-panel=Home]'
    const readWidth = (page: Page) => page.locator(home).evaluate((cell: HTMLElement) => cell.offsetWidth)
    const width = (await readWidth(first)) - 16
    await first.locator(`${home} > button`).press('ArrowLeft')
    expect(await readWidth(first)).toBe(width)
    // Written in the background.
    const readStored = () =>
      first.evaluate(async () => {
        const { publicDb, sessionsStore } = globalThis.root!
        const logins = (await publicDb.Setting.read.single('Haystacks')) as object
        const settings = await sessionsStore.cActiveSession!.db.Setting.read.all()
        return [
          Object.keys(logins).length,
          await publicDb.Setting.read.single('PublicLastActiveUser'),
          (settings.get('UserPanelsState') as Record<string, number> | undefined)?.Home,
        ]
      })
    await expect.poll(readStored).toEqual([3, app.idOf('ben'), width])

    const second = await start(3)
    expect((await readSessions(second))[0]).toBe(app.idOf('ben'))
    expect(await readWidth(second)).toBe(width)
    await second.evaluate(id => globalThis.root!.sessionsStore.removeSession(id), app.idOf('ben'))
    expect(await readSessions(second)).not.toContain(app.idOf('ben'))

    const third = await start(2)
    expect((await readSessions(third)).sort()).toEqual([app.idOf('anna'), app.idOf('clara')].sort())
    await third.evaluate(() => globalThis.root!.sessionsStore.removeAllSessions())
    await (await start(0)).getByLabel('Username').waitFor()
  } finally {
    await shell?.close()
    await rm(dataDir, { recursive: true, force: true })
  }
})

test('a required version reloads the page once; when the old page is still served, it asks', async () => {
  const page = await app.open('/?a=1#b')
  await page.getByLabel('Username').waitFor()
  let loads = 0
  page.on('load', () => loads++)
  await app.control('POST versions', { min: '99.0.0', minSilent: '99.0.0', max: '99.0.0' })
  await page.getByText('99.0.0').waitFor()
  await page.waitForTimeout(2000)
  await expect.poll(() => loads).toBe(1)
  expect(page.url()).toMatch(/\/\?a=1&t=\d+#b$/)
})
