/*
 * Measures lengths in the whole app: one user stores images in the chat with another, opens them
 * in the viewer and draws with a mouse or with fingers. The helpers at the top find the viewer,
 * choose tools from its menus and draw a line from the middle of the image shown. The tests then
 * follow the marks through changes of image, series, tile and user, and finally on a phone. They
 * mostly poll for texts and positions, since the viewer catches up with the input only after a
 * while.
 */
import { readFile } from 'node:fs/promises'
import { devices, type Locator, type Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import type { DicomElements } from '../src/imaging/files/test-dicom.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { packSeries, slice } from './sample-images.ts'
import { openTools } from './used-pages.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

const SIZE = 300
const pixels = new Uint8Array(SIZE * SIZE * 2)
/**
 * Without a spacing of its own; 100 of its pixels are expected to be 50.0 mm, as are those of the
 * many frames, whose 0.5 mm stand in the part shared by all frames.
 */
const WIDE: DicomElements = {
  x00280010: ['US', [SIZE]],
  x00280011: ['US', [SIZE]],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', pixels],
}
/**
 * The spread comes first so that the empty spacing is added to it. What remains is the 0.2 mm on
 * the detector.
 */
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
/**
 * These are all texts drawn over images in the viewer, in whichever tile, so a count of one means
 * one mark in all of them.
 */
const getTexts = (page: Page) => getViewer(page).locator('svg text').allTextContents()

/**
 * Hovering opens the menu. An entry is either a plain command or one of a group of choices, which
 * have different roles, so both are looked for. Names have to match exactly, lest a longer one
 * match too.
 */
async function choose(page: Page, menu: string, tool: string) {
  await getViewer(page).getByRole('button', { name: menu, exact: true }).hover()
  const name = { name: tool, exact: true }
  await page.getByRole('menuitem', name).or(page.getByRole('menuitemradio', name)).click()
}

/** Draws from the middle of the image, where a pixel of it is one of the screen. */
async function draw(place: Locator, x: number, y: number) {
  const { mouse } = place.page()
  // The box is read once it has come to rest: a place taken while the layout still moves would lie
  // beside the middle.
  const box = await readStillBox(place.locator('[data-shown]'))
  // Rounded, so that the press falls on a whole pixel and the line is just as long as `x` and `y`
  // say.
  const [left, top] = [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)]
  await mouse.move(left, top)
  await mouse.down()
  await mouse.move(left + x / 2, top + y / 2)
  await mouse.wheel(0, 100) // by mistake: the image has to stay
  await mouse.move(left + x, top + y)
  await mouse.up()
}

test('lengths are those in the patient, and say so where nobody knows them', async () => {
  // Each image stands with the text expected for a line of 100 screen pixels. Examples: 100 × 0.2
  // mm / 1.25 = 16.0 mm, and 100 × 0.2 mm × 900 / 1000 = 18.0 mm. A spacing that is empty or zero
  // has to end in pixels and not in 0 mm.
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
  const page = await app.enter('anna')
  await inside.storeFiles(page, app.idOf('ben'), files)
  await inside.openChat(page, app.idOf('ben'))
  // Only the first image is opened from the chat. The others are reached by their buttons in the
  // viewer.
  await page.locator('[id=CT] > span > button').first().click()
  for (const [name, [, text]] of Object.entries(images)) {
    await getViewer(page).getByRole('button', { name, exact: true }).click()
    await getViewer(page).getByRole('group', { name, exact: true }).locator('[data-shown]').waitFor()
    // At this zoom 100 pixels of the screen are 100 of the image, which the expected texts count
    // on.
    await choose(page, 'Zoom', 'Original size')
    await choose(page, 'Annotation', 'Measure a length')
    await draw(getViewer(page), 100, 0)
    await expect.poll(() => getTexts(page), { message: name }).toEqual([text])
    // Space has to remove the mark again, so that the next image begins without any.
    await page.keyboard.press('Space')
    await expect.poll(() => getTexts(page)).toEqual([])
  }
})

test('marks and windows stay while another user of the device has the window, and the images leave the memory', async () => {
  const page = await app.enter('anna')
  const content = await packSeries(Array.from({ length: 5 }, (_, i) => slice(i, i * 100, WIDE)))
  await inside.storeFiles(page, app.idOf('ben'), [content])
  await inside.openChat(page, app.idOf('ben'))
  await page.locator(`[id="${content.name}"] > span > button`).first().click()
  const image = getViewer(page).locator('[data-shown]')
  await image.waitFor()
  // Leaves the first image for the one at index 1, which has to be the one shown again after the
  // change of users.
  await page.keyboard.press('ArrowDown')
  await choose(page, 'Annotation', 'Measure a length')
  await draw(getViewer(page), 100, 0)
  await expect.poll(() => getTexts(page)).toHaveLength(1)
  const texts = await still(page, () => getTexts(page))
  await page.keyboard.press('i')
  // All five have to be loaded first; otherwise the zero below could be reached without anything
  // having been let go.
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(5)

  await inside.openSignIn(page)
  await app.openSession(page, 'clara')
  // Anna's images are counted while Clara has the window: they have to be gone from memory, though
  // marks and place are kept for her return.
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(0)
  await inside.activate(page, app.idOf('anna'))
  await expect.poll(() => inside.countLoadedImages(page, app.idOf('anna'))).toBe(5)
  await getViewer(page).locator('[data-shown="1"]').waitFor()
  await expect.poll(() => getTexts(page)).toEqual(texts)
  // This image was made with the low value 100. That it is bright here tells that the effect of
  // the key `i` has come back too.
  await expect.poll(async () => (await inside.readImage(page, [[10, 10]]))[0].drawn[0]).toBeGreaterThan(200)
})

test('tools and keys go on working while series take turns and change tiles', async () => {
  const page = await app.enter('anna')
  await inside.openViewerBesideChat(page)
  const makeSeries = async (number: number) => {
    // Gives 11 to 13 for the first series and 21 to 23 for the second, so that no image of one is
    // taken for an image of the other.
    const images = [1, 2, 3].map(image => slice(10 * number + image, 100, WIDE))
    const series = { patientName: 'Doe, John', studyId: '1.2', seriesId: `1.2.${number}`, seriesNumber: `${number}` }
    const facts = { ...series, modality: 'CT', seriesLength: 3, sopClassId: '' }
    return { ...(await packSeries(images, `${number}.zip`)), series: facts }
  }
  await inside.storeFiles(page, app.idOf('ben'), [await makeSeries(1), await makeSeries(2)])
  await inside.openChat(page, app.idOf('ben'))
  await page.locator('[id="1.zip"] > span > button').first().click()
  const getTile = (tile: number) => getViewer(page).locator(`[data-tile=Tile${tile}]`)
  const getImage = (name: string, tile = 1) => getTile(tile).getByRole('group', { name }).locator('[data-shown]')
  // Looks into the first tile only. Places count from 0.
  const isAt = (name: string, place: number) =>
    expect.poll(() => getImage(name).getAttribute('data-shown')).toBe(`${place}`)
  await getImage('1.zip').waitFor()

  await choose(page, 'Layout', 'One tile')
  await choose(page, 'Annotation', 'Measure a length')
  // One click sets one end of the line and leaves the measurement unfinished when the series is
  // changed.
  await getImage('1.zip').click()
  await expect.poll(() => getTexts(page)).toHaveLength(1) // its other end is still missing
  await page.keyboard.press('PageDown')
  // The change of series waits for this answer; only then may the second series appear.
  await getViewer(page).getByRole('button', { name: 'Don’t save' }).click()
  await isAt('2.zip', 0)
  // The dialog had the focus a moment ago, so this shows that the keys reach the viewer again.
  await page.keyboard.press('ArrowDown')
  await isAt('2.zip', 1)
  await choose(page, 'Annotation', 'Measure a length')
  await draw(getTile(1), 100, 0)
  await expect.poll(() => getTexts(page)).toHaveLength(1)
  // Removes the mark, so that going back to the first series raises no question this time.
  await page.keyboard.press('Space')
  await page.keyboard.press('PageUp')
  await isAt('1.zip', 0)
  await page.keyboard.press('ArrowDown')
  await isAt('1.zip', 1)

  await choose(page, 'Layout', 'Two tiles')
  await getImage('2.zip', 2).waitFor()
  await choose(page, 'Annotation', 'Measure a length')
  await getTile(1).hover()
  await getTile(1).locator('[draggable]').dragTo(getTile(2))
  await getImage('1.zip', 2).waitFor()
  await getTile(2).hover()
  // The facts stored with the file say "Doe, John", so the label must not be taken from them.
  await expect.poll(() => getTile(2).locator('[draggable]').innerText()).toBe('Roe, Jane')
  // A shorter line than before, as a tile is narrower when there are two.
  await draw(getTile(2), 50, 0)
  await expect.poll(() => getTexts(page)).toHaveLength(1)

  await choose(page, 'Layout', 'One tile') // what is looked at stays, in another tile
  // The mark in the second tile is not saved yet, so the change of layout asks. The wait for the
  // download begins before the click, since the event could otherwise be missed.
  await Promise.all([page.waitForEvent('download'), page.getByRole('radio', { name: 'Save image' }).click()])
  await isAt('1.zip', 0)
  await page.keyboard.press('ArrowDown')
  await isAt('1.zip', 1)
  // From here on the focus is in the message field. Showing the next series must not take it away,
  // or the typed word would end up in the viewer.
  await getField(page).click()
  await inside.showNextSeries(page)
  await isAt('2.zip', 0)
  await page.keyboard.type('Thanks')
  await expect.poll(() => getField(page).innerText()).toContain('Thanks')
})

test('on a phone two fingers enlarge by parting; one draws, and looks around again after it', async () => {
  const page = await app.enter('anna', devices['Pixel 5'])
  const content = await packSeries([slice(1, 0, WIDE)])
  await inside.storeFiles(page, app.idOf('ben'), [content])
  await inside.openChat(page, app.idOf('ben'))
  await page.locator(`[id="${content.name}"] > span > button`).first().tap()
  const image = getViewer(page).locator('[data-shown]')
  await image.waitFor()
  const { x, y, width, height } = await readStillBox(image)
  const browser = await openTools(page)
  // Places are distances from the middle of the image, to the right if positive. The index serves
  // as the finger's identity, so their order has to stay the same during a gesture. No places
  // means that all fingers are lifted.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: places.map((place, id) => ({ x: x + width / 2 + place, y: y + height / 2, id })),
    })
  const readZoom = async () => Number.parseInt((await getViewer(page).getByText('Zoom:').innerText()).slice(6), 10)
  const before = await still(page, readZoom)
  await touch('touchStart', -20, 20)
  // The fingers part from 40 to 120 pixels, three times as far. The test asks for merely a fifth
  // more zoom.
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
  await expect.poll(() => getViewer(page).locator('img[alt=ZoomUpDown], img[alt=Length]').count()).toBe(0)
  await draw()
  // The tool is put down after one line, so the second stroke adds none. The count has to settle
  // first, because a poll would be content with the one mark that is there already.
  expect(await still(page, () => getTexts(page))).toHaveLength(1)

  // The pointer that follows the finger is no photo.
  await getViewer(page).getByRole('button', { name: 'Misc' }).tap()
  const shooting = page.getByRole('menuitem', { name: 'Screenshot of the active tile' })
  const [download] = await Promise.all([page.waitForEvent('download'), shooting.tap()])
  const picture = (await readFile(await download.path())).toString('base64')
  const readWidth = async (source: string) => {
    const shot = Object.assign(new Image(), { src: `data:image/jpeg;base64,${source}` })
    await shot.decode()
    // The picture has the pixels of the device, so it is divided by their ratio to compare with
    // the width in CSS pixels.
    return shot.naturalWidth / devicePixelRatio
  }
  await expect.poll(() => page.evaluate(readWidth, picture)).toBeCloseTo(width, 0)

  // The line ends 40 pixels right of the middle, so the finger rests on its end. It is lifted only
  // once the menu has opened, as the menu comes from holding.
  await touch('touchStart', 40)
  const removal = page.getByRole('menuitem', { name: 'Remove annotation' })
  await removal.waitFor()
  await touch('touchEnd')
  await removal.tap()
  await expect.poll(() => getTexts(page)).toEqual([])
})
