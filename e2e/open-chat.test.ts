import type { CDPSession, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sampleMessages } from '../scripts/sample-messages.ts'
import { samplePeople } from '../scripts/sample-people.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { openTools } from './used-pages.ts'
import { still } from './waiting.ts'

const app = setUpApp()
const PARTNER = '3000000000000010'

async function openChat(messages: number): Promise<Page> {
  const page = await app.enter('anna', { viewport: { width: 1200, height: 1600 } })
  const rows = sampleMessages(2 * messages, { me: app.idOf('anna'), partner: PARTNER })
  await inside.fillDatabase(page, [...samplePeople(20, 'none'), ...rows])
  await inside.openChat(page, PARTNER)
  await page.locator('#scrollableChat article', { hasText: 'Report of patient' }).first().waitFor()
  return page
}

/** Scrolls, and answers by how many pixels the messages that stay in sight have moved otherwise. */
const scroll = (page: Page, by: number) =>
  page.evaluate(async wanted => {
    const chat = document.getElementById('scrollableChat')!
    const { top, bottom } = chat.getBoundingClientRect()
    const by = Math.min(wanted, chat.scrollHeight - chat.clientHeight - chat.scrollTop)
    const places = Array.from(chat.querySelectorAll('article'), row => [row, row.getBoundingClientRect()] as const)
    const staying = places.filter(([, place]) => place.top - by > top && place.bottom - by < bottom)
    chat.scrollBy(0, by)
    // Of a person's scrolling, pages hear as it happens; of this one only with the next frame, when others may have scrolled.
    chat.dispatchEvent(new Event('scroll'))
    await new Promise(resolve => setTimeout(resolve, 50))
    const moves = staying.map(([row, place]) =>
      row.isConnected ? Math.abs(row.getBoundingClientRect().top - place.top + by) : Infinity,
    )
    return Math.max(...moves)
  }, by)

test('who reads far down is not moved when newer messages are let go, nor on the way back', async () => {
  const page = await openChat(1500)
  const isCut = () => inside.isChatCut(page)
  const moves: number[] = []
  while (!(await isCut())) moves.push(await scroll(page, 900))
  await page.locator('#scrollableChat').evaluate(element => element.scrollTo(0, 8000))
  await page.waitForTimeout(100)
  while (await isCut()) moves.push(await scroll(page, -900))
  expect(moves.length).toBeGreaterThan(20)
  expect(Math.max(...moves)).toBeLessThan(2)
})

async function measure(devtools: CDPSession) {
  await devtools.send('HeapProfiler.collectGarbage')
  const { metrics } = await devtools.send('Performance.getMetrics')
  const read = (wanted: string) => metrics.find(({ name }) => name === wanted)!.value
  return { nodes: read('Nodes'), listeners: read('JSEventListeners') }
}

test('a chat that stays open needs no more and more memory for what arrives', async () => {
  const page = await openChat(30)
  await page.setViewportSize({ width: 1200, height: 500 }) // the less is drawn, the sooner it is done
  const devtools = await openTools(page)
  await devtools.send('Performance.enable')
  await inside.receiveMessages(page, PARTNER, 400) // from here on, some are let go
  const before = await still(page, () => measure(devtools))
  await inside.receiveMessages(page, PARTNER, 202) // twice as many as go at a time: as many stay as before
  const after = await still(page, () => measure(devtools))
  expect(after.nodes / before.nodes).toBeLessThan(1.08)
  expect(after.listeners / before.listeners).toBeLessThan(1.08)
})
