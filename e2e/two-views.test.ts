import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findOrthanc, startOrthanc } from '../scripts/orthanc.ts'
import { startSampleArchive } from '../scripts/sample-archive.ts'
import { DICOM_TAGS } from '../src/imaging/dicom-tags.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { SIZE, slice } from './sample-images.ts'

const app = setUpApp()

const FRAMES = 40
const pixels = new Uint8Array(new Int16Array(SIZE * SIZE * FRAMES).fill(500).buffer)

/** The views A1 and B1 were taken at the same time. */
function takeView(name: string, number: number) {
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
  await expect.poll(() => readPlace(page, 2)).toBeGreaterThan(3)
  await getTile(page, 2).hover()
  await getTile(page, 2).getByRole('button', { name: 'Pause' }).click()
  return readPlace(page, 1)
}

test('two views that were taken together open side by side, and run as one film', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.openChat(page, app.idOf('ben'))
  const views = ['A1', 'B1', 'A2', 'B2'].map(takeView)
  await page.locator('input[type=file]').setInputFiles(views)
  // It was taken as a film, and begins as one.
  await getField(page).locator('[data-dicom]').click()
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
})

const LOGIN = { username: 'doctor', password: 'pacs-test' }
const BASIC = `Basic ${Buffer.from('doctor:pacs-test').toString('base64')}`

async function startArchive(name: string, login?: typeof LOGIN) {
  const images = [takeView(name, 1).buffer]
  const study = { uid: '1.2', patientName: 'Roe^Jane', patientId: '1', date: '20250101' }
  const archive = await startSampleArchive({ studies: [{ ...study, series: [{ modality: 'XA', images }] }], login })
  onTestFinished(archive.close)
  return { image: `${archive.url}/studies/1.2/series/1.2.0/instances/1.2.0.1`, requests: archive.requests }
}

test('so do two views in an archive; its login goes to no other server, wherever one of them lies', async () => {
  const [archive, other] = [await startArchive('A1', LOGIN), await startArchive('B1')]
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.viewArchived(page, [archive.image, other.image], { basic: BASIC }, 1, 'XA')
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
  await expect.poll(() => page.locator('button img[src^=blob]').count()).toBe(2)
  const heard = ({ requests }: typeof archive) => new Set(requests.map(({ authorization }) => authorization))
  expect([heard(archive), heard(other)]).toEqual([new Set([BASIC]), new Set([undefined])])
})

test.skipIf(!findOrthanc())('so do two views in a real archive (skipped without Orthanc)', async () => {
  const { call, authorization, close } = await startOrthanc()
  onTestFinished(close)
  for (const name of ['A1', 'B1']) await call('/instances', new Uint8Array(takeView(name, 1).buffer))
  const instances = await call<Record<string, { Value: string[] }>[]>('/dicom-web/instances')
  const urls = instances.flatMap(instance => instance['00081190'].Value)
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.viewArchived(page, urls, { basic: authorization }, 1, 'XA')
  const stopped = await stopFilm(page)
  await expect.poll(() => readPlace(page, 2)).toBe(stopped)
})
