/*
 * Drives Firefox through Puppeteer against the app that Chromium pages use as well, to see that
 * calls, messages, documents and hostile files work there too. One Firefox is launched for the
 * whole run, and a sign-in opens a browser context of its own in it, which is closed after the
 * test. Where no Firefox is found, nothing is launched and the tests are skipped. The first two
 * tests also collect the errors of their Firefox page from before it loads and compare them at the
 * end.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import puppeteer, { type Browser, type ElementHandle, type Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { Page as ChromiumPage } from 'playwright-core'
import { FIREFOX_SETTINGS, findFirefox, listPages } from '../scripts/firefox.ts'
import { samplePdf } from '../scripts/sample-pdf.ts'
import { readCaptchaKeys } from '../scripts/sign-in.ts'
import { DEMO_PASSWORD } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'
import { createPhone, expectTalk, press, SOON } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { ALL_AT_ONCE, findHeldUp } from './hostile-files.ts'
import { getField } from './message-field.ts'
import { placeResult } from './test-results.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()
const phone = createPhone(app)
const executablePath = findFirefox()
const PICTURE = 'public/icon.png'
const FIELD = 'iframe[title="Write a message"]'
/** Where `aria/` has Firefox look for names and roles, a sign-in takes it three times as long, and a call, too. */
const named = (label: string) => `[aria-label="${label}"]`
/** Firefox says so of any relay that is asked by several roads. */
const SLOW_DISCOVERY = /five or more STUN\/TURN servers/

/**
 * Stays undefined where no Firefox is found. The hooks allow for that; signIn does not, and is
 * called only from tests that are skipped then.
 */
let firefox: Browser | undefined
beforeAll(async () => {
  if (!executablePath) return
  const defaultViewport = { width: 1280, height: 720 }
  const options = { executablePath, defaultViewport, extraPrefsFirefox: FIREFOX_SETTINGS }
  firefox = await puppeteer.launch({ browser: 'firefox', headless: true, ...options })
})
afterAll(() => firefox?.close())

/** A new device, as in one browser only one tab runs. */
async function signIn(user: string): Promise<{ page: Page; errors: string[] }> {
  const page = await (await firefox!.createBrowserContext()).newPage()
  const errors: string[] = []
  // Listening starts before the page loads, so that errors of its start are caught. The caller
  // holds the same array, which goes on filling during the test.
  page.on('pageerror', error => errors.push(String(error)))
  await page.goto(app.url)
  // Storage belongs to the address of a page, so this can be set only after the app has been
  // opened.
  await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
  await page.locator('input[name=name]').fill(user)
  await page.locator('input[type=password]').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  // The slider has to be there before the keys that solve it are pressed.
  await page.locator('[role=slider]').wait()
  for (const key of await readCaptchaKeys(app.url)) await page.keyboard.press(key)
  await page.locator(named('OK')).click() // the offer of the apps
  return { page, errors }
}
afterEach(async ({ task }) => {
  const [, ...devices] = firefox?.browserContexts() ?? [] // the first can't be closed
  // The pictures have to be taken before the contexts are closed, as their pages go with them.
  if (task.result?.state === 'fail')
    for (const device of devices)
      for (const page of await device.pages()) await page.screenshot({ path: `${await placeResult(task)}.png` })
  await Promise.all(devices.map(device => device.close()))
})

/** Of two people, always the same one's device makes the offers. */
test.skipIf(!executablePath).each([
  ['anna', 'ben', 'Adler'],
  ['ben', 'anna', 'Lindner'],
])('%s in Firefox and %s in Chromium hear and see one another', async (caller, callee, name) => {
  const { page, errors } = await signIn(caller)
  const other = await phone.signIn(callee)
  // The third column is the family name of the person called: anna looks for Adler, ben for
  // Lindner. The comma in the next selector ties the match to names written like "Lindner, Anna".
  await page.locator(named('Search')).fill(name)
  await page.locator(`::-p-text(${name},)`).click()
  await page.locator(named('Start a video call')).click()
  await page.locator(named('OK')).click() // the choice of devices
  await press(other, 'With video')
  await expectTalk(other)
  // A video counts once it has played past 0 and has a picture with a width. The others are
  // filtered out, so two times true means exactly two running videos, however many elements there
  // are.
  const seen = () =>
    page.$$eval('video', videos => videos.map(video => video.currentTime > 0 && video.videoWidth > 0).filter(Boolean))
  await expect.poll(seen, SOON).toEqual([true, true])
  await press(other, 'Hang up')
  await expect.poll(seen).toEqual([])
  expect(errors.filter(error => !SLOW_DISCOVERY.test(error))).toEqual([])
})

test.skipIf(!executablePath)(
  'a message with a picture goes from Firefox to Chromium, and its answer back',
  async () => {
    const { page: ben, errors } = await signIn('ben')
    const anna = await app.enter('anna')

    await ben.locator(named('Search')).fill('Lindner')
    await ben.locator('::-p-text(Lindner, Anna)').click()
    await ben.locator(FIELD).click()
    // Counted before the shortcuts are pressed and compared after them: a tab that Firefox opened
    // by itself would change the number.
    const pages = await still(ben, async () => (await firefox!.pages()).length)
    // Elsewhere these open parts of the browser.
    for (const key of ['b', 'i', 'u', 'k'] as const) {
      await ben.keyboard.down('Control')
      await ben.keyboard.press(key)
      await ben.keyboard.up('Control')
    }
    // The dialog shows that Control+K reached the app. It has to be closed again, or the text
    // typed next would not go to the message.
    await ben.locator('[role=dialog] ::-p-text(Insert a link)').wait()
    await ben.keyboard.press('Escape')
    await expect.poll(() => firefox!.pages()).toHaveLength(pages)
    await ben.keyboard.type('The picture ')
    const chooser = (await ben.$('input[type=file]')) as ElementHandle<HTMLInputElement>
    await chooser.uploadFile(PICTURE)
    // The message is written in a document of its own inside the iframe, so the picture is looked
    // for there and not in the page.
    const field = await (await ben.$(FIELD))!.contentFrame()
    // Sent any earlier, the message could go without its picture.
    await field.locator('img').wait()
    await ben.locator(named('Send')).click()

    await anna.getByRole('listitem').filter({ hasText: 'Adler' }).click()
    await anna.getByRole('article').getByText('The picture').waitFor()
    const message = { text: 'The picture', files: { 'icon.png': expect.any(String) } }
    // The lists must be of the same length, so this also says that the message arrived once. Of
    // the picture only its name and the presence of a text are compared.
    await expect.poll(() => inside.readMessages(anna, app.idOf('ben'))).toMatchObject([message])

    await getField(anna).click()
    await anna.keyboard.type('Seen ')
    await anna.locator('input[type=file]').setInputFiles(PICTURE)
    await getField(anna).locator('img').waitFor()
    await anna.getByRole('button', { name: 'Send' }).click()
    await ben.locator('article ::-p-text(Seen)').wait()
    // An image that is not loaded, or is broken, has a natural width of 0. Two are expected: the
    // one Ben sent and the one that came back.
    const isShown = () =>
      ben.$$eval('article [data-file] img', images => images.map(image => (image as HTMLImageElement).naturalWidth > 0))
    await expect.poll(isShown).toEqual([true, true])
    // Bold, italic and underline were switched on before anything was typed, so the text has to
    // lie within the three of them.
    await expect
      .poll(async () => (await inside.readMessages(anna, app.idOf('ben'))).at(-1)!.html)
      .toContain('<span style="text-decoration: underline;"><em><strong>The picture')
    expect(errors.filter(error => !SLOW_DISCOVERY.test(error))).toEqual([])
  },
)

test.skipIf(!executablePath)('Firefox shows a document in the viewer, too', async () => {
  const { page: ben } = await signIn('ben')
  // Puppeteer uploads files by their path, so the document has to exist on disk.
  const folder = await mkdtemp(join(tmpdir(), 'quorl-document-'))
  const path = join(folder, 'report.pdf')
  await writeFile(path, samplePdf({ pages: 2 }))
  const chooser = (await ben.waitForSelector('input[type=file]')) as ElementHandle<HTMLInputElement>
  await chooser.uploadFile(path)
  const field = await (await ben.waitForSelector(FIELD))!.contentFrame()
  await field.locator('[data-url] img').click()
  // The second page is scrolled to before its text is awaited, so the test does not depend on
  // pages out of sight being drawn.
  await (await ben.waitForSelector('[data-page="2"]'))!.scrollIntoView()
  await ben.locator('[data-page="2"] ::-p-text(Page 2)').wait()
  const canvas = await ben.waitForSelector('[data-page="1"] canvas')
  await expect.poll(async () => (await canvas!.boundingBox())!.width).toBeGreaterThan(200)
  await rm(folder, { recursive: true })
})

test.skipIf(!executablePath)('no file that somebody sends holds up Firefox, either', async () => {
  const { page } = await signIn('anna')
  const chooser = (await page.$('input[type=file]')) as ElementHandle<HTMLInputElement>
  // What findHeldUp needs to work with a browser: a page to evaluate in, the processes to watch,
  // and a way to attach files. uploadFile takes its paths one by one, hence the spread.
  const device = {
    page: page as unknown as ChromiumPage, // which evaluates alike
    processes: listPages(firefox!.process()!.pid!),
    attach: (paths: string[]) => chooser.uploadFile(...paths),
  }
  expect(await outcomeOf(findHeldUp(device, ['ben', 'clara'].map(app.idOf), ALL_AT_ONCE))).toEqual([])
})
