/*
 * Follows invitation links as guests, as people who are signed in and as somebody whose link is of
 * no use, and checks where each of them ends up. The links are made from one set of default
 * values, of which a test changes a few; the outcome is read from the addressee of the message,
 * the dialogs and the running calls. The last two tests go the other way and create invitations in
 * the app, to a conference and by e-mail.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { createPhone, expectTalk, press } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { borrow } from './page-state.ts'
import { openTab } from './used-pages.ts'
import { still } from './waiting.ts'

declare global {
  /** So often a camera or a microphone was. */
  var opened: number
}

const app = setUpApp()
const phone = createPhone(app)

/**
 * What is passed in comes last and wins, so a test names only the values that differ from these.
 */
const invite = (more: object = {}) => ({ t: 'co', v: '0', a: '0', c: '1', i: app.idOf('anna'), ...more })
const goOn = (page: Page) => page.getByRole('button', { name: 'Continue in the browser' })
/** Answers how often the page has opened a camera or a microphone since. */
async function watchDevices(page: Page) {
  // Puts a counting function in the place of the browser's own. The counter lives in the page, so
  // it starts at 0 here and would be lost if the page were loaded anew.
  await borrow(page, () => {
    globalThis.opened = 0
    const { mediaDevices } = navigator
    // The browser's function works only as a method of its object; called without it, it would
    // throw.
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = wishes => {
      // Counted before the device is asked for, so an attempt that is refused counts too.
      globalThis.opened++
      return open(wishes)
    }
  })
  return () => page.evaluate(() => globalThis.opened)
}
const readAddressee = async (page: Page) => (await inside.readAddressees(page)).to

test('a guest is led to the person who has sent the link; who is asked for a name says it first, or signs in on the way', async () => {
  const page = await app.open(await app.createLink(invite()))
  const expectAnna = async () => {
    await inside.waitUntilOnline(page)
    await expect.poll(() => readAddressee(page)).toBe('Lindner')
  }
  await goOn(page).click()
  await app.solveCaptcha(page)
  await expectAnna()
  // No dialog is there from the start either, so one look would prove little; the count has to
  // stay at 0.
  expect(await still(page, () => page.getByRole('dialog').count())).toBe(0)

  const step = page.getByRole('dialog', { name: 'Guest' })
  const followAgain = async () => {
    // Signing out first makes the link meet somebody unknown again; otherwise the account of the
    // round before would still be in use.
    await inside.signOutAll(page)
    await inside.followLink(page, await app.createLink(invite({ re: '1' })))
  }
  await followAgain()
  await step.getByRole('button', { name: 'Log in' }).click()
  await app.sendLogin(page, 'ben')
  await app.solveCaptcha(page)
  await expectAnna()

  // A full storage hinders nobody.
  await page.evaluate(() => {
    // The sizes halve from 8,388,608 characters down to 1, and what fits stays. With room for
    // about 5,000,000, the piece of 4,194,304 goes in, then those of 524,288 and 262,144, and so
    // on, until hardly a character more has room.
    for (let size = 2 ** 23; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`full ${size}`, 'x'.repeat(size))
      } catch {
        // half of it may still fit
      }
    }
  })
  await followAgain()
  await step.getByLabel('Guest name').fill('Nora')
  await step.getByText('I agree to the').click({ position: { x: 2, y: 8 } })
  await step.getByRole('button', { name: 'Enter' }).click()
  await app.solveCaptcha(page)
  await expectAnna()
})

test('who is signed in already gets there in the first tab, and the second says so', async () => {
  const page = await app.enter('ben')
  // The first tab has to be ready before the link is opened in the second, as it is the one that
  // must go to the chat.
  await inside.waitUntilOnline(page)
  const second = await openTab(page)
  await second.goto(await app.createLink(invite()))
  await second.getByText('already').first().waitFor()
  await page.bringToFront()
  await expect.poll(() => readAddressee(page)).toBe('Lindner')
})

test('a link covers nothing of what somebody who is signed in does, and they are asked before they ring', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  // Watching starts before any link is followed, so that a device opened too early is noticed.
  const opened = await watchDevices(ben)
  const question = ben.getByRole('dialog', { name: 'Call Anna Lindner?' })
  const follow = async (params: object) => inside.followLink(ben, await app.createLink(invite(params)))
  await follow({ v: '1', cc: '2' })
  await question.waitFor()
  await getField(ben).waitFor()
  await expect.poll(() => goOn(ben).count()).toBe(0)
  // While the question is open, nothing may ring at Anna's and no device may be opened. Both are
  // so at the beginning, hence the wait until the values have settled.
  expect(await still(ben, async () => [await inside.readCalls(anna), await opened()])).toEqual([[], 0])
  await question.getByRole('button').last().click()
  await press(anna, 'With video')
  await expectTalk(ben, anna)
  // This link to somebody else comes in the middle of the call. Its question is answered with the
  // first button, not with the last as above, and the talk with Anna has to go on.
  await follow({ a: '1', i: app.idOf('clara') })
  await ben
    .getByRole('dialog', { name: /^Call Clara/ })
    .getByRole('button')
    .first()
    .click()
  await expectTalk(ben, anna)
})

test('a guest calls whoever has sent the link, once, and is gone after the call; nobody is asked about that', async () => {
  const clara = await phone.signIn('clara')
  await inside.askForConsent(clara)
  const page = await app.open(await app.createLink(invite({ v: '1', c: '0', i: app.idOf('clara') })))
  await goOn(page).click()
  await app.solveCaptcha(page)
  await page.getByRole('dialog', { name: 'Prepare the call' }).getByRole('button', { name: 'OK' }).click()
  await press(clara, 'With video')
  // Her tile says it for five seconds only.
  await Promise.all([clara.getByText('You are now the owner of this call.').waitFor(), expectTalk(clara, page)])
  // Following the link must not lead to a second call beside the first.
  await expect.poll(() => inside.readCalls(clara)).toHaveLength(1)
  await press(clara, 'Hang up')
  // The login is shown again without anything being pressed on the guest's page.
  await page.getByLabel('Username').waitFor()
})

test('a link that cannot be followed says why, and is forgotten', async () => {
  const page = await app.open('about:blank')
  // Each change spoils one value of a link that would otherwise work. The same page serves for all
  // three, so a refusal must leave nothing behind that hinders the next.
  for (const [change, message] of [
    [{ i: '../../login' }, 'The person who invites you no longer has an account.'],
    [{ c: '0' }, 'This invitation allows neither messages nor calls.'],
    [{ v: 'yes' }, 'This value is not valid: v=yes'],
  ] as const) {
    await page.goto(await app.createLink(invite(change)))
    await goOn(page).click()
    const refusal = page.getByRole('dialog', { name: 'This link does not work.' })
    await refusal.getByText(message).waitFor()
    await page.keyboard.press('Enter')
    await refusal.waitFor({ state: 'hidden' })
    // With the parameters gone from the address, loading the page again does not follow the link a
    // second time.
    await expect.poll(() => page.url()).not.toContain('params')
    await page.getByLabel('Username').waitFor()
  }
})

test('a link that the server does not know opens the app as always', async () => {
  app.expectError(/status of 4\d\d/)
  const page = await app.open('/?params=unknown')
  await page.getByLabel('Username').waitFor()
  expect(await still(page, () => page.getByRole('dialog').count())).toBe(0)
})

test('a link to a conference is written into the message once the draft may go, and invites a guest', async () => {
  const page = await app.enter('anna')
  const field = getField(page)
  await field.click()
  await page.keyboard.type('A draft')
  // Starts an invitation while there is a draft and answers the question about it with the button
  // at that end: the first keeps the draft, the last replaces it. The word passed in is the name
  // of the locator's method.
  const ask = async (answer: 'first' | 'last') => {
    await page.getByRole('button', { name: 'Conference invitation' }).click()
    await page.getByRole('button', { name: 'Audio only' }).click()
    const question = page.getByRole('dialog').filter({ hasText: 'Replace your draft?' })
    await question.getByRole('button')[answer]().click()
    await question.waitFor({ state: 'detached' })
  }
  await page.getByRole('button', { name: 'Conference invitation' }).click()
  const kinds = page.getByRole('dialog', { name: 'Conference invitation' })
  await kinds.waitFor()
  // Leaving the choice with Escape must not get in the way of the attempts that follow.
  await page.keyboard.press('Escape')
  await kinds.waitFor({ state: 'detached' })
  await ask('first')
  await expect.poll(() => field.innerText()).toContain('A draft')
  await ask('last')
  const link = await field.getByRole('link').getAttribute('href')
  // The pattern is tied to the beginning of the text, where the draft stood before.
  await expect.poll(() => field.innerText()).toMatch(/^I invite you to a conference/)

  // Only the part from the question mark on is used, so the guest opens it on the server under
  // test, whatever host the link names.
  const guest = await app.open(new URL(link!).search)
  await goOn(guest).click()
  await guest.getByRole('dialog', { name: 'Guest' }).getByLabel('Guest name').waitFor()
})

test('somebody without an account is invited by e-mail, written to, and known by the name that was typed', async () => {
  const page = await app.enter('anna')
  // Without this permission the browser would refuse to let the test read what the app has copied.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // Within this test it hides the function of the same name above. It first submits the form as it
  // opens, which has to ask for the last name; that works only if nothing is left from an earlier
  // invitation. The form is returned so that the caller can look at it after sending.
  const invite = async (email: string) => {
    await page.keyboard.press('Control+r')
    const form = page.getByRole('dialog', { name: 'Invitation by e-mail' })
    await form.getByRole('button').last().click()
    await form.getByText('Please enter the last name.').waitFor()
    await form.getByLabel('First name').fill('Hanna')
    await form.getByLabel('Last name').fill('Weber')
    await form.getByRole('textbox', { name: /^E-mail/ }).fill(email)
    await form.getByLabel('Personal message').fill('Your <b>knee</b>:\nsend it here.')
    await form.getByRole('button').last().click()
    return form
  }
  const email = 'hanna.weber@example.org'
  await invite(email)
  await page.getByRole('dialog').filter({ hasText: 'The person is invited' }).getByRole('button').click()
  const readCopied = () => page.evaluate(() => navigator.clipboard.readText())
  await expect.poll(readCopied).toMatch(/^\d{16} Weber$/)
  const copied = await still(page, readCopied)
  // The tags of the personal message have to appear as they were typed, not as bold text.
  await page.getByRole('article').getByText('Your <b>knee</b>:').waitFor()
  await expect.poll(async () => (await inside.readAddressees(page)).to).toContain('Weber')
  const readLinks = async () => (await app.readMails(email)).map(({ link }) => link)
  // Exactly one mail with a link may have arrived at this address.
  await expect.poll(readLinks).toEqual([expect.stringContaining('?params=')])

  await invite(email)
  await page.getByRole('dialog').filter({ hasText: 'You already have a chat' }).getByRole('button').click()
  // The second invitation to the same address leads to the chat that exists, so the number in the
  // clipboard has to be the one from before.
  await expect.poll(readCopied).toBe(copied)
  const own = await inside.readProfile(page)
  // The address is that of the person who invites, so the invitation is refused, and the last name
  // in the form is empty afterwards.
  const form = await invite(String(own.email))
  await page.getByText('belongs to your own account').waitFor()
  await expect.poll(() => form.getByLabel('Last name').inputValue()).toBe('')
})
