/*
 * Runs the app in a browser that is made to lack newer features, and checks that it still works
 * there. makeOld deletes the features that findNewerFeatures lists; openInOldBrowser puts it ahead
 * of the code of pages and workers and spoils newer CSS on its way. The tests then go through
 * messages, pictures, documents, links and the archive search. One of them makes sure that the
 * workers were changed too, and the last that a current browser asks for none of the older files.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startSampleArchive } from '../scripts/sample-archive.ts'
import { samplePdf } from '../scripts/sample-pdf.ts'
import { findNewerFeatures } from '../scripts/vite/browser-features.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { changePhoto, getField } from './message-field.ts'
import { openSearch } from './search-host.ts'
import { outcomeOf } from './waiting.ts'

const app = setUpApp()
const PICTURE = 'public/icon.png'

/** Takes away what the oldest supported browsers lack. Runs in pages and workers, where both have a global object. */
function makeOld(paths: string[][]) {
  const scope = 'Window' in globalThis ? 'Window' : 'DedicatedWorkerGlobalScope'
  // For the path Array, prototype, at the name is "at" and the place Array.prototype. A path of
  // one part, such as OffscreenCanvas, names something on the global object itself.
  for (const [owner, ...names] of paths) {
    const name = names.pop() ?? owner
    let place: any = globalThis
    if (name !== owner && owner !== scope) place = names.reduce((from, next) => from?.[next], place[owner])
    // Deleting works only on the object that has the property itself, so this climbs the
    // prototypes until it finds that one. If there is none, the feature is missing already and
    // nothing happens.
    while (place && !Object.prototype.hasOwnProperty.call(place, name)) place = Object.getPrototypeOf(place)
    if (place) Reflect.deleteProperty(place, name)
  }
}

/**
 * The function travels as source text together with its argument, so it must not use anything from
 * outside its own body.
 */
const script = `(${String(makeOld)})(${JSON.stringify(findNewerFeatures().map(({ path }) => path))})`

/** The app on a new device with the oldest supported browser: one that lacks what any of them lacks. */
async function openInOldBrowser(): Promise<Page> {
  // Starts blank, so that the script and both routes are in place before the app loads its first
  // file.
  const page = await app.open('about:blank')
  const context = page.context()
  await context.addInitScript(script)
  // What a worker imports can't be changed on its way: all of it goes into the file that it starts from.
  await context.route('**/assets/older/*', async route => {
    // Takes one name from each line that has quotes, as the pattern runs to the last quote of the
    // line. Two names on one line would come out as one.
    const imports = (await (await route.fetch()).text()).matchAll(/'(.+)'/g)
    const files = Array.from(imports, ([, file]) =>
      fetch(new URL(file, route.request().url())).then(read => read.text()),
    )
    // The script comes first, so the features are gone before any other code looks for them. The
    // line break ends a comment at the end of a file, and the semicolon keeps two files from being
    // read as one expression.
    const body = [script, ...(await Promise.all(files))].join('\n;')
    await route.fulfill({ contentType: 'text/javascript', body })
  })
  await context.route('**/assets/*.css', async route => {
    const response = await route.fetch()
    // For example, :has( becomes :unknown(, and a browser drops a rule whose selector it doesn't
    // know, just as an old one would.
    const unknown = /(?<=@)container|(?<=:)(has|focus-visible)\b|(?<=overflow-wrap:)anywhere/g
    await route.fulfill({ response, body: (await response.text()).replace(unknown, 'unknown') })
  })
  await page.goto('/')
  return page
}

/** Clara's document opens with all of its pages. */
async function readDocument(page: Page) {
  const file = { name: 'report.pdf', type: 'application/pdf', kind: 'PDF' as const, content: samplePdf({ pages: 2 }) }
  await inside.storeFiles(page, app.idOf('clara'), [file])
  await inside.openChat(page, app.idOf('clara'))
  // An attribute selector, because in #report.pdf the dot would start a class name.
  await page.locator('[id="report.pdf"] > span > button').first().click()
  const second = page.locator('[data-page="2"]')
  await second.scrollIntoViewIfNeeded()
  await expect.poll(() => second.getByText('Line 40').count()).toBe(1)
  await expect.poll(async () => (await second.locator('canvas').boundingBox())!.width).toBeGreaterThan(100)
}

/** A photo opens from the message being written, and the viewer asks about its marks. */
async function markPhoto(page: Page) {
  await changePhoto(page, PICTURE)
  await page.getByRole('radio', { name: 'Add new image' }).click()
  // The original and the changed picture make two, so the field must hold no other when this
  // starts.
  await expect.poll(() => getField(page).locator('[data-url]').count()).toBe(2)
}

/** An invitation that is opened in a second tab comes to the one that runs already. */
async function followInvitation(page: Page) {
  const second = await page.context().newPage()
  await second.goto(await app.createLink({ t: 'co', v: '0', a: '0', c: '1', i: app.idOf('anna') }))
  await second.getByText('already').first().waitFor()
  await page.bringToFront()
  await expect.poll(async () => (await inside.readAddressees(page)).to).toBe('Lindner')
}

// On the same two devices: such a browser takes long to start.
test('the oldest supported browser sends, gets and shows pictures and documents, opens the settings and follows links', async () => {
  const [anna, ben] = [await openInOldBrowser(), await openInOldBrowser()]
  await app.signIn(ben, 'ben')
  await app.signIn(anna, 'anna')
  await anna.getByPlaceholder('Search').first().fill('Adler')
  await anna.getByRole('listitem').filter({ hasText: 'Adler' }).click()
  const field = getField(anna)
  await field.click()
  // 280 characters without a space to break at. The check of the widths below fails if the word
  // sticks out of its message, although overflow-wrap: anywhere has been taken from the
  // stylesheets.
  const word = 'Picture'.repeat(40)
  await anna.keyboard.type(`${word} `)
  await anna.locator('input[type=file]').setInputFiles(PICTURE)
  await expect.poll(async () => (await field.locator('img').boundingBox())!.width).toBeGreaterThan(100)
  await anna.getByRole('button', { name: 'Send' }).click()
  const message = { text: word, files: { 'icon.png': expect.any(String) } }
  await expect.poll(() => inside.readMessages(ben, app.idOf('anna')), { timeout: 30_000 }).toMatchObject([message])
  const text = anna.getByRole('article').getByText(word)
  await expect.poll(() => text.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0)

  await anna.getByRole('button', { name: 'Menu' }).click()
  await anna.getByRole('button', { name: 'Language and time zone' }).click()
  await anna.getByLabel('Interface language').waitFor()
  for (let i = 0; i < 2; i++) await anna.keyboard.press('Escape') // the page, then the menu

  await followInvitation(ben)
  await markPhoto(anna)
  await readDocument(anna)

  // The browser really was an old one, in its workers too.
  const listWorkers = () => anna.workers().filter(worker => worker.url().includes('/assets/'))
  await expect.poll(() => listWorkers().length).toBeGreaterThan(1)
  const checks = listWorkers().map(worker => worker.evaluate(() => typeof OffscreenCanvas))
  // The set has one entry for each different answer, so a single worker that still knew
  // OffscreenCanvas would add a second one.
  expect(new Set(await outcomeOf(Promise.all(checks)))).toEqual(new Set(['undefined']))
})

test('the oldest supported browser searches an archive', async () => {
  const study = { uid: '1.2', patientName: 'Weber^Hanna', patientId: '1', date: '20250513', series: [] }
  const archive = await startSampleArchive({ studies: [study] })
  // Registered at once, so that the archive is closed even if a later step fails.
  onTestFinished(archive.close)
  const page = await openInOldBrowser()
  const servers = [{ id: 'a', title: 'Archive', url: archive.url, username: '', password: '' }]
  const search = await openSearch(page, { servers, language: 'de' })
  await search.getByLabel('Nachname').first().fill('Web')
  await search.getByLabel('Modalität').first().selectOption('Any')
  await search.getByRole('button', { name: 'Suchen', exact: true }).click()
  await search.getByRole('cell', { name: 'Weber, Hanna', exact: true }).waitFor()
  await search.getByRole('button', { name: /^Filter: Name/ }).click()
  // The only study found is of Weber, Hanna, which has no x in it, so the filter hides exactly one
  // row.
  await search.getByRole('dialog').getByRole('textbox').first().fill('x')
  await expect.poll(() => search.getByRole('button', { name: 'Durch Filter verborgen: 1' }).count()).toBe(1)
})

test('a current browser loads nothing for older ones', async () => {
  const page = await app.open('about:blank')
  const asked: string[] = []
  page.on('request', request => asked.push(new URL(request.url()).pathname))
  await page.goto('/')
  await app.signIn(page, 'anna')
  // Shows that requests were recorded at all, as an empty list would also pass the check for older
  // files.
  expect(asked).toContain('/splash.js')
  expect(asked.filter(path => /older|^\/assets\/fallbacks/.test(path))).toEqual([])
})
