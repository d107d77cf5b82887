/*
 * Measures how the app takes in a folder of DICOM slices: the time as a share of a plain worker's
 * on the same files, and the growth of the page's peak memory from a small series to a large one.
 * Both run inside withComposer, which builds the app, signs in, opens an empty message and cleans
 * up afterwards. Slices are written below its temporary folder and dropped on the message field as
 * browser drag events; the import counts as done once the tile shows their number. The message has
 * to be reset before the same count is dropped again.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { DICOM_TAGS } from '../../src/imaging/files/dicom-tags.ts'
import { writeDicom } from '../../src/imaging/files/test-dicom.ts'
import type { Measurements } from '../bench.ts'
import { buildApp } from '../build.ts'
import { CHROMIUM_FLAGS, provideChromium } from '../chromium.ts'
import { median } from '../median.ts'
import { findPeakMemory } from '../peak-memory.ts'
import { closePrompt, sendLogin, solveCaptcha } from '../sign-in.ts'
import { DEMO_PASSWORD, startTestApp } from '../test-app.ts'

/**
 * Must differ from FEW: the count is part of the folder's name, and writeSlices fails on a folder
 * that exists.
 */
const WARM_UP = 199
const FEW = 200
const MANY = 2000
const RUNS = 3
const SIZE = 512
export const FIELD = 'iframe[title="Write a message"]'
const LIMIT_MS = 180_000

/** Reads, hashes and stores the same files one after the other, and nothing else. */
const BARE_WORKER = `onmessage = async ({ data: files }) => {
  const start = performance.now()
  const folder = await navigator.storage.getDirectory()
  const handle = await (await folder.getFileHandle('bare', { create: true })).createSyncAccessHandle()
  let at = 0
  for (const file of files) {
    const bytes = await file.arrayBuffer()
    await crypto.subtle.digest('SHA-256', bytes)
    at += handle.write(bytes, { at })
  }
  handle.close()
  await folder.removeEntry('bare')
  postMessage(performance.now() - start)
}`

/** `draw`: what is to be seen on an image of so many columns, in pixels of two bytes. */
export async function writeSlices(
  folder: string,
  count: number,
  draw?: (pixels: Uint8Array, columns: number, image: number) => void,
) {
  // Without the recursive option this rejects if the folder is there already, so slices of two
  // series never mix.
  await mkdir(folder)
  // 512 × 512 pixels of two bytes make 524,288 bytes. The array keeps the low eight bits of each
  // value: for i = 512, 3584 ^ 1 is 3585, stored as 1.
  const pixels = new Uint8Array(SIZE * SIZE * 2).map((_, i) => (i * 7) ^ (i >> 9))
  for (let i = 0; i < count; i++) {
    // The index goes into the first pixel, low byte first, so the pixel data differs from slice to
    // slice: 300 becomes 44 and 1. The buffer is shared by all slices, so what `draw` paints stays
    // for the next one unless it is painted over.
    pixels.set([i, i >> 8])
    draw?.(pixels, SIZE, i)
    // Study and series ids are the same throughout, while instance id and number change. Rows,
    // columns and the 16 bits per pixel have to agree with the length of the buffer above.
    const slice = writeDicom({
      [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.2'],
      [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `1.2.3.${i}`],
      [DICOM_TAGS.MODALITY]: ['CS', 'CT'],
      [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Roe^Jane'],
      [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'],
      [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.3'],
      [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', `${i + 1}`],
      [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
      x00280002: ['US', [1]],
      x00280010: ['US', [SIZE]],
      x00280011: ['US', [SIZE]],
      x00280030: ['DS', '0.5\\0.5'],
      x00280100: ['US', [16]],
      x00280101: ['US', [16]],
      x00280102: ['US', [15]],
      x00280103: ['US', [0]],
      [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', pixels],
    })
    await writeFile(join(folder, `IM${i}`), slice)
  }
}

/** The app with an empty message to somebody, in a browser that keeps its files on the disk. */
export async function withComposer<T>(measure: (page: Page, folder: string) => Promise<T>): Promise<T> {
  await buildApp()
  const folder = await mkdtemp(join(tmpdir(), 'quorl-bench-'))
  const app = await startTestApp()
  // The profile lies in the temporary folder, so it starts empty and goes away with it.
  const device = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: provideChromium(),
    args: CHROMIUM_FLAGS,
    locale: 'en-US',
  })
  try {
    const page = await device.newPage()
    // Answers under the app's own address, because a page may only start workers from its own
    // origin. The pattern has to be registered before runBareWorker asks for the script.
    await page.route('**/bare-worker.js', route => route.fulfill({ contentType: 'text/javascript', body: BARE_WORKER }))
    await page.goto(app.server.url)
    // Local storage belongs to an origin, so this can only come after the page has loaded; it is
    // set before the login starts.
    await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
    await sendLogin(page, app.server.demoAccounts[0].username, DEMO_PASSWORD)
    await solveCaptcha(page, app.server.url)
    await closePrompt(page)
    // The steps below use the active session without checking it. The optional chaining lets the
    // poll go on while there is none.
    await page.waitForFunction(() => globalThis.root?.sessionsStore.cActiveSession?.oRegisteredToSocket)
    // The hidden chooser takes a whole folder. It only feeds the bare worker; the app's import
    // goes through the drop.
    await page.evaluate(() => {
      const chooser = { type: 'file', id: 'bench', webkitdirectory: true, hidden: true }
      document.body.append(Object.assign(document.createElement('input'), chooser))
      root!.sessionsStore.cActiveSession!.selectionStore.activateSelfMode()
    })
    // The click waits until the text box inside the frame can be used, so `measure` starts with a
    // field that is ready.
    await page.frameLocator(FIELD).getByRole('textbox').click()
    return await measure(page, folder)
  } finally {
    // The browser closes first, as its profile is in the folder that is removed last. This also
    // runs when `measure` throws.
    await device.close()
    await app.close()
    await rm(folder, { recursive: true })
  }
}

/** Milliseconds from the drop of a folder until the series' tile stands in the message. */
export async function dropSlices(page: Page, folder: string, count: number): Promise<number> {
  // The box is null while the field is not visible, and the destructuring then throws. The drop
  // point lies 20 pixels inside its upper left corner.
  const { x, y } = (await page.locator(FIELD).boundingBox())!
  // The DevTools protocol takes paths on the disk for a drag, so the browser itself hands the
  // folder to the page. The mask 1 allows copying.
  const browser = await page.context().newCDPSession(page)
  const drag = { x: x + 20, y: y + 20, data: { items: [], files: [folder], dragOperationsMask: 1 } }
  await browser.send('Input.dispatchDragEvent', { type: 'dragEnter', ...drag })
  await browser.send('Input.dispatchDragEvent', { type: 'dragOver', ...drag })
  // The clock starts after the drag has entered the field, so only the drop and what follows it
  // count.
  const start = performance.now()
  await browser.send('Input.dispatchDragEvent', { type: 'drop', ...drag })
  const tile = page.frameLocator(FIELD).locator('.indicator')
  // The match is exact because a search for 200 would otherwise be content with 2000 as well. If
  // the number does not appear within three minutes, this throws and the measurement fails.
  await tile.getByText(String(count), { exact: true }).waitFor({ timeout: LIMIT_MS })
  const time = performance.now() - start
  await browser.detach()
  return time
}

/** The same, and the message is empty again. */
async function importSlices(page: Page, folder: string, count: number): Promise<number> {
  const time = await dropSlices(page, folder, count)
  // Without this the next run would find the old tile with the same number and stop its clock at
  // once. The time has been taken already, so the reset does not count.
  await page.evaluate(() => root!.sessionsStore.cActiveSession!.editorStore.reset())
  return time
}

/**
 * Resolves with the time that the worker took by its own clock, so starting it and passing
 * messages is left out. The chooser must hold the files before.
 */
const runBareWorker = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number>((resolve, reject) => {
        const worker = new Worker('/bare-worker.js')
        worker.onerror = event => reject(new Error(event.message))
        worker.onmessage = ({ data }) => {
          worker.terminate()
          resolve(data)
        }
        // Only the File objects are handed over here; their bytes are read in the worker, within
        // its time.
        worker.postMessage([...document.querySelector<HTMLInputElement>('#bench')!.files!])
      }),
  )

/** The time for a large series, as a share of what merely reading, hashing and storing it takes. */
const importTime = () =>
  withComposer(async (page, folder) => {
    const slices = join(folder, 'slices')
    await writeSlices(slices, MANY)
    await page.setInputFiles('#bench', slices)
    const shares: number[] = []
    for (let run = 0; run < RUNS; run++) {
      // Both halves of a share are measured right after each other, so a slower machine affects
      // both. An import of 6 s against 4 s in the worker gives 1.5; lower is better.
      shares.push((await importSlices(page, slices, MANY)) / (await runBareWorker(page)))
    }
    return { value: median(shares), unit: 'share' }
  })

/** How much more memory the page needs at its peak for a large series than for a small one. */
const importMemory = () =>
  withComposer(async (page, folder) => {
    // Filled in the order of the loop: warm-up, small, large. Peaks of 400, 410 and 470 would give
    // 470 − 410 = 60, and the first is dropped.
    const peaks: number[] = []
    // The first ones only bring the program into memory.
    for (const count of [WARM_UP, FEW, MANY]) {
      const slices = join(folder, `slices${count}`)
      await writeSlices(slices, count)
      peaks.push(await findPeakMemory(page.context(), () => importSlices(page, slices, count)))
    }
    return { value: peaks[2] - peaks[1], unit: 'MB' }
  })

export default {
  'import-series': importTime,
  'import-series-memory': importMemory,
} satisfies Measurements
