/*
 * Takes one picture along its whole road in a browser: a study is found in an archive, opened in
 * the viewer, captured as a screenshot and sent to the doctor who referred it. Both tests run the
 * same walk and differ in the function that starts the archive, which takes studies and gives back
 * a URL and a login. The search sits in an iframe, so control passes between that frame and the
 * page around it. The receiver's digest must equal the sender's for a test to pass.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findOrthanc, startOrthanc } from '../scripts/orthanc.ts'
import { drawImages, type SampleStudy, startSampleArchive } from '../scripts/sample-archive.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { still } from './waiting.ts'

const app = setUpApp()

type Archive = { url: string; login: { username: string; password: string } }

async function startSmallArchive(studies: SampleStudy[]): Promise<Archive> {
  const login = { username: 'doctor', password: 'pacs-test' }
  // The archive lives as long as the running test, because onTestFinished works only inside one.
  // Calling this at the top of the file would fail.
  const { url, close } = await startSampleArchive({ studies, login })
  onTestFinished(close)
  return { url, login }
}

async function startRealArchive(studies: SampleStudy[]): Promise<Archive> {
  const { url, login, call, close } = await startOrthanc('/orthanc')
  onTestFinished(close)
  // Each upload is awaited before the next, and the URL is returned after the last, so no search
  // can start while images are still being handed over.
  for (const image of studies.flatMap(drawImages)) await call('/instances', image)
  return { url, login }
}

/** Opens the search in its tab, and tells it where the archive is. */
async function openSearch(page: Page, { url, login }: Archive) {
  await page.getByRole('navigation').getByRole('button', { name: 'Web apps' }).click()
  await page.locator('[data-panel=WebApps]').getByRole('button', { name: 'Bookmarks' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Tabrix' }).click()
  const search = page.frameLocator('iframe[title=Tabrix]')
  await search.getByRole('button', { name: 'Add PACS Server' }).click()
  await search.getByLabel('PACS Server Title').fill('Nordhafen')
  await search.getByLabel('PACS Server URL').fill(url)
  await search.getByLabel('Username').fill(login.username)
  await search.getByLabel('Password').fill(login.password)
  await search.getByRole('button', { name: 'Save' }).click()
  return search
}

/** The digest of the file in the newest message with somebody. */
const readPicture = async (page: Page, partnerId: string) =>
  Object.values((await inside.readMessages(page, partnerId))[0]?.files ?? {})[0]

/** From the search to the picture that the colleague gets. */
async function walk(startArchive: typeof startSmallArchive) {
  const ben = app.idOf('ben')
  // The referring physician's name carries ben's user id as its fifth part: split at ^, it gives
  // Adler, Ben, two empty parts and the id.
  const study: SampleStudy = {
    uid: '1.2.826.0.1.3680043.10.543.7',
    patientName: 'Weber^Hanna',
    patientId: 'NR-1',
    date: '20250513',
    time: '112400',
    description: 'Chest',
    referringPhysician: `Adler^Ben^^^${ben}`,
    series: [
      { modality: 'CR', images: 1 },
      { modality: 'CR', images: 1, frames: 3 },
    ],
  }
  const archive = await startArchive([study])
  // The awaits in the array run in order, so anna has entered before ben starts. Ben's page stays
  // open because readReceived reads from it.
  const [anna, other] = [await app.enter('anna', { viewport: { width: 1600, height: 900 } }), await app.enter('ben')]
  await inside.openViewerBesideChat(anna)
  const search = await openSearch(anna, archive)
  await search.getByLabel('Last name').first().fill('Web')
  await search.getByLabel('First name').first().fill('H')
  await search.getByRole('button', { name: 'Search', exact: true }).click()
  await search.getByText('Chest', { exact: true }).waitFor()
  await search.getByRole('button', { name: 'Open: Weber, Hanna' }).click()

  const viewer = anna.getByRole('region', { name: 'Viewer' })
  await viewer.locator('[data-shown="0"]').waitFor()
  // The points (5, 5) and (30, 30) must read 20 and 200, so an evenly grey picture does not pass.
  const places = [5, 30].map(place => [place, place] as const)
  await expect.poll(async () => (await inside.readImage(anna, places)).map(({ value }) => value[0])).toEqual([20, 200])

  await search.getByRole('button', { name: /^Write to/ }).click()
  await expect.poll(async () => (await inside.readAddressees(anna)).to).toContain('Adler')
  await viewer.getByRole('button', { name: 'Misc' }).click()
  await anna.getByRole('menuitem', { name: 'Screenshot of the active tile' }).click()
  // Sending waits for the image to be in the field, or the message could leave without it.
  await expect.poll(() => getField(anna).locator('[data-url] img').count()).toBe(1)
  await anna.getByRole('button', { name: 'Send' }).click()
  await anna.getByRole('article').waitFor()
  // readPicture gives undefined while there is no message or no file in it, so a full digest of 64
  // hex digits is awaited before one is kept for comparison.
  await expect.poll(() => readPicture(anna, ben)).toMatch(/^[\da-f]{64}$/)
  const sent = await still(anna, () => readPicture(anna, ben))
  return { anna, sent, readReceived: () => readPicture(other, app.idOf('anna')) }
}

/** Of the archives that were set up: which have a login. */
const readLogins = (page: Page) =>
  page.evaluate(() => {
    // If the entry is missing, JSON.parse(null) gives null and the destructuring throws. The check
    // after signing out therefore needs the entry to exist, with no login left in it.
    const { value } = JSON.parse(sessionStorage.getItem('PacsServers')!) as {
      value: Record<string, { title: string; username: string; password: string }[]>
    }
    return Object.values(value).flatMap(archives =>
      archives.flatMap(({ title, username, password }) => (username || password ? title : [])),
    )
  })

test('a study is found in an archive, seen, and a picture of it sent to who referred it', async () => {
  const { anna, sent, readReceived } = await walk(startSmallArchive)
  await expect.poll(readReceived).toBe(sent)
  // Finding the login here first gives the empty list after signing out its meaning.
  await expect.poll(() => readLogins(anna)).toEqual(['Nordhafen'])
  await inside.signOut(anna, app.idOf('anna'))
  await expect.poll(() => readLogins(anna)).toEqual([])
})

test.skipIf(!findOrthanc())('the same with a real archive (skipped without Orthanc)', async () => {
  const { sent, readReceived } = await walk(startRealArchive)
  await expect.poll(readReceived).toBe(sent)
})
