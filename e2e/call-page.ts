import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import * as inside from './app-inside.ts'
import type { setUpApp } from './harness.ts'

/** What a link takes on a machine under load. */
export const SOON = { timeout: 20_000 }

export const RUNNING = [{ state: 'runs', people: ['Speaking'] }]

export const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** The controls of the own tile come with the pointer. */
export async function pressOnOwnTile(page: Page, name: string) {
  await page.getByRole('group', { name: 'People in the call' }).getByRole('figure').last().hover()
  await press(page, name)
}

/** Each of them has the pictures and the sound of the other one, and goes on getting them. */
export const expectTalk = (...pages: Page[]) =>
  Promise.all(
    pages.map(async page => {
      await expect.poll(() => inside.readCalls(page), SOON).toEqual(RUNNING)
      const before = await inside.readReceived(page)
      const findNew = async () => {
        const { pictures, sound } = await inside.readReceived(page)
        return { pictures: pictures > before.pictures + 5, sound: sound > before.sound }
      }
      await expect.poll(findNew, SOON).toEqual({ pictures: true, sound: true })
    }),
  )

/** What people do to call one another. */
export const createPhone = (app: ReturnType<typeof setUpApp>) => ({
  async signIn(user: string): Promise<Page> {
    const page = await app.enter(user)
    await inside.waitUntilOnline(page)
    await inside.chooseDevices(page)
    await inside.ignoreOverload(page)
    return page
  },
  async call(page: Page, user: string, kind: 'a video' | 'an audio' = 'a video') {
    await inside.openChat(page, app.idOf(user))
    await press(page, `Start ${kind} call`)
  },
  /** Somebody calls, and the other one takes it with video. */
  async connect(from: Page, to: Page, user: string) {
    await this.call(from, user)
    await press(to, 'With video')
    await expectTalk(from, to)
  },
})
