/*
 * Times a signed-in page with 5,000 people: the first chats at the start of a session, the switch
 * to the contacts, scrolling and searching. median5000 writes the people straight into the
 * database and reports the median of the times that a measurement gathers. The stores have not
 * read those rows yet, so the measurements other than the start call loadPeople before their clock
 * runs. Each ends with checkRows, which throws if the list is empty or holds too many rows for its
 * times to count.
 */
import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'

const PEOPLE = 5000
const RUNS = 11
/** More of a list in the document would slow everything down. */
const MAX_ROWS = 60
const SCROLL_MS = 5000
const PHRASE = 'clinic 4'

const median5000 = (measure: (page: Page) => Promise<number[]>) => () =>
  withSignedInPage(async page => {
    // The people go into the first of the sorted books because that is the one loadPeople
    // initializes.
    const bookId = await page.evaluate(
      () => root!.sessionsStore.cActiveSession!.contactBooksManagerStore.cSortedContactBooks[0].oData.id,
    )
    await page.evaluate(
      people => root!.sessionsStore.cActiveSession!.db.executeTransaction('sample', people),
      samplePeople(PEOPLE, bookId),
    )
    return { value: median(await measure(page)), unit: 'ms' }
  })

/** Reads everybody as the start of a session does. */
const loadPeople = (page: Page) =>
  page.evaluate(async () => {
    const { contactBooksManagerStore: books } = root!.sessionsStore.cActiveSession!
    await Promise.all([books.initializeChats(), books.cSortedContactBooks[0].initialize()])
  })

async function checkRows(page: Page) {
  const rows = await page.getByRole('listitem').count()
  if (!rows || rows > MAX_ROWS) throw new Error(`${rows} rows in the document`)
}

export default {
  /** From the start of a session to its first chats. */
  'contacts-5000-start': median5000(async page => {
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) {
      const time = await page.evaluate(async () => {
        const { contactBooksManagerStore: books, db } = root!.sessionsStore.cActiveSession!
        // Each run needs an empty list without losing the chats. An empty table with the same
        // columns stands in for Chat while initializeChats reads it, then the full table gets its
        // name back. The drop comes first because the rename needs the name to be free.
        await db.executeStatement('hide', { statement: 'ALTER TABLE Chat RENAME TO Hidden' })
        await db.executeStatement('none', { statement: 'CREATE TABLE Chat AS SELECT * FROM Hidden WHERE false' })
        await books.initializeChats()
        await db.executeStatement('drop', { statement: 'DROP TABLE Chat' })
        await db.executeStatement('show', { statement: 'ALTER TABLE Hidden RENAME TO Chat' })
        // The old rows get a frame to leave the document. If one were still there, the loop below
        // would end at once.
        await measureFrame()
        const start = performance.now()
        const loaded = books.initializeChats()
        while (!document.querySelector('[role=listitem]')) await measureFrame()
        const time = performance.now() - start
        // Awaited only after the time is taken, but before the next run renames the table that
        // this load reads.
        await loaded
        return time
      })
      times.push(time)
    }
    await checkRows(page)
    return times
  }),

  /** From the click on the contacts to the first names. */
  'contacts-5000-open': median5000(async page => {
    await loadPeople(page)
    const times: number[] = []
    for (let run = 0; run < RUNS; run++) {
      await page.getByRole('tab', { name: 'Folders' }).click()
      // The rows must be gone before the next click, or the wait for the first of them would
      // measure nothing.
      await page.getByRole('listitem').first().waitFor({ state: 'detached' })
      const time = await page.getByRole('tab', { name: 'Contacts' }).evaluate(async (tab: HTMLElement) => {
        const start = performance.now()
        tab.click()
        while (!document.querySelector('[role=listitem]')) await measureFrame()
        await measureFrame()
        return performance.now() - start
      })
      times.push(time)
    }
    await checkRows(page)
    return times
  }),

  /** One frame while the list is scrolled. */
  'contacts-5000-scroll': median5000(async page => {
    await loadPeople(page)
    const times = await page
      .getByRole('list')
      .first()
      .evaluate(async (list, duration) => {
        const times: number[] = []
        const end = performance.now() + duration
        while (performance.now() < end) {
          list.parentElement!.scrollBy(0, 100)
          times.push(await measureFrame())
        }
        return times
      }, SCROLL_MS)
    await checkRows(page)
    return times
  }),

  /** From when the search begins, after a pause in typing, to the frame with its results. */
  'contacts-5000-search': median5000(async page => {
    await loadPeople(page)
    const times: number[] = []
    // The phrase grows by one letter a run, from "c" to "clinic 4", so the median is over eight
    // phrases and not over RUNS.
    for (let length = 1; length <= PHRASE.length; length++) {
      const time = await page.evaluate(
        async phrase => {
          const { dashboardSearch } = root!.sessionsStore.cActiveSession!
          dashboardSearch.setPhrase(phrase)
          // Gives the page a frame for what the new phrase changes, so that it is not counted as
          // searching.
          await measureFrame()
          const start = performance.now()
          void dashboardSearch.searchAllScopes()
          await measureFrame()
          return performance.now() - start
        },
        PHRASE.slice(0, length),
      )
      times.push(time)
    }
    await checkRows(page)
    return times
  }),
} satisfies Measurements
