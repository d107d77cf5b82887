/*
 * Drives a real browser through the ways into an account: captcha, mailed code, guest entry,
 * password reset, unlocking, late confirmation, a second account and a server restart. The tests
 * share one app handle, which opens pages, sends logins, solves captchas and controls the server.
 * The usual path is to send the login, solve the captcha, answer the dialog that the server's
 * reply brings up and close the prompt. Success is then judged by the user ids read from inside
 * the app, not by what the screen says.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { DEMO_PASSWORD } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { still, waitForCode } from './waiting.ts'

const app = setUpApp()

/**
 * An empty list gives undefined, which none of the polls below accept, so they go on until
 * somebody is in.
 */
const readUser = async (page: Page) => (await inside.readUsers(page))[0]

/**
 * Counts over the whole request log, so a test has to take a number beforehand and compare with
 * that.
 */
const countLogins = async () => {
  const requests = await app.control<{ path: string }[]>('GET requests')
  return requests.filter(({ path }) => path === '/api/login').length
}

const readCode = (to: string) => waitForCode(app, to)

/** What a picture shows, once it does. */
const readSource = (picture: Locator) =>
  vi.waitFor(async () => {
    // naturalWidth is 0 until the image has been loaded. The failed expectation makes waitFor try
    // again, so no src is returned for a picture that isn't there yet.
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
    return picture.getAttribute('src')
  })

/**
 * Differs from the right code in any case: '482913' gives '000000', and '000000' itself gives
 * '000001'.
 */
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

/** The browser itself reports each refusal of the server. */
const REFUSED = /status of 4\d\d/

/**
 * A name given as a string matches as a part of the full name, in any case of letters, so a piece
 * of the title is enough.
 */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })

test('the first sign-in, with the keyboard alone: one captcha, no second click, no trace of the password', async () => {
  app.expectError(REFUSED)
  const page = await app.open()
  // The baseline for two later checks: the same number after the refused picture, one more after
  // the sign-in.
  const before = await still(page, countLogins)
  // Typed keys go to whatever has the focus, so typing before the name field has it would lose
  // them.
  await expect.poll(() => page.evaluate(() => document.activeElement?.id)).toBe('name')
  await page.keyboard.type('anna')
  await page.keyboard.press('Tab')
  await page.keyboard.type(DEMO_PASSWORD)
  await page.keyboard.press('Enter')

  const captcha = dialog(page, 'Turn the picture upright')
  await captcha.getByRole('slider').waitFor()
  const answer = await app.readCaptcha()
  // The key is chosen to miss: an answer of 180 gets a single step of the slider, an answer of 20
  // gets its far end. The refusal expected next depends on this.
  await page.keyboard.press(answer > 90 && answer < 270 ? 'ArrowRight' : 'End')
  await page.keyboard.press('Enter')
  await captcha.getByText('The picture was not upright. Please try again.').waitFor()
  // A wrong picture must not lead to a login request.
  await expect.poll(countLogins).toBe(before)
  await page.keyboard.press('Escape')
  await captcha.waitFor({ state: 'hidden' })

  // The button can't be pressed while it asks for the picture, yet the keyboard goes on there.
  const login = page.getByRole('button', { name: 'Log in' })
  await login.press('Enter')
  await captcha.waitFor()
  await page.keyboard.press('Escape')
  // After the captcha is cancelled the focus has to be back on the button, or somebody without a
  // mouse would have lost their place.
  await expect.poll(() => login.evaluate(button => button === document.activeElement)).toBe(true)

  await login.press('Enter')
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('anna'))
  // The captcha was opened three times and cancelled twice, yet one login request in total may
  // have gone out.
  expect(await still(page, countLogins)).toBe(before + 1)

  // Both storages and the cookies go into one string, so a single search covers keys as well as
  // values.
  const readStored = () =>
    page.evaluate(() => JSON.stringify([Object.entries(localStorage), Object.entries(sessionStorage), document.cookie]))
  // Read from the running app, so that the search is for the token really in use.
  const token = await still(page, () => inside.readToken(page))
  for (const secret of [DEMO_PASSWORD, token]) expect(await still(page, readStored)).not.toContain(secret)

  // On a slow line each file costs time.
  const readFiles = () => page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const files = await still(page, readFiles)
  // The set counts a file once even if it was loaded twice. 59 files pass, 60 don't.
  expect(new Set(files.filter(name => /\.(js|css)$/.test(name))).size).toBeLessThan(60)
})

test('a mailed code as second factor', async () => {
  app.expectError(REFUSED)
  const page = await app.openForm()
  await app.sendLogin(page, 'twofactor')
  await app.solveCaptcha(page)
  const step = dialog(page, 'Two-factor authentication')
  await step.getByText('e-mail address of twofactor').waitFor()
  const code = await readCode('twofactor@example.org')
  await page.keyboard.type(wrong(code))
  await page.keyboard.press('Enter')
  const error = page.getByRole('dialog', { name: 'not correct' })
  await error.waitFor()
  await page.keyboard.press('Enter')
  // Without this wait the next keys could still go to the error dialog instead of the code field.
  await error.waitFor({ state: 'hidden' })
  await page.keyboard.type(code)
  // Equality also shows that the wrong code is gone: had the new one been added behind it, the
  // field would hold both.
  await expect.poll(() => step.getByLabel('Code').inputValue()).toBe(code)

  // The solved captcha has lost its value meanwhile: the code stays where it was typed.
  await app.control('POST expire-rate-limits', {})
  await page.keyboard.press('Enter')
  await app.solveCaptcha(page)
  await dialog(page, 'Turn the picture upright').waitFor({ state: 'hidden' })
  // The Enter before was met with a new captcha. This one sends the code that is still in the
  // field.
  await page.keyboard.press('Enter')
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('twofactor'))
})

test('a guest is known by name until they are in, and not afterwards', async () => {
  const page = await app.openForm()
  const enter = page.getByRole('button', { name: 'Enter' })
  await page.getByLabel('Guest name').fill('Nora')
  // The name alone isn't enough: the button stays disabled until the terms are agreed to.
  await expect.poll(() => enter.isDisabled()).toBe(true)
  await page.getByText('I agree to the').click({ position: { x: 2, y: 8 } })
  await enter.click()

  const captcha = dialog(page, 'Turn the picture upright')
  const picture = captcha.getByRole('img', { name: 'Picture to turn upright' })
  const first = await readSource(picture)
  await captcha.getByRole('button', { name: 'Try another picture' }).click()
  await expect.poll(() => picture.getAttribute('src')).not.toBe(first)
  await captcha.getByRole('button', { name: 'Cancel' }).click()
  await captcha.waitFor({ state: 'hidden' })

  await page.reload()
  // This comes before the count of the agreement, because the restored name proves that the form
  // is there. A page still empty would show no agreement either.
  await expect.poll(() => page.getByLabel('Guest name').inputValue()).toBe('Nora')
  expect(await still(page, () => page.getByText('I agree to the').count())).toBe(0)
  await enter.click()
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  // A guest has no id known beforehand, so the check is for its form: twenty digits.
  await expect.poll(() => readUser(page)).toMatch(/^\d{20}$/)

  // The next one at this tablet is somebody else, who has agreed to nothing.
  await page.reload()
  await page.getByText('I agree to the').waitFor()
  await expect.poll(() => page.getByLabel('Guest name').inputValue()).toBe('')
})

test('a forgotten password is replaced with the mailed code', async () => {
  const page = await app.open()
  // The name left empty is complained about only after this click has arrived. On the page it takes 120 ms, however busy
  // the machine is.
  await page.clock.install()
  // The clock can be moved forward but not back, so the pause is set a second ahead. From there
  // the page's timers stand still until runFor moves them.
  await page.clock.pauseAt(Date.now() + 1000)
  await page.getByLabel('Username').focus()
  await page.getByRole('button', { name: 'Problems logging in?' }).hover()
  await page.mouse.down()
  // Exactly 120 ms of page time pass between press and release, so whatever the empty name has set
  // off gets no further than that before the click is complete.
  await page.clock.runFor(120)
  await page.mouse.up()
  // Otherwise the page's timers would stand still for the rest of the test.
  await page.clock.resume()
  // With force, Playwright doesn't insist that the input itself is visible and can receive the
  // click.
  await page.getByLabel('I forgot my password').check({ force: true })
  await page.getByLabel('E-mail address of the account').fill('clara@example.org')
  await page.getByRole('button', { name: 'Send' }).click()

  const step = dialog(page, 'Choose a new password')
  await step.getByText('clara@example.org').waitFor()
  await step.getByLabel('Code').fill(await readCode('clara@example.org'))
  await step.getByRole('textbox', { name: 'New password *' }).fill('Quiet-River-2208')
  await page.keyboard.press('Enter')
  await step.waitFor({ state: 'hidden' })

  // Only a sign-in with the new password proves that the server has taken it; the closed dialog
  // does not.
  await app.sendLogin(page, 'clara', 'Quiet-River-2208')
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('clara'))
})

test('a locked account is unlocked on the way', async () => {
  app.expectError(REFUSED)
  const page = await app.openForm()
  await app.sendLogin(page, 'locked')
  await app.solveCaptcha(page)
  const step = dialog(page, 'Your account is locked')
  await step.waitFor()
  await page.keyboard.type(await readCode('locked@example.org'))
  await page.keyboard.press('Enter')
  await dialog(page, 'Unlock the account').waitFor()
  await page.keyboard.press('Enter')
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('locked'))
})

test('a registration that is not confirmed yet asks for its code first', async () => {
  app.expectError(REFUSED)
  const page = await app.openForm()
  await app.sendLogin(page, 'pending')
  await app.solveCaptcha(page)
  await page.getByRole('heading', { name: 'Enter the confirmation code' }).waitFor()
  await page.keyboard.type(await readCode('pending@example.org'))
  await page.keyboard.press('Enter')
  // Confirming doesn't sign anybody in, so the login is sent again, this time without another
  // captcha.
  await app.sendLogin(page, 'pending')
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('pending'))
})

test('two accounts side by side', async () => {
  const page = await app.enter('anna')
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('button', { name: 'Add an account' }).first().click()
  await app.sendLogin(page, 'ben')
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  // The order counts: the account added last comes first, which is also the one that readUser
  // returns.
  await expect.poll(() => inside.readUsers(page)).toEqual([app.idOf('ben'), app.idOf('anna')])
})

test('the server restarts during a sign-in: nothing has to be typed again', async () => {
  app.expectError(/ERR_CONNECTION|NetworkError|Failed to load resource|WebSocket/)
  const page = await app.openForm()
  // The login is sent inside the callback, while no server answers.
  await app.restartServer(async () => {
    await app.sendLogin(page, 'dora')
    await dialog(page, 'There is no connection to the server.').waitFor()
    await page.keyboard.press('Enter')
  })
  // Nothing is typed after the restart, so name and password must have outlived the failed
  // attempt.
  await page.getByRole('button', { name: 'Log in' }).click()
  const captcha = dialog(page, 'Turn the picture upright')
  const picture = captcha.getByRole('img').first()
  const first = await readSource(picture)

  // The server has forgotten this picture: another one comes by itself.
  await app.restartServer()
  await captcha.getByRole('slider').press('Enter')
  // The wait for a new picture has to come before solveCaptcha, which would otherwise meet the one
  // that no longer counts.
  await expect.poll(() => picture.getAttribute('src')).not.toBe(first)
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await expect.poll(() => readUser(page)).toBe(app.idOf('dora'))
})
