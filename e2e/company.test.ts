/*
 * Lets administrators and a new member work on one clinic in separate windows and checks that what
 * one does reaches the other: joining, approving, renaming, deleting and taking away rights.
 * openCompany brings a user to the list of members, openMember opens an entry of it, and the
 * locators members and account keep a step within its panel, as buttons such as OK occur in
 * several places. The steps build on one another: a name saved in one is the text by which a later
 * one finds the entry.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { findBarriers } from './barriers.ts'
import { setUpApp } from './harness.ts'
import { waitForCode } from './waiting.ts'

const app = setUpApp()

const PASSWORD = 'Quiet-Harbour-77'

/** By this name the app offers what only the installed apps have otherwise. */
const getOptions = () => ({
  baseURL: app.url.replace('127.0.0.1', 'localhost'),
  viewport: { width: 1600, height: 900 },
})

async function openCompany(user: string): Promise<Page> {
  const page = await app.enter(user, getOptions())
  await page.getByRole('button', { name: 'Menu' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Company administration' }).click()
  await members(page).getByText('Lindenhof Clinic').first().click()
  await members(page).getByText('Winter').waitFor()
  return page
}
/**
 * Both locators are looked up anew at each use, so they still fit after a panel was closed and
 * opened again.
 */
const members = (page: Page) => page.locator('[data-panel=AdminPanel]')
const account = (page: Page) => page.locator('[data-panel=BusinessAdmin]')

/**
 * Serves people and departments alike, as the form of either has a Username field; its appearance
 * ends the wait.
 */
async function openMember(page: Page, name: string) {
  await members(page).getByText(name).first().click()
  await account(page).getByLabel('Username').waitFor()
}

test('somebody joins a clinic: the administrator sees it at once, corrects and approves it', async () => {
  // The list is open before the registration starts, so the new entry has to arrive in it by
  // itself.
  const clinic = await openCompany('dora')
  const page = await app.openForm(getOptions())
  await page.getByRole('tab', { name: 'Registration' }).click()
  await page.getByRole('button', { name: /^Business user/ }).click()
  await app.solveCaptcha(page)
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  const values = {
    'First name': 'Berta',
    'Last name': 'Berg',
    Username: 'berta.berg',
    'Business e-mail': 'b@x.example',
  }
  for (const [label, value] of Object.entries(values)) await page.getByLabel(label).fill(value)
  await page.getByLabel('Password').first().fill(PASSWORD)
  // Clicks near the left edge of the text; without a position the click would go to its middle.
  await page.getByText('I agree to the').click({ position: { x: 2, y: 8 } })
  // Sent without a company first, to get the complaint. What was filled in is not typed again for
  // the second attempt, so the form has to keep it.
  await page.getByRole('button', { name: 'Create account' }).click()
  await page.getByText('Please choose a company.').waitFor()

  await page.getByRole('button', { name: 'Choose the company' }).click()
  const picker = page.getByRole('dialog')
  await picker.getByRole('textbox', { name: 'Search' }).fill('Linden')
  await picker.getByText('Lindenhof').first().click()
  await picker.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Choose the department' }).click()
  await picker.getByText('Radiology').first().click()
  await picker.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Create account' }).click()
  await page.getByRole('heading', { name: 'Enter the confirmation code' }).waitFor()
  // No field is named: the keys go to whatever has the focus, so the page has to put it on the
  // code field itself.
  await page.keyboard.type(await waitForCode(app, 'b@x.example'))
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Your registration is complete' }).getByRole('button').click()

  await expect.poll(() => findBarriers(clinic, '[data-panel=AdminPanel]')).toEqual([])
  await openMember(clinic, 'Berg')
  await clinic.getByRole('dialog', { name: 'Check, then approve' }).getByRole('button', { name: 'OK' }).click()
  await account(clinic).getByRole('button', { name: 'Optional details' }).click()
  await expect.poll(() => findBarriers(clinic, '[data-panel=BusinessAdmin]')).toEqual([])
  await account(clinic).getByLabel('Last name').fill('Berger')
  await account(clinic).getByRole('button', { name: 'Approve' }).click()
  await clinic.getByText('The account is approved').waitFor()
  await clinic.keyboard.press('Enter')
  await account(clinic).waitFor({ state: 'hidden' })
  // Looks for the corrected name in full, since a search for Berg would match the entry before and
  // after the change.
  await members(clinic).getByText('Berger').waitFor()

  await app.sendLogin(page, 'berta.berg', PASSWORD)
  await app.solveCaptcha(page)
  await app.closePrompt(page)
  await expect.poll(() => inside.readProfile(page)).toMatchObject({ name: 'Berger', company_name: 'Lindenhof Clinic' })
})

test('two administrators change an account together, and each sees it; a former one sees nothing', async () => {
  app.expectError(/status of 410/) // the browser reports that an account is gone
  const [first, second] = [await openCompany('clinic'), await openCompany('dora')]
  for (const page of [first, second]) {
    await openMember(page, 'Brandt')
    await page.getByRole('dialog', { name: 'Check, then approve' }).getByRole('button', { name: 'OK' }).click()
  }
  await account(first).getByRole('button', { name: 'Approve' }).click()
  await first.getByText('The account is approved').waitFor()
  await first.keyboard.press('Enter')
  // Nothing is done in the second window: the button has to vanish there because the first one
  // approved the account.
  await account(second).getByRole('button', { name: 'Decline' }).waitFor({ state: 'hidden' })

  for (const page of [first, second]) await openMember(page, 'Radiology')
  await account(first).getByLabel('Department name').fill('Imaging')
  await account(first).getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => account(second).getByLabel('Department name').inputValue()).toBe('Imaging')

  // Typed but not saved, so that the next save in the first window changes the account underneath
  // this edit.
  await account(second).getByLabel('Department name').fill('Radiology')
  await openMember(first, 'Imaging')
  await account(first).getByLabel('Department name').fill('X-ray')
  await account(first).getByRole('button', { name: 'Optional details' }).click()
  await account(first).getByLabel('Postcode').fill('20099')
  await account(first).getByRole('button', { name: 'OK' }).click()
  await account(second).getByText('Somebody else has changed this account').waitFor()
  // Saves in spite of the warning. The result is joined field by field: the name X-ray gives way
  // to Radiology, which this window had changed, and the postcode 20099 stays, which it had left
  // alone.
  await account(second).getByRole('button', { name: 'OK' }).click()
  await openMember(first, 'Radiology')
  await account(first).getByRole('button', { name: 'Optional details' }).click()
  await expect.poll(() => account(first).getByLabel('Postcode').inputValue()).toBe('20099')
  await account(first).getByRole('button', { name: 'Close' }).click()

  for (const page of [first, second]) {
    // The department's panel has to be gone first; otherwise openMember could find its Username
    // field and go on too early.
    await account(page).waitFor({ state: 'hidden' })
    await openMember(page, 'Brandt')
  }
  // An unsaved edit does not shield the form: the deletion in the first window is announced here
  // too, and the panel closes.
  await account(second).getByLabel('Last name').fill('Brand')
  await account(first).getByRole('button', { name: 'Delete account' }).click()
  await first.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  for (const page of [second, first]) {
    await page.getByRole('dialog', { name: 'The account is deleted' }).getByRole('button').click()
    await account(page).waitFor({ state: 'hidden' })
  }

  await first.getByRole('button', { name: 'Menu' }).click()
  await first.getByRole('dialog').getByRole('button', { name: 'My profile' }).click()
  const profile = first.locator('[data-panel=MyProfile]')
  // Opens the menu of the last administrator in the group. After Remove, the OK of the profile
  // follows, and then the second window loses its list.
  await profile.getByRole('group', { name: 'Administrators' }).getByRole('button').last().click()
  await first.getByRole('menuitem', { name: 'Remove' }).click()
  await profile.getByRole('button', { name: 'OK' }).click()
  await members(second).waitFor({ state: 'hidden' })
})

test('a department is deleted once it is said what becomes of its people', async () => {
  const page = await openCompany('clinic')
  await openMember(page, 'Radiology')
  await account(page).getByLabel('Department name').fill('Imaging')
  // Clicked directly, because openMember would go on to wait for a form, while here the question
  // about unsaved changes is expected.
  await members(page).getByText('Winter').first().click()
  await page.getByRole('dialog', { name: 'Leave without saving' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => account(page).getByLabel('Department name').inputValue()).toBe('Imaging')
  await account(page).getByRole('button', { name: 'Delete account' }).click()
  await page.getByLabel('Reason').fill('Closed')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  // The first Delete brings up a further question about the people in the department, so it takes
  // a second one to finish.
  await page.getByText('What happens to them?').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('dialog', { name: 'The account is deleted' }).getByRole('button').click()
  await account(page).waitFor({ state: 'hidden' })
  await expect.poll(() => members(page).getByText('Radiology').count()).toBe(0)
  // Winter outlives the department and stands in the list exactly once.
  await expect.poll(() => members(page).getByText('Winter').count()).toBe(1)
})
