/*
 * Goes through sign-in, a message, an archived study and a call while the debugger collects
 * everything, then searches the text of its views for the secrets used on the way. The order
 * matters: collecting starts before the login, states are read while the call runs, logs after it
 * has ended, and the message table last. The text of the message serves as a counter-check, since
 * it may stand in the table but not in the logs.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startSampleArchive } from '../scripts/sample-archive.ts'
import { DEMO_PASSWORD } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'
import { createPhone, press } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()
const phone = createPhone(app)

/**
 * Each log is switched on by a button of its own before it records; the states below are just
 * opened and read.
 */
const LOGS = ['Api Requests', 'Socket Messages', 'Debug Messages', 'SQL Statements', 'Media Streams', 'Object Urls']
const STATES = ['Variables State', 'App State', 'Active CallTiles State', 'Jobs State']
const TEXT = 'The nodule has grown'

const getViews = (page: Page) => page.getByRole('region', { name: 'Debugger' })

/** All that is shown. The views follow the running call and never stand still: what they have told by now counts. */
const readText = async (page: Page) => (await outcomeOf(getViews(page).textContent()))!

/** Opens a section and what stands in it, some levels deep, as somebody does who looks for something. */
async function read(page: Page, section: string, levels: number) {
  // One pass opens what is closed at that moment, and the pause lets the page render what appears
  // inside, which the next pass opens. The text must be taken before going back, because the list
  // of sections then replaces it.
  const views = getViews(page)
  await views.getByRole('button', { name: section, exact: true }).click()
  for (let level = 0; level < levels; level++) {
    await views.evaluate(async element => {
      for (const summary of element.querySelectorAll<HTMLElement>('details:not([open]) > summary')) summary.click()
      await new Promise(resolve => setTimeout(resolve, 100))
    })
  }
  const text = await readText(page)
  await views.getByRole('button', { name: 'Back' }).click()
  return text
}

/**
 * Unlike read, this stays in the section it has opened, so it has to come after all the others.
 */
async function readMessages(page: Page) {
  const views = getViews(page)
  await views.getByRole('button', { name: 'Private Database State' }).click()
  await views.getByRole('button', { name: 'Take a snapshot' }).click()
  await views.getByLabel('Table').click()
  await page.getByRole('option', { name: 'Message', exact: true }).click()
  await views.getByRole('cell').first().waitFor()
  return readText(page)
}

/**
 * Starts an archive that asks for a login, with a study of one image, and closes it when the test
 * ends. It can be called only while a test runs, as onTestFinished needs one.
 */
async function startArchive() {
  const uid = '1.2.826.0.1.3680043.10.543.7'
  const login = { username: 'archive-doctor', password: 'archive-password' }
  const study = { uid, patientName: 'Weber^Hanna', patientId: '1', date: '20250513', description: 'Chest' }
  const series = [{ modality: 'CR', images: 1 }]
  const { url, close } = await startSampleArchive({ studies: [{ ...study, series }], login })
  onTestFinished(close)
  const basic = `Basic ${Buffer.from(`${login.username}:${login.password}`).toString('base64')}`
  return { image: `${url}/studies/${uid}/series/${uid}.0/instances/${uid}.0.1`, login, basic }
}

test('who signs in, writes, opens a study and calls finds no login, token or key in any debug view', async () => {
  // Ben is signed in by now, but this page is merely open, so that the debugger can be there
  // first.
  const [archive, ben, page] = [await startArchive(), await phone.signIn('ben'), await app.open()]
  await page.getByLabel('Username').waitFor()
  await page.keyboard.press('Control+Alt+g')
  // Switched on before the login is sent; otherwise password and token could pass without being
  // recorded, and the search would miss them.
  for (const log of LOGS)
    await getViews(page)
      .getByRole('button', { name: `Collect ${log}` })
      .click()
  await page.keyboard.press('Control+Alt+g')

  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  await app.sendLogin(page, 'anna')
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await inside.waitUntilOnline(page)
  await inside.showNotDiagnosticNotice(page, false)
  await inside.chooseDevices(page)
  await inside.openChat(page, app.idOf('ben'))
  await getField(page).fill(TEXT)
  await press(page, 'Send')
  await ben.getByText(TEXT).first().waitFor()
  await inside.openViewerBesideChat(page)
  await inside.viewArchived(page, [archive.image], { basic: archive.basic })
  // Only an image on display proves that the archive login was really used.
  await page.getByRole('region', { name: 'Viewer' }).locator('[data-shown="0"]').waitFor()
  await phone.connect(page, ben, 'ben')

  await page.keyboard.press('Control+Alt+g')
  const shown: Record<string, string> = {}
  for (const state of STATES) shown[state] = await read(page, state, 4)
  await inside.hangUp(ben) // the logs keep what was
  await inside.waitForSilence(page)
  for (const log of LOGS) shown[log] = await read(page, log, 5)
  const logs = LOGS.map(log => shown[log]).join('\n')
  shown.Message = await readMessages(page)

  // The header is searched without its leading "Basic ", so it is also found where only the
  // encoded part is shown.
  const secrets = {
    password: DEMO_PASSWORD,
    token: await still(page, () => inside.readToken(page)),
    archive: archive.login.password,
    header: archive.basic.slice(6),
  }
  // Names the secret and the section, as in "token: App State", so a failure tells where to look
  // without printing the secret.
  const leaks = Object.entries(secrets).flatMap(([name, secret]) =>
    Object.entries(shown).flatMap(([section, text]) => (text.includes(secret) ? `${name}: ${section}` : [])),
  )
  expect(leaks).toEqual([])
  // Empty views would have no leaks either: this and the last line show that logs and table were
  // filled.
  expect(logs).toContain('/api/')
  expect(logs).not.toContain(TEXT)
  expect(shown.Message).toContain(TEXT)
})
