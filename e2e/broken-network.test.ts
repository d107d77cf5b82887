/*
 * Takes the network, or single files, away from a page at awkward moments and checks that the
 * form, the menu, the terms, the login and the language recover once they are back. Two means are
 * used: setOffline cuts off the whole browser context, while page.route refuses or holds chosen
 * requests. Listeners and routes are set before the step that triggers a request, since one that
 * came earlier would be missed.
 */
import type { Route } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField, getTile } from './message-field.ts'

const app = setUpApp()

/** What browsers say about requests without a network. */
const NO_NETWORK = /ERR_INTERNET_DISCONNECTED/

test('a network that is gone while the form is first touched keeps nobody out, nor the menu empty; the first file needs none either', async () => {
  app.expectError(/ERR_INTERNET_DISCONNECTED|WebSocket|no_connection/)
  const page = await app.open()
  const brokenScripts: string[] = []
  page.on('requestfailed', request => {
    if (request.resourceType() === 'script') brokenScripts.push(request.url())
  })
  const errors: string[] = []
  page.on('console', message => message.type() === 'error' && errors.push(message.text()))
  await page.getByLabel('Username').waitFor()
  await page.context().setOffline(true)
  // Waiting starts before the click: the request may fail while the click is still running, and a
  // wait begun afterwards would miss it.
  const asked = page.waitForEvent('requestfailed')
  await page.getByLabel('Username').click()
  await page.getByRole('button', { name: 'Menu' }).click()
  await asked
  await page.locator('#menu').getByRole('alert').waitFor()
  // Some browsers never ask again for a script that failed: none may be asked for before it is there.
  expect(brokenScripts).toEqual([])

  await page.context().setOffline(false)
  await page.locator('#menu').getByText('Language').first().waitFor()
  await page.getByRole('button', { name: 'Menu' }).click()
  // The app fetches the viewer once it can read files. The test's own limit counts: this includes the sign-in.
  const viewer = page.waitForRequest(/\/panels-/, { timeout: 0 })
  await app.signIn(page, 'anna')
  await expect.poll(() => inside.readUsers(page)).toEqual([app.idOf('anna')])
  // Judged before the network goes a second time: up to here, the only console errors allowed are
  // those of the lost connection.
  expect(errors.filter(error => !NO_NETWORK.test(error))).toEqual([])

  await inside.openChat(page, app.idOf('ben'))
  await viewer
  await page.context().setOffline(true)
  await getField(page).click()
  const file = { name: 'letter.txt', mimeType: 'text/plain', buffer: Buffer.from('letter') }
  await page.locator('input[type=file]').setInputFiles([file])
  await getTile(page, file.name).waitFor()
  await page.getByRole('button', { name: 'Send' }).click()
  const readFiles = async () => (await inside.readMessages(page, app.idOf('ben'))).map(({ files }) => files)
  await expect.poll(readFiles).toEqual([{ [file.name]: inside.digest('letter') }])
})

test('a worker that does not arrive at once keeps nobody out, and nobody agrees to terms that could not be fetched', async () => {
  app.expectError(/ERR_FAILED/)
  const page = await app.open()
  let refusals = 0
  // The count is read before it rises: the first two requests see 0 and 1 and are aborted, the
  // third sees 2 and goes through. So a count of exactly 3 after the sign-in means two failures
  // and one request let through.
  await page.route('**/assets/browser-worker*', route => (refusals++ < 2 ? route.abort() : route.continue()))
  await page.route('**/assets/purify*', route => route.abort())
  await app.signIn(page, 'new.terms')
  expect(refusals).toBe(3)
  const terms = page.getByRole('dialog', { name: 'Terms of use' })
  const agree = terms.getByRole('button', { name: 'OK' })
  await terms.getByText('There is no connection to the server.').waitFor()
  await expect.poll(() => agree.isDisabled()).toBe(true)

  // Without this the second attempt would be aborted as well.
  await page.unroute('**/assets/purify*')
  await terms.getByRole('button', { name: 'Try again' }).click()
  await terms.getByText('Please read this document').waitFor()
  await agree.click()
  await terms.waitFor({ state: 'detached' })
})

test('on a slow line the form shows that a login is on its way', async () => {
  const page = await app.open()
  const progress = page.getByRole('button', { name: 'Log in' }).getByRole('progressbar')
  // Holds one request until the test continues it. The promise is wrapped in an object because an
  // async function that returned it bare would make the caller's await last until the request
  // itself arrives, and that is not sent yet. With times set to 1, a later request to the same
  // address is not held.
  const hold = async (address: string) => {
    let catchOne: (route: Route) => void = () => {}
    const caught = new Promise<Route>(resolve => (catchOne = resolve))
    await page.route(address, catchOne, { times: 1 })
    return { caught }
  }
  const [picture, login] = [await hold('**/create_captcha*'), await hold('**/api/login*')]
  await app.sendLogin(page, 'anna')
  await progress.waitFor()
  await (await picture.caught).continue()
  await page.getByRole('dialog').first().waitFor()
  await expect.poll(() => progress.count()).toBe(0)
  await app.solveCaptcha(page)
  await progress.waitFor()
  await (await login.caught).continue()
  await app.closePrompt(page)
})

test('a language that is chosen without a network comes with it', async () => {
  app.expectError(NO_NETWORK)
  app.expectError(/no_connection/)
  const page = await app.open()
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Language' }).first().click()
  await page.context().setOffline(true)
  await page.getByLabel('Interface language').click()
  await page.getByRole('option', { name: 'Deutsch' }).click()
  await page.getByRole('dialog').filter({ hasText: 'There is no connection to the server.' }).waitFor()
  await page.context().setOffline(false)
  // Nothing is pressed after the network returns, so the German label proves that the earlier
  // choice was kept and carried out.
  await expect.poll(() => page.getByLabel('Sprache der Oberfläche').isVisible()).toBe(true)
})
