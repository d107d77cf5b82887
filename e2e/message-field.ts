import type { Page } from 'playwright-core'

/** Where messages are written: the text has a page of its own. */
export const getField = (page: Page) =>
  page.frameLocator('iframe[title="Write a message"]').getByRole('textbox', { name: 'Write a message' })
