/*
 * Draws on a photo in the viewer and checks what becomes of the marks when the user moves on,
 * closes the viewer, sends the message or deletes it. Each test starts from `openDraft`, an unsent
 * message with two photos and the first one open. `drawRectangle` leaves unsaved marks, and the
 * next step brings up the question from `getQuestion`. The answer is then checked by the tiles in
 * the message field or by the files of the sent message.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()
const PHOTO = await readFile('public/icon.png')

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })
const getPhoto = (page: Page) => getViewer(page).locator('[data-shown]')

/** The message to Ben with two photos, the first of which is open. */
async function openDraft(isBesideChat = false): Promise<Page> {
  const page = await app.enter('anna')
  // The tests that press Send or Delete while the photo is open need the viewer beside the chat,
  // where those buttons stay within reach.
  if (isBesideChat) await inside.openViewerBesideChat(page)
  await inside.openChat(page, app.idOf('ben'))
  const photos = ['first.png', 'second.png'].map(name => ({ name, mimeType: 'image/png', buffer: PHOTO }))
  await page.locator('input[type=file]').first().setInputFiles(photos)
  // Waits for the second tile, so that both photos are in the message before one is opened.
  await getField(page).locator('[data-url]').nth(1).waitFor()
  await getField(page).locator('[data-url] img').first().click()
  await getPhoto(page).waitFor()
  return page
}

async function drawRectangle(page: Page) {
  await getViewer(page).getByRole('button', { name: 'Annotation' }).hover()
  await page.getByRole('menuitemradio', { name: 'Rectangle' }).click()
  // Measured only once the photo has stopped moving, as the mouse positions derive from it. On a
  // photo of 1000 by 1000 the rectangle runs from (450, 400) to (550, 600).
  const { x, y, width, height } = await readStillBox(getPhoto(page))
  await page.mouse.move(x + width * 0.45, y + height * 0.4)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.5, y + height * 0.5, { steps: 4 })
  await page.mouse.move(x + width * 0.55, y + height * 0.6, { steps: 4 })
  await page.mouse.up()
}

const readNames = (page: Page) =>
  getField(page)
    .locator('[data-url]')
    .evaluateAll(tiles => tiles.map(tile => (tile as HTMLElement).dataset.name))
/**
 * Leaving a marked photo for the other one is what raises the question.
 */
const goOn = (page: Page) => getViewer(page).getByRole('button', { name: 'second.png' }).click()
const getQuestion = (page: Page) => page.getByRole('dialog', { name: 'Your changes are not saved' })

test('a photo with marks goes into the message behind the photo, without the film beside it; without marks nobody is asked', async () => {
  const page = await openDraft()
  await drawRectangle(page)
  await goOn(page)
  await getQuestion(page).getByRole('radio', { name: 'Add new image' }).click()
  // The new picture stands between the two, directly behind the photo it was made from, and is
  // told apart by its ending, since its name isn't fixed.
  await expect.poll(() => readNames(page)).toEqual(['first.png', expect.stringMatching(/\.jpg$/), 'second.png'])
  const readSize = async (image: Element) => {
    // Loads the file behind the tile, because the tile's own image may be smaller. Before `decode`
    // has finished, the natural size could still read 0.
    const full = Object.assign(new Image(), { src: image.closest<HTMLElement>('[data-url]')!.dataset.url! })
    await full.decode()
    return [full.naturalWidth, full.naturalHeight]
  }
  const picture = getField(page).locator('[data-url] img').nth(1)
  const [width, height] = await still(page, () => picture.evaluate(readSize))
  expect(Math.abs(width - height)).toBeLessThan(3) // the photo is square, the tile isn't
  expect(width).toBeGreaterThan(997) // as large as photos are sent, not as the tile shows it
  await expect.poll(() => getViewer(page).getByRole('img', { name: 'second.png' }).count()).toBe(1)
  // The way back starts from a photo without marks, so the first one must appear without any
  // question being answered.
  await getViewer(page).getByRole('button', { name: 'first.png' }).click()
  await expect.poll(() => getViewer(page).getByRole('img', { name: 'first.png' }).count()).toBe(1)
})

test('a photo is replaced by the one with marks; who wants none of them loses them', async () => {
  const page = await openDraft()
  const getUrls = () =>
    getField(page)
      .locator('[data-url]')
      .evaluateAll(tiles => tiles.map(tile => (tile as HTMLElement).dataset.url))
  // Read before drawing, as the names stay the same and only the address can show that the first
  // photo was exchanged.
  const [first, second] = await still(page, getUrls)
  await drawRectangle(page)
  await goOn(page)
  await getQuestion(page).getByRole('radio', { name: 'Replace image' }).click()
  // Addresses and names are retried together until both fit, since the exchange takes a moment.
  await vi.waitFor(async () => {
    expect(await getUrls()).toEqual([expect.not.stringMatching(first!), second])
    expect(await readNames(page)).toEqual(['first.png', 'second.png'])
  })

  await expect.poll(() => getViewer(page).getByRole('img', { name: 'second.png' }).count()).toBe(1)
  // The second photo must be on show before drawing, or the marks could miss it.
  await getPhoto(page).waitFor()
  await drawRectangle(page)
  await getViewer(page).getByRole('button', { name: 'Close' }).click()
  await getQuestion(page).getByRole('button', { name: 'Don’t save' }).click()
  await getViewer(page).waitFor({ state: 'detached' })
  // The same two names as before: the discarded marks have added no third picture.
  await expect.poll(() => readNames(page)).toEqual(['first.png', 'second.png'])
})

test('marks on a photo can still join a message that is being sent', async () => {
  const page = await openDraft(true)
  await drawRectangle(page)
  await page.getByRole('button', { name: 'Send' }).click()
  await getQuestion(page).getByRole('radio', { name: 'Add new image' }).click()
  const readSent = async () =>
    (await inside.readMessages(page, app.idOf('ben'))).map(({ files }) => Object.keys(files).length)
  // One message with three files: the two photos and the marked picture, which joined after Send
  // had been pressed.
  await expect.poll(readSent).toEqual([3])
})

test('marks on a photo of a message that is being deleted can only be saved', async () => {
  const page = await openDraft(true)
  await drawRectangle(page)
  // An exact name, so that buttons with a longer name containing this word don't match.
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  // Found by its text, to keep it apart from the question about the marks, which is a dialog as
  // well.
  const clearing = page.getByRole('dialog').filter({ hasText: 'Delete everything that you have written?' })
  await clearing.getByRole('button', { name: 'OK' }).click()
  await getQuestion(page).waitFor()
  // With the message going away there is nothing to add to or replace in, so saving is the only
  // choice offered.
  await expect.poll(() => getQuestion(page).getByRole('radio').allTextContents()).toEqual(['Save image'])
  await getQuestion(page).getByRole('button', { name: 'Don’t save' }).click()
  // Turning down the marks doesn't stop the deletion: both photos are gone from the field.
  await expect.poll(() => readNames(page)).toEqual([])
})
