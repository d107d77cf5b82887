/*
 * Measures what attaching files to a message costs: the time and the longest standstill for fifty
 * photos, and the extra memory for a huge file. The two photo figures come from one shared set of
 * runs, in which the app's time is set against workers in the same page that only decode and
 * scale. The memory figure uses an app and a browser profile of its own, on disk. The scripts kept
 * as strings run in the page or in its workers, not in Node.
 */
import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Measurements } from '../bench.ts'
import { buildApp } from '../build.ts'
import { median } from '../median.ts'
import { findPeakMemory } from '../peak-memory.ts'
import { openDevice, openSession } from '../session-on-disk.ts'
import { withSignedInPage } from '../signed-in-page.ts'
import { startTestApp } from '../test-app.ts'

declare global {
  /** Photos of 12 megapixels, none like another. */
  var makePhotos: (count: number) => Promise<File[]>
  /** Milliseconds that workers take to decode and scale so many photos, with nothing else to do. */
  var scalePhotos: (count: number, worker: string) => Promise<number>
}

const PHOTOS = 50
const RUNS = 3
/** Where a worker lies that does nothing but decode and scale. */
const BARE = '/bare/scale.js'

/**
 * Answers one message per photo, which is what scalePhotos waits for. Reading a single pixel makes
 * the browser finish the drawing, which it may otherwise put off until after the answer. The size
 * keeps the 4:3 shape of the photos: 4000 by 3000 becomes 1155 by 866.
 */
const SCALE = `onmessage = async ({ data }) => {
  const picture = await createImageBitmap(data)
  const canvas = new OffscreenCanvas(1155, 866)
  const context = canvas.getContext('2d')
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, 1155, 866)
  context.getImageData(0, 0, 1, 1)
  picture.close()
  postMessage(null)
}`

/**
 * Draws and encodes only one picture, then appends the index to each copy. Decoders ignore what
 * follows the end of a JPEG, so the copies take the same work to decode although their bytes
 * differ.
 */
const MAKE_PHOTOS = `globalThis.makePhotos = async count => {
  const canvas = new OffscreenCanvas(4000, 3000)
  const context = canvas.getContext('2d')
  for (let i = 0; i < 6000; i++) {
    context.fillStyle = 'hsl(' + ((i * 47) % 360) + ' 60% ' + (20 + (i % 60)) + '%)'
    context.beginPath()
    context.arc((i * 7919) % 4000, (i * 104729) % 3000, 10 + (i % 90), 0, 7)
    context.fill()
  }
  const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 })
  return Array.from({ length: count }, (_, i) => new File([photo, String(i)], i + '.jpg', { type: photo.type }))
}`

/**
 * One worker per logical processor. They take photos from the same array, each fetching its next
 * one only after its answer, so a quick worker does more of them and an empty array ends them all.
 * The photos are made before the clock starts.
 */
const SCALE_PHOTOS = `globalThis.scalePhotos = async (count, address) => {
  const photos = await makePhotos(count)
  const workers = Array.from({ length: navigator.hardwareConcurrency }, () => new Worker(address))
  const start = performance.now()
  await Promise.all(workers.map(async worker => {
    for (let photo = photos.pop(); photo; photo = photos.pop()) {
      worker.postMessage(photo)
      await new Promise(resolve => (worker.onmessage = resolve))
    }
    worker.terminate()
  }))
  return performance.now() - start
}`

/** Milliseconds until all photos stand in the message, and the longest time in which the page could do nothing else. */
const attachPhotos = (page: Page) =>
  page.evaluate(async count => {
    const { editorStore } = root!.sessionsStore.cActiveSession!
    const photos = await makePhotos(count)
    let longest = 0
    let last = performance.now()
    let isOver = false
    const { port1, port2 } = new MessageChannel()
    // Each message asks for the next, so they follow one another as fast as the page allows, and a
    // gap shows how long something else held it. A task of 200 ms leaves a gap of about 200.
    // Nested timers would be no good here, as browsers stretch them to at least 4 ms.
    port1.onmessage = () => {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      if (!isOver) port2.postMessage(null)
    }
    port2.postMessage(null)
    const start = performance.now()
    // A run in which photos were refused would look fast, so it fails instead.
    if (!(await editorStore._editorFilesStore.addFiles(photos.map(blob => ({ blob, name: blob.name })))))
      throw new Error('Photos are missing')
    const time = performance.now() - start
    // Waited for after the time is taken but before the messages stop: what the page does
    // meanwhile counts towards the longest gap, not towards the time.
    await measureFrame()
    isOver = true
    // Empties the editor, so the next run starts with no photos in it.
    editorStore.reset()
    return { time, longest }
  }, PHOTOS)

/**
 * Holds the promise rather than its result, so both photo benchmarks share one set of runs even if
 * the second asks before the first is done.
 */
let measured: ReturnType<typeof runPhotos> | undefined
const measurePhotos = () => (measured ??= runPhotos())

async function runPhotos() {
  const runs = { longest: [] as number[], share: [] as number[] }
  await withSignedInPage(async page => {
    // A worker's script must come from the page's own origin, so the request is answered here in
    // the app's place.
    await page.route(`**${BARE}`, route => route.fulfill({ contentType: 'text/javascript', body: SCALE }))
    await page.evaluate(`${MAKE_PHOTOS}\n${SCALE_PHOTOS}`)
    await page.waitForFunction(() => root!.sessionsStore.cActiveSession!.editorStore.oEditor)
    for (let run = 0; run < RUNS; run++) {
      const { time, longest } = await attachPhotos(page)
      runs.longest.push(longest)
      const bare = await page.evaluate(([count, worker]) => scalePhotos(count, worker), [PHOTOS, BARE] as const)
      // 3000 ms in the app against 2000 ms in the bare workers gives 1.5. Both are taken in the
      // same run, so a slow machine weighs on both.
      runs.share.push(time / bare)
    }
  })
  return runs
}

const MB = 1_000_000
const LIMIT_MS = 300_000

/** How much more memory the page needs at its peak for a file of 2 GB than for one of 20 MB. */
async function measureMemory(): Promise<number> {
  await buildApp()
  const folder = await mkdtemp(join(tmpdir(), 'quorl-bench-'))
  const app = await startTestApp()
  const device = await openDevice(join(folder, 'profile'))
  try {
    const page = await openSession(device, app, 'anna')
    // Five minutes instead of Playwright's usual 30 seconds, as the largest file may need longer.
    page.setDefaultTimeout(LIMIT_MS)
    await page.evaluate(() => root!.sessionsStore.cActiveSession!.selectionStore.activateSelfMode())
    await page.waitForFunction(() => root!.sessionsStore.cActiveSession!.editorStore.oEditor)
    const attach = async (size: number) => {
      const path = join(folder, `${size}.bin`)
      await writeFile(path, '')
      // Stretches the empty file to its size without writing the content, which reads as zeros.
      await truncate(path, size)
      await page.setInputFiles('#scrollableChat input[type=file]', path)
      await page.waitForFunction(size => {
        const { editorStore } = root!.sessionsStore.cActiveSession!
        // Looks at the first file in the editor. Its size must match, so a file left from an
        // earlier step can't end the wait.
        const [file] = editorStore._editorFilesStore.urlToFileInput.values()
        return file?.size === size && !editorStore.cHasLoadingTasks
      }, size)
      await page.evaluate(() => root!.sessionsStore.cActiveSession!.editorStore.reset())
    }
    await attach(21 * MB) // brings the program into memory
    // The baseline: with peaks of 300 MB here and 340 MB for the large file, the result is 40.
    const small = await findPeakMemory(device, () => attach(20 * MB))
    return (await findPeakMemory(device, () => attach(2000 * MB))) - small
  } finally {
    // The browser goes first, because its profile lies in the folder that is removed last.
    await device.close()
    await app.close()
    await rm(folder, { recursive: true })
  }
}

export default {
  /** The longest time that fifty photos keep the interface from anything else. */
  'attach-photos-hold': async () => ({ value: median((await measurePhotos()).longest), unit: 'ms' }),
  /** How long it takes, compared with workers that only decode and scale them. */
  'attach-photos-time': async () => ({ value: median((await measurePhotos()).share), unit: 'times' }),
  'attach-memory': async () => ({ value: await measureMemory(), unit: 'MB' }),
} satisfies Measurements
