import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { sampleMessages } from '../sample-messages.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'

const RUNS = 15
const SCROLL_MS = 5000
/** More of a chat in the document would slow everything down. */
const MAX_ROWS = 40

/** The ids of two partners who are not among those with a few messages each. */
const [MANY, FEW] = ['3000000000000400', '3000000000000401']

/** Two chats in one database, at the top of the list: with 10,000 and with 100 messages. */
const withChats = (measure: (page: Page) => Promise<number[]>) => () =>
  withSignedInPage(async (page, me) => {
    const top = `UPDATE Chat SET updatedAt = updatedAt + 1e10 WHERE contactId IN ('${MANY}', '${FEW}')`
    await page.evaluate(
      async statements => {
        const { db, contactBooksManagerStore } = root!.sessionsStore.cActiveSession!
        await db.executeTransaction('sample', statements)
        await contactBooksManagerStore.initializeChats()
      },
      [
        ...samplePeople(402, 'none'),
        ...sampleMessages(20_000, { me, partner: MANY }),
        ...sampleMessages(200, { me, partner: FEW, first: 20_001 }),
        { statement: top },
      ],
    )
    return { value: median(await measure(page)), unit: 'ms' }
  })

/** Milliseconds from the click on a person in the list to the frame with their first messages. */
const openChat = (page: Page, id: string) =>
  page.evaluate(async id => {
    const { cResults } = root!.sessionsStore.cActiveSession!.dashboardSearch!.cActiveScope
    const row = document.querySelectorAll('[role=listitem]')[cResults.findIndex(contact => contact.id === id)]
    const before = document.querySelector('#scrollableChat article')
    const start = performance.now()
    ;(row.firstElementChild as HTMLElement).click()
    for (;;) {
      await measureFrame()
      const first = document.querySelector('#scrollableChat article')
      if (first && first !== before && first.textContent.includes('Report')) return performance.now() - start
      if (performance.now() - start > 20_000) throw new Error('No messages were shown')
    }
  }, id)

const DELETIONS = 7

/** Milliseconds that it takes to delete a chat with so many messages. */
async function deleteChats(page: Page, me: string, counts: number[]) {
  const times = counts.map((): number[] => [])
  for (let run = 0, first = 1; run < DELETIONS; run++) {
    for (const [i, count] of counts.entries()) {
      const messages = sampleMessages(2 * count, { me, partner: MANY, first })
      first += 2 * count
      const time = await page.evaluate(
        async ([id, statements]) => {
          const { db, communicationStore } = root!.sessionsStore.cActiveSession!
          await db.executeTransaction('sample', statements)
          const start = performance.now()
          communicationStore.setDeleteChatHistoryModal(id)
          await communicationStore.confirmDeleteChatHistory()
          const time = performance.now() - start
          const left = await db.Message.read.idsByChat(id)
          if (left.length) throw new Error(`${left.length} messages are left`)
          return time
        },
        [MANY, messages] as const,
      )
      times[i].push(time)
    }
  }
  return times.map(median)
}

const measureOpening = (id: string, other: string) =>
  withChats(async page => {
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) {
      times.push(await openChat(page, id))
      await openChat(page, other)
    }
    return times
  })

export default {
  'chat-open-10k': measureOpening(MANY, FEW),
  'chat-open-100': measureOpening(FEW, MANY),

  /** One frame while the chat is scrolled into the past. */
  'chat-scroll-10k': withChats(async page => {
    await openChat(page, MANY)
    const times = await page.evaluate(async duration => {
      const chat = document.getElementById('scrollableChat')!
      const times: number[] = []
      const end = performance.now() + duration
      while (performance.now() < end) {
        chat.scrollBy(0, 50)
        times.push(await measureFrame())
      }
      return times
    }, SCROLL_MS)
    const rows = await page.locator('#scrollableChat article').count()
    if (!rows || rows > MAX_ROWS) throw new Error(`${rows} messages in the document`)
    return times
  }),

  'delete-chat-10k': () =>
    withSignedInPage(async (page, me) => ({ value: (await deleteChats(page, me, [10_000]))[0], unit: 'ms' })),

  /** How much longer ten times as many messages take. */
  'delete-chat': () =>
    withSignedInPage(async (page, me) => {
      const [few, many] = await deleteChats(page, me, [1000, 10_000])
      return { value: many / few, unit: 'times' }
    }),
} satisfies Measurements
