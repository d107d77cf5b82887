/*
 * Checks that long lists and chats hold still for someone who has scrolled away from the newest
 * entry, and that a chat fills a screen too tall to scroll. The first two tests fill the database
 * with 1000 people and 400 messages, and `getShift` compares where one row stands before and after
 * a change elsewhere. The last one starts with only 40 short notes.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sampleMessages } from '../scripts/sample-messages.ts'
import { samplePeople } from '../scripts/sample-people.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { still } from './waiting.ts'

const app = setUpApp()
const PEOPLE = 1000
const PARTNER = '3000000000000500'

async function openWithPeople(): Promise<Page> {
  const page = await app.enter('anna')
  const messages = sampleMessages(400, { me: app.idOf('anna'), partner: PARTNER })
  await inside.fillDatabase(page, [...samplePeople(PEOPLE, 'none'), ...messages])
  return page
}

/** Scrolls down, lets something happen above, and answers by how many pixels the rows in sight have moved. */
async function getShift(page: Page, scroller: string, rows: string, happen: () => Promise<unknown>) {
  const area = page.locator(scroller)
  await area.locator(rows).first().waitFor()
  // Six steps of 300 pixels, up to 1800 in all, with pauses in which the list can render what
  // comes into view.
  for (let step = 0; step < 6; step++) {
    await area.evaluate(element => element.scrollBy(0, 300))
    await page.waitForTimeout(50)
  }
  // Picks the first row that starts more than 100 pixels below the upper edge, so that it is in
  // view and not cut off at the top.
  const row = await area.evaluateHandle(
    (element, rows) =>
      [...element.querySelectorAll(rows)].find(
        found => found.getBoundingClientRect().top > element.getBoundingClientRect().top + 100,
      )!,
    rows,
  )
  // A row that has left the page gives false, which counts as 0. With an earlier top of 240 the
  // shift would be -240, so losing the row fails the test too.
  const readTop = () => row.evaluate(element => element.isConnected && element.getBoundingClientRect().top)
  const before = await still(page, readTop)
  await happen()
  // Without this pause the position could be taken as settled before the change has reached the
  // screen.
  await page.waitForTimeout(200)
  return Number(await still(page, readTop)) - Number(before)
}

test('a list of chats stays in place while somebody further down writes and goes to its top', async () => {
  const page = await openWithPeople()
  const shift = await getShift(page, ':has(> [role=list])', '[role=listitem]', () => inside.raiseChat(page, 900))
  expect(shift).toBe(0)
  // Far fewer than the 1000 people: only a part of the list may be in the page at a time.
  await expect.poll(() => page.getByRole('listitem').count()).toBeLessThan(40)
})

test('who reads older messages is not moved by a new one', async () => {
  const page = await openWithPeople()
  await inside.openChat(page, PARTNER)
  await page.locator('#scrollableChat article', { hasText: 'Report of patient' }).first().waitFor()
  const shift = await getShift(page, '#scrollableChat', 'article', () => inside.receiveMessages(page, PARTNER, 1))
  expect(shift).toBe(0)
})

test('on a tall screen a chat shows older messages though there is nothing to scroll', async () => {
  // At this height the notes don't fill the chat, so no scrolling can prompt it to load more.
  const page = await app.enter('anna', { viewport: { width: 1440, height: 5000 } })
  const notes = Array.from({ length: 40 }, (_, i) => ({ id: `note-${i}`, eHtml: `<p>Note ${i}.</p>` }))
  await inside.storeMessages(page, app.idOf('ben'), notes)
  await inside.openChat(page, app.idOf('ben'))
  await expect.poll(() => page.getByText('Note 39.').last().isVisible()).toBe(true)
})
