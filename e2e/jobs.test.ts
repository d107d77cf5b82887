/*
 * Follows one message to two absent people, through the sender's jobs panel and then through the
 * stored deliveries. The steps build on each other: both jobs must be pending before ben enters,
 * and his must be gone before the rest is deleted. Only then can the deliveries show one success
 * and one failure.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'

const app = setUpApp()

test('a message for somebody who is away waits in the jobs panel, and arrives once they are there', async () => {
  const anna = await app.enter('anna')
  for (const name of ['Adler', 'Moreau']) {
    await anna.getByPlaceholder('Search').first().fill(name)
    await anna.getByRole('listitem').filter({ hasText: name }).locator('img').click()
    await anna.locator('[aria-haspopup]', { hasText: name }).waitFor()
  }
  await getField(anna).click()
  await anna.keyboard.type('The results are here.')
  await anna.getByRole('button', { name: 'Send' }).click()
  await anna.getByRole('button', { name: 'Menu' }).click()
  await anna.getByRole('button', { name: 'Jobs' }).click()

  const panel = anna.getByRole('region', { name: 'Jobs' })
  await panel.getByText('Adler, Ben').click()
  await panel.getByText(/\d\d:\d\d:\d\d/).click()
  await panel.getByText('The results are here.').waitFor()
  // The comparison minds the order: one push for ben, then one for clara, and no further one.
  const readPushes = async () => (await app.control<{ userId: string }[]>('GET pushes')).map(({ userId }) => userId)
  await expect.poll(readPushes).toEqual([app.idOf('ben'), app.idOf('clara')])

  const device = await app.enter('ben')
  // The panel stays open from before, so the row has to leave by itself once ben's device has the
  // message.
  await expect.poll(() => panel.getByText('Adler, Ben').count(), { timeout: 15_000 }).toBe(0)
  await panel.getByText('Moreau, Clara').waitFor()
  const readArrived = async () => (await inside.readMessages(device, app.idOf('anna'))).map(({ html }) => html)
  await expect.poll(readArrived).toEqual(['<p>The results are here.</p>'])

  await panel.getByRole('button', { name: 'Delete these pending jobs' }).click()
  await anna.getByRole('dialog', { name: 'Delete these pending jobs?' }).getByRole('button', { name: 'OK' }).click()
  await panel.getByText('No jobs').waitFor()
  // Deleting the job that was left ends its delivery as failed, while the one that arrived keeps
  // its success.
  await expect
    .poll(() => inside.readDeliveries(anna, app.idOf('ben')))
    .toEqual([
      [true, undefined],
      [false, 'Failed'],
    ])
})
