import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { createPhone, expectTalk, press, SOON } from './call-page.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()
const phone = createPhone(app)

async function invite(page: Page, name: string) {
  await press(page, 'Add people')
  const picker = page.getByRole('dialog', { name: 'Add people to the call' })
  await picker.getByPlaceholder('Search').fill(name)
  await picker.getByText(name).first().click()
  await picker.getByRole('button', { name: 'OK' }).click()
}

const USERS = ['anna', 'ben', 'clara']

/** Answers whose pictures have arrived since. */
async function watchPictures(page: Page) {
  const before = await inside.readPictures(page)
  return async () => {
    const now = await inside.readPictures(page)
    return USERS.filter(user => now[app.idOf(user)] > (before[app.idOf(user)] ?? 0))
  }
}

/** The pictures of all others go on arriving. */
const expectAll = (...pages: Page[]) =>
  Promise.all(pages.map(async page => expect.poll(await watchPictures(page), SOON).toHaveLength(USERS.length - 1)))

/** Those whose pictures go on arriving, while others may be left out. */
async function findSeen(page: Page): Promise<string[]> {
  const readNew = await watchPictures(page)
  await new Promise(resolve => setTimeout(resolve, 1000)) // the time in which pictures are counted
  return readNew()
}

test('somebody is proposed, let in by the owner, and seen by all; a shared screen is shown large', async () => {
  const [anna, ben, clara] = await Promise.all([phone.signIn('anna'), phone.signIn('ben'), phone.signIn('clara')])
  await phone.connect(anna, ben, 'ben')
  await invite(ben, 'Clara')
  const proposals = anna.getByRole('dialog', { name: 'Proposed participants' })
  await proposals.getByRole('button', { name: 'Add' }).click()
  await press(clara, 'With video')
  await expectAll(anna, ben, clara)

  await press(ben, 'Share the screen')
  await anna.getByRole('button', { name: 'Full view', exact: true, pressed: true }).waitFor()
  // Beside it there is room for three in small: whoever is beyond the edge is not sent until somebody looks.
  await expect.poll(() => findSeen(anna), SOON).toEqual(['ben'])
  await press(anna, 'People in the call: +1')
  await expectAll(anna)
  await press(ben, 'Stop sharing the screen')
  await anna.getByRole('button', { name: 'Full view', exact: true, pressed: false }).waitFor()

  // There is room for one of three: what can't be seen is not sent.
  await anna.setViewportSize({ width: 300, height: 165 })
  await expect.poll(() => findSeen(anna), SOON).toHaveLength(1)
  await anna.setViewportSize({ width: 1280, height: 720 })
  await expectAll(anna)
})

test('whoever tries out a camera during a call is not seen meanwhile, and comes back before the chosen background', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await phone.connect(anna, ben, 'ben')
  await press(anna, 'Menu')
  await press(anna, 'Audio and video')
  await expect.poll(() => inside.readOwnPicture(anna)).toBe('none')
  await press(anna, 'Blur')
  await anna.getByRole('region', { name: 'Audio and video' }).getByRole('button', { name: 'Close' }).click()
  await expect.poll(() => inside.readOwnPicture(anna), SOON).toBe('with a background')
  await expectTalk(ben) // however few pictures a busy machine can paint in a second
})

test('two calls become one when those who wait agree', async () => {
  const [anna, ben, clara] = await Promise.all([phone.signIn('anna'), phone.signIn('ben'), phone.signIn('clara')])
  await phone.connect(anna, clara, 'clara')
  await phone.call(anna, 'ben')
  await press(ben, 'With video')
  await clara.getByText('On hold', { exact: true }).waitFor()
  await press(anna, 'Merge with the current call')
  const question = clara.getByRole('dialog', { name: 'Merge the calls?' })
  await question.getByText('Lindner, Anna wants to merge both calls.').waitFor()
  await question.getByRole('button', { name: 'OK' }).click()
  await expect.poll(await watchPictures(clara), SOON).toEqual(['anna', 'ben'])
  await expect.poll(await watchPictures(anna), SOON).toEqual(['ben', 'clara'])
})
