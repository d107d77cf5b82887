import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { LastEventType, MessageType } from '../src/core/message-enums.ts'
import { ListType } from '../src/core/record-enums.ts'
import { AttachmentType, ThumbKind } from '../src/core/file-types.ts'
import type { SQLStatement } from '../src/storage/sql-connection.ts'
import { sampleMessages } from '../scripts/sample-messages.ts'
import { samplePeople } from '../scripts/sample-people.ts'
import { setUpApp } from './harness.ts'

const app = setUpApp()
const PARTNER = '3000000000000010'

async function openChat(messages: number): Promise<Page> {
  const page = await app.open('/', { viewport: { width: 1200, height: 1600 } })
  await app.signIn(page, 'anna')
  await page.evaluate(
    async ([id, statements]) => {
      const { db, contactsStore, selectionStore } = root!.sessionsStore.cActiveSession!
      await db.executeTransaction('sample', statements)
      await selectionStore.activateContactMode(await contactsStore.getShortContact(id))
    },
    [
      PARTNER,
      [...samplePeople(20, 'none'), ...sampleMessages(2 * messages, { me: app.idOf('anna'), partner: PARTNER })],
    ] as [string, SQLStatement[]],
  )
  await page.locator('#scrollableChat article', { hasText: 'Report of patient' }).first().waitFor()
  return page
}

/** Messages with a file each, one after the other. */
const arrive = (page: Page, count: number) =>
  page.evaluate(
    async ({ senderId, count, ownId, message, file, listType, lastEvent }) => {
      const { communicationStore } = root!.sessionsStore.cActiveSession!
      for (let i = 0; i < count; i++) {
        const id = crypto.randomUUID()
        const now = Date.now()
        const record = { ...message, id, senderId, createdAt: now, savedAt: now, draft: false, read: true }
        record.eHtml = `<p>The finding of today</p><span data-file="${id}"></span>`
        const files = [{ ...file, id, messageId: id, hash: id }]
        const chat = { contactId: senderId, updatedAt: now, lastEvent }
        await communicationStore.saveMessage(record, [chat], [{ messageId: id, contactId: ownId, listType }], files)
        if (i % 5 === 0) await new Promise(requestAnimationFrame) // others are drawn too
      }
    },
    {
      senderId: PARTNER,
      count,
      ownId: app.idOf('anna'),
      message: { type: MessageType.Editor, eHtml: '' },
      file: {
        type: 'text/plain',
        name: 'finding.txt',
        size: 1,
        dir: 'day',
        thumb: ThumbKind.None,
        attachmentType: AttachmentType.Text,
      },
      listType: ListType.To,
      lastEvent: { type: LastEventType.Text, data: { text: 'The finding' } } as const,
    },
  )

async function measure(page: Page) {
  const client = await page.context().newCDPSession(page)
  await client.send('Performance.enable')
  await client.send('HeapProfiler.collectGarbage')
  const { metrics } = await client.send('Performance.getMetrics')
  await client.detach()
  const read = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value
  return { nodes: read('Nodes'), listeners: read('JSEventListeners') }
}

test('a chat that stays open needs no more and more memory for what arrives', async () => {
  const page = await openChat(30)
  await arrive(page, 450)
  const before = await measure(page)
  await arrive(page, 450)
  const after = await measure(page)
  expect(after.nodes / before.nodes).toBeLessThan(1.2)
  expect(after.listeners / before.listeners).toBeLessThan(1.2)
})

/** Scrolls, and answers by how many pixels the messages that stay in sight have moved otherwise. */
const scroll = (page: Page, by: number) =>
  page.evaluate(async wanted => {
    const chat = document.getElementById('scrollableChat')!
    const { top, bottom } = chat.getBoundingClientRect()
    const by = Math.min(wanted, chat.scrollHeight - chat.clientHeight - chat.scrollTop)
    const places = Array.from(chat.querySelectorAll('article'), row => [row, row.getBoundingClientRect()] as const)
    const staying = places.filter(([, place]) => place.top - by > top && place.bottom - by < bottom)
    chat.scrollBy(0, by)
    await new Promise(resolve => setTimeout(resolve, 50))
    const moves = staying.map(([row, place]) =>
      row.isConnected ? Math.abs(row.getBoundingClientRect().top - place.top + by) : Infinity,
    )
    return Math.max(...moves)
  }, by)

test('who reads far down is not moved when newer messages are let go, nor on the way back', async () => {
  const page = await openChat(1500)
  const isCut = () => page.evaluate(() => root!.sessionsStore.cActiveSession!.chatStore.oResults!.isCut)
  const moves: number[] = []
  while (!(await isCut())) moves.push(await scroll(page, 900))
  await page.locator('#scrollableChat').evaluate(element => element.scrollTo(0, 8000))
  await page.waitForTimeout(100)
  while (await isCut()) moves.push(await scroll(page, -900))
  expect(moves.length).toBeGreaterThan(20)
  expect(Math.max(...moves)).toBeLessThan(2)
})
