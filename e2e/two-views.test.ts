/*
 * Checks that two X-ray films taken at the same moment from two sides open in two tiles and run as
 * one. The same made-up views reach the viewer in three ways: as files put into a message, from
 * sample archives, and from a real Orthanc server. In each case the film is stopped through the
 * second tile, and both tiles must then show the same frame. Views belong together by the
 * references and times written into them, so the names given to them matter.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findOrthanc, startOrthanc } from '../scripts/orthanc.ts'
import { type ArchiveOptions, startSampleArchive } from '../scripts/sample-archive.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { SIZE, slice } from './sample-images.ts'
import { still } from './waiting.ts'

const app = setUpApp()

const FRAMES = 40
/**
 * Each value takes two bytes, and the outer array looks at the same memory byte by byte, as the
 * pixel data is written. Every frame is the same even grey.
 */
const pixels = new Uint8Array(new Int16Array(SIZE * SIZE * FRAMES).fill(500).buffer)

/** The views A1 and B1 were taken at the same time. */
function takeView(name: string, number: number) {
  // The name is taken apart by letters: A1 is side A of run 1. Its ID ends in 11 and it refers to
  // 21, while B1 has 21 and refers to 11. The run is also the last digit of the day, so it must be
  // a single digit from 1 to 9.
  const [type, run] = name
  const partner = `1.2.3.${type === 'A' ? 2 : 1}${run}`
  const buffer = slice(number, 0, {
    [DICOM_TAGS.IMAGE_TYPE]: ['CS', `ORIGINAL\\PRIMARY\\BIPLANE ${type}`],
    [DICOM_TAGS.MODALITY]: ['CS', 'XA'],
    [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.12.1'],
    [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `1.2.3.${type === 'A' ? 1 : 2}${run}`],
    [DICOM_TAGS.INSTANCE_CREATION_DATE]: ['DA', `2025010${run}`],
    [DICOM_TAGS.INSTANCE_CREATION_TIME]: ['TM', '101010'],
    [DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE]: ['SQ', [{ [DICOM_TAGS.REFERENCED_SOP_INSTANCE_ID]: ['UI', partner] }]],
    [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', `${FRAMES}`],
    [DICOM_TAGS.FRAME_TIME]: ['DS', '50'],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', pixels],
  })
  return { name: `${name}.dcm`, mimeType: 'application/dicom', buffer: Buffer.from(buffer) }
}

const getTile = (page: Page, tile: number) => page.locator(`[data-tile=Tile${tile}]`)
const readPlace = async (page: Page, tile: number) =>
  Number(await getTile(page, tile).locator('[data-shown]').getAttribute('data-shown'))

/** Both tiles show one film, which is stopped. Answers where. */
async function stopFilm(page: Page) {
  await getTile(page, 2).locator('[data-shown]').waitFor()
  // Above 0 the film has left its first frame, so it is running before it is stopped.
  await expect.poll(() => readPlace(page, 2)).toBeGreaterThan(0)
  await getTile(page, 2).hover()
  await getTile(page, 2).getByRole('button', { name: 'Pause' }).focus() // the controls stay while they are used
  await page.keyboard.press('Enter')
  await getTile(page, 2).getByRole('button', { name: 'Play' }).waitFor()
  // The button pressed is in tile 2, but the answer is the place of tile 1. Callers compare it
  // with tile 2, which shows that one button stops both.
  return still(page, () => readPlace(page, 1))
}

test('two views that were taken together open side by side, and run as one film', async () => {
  const page = await app.enter('anna')
  await inside.openChat(page, app.idOf('ben'))
  // The map passes the position as the second argument, so the four views get the numbers 0 to 3.
  const views = ['A1', 'B1', 'A2', 'B2'].map(takeView)
  const list = { name: 'list.txt', mimeType: 'text/plain', buffer: Buffer.from('Ramipril') }
  await page.locator('input[type=file]').setInputFiles([...views, list])
  // It was taken as a film, and begins as one.
  await getField(page).locator('[data-dicom]').click()
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)

  // A picture of one view stands behind the file that holds both.
  await page.getByRole('region', { name: 'Viewer' }).getByRole('button', { name: 'Misc' }).click()
  await page.getByRole('menuitem', { name: 'Screenshot of the active tile' }).click()
  const readNames = () =>
    getField(page)
      .locator('[data-url]')
      .evaluateAll(files => files.map(file => file.dataset.name))
  // The four views have become one zip. The new picture stands right after it and before the text
  // file, not at the end.
  await expect.poll(readNames).toEqual([expect.stringMatching(/zip$/), expect.stringMatching(/jpg$/), 'list.txt'])

  await page.locator('input[type=file]').setInputFiles(['A3', 'B3'].map(takeView))
  // Two more views make six, so the earlier ones are still there.
  await expect.poll(() => page.getByRole('button', { name: /^[AB] XA/ }).count()).toBe(6)
  await getTile(page, 2).locator('[data-shown]').waitFor()
})

test('a finger starts and stops the film on a phone', async () => {
  const page = await app.enter('anna', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true })
  await inside.openChat(page, app.idOf('ben'))
  await page.locator('input[type=file]').setInputFiles(['A1', 'B1'].map(takeView))
  await getField(page).locator('[data-dicom]').tap()
  await getTile(page, 2).getByRole('button', { name: 'Pause' }).waitFor()
  const open = (panel: string) => page.getByRole('navigation').getByRole('button', { name: panel }).tap()
  await open('Web apps')
  // It waits while something else is in front.
  await getTile(page, 2).getByRole('button', { name: 'Play', includeHidden: true }).waitFor({ state: 'attached' })
  await open('Viewer')
  // Coming back doesn't start the film again; it takes a tap.
  await getTile(page, 2).getByRole('button', { name: 'Play' }).tap()
  await getTile(page, 2).getByRole('button', { name: 'Pause' }).tap()
  const stopped = await still(page, () => readPlace(page, 1))
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
})

const LOGIN = { username: 'doctor', password: 'pacs-test' }
const BASIC = `Basic ${Buffer.from('doctor:pacs-test').toString('base64')}`

async function startArchive(name: string, login?: typeof LOGIN, intercept?: ArchiveOptions['intercept']) {
  const images = [takeView(name, 1).buffer]
  const study = { uid: '1.2', patientName: 'Roe^Jane', patientId: '1', date: '20250101' }
  const archive = await startSampleArchive({
    studies: [{ ...study, series: [{ modality: 'XA', images }] }],
    login,
    intercept,
  })
  // Tied to the running test, so the archive is closed however the test ends.
  onTestFinished(archive.close)
  return { image: `${archive.url}/studies/1.2/series/1.2.0/instances/1.2.0.1`, requests: archive.requests }
}

test('so do two views in an archive; its login goes to no other server, wherever one of them lies', async () => {
  // The promise calls its function at once, so this is set before any request can come in.
  let letGo!: () => void
  const isSecondThere = new Promise<void>(resolve => (letGo = resolve))
  let looks = 0
  const archive = await startArchive('A1', LOGIN, async ({ url }) => {
    // The first request that is not for a rendered picture passes, as the count is still 0. Later
    // ones wait until they are let go, while requests for rendered pictures neither wait nor
    // count.
    if (!url!.includes('/rendered') && looks++) await isSecondThere
    return false
  })
  const other = await startArchive('B1')
  const page = await app.enter('anna')
  await inside.viewArchived(page, [archive.image, other.image], { basic: BASIC }, 1, 'XA')
  await getTile(page, 2).locator('[data-shown]').waitFor()
  // Let go only after tile 2 shows its image, so the second view is certain to come before the
  // first is complete.
  letGo()
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
  // The rate is that of the first view, though the second one came before it.
  await expect.poll(() => getTile(page, 2).getByText('FPS: 20').count()).toBe(1)
  await expect.poll(() => page.locator('button img[src^=blob]').count()).toBe(2)
  const heard = ({ requests }: typeof archive) => new Set(requests.map(({ authorization }) => authorization))
  // A set keeps each header once. A single entry for each server means that all requests to the
  // first carried the login, and none to the other did.
  expect([heard(archive), heard(other)]).toEqual([new Set([BASIC]), new Set([undefined])])
})

test.skipIf(!findOrthanc())('so do two views in a real archive (skipped without Orthanc)', async () => {
  const { call, authorization, close } = await startOrthanc()
  onTestFinished(close)
  for (const name of ['A1', 'B1']) await call('/instances', new Uint8Array(takeView(name, 1).buffer))
  const instances = await call<Record<string, { Value: string[] }>[]>('/dicom-web/instances')
  // Under this tag each instance names its own address, as a list, so the lists are joined into
  // one.
  const urls = instances.flatMap(instance => instance['00081190'].Value)
  const page = await app.enter('anna')
  await inside.viewArchived(page, urls, { basic: authorization }, 1, 'XA')
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
})
