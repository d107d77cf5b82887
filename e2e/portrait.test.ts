/*
 * Drives the registration form on a phone-sized touch page and checks the portrait it takes:
 * refused files, cropping under a finger, a photo from the camera, and removal. Both tests begin
 * with openForm, which leaves the page where the picture can be changed. Test pictures are drawn
 * on a canvas in the page, come back to Node as base64 and go into the form through its file
 * input. readPortrait then looks at the pixels of the result, where red or blue tells which half
 * was kept.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'
import { openTools } from './used-pages.ts'
import { countOpen, watchDevices } from './watched-devices.ts'
import { readStillBox } from './waiting.ts'

const app = setUpApp()

/** The registration of a private person asks for a portrait. */
async function openForm() {
  const page = await app.open('/', { hasTouch: true, viewport: { width: 390, height: 780 } })
  await page.getByRole('tab', { name: 'Registration' }).click()
  await page.getByRole('button', { name: 'Private user' }).click()
  await app.solveCaptcha(page)
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Change the picture' }).waitFor()
  // This has to run before the camera is opened, because countOpen is asked afterwards how many
  // devices are still on.
  await watchDevices(page)
  return page
}

async function choose(page: Page, action: string) {
  await page.getByRole('button', { name: 'Change the picture' }).click()
  await page.getByRole('menuitem', { name: action }).click()
}

/** A picture of one colour on each side, as a file. */
const draw = (page: Page, width: number, height: number, type = 'image/png') =>
  page.evaluate(
    async ([width, height, type]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const context = canvas.getContext('2d')!
      context.fillStyle = 'red'
      context.fillRect(0, 0, width / 2, height)
      context.fillStyle = 'blue'
      context.fillRect(width / 2, 0, width / 2, height)
      // A data URL has a head, a comma and then the base64 data, and Buffer.from needs the data
      // alone.
      return canvas.toDataURL(type).split(',')[1]
    },
    [width, height, type] as const,
  )

/**
 * The type is only what the file claims to be: draw is called without it, so the bytes are PNG
 * even for 'image/gif'.
 */
async function upload(page: Page, width: number, height: number, mimeType = 'image/png') {
  const buffer = Buffer.from(await draw(page, width, height), 'base64')
  await page.locator('input[name=avatar]').setInputFiles({ name: 'face', mimeType, buffer })
}

/** Size of the portrait, and the colour of its middle. */
const readPortrait = (page: Page) =>
  page
    .getByRole('button', { name: 'View' })
    .locator('img')
    .evaluate(async (image: HTMLImageElement) => {
      // An image that is not loaded yet would draw nothing, and the empty pixel would count as not
      // red.
      await image.decode()
      const context = document.createElement('canvas').getContext('2d')!
      context.drawImage(image, 0, 0)
      // This is the middle of a 200 × 200 portrait, and it still lies within the 300 × 150 pixels
      // that a canvas has by default.
      const [red, , blue] = context.getImageData(100, 100, 1, 1).data
      return { width: image.naturalWidth, height: image.naturalHeight, isRed: red > blue }
    })

test('a portrait is moved under a finger and cut; what is no picture leaves it as it was', async () => {
  const page = await openForm()
  // One pixel below the limit of 200 on both sides.
  await upload(page, 199, 199)
  await page.getByText('This picture is too small. It needs at least 200 × 200 pixels.').waitFor()
  await upload(page, 300, 300, 'image/gif')
  await page.getByText('This file cannot be used.').waitFor()

  // Red fills the left 400 pixels and blue the right 400, so the middle lies on the border until
  // the picture is moved to the right.
  await upload(page, 800, 400)
  const dialog = page.getByRole('dialog', { name: 'Crop the picture' })
  const picture = dialog.locator('img').first()
  await expect.poll(async () => dialog.getByRole('button', { name: 'OK' }).isEnabled()).toBe(true)
  const { x, y, width, height } = await readStillBox(picture)
  const [middleX, middleY] = [x + width / 2, y + height / 2]
  const finger = await openTools(page)
  // A touchEnd must carry no touch points, so leaving out the second argument sends an empty list.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', moved?: number) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: moved === undefined ? [] : [{ x: middleX + moved, y: middleY }],
    })
  await touch('touchStart', 0)
  // These are distances from the start, not steps, so the picture ends 90 pixels to the right, not
  // 160.
  for (const moved of [20, 50, 90]) await touch('touchMove', moved)
  await touch('touchEnd')
  await expect.poll(async () => Math.round((await picture.boundingBox())!.x - x)).toBe(90)
  await dialog.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => readPortrait(page)).toEqual({ width: 200, height: 200, isRed: true })

  await upload(page, 300, 300, 'image/gif')
  await page.getByText('This file cannot be used.').waitFor()
  await expect.poll(() => readPortrait(page)).toMatchObject({ isRed: true })
})

test('a portrait is photographed, and the camera goes off', async () => {
  const page = await openForm()
  await choose(page, 'Take a photo')
  const camera = page.getByRole('dialog', { name: 'Take a photo' })
  await camera.getByRole('button', { name: 'Take a photo' }).click()
  const dialog = page.getByRole('dialog', { name: 'Crop the picture' })
  await dialog.locator('img').first().waitFor()
  // The crop dialog is still open here: the camera must go off once the photo is taken, not when
  // the portrait is accepted.
  await expect.poll(() => countOpen(page)).toBe(0)
  await dialog.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => readPortrait(page)).toMatchObject({ width: 200, height: 200 })
  await choose(page, 'Remove the picture')
  await expect.poll(() => page.getByRole('button', { name: 'View' }).count()).toBe(0)
})
