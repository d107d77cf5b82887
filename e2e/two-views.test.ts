import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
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

test('two views that were taken together open side by side, and run as one film', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.openChat(page, app.idOf('ben'))
  const views = ['A1', 'B1', 'A2', 'B2'].map(takeView)
  await page.locator('input[type=file]').setInputFiles(views)
  await getField(page).locator('[data-dicom]').click()
  await getTile(page, 2).locator('[data-shown]').waitFor()
  // It was taken as a film, and begins as one.
  await expect.poll(() => readPlace(page, 2)).toBeGreaterThan(3)

  await getTile(page, 2).hover()
  await getTile(page, 2).getByRole('button', { name: 'Pause' }).click()
  const places = () => Promise.all([readPlace(page, 1), readPlace(page, 2)])
  await expect.poll(async () => new Set(await places()).size).toBe(1)
  const [stopped] = await places()
  expect((await places())[0]).toBe(stopped)
})
