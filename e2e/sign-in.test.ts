import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { setUpApp } from './harness.ts'

const app = setUpApp()

const readSession = (page: Page) =>
  page.evaluate(() => {
    const session = globalThis.root!.sessionsStore.cActiveSession
    return session && { id: session.userId, guest: session.guestData?.name }
  })

test('a person turns the picture upright and is signed in', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  expect(await readSession(page)).toMatchObject({ id: app.demoAccounts[0]!.id })
})
