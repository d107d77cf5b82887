import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Bare } from '../../e2e/image-speed-page.ts'
import { servePageModule } from '../../e2e/page-module.ts'
import type { Measurements } from '../bench.ts'
import { median } from '../median.ts'
import { samplePeople } from '../sample-people.ts'
import { findPeakMemory } from '../peak-memory.ts'
import { dropSlices, FIELD, withComposer, writeSlices } from './images.ts'

declare global {
  var bare: Bare
}

const SERIES = 300
const MANY = 2000
const RUNS = 15
const RENDERED = 'CORNERSTONE_IMAGE_RENDERED'
/** The series in a message. */
const SENT = '[id=series] > span > button:first-of-type'

/** As long as a hand needs at least from the tile's edge to the press. */
export const AIM_MS = 150

/** Milliseconds from the press on a series until its first image is drawn, which is closed then; and how large it was. */
async function openSeries(page: Page, place: 'draft' | 'chat') {
  const series = place === 'draft' ? page.frameLocator(FIELD).locator('[data-dicom]') : page.locator(SENT)
  await page.mouse.move(0, 0)
  await series.hover()
  await page.waitForTimeout(AIM_MS)
  const tile = await series.elementHandle()
  return page.evaluate(
    async ([tile, event]) => {
      const { ownerDocument: field } = tile as HTMLElement
      // A press has brought the focus there before it counts as a click.
      if (field === document) (tile as HTMLElement).focus()
      else field.body.focus()
      const start = performance.now()
      ;(tile as HTMLElement).click()
      const drawn = await new Promise<Event>(resolve =>
        document.addEventListener(event, resolve, { capture: true, once: true }),
      )
      const time = performance.now() - start
      const screen = drawn.target as HTMLElement
      const canvas = screen.querySelector('canvas')!
      const pixels = canvas.getContext('2d')!.getImageData(0, canvas.height / 2, canvas.width, 1).data
      if (!pixels.some((value, i) => value && i % 4 < 3)) throw new Error('There is no image yet')
      const { clientWidth: width, clientHeight: height } = screen
      const board = root!.sessionsStore.cActiveSession!.viewerStore.board.part
      board.endNotDiagnosticMsg() // comes with the first series only
      board.close()
      await new Promise(requestAnimationFrame)
      return { time, width, height }
    },
    [tile!, RENDERED] as const,
  )
}

/** The series of the draft comes as an archive in a message of somebody, whose chat opens. */
const storeArchive = (page: Page) =>
  page.evaluate(
    async people => {
      const { db, userId, viewerStore, contactsStore, selectionStore } = root!.sessionsStore.cActiveSession!
      await db.executeTransaction('sample', people)
      const senderId = '3000000000000000'
      const [{ draftFile, dicomMetadata }] = (await viewerStore.board.use()).readDraft()
      const archive = (await db.files.getEditorFile(draftFile!))!
      await db.files.writeFile('day', 'series', archive)
      const common = { messageId: 'message', id: 'series', name: 'series.zip', type: 'application/dicom-zip' }
      const file = { ...common, size: archive.size, dir: 'day', hash: 'series', thumb: 0, dicomMetadata }
      const times = { createdAt: Date.now(), savedAt: Date.now() }
      const message = { id: 'message', type: 'Editor' as never, senderId, draft: false, read: true, ...times }
      const receiver = { messageId: 'message', contactId: userId, listType: 'to' as never }
      await db.Message.create(
        [],
        { ...message, eHtml: '<span data-file="series"></span>' },
        [receiver],
        [{ ...file, attachmentType: 'MedicalImage' as never }],
      )
      await selectionStore.activateContactMode(await contactsStore.getShortContact(senderId))
    },
    samplePeople(1, 'none'),
  )

/** Cornerstone alone, in a page beside the app, with the same files. */
export async function withBarePage<T>(page: Page, folder: string, work: (bare: Page) => Promise<T>): Promise<T> {
  const server = await servePageModule('e2e/image-speed-page.ts')
  const bare = await page.context().newPage()
  try {
    await bare.goto(server.url)
    await bare.setInputFiles('#files', folder)
    await page.bringToFront()
    return await work(bare)
  } finally {
    await bare.close()
    server.close()
  }
}

/** In front, and drawn again. */
async function showPage(page: Page) {
  await page.bringToFront()
  await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve))))
}

/** From the press to the first image of a series that is opened a second time, as a share of what Cornerstone takes. */
const firstImage = () =>
  withComposer(async (page, folder) => {
    const slices = join(folder, 'slices')
    await writeSlices(slices, SERIES)
    await dropSlices(page, slices, SERIES)
    return withBarePage(page, slices, async bare => {
      const shares: number[] = []
      for (const place of ['draft', 'chat'] as const) {
        if (place === 'chat') {
          await storeArchive(page)
          await page.locator(SENT).waitFor({ state: 'attached' })
        }
        const times = { app: [] as number[], bare: [] as number[] }
        for (let run = 0; run <= RUNS; run++) {
          await showPage(page)
          const { time, width, height } = await openSeries(page, place)
          await showPage(bare)
          const alone = await bare.evaluate(([width, height]) => globalThis.bare.open(width, height), [width, height])
          if (!run) continue // fetches the program
          times.app.push(time)
          times.bare.push(alone)
        }
        shares.push(median(times.app) / median(times.bare))
      }
      return {
        value: Math.max(...shares),
        unit: 'times the toolkit, which does not read ahead while somebody points, as the app does',
      }
    })
  })

/** Milliseconds for going through an open series by the key for the next image, which is drawn each time. */
const scrollSeries = (page: Page, count: number) =>
  page.evaluate(
    async ([count, event]) => {
      const frame = document.querySelector('[data-shown]')!.parentElement!
      frame.focus()
      const start = performance.now()
      for (let index = 1; index < count; index++) {
        const isDrawn = new Promise(resolve => document.addEventListener(event, resolve, { capture: true, once: true }))
        frame.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true }))
        await isDrawn
      }
      const { clientWidth: width, clientHeight: height } = frame
      return { time: performance.now() - start, width, height }
    },
    [count, RENDERED] as const,
  )

export const pressSeries = async (page: Page) => {
  await page.frameLocator(FIELD).locator('[data-dicom]').click()
  await page.locator('[data-shown]').waitFor()
}

/** Images a second on the way through a series that has just been opened, as a share of what Cornerstone does. */
const scrollShare = () =>
  withComposer(async (page, folder) => {
    const slices = join(folder, 'slices')
    await writeSlices(slices, SERIES)
    await dropSlices(page, slices, SERIES)
    return withBarePage(page, slices, async bare => {
      const shares: number[] = []
      for (let run = 0; run < 5; run++) {
        await page.bringToFront()
        await pressSeries(page)
        const { time, width, height } = await scrollSeries(page, SERIES)
        await page.evaluate(() => root!.sessionsStore.cActiveSession!.viewerStore.board.part.close())
        await bare.bringToFront()
        const alone = await bare.evaluate(([width, height]) => globalThis.bare.scroll(width, height), [width, height])
        shares.push(alone / time)
      }
      return { value: median(shares), unit: 'share' }
    })
  })

/** The page's peak while somebody goes through a large series. */
const viewerMemory = () =>
  withComposer(async (page, folder) => {
    const slices = join(folder, 'slices')
    await writeSlices(slices, MANY)
    await dropSlices(page, slices, MANY)
    const value = await findPeakMemory(page.context(), async () => {
      await pressSeries(page)
      await scrollSeries(page, MANY)
    })
    return { value, unit: 'MB' }
  })

export default {
  'first-image': firstImage,
  'scroll-share': scrollShare,
  'viewer-memory': viewerMemory,
} satisfies Measurements
