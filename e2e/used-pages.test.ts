/*
 * Checks what the reuse of a page depends on: after signing out `findTraces` comes to find
 * nothing, and `findReplaced` accepts what `borrow` has put in place but names what was
 * overwritten directly. `UsedPages` asks the same two functions before it keeps a page with its
 * app running.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { borrow, findReplaced, findTraces } from './page-state.ts'

const app = setUpApp()

test('of a session nothing is left in its page, so that the next test may go on in it', async () => {
  const page = await app.enter('anna')
  for (const next of ['ben', 'anna']) {
    await inside.waitUntilOnline(page)
    await inside.signOutAll(page)
    await expect.poll(() => findTraces(page)).toEqual([])
    // A page that is kept as new goes offline when it is given back and online when it is taken.
    await inside.keepOffline(page, true)
    await inside.keepOffline(page, false)
    await app.signIn(page, next)
  }
})

test('what a test has put in the place of the browser’s own is given back; what it leaves in any other way is found', async () => {
  const page = await app.openForm({})
  const readAddress = () => page.evaluate(() => URL.createObjectURL(new Blob()))
  await borrow(page, () => Object.assign(URL, { createObjectURL: () => 'mine' }))
  await expect.poll(readAddress).toBe('mine')
  await expect.poll(() => findReplaced(page)).toEqual([])
  await expect.poll(readAddress).toMatch(/^blob:http/)
  await page.evaluate(() => Object.assign(URL, { createObjectURL: () => 'mine' }))
  await expect.poll(() => findReplaced(page)).toContain('URL.createObjectURL')
})
