/*
 * Plays calls through from ringing to the note in the chat: taken, held, declined, missed,
 * refused, and for a second account in the same window. A step is made on one page and its effect
 * awaited on the other, in the visible texts, in readCalls for what is going on now, and in
 * readNotedCalls for what the chat keeps.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { expectTalk, press, SOON, createPhone } from './call-page.ts'
import { setUpApp } from './harness.ts'
import { still } from './waiting.ts'

const app = setUpApp()
const phone = createPhone(app)

test('a call rings on every device, runs on the one that takes it, and stands in both chats once', async () => {
  const [anna, ben, bensOther] = await Promise.all([phone.signIn('anna'), phone.signIn('ben'), phone.signIn('ben')])
  await phone.call(anna, 'ben')
  await anna.getByText('Ringing').waitFor()
  for (const page of [ben, bensOther]) await page.getByRole('dialog').getByText('Lindner, Anna').waitFor()
  await press(ben, 'With video')
  await bensOther.getByRole('dialog').waitFor({ state: 'hidden' })
  await expectTalk(anna, ben)
  for (const page of [anna, ben])
    await expect.poll(() => page.getByRole('group', { name: 'People in the call' }).locator('video').count()).toBe(2)

  await press(anna, 'Hang up')
  for (const page of [anna, ben]) await expect.poll(() => inside.readCalls(page)).toEqual([])
  // Compared with toEqual, this list of one entry also excludes a second note of the same call.
  const noted = [{ hasTalked: true, isDeclined: false, isRead: true }]
  await expect.poll(() => inside.readNotedCalls(anna, app.idOf('ben'))).toEqual(noted)
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toEqual(noted)
  // Polling for an empty list would pass at the first look, even if a note came a moment later;
  // hence the reading is taken through still.
  expect(await still(bensOther, () => inside.readNotedCalls(bensOther, app.idOf('anna')))).toEqual([])
})

test('a call is held for a second one, and taken up again', async () => {
  const [anna, ben, clara] = await Promise.all([phone.signIn('anna'), phone.signIn('ben'), phone.signIn('clara')])
  await phone.connect(anna, ben, 'ben')
  await phone.call(clara, 'anna', 'an audio')
  await press(anna, 'Without video')
  await ben.getByText('On hold', { exact: true }).waitFor()
  await expect
    .poll(() => inside.readCalls(anna), SOON)
    .toEqual([
      { state: 'waits', people: ['LocalHolding'] },
      { state: 'runs', people: ['Speaking'] },
    ])

  const board = anna.getByRole('region', { name: 'Caller board' })
  // Taking the waiting call up again puts the running one on hold: the two change places, and
  // Clara now waits.
  await board.getByRole('button', { name: 'With video' }).click()
  await clara.getByText('On hold', { exact: true }).waitFor()
  // Anna is left out because she still has Clara's waiting call, and expectTalk wants exactly one
  // running call in the list. Once that call is hung up, she can be checked too.
  await expectTalk(ben)
  await board.getByRole('button', { name: 'Hang up' }).click()
  await expect.poll(() => inside.readCalls(clara)).toEqual([])
  await expectTalk(anna, ben)
})

test('a declined call, one that nobody took, and one that is refused end for both', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await phone.call(anna, 'ben')
  await press(ben, 'Decline')
  await anna.getByText('Adler, Ben has not taken the call.').waitFor()
  await expect.poll(() => inside.readCalls(anna)).toEqual([])
  // Whether the note is read stays open here, as toMatchObject compares just the given fields.
  const declined = { hasTalked: false, isDeclined: true }
  await expect.poll(() => inside.readNotedCalls(anna, app.idOf('ben'))).toMatchObject([declined])
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toMatchObject([declined])

  await phone.call(anna, 'ben')
  await ben.getByRole('dialog').getByText('Lindner, Anna').waitFor()
  await press(anna, 'Hang up')
  await expect.poll(() => inside.readCalls(ben)).toEqual([])
  const missed = { hasTalked: false, isDeclined: false, isRead: false }
  // The newest call stands first, so each further one is expected in front of the earlier ones.
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toMatchObject([missed, declined])

  await inside.rejectCalls(ben)
  await phone.call(anna, 'ben')
  await anna.getByText('Not available').waitFor()
  await expect.poll(() => inside.readCalls(anna), SOON).toEqual([])
  // A refused call is noted for Ben like a missed one: not declined, and unread.
  await expect.poll(() => inside.readNotedCalls(ben, app.idOf('anna'))).toMatchObject([missed, missed, declined])
  await expect.poll(() => inside.readNotedCalls(anna, app.idOf('ben'))).toHaveLength(3)

  await phone.call(anna, 'clara') // signed in nowhere
  await anna.getByText('Moreau, Clara cannot be reached at the moment.').waitFor()
  await expect.poll(() => inside.readCalls(anna)).toEqual([])
})

test('a call for somebody who is signed in beside is taken in the window that is open', async () => {
  const [page, clara] = await Promise.all([app.enter('anna'), phone.signIn('clara')])
  await inside.openSignIn(page)
  await app.openSession(page, 'ben')
  await inside.waitUntilOnline(page, 2)
  // Anna's account is made the active one, so the call for Ben reaches an account that is signed
  // in but not in front.
  await inside.activate(page, app.idOf('anna'))
  await phone.call(clara, 'ben')
  await press(page, 'With video')
  // This page came through app.enter, without the device choice that phone.signIn makes, and the
  // dialog is confirmed here before the call can run.
  const preparation = page.getByRole('dialog', { name: 'Prepare the call' })
  await preparation.getByRole('button', { name: 'OK' }).click()
  await expectTalk(clara)
  await expect.poll(() => page.getByRole('region', { name: 'Active call' }).getByRole('timer').isVisible()).toBe(true)
})

// Last: the back end keeps this for the account.
test('whoever calls somebody who wants to be asked first reads so', async () => {
  const [anna, ben] = await Promise.all([phone.signIn('anna'), phone.signIn('ben')])
  await inside.askForConsent(ben)
  await phone.call(anna, 'ben')
  await anna.getByText('Adler, Ben has to agree before you can call.').waitFor()
  expect(await still(ben, () => inside.readCalls(ben))).toEqual([])
})
