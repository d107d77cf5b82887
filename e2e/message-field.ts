import type { Page } from 'playwright-core'

/** Where messages are written: the text has a page of its own. */
export const getField = (page: Page) =>
  page.frameLocator('iframe[title="Write a message"]').getByRole('textbox', { name: 'Write a message' })

/** What stands for a file in the text: its first page, its picture or its name. */
export const getTile = (page: Page, name: string) => getField(page).locator(`[data-name="${name}"]`)

/** Attaches a photo, inverts it in the viewer and closes that, which then asks what becomes of the change. */
export async function changePhoto(page: Page, path: string) {
  await page.locator('input[type=file]').first().setInputFiles(path)
  await getField(page).locator('[data-url] img').click()
  const viewer = page.getByRole('region', { name: 'Viewer' })
  await viewer.locator('[data-shown]').waitFor()
  await viewer.getByRole('button', { name: 'Contrast' }).hover()
  await page.getByRole('menuitemcheckbox', { name: 'Invert' }).click()
  await viewer.getByRole('button', { name: 'Close' }).click()
}
