/*
 * Changes accounts through the profile panel: names and layout, e-mail address, password,
 * two-factor login and deletion. Each test signs in as a user of its own, since what it changes
 * stays changed on the server. Results are checked by opening the panel again, by reloading, or by
 * a new login, and not just by what the form shows after a click. Mailed codes are fetched with
 * readCode and typed into whichever field has the focus.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DEMO_PASSWORD } from '../scripts/test-app.ts'
import { setUpApp } from './harness.ts'
import { waitForCode } from './waiting.ts'

const app = setUpApp()

const NEW_PASSWORD = 'Quiet-Harbour-77'
/** The browser itself reports each refusal of the server. */
const REFUSED = /status of 4\d\d/

const profile = (page: Page) => page.locator('[data-panel=MyProfile]')
/**
 * Takes whatever dialog is open, without a name, so waiting until it is hidden means that none is
 * left.
 */
const dialog = (page: Page) => page.getByRole('dialog')
const readCode = (to: string) => waitForCode(app, to)

async function openProfile(page: Page) {
  await page.getByRole('button', { name: 'Menu' }).click()
  await dialog(page).getByRole('button', { name: 'My profile' }).click()
  await profile(page).getByLabel('First name').waitFor()
}
/**
 * Nothing is clicked first: the text goes to the focused element, so the dialog must have put the
 * focus into its field by itself.
 */
async function enter(page: Page, text: string) {
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('the own profile is changed in place, and nobody leaves it by mistake', async () => {
  const page = await app.enter('anna')
  await openProfile(page)
  const panel = profile(page)
  await panel.getByLabel('First name').fill('')
  await panel.getByRole('button', { name: 'OK' }).click()
  await panel.getByText('Please enter the first name.').waitFor()
  // The tag is part of the name and has to come back as plain text when the panel is opened again.
  await panel.getByLabel('First name').fill('Annika <b>')
  await panel.getByRole('button', { name: 'Optional details' }).click()
  await panel.getByLabel('Postcode').fill('101')
  // Nobody has typed into this field; the form itself has put the prefix there.
  await expect.poll(() => panel.getByRole('textbox', { name: 'Mobile phone' }).inputValue()).toBe('+49 ')
  const getSide = async (label: string) => (await panel.getByLabel(label).boundingBox())!.x
  // Distance between the left edges of two fields: below 100 they stand in one column, above 300
  // side by side.
  const readDistance = async () => (await getSide('Postcode')) - (await getSide('First name'))
  await expect.poll(readDistance).toBeLessThan(100)
  await panel.getByRole('button', { name: 'Full screen' }).click()
  await expect.poll(readDistance).toBeGreaterThan(300)
  // The new layout must not lose what was typed but not saved.
  await expect.poll(() => panel.getByLabel('Postcode').inputValue()).toBe('101')
  await panel.getByRole('button', { name: 'Close' }).click()
  await dialog(page).getByText('Leave without saving').waitFor()
  // Escape answers the question with staying, so the panel is still there and its OK can save the
  // changes.
  await page.keyboard.press('Escape')
  await panel.getByRole('button', { name: 'OK' }).click()
  await panel.waitFor({ state: 'hidden' })

  await openProfile(page)
  await expect.poll(() => panel.getByLabel('First name').inputValue()).toBe('Annika <b>')
  // Nothing was changed this time, so the panel closes without asking.
  await panel.getByRole('button', { name: 'Close' }).click()
  await panel.waitFor({ state: 'hidden' })
})

test('the address changes with a mailed code, also after a reload; the password with the current one', async () => {
  // The wrong password below makes the server refuse a request, so this error has to be announced
  // before.
  app.expectError(REFUSED)
  const page = await app.enter('ben')
  await openProfile(page)
  const panel = profile(page)
  const change = panel.getByRole('button', { name: 'Change the e-mail address' })
  await change.click()
  await page.getByLabel('New e-mail address').fill('ben@example.org')
  // getByLabel also matches parts of a label, whatever the case, so "New password" would be found
  // too; first() picks one field.
  await dialog(page).getByLabel('Password').first().fill(DEMO_PASSWORD)
  await page.getByText('This is your current e-mail address.').waitFor()
  await page.getByLabel('New e-mail address').fill('ben@new.example')
  await dialog(page).getByLabel('Password').first().fill('wrong password')
  await page.keyboard.press('Enter')
  await page.getByText('This password is not correct.').waitFor()
  await dialog(page).getByLabel('Password').first().fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await dialog(page).getByText('ben@new.example').waitFor()

  await page.reload()
  await app.signIn(page, 'ben')
  await openProfile(page)
  // The old address stays in force until the code is entered.
  await expect.poll(() => panel.getByRole('textbox', { name: 'E-mail' }).inputValue()).toBe('ben@example.org')
  // The change begun before the reload is still waiting, so the same button now leads straight to
  // the code instead of asking for an address.
  await change.click()
  await dialog(page).getByText('ben@new.example').waitFor()
  await enter(page, await readCode('ben@new.example'))
  await dialog(page).waitFor({ state: 'hidden' })
  await expect.poll(() => panel.getByRole('textbox', { name: 'E-mail' }).inputValue()).toBe('ben@new.example')

  await panel.getByRole('button', { name: 'Change the password' }).click()
  await dialog(page).getByLabel('Password').first().fill(DEMO_PASSWORD)
  await dialog(page).getByLabel('New password').fill(NEW_PASSWORD)
  await page.keyboard.press('Enter')
  await dialog(page).waitFor({ state: 'hidden' })

  // The first click turns it on without further questions; the second one only takes effect after
  // a mailed code, which already goes to the new address.
  await panel.getByText('Two-factor').click()
  await expect.poll(() => panel.getByRole('switch', { name: 'Two-factor' }).isChecked()).toBe(true)
  await panel.getByText('Two-factor').click()
  await dialog(page).getByText('We have sent you a code').waitFor()
  await enter(page, await readCode('ben@new.example'))
  await expect.poll(() => panel.getByRole('switch', { name: 'Two-factor' }).isChecked()).toBe(false)

  await page.reload()
  // The login uses the new password, which shows that the change reached the server.
  await app.sendLogin(page, 'ben', NEW_PASSWORD)
  await app.solveCaptcha(page)
  await app.closePrompt(page)
})

test('an account is deleted after what that means was said, and only with its password', async () => {
  app.expectError(REFUSED)
  const page = await app.enter('clara')
  await openProfile(page)
  await profile(page).getByRole('button', { name: 'Delete account' }).click()
  await dialog(page).getByText('This cannot be undone.').waitFor()
  // Leaving the warning must not delete anything: the same button is used again right after it.
  await page.keyboard.press('Escape')
  await dialog(page).waitFor({ state: 'hidden' })
  await profile(page).getByRole('button', { name: 'Delete account' }).click()
  await dialog(page).getByRole('button', { name: 'Delete' }).click()
  await dialog(page).getByRole('heading', { name: 'Enter your password' }).waitFor()
  await enter(page, 'wrong password')
  await page.getByText('This password is not correct.').waitFor()
  await dialog(page).getByLabel('Password').first().fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Log in' }).waitFor()
  // The dialog must not stay open over the login page once the account is gone.
  await expect.poll(() => dialog(page).count()).toBe(0)
  // The same login that worked at the start must now be refused.
  await app.sendLogin(page, 'clara')
  await app.solveCaptcha(page)
  await page.getByText('is not correct').first().waitFor()
})
