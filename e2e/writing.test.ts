import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()

test('what was begun for one person goes to another only after a question, and then the caret is back', async () => {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await inside.waitUntilTidied(page)
  const [ben, clara] = [app.idOf('ben'), app.idOf('clara')]
  const send = page.getByRole('button', { name: 'Send', exact: true })
  const question = page.getByRole('dialog', { name: 'Send this to Moreau, Clara?' })
  await inside.openChat(page, ben)
  await page.getByRole('textbox', { name: 'Write a message' }).click()
  await page.keyboard.type('Your results')
  await inside.openChat(page, clara)
  await send.click()
  await question.getByText('You began this text for Adler, Ben.').waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  expect(await inside.readMessages(page, clara)).toEqual([])
  await send.click()
  await question.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('article').getByText('Your results').waitFor()

  await page.keyboard.type('And a letter')
  await send.click()
  await page.getByRole('article').getByText('And a letter').waitFor()
  await page.keyboard.type('More')
  await page.getByRole('textbox', { name: 'Write a message' }).getByText('More').waitFor()
  expect(await inside.readMessages(page, ben)).toEqual([])
})
