import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { MessageType } from '../src/core/message-enums.ts'
import { sampleMessages } from '../scripts/sample-messages.ts'
import { samplePeople } from '../scripts/sample-people.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()
const PEOPLE = 1000
const PARTNER = '3000000000000500'

async function openWithPeople(): Promise<Page> {
  const page = await app.open()
  await app.signIn(page, 'anna')
  await page.evaluate(
    async statements => {
      const { db, contactBooksManagerStore } = root!.sessionsStore.cActiveSession!
      await db.executeTransaction('sample', statements)
      await contactBooksManagerStore.initializeChats()
    },
    [...samplePeople(PEOPLE, 'none'), ...sampleMessages(400, { me: app.idOf('anna'), partner: PARTNER })],
  )
  return page
}

/** Scrolls down, lets something happen above, and answers by how many pixels the rows in sight have moved. */
async function getShift(page: Page, scroller: string, rows: string, happen: () => Promise<unknown>) {
  const area = page.locator(scroller)
  for (let step = 0; step < 6; step++) {
    await area.evaluate(element => element.scrollBy(0, 300))
    await page.waitForTimeout(50)
  }
  const row = await area.evaluateHandle(
    (element, rows) =>
      [...element.querySelectorAll(rows)].find(
        found => found.getBoundingClientRect().top > element.getBoundingClientRect().top + 100,
      )!,
    rows,
  )
  const readTop = () => row.evaluate(element => element.isConnected && element.getBoundingClientRect().top)
  const before = await readTop()
  await happen()
  await page.waitForTimeout(200)
  return Number(await readTop()) - Number(before)
}

test('a list of chats stays in place while somebody further down writes and goes to its top', async () => {
  const page = await openWithPeople()
  const shift = await getShift(page, ':has(> [role=list])', '[role=listitem]', () =>
    page.evaluate(async () => {
      const { db, contactBooksManagerStore, dashboardSearch } = root!.sessionsStore.cActiveSession!
      const { id, statuses } = dashboardSearch!.cActiveScope.cResults[900]
      await db.Chat.createUpdate({ contactId: id, lastEvent: statuses!.lastEvent!, updatedAt: Date.now() + 1000 })
      await contactBooksManagerStore.handleUpdatedContacts({ update: [id] })
      if (dashboardSearch!.cActiveScope.cResults[0].id !== id) throw new Error('The chat is not at the top')
    }),
  )
  expect(shift).toBe(0)
  expect(await page.getByRole('listitem').count()).toBeLessThan(40)
})

test('who reads older messages is not moved by a new one', async () => {
  const page = await openWithPeople()
  await page.evaluate(async id => {
    const { contactsStore, selectionStore } = root!.sessionsStore.cActiveSession!
    await selectionStore.activateContactMode(await contactsStore.getShortContact(id))
  }, PARTNER)
  await page.locator('#scrollableChat article', { hasText: 'Report of patient' }).first().waitFor()
  const shift = await getShift(page, '#scrollableChat', 'article', () =>
    page.evaluate(
      ([senderId, type]) => {
        const { chatStore } = root!.sessionsStore.cActiveSession!
        const now = Date.now()
        const message = { id: 'new', type, senderId, createdAt: now, savedAt: now, draft: false, read: true }
        chatStore.handleNewMessage({ ...message, eHtml: '<p>New</p>' }, [senderId])
        if (chatStore.oResults!.messages[0].data.id !== 'new') throw new Error('The message is not in the chat')
      },
      [PARTNER, MessageType.Editor] as const,
    ),
  )
  expect(shift).toBe(0)
})
