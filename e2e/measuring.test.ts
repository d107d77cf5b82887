import { devices, type Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DICOM_TAGS } from '../src/imaging/dicom-tags.ts'
import type { DicomElements } from '../src/imaging/test-dicom.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { packSeries, slice } from './sample-images.ts'

const app = setUpApp()

const SIZE = 300
const pixels = new Uint8Array(SIZE * SIZE * 2)
const WIDE: DicomElements = {
  x00280010: ['US', [SIZE]],
  x00280011: ['US', [SIZE]],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', pixels],
}
const DX: DicomElements = {
  ...WIDE,
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.1.1'],
  [DICOM_TAGS.MODALITY]: ['CS', 'DX'],
  x00181164: ['DS', '0.2\\0.2'],
  x00280030: ['DS', ''],
}

/** Newer devices tell of each frame by itself. */
const FRAMES: DicomElements = {
  ...WIDE,
  x00280030: ['DS', ''],
  [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', '2'],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(SIZE * SIZE * 4)],
  x52009229: ['SQ', [{ x00289110: ['SQ', [{ x00280030: ['DS', '0.5\\0.5'] }]] }]],
  x52009230: ['SQ', [{}, {}]],
}

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })
const getTexts = (page: Page) => getViewer(page).locator('svg text').allTextContents()

async function choose(page: Page, menu: string, tool: string) {
  await getViewer(page).getByRole('button', { name: menu, exact: true }).hover()
  const name = { name: tool, exact: true }
  await page.getByRole('menuitem', name).or(page.getByRole('menuitemradio', name)).click()
}

/** Draws from the middle of the image, where a pixel of it is one of the screen. */
async function draw(page: Page, x: number, y: number) {
  const { left, top } = await getViewer(page)
    .locator('[data-shown]')
    .evaluate(element => {
      const box = element.getBoundingClientRect()
      return { left: Math.round(box.left + box.width / 2), top: Math.round(box.top + box.height / 2) }
    })
  await page.mouse.move(left, top)
  await page.mouse.down()
  await page.mouse.move(left + x / 2, top + y / 2)
  await page.mouse.move(left + x, top + y)
  await page.mouse.up()
}

test('lengths are those in the patient, and say so where nobody knows them', async () => {
  const images: Record<string, [DicomElements, string]> = {
    CT: [WIDE, '50.0 mm'],
    'magnified projection': [{ ...DX, x00181114: ['DS', '1.25'] }, '16.0 mm'],
    'projection with distances': [{ ...DX, x00181110: ['DS', '1000'], x00181111: ['DS', '900'] }, '18.0 mm'],
    projection: [DX, '20.0 mm (not calibrated)'],
    'no spacing': [{ ...WIDE, x00280030: ['DS', ''] }, '100 px'],
    'no size at all': [{ ...WIDE, x00280030: ['DS', '0\\0'] }, '100 px'],
    // Twice as wide as they are high.
    'oblong pixels': [{ ...WIDE, x00280030: ['DS', ''], x00280034: ['IS', '1\\2'] }, '50.0 px'],
    'many frames': [FRAMES, '50.0 mm'],
  }
  const files = Object.entries(images).map(([name, [elements]], i) => ({
    ...{ name, type: 'application/dicom', kind: 'MedicalImage' as const, content: slice(i, 0, elements) },
  }))
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.storeFiles(page, app.idOf('ben'), files)
  await inside.openChat(page, app.idOf('ben'))
  await page.locator('[id=CT] > span > button').first().click()
  for (const [name, [, text]] of Object.entries(images)) {
    await getViewer(page).getByRole('button', { name, exact: true }).click()
    await getViewer(page).getByRole('group', { name, exact: true }).locator('[data-shown]').waitFor()
    await choose(page, 'Zoom', 'Original size')
    await choose(page, 'Annotation', 'Measure a length')
    await draw(page, 100, 0)
    await expect.poll(() => getTexts(page), { message: name }).toEqual([text])
    await page.keyboard.press('Space')
    await expect.poll(() => getTexts(page)).toEqual([])
  }
})

test('marks and windows stay while another user of the device has the window, and the images leave the memory', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  const content = await packSeries(Array.from({ length: 5 }, (_, i) => slice(i, i * 100, WIDE)))
  await inside.storeFiles(page, app.idOf('ben'), [content])
  await inside.openChat(page, app.idOf('ben'))
  await page.locator(`[id="${content.name}"] > span > button`).first().click()
  const image = getViewer(page).locator('[data-shown]')
  await image.waitFor()
  await page.keyboard.press('ArrowDown')
  await choose(page, 'Annotation', 'Measure a length')
  await draw(page, 100, 0)
  await expect.poll(() => getTexts(page)).toHaveLength(1)
  const texts = await getTexts(page)
  await page.keyboard.press('i')
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(5)

  await inside.openSignIn(page)
  await app.openSession(page, 'clara')
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(0)
  await inside.activate(page, app.idOf('anna'))
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(5)
  await getViewer(page).locator('[data-shown="1"]').waitFor()
  await expect.poll(() => getTexts(page)).toEqual(texts)
  expect((await inside.readImage(page, [[10, 10]]))[0].drawn[0]).toBeGreaterThan(200)
})

test('on a phone two fingers enlarge by parting; one draws, and looks around again after it', async () => {
  const page = await app.open('/', devices['Pixel 5'])
  await app.signIn(page, 'anna')
  const content = await packSeries([slice(1, 0, WIDE)])
  await inside.storeFiles(page, app.idOf('ben'), [content])
  await inside.openChat(page, app.idOf('ben'))
  await page.locator(`[id="${content.name}"] > span > button`).first().tap()
  const image = getViewer(page).locator('[data-shown]')
  await image.waitFor()
  const { x, y, width, height } = (await image.boundingBox())!
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: places.map((place, id) => ({ x: x + width / 2 + place, y: y + height / 2, id })),
    })
  const readZoom = async () => Number.parseInt((await getViewer(page).getByText('Zoom:').innerText()).slice(6), 10)
  const before = await readZoom()
  await touch('touchStart', -20, 20)
  for (const apart of [30, 40, 50, 60]) await touch('touchMove', -apart, apart)
  await touch('touchEnd')
  await expect.poll(readZoom).toBeGreaterThan(before * 1.2)

  await getViewer(page).getByRole('button', { name: 'Annotation', exact: true }).tap()
  await page.getByRole('menuitemradio', { name: 'Measure a length' }).tap()
  const draw = async () => {
    await touch('touchStart', -60)
    for (const place of [-40, 0, 40]) await touch('touchMove', place)
    await touch('touchEnd')
  }
  await draw()
  await expect.poll(() => getTexts(page)).toHaveLength(1)
  await getViewer(page).locator('img[alt=ZoomUpDown]').waitFor()
  await draw()
  expect(await getTexts(page)).toHaveLength(1)

  await touch('touchStart', 40)
  const removal = page.getByRole('menuitem', { name: 'Remove annotation' })
  await removal.waitFor()
  await touch('touchEnd')
  await removal.tap()
  await expect.poll(() => getTexts(page)).toEqual([])
})
