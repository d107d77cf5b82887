import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'
import { countOpen, holdDevices, releaseDevices, watchDevices } from './watched-devices.ts'

const app = setUpApp()

async function openSettings(page: Page) {
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Audio and video' }).click()
  return page.getByRole('region', { name: 'Audio and video' })
}

test('the settings show the camera and the microphone as they are, and let go of both', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await watchDevices(page)
  const settings = await openSettings(page)
  await settings.getByText('1280 x 720').waitFor()
  const level = async () => Number(await settings.getByRole('meter').getAttribute('aria-valuenow'))
  await expect.poll(level).toBeGreaterThan(0) // the test microphone beeps once a second
  await expect.poll(level).toBe(0)
  expect(await countOpen(page)).toBe(2)

  await settings.getByRole('combobox', { name: 'Resolution' }).click()
  await page.getByRole('option', { name: 'Low' }).click()
  await settings.getByText('640 x 360').waitFor()
  expect(await countOpen(page)).toBe(2)
  await settings.getByRole('button', { name: 'Close' }).click()
  expect(await countOpen(page)).toBe(0)
})

test('a camera that opens after its page was closed goes off at once', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await watchDevices(page)
  await holdDevices(page)
  const settings = await openSettings(page)
  await expect.poll(() => countOpen(page)).toBe(2)
  await settings.getByRole('button', { name: 'Close' }).click()
  await releaseDevices(page)
  await expect.poll(() => countOpen(page)).toBe(0)
})
