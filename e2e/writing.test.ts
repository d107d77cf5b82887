/*
 * Writes messages in the field of a chat and checks to whom they go, when they wait and which
 * device is told about it. What the sender sees is read from the page, and what really arrived
 * from the stored messages. The tests share one `app`, but each enters pages of its own.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { still } from './waiting.ts'

const app = setUpApp()

test('what was begun for one person goes to another only after a question, and then the caret is back', async () => {
  const page = await app.enter('anna')
  await inside.waitUntilTidied(page)
  const [ben, clara] = [app.idOf('ben'), app.idOf('clara')]
  const send = page.getByRole('button', { name: 'Send', exact: true })
  const question = page.getByRole('dialog', { name: 'Send this to Moreau, Clara?' })
  await inside.openChat(page, ben)
  await getField(page).click()
  await page.keyboard.type('Your results')
  // The text moves along into the other chat, but it is remembered for whom it was begun.
  await inside.openChat(page, clara)
  await send.click()
  await question.getByText('You began this message for Adler, Ben.').waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  // Cancelling sends nothing; the text stays, so the same button asks again.
  expect(await still(page, () => inside.readMessages(page, clara))).toEqual([])
  await send.click()
  await question.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('article').getByText('Your results').waitFor()

  // Typed without clicking into the field: this works only if the caret has returned after the
  // question.
  await page.keyboard.type('And a letter')
  await send.click()
  // This one was begun for clara, so it goes without a question.
  await page.getByRole('article').getByText('And a letter').waitFor()
  await page.keyboard.type('More')
  await getField(page).getByText('More').waitFor()
  // 'More' was never sent, and nothing has gone to ben either.
  expect(await still(page, () => inside.readMessages(page, ben))).toEqual([])
})

test('who writes to somebody whom they have blocked learns that it waits; unblocked, it goes', async () => {
  const [anna, other] = [await app.enter('anna'), await app.enter('ben')]
  await inside.waitUntilTidied(anna)
  const ben = app.idOf('ben')
  await inside.openChat(anna, ben)
  await inside.toggleBlock(anna, ben)
  await anna.getByText('You have blocked Adler, Ben.').waitFor()
  await getField(anna).click()
  await anna.keyboard.type('Your results')
  await anna.keyboard.press('Control+Enter')
  const message = anna.getByRole('article')
  await message.getByText('Waiting: you have blocked Adler, Ben').waitFor()
  await anna.getByRole('button', { name: 'Unblock' }).click()
  await message.getByText('Waiting: you have blocked Adler, Ben').waitFor({ state: 'hidden' })
  // Read on ben's own page, so it proves the arrival and not just that the note has vanished.
  await expect.poll(() => inside.readMessages(other, app.idOf('anna'))).toMatchObject([{ text: 'Your results' }])
})

test('a device says so when another one of the same person receives the messages from now on', async () => {
  const first = await app.enter('anna')
  await inside.waitUntilOnline(first)
  const note = first.getByText(/^New messages now arrive on/)
  // With a single device there is nothing to tell; otherwise the wait below would prove nothing.
  expect(await still(first, () => note.count())).toBe(0)
  const second = await app.enter('anna')
  await note.waitFor()
  expect(await still(second, () => second.getByText(/^New messages now arrive on/).count())).toBe(0)
  // Closing the other device must take the note off the first one.
  await second.context().close()
  await note.waitFor({ state: 'hidden' })
})
