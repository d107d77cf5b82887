import type { BrowserContextOptions, Page } from 'playwright-core'
import * as inside from './app-inside.ts'
import type { setUpApp } from './harness.ts'

/**
 * The sign-in form on a device where somebody has been signed in. All parts of the app are there already: who signs in now
 * costs a fifth. For tests in which the start of the app has no part.
 */
export async function openUsedDevice(app: ReturnType<typeof setUpApp>, options?: BrowserContextOptions): Promise<Page> {
  const page = await app.enter('anna', options)
  await inside.signOutAll(page)
  await page.getByLabel('Username').waitFor()
  await page.evaluate(() => localStorage.clear())
  return page
}

/** Brings a link of the app to the page, as a second tab does that was opened with it. */
export const followLink = (page: Page, path: string) =>
  page.evaluate(path => {
    const channel = new BroadcastChannel('QUORL_INVITE_LINK')
    channel.postMessage(new URL(path, location.origin).href)
    channel.close()
  }, path)
