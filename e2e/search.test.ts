/*
 * Tests the search for people on the Home panel: finding them, opening a chat, choosing several,
 * filtering, sorting contacts into books, and what happens when the server fails or an account is
 * gone. Each test enters as anna and works through locators, which are looked up anew at every use
 * and so follow the list as it changes. Failures are staged through `app.control` or a held
 * request, before the step that should run into them.
 */
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { still } from './waiting.ts'

const app = setUpApp()

test('two letters bring people with their picture and place; a click opens the chat, ticks gather several', async () => {
  const page = await app.enter('anna')
  const home = page.locator('[data-panel=Home]')
  await home.getByText('Who are you looking for?').waitFor()
  const search = home.getByPlaceholder('Search')
  const row = (name: string) => home.getByRole('listitem').filter({ hasText: name })

  await search.fill('ad')
  await row('Adler, Ben').getByText('Wien').waitFor()
  await expect.poll(() => row('Adler, Ben').locator('img').getAttribute('src')).toMatch(/^data:image\//)
  await row('Adler, Ben').click()
  // Reduces the addressees to whether there is a single one and to their names, so that both are
  // compared in the same poll.
  const readAddressees = async () => {
    const { isSingle, to } = await inside.readAddressees(page)
    return [isSingle, to]
  }
  await expect.poll(readAddressees).toEqual([true, 'Adler'])

  // From here on a click adds a person instead of replacing the one chosen. The choice also has to
  // survive a new search, as Clara is found by another one than Ben.
  await home.getByRole('button', { name: 'Choose several' }).click()
  await row('Adler, Ben').click()
  await search.fill('lyon')
  await row('Moreau, Clara').click()
  await expect.poll(readAddressees).toEqual([false, 'Adler Moreau'])

  // The chat shows the addressees; without it, Home does.
  expect(await still(page, () => home.getByText('Moreau, C.').count())).toBe(0)
  await page.getByRole('navigation').getByRole('button', { name: 'Dialog' }).click()
  await home.getByText('Moreau, C.').waitFor()

  await search.fill('nobody of this name')
  await home.getByText('Nobody found').waitFor()
})

test('a search that fails can be repeated; filters narrow it', async () => {
  const page = await app.enter('anna')
  const home = page.locator('[data-panel=Home]')
  const names = () => home.getByRole('listitem').allInnerTexts()

  app.expectError(/500/)
  // Only one answer fails, so the same search succeeds when it is tried again.
  await app.control('POST answer', { path: '/api/search', status: 500, times: 1 })
  await home.getByPlaceholder('Search').fill('lind')
  await home.getByRole('status').getByText('The server cannot answer').waitFor()
  const alternatives = page.getByRole('dialog').or(home.getByText('Nobody found'))
  // Neither rows, nor a dialog, nor "Nobody found" may appear: a failed search must not look like
  // an empty one.
  expect(await still(page, async () => [await names(), await alternatives.count()])).toEqual([[], 0])
  await home.getByRole('button', { name: 'Try again' }).click()
  // More than one match is needed here, or the filter below would have nothing to narrow.
  await expect.poll(async () => (await names()).length).toBeGreaterThan(1)

  await home.getByRole('button', { name: 'Search filters' }).click()
  const dialog = page.getByRole('dialog', { name: 'Search filters' })
  await dialog.getByLabel('Town or city').fill('berlin')
  await dialog.getByRole('button', { name: 'OK' }).click()
  await expect.poll(names).toEqual([expect.stringContaining('Lindner, Anna')])
})

test('contacts are dragged into their books', async () => {
  const page = await app.enter('anna')
  const home = page.locator('[data-panel=Home]')
  const rows = home.getByRole('listitem')
  for (const name of ['Adler', 'Moreau']) {
    await home.getByPlaceholder('Search').fill(name)
    await rows.filter({ hasText: name }).dragTo(home.getByRole('button', { name: /^Medical/ }))
    // The number is 1 after the second contact too, so it does not count the whole book. Waiting
    // for it keeps the next search from starting before the drop has taken effect.
    await home.getByRole('button', { name: 'Medical, 1' }).waitFor()
  }
  await home.getByPlaceholder('Search').fill('') // leads back to the chats
  await home.getByText('Contacts', { exact: true }).click()
  await home.getByRole('button', { name: 'Medical', exact: true }).click()
  // Only entries with a comma, as in "Adler, Ben", are taken for people; other list items are left
  // out.
  await expect
    .poll(async () => (await rows.allInnerTexts()).filter(text => text.includes(',')))
    .toEqual([expect.stringContaining('Adler, Ben'), expect.stringContaining('Moreau, Clara')])
})

test('a press opens the chat at once, and nobody writes to an account that vanished while its row was shown', async () => {
  const page = await app.enter('anna')
  const home = page.locator('[data-panel=Home]')
  await home.getByPlaceholder('Search').fill('moreau')
  const row = home.getByRole('listitem').filter({ hasText: 'Moreau, Clara' })
  await row.waitFor()
  // The account goes only after its row is shown, so the click works on a result that is out of
  // date.
  await app.control('POST delete-account', { account: 'clara' })
  app.expectError(/410/)
  // However slowly the server answers: until then a message would go to whoever was chosen before.
  let answer = () => {}
  const answered = new Promise<void>(resolve => (answer = resolve))
  // Requests for the profile wait until the test calls `answer`, and then go on to the server.
  // This keeps the moment between click and answer open long enough to look at it.
  await page.route('**/registered_accounts/profile*', route => answered.then(() => route.continue()))
  await row.click()
  await page.locator('[data-panel=Dialog]').getByText('Moreau, C.').waitFor()
  const notice = page.getByRole('dialog', { name: 'These accounts no longer exist' })
  // The chat already shows Clara while the answer is held back, so the notice can come only from
  // the answer.
  expect(await still(page, () => notice.count())).toBe(0)
  answer()
  await notice.getByText('Moreau, Clara').waitFor()
  await notice.getByRole('button', { name: 'OK' }).click()
  await expect.poll(() => getField(page).isVisible()).toBe(false)
})
