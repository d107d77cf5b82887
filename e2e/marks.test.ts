import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'

const app = setUpApp()
const PHOTO = await readFile('public/icon.png')

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })
const getPhoto = (page: Page) => getViewer(page).locator('[data-shown]')

/** The message to Ben with two photos, the first of which is open. */
async function openDraft(): Promise<Page> {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.openChat(page, app.idOf('ben'))
  const photos = ['first.png', 'second.png'].map(name => ({ name, mimeType: 'image/png', buffer: PHOTO }))
  await page.locator('input[type=file]').first().setInputFiles(photos)
  await getField(page).locator('[data-url]').nth(1).waitFor()
  await getField(page).locator('[data-url] img').first().click()
  await getPhoto(page).waitFor()
  return page
}

async function drawRectangle(page: Page) {
  await getViewer(page).getByRole('button', { name: 'Annotation' }).hover()
  await page.getByRole('menuitemradio', { name: 'Rectangle' }).click()
  const { x, y, width, height } = (await getPhoto(page).boundingBox())!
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
const goOn = (page: Page) => getViewer(page).getByRole('button', { name: 'second.png' }).click()
const getQuestion = (page: Page) => page.getByRole('dialog', { name: 'Your changes are not saved' })

test('a photo with marks goes into the message behind the photo, without the film beside it; without marks nobody is asked', async () => {
  const page = await openDraft()
  await drawRectangle(page)
  await goOn(page)
  await getQuestion(page).getByRole('radio', { name: 'Add new image' }).click()
  await expect.poll(() => readNames(page)).toEqual(['first.png', expect.stringMatching(/\.jpg$/), 'second.png'])
  const [width, height] = await getField(page)
    .locator('[data-url] img')
    .nth(1)
    .evaluate(async (image: HTMLImageElement) => {
      const full = Object.assign(new Image(), { src: image.closest<HTMLElement>('[data-url]')!.dataset.url! })
      await full.decode()
      return [full.naturalWidth, full.naturalHeight]
    })
  expect(Math.abs(width - height)).toBeLessThan(3) // the photo is square, the tile isn't
  expect(width).toBeGreaterThan(997) // as large as photos are sent, not as the tile shows it
  await expect.poll(() => getViewer(page).getByRole('img', { name: 'second.png' }).count()).toBe(1)
  await getViewer(page).getByRole('button', { name: 'first.png' }).click()
  await expect.poll(() => getViewer(page).getByRole('img', { name: 'first.png' }).count()).toBe(1)
})

test('a photo is replaced by the one with marks; who wants none of them loses them', async () => {
  const page = await openDraft()
  const getUrls = () =>
    getField(page)
      .locator('[data-url]')
      .evaluateAll(tiles => tiles.map(tile => (tile as HTMLElement).dataset.url))
  const [first, second] = await getUrls()
  await drawRectangle(page)
  await goOn(page)
  await getQuestion(page).getByRole('radio', { name: 'Replace image' }).click()
  await expect.poll(async () => (await getUrls()).length === 2 && (await getUrls())[0] !== first).toBe(true)
  expect([await readNames(page), (await getUrls())[1]]).toEqual([['first.png', 'second.png'], second])

  await expect.poll(() => getViewer(page).getByRole('img', { name: 'second.png' }).count()).toBe(1)
  await getPhoto(page).waitFor()
  await drawRectangle(page)
  await getViewer(page).getByRole('button', { name: 'Close' }).click()
  await getQuestion(page).getByRole('button', { name: 'Don’t save' }).click()
  await getViewer(page).waitFor({ state: 'detached' })
  expect(await readNames(page)).toEqual(['first.png', 'second.png'])
})
