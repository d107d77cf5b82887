/*
 * Registers private persons and a company in a real browser and follows them through captcha, form
 * and mailed code into the app, including the refusals and interruptions on the way. The helpers
 * at the top do the repeated work: begin leads to the empty form, fill and agree complete it,
 * create finds the button that sends it, and readCode waits for the mail. The tests share one app,
 * and the registrations they complete use different addresses. Several tests end by comparing the
 * profile read from inside the app with what was typed.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { findBarriers } from './barriers.ts'
import { setUpApp } from './harness.ts'
import { openTab } from './used-pages.ts'
import { still, waitForCode } from './waiting.ts'

const app = setUpApp()

const PASSWORD = 'Quiet-Harbour-77'
/** The browser itself reports each refusal of the server, and each call that found none. */
const REFUSED = /status of 4\d\d/
/**
 * What the browser reports when the connection breaks, as opposed to a refusal by a server that is
 * running.
 */
const CUT = /ERR_EMPTY_RESPONSE|ERR_CONNECTION|Failed to load resource|WebSocket/

const readCode = (to: string) => waitForCode(app, to)
/**
 * Never equals the code it is given, so a refusal is certain: '731904' gives '000000', '000000'
 * gives '000001'.
 */
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')
/**
 * Reads the alerts as they are at this moment, in page order and without waiting, so callers poll
 * or let the page settle first.
 */
const errors = (page: Page) => page.getByRole('alert').allTextContents()
const create = (page: Page) => page.getByRole('button', { name: 'Create account' })
/**
 * Clicks near the upper left corner of the text instead of its middle, which is Playwright's
 * default. The company form has a second consent, hence the parameter.
 */
const agree = (page: Page, text = 'I agree to the') => page.getByText(text).click({ position: { x: 2, y: 8 } })
const fill = async (page: Page, values: Record<string, string>) => {
  // A label matches as a part of the text, so one name can find several elements, and the first is
  // taken. Filling replaces what the field held, so a later call can correct a single value.
  for (const [label, value] of Object.entries(values)) await page.getByLabel(label).first().fill(value)
}

/** Each type of account begins with its name; the others may speak of it. */
const choice = (page: Page, type: string) => page.getByRole('button', { name: new RegExp(`^${type}`) })

/** Says what the chosen type of account is for. */
const closeNotice = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()

/**
 * Goes from the sign-in form to an empty registration form and returns once it can be sent. It
 * counts on being asked for a captcha, so a test that comes here again while a solved one still
 * holds has to take the steps itself.
 */
async function begin(page: Page, type: 'Private user' | 'Company' | 'Business user') {
  await page.getByRole('tab', { name: 'Registration' }).click()
  await choice(page, type).click()
  await app.solveCaptcha(page)
  await closeNotice(page)
  await create(page).waitFor()
}

const person = (name: string) => ({
  'First name': 'Hanna',
  'Last name': 'Weber',
  Username: `${name}.weber`,
  Password: PASSWORD,
  'E-mail': `${name}@example.org`,
})

test('a private person registers, is told what is wrong where it is, and is in', async () => {
  app.expectError(REFUSED)
  const page = await app.openForm()
  await begin(page, 'Private user')
  await create(page).click()
  await expect.poll(() => errors(page)).toContain('Please enter the first name.')
  // Sending the empty form must put the focus into the first field that is wrong.
  await expect.poll(() => page.getByLabel('First name').evaluate(field => field === document.activeElement)).toBe(true)

  // The later keys replace those from person. The last name becomes three spaces, which must count
  // as empty, and the address belongs to an existing account. The list expected below is exact, so
  // no further complaint may stand beside these two.
  await fill(page, { ...person('hanna'), Username: 'anna.lindner', 'E-mail': 'anna@example.org', 'Last name': '   ' })
  await agree(page)
  await expect
    .poll(() => errors(page))
    .toEqual(['Please enter the last name.', 'Another account uses this e-mail address. Please enter another one.'])

  await page.getByRole('button', { name: 'Optional details' }).click()
  // 30 February doesn't exist, and the refusal is expected further down. The markup in the
  // description must reach the profile as the very same characters.
  await fill(page, { ...person('hanna'), 'Date of birth': '30/02/1990', Postcode: 'SW1A 1AA', Description: '<b>x</b>' })
  // Closes the fold again, so that the wrong date is out of sight when the form is sent.
  await page.getByRole('button', { name: 'Optional details' }).click()
  await page.getByRole('button', { name: 'Start again' }).click()
  await page.getByRole('dialog', { name: 'Delete everything that you have written?' }).waitFor()
  await page.keyboard.press('Escape')
  const loss = page.getByRole('dialog', { name: 'Delete everything that you have written?' })
  // Without this wait the next check could be satisfied by the old dialog while it is still
  // closing, and would prove nothing about the tab.
  await loss.waitFor({ state: 'hidden' })
  await page.getByRole('tab', { name: 'Log in' }).click()
  await loss.waitFor()
  await page.keyboard.press('Escape')
  await loss.waitFor({ state: 'hidden' })
  await create(page).click()
  await page.getByText('This is not a valid date.').waitFor() // the fold has opened by itself
  await expect.poll(() => page.getByLabel('Date of birth').inputValue()).toBe('30/02/1990')
  await fill(page, { 'Date of birth': '28/02/1990', Password: 'short' })
  await create(page).click()
  const password = page.getByLabel('Password').first()
  await expect.poll(() => password.evaluate(field => field === document.activeElement)).toBe(true)
  await fill(page, { Password: PASSWORD })
  // The second click must not register twice: exactly one mail is expected below.
  await create(page).dblclick()

  await page.getByRole('heading', { name: 'Enter the confirmation code' }).waitFor()
  expect(await still(page, () => app.readMails('hanna@example.org'))).toHaveLength(1)
  await page.getByRole('button', { name: 'Wrong e-mail address?' }).click()
  await expect.poll(() => page.getByLabel('E-mail').inputValue()).toBe('hanna@example.org')
  // Going back keeps the address but not the password, which therefore has to be filled in again
  // along with the correction.
  await expect.poll(() => page.getByLabel('Password').first().inputValue()).toBe('')
  await fill(page, { 'E-mail': 'hanna.w@example.org', Password: PASSWORD })
  await create(page).click()
  await page.getByText('hanna.w@example.org').waitFor()

  // The code comes from the corrected address, not from the mail sent to the first one.
  const code = await readCode('hanna.w@example.org')
  await page.keyboard.type(wrong(code))
  await page.keyboard.press('Enter')
  const refusal = page.getByRole('dialog', { name: 'not correct' })
  await refusal.waitFor()
  await page.keyboard.press('Enter')
  await refusal.waitFor({ state: 'hidden' })
  await page.keyboard.type(code)
  await page.keyboard.press('Enter')

  await page.getByRole('dialog', { name: 'Watch the introduction?' }).waitFor()
  await page.getByText('Who are you looking for?').waitFor()
  // The date typed as 28/02/1990 arrives as 1990-02-28. Fields of the profile that aren't named
  // here are ignored.
  await expect
    .poll(() => inside.readProfile(page))
    .toMatchObject({
      first_name: 'Hanna',
      name: 'Weber',
      date_of_birth: '1990-02-28',
      postal_code: 'SW1A 1AA',
      characteristics: '<b>x</b>',
    })
})

test('a code that comes late leads back to the sign-in; one after a reload is asked for there', async () => {
  app.expectError(REFUSED)
  const page = await app.openForm()
  await begin(page, 'Private user')
  // One filled field is enough for the question before leaving. Enter agrees to the loss here,
  // where Escape keeps the form.
  await fill(page, { 'First name': 'Nobody' })
  await page.getByRole('tab', { name: 'Log in' }).click()
  await page.getByRole('dialog', { name: 'Delete everything that you have written?' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Log in' }).waitFor()
  await page.getByRole('tab', { name: 'Registration' }).click()
  // The steps of begin without its captcha: the one solved above still holds, and waiting for
  // another would fail.
  await choice(page, 'Private user').click()
  await closeNotice(page)
  await fill(page, person('late'))
  await agree(page)
  await create(page).click()
  await page.getByRole('heading', { name: 'Enter the confirmation code' }).waitFor()
  const expired = { errors: { message: 'flash.errors.registration_expired' } }
  // Prepared before the code is sent, so that the confirmation is answered with 410. The code
  // typed next therefore needn't be the right one.
  await app.control('POST answer', { path: '/api/registered_accounts/confirm', status: 410, body: expired })
  await page.keyboard.type('000000')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'This registration has expired.' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Log in' }).waitFor()

  await page.reload()
  // The 410 was merely a prepared answer: the registration itself still waits for its code, so
  // signing in leads to the confirmation. After the reload a captcha is due again.
  await app.sendLogin(page, 'late.weber', PASSWORD)
  await app.solveCaptcha(page)
  await page.getByRole('heading', { name: 'Enter the confirmation code' }).waitFor()
  await page.keyboard.type(await readCode('late@example.org'))
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Log in' }).waitFor()
  await page.getByLabel('Username').fill('late.weber')
  // Filling in the name alone must not bring up a complaint.
  expect(await still(page, () => errors(page))).toEqual([])
  await app.sendLogin(page, 'late.weber', PASSWORD)
  await page.getByRole('dialog', { name: 'Watch the introduction?' }).waitFor()
  await expect.poll(() => inside.readProfile(page)).toMatchObject({ email: 'late@example.org' })
})

test('the server goes away between two steps, and forgets the solved picture: nothing is lost', async () => {
  app.expectError(REFUSED)
  app.expectError(CUT)
  const page = await app.openForm()
  await begin(page, 'Private user')
  await fill(page, person('patient'))
  await agree(page)
  await app.restartServer(async () => {
    await create(page).click()
    const offline = 'There is no connection to the server. Please check your internet connection.'
    // The same sentence is expected in two alerts, no more and no fewer.
    await expect.poll(() => errors(page)).toEqual([offline, offline])
  })
  // The restarted server no longer knows the solved captcha, so this click brings up a new picture
  // instead of registering.
  await create(page).click()
  await app.solveCaptcha(page)
  await expect.poll(() => page.getByLabel('First name').inputValue()).toBe('Hanna')
  // Solving the picture doesn't send the form by itself. The values are still there, so another
  // click is enough.
  await create(page).click()
  await page.getByText('patient@example.org').waitFor()
  await page.keyboard.type(await readCode('patient@example.org'))
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Watch the introduction?' }).waitFor()
})

test('a link to the registration fills it in, and knows who has an account by now', async () => {
  app.expectError(REFUSED)
  // The two links made here differ in the address alone: an unused one leads to the form, that of
  // an existing account to the sign-in.
  const link = (em: string) =>
    app.createLink({ t: 'au', a: 'register', fn: 'Nora', ln: 'Lind', em, i: app.idOf('anna') })
  const page = await app.open(await link('nora.lind@example.org'))
  await page.getByRole('button', { name: 'Private user' }).click()
  await app.solveCaptcha(page)
  await closeNotice(page)
  await expect.poll(() => page.getByLabel('First name').inputValue()).toBe('Nora')
  // The address comes from the link and can't be changed, so just the password and the agreement
  // are left to fill in.
  await expect.poll(() => page.getByLabel('E-mail').isDisabled()).toBe(true)
  await fill(page, { Password: PASSWORD })
  await agree(page)
  await create(page).click()
  await page.getByText('nora.lind@example.org').waitFor()
  await page.keyboard.type(await readCode('nora.lind@example.org'))
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Watch the introduction?' }).waitFor()
  // The id put into the link must end up in the new account.
  await expect.poll(() => inside.readProfile(page)).toMatchObject({ inviter_id: app.idOf('anna') })
  await expect.poll(() => page.url()).not.toContain('params')

  // The second link is followed in the same page, and its registration has to start with nobody
  // signed in.
  await inside.signOutAll(page)
  await inside.followLink(page, await link('ben@example.org'))
  await page.getByRole('button', { name: 'Private user' }).click()
  await app.solveCaptcha(page)
  await page.getByRole('dialog', { name: 'An account with this e-mail address already exists.' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Log in' }).waitFor()
})

test('nothing stands in the way on the road to an account', async () => {
  const page = await app.openForm({ viewport: { width: 1440, height: 900 } })
  /** At all there is, and then at the same in other colours. */
  const look = async (dark: boolean) => {
    await expect.poll(() => findBarriers(page, 'body')).toEqual([])
    await inside.setPublicDark(page, dark)
    await expect.poll(() => findBarriers(page, 'body', 'colours')).toEqual([])
  }
  await page.getByRole('tab', { name: 'Registration' }).click()
  await choice(page, 'Company').waitFor()
  // look leaves the colours as it has set them. The company form is thus opened in dark and
  // checked in full, and look(false) then repeats the check of the colours in light.
  await look(true)
  await begin(page, 'Company')
  await page.getByRole('button', { name: 'Optional details' }).click()
  // Sent empty on purpose, so that the error messages are part of what is examined.
  await create(page).click()
  await page.getByText('Please enter the name.').waitFor()
  await look(false)
})

test('a company registers with its documents and its administrators', async () => {
  const page = await app.openForm()
  await begin(page, 'Company')
  await fill(page, {
    'Company name': 'Nordhafen <i>Radiology</i>',
    Username: 'nordhafen',
    Password: PASSWORD,
    'Company e-mail': 'office@nordhafen.example',
  })
  await page.getByRole('button', { name: 'Optional details' }).click()
  // Without exact this name would also match 'Industry, second level', and the click would fail on
  // two matches.
  await page.getByRole('combobox', { name: 'Industry', exact: true }).click()
  await page.getByRole('option', { name: 'Health care' }).click()
  await page.getByRole('combobox', { name: 'Industry, second level' }).click()
  await page.getByRole('option', { name: 'Outpatient care' }).click()
  const documents = page.locator('input[type=file]').last()
  // The refused file must neither stay in the list nor stand in the way of the next one.
  await documents.setInputFiles([{ name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') }])
  await page.getByText('Only these file types are possible: pdf, jpeg, png, webp').waitFor()
  await documents.setInputFiles([{ name: 'licence.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') }])
  await page.getByText('licence.pdf').waitFor()

  await create(page).click()
  // The first attempt is made without any consent and must be held back. A company then has to
  // give two.
  await expect.poll(() => errors(page)).toContain('Please confirm this to continue.')
  await agree(page, 'For this company I accept')
  await agree(page)
  await create(page).click()
  // Sending the form leads to a question about administrators first. Once they are chosen, the
  // form has to be sent again.
  await page.getByRole('button', { name: 'Choose now' }).click()
  await page.getByRole('button', { name: 'Choose administrators' }).click()
  const picker = page.getByRole('dialog', { name: 'Choose administrators' })
  await picker.getByRole('textbox', { name: 'Search' }).fill('Lindner')
  await picker.getByText('Lindner').first().click()
  await picker.getByRole('button', { name: 'OK' }).click()
  await create(page).click()
  await page.getByText('office@nordhafen.example').waitFor()
  await page.keyboard.type(await readCode('office@nordhafen.example'))
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Watch the introduction?' }).waitFor()
  // Arrays have to agree in length too, so there is exactly one administrator and one attachment:
  // notes.txt has left no trace.
  await expect
    .poll(() => inside.readProfile(page))
    .toMatchObject({
      name: 'Nordhafen <i>Radiology</i>',
      economy_sector_2: { name: 'Outpatient care' },
      admins: [{ data: { id: app.idOf('anna') } }],
      attachments: [{ original_filename: 'licence.pdf' }],
    })
})

test('a link to the registration that is opened from a message or a second tab leads on in the app that is running', async () => {
  const page = await app.enter('anna')
  // Hides the outer create within this test. The links differ in the first name, which later tells
  // which of them has filled the form.
  const create = (fn: string) => app.createLink({ t: 'au', a: 'register', fn, ln: 'Neu', em: 'neu@example.org' })
  const expectForm = async (name: string) => {
    await choice(page, 'Private user').click()
    await app.solveCaptcha(page)
    await expect.poll(() => page.getByLabel('First name').inputValue()).toBe(name)
  }
  await inside.openLink(page, app.url + (await create('Mara')))
  await expectForm('Mara')

  await inside.signOutAll(page)
  const second = await openTab(page)
  // The app is already running in the first tab, so the second one says so, and the form with this
  // link's name has to appear in the first.
  await second.goto(await create('Nora'))
  await second.getByText('already').first().waitFor()
  await page.bringToFront()
  await expectForm('Nora')
})
