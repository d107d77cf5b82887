import { readdir, readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { DIST } from '../build.ts'
import { median } from '../median.ts'
import { samplePdf } from '../sample-pdf.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'

declare global {
  /** Whether the heading of the sample's first page is drawn. */
  var isReadable: (canvas: HTMLCanvasElement) => boolean
}

const READABLE = `globalThis.isReadable = canvas => {
  const scale = canvas.width / 595
  const { data } = canvas.getContext('2d').getImageData(50 * scale, 60 * scale, 70 * scale, 20 * scale)
  const isInk = i => data[i] < 100 && data[i + 3] > 200
  let ink = 0
  for (let i = 0; i < data.length; i += 4) if (isInk(i)) ink++
  return ink > data.length / 200
}`

const PAGES = 300
const RUNS = 11
/** Where PDF.js lies for who uses it without the app. */
const BARE = '/bare/pdf.mjs'

/** A message with the file, in the open chat of its sender. */
const storeFile = (page: Page, userId: string, type: string, kind: string, content: string) =>
  page.evaluate(
    async ([userId, people, type, kind, content]) => {
      const { db, contactsStore, selectionStore } = root!.sessionsStore.cActiveSession!
      await db.executeTransaction('sample', people)
      const senderId = '3000000000000000'
      const blob = await (await fetch(`data:${type};base64,${content}`)).blob()
      await db.files.writeFile('day', 'sample', blob)
      const common = { messageId: 'message', id: 'sample', name: 'sample', type }
      const file = { ...common, size: blob.size, dir: 'day', hash: 'sample', thumb: 0, attachmentType: kind as never }
      const times = { createdAt: Date.now(), savedAt: Date.now() }
      const message = { id: 'message', type: 'Editor' as never, senderId, draft: false, read: true, ...times }
      const receiver = { messageId: 'message', contactId: userId, listType: 'to' as never }
      await db.Message.create([], { ...message, eHtml: '<span data-file="sample"></span>' }, [receiver], [file])
      await selectionStore.activateContactMode(await contactsStore.getShortContact(senderId))
    },
    [userId, samplePeople(1, 'none'), type, kind, content] as const,
  )

/** A photo of so many megapixels, as a camera writes it. */
const takePhoto = (page: Page, megapixels: number) =>
  page.evaluate(async megapixels => {
    const height = Math.round(Math.sqrt((megapixels * 1_000_000) / 1.5))
    const canvas = new OffscreenCanvas(Math.round(height * 1.5), height)
    const context = canvas.getContext('2d')!
    for (let i = 0; i < 4000; i++) {
      context.fillStyle = `hsl(${i % 360} 60% ${20 + (i % 60)}%)`
      context.fillRect((i * 7919) % canvas.width, (i * 104729) % canvas.height, 300, 200)
    }
    const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer())
    return btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
  }, megapixels)

/** Milliseconds from the press to the frame with the photo, and what a browser needs that does nothing else. */
const openPhoto = (page: Page) =>
  page.evaluate(async () => {
    const { db, viewerStore } = root!.sessionsStore.cActiveSession!
    const start = performance.now()
    document.querySelector<HTMLElement>('[id=sample] > span > button')!.click()
    let photo: HTMLImageElement | null = null
    while (!photo) {
      await measureFrame()
      photo = document.querySelector<HTMLImageElement>('[data-tile] img')
    }
    await photo.decode()
    await measureFrame()
    const app = performance.now() - start
    viewerStore.board.part.close()
    await measureFrame()

    const bareStart = performance.now()
    const bare = Object.assign(new Image(), { src: (await db.files.getFileUrl('day', 'sample'))! })
    Object.assign(bare.style, { position: 'fixed', inset: 0, width: '800px' })
    document.body.append(bare)
    await bare.decode()
    await measureFrame()
    const alone = performance.now() - bareStart
    bare.remove()
    return { app, alone }
  })

/** Milliseconds from the press to the frame in which the heading of the first page can be read. */
const openInViewer = (page: Page) =>
  page.evaluate(async () => {
    const start = performance.now()
    document.querySelector<HTMLElement>('[id=sample] > span > button')!.click()
    for (;;) {
      await measureFrame()
      const canvas = document.querySelector<HTMLCanvasElement>('[data-page="1"] canvas')
      if (canvas && isReadable(canvas)) {
        const time = performance.now() - start
        root!.sessionsStore.cActiveSession!.viewerStore.board.part.close()
        await measureFrame()
        return { time, width: canvas.width }
      }
    }
  })

/** The same page drawn as wide by PDF.js alone. */
const drawBare = (page: Page, width: number, worker: string) =>
  page.evaluate(
    async ([library, worker, width]) => {
      const { getDocument, GlobalWorkerOptions } = await import(library)
      GlobalWorkerOptions.workerSrc = worker
      const url = await root!.sessionsStore.cActiveSession!.db.files.getFileUrl('day', 'sample')
      const start = performance.now()
      const task = getDocument({ data: await (await fetch(url!)).arrayBuffer() })
      const first = await (await task.promise).getPage(1)
      const viewport = first.getViewport({ scale: width / first.getViewport({ scale: 1 }).width })
      const canvas = document.createElement('canvas')
      Object.assign(canvas, { width: viewport.width, height: viewport.height })
      Object.assign(canvas.style, { position: 'fixed', inset: 0 })
      document.body.append(canvas)
      void first.render({ canvas, viewport })
      do await measureFrame()
      while (!isReadable(canvas))
      const time = performance.now() - start
      canvas.remove()
      await task.destroy()
      return time
    },
    [BARE, worker, width] as const,
  )

export default {
  /** From the press to the first readable page of a long document, compared with PDF.js alone. */
  'pdf-first-page': () =>
    withSignedInPage(async (page, userId) => {
      const body = await readFile('node_modules/pdfjs-dist/legacy/build/pdf.mjs')
      await page.route(`**${BARE}`, route => route.fulfill({ contentType: 'text/javascript', body }))
      // Both start the same worker: it takes a part of the time, and browsers keep it in their cache.
      const worker = (await readdir(`${DIST}/assets`)).find(name => name.startsWith('pdf-worker'))
      await storeFile(page, userId, 'application/pdf', 'PDF', samplePdf({ pages: PAGES }).toString('base64'))
      await page.locator('[id=sample] > span > button').first().waitFor()
      await page.evaluate(READABLE)
      const times = { app: [] as number[], bare: [] as number[] }
      for (let run = 0; run < RUNS; run++) {
        const { time, width } = await openInViewer(page)
        times.app.push(time)
        times.bare.push(await drawBare(page, width, `/assets/${worker}`))
      }
      return { value: median(times.app) / median(times.bare), unit: 'times' }
    }),

  /** From the press to a photo of 50 megapixels, compared with what the browser needs to decode it. */
  'photo-open': () =>
    withSignedInPage(async (page, userId) => {
      await storeFile(page, userId, 'image/jpeg', 'Image', await takePhoto(page, 50))
      await page.locator('[id=sample] > span > button').first().waitFor()
      await openPhoto(page) // brings the program into memory
      const times = { app: [] as number[], alone: [] as number[] }
      for (let run = 0; run < RUNS; run++) {
        const { app, alone } = await openPhoto(page)
        times.app.push(app)
        times.alone.push(alone)
      }
      return { value: median(times.app) / median(times.alone), unit: 'times' }
    }),
} satisfies Measurements
