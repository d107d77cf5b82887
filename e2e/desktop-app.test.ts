/*
 * Drives the whole desktop app through its windows, with Anna signed in inside the shell and Ben
 * in a second page beside her. Each test gets a new temporary data directory with an exchange
 * folder in it, and start launches a shell on that directory, keeping it in a shared variable so
 * that the cleanup can close it. Once setUpBridge has switched the bridge on, files travel by way
 * of the disk: what a test puts into InboxAuto has to arrive in Ben's messages, and what Ben sends
 * has to appear in OutboxAuto.
 */
import { copyFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32 } from 'hash-wasm'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { type Shell, startShell } from '../shell/start.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { composePlainArchive } from '../src/imaging/files/plain-archive.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { slice } from './sample-images.ts'
import { startTestShell } from './test-shell.ts'
import { still } from './waiting.ts'

const app = setUpApp()
const IMAGE = 'e2e/images/explicit.dcm'

/** A new file has to rest first: its machine may not have written all of it. */
const LATER = { timeout: 40_000, interval: 500 }

let dataDir: string
let folder: string
let shell: Shell | undefined

/** With Anna signed in. */
async function start(launch = startTestShell) {
  // The folder dialog is answered with the exchange folder of the running test, read when the app
  // asks and not when the shell starts.
  shell = await launch({ url: app.url, dataDir, headless: true, chooseFolder: async () => folder })
  const { page } = shell
  await app.openSession(page, 'anna')
  await app.closeIntroduction(page)
  return page
}

beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'quorl-bridge-'))
  // Lies within the data directory, so that removing that one directory clears both.
  folder = join(dataDir, 'exchange')
  await mkdir(folder)
})
afterEach(async () => {
  // Closed before its directory is removed, as a running shell could still write there. There is
  // none if the launch failed.
  await shell?.close()
  await rm(dataDir, { recursive: true, force: true })
})

/** As the settings offer it. */
async function setUpBridge(page: Page, ...switches: string[]) {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'DICOM bridge' }).click()
  const settings = page.getByRole('region', { name: 'DICOM bridge' })
  await settings.locator('[name=inOutboxFolder]').click()
  // Exact, because a text is otherwise also found inside a longer label.
  for (const name of switches) await settings.getByText(name, { exact: true }).click()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
}

const REPORT = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>endobj
trailer<</Root 1 0 R>>`

/**
 * Zero while there is no message yet, so a poll can begin before anything has arrived.
 */
const countFiles = async (page: Page, partner: string) =>
  Object.keys((await inside.readMessages(page, app.idOf(partner)))[0]?.files ?? {}).length

test('any web page opens in a tab, which goes back and forth, and never takes the place of the app', async () => {
  const site = createServer(({ url }, response) => {
    // Every path but /report answers a page that has its own path as title, so the tab for /one is
    // called Page /one and shows which page is open.
    response.setHeader('Content-Type', url === '/report' ? 'application/pdf' : 'text/html')
    if (url === '/report') return void response.end(REPORT)
    response.end(`<title>Page ${url}</title><a href="/two">Next</a><a href="/report">Report</a>
      <button onclick="top.location = 'about:blank'">Leave</button>`)
  }).listen(0)
  onTestFinished(() => void site.close())
  const address = `http://localhost:${(site.address() as AddressInfo).port}`
  const page = await start(startShell) // which shows documents
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  const panel = page.locator('[data-panel=WebApps]')
  const tab = (name: string) => panel.getByRole('button', { name, exact: true })
  await tab('New tab').click()
  await page.getByRole('textbox', { name: 'Web address' }).fill(`${address}/one`)
  await page.keyboard.press('Enter')
  await tab('Page /one').waitFor()
  const shown = page.frameLocator('[data-panel=WebApps] iframe >> visible=true')
  // The button tries to replace the top window. If that worked, the panel would be gone and the
  // tab for the second page could never appear.
  await shown.getByRole('button', { name: 'Leave' }).click()
  await shown.getByRole('link', { name: 'Next' }).click()
  await tab('Page /two').waitFor()
  await tab('Back').click()
  await expect.poll(() => tab('Page /one').isVisible()).toBe(true)
  // The second round shows that the page still works after the way back from a document.
  for (let i = 0; i < 2; i++) {
    await shown.getByRole('link', { name: 'Report' }).click()
    await expect.poll(() => page.frames().filter(frame => frame.url() === `${address}/report`).length).toBe(2) // with its viewer
    await tab('Back').click()
    await shown.getByRole('button', { name: 'Leave' }).click()
  }
})

/** As a machine exports them. */
async function writeArchive(name: string, files: Record<string, Uint8Array<ArrayBuffer>>) {
  // The checksum comes as hexadecimal text, and the archive wants a number: cbf43926 becomes
  // 3421780262.
  const entries = Object.entries(files).map(async ([name, bytes]) => ({
    name,
    content: new Blob([bytes]),
    crc: Number.parseInt(await crc32(bytes), 16),
  }))
  const archive = composePlainArchive(await Promise.all(entries), 'application/zip')
  await writeFile(join(folder, 'InboxAuto', name), new Uint8Array(await archive.arrayBuffer()))
}

test('an image of a machine reaches a colleague, and theirs the folder of the clinic’s programs', async () => {
  const ben = await app.enter('ben')
  const anna = await start()
  await setUpBridge(anna, 'Import and forward', 'Export received files automatically')
  // The test makes no InboxAuto itself, and copying into a folder that doesn't exist would fail.
  await expect.poll(() => readdir(folder)).toContain('InboxAuto')

  // An unfinished letter to somebody else is open meanwhile. It has to be there unchanged at the
  // end, although messages to Ben went out.
  await inside.openChat(anna, app.idOf('clara'))
  await getField(anna).click()
  await anna.keyboard.type('Dear Clara')
  const toBen = `QLID#${app.idOf('ben')}.zip`
  // The receiver is named in the file name. The percent and number signs have a meaning of their
  // own in addresses, and the content is a bare image in spite of the ending.
  await copyFile(IMAGE, join(folder, 'InboxAuto', `100%_CT_${toBen}`))
  await expect.poll(() => countFiles(ben, 'anna'), LATER).toBe(1)
  await expect.poll(() => readdir(join(folder, 'InboxAuto'))).toEqual([])

  // What is not in the message stays in the folder.
  const lacking = `lacking_${toBen}`
  const second = slice(2, 0, { [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.4'] })
  // The last entry is cut off after 600 bytes, so this archive can't be taken over completely and
  // has to remain in the inbox.
  await writeArchive(lacking, { 'A/0': slice(1, 0), 'B/0': second, 'B/1': second.slice(0, 600) })
  await writeArchive(`letter_${toBen}`, { 'A/0': slice(3, 0), 'letter.txt': new TextEncoder().encode('Dear Ben') })
  await expect.poll(() => countFiles(ben, 'anna'), LATER).toBe(2)
  await expect.poll(() => readdir(join(folder, 'InboxAuto'))).toEqual([lacking])
  // Three files were put into the inbox in all, and two messages are what Ben may have of them.
  expect(await still(ben, () => inside.readMessages(ben, app.idOf('anna')))).toHaveLength(2)
  await expect.poll(() => getField(anna).innerText()).toContain('Dear Clara')

  await inside.openChat(ben, app.idOf('anna'))
  await ben.locator('input[type=file]').first().setInputFiles(IMAGE)
  // Sent only once the image stands in the field, or the message could leave without it.
  await getField(ben).locator('[data-dicom]').waitFor()
  await getField(ben).press('Control+Enter')
  // The folder may not exist before the first export, which counts as empty.
  await expect.poll(() => readdir(join(folder, 'OutboxAuto')).catch(() => [])).toHaveLength(1)
})
