import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

/** What a link takes on a machine under load. */
const SOON = { timeout: 20_000 }

async function signIn(user: string): Promise<Page> {
  const page = await app.open()
  await app.signIn(page, user)
  await inside.waitUntilOnline(page)
  await inside.chooseDevices(page)
  return page
}

async function call(page: Page, user: string, kind: 'a video' | 'an audio' = 'a video') {
  await inside.openChat(page, app.idOf(user))
  await page.getByRole('button', { name: `Start ${kind} call` }).click()
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

const RUNNING = [{ state: 'runs', people: ['Speaking'] }]

/** Both have one another's pictures and sound, and go on having them. */
async function expectTalk(...pages: Page[]) {
  for (const page of pages) {
    await expect.poll(() => inside.readCalls(page), SOON).toEqual(RUNNING)
    const before = await inside.readReceived(page)
    await expect.poll(async () => (await inside.readReceived(page)).pictures, SOON).toBeGreaterThan(before.pictures + 5)
    await expect.poll(async () => (await inside.readReceived(page)).sound, SOON).toBeGreaterThan(before.sound)
  }
}

test('a call rings on every device, runs on the one that takes it, and stands in both chats once', async () => {
  const [anna, ben, bensOther] = [await signIn('anna'), await signIn('ben'), await signIn('ben')]
  await call(anna, 'ben')
  await anna.getByText('Ringing').waitFor()
  for (const page of [ben, bensOther]) await page.getByText('Lindner, Anna').first().waitFor()
  await press(ben, 'With video')
  await bensOther.getByRole('dialog').waitFor({ state: 'hidden' })
  await expectTalk(anna, ben)
  for (const page of [anna, ben]) expect(await page.locator('figure video').count()).toBe(2)

  await press(anna, 'End the call')
  for (const page of [anna, ben]) await expect.poll(() => inside.readCalls(page)).toEqual([])
  const noted = [{ hasTalked: true, isDeclined: false, isRead: true }]
  await expect.poll(() => inside.readNotedCalls(anna, app.idOf('ben'))).toEqual(noted)
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toEqual(noted)
  expect(await inside.readNotedCalls(bensOther, app.idOf('anna'))).toEqual([])
})
