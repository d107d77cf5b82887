import type { Page } from 'playwright-core'

/** Where messages are written: the text has a page of its own. */
export const getField = (page: Page) =>
  page.frameLocator('iframe[title="Write a message"]').getByRole('textbox', { name: 'Write a message' })

/** What stands for a file in the text: its first page, its picture or its name. */
export const getTile = (page: Page, name: string) => getField(page).locator(`[data-name="${name}"]`)
