import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { findTraces } from './page-state.ts'

const app = setUpApp()

test('of a session nothing is left in its page, so that the next test may go on in it', async () => {
  const page = await app.enter('anna')
  for (const next of ['ben', 'anna']) {
    await inside.waitUntilOnline(page)
    await inside.signOutAll(page)
    await expect.poll(() => findTraces(page)).toEqual([])
    await inside.keepOffline(page, true)
    await inside.keepOffline(page, false)
    await app.signIn(page, next)
  }
})
