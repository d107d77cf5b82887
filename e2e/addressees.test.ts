/*
 * Checks how people are chosen and moved between To, Cc and Bcc, how a long contact book is drawn,
 * and how names are kept apart or hidden. The gestures under test are made on the page, while
 * `inside` prepares people and reads lists and messages. Since the app answers with a delay, most
 * results are polled.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { openTools } from './used-pages.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

/** Who stands in each list, by last names. */
async function readLists(page: Page) {
  // Leaves out `isSingle`, so that `toEqual` compares the three lists alone.
  const { to, cc, bcc } = await inside.readAddressees(page)
  return { to, cc, bcc }
}

/**
 * Matches part of the text, so “Moreau” finds “Moreau, C.” too. An action on it fails if two tags
 * match.
 */
const tag = (page: Page, name: string) => page.locator('[aria-haspopup]', { hasText: name })
const centerOf = async (page: Page, name: string) => {
  const { x, y, width, height } = await readStillBox(tag(page, name))
  return { x: x + width / 2, y: y + height / 2 }
}

async function choose(page: Page, ...names: string[]) {
  const search = page.getByPlaceholder('Search').first()
  for (const name of names) {
    await search.fill(name)
    const row = page.getByRole('listitem').filter({ hasText: name })
    await row.locator('img').click()
    await tag(page, name).waitFor()
  }
}

test('addressees go from list to list by mouse, by finger and by keyboard', async () => {
  const page = await app.enter('anna', { viewport: { width: 1200, height: 800 }, hasTouch: true })
  await choose(page, 'Adler', 'Moreau')
  await expect.poll(() => readLists(page)).toEqual({ to: 'Adler Moreau', cc: '', bcc: '' })

  await tag(page, 'Moreau').press('Enter')
  // Needs `exact`: “Bcc” contains “cc”, and case is ignored otherwise.
  await page.getByRole('menuitemradio', { name: 'Cc', exact: true }).press('Enter')
  await expect.poll(() => readLists(page)).toEqual({ to: 'Adler', cc: 'Moreau', bcc: '' })
  // The focus has to go along to the other list, or somebody at the keyboard would lose their
  // place.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toContain('Moreau')

  const adler = await centerOf(page, 'Adler')
  const moreau = await centerOf(page, 'Moreau')
  await page.mouse.move(adler.x, adler.y)
  await page.mouse.down()
  // Eight steps give the app moves on the way, as a hand would.
  await page.mouse.move(moreau.x, moreau.y, { steps: 8 })
  await page.mouse.up()
  // Dropped on Moreau, Adler may come before or after, so the order is left open.
  await expect.poll(() => readLists(page)).toMatchObject({ to: '', cc: expect.stringMatching(/Adler/) })

  const area = await readStillBox(page.getByRole('button', { name: /^To/ }))
  // Measured anew, since the drag has changed the lists.
  const from = await centerOf(page, 'Moreau')
  const to = { x: area.x + 120, y: area.y + 18 }
  const devtools = await openTools(page)
  // `part` is the share of the way: between x = 100 and x = 300, 0.2 touches at 140. At the end no
  // finger is left, so there are no points.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        type === 'touchEnd' ? [] : [{ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }],
    })
  await touch('touchStart')
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) await touch('touchMove', part)
  await touch('touchEnd')
  await expect.poll(() => readLists(page)).toEqual({ to: 'Moreau', cc: 'Adler', bcc: '' })
})

test('of 5,000 contacts only those in view are drawn', async () => {
  const page = await app.enter('anna')
  await page.locator('[data-panel=Home]').getByText('Contacts', { exact: true }).click()
  const names = Array.from({ length: 5000 }, (_, i) => `Person ${String(i).padStart(4, '0')}`)
  await inside.fillContactBook(page, names)
  const rows = page.getByRole('listitem')
  await rows.filter({ hasText: 'Person 0000' }).waitFor()
  await expect.poll(() => rows.count()).toBeLessThan(30)
  // The browser cuts the distance down to the end of the list, where Person 4999 stands.
  await page.getByRole('list').evaluate(list => list.parentElement!.scrollTo(0, 1e6))
  await rows.filter({ hasText: 'Person 4999' }).waitFor()
  await expect.poll(() => rows.count()).toBeLessThan(30)
})

test('many people see each other only when their sender says so, and nothing leaves before', async () => {
  const page = await app.enter('anna')
  await inside.waitUntilTidied(page)
  const ben = app.idOf('ben')
  await inside.addressMany(page, ben)
  await getField(page).click()
  await page.keyboard.type('The practice is closed')
  const question = page.getByRole('dialog', { name: /^Many people/ })
  const send = page.getByRole('button', { name: 'Send', exact: true })
  await send.click()
  await question.waitFor()
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  // A plain poll for an empty list would pass at its first look, before a message that did leave
  // could show up.
  expect(await still(page, () => inside.readMessages(page, ben))).toEqual([])
  await send.click()
  await question.getByRole('radio', { name: 'Hide names and send' }).click()
  await expect.poll(() => app.readMails('patient0@example.org')).toHaveLength(1)
  const mails = await still(page, () => app.readMails('patient0@example.org'))
  // The copies go to patient0 up to patient9, so another one's address in this mail would give a
  // name away.
  expect(JSON.stringify(mails)).not.toContain('patient1@')
})

test('members of a family stand among the addressees with their full names', async () => {
  const page = await app.enter('anna')
  const [ben, clara] = [app.idOf('ben'), app.idOf('clara')]
  for (const id of [ben, clara]) await inside.openChat(page, id)
  await tag(page, 'Moreau, C.').waitFor()
  const rename = (id: string, firstName: string) => ({
    statement: 'UPDATE Contact SET name = ?, firstName = ? WHERE id = ?',
    values: ['Moreau', firstName, id],
  })
  // Now “Moreau, C.” would fit Claude as well as Clara, so the first name has to be written out.
  // Clara's chat is opened last, which leaves hers as the one tag to read.
  await inside.fillDatabase(page, [rename(ben, 'Claude')])
  await inside.openChat(page, ben)
  await inside.openChat(page, clara)
  await expect.poll(() => tag(page, 'Moreau').innerText()).toBe('Moreau, Clara')
})
